// Twenty duels of a newcomer against one bot, and against three, on a meadow and on a road with cover beside it. The
// first should be won clearly more often than not, the second hardly ever.
//
//     build/gameplay_ai_bench --benchmark_filter=Duels
#include <benchmark/benchmark.h>

#include "tests/gameplay/ai/Duel.h"

namespace Drovix {
namespace {

void Duels(benchmark::State& p_state) {
    constexpr int DUELS = 20;
    int won = 0, undecided = 0;
    float health = 0;
    for (auto _ : p_state)
        for (int seed = 1; seed <= DUELS; ++seed) {
            Duel duel(seed, p_state.range(0), p_state.range(1) ? Duel::ROAD : Duel::MEADOW);
            const bool isWon = duel.Wins();
            won += isWon;
            undecided += duel.IsUndecided();
            if (isWon) health += duel.Player().Get<Combat::Damages::CurrentHealth>().Value;
            if (!duel.Errors().empty()) p_state.SkipWithError(duel.Errors().substr(0, 600).c_str());
        }
    p_state.counters["won"] = won;
    p_state.counters["undecided"] = undecided;
    p_state.counters["health_left"] = won ? health / won : 0;
}
BENCHMARK(Duels)->ArgNames({"bots", "road"})->ArgsProduct({{1, 3}, {0, 1}})->Iterations(1)->Unit(benchmark::kSecond);

}
}
