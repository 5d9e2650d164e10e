/*
 * Puts the memory pools under load from several threads and checks that returned places are used
 * again. One test goes through components and the pool of their type, one uses a pool of fixed
 * size directly, and one takes raw memory of many sizes, where the size has to be given again on
 * return.
 */
#include "engine/MemoryPool.h"

#include <gtest/gtest.h>

#include <thread>

#include "ecs/Component.h"

namespace Drovix {
namespace {

struct Words {
    std::string Value;
};

// Workers decode components that the main thread frees, and free others that it has made.
TEST(MemoryPool, ServesAllThreadsAtOnce) {
    constexpr int ROUNDS = 2000;
    const Shared<Words> common = MakeComponent<Words>({"held by everybody, and too long for the small buffer"});
    std::mutex lock;
    std::vector<Shared<Words>> exchange;
    const auto work = [&](int p_worker) {
        for (int round = 0; round < ROUNDS; ++round) {
            std::vector<Shared<Words>> mine = {common, MakeComponent<Words>({std::to_string(p_worker)})};
            // Declared after the vector, so it is destroyed first: the lock is already released
            // when the swapped components are freed, and the frees of several threads can overlap.
            const std::lock_guard guard(lock);
            exchange.swap(mine);  // frees what another thread has made
        }
    };
    std::vector<std::thread> workers;
    for (int worker = 1; worker < 4; ++worker) workers.emplace_back(work, worker);
    // The main thread joins in as worker 0, which makes four threads at once.
    work(0);
    for (std::thread& worker : workers) worker.join();
    // Lets go of the components from the last swap before the pool is counted.
    exchange.clear();
    EXPECT_EQ(common->Value, "held by everybody, and too long for the small buffer");

    EXPECT_GT(PoolOf<Words>().Count(), 0u);
    PoolOf<Words>().Clear();
    EXPECT_EQ(PoolOf<Words>().Count(), 0u);
}

// A worker decodes inputs and the main thread frees them; it also makes some itself.
TEST(MemoryPool, DoesNotGrowWhenOneThreadTakesWhatAnotherReturns) {
    Engine::MemoryPool pool(48);
    std::vector<void*> decoded(400), made(600);
    const auto take = [&] { return pool.Take(); };
    for (int tick = 0; tick < 100; ++tick) {
        std::thread([&] { std::ranges::generate(decoded, take); }).join();
        std::ranges::generate(made, take);
        for (void* place : decoded) pool.Return(place);
        for (void* place : made) pool.Return(place);
    }
    // At most 400 + 600 = 1000 places are in use at a time. If the worker's places were not used
    // again, 100 ticks would need 400 * 100 = 40000 for them alone.
    EXPECT_LT(pool.Count(), 2000);
    pool.Clear();
}

TEST(MemoryPool, GivesEachSizeItsRoomAndTheSamePlaceAgain) {
    // The sizes include 0 and both sides of 16384, the largest size for which the test expects the
    // same place back.
    for (const size_t size : {0, 1, 16, 17, 100, 2048, 16384, 16385, 100'000}) {
        void* const first = Engine::TakeMemory(size);
        void* const second = Engine::TakeMemory(size);
        std::memset(first, 1, size);
        std::memset(second, 2, size);
        // The second block was filled later with another value, so an overlap would show up here
        // as missing ones.
        EXPECT_EQ(std::ranges::count(std::span(static_cast<char*>(first), size), 1), size) << size;
        Engine::ReturnMemory(first, size);
        void* const third = Engine::TakeMemory(size);
        if (size <= 16384) {
            EXPECT_EQ(third, first) << size;
        }
        Engine::ReturnMemory(third, size);
        Engine::ReturnMemory(second, size);
    }
}

}
}
