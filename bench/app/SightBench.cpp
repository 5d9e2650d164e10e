// A client that looks at a full hub, without its pictures.
#include "bench/app/ClientTicks.h"
#include "bench/gameplay/body/Hub.h"
#include "core/math/Geometry.h"
#include "data/avatars/Items.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "tests/TestScreen.h"

namespace Drovix {
namespace {

// Derives each look from a running number, so that neighbours differ without any chance involved.
// Player 3 gets skin colour 3 and the items 3, 10, 17 and so on up to 52, wrapped at the number of
// items, all in colour 3.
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
    // Dress reaches the players that are present at this moment, so it has to wait until they have
    // come into view.
    Dress(client);
    // Grows with the crowd: 305 ticks for 10 players, 550 for 500.
    run(players / 2 + 300);

    ClientTicks ticks(hub.Server(), client);
    for (auto _ : p_state) {
        // Outside Measure, so that moving the players isn't counted.
        hub.Stroll(players);
        p_state.SetIterationTime(ticks.Measure([&] { hub.Match.RunTicks(); }));
    }
    ticks.CountInto(p_state);
    p_state.counters["in_sight"] = static_cast<double>(others.size());
    // A run with errors is reported as failed, with the first 600 characters of them.
    if (!hub.Match.Errors().empty()) p_state.SkipWithError(hub.Match.Errors().substr(0, 600).c_str());
}
BENCHMARK(PlayersInSight)->Arg(10)->Arg(100)->Arg(500)->Iterations(600)->UseManualTime()->Unit(benchmark::kMillisecond);

}
}
