// The entity framework beside the same work on plain arrays. Each benchmark reports `ratio`: its time an item divided
// by the plain one's, measured in the same run.
#include <benchmark/benchmark.h>

#include <chrono>

#include "ecs/ContextOf.h"
#include "engine/Fields.h"

namespace Drovix {

namespace In {
// Runs four workloads on entities with ten small components each: creating them, reading two
// components, replacing one, and removing then adding one. Compare takes a pair of lambdas, the
// framework's and the plain one, repeats the first in the benchmark loop and then hands both to
// Time for the counters. A lambda therefore runs many times on the same data and must leave it fit
// for the next run. What a benchmark sets up before Compare stays outside the measured time.
struct Bench;
}

template <int N>
struct Part {
    float Value = 0;
    float Other = 0;
};

template <int N>
inline constexpr ComponentNumber NUMBER<In::Bench, Part<N>> = N * 60;  // spread over a table as large as the game's

namespace {

constexpr int COUNT = 20000;

struct Bench : ContextOf<In::Bench> {
    static ContextInfo Info() {
        // Both lists have 700 entries, enough for the highest component number in use, 9 * 60 =
        // 540. Being static, they are built once and outlive each local Bench.
        static const std::vector<std::string_view> NAMES(700, "Part");
        return {"Bench", NAMES, NAMES};
    }
    Bench() : ContextOf(Info()) {}

    EntityOf<In::Bench>& Make(float p_value) {
        auto& entity = CreateEntity();
        // The fold adds Part<0> to Part<9> in that order, each with p_value as Value and 0 as
        // Other.
        [&]<int... N>(std::integer_sequence<int, N...>) { (entity.Add<Part<N>>({p_value, 0}), ...); }
        (std::make_integer_sequence<int, 10>());
        return entity;
    }
};

// An array needs one element type, so Part<0> stands for all ten parts, and the index takes the
// place of N.
struct Plain {
    std::array<Part<0>, 10> Parts;
};

/// Nanoseconds an item of p_work, which treats COUNT items.
template <class TWork>
double Time(TWork&& p_work) {
    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        const auto start = std::chrono::steady_clock::now();
        p_work();
        const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
        // The quickest of five rounds counts, as it was disturbed least by other work. A round of
        // 2 ms gives 2,000,000 / 20,000 = 100 ns an item.
        best = std::min(best, taken.count() / COUNT);
    }
    return best;
}

// The time that the library reports is that of p_work alone. The counters come from extra rounds
// after the loop: 100 ns against 25 ns gives a ratio of 4.
template <class TWork, class TPlain>
void Compare(benchmark::State& p_state, TWork&& p_work, TPlain&& p_plain) {
    for (auto _ : p_state) p_work();
    const double ours = Time(p_work), plain = Time(p_plain);
    p_state.counters["ns"] = ours;
    p_state.counters["plain_ns"] = plain;
    p_state.counters["ratio"] = ours / plain;
}

void CreateWithTenComponents(benchmark::State& p_state) {
    Bench context;
    Compare(
        p_state,
        [&] {
            for (int i = 0; i < COUNT; ++i) context.Make(1);
            // The reset is timed along with the creation, just as the plain vector frees its
            // entities at the end of its lambda.
            context.Reset();
        },
        [] {
            std::vector<std::unique_ptr<Plain>> entities;
            for (int i = 0; i < COUNT; ++i) entities.push_back(std::make_unique<Plain>(Plain{{{{1, 0}}}}));
            benchmark::DoNotOptimize(entities.data());
        });
}
BENCHMARK(CreateWithTenComponents)->Unit(benchmark::kMillisecond);

void ReadTwoComponentsOfAGroup(benchmark::State& p_state) {
    Bench context;
    for (int i = 0; i < COUNT; ++i) context.Make(static_cast<float>(i));
    const auto group = context.GetGroup(AllOf<Part<2>, Part<7>>());
    std::vector<Plain> plain(COUNT);
    Compare(
        p_state,
        [&] {
            float sum = 0;
            for (auto& entity : group) sum += entity.Get<Part<2>>().Value * entity.Get<Part<7>>().Value;
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            float sum = 0;
            for (const Plain& entity : plain) sum += entity.Parts[2].Value * entity.Parts[7].Value;
            benchmark::DoNotOptimize(sum);
        });
}
BENCHMARK(ReadTwoComponentsOfAGroup)->Unit(benchmark::kMicrosecond);

void Replace(benchmark::State& p_state) {
    Bench context;
    for (int i = 0; i < COUNT; ++i) context.Make(1);
    const auto group = context.GetGroup(AllOf<Part<3>>());
    std::vector<Plain> plain(COUNT);
    Compare(
        p_state,
        [&] {
            for (auto& entity : group) entity.Replace<Part<3>>({2, 3});
        },
        [&] {
            for (Plain& entity : plain) entity.Parts[3] = {2, 3};
            benchmark::DoNotOptimize(plain.data());
        });
}
BENCHMARK(Replace)->Unit(benchmark::kMicrosecond);

void RemoveAndAdd(benchmark::State& p_state) {
    Bench context;
    for (int i = 0; i < COUNT; ++i) context.Make(1);
    const auto group = context.GetGroup(AllOf<Part<3>, Part<4>>());
    // An entity without Part<3> no longer matches the group, so the work walks a copy of the
    // members and not the group it is changing.
    std::vector<EntityOf<In::Bench>*> entities;
    group.CopyTo(entities);
    std::vector<Plain> plain(COUNT);
    std::vector<const Plain*> members;
    Compare(
        p_state,
        [&] {
            for (auto* entity : entities) {
                entity->Remove<Part<3>>();
                entity->Add<Part<3>>({2, 3});
            }
        },
        [&] {
            // clear() keeps the capacity, so only the first run pays for growing the list.
            members.clear();
            for (Plain& entity : plain) {
                entity.Parts[3] = {2, 3};
                members.push_back(&entity);
            }
            benchmark::DoNotOptimize(members.data());
        });
}
BENCHMARK(RemoveAndAdd)->Unit(benchmark::kMicrosecond);

}

}
