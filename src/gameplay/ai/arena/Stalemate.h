#pragma once
#include <vector>

#include "gameplay/ai/arena/ArenaUtil.h"

namespace Drovix::Arena {

/// State of a role: the health of all buildings, from 0 to 1, in each second since one of them has last lost a tenth of
/// it. Empty in the first minutes of a match.
struct Stalemate {
    using Shares = std::array<float, 2 * (LANES_COUNT + 1)>;
    std::vector<Shares> Seconds;

    static constexpr size_t BEGIN = 90;  // seconds
    bool HasBegun() const { return Seconds.size() >= BEGIN; }
};

}
