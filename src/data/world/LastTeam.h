#pragma once
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Teams {

/// The name of the team with which a player was in the last match. Friends find each other again by it, until the
/// player leaves them. The match may have been on another server.
struct LastTeam {
    Text Name;
};
FIELDS(LastTeam, Name)
COMPONENT(LastTeam, .Game = {712}, .World = {37}, .InBackup = true, .IsShared = true)

}
