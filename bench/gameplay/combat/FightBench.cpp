// The server's tick in a match of 20 players: standing about, and running with the trigger held.
#include <benchmark/benchmark.h>

#include <chrono>

#include "core/collections/Historic.h"
#include "data/body/Controls.h"
#include "data/body/Transforms.h"
#include "ecs/ContextListener.h"
#include "tests/TestFight.h"

namespace Drovix::Combat {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int PLAYERS = 20;

/// Notes when a role's last tick began. The roles of a match take turns, so the server's tick ends when the first
/// client's tick begins.
struct TickStart : AChangeListener {
    explicit TickStart(Contexts& p_role) { Listen(p_role.game); }
    void ComponentChanged(Entity&, ComponentNumber p_number) override {
        if (p_number == NUMBER<In::Game, Times::LocalTick>) Time = Clock::now();
    }
    Clock::time_point Time;
};

/// Two rows face each other and sidestep together, so that every shot hits somebody who must be rewound.
void TwentyPlayers(benchmark::State& p_state) {
    const bool fire = p_state.range(0) != 0;
    std::vector<std::string> factions;
    for (int i = 0; i < PLAYERS; ++i) factions.push_back(i % 2 ? "fixers" : "occult");
    TestFight fight(factions);
    for (int i = 0; i < PLAYERS; ++i) fight.Place(i, {3.f * static_cast<float>(i / 2), 0, i % 2 * 15.f}, i % 2 * 180.f);
    for (int i = 0; fire && i < PLAYERS; ++i) fight.Send<Holdables::Inputs::ToggleHoldableFocus>(i);

    const TickStart server(fight.Match.Server()), client(fight.Match.Client());
    int tick = 0, hits = 0;
    for (auto _ : p_state) {
        const float side = tick++ / 30 % 2 ? 1 : -1;
        for (int i = 0; fire && i < PLAYERS; ++i) {
            CreateInput<Controls::JoystickPosition>(fight.Match.Client(i), {{i % 2 ? side : -side, 0}});
            const Vector3 seen = fight.OnServer(i ^ 1).Get<Transforms::PositionBuffer>().Buffer->Get(6).Position;
            AimAt(fight.Match.Server(), fight.OnServer(i), seen + UP);
            fight.WeaponOf(i).Replace<Weapon::WeaponMagazine>({24});
            fight.OnServer(i).Replace<Damages::CurrentHealth>({100});
            hits += fight.OnServer(i).Has<Damages::DamageTaken>();
        }
        fight.Match.RunTicks(1);
        p_state.SetIterationTime(std::chrono::duration<double>(client.Time - server.Time).count());
    }
    p_state.counters["hits"] = benchmark::Counter(hits, benchmark::Counter::kAvgIterations);
}
BENCHMARK(TwentyPlayers)
    ->Arg(0)
    ->Arg(1)
    ->ArgName("fire")
    ->Iterations(900)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}
}
