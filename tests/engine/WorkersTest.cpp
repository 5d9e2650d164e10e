/*
 * Checks that ForEachAtOnce calls the function once for each index below the count, zero included,
 * before it returns.
 */
#include "engine/Workers.h"

#include <gtest/gtest.h>

#include <vector>

namespace Drovix::Engine {
namespace {

TEST(Workers, CallEachNumberOnceAndThenReturn) {
    for (const size_t count : {0, 1, 15, 17, 1000}) {
        for (int round = 0; round < 200; ++round) {
            std::vector<int> calls(count);
            ForEachAtOnce(count, [&](size_t p_index) { ++calls[p_index]; });
            ASSERT_EQ(calls, std::vector<int>(count, 1));
        }
    }
}

}
}
