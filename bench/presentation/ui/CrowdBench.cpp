// A client's time in each frame for the names above a crowd and its markers on the map. The players themselves are left
// out: bench/presentation/avatars has them.
#include <benchmark/benchmark.h>

#include "core/assets/AssetsExtensions.h"
#include "data/realm/Tracking.h"
#include "data/ui/Pins.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "presentation/ui/pins/Pins.h"
#include "tests/presentation/ui/TestHud.h"

namespace Drovix::Pins {
namespace {

class Crowd : public TestHud {
public:
    /// The players stand in rows of ten, a metre apart, and 5 m before the player who looks at them.
    explicit Crowd(int p_players) {
        OnServer().Replace<Teams::TeamRef>({1});
        for (int i = 0; i < p_players; ++i) Add("Player " + std::to_string(i), {i % 10 - 4.5f, 0, 5.f + i / 10});
        Match.RunTicks(30);
    }

private:
    void TestBody() override {}
    void Add(const std::string& p_name, Vector3 p_place) {
        UIEntity& pin = AddEntityTemplateInstance(Client.uI.CreateEntity(), AssetReference{"NamePin"});
        pin.Add<PinLabel>({{1, 1, 1, 1}, {}, false});
        pin.Add<PinText>({p_name});
        pin.Add<PinLevel>({5});
        MovePin(pin, p_place + Vector3{0, 2, 0});

        GameEntity& player = Client.game.CreateEntity();
        player.Add<Transforms::Position>({p_place});
        player.Add<Factions::FactionRef>({1});
        player.Add<Teams::TeamRef>({2});
        player.Add<Tracking::WorldPoint>({});
        player.Set<Players::Player>(true);
    }
};

void FramesBeforeACrowd(benchmark::State& p_state) {
    Crowd crowd(static_cast<int>(p_state.range(0)));
    for (auto _ : p_state) Engine::RunFrame(1 / 30.0);
    int names = 0;
    for (const Engine::VisibleText& text : Engine::VisibleTexts()) names += text.Text.starts_with("Player ");
    p_state.counters["names"] = names;
}
BENCHMARK(FramesBeforeACrowd)->Arg(50)->Arg(100)->Arg(200)->Arg(500)->ArgName("players")->Unit(benchmark::kMillisecond);

}
}
