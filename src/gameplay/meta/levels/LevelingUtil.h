#pragma once
#include <cstdint>

namespace Drovix::Leveling::LevelingUtil {

/// What it takes to get from that level to the next.
constexpr int32_t GetNextLevelPoints(int32_t p_level) { return p_level * 100 + 150; }

}
