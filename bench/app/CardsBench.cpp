// A client whose player has been here for years and owns thousands of cards, in the hub. The arrival of the first case
// also loads the game's content.
#include "bench/app/ClientTicks.h"
#include "core/components/AssetComponents.h"
#include "data/meta/Cards.h"
#include "services/Belongings.h"
#include "tests/TestHands.h"
#include "tests/TestOnline.h"
#include "tests/TestScreen.h"

namespace Drovix {
namespace {

// Joins the simulated hands to an online game: the ticks that pass while they act are run there.
struct Collector : TestHands {
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }

    TestOnline Online{TestMatch::ConfigsWithRealm()};
};

void OwnCards(benchmark::State& p_state) {
    const auto cards = static_cast<size_t>(p_state.range(0));
    const Replaced screen = OnScreen({1920, 1080});
    Collector player;
    const std::string id = player.Online.IdOf("Ann");
    {
        // The block ends the call before the player is added, so the cards are in the store by
        // then.
        Services::Call call(player.Online.Services.Store());
        // Even numbers give a CardSledge and odd ones a CardClover: 12 cards are six of each.
        for (size_t card = 0; card < cards; ++card)
            Services::GiveCard(call, id, card % 2 ? "CardClover" : "CardSledge");
        call.Commit();
    }
    Contexts& client = player.Online.AddPlayer("Ann");
    ClientTicks arrival(player.Online.Server(), client);
    double longest = 0;
    const auto complete = client.cards.GetGroup(AllOf<Cards::CardOwner, Templates::EntityTemplateInstanceSetup>());
    const auto isIn = [&] { return complete.size() >= cards && Engine::FindTouchable("Profile"); };
    const bool hasArrived = StepUntil(isIn, [&] {
        const size_t before = complete.size();
        const double seconds = arrival.Measure([&] { player.Online.RunTicks(1); });
        // Only ticks in which cards were completed count, so a long tick without any doesn't raise
        // arrival_at_most_ms.
        if (complete.size() > before) longest = std::max(longest, seconds);
    });
    if (!hasArrived) return p_state.SkipWithError("The player or the cards never arrive");
    // Leaves the aftermath of the arrival out of the measured ticks.
    player.RunTicks(150);
    // With `listed` at 1, the ticks are measured after OwnedTab has been tapped.
    if (p_state.range(1)) {
        player.Hold({Engine::EKey::K});
        player.Tap("OwnedTab");
        player.RunTicks(60);
    }
    // A fresh ClientTicks, so the percentiles don't include the ticks of the arrival.
    ClientTicks ticks(player.Online.Server(), client);
    for (auto _ : p_state) p_state.SetIterationTime(ticks.Measure([&] { player.Online.RunTicks(1); }));
    ticks.CountInto(p_state);
    p_state.counters["arrival_at_most_ms"] = longest * 1e3;
}
// 300 ticks put p99 at index 297 of the sorted times, the third longest.
BENCHMARK(OwnCards)
    ->ArgNames({"cards", "listed"})
    ->ArgsProduct({{12, 10000}, {0, 1}})
    ->Iterations(300)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}
}
