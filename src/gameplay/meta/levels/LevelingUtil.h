#pragma once
#include <cstdint>

namespace Drovix::Leveling::LevelingUtil {

/// The points that a player needs to get from this level to the next.
constexpr int32_t GetNextLevelPoints(int32_t p_level) { return p_level * 100 + 150; }

}
