#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Episodes {

/// Stands on a team that waits because all servers have a match without a free place for it.
struct RunningMatch {
    uint32_t LastTick = 0;  ///< the match that makes room for the team is probably over by then
};
FIELDS(RunningMatch, LastTick)
COMPONENT(RunningMatch, .Game = {713}, .Key = 395)

/// Stands on a team that waits while no server for matches answers.
struct NoMatchServer {};
FIELDS(NoMatchServer)
COMPONENT(NoMatchServer, .Game = {714}, .Key = 397)

}
