#pragma once
#include "data/realm/Markers.h"

namespace Drovix::Markers::MarkersUtil {

/// True when the last pings were a burst that began only a short time ago. p_ticks has the newest first.
inline bool IsInCooldown(const MarkersConfigComponent& p_config, uint32_t p_now, const std::vector<uint32_t>& p_ticks) {
    if (p_config.CooldownThreshold < 1 || std::ssize(p_ticks) < p_config.CooldownThreshold) return false;
    const uint32_t first = p_ticks[p_config.CooldownThreshold - 1];
    return Times::Duration::Between(first, p_ticks[0]) <= p_config.CooldownThresholdDelay &&
           Times::Duration::Between(first, p_now) <= p_config.CooldownDuration;
}

}
