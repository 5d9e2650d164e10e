#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Episodes {

/// Stands on a team that waits because all servers have a match without a free place for it.
struct RunningMatch {
    uint32_t LastTick = 0;  ///< the first of these matches is probably over by then
};
FIELDS(RunningMatch, LastTick)
COMPONENT(RunningMatch, .Game = {713}, .Key = 395)

}
