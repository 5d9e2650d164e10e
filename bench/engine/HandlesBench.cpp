// Time to start a routine, and to tell the listeners of an action.
#include <benchmark/benchmark.h>

#include <vector>

#include "engine/JAction.h"
#include "engine/Loop.h"
#include "engine/Routine.h"

namespace Drovix::Engine {
namespace {

// Starts a thousand coroutines and runs a frame in each iteration, and separately invokes one
// action that has five subscriptions.
constexpr int COUNT = 1'000;

Routine WaitOneFrame() { co_await NextFrame(); }

void StartsRoutines(benchmark::State& p_state) {
    std::vector<RunningRoutine> running(COUNT);
    for (auto _ : p_state) {
        // The same handles serve each iteration, so from the second one on, Start meets a handle
        // that was used before.
        for (RunningRoutine& routine : running) routine.Start(WaitOneFrame());
        RunFrame(0.01);
    }
    p_state.SetItemsProcessed(p_state.iterations() * COUNT);
}
BENCHMARK(StartsRoutines)->Unit(benchmark::kMicrosecond);

struct Counter {
    void Add(int p_value) { Sum += p_value; }
    int64_t Sum = 0;
};

void TellsFiveListeners(benchmark::State& p_state) {
    // The vector has its full size before addresses of its elements are passed on; growing it
    // later would move them.
    std::vector<Counter> counters(5);
    JAction<int> action;
    std::vector<JSubscription> subscriptions;
    for (Counter& counter : counters) subscriptions.push_back(action.Subscribe(&counter, &Counter::Add));
    for (auto _ : p_state) action.Invoke(1);
    benchmark::DoNotOptimize(counters.front().Sum);
}
BENCHMARK(TellsFiveListeners);

}
}
