/*
 * Checks the units of speed and acceleration, their text and their comparison. Speeds per tick
 * depend on the tick rate of the GameUpdate that exists at the moment, and on 30 ticks a second
 * without one.
 */
#include "core/math/Speed.h"

#include <gtest/gtest.h>

#include "core/loop/GameUpdate.h"

namespace Drovix {
namespace {

TEST(Speed, Converts) {
    EXPECT_FLOAT_EQ(Speed::FromKMPH(36).MPS, 10);
    EXPECT_FLOAT_EQ(Acceleration{10}.KMPHPS(), 36);
    EXPECT_EQ(Speed{10}.MPT(), 0.33333334f);

    // While this one lives a second has 60 ticks, so 10 m/s become 10 / 60 a tick.
    const GameUpdate relay(60, 1);
    EXPECT_EQ(Speed{10}.MPT(), 0.16666667f);
    EXPECT_EQ(Speed::FromMPT(1).MPS, 60);
}

TEST(Speed, ShowsOneDecimalWithHalvesAwayFromZero) {
    EXPECT_EQ(Speed{12.34f}.ToString(), "12.3 m/s");
    // 12.25 is exact in binary, so this is a true half. Rounding to even would show 12.2.
    EXPECT_EQ(Speed{12.25f}.ToString(), "12.3 m/s");
    EXPECT_EQ(Acceleration{-12.25f}.ToString(), "-12.3 m/s²");
}

TEST(Speed, IsApproximatelyAnotherBelowTheThresholdOnly) {
    // Even equal speeds fail with a threshold of 0, as the difference must be smaller than it.
    EXPECT_FALSE(Speed{1}.Approximately({1}, 0));
    EXPECT_TRUE(Speed{1}.Approximately({1.4f}, 0.5f));
    EXPECT_FALSE(Speed{2}.Approximately({1}, 0.5f));
    EXPECT_FALSE(Speed{1}.Approximately({2}, 0.5f));
}

}
}
