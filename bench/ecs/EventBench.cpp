// Measures a change that an index and a listener follow, and the change events of a tick in which nothing has changed.
#include <benchmark/benchmark.h>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/types/TypeTable.h"
#include "ecs/ContextOf.h"
#include "ecs/events/EventSystem.h"
#include "ecs/events/Listener.h"

namespace Drovix {
namespace {

constexpr int COUNT = 2000;

class Ear : public ChangedListener<GameEntity, Parent> {
public:
    const Engine::RefAnchor& Anchor() const override { return m_anchor; }
    uint32_t Sum = 0;

private:
    void OnChanged(GameEntity&, const Parent& p_parent) override { Sum += p_parent.Id; }
    Engine::RefAnchor m_anchor;
};

/// Everybody gets another parent, every fourth tick a new one. One index follows, and in range(0) ticks a listener
/// hears.
void ReplaceWithIndex(benchmark::State& p_state) {
    const bool isHeard = p_state.range(0) != 0;
    GameContext game(TypesOfProgram().Of("Game").Info());
    game.AddIndex(std::make_unique<EntityIndex<uint32_t>>(
        "Parent", game.GetGroup(AllOf<Parent>()).Untyped(),
        [](const Entity&, ComponentNumber, const AnyComponent& p_component) { return p_component.As<Parent>().Id; }));
    auto events = std::make_unique<Systems>();
    if (isHeard) events = std::make_unique<ChangeEvents>(game);
    Ear ear;
    std::vector<GameEntity*> entities;
    for (int i = 0; i < COUNT; ++i) {
        entities.push_back(&game.CreateEntity());
        if (isHeard) AddListener<Parent>(*entities.back(), ear);
        entities.back()->Add<Parent>({0});
    }
    uint32_t tick = 0;
    for (auto _ : p_state) {
        ++tick;
        for (uint32_t i = 0; i < COUNT; ++i) entities[i]->Replace<Parent>({(i + tick) / 4});
        events->Execute();
    }
    benchmark::DoNotOptimize(ear.Sum);
    p_state.counters["s_each"] =
        benchmark::Counter(COUNT, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(ReplaceWithIndex)->ArgName("listener")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

/// The eleven event features of one role.
void IdleEvents(benchmark::State& p_state) {
    std::vector<std::unique_ptr<Context>> contexts;
    std::vector<std::unique_ptr<Systems>> events;
    for (const ContextTypes& types : TypesOfProgram().AllContexts()) {
        contexts.push_back(std::make_unique<Context>(types.Info()));
        events.push_back(std::make_unique<ChangeEvents>(*contexts.back()));
    }
    for (auto _ : p_state)
        for (const auto& systems : events) systems->Execute();
}
BENCHMARK(IdleEvents);

}
}
