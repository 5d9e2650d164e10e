#include "engine/Clock.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "engine/MainThread.h"

namespace Drovix::Engine {
namespace {

using namespace std::chrono_literals;

TEST(SleepFor, IsNeverShortAndExactToAFractionOfAMillisecond) {
    double least = 1;
    for (int i = 0; i < 20; ++i) {
        const double start = SecondsSinceStart();
        SleepFor(2300us);
        const double slept = SecondsSinceStart() - start;
        ASSERT_GE(slept, 0.0023);
        least = std::min(least, slept);
    }
    EXPECT_LT(least, 0.0028) << "the best of many: a busy machine may delay some";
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
