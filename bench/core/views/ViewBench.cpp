// A client's time when 1,000 crates come into view at once and vanish again: templates are asked for, objects made and
// linked, entities told. `ratio` compares it with copying and destroying the same objects in the same run.
#include <benchmark/benchmark.h>

#include <chrono>

#include "core/assets/AssetLoad.h"
#include "core/components/ViewComponents.h"
#include "tests/TestMatch.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Views {
namespace {

constexpr int COUNT = 1'000;

double SecondsOf(auto&& p_work) {
    const auto start = std::chrono::steady_clock::now();
    p_work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The yardstick for `ratio`: the same number of copies without entities or views. They share one
// parent, so a single Destroy removes them.
void CopyAndDestroy(const Engine::Object& p_template) {
    Engine::Object& parent = Engine::Object::Create("copies");
    for (int i = 0; i < COUNT; ++i) p_template.Clone(&parent);
    parent.Destroy();
}

void CratesComeAndGo(benchmark::State& p_state) {
    const bool isPooled = p_state.range(0) != 0;
    const std::string key = isPooled ? "PooledCrate" : "Crate";
    constexpr const char* CRATE = R"({"Components": {"BoxCollider": {}, "EntityView": {}}, "Children": [{}]})";
    // Both keys have the same content, so the two cases differ only in pooling.
    const Assets::TestContent content({{"Crate", {"Object", CRATE}}, {"PooledCrate", {"Object", CRATE}}});
    TestMatch match({ETarget::Client}, {});
    std::vector<GameEntity*> crates;
    for (int i = 0; i < COUNT; ++i) {
        crates.push_back(&match.Client().game.CreateEntity());
        crates.back()->Add<ClientViewPrefab>({{key}, isPooled});
    }
    // Loaded before the loop, because CopyAndDestroy needs the template and the first round would
    // otherwise include the loading.
    const auto load = Assets::GetOrLoadAssetAsync(key);
    while (!load->IsDone()) continue;

    double views = 0, copies = 0;
    for (auto _ : p_state) {
        const double seconds = SecondsOf([&] {
            // The entities stay throughout. Only this flag changes, with two ticks for the views
            // to come and one for them to go.
            for (GameEntity* crate : crates) crate->Set<ShouldLoadView>(true);
            match.RunTicks(2);
            for (GameEntity* crate : crates) crate->Set<ShouldLoadView>(false);
            match.RunTicks(1);
        });
        p_state.SetIterationTime(seconds);
        views += seconds;
        // Timed in turn with the views, so that a slow spell of the machine tends to hit both.
        copies += SecondsOf([&] { CopyAndDestroy(*load->Prefab()); });
    }
    // The sums of all rounds are divided: 6 ms of views against 2 ms of copies give 3.
    p_state.counters["ratio"] = views / copies;
    // A crate that comes and goes again is one item.
    p_state.SetItemsProcessed(p_state.iterations() * COUNT);
}
BENCHMARK(CratesComeAndGo)->Arg(0)->Arg(1)->ArgName("pooled")->UseManualTime()->Unit(benchmark::kMillisecond);

}
}
