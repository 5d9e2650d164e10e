// One cycle of a server whose players stand among 2,000 entities, of which 200 move and turn. `all_us` is the CPU of
// all threads together and `main_us` the main thread's part, both of the median cycle, since others may use the
// machine. Marking the changes counts; making them doesn't.
//
// "Crowd": everybody sees everything. "Realm": each sees about a quarter. "LargeRealm": the same, in a world with
// nine times as much again that is out of sight.
#include <benchmark/benchmark.h>

#include "bench/CpuTime.h"
#include "bench/Sink.h"
#include "core/components/AssetComponents.h"
#include "core/components/TransformComponents.h"
#include "data/combat/Health.h"
#include "data/world/Factions.h"
#include "tests/replication/SnapshotRig.h"

namespace Drovix::Networking::Snapshots {
namespace {

using namespace Combat::Damages;
using Transforms::Position;
using Transforms::Rotation;

constexpr int ENTITIES = 2000, MOVERS = 200, CYCLES_A_SECOND = 10;
constexpr float SIDE = 400;

class Scene {
public:
    // The players count towards ENTITIES and are the first movers; every eighth of the others
    // joins until there are MOVERS. With 20 clients, 180 others move; with 200 clients, only the
    // players do.
    Scene(int p_clients, float p_sight, int p_outOfSight) {
        for (int i = 0; i < p_clients; ++i) {
            m_clients.push_back(&m_rig.AddClient());
            // All clients share one sink, so its packets and bytes are sums over all of them.
            m_clients.back()->Connection->Change<NetworkPeer>(
                [&](auto& p_peer) { p_peer.Peer = std::make_shared<Peer>(Sent); });
            m_movers.push_back(&Equip(m_rig.AddPlayer(*m_clients.back()), p_sight, 0));
        }
        for (int i = p_clients; i < ENTITIES; ++i) {
            GameEntity& entity = Equip(m_rig.Server().Game().CreateEntity(), 10, 0);
            if (m_movers.size() < MOVERS && i % 8 == 0) m_movers.push_back(&entity);
        }
        // Each 2,000 of these fill another strip of the world, SIDE wide. The first starts at x =
        // 800 and the ninth at 4,000, while the players start between 0 and 400. None of them is a
        // mover.
        for (int i = 0; i < p_outOfSight; ++i)
            Equip(m_rig.Server().Game().CreateEntity(), 10, SIDE * (2 + i / ENTITIES));
        // Three cycles before anything is measured, so that the clients have already acknowledged
        // a snapshot when the timing starts.
        for (int i = 0; i < 3; ++i) {
            Move();
            RunCycle();
        }
    }

    void Move() {
        for (GameEntity* mover : m_movers) {
            mover->Replace<Position>({mover->Get<Position>().Value + Vector3{Any(1) - 0.5f, 0, Any(1) - 0.5f}});
            mover->Replace<Rotation>({Quaternion::FromEuler({0, Any(360), 0})});
        }
    }

    /// Clients acknowledge one or two cycles late.
    void RunCycle() {
        // Clients with an even id acknowledge the last cycle's tick, those with an odd id the one
        // before: at tick 9 that is 9 and 6. At tick 3 the odd ones would get 0, which the lower
        // limit raises to 3.
        if (m_rig.Tick > 0)
            for (SnapshotRig::Node* client : m_clients)
                client->Connection->Replace<SnapshotReceived>({std::max(3u, m_rig.Tick - client->ClientId % 2 * 3)});
        m_rig.Server().Game().ReplaceUnique<Times::Tick>({m_rig.Tick += 3});
        Sent->Packets = 0;
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        m_rig.Server().Running.Execute();
        // Adds to what is there, because Cycle first stores the cost of marking in MainSeconds.
        MainSeconds += CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start;
        // Waits until there are as many packets as clients, so that work which other threads do
        // after Execute returns still falls into this cycle. Each cycle must therefore send at
        // least that many.
        while (std::cmp_less(Sent->Packets.load(), m_clients.size()))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }

    std::shared_ptr<Sink> Sent = std::make_shared<Sink>();
    double MainSeconds = 0;

private:
    float Any(float p_max) { return std::uniform_real_distribution<float>(0, p_max)(m_random); }

    GameEntity& Equip(GameEntity& p_entity, float p_radius, float p_x) {
        p_entity.Add<Templates::EntityTemplateInstance>({"SomeTemplate"});
        p_entity.Add<Position>({{p_x + Any(SIDE), Any(10), Any(SIDE)}});
        p_entity.Add<Rotation>({});
        p_entity.Add<NetworkAreaOfInterest>({p_radius, true});
        p_entity.Add<Health>({100});
        p_entity.Add<CurrentHealth>({Any(100)});
        p_entity.Add<Factions::FactionRef>({static_cast<uint32_t>(m_random() % 2)});
        p_entity.Set<Alive>(true);
        return p_entity;
    }

    SnapshotRig m_rig{true};
    // Has the default seed, so each scene draws the same sequence of numbers.
    std::minstd_rand m_random;
    std::vector<SnapshotRig::Node*> m_clients;
    std::vector<GameEntity*> m_movers;
};

// Takes a copy, since nth_element reorders the values. Of an even number it returns the upper
// middle one: index 100 of 200. The list must not be empty.
double Median(std::vector<double> p_values) {
    const auto middle = p_values.begin() + static_cast<ptrdiff_t>(p_values.size() / 2);
    std::ranges::nth_element(p_values, middle);
    return *middle;
}

void Cycle(benchmark::State& p_state, float p_sight, int p_outOfSight) {
    const auto clients = static_cast<int>(p_state.range(0));
    Scene scene(clients, p_sight, p_outOfSight);
    // Forgets the bytes of the cycles that the constructor ran.
    scene.Sent->Bytes = 0;
    std::vector<double> main, all;
    for (auto _ : p_state) {
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        scene.Move();
        const double marking = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        // Everything is marked now, so a second round shows the cost of the changes themselves.
        scene.Move();
        const double now = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        // The first round costs changes and marking, the second only changes. If they take 50 and
        // 30 us, marking took 20.
        scene.MainSeconds = (marking - start) - (now - marking);

        // CPU time of all threads but this one so far. The same difference after the cycle, less
        // this value, is what the other threads spent on it.
        const double others = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        scene.RunCycle();
        const double workers = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - others;
        p_state.SetIterationTime(scene.MainSeconds + workers);
        main.push_back(scene.MainSeconds);
        all.push_back(scene.MainSeconds + workers);
    }
    const auto cycles = static_cast<double>(p_state.iterations());
    p_state.counters["all_us"] = Median(all) * 1e6;
    p_state.counters["main_us"] = Median(main) * 1e6;
    p_state.counters["main_%"] = 100 * Median(main) / Median(all);
    // Bytes for each client in a cycle, times the cycles in a second: 4,000,000 bytes in 200
    // cycles for 20 clients are 1,000 each, so 10,000 a second.
    p_state.counters["bytes/client/s"] = static_cast<double>(scene.Sent->Bytes) / cycles / clients * CYCLES_A_SECOND;
}

void Options(benchmark::internal::Benchmark* p_benchmark) {
    p_benchmark->ArgName("clients")->Arg(20)->Arg(200)->Iterations(200)->UseManualTime()->Unit(benchmark::kMicrosecond);
}
// A sight of 800 is more than the diagonal of the square, about 566, so nobody is out of reach.
BENCHMARK_CAPTURE(Cycle, Crowd, 2 * SIDE, 0)->Apply(Options);
BENCHMARK_CAPTURE(Cycle, Realm, 120, 0)->Apply(Options);
BENCHMARK_CAPTURE(Cycle, LargeRealm, 120, 9 * ENTITIES)->Apply(Options);

}
}
