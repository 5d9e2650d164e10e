// What stands in a match from its first tick on. Stands in for the making of realms, and goes when that is there: with
// its row in app/Program.cpp and its asset.
#pragma once
#include "core/systems/Contexts.h"
#include "data/realm/Realms.h"

namespace Drovix::Realms {

/// The asset of that name. Throws a ContentError when it is broken; nothing when the content has none.
StartEntities ReadStartEntities();

void CreateStartEntities(Contexts& p_role, const StartEntities& p_entities);

/// In the server and the client of this process, each for itself. The log says what they show when all is loaded.
void CreateStartEntities();

}
