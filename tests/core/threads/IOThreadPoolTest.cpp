/*
 * Tests a pool that runs a function on inputs in worker threads and holds the outputs until they
 * are taken. The tests follow the life of a pool: adding inputs, waiting, growing while inputs
 * wait, ending idle workers, failing work and disposal. What the work functions refer to is
 * declared before the pool, so it outlives the workers.
 */
#include "core/threads/IOThreadPool.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <latch>
#include <set>
#include <stdexcept>
#include <thread>

#include "core/threads/SafeExceptionHandler.h"
#include "engine/Provided.h"
#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

using namespace std::chrono_literals;

int Double(int p_value) {
    if (p_value < 0) throw std::runtime_error("too small");
    return 2 * p_value;
}

/// The outputs are sorted, because several workers finish in any order.
template <class TIn, class TOut>
std::vector<TOut> Outputs(IOThreadPool<TIn, TOut>& p_pool) {
    std::vector<TOut> outputs;
    // Taking the outputs also removes them: the rounds below share one pool, and each must find
    // just its own three.
    for (const auto& done : p_pool.GetOuputs()) outputs.push_back(done->Output);
    std::ranges::sort(outputs);
    return outputs;
}

using IOThreadPools = Engine::TestScene;

// A worker that has taken the last input, and not finished it, once counted as idle for a moment.
TEST_F(IOThreadPools, AreDoneWithEverythingAfterWait) {
    IOThreadPool<int, int> pool(Double, "doubles", 4);
    for (int round = 0; round < 2000; ++round) {
        pool.AddInputs(std::vector{1, 2, 3});
        pool.Wait();
        ASSERT_EQ(Outputs(pool), (std::vector{2, 4, 6}));
    }
}

TEST_F(IOThreadPools, AddAWorkerWhileInputsWaitAndEndIdleOnes) {
    std::latch bothWork(2);
    const auto nameOfThread = [&](int p_input) {
        // Input 1 waits for input 2, so a pool that stayed with one worker would never finish.
        // Input 3 skips the latch, whose count is used up by then.
        if (p_input < 3) bothWork.arrive_and_wait();
        // Linux allows 15 characters and a final zero. SnapshotCreator fills them alone, so the
        // pool must shorten it to make room for the suffix: SnapshotCreat_0.
        char name[16];
        pthread_getname_np(pthread_self(), name, sizeof name);
        return std::string(name);
    };
    IOThreadPool<int, std::string> pool(nameOfThread, "SnapshotCreator", 2);
    EXPECT_EQ(pool.ThreadsCount(), 1u);
    pool.AddInputs(std::vector{1, 2});
    std::set<std::string> names;
    const auto addNames = [&] {
        for (const auto& done : pool.GetOuputs()) names.insert(done->Output);
    };
    addNames();
    EXPECT_EQ(pool.ThreadsCount(), 2u);
    pool.Wait();
    addNames();
    EXPECT_EQ(names, (std::set<std::string>{"SnapshotCreat_0", "SnapshotCreat_1"}));
    EXPECT_EQ(pool.ThreadsCount(), 2u) << "idle for less than five seconds";

    // Any idle time is longer than -1 ms, so idle workers may end at once, yet three calls must
    // leave the last one.
    for (int i = 0; i < 3; ++i) pool.DisposeSleepingThreads(-1ms);
    EXPECT_EQ(pool.ThreadsCount(), 1u);
    pool.AddInput(3);
    EXPECT_EQ(pool.GetOuputs(3min).size(), 1u) << "the last worker still works";
}

TEST_F(IOThreadPools, LogWorkThatFailsAndGoOn) {
    IOThreadPool<int, int> pool(Double, "doubles", 1);
    pool.AddInputs(std::vector{1, -1, 2});
    pool.Wait();
    EXPECT_EQ(Outputs(pool), (std::vector{2, 4}));
    EXPECT_TRUE(Log.Contains("doubles_0 exception: too small"));
}

TEST_F(IOThreadPools, WorkOnTheCallingThreadWhenThreadingIsDisabled) {
    IOThreadPool<int, std::thread::id> pool([](int p_value) { return Double(p_value), std::this_thread::get_id(); },
                                            "ids", 1);
    const Replaced threads(AIOThreadPool::ThreadingDisabled, true);
    // The failure of -1 must not come out of AddInputs; it goes to SafeExceptionHandler and is
    // logged in the next frame.
    pool.AddInputs(std::vector{1, -1});
    EXPECT_EQ(Outputs(pool), std::vector{std::this_thread::get_id()});

    SafeExceptionHandler::Initialize();
    Engine::RunFrame(0.1);
    EXPECT_TRUE(Log.Contains("too small"));
}

TEST_F(IOThreadPools, FinishOnlyTheWorkInProgressWhenDisposed) {
    constexpr size_t INPUTS = 5000;  // a minute of work
    std::atomic<size_t> begun = 0;
    const auto slow = [&](int p_value) {
        ++begun;
        begun.notify_one();
        std::this_thread::sleep_for(12ms);
        return p_value;
    };
    IOThreadPool<int, int> pool(slow, "slow", 2);
    pool.AddInputs(std::vector<int>(INPUTS));
    // Blocks while begun is 0, so that Dispose meets work in progress.
    begun.wait(0);
    pool.Dispose();
    pool.Wait();
    EXPECT_LT(begun.load(), INPUTS);
    // Begun work is finished and the rest stays in the queue: with 4 begun, there are 4 outputs
    // and 4996 inputs left.
    EXPECT_EQ(Outputs(pool).size(), begun.load());
    EXPECT_EQ(pool.InputsCount(), INPUTS - begun.load());
    EXPECT_EQ(pool.ThreadsCount(), 0u);
}

}
}
