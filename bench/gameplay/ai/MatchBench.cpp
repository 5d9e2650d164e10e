// Whole matches of 19 bots and an idle player, one for each seed: who wins, when, and what a tick costs the server.
//
//     build/gameplay_ai_bench --benchmark_filter=Match/7/
#include <benchmark/benchmark.h>

#include <numeric>

#include "bench/CpuTime.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix {
namespace {

void Match(benchmark::State& p_state) {
    TestArena arena(p_state.range(0));
    std::vector<double> ticks;
    int32_t stuck = 0;
    for (auto _ : p_state)
        while (arena.Phase() == Episodes::EPhase::Exploration &&
               (ticks.size() < 90 || (arena.CoreOf("occult") && arena.CoreOf("fixers")))) {
            const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID) * 1e3;
            arena.Match.RunTicks();
            ticks.push_back(CpuSeconds(CLOCK_THREAD_CPUTIME_ID) * 1e3 - start);
            if (ticks.size() % 30 == 0) stuck = arena.WatchForStuck();
        }
    if (!arena.Match.Errors().empty()) p_state.SkipWithError(arena.Match.Errors().substr(0, 600).c_str());
    p_state.SetLabel(!arena.CoreOf("occult") ? "fixers win" : !arena.CoreOf("fixers") ? "occult win" : "NO CORE FELL");
    std::ranges::sort(ticks);
    p_state.counters["minutes"] = ticks.size() / Times::Duration::TICKS_PER_MINUTE;
    p_state.counters["stuck_s"] = stuck;
    // With the tick of the idle player's client, which runs on the same thread.
    p_state.counters["mean_ms"] = std::reduce(ticks.begin(), ticks.end()) / ticks.size();
    p_state.counters["p99_ms"] = ticks[ticks.size() * 99 / 100];
}
BENCHMARK(Match)->DenseRange(1, 20)->Iterations(1)->Unit(benchmark::kSecond);

}
}
