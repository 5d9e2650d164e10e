/*
 * Lets four threads make, swap and drop shared components at the same time, then checks that the
 * pool holds something afterwards and can be emptied.
 */
#include "ecs/ComponentPool.h"

#include <gtest/gtest.h>

#include <thread>

#include "ecs/Component.h"

namespace Drovix {
namespace {

struct Text {
    std::string Value;
};

// Workers decode components that the main thread drops, and let go of what it made.
TEST(ComponentPool, ServesAllThreadsAtOnce) {
    constexpr int ROUNDS = 2000;
    const Shared<Text> common = MakeComponent<Text>({"held by everybody, and too long for the small buffer"});
    std::mutex lock;
    std::vector<Shared<Text>> exchange;
    const auto work = [&](int p_worker) {
        for (int round = 0; round < ROUNDS; ++round) {
            std::vector<Shared<Text>> mine = {common, MakeComponent<Text>({std::to_string(p_worker)})};
            // The guard is declared after mine and so is destroyed before it: the components are
            // dropped outside the lock, while other workers do the same.
            const std::lock_guard guard(lock);
            exchange.swap(mine);  // what somebody else made is dropped here
        }
    };
    std::vector<std::thread> workers;
    for (int worker = 1; worker < 4; ++worker) workers.emplace_back(work, worker);
    work(0);
    for (std::thread& worker : workers) worker.join();
    exchange.clear();
    EXPECT_EQ(common->Value, "held by everybody, and too long for the small buffer");

    EXPECT_GT(PoolOf<Text>().Count(), 0u);
    // The common instance is still held here, so the count is of what lies in the pool, not of
    // instances in use.
    PoolOf<Text>().Clear();
    EXPECT_EQ(PoolOf<Text>().Count(), 0u);
}

}
}
