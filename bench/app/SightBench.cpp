// A client that looks at a full hub, without its pictures: the processor time of the main thread for each tick with its
// frame. The server runs in the same thread and isn't counted.
#include <benchmark/benchmark.h>
#include <sys/prctl.h>

#include "bench/CpuTime.h"
#include "bench/gameplay/body/Hub.h"
#include "core/math/Geometry.h"
#include "data/avatars/Items.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "tests/TestScreen.h"

namespace Drovix {
namespace {

/// Notes the moments at which a role begins its tick.
class BeginOfTick final : IGroupListener {
public:
    BeginOfTick(Contexts& p_role, const char* p_thread)
        : m_group(p_role.game.GetGroup(AllOf<Times::LocalTick>()).Untyped()), m_thread(p_thread) {
        m_group.AddListener(*this);
    }
    ~BeginOfTick() { m_group.RemoveListener(*this); }
    double Seconds = 0;

private:
    void OnEntered(Entity&, ComponentNumber, const AnyComponent&) override {
        Seconds = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        prctl(PR_SET_NAME, m_thread);  // for profilers
    }
    void OnLeft(Entity&, ComponentNumber, const AnyComponent&) override {}

    Group& m_group;
    const char* const m_thread;
};

void Dress(Contexts& p_client) {
    const std::vector<std::string> items = Avatars::Item::AllNames();
    int player = 0;
    for (GameEntity& other : p_client.game.GetGroup(AllOf<Players::Player>().NoneOf<Avatars::AvatarHolder>())) {
        Avatars::AuthoredAvatar look{.SkinColorInColorpalette = player % 7};
        for (int item = 0; item < 8; ++item)
            look.Items.push_back({items[(player + item * 7) % items.size()], player % 6});
        other.Add<Avatars::AvatarHolder>({Avatars::ToAvatar(look)});
        ++player;
    }
}

void PlayersInSight(benchmark::State& p_state) {
    const auto players = static_cast<int>(p_state.range(0));
    const Replaced screen = OnScreen({1920, 1080});
    Networking::Hub hub(players, {ETarget::Server, ETarget::Client}, false);
    hub.Match.Wires.Delay = 0.01;
    hub.Match.LogIn(0, "viewer");
    Contexts& client = hub.Match.Client();
    const auto others = client.game.GetGroup(AllOf<Players::Player, Views::ViewPrefabInstance>());
    const auto run = [&](int p_ticks) {
        for (int i = 0; i < p_ticks; ++i) {
            hub.Stroll(players);
            hub.Match.RunTicks();
        }
    };
    while (!LocalPlayerOf(client.game) || others.size() < static_cast<size_t>(players)) run(10);
    Dress(client);
    run(players / 2 + 300);

    BeginOfTick server(hub.Server(), "server"), viewer(client, "client");
    std::vector<double> ticks;
    for (auto _ : p_state) {
        hub.Stroll(players);
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        prctl(PR_SET_NAME, "client");
        hub.Match.RunTicks();
        const double end = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        p_state.SetIterationTime(ticks.emplace_back(end - viewer.Seconds + server.Seconds - start));
        prctl(PR_SET_NAME, "server");
    }
    std::ranges::sort(ticks);
    p_state.counters["p10_ms"] = ticks[ticks.size() / 10] * 1e3;
    p_state.counters["p99_ms"] = ticks[ticks.size() * 99 / 100] * 1e3;
    p_state.counters["in_sight"] = static_cast<double>(others.size());
    if (!hub.Match.Errors().empty()) p_state.SkipWithError(hub.Match.Errors().substr(0, 600).c_str());
}
BENCHMARK(PlayersInSight)->Arg(10)->Arg(100)->Arg(500)->Iterations(600)->UseManualTime()->Unit(benchmark::kMillisecond);

}
}
