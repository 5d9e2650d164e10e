#pragma once
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Teams {

/// The name of the team with which a player was in the last match, until friends have found each other again.
struct LastTeam {
    Text Name;
};
FIELDS(LastTeam, Name)
COMPONENT(LastTeam, .Game = {712})

}
