// Ranges of numbers. Min may be larger than Max.
#pragma once
#include <cstdint>
#include <limits>

#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix {

struct FloatRange {
    float Min = 0, Max = 0;

    constexpr bool IsInRange(float p_value) const { return p_value >= Min && p_value <= Max; }
    float Random() const;
    /// 0 at Min, 1 at Max; the largest float for a value outside.
    constexpr float GetNormalizedValue(float p_value) const {
        return IsInRange(p_value) ? (p_value - Min) / (Max - Min) : std::numeric_limits<float>::max();
    }
    /// The ease is a function of the elapsed fraction, as tweens have it.
    constexpr float GetEasedValue(auto&& p_ease, float p_percentage) const {
        return Min + (Max - Min) * p_ease(p_percentage);
    }
    constexpr Vector2 ToVector2() const { return {Min, Max}; }
    friend constexpr bool operator==(FloatRange, FloatRange) = default;
};
FIELDS(FloatRange, Min, Max)

struct IntRange {
    int32_t Min = 0, Max = 0;

    constexpr bool IsInRange(int32_t p_value) const { return p_value >= Min && p_value <= Max; }
    int32_t Random() const;  ///< both bounds can come out
    friend constexpr bool operator==(IntRange, IntRange) = default;
};
FIELDS(IntRange, Min, Max)

struct UshortRange {
    uint16_t Min = 0, Max = 0;

    constexpr bool IsInRange(float p_value) const { return p_value >= Min && p_value <= Max; }
    friend constexpr bool operator==(UshortRange, UshortRange) = default;
};
FIELDS(UshortRange, Min, Max)

}
