#include "data/world/Factions.h"

#include "core/components/Components.h"
#include "data/body/Players.h"
#include "net/inputs/InputService.h"
#include "tests/TestOnline.h"

namespace Drovix::Factions {
namespace {

TEST(Factions, APlayerChangesSidesThroughItsRecord) {
    TestOnline online;
    Contexts& ann = online.AddPlayer("Ann");
    const auto player = [&] { return ann.game.UniqueEntity<Players::LocalPlayer>(); };
    WAIT(online, player() && ann.game.Find<Indices::Faction>("occult") && ann.game.Find<Indices::Faction>("fixers"));
    WAIT(online, player()->Has<FactionRef>());
    for (const char* name : {"occult", "fixers"}) {
        const uint32_t faction = ann.game.Find<Indices::Faction>(name)->Get<Id>().Value;
        ann.Inputs->Create<Inputs::ChangeFaction>({faction});
        WAIT(online, player()->Has<FactionRef>() && player()->Get<FactionRef>().FactionId == faction);
        EXPECT_FALSE(player()->Is<NoFaction>());
    }
}

}
}
