/*
 * Checks the conversions to integers from floats and from text. Floats that do not fit go to the
 * nearest limit, while text that does not fit gives no number at all.
 */
#include "core/math/Numbers.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Drovix {
namespace {

TEST(Numbers, FloatsThatDontFitBecomeTheNearestInteger) {
    constexpr float INFINITE = std::numeric_limits<float>::infinity();
    EXPECT_EQ(ToInteger<int32_t>(-3.9f), -3);
    EXPECT_EQ(ToInteger<int32_t>(1e20f), INT32_MAX);
    // This is 2 to the power of 31, one more than the type holds. A plain cast of such a value is
    // undefined in C++.
    EXPECT_EQ(ToInteger<int32_t>(2147483648.0f), INT32_MAX);
    EXPECT_EQ(ToInteger<int32_t>(-INFINITE), INT32_MIN);
    // NaN has no nearest integer and becomes 0.
    EXPECT_EQ(ToInteger<int32_t>(std::nanf("")), 0);
    EXPECT_EQ(ToInteger<uint32_t>(-1.0f), 0u);
    EXPECT_EQ(ToInteger<uint8_t>(255.9), 255);
    EXPECT_EQ(ToInteger<int64_t>(1e19), INT64_MAX);
    EXPECT_EQ(RoundToInteger<int32_t>(INFINITE), INT32_MAX);
    EXPECT_EQ(RoundToInteger<uint32_t>(-0.5f), 0u);
}

TEST(Numbers, RoundsHalvesToEvenAsTheProcessorDoes) {
    // Steps of 0.125 are exact in binary, so the loop really lands on each half.
    for (float value = -5; value <= 5; value += 0.125f)
        EXPECT_EQ(RoundToInteger<int32_t>(value), static_cast<int32_t>(std::nearbyint(value))) << value;
    // These break the shortcut of adding 0.5 and cutting off: 0.49999997 + 0.5 is rounded to 1 as
    // a float, though the answer is 0.
    for (float value : {0.49999997f, 8388607.5f, 16777217.0f, -8388606.5f})
        EXPECT_EQ(RoundToInteger<int32_t>(value), static_cast<int32_t>(std::nearbyint(value))) << value;
}

TEST(Numbers, ParsesWholeTextsOnly) {
    // Two signs, trailing letters and a number one above the limit all give nothing, not a part or
    // a clamped value.
    for (const char* text : {"", " ", "abc", "7a", "+-7", "--7", "2147483648", "1.5"})
        EXPECT_EQ(ParseNumber<int32_t>(text), std::nullopt) << text;
    // Spaces around the number and a single plus are allowed.
    EXPECT_EQ(ParseNumber<int32_t>(" +7\n"), 7);
    EXPECT_EQ(ParseNumber<int32_t>("-2147483648"), INT32_MIN);
}

}
}
