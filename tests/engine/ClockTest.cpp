#include "engine/Clock.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "engine/MainThread.h"

namespace Drovix::Engine {
namespace {

using namespace std::chrono_literals;

/// The pace of the game comes from this function, so its test must measure real time.
TEST(SleepFor, IsNeverShortAndExactToAFractionOfAMillisecond) {
    constexpr double EXACT = 0.0028;
    double least = 1;
    // A busy machine delays most of them, and one that was exact is enough.
    for (int i = 0; i < 5000 && least >= EXACT; ++i) {
        const double start = SecondsSinceStart();
        SleepFor(2300us);
        const double slept = SecondsSinceStart() - start;
        ASSERT_GE(slept, 0.0023);
        least = std::min(least, slept);
    }
    EXPECT_LT(least, EXACT);
    SleepFor(-1s);
}

const bool WAS_MAIN_BEFORE_MAIN = IsMainThread();

TEST(MainThread, IsTheOneThatRunsMain) {
    EXPECT_TRUE(WAS_MAIN_BEFORE_MAIN) << "static objects use the pools too";
    EXPECT_TRUE(IsMainThread());
    std::jthread([] { EXPECT_FALSE(IsMainThread()); });
}

}
}
