#include <gtest/gtest.h>

#include <memory>
#include <thread>
#include <vector>

#include "core/collections/Cache.h"
#include "core/collections/Pool.h"
#include "core/collections/SafeEnumerable.h"
#include "core/collections/SortedList.h"

namespace Drovix::Collections {
namespace {

TEST(SafeEnumerable, HoldsTheLockForTheWholeWalk) {
    const std::vector<int> peers{1, 2, 3};
    std::shared_timed_mutex lock;
    const auto canWrite = [&] {
        bool result = false;
        std::thread([&] { result = lock.try_lock() && (lock.unlock(), true); }).join();
        return result;
    };
    std::vector<int> seen;
    for (int peer : SafeSlimEnumerable(peers, lock)) {
        EXPECT_FALSE(canWrite());
        for (int other : SafeSlimEnumerable(peers, lock)) seen.push_back(10 * peer + other);
        if (peer == 2) break;
    }
    EXPECT_EQ(seen, (std::vector{11, 12, 13, 21, 22, 23}));
    EXPECT_TRUE(canWrite());
}

/// The error that a walk throws while another thread holds the lock.
template <class TEnumerable>
std::string ErrorWhileLocked(auto& p_lock, const TEnumerable& p_enumerable) {
    const std::unique_lock held(p_lock);
    std::string error;
    std::thread([&] {
        try {
            for (int peer : p_enumerable) error = std::to_string(peer);
        } catch (const LockRecursionException& exception) {
            error = exception.what();
        }
    }).join();
    return error;
}

TEST(SafeEnumerable, GivesUpAfterTheTimeOut) {
    const std::vector<int> peers{1};
    std::shared_timed_mutex slim;
    std::recursive_timed_mutex monitor;
    EXPECT_EQ(ErrorWhileLocked(slim, SafeSlimEnumerable(peers, slim, 1)), "DeadLock");
    EXPECT_EQ(ErrorWhileLocked(monitor, SafeEnumerable(peers, monitor, 1, "peers")), "peers");
    const std::unique_lock writing(slim);
    EXPECT_THROW(SafeSlimEnumerable(peers, slim, 1).begin(), LockRecursionException) << "held by this very thread";
    const std::unique_lock held(monitor);
    for (int peer : SafeEnumerable(peers, monitor)) EXPECT_EQ(peer, 1) << "the same thread may enter again";
}

TEST(SortedList, IsAQueueByKey) {
    SortedList<int, std::string> list;
    EXPECT_THROW(list.Pop(), std::out_of_range);
    for (const auto& [key, value] : {std::pair(3, "c"), {5, "first"}, {1, "a"}, {5, "second"}}) list.Add(key, value);
    EXPECT_EQ(list.PeekKey(), 1);
    EXPECT_EQ(list.Pop(), "a");
    EXPECT_EQ(list.Remove(4), 0);
    EXPECT_EQ(list.Remove(5), 1);
    EXPECT_EQ(list.Count(), 2);
    EXPECT_TRUE(list.ContainsValue("second"));
    EXPECT_FALSE(list.ContainsValue("first"));
    std::string all;
    for (const auto& [key, value] : list) all += std::to_string(key) + value;
    EXPECT_EQ(all, "3c5second");
}

TEST(Pool, HandsOutFirstWhatCameBackLast) {
    struct Frame : IPoolable {
        int Activations = 0, Disposals = 0;
        void PoolActivate() override { ++Activations; }
        void PoolDispose() override { ++Disposals; }
    };
    Pool<Frame> pool(std::make_unique<Frame>);
    auto first = pool.Get(), second = pool.Get();
    const Frame* const last = second.get();
    pool.Release(std::move(first));
    pool.Release(std::move(second));
    EXPECT_EQ(pool.InactiveCount(), 2u);
    second = pool.Get();
    EXPECT_EQ(second.get(), last);
    EXPECT_EQ(second->Activations, 2);
    EXPECT_EQ(second->Disposals, 1);
}

TEST(Cache, ComputesOnceUnlessTheValueIsEmpty) {
    int calls = 0;
    Cache<std::shared_ptr<int>> cache([&] { return ++calls == 1 ? nullptr : std::make_shared<int>(calls); });
    EXPECT_EQ(cache.Value(), nullptr);
    EXPECT_EQ(*cache.Value(), 2);
    EXPECT_EQ(*cache.Value(), 2);
    cache.Reset();
    EXPECT_EQ(*cache.Value(), 3);
}

}
}
