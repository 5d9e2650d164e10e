/*
 * Builds a role's eleven contexts from the type table, and counts the living roles for AreSeveral.
 * Indices come after all contexts exist, and may be left out with a null function.
 */
#include "core/systems/Contexts.h"

#include "core/types/TypeTable.h"

namespace Drovix {

Contexts::Contexts(ETarget p_role, IndexMaker p_makeIndices)
    : m_role(p_role),
      analytics(AllTypes().Of("Analytics").Info()),
      cards(AllTypes().Of("Cards").Info()),
      commands(AllTypes().Of("Commands").Info()),
      config(AllTypes().Of("Config").Info()),
      dB(AllTypes().Of("DB").Info()),
      dBIO(AllTypes().Of("DBIO").Info()),
      game(AllTypes().Of("Game").Info()),
      modifiers(AllTypes().Of("Modifiers").Info()),
      network(AllTypes().Of("Network").Info()),
      uI(AllTypes().Of("UI").Info()),
      world(AllTypes().Of("World").Info()) {
    if (p_makeIndices)
        for (Context* context : allContexts()) p_makeIndices(*context);
    // Counted last: if the constructor throws earlier, no destructor runs to take it back.
    ++s_living;
}

Contexts::~Contexts() { --s_living; }

std::array<Context*, 11> Contexts::allContexts() {
    return {&analytics, &cards, &commands, &config, &dB, &dBIO, &game, &modifiers, &network, &uI, &world};
}

// Resets the contexts only; the objects from State stay, as does IsReplaying.
void Contexts::Reset() {
    for (Context* context : allContexts()) context->Reset();
}

}
