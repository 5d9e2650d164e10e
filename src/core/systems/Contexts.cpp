#include "core/systems/Contexts.h"

#include "ecs/catalogue/Catalogue.h"

namespace Drovix {

Contexts::Contexts(ETarget p_role, IndexMaker p_makeIndices)
    : m_role(p_role),
      analytics(TableNamed("Analytics").Info),
      cards(TableNamed("Cards").Info),
      commands(TableNamed("Commands").Info),
      config(TableNamed("Config").Info),
      dB(TableNamed("DB").Info),
      dBIO(TableNamed("DBIO").Info),
      game(TableNamed("Game").Info),
      modifiers(TableNamed("Modifiers").Info),
      network(TableNamed("Network").Info),
      uI(TableNamed("UI").Info),
      world(TableNamed("World").Info) {
    if (!p_makeIndices) return;
    for (Context* context : allContexts()) p_makeIndices(*context);
}

Contexts::~Contexts() = default;

std::array<Context*, 11> Contexts::allContexts() {
    return {&analytics, &cards, &commands, &config, &dB, &dBIO, &game, &modifiers, &network, &uI, &world};
}

void Contexts::Reset() {
    for (Context* context : allContexts()) context->Reset();
}

}
