#pragma once
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Teams {

/// The name of the team with which a player was in the last match, until friends have found each other again. The
/// match may have been on another server.
struct LastTeam {
    Text Name;
};
FIELDS(LastTeam, Name)
COMPONENT(LastTeam, .Game = {712}, .World = {37}, .InBackup = true, .IsShared = true)

}
