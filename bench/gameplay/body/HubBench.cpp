// The tick of a server with players in the hub, of whom some walk about and the others stand: processor time of the
// main thread and of the whole process, and what one client receives.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "bench/CpuTime.h"
#include "bench/gameplay/body/Hub.h"

namespace Drovix {
namespace {

void PlayersInTheHub(benchmark::State& p_state) {
    const auto players = static_cast<int>(p_state.range(0));
    Networking::Hub hub(players);
    const Replaced threads(AIOThreadPool::ThreadingDisabled, false);
    const auto run = [&] {
        hub.Stroll(p_state.range(1));
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        hub.Match.RunTicks();
        return CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start;
    };
    for (int i = 0; i < 60; ++i) run();

    hub.Sent->Bytes = 0;
    std::vector<double> ticks;
    const double start = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID);
    for (auto _ : p_state) p_state.SetIterationTime(ticks.emplace_back(run()));
    const auto count = static_cast<double>(ticks.size());
    p_state.counters["process_ms"] = (CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - start) / count * 1e3;
    std::ranges::sort(ticks);
    p_state.counters["p99_ms"] = ticks[ticks.size() * 99 / 100] * 1e3;
    p_state.counters["kbit/client"] = static_cast<double>(hub.Sent->Bytes) * 8e-3 / players / count * 30;
    if (!hub.Match.Errors().empty()) p_state.SkipWithError(hub.Match.Errors().substr(0, 600).c_str());
}
BENCHMARK(PlayersInTheHub)
    ->ArgNames({"players", "walking"})
    ->Args({100, 100})
    ->Args({100, 20})
    ->Args({250, 250})
    ->Args({500, 500})
    ->Args({1000, 1000})
    ->Iterations(900)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}
}
