#pragma once
#include <vector>

#include "gameplay/ai/arena/ArenaUtil.h"

namespace Drovix::Arena {

/// State of a role. ArenaConfig says when a stalemate begins.
struct Stalemate {
    using Shares = std::array<float, 2 * (LANES_COUNT + 1)>;
    /// The health of all buildings, from 0 to 1, in each second since one of them has last suffered. Empty in the first
    /// minutes of a match.
    std::vector<Shares> Seconds;
    bool HasBegun = false;
};

}
