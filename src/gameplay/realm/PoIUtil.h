/*
 * Tells which qualities a mask allows, and finds the settings of a quality in the configuration.
 */
#pragma once
#include <algorithm>

#include "data/realm/PointOfInterest.h"

namespace Drovix::PointOfInterest::PoIUtil {

// The value of a quality is the number of its bit: one with the value 2 is allowed when the mask
// contains 4.
constexpr bool IsCompatible(EPoIQualityMask p_mask, EPoIQuality p_quality) {
    return static_cast<int32_t>(p_mask) & 1 << static_cast<int32_t>(p_quality);
}

/// `Average` when the mask allows none.
constexpr EPoIQuality GetFirstValidQuality(EPoIQualityMask p_mask) {
    using enum EPoIQuality;
    // The order of this list decides: a mask with High and Micro gives High.
    for (const EPoIQuality quality : {Average, High, Exceptionnal, Micro})
        if (IsCompatible(p_mask, quality)) return quality;
    return Average;
}

/// Null when the quality is not configured.
inline const PoIQualitySettings* FindSettings(const PoIConfigComponent& p_config, EPoIQuality p_quality) {
    const auto found = std::ranges::find(p_config.QualitySettings, p_quality, &PoIQualitySettings::Quality);
    return found == p_config.QualitySettings.end() ? nullptr : &*found;
}

}
