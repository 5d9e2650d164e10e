/*
 * Sends pings to a server and looks at which clients then have a marker or a notice. The first
 * test checks place, distance, faction and lifetime, the second one the mute of a single listener,
 * and the third one the limit on quick pings. Distances, lifetimes and limits are configured on
 * the server where a test depends on their numbers.
 */
#include "data/audio/Voice.h"
#include "data/realm/Markers.h"
#include "tests/TestFight.h"

namespace Drovix::Markers {
namespace {

size_t MarkersIn(Contexts& p_role) { return p_role.game.GetGroup(AllOf<Marker>()).size(); }

TEST(Markers, NearFriendsSeeTheLatestPingForAWhile) {
    TestFight fight({"occult", "fixers", "occult", "occult"});
    Configure<MarkersConfigComponent>(fight.Match.Server(), [](auto& p_config) {
        p_config.AlertDistance = 25;
        p_config.MarkerLifetime = {60};
    });
    // The server must hold one marker after the second ping too, so a new ping takes the place of
    // the same player's former one.
    for (const Vector3 place : {Vector3{-5, 0, 5}, {28, 0, 3}}) {
        fight.AimAt(0, place);
        fight.Send<CreateMarker>(0);
        fight.Settle();
        ASSERT_EQ(MarkersIn(fight.Match.Server()), 1u);
        const uint32_t marker = fight.OnClient(2).Get<CurrentMarker>().MarkerId;
        EXPECT_LT(Distance(PlaceOf(*fight.Match.Client(2).game.Find<Indices::Id>(marker)), place), 1);
        EXPECT_EQ(MarkersIn(fight.Match.Client(1)), 0u) << "an enemy";
        EXPECT_EQ(MarkersIn(fight.Match.Client(3)), 0u) << "too far from who pinged";
    }
    fight.Match.RunTicks(60);
    EXPECT_EQ(MarkersIn(fight.Match.Client(0)), 0u);
    EXPECT_FALSE(fight.OnServer().Has<CurrentMarker>());
    EXPECT_EQ(fight.Match.Errors(), "");
}

TEST(Markers, NobodyIsToldOfThePingsOfAMutedPlayer) {
    TestFight fight({"occult", "occult", "occult"});
    fight.Match.Client(1).network.ReplaceUnique<Audio::Voice::LocalMutes>({{Text(TestPlayers::NameOf(0))}});
    fight.AimAt(0, {0, 0, 5});
    fight.Send<CreateMarker>(0);
    fight.Settle();
    EXPECT_FALSE(WasTold(fight.Match.Client(1), "user0 marked a place"));
    EXPECT_TRUE(WasTold(fight.Match.Client(2), "user0 marked a place"));
}

TEST(Markers, ABurstMustWaitAndSlowPingsNeedNot) {
    TestFight fight({"occult"});
    Configure<MarkersConfigComponent>(fight.Match.Server(), [](auto& p_config) {
        p_config.CooldownThreshold = 3;
        p_config.CooldownThresholdDelay = {30};
        p_config.CooldownDuration = {150};
    });
    fight.AimAt(0, {0, 0, 5});
    // The pings at 0, 10 and 20 lie within 30 ticks and reach the threshold of 3, so 25 and 150
    // are refused. That 152 is accepted shows that the wait of 150 does not start at the third
    // ping, or it would last until 170. 152, 172 and 192 span 40 ticks, which is no burst, so 193
    // is accepted as well.
    const std::vector<int> asked{0, 10, 20, 25, 150, 152, 172, 192, 193};
    std::vector<int> placed;
    for (uint32_t tick = 0, last = 0; tick <= 193; ++tick) {
        if (std::ranges::count(asked, static_cast<int>(tick)))
            CreateCommand<CreateMarker>(fight.Match.Server(), {}, IdOf(fight.OnServer()));
        fight.Match.RunTicks(1);
        const auto* current = fight.OnServer().TryGet<CurrentMarker>();
        // The exchange stores the marker's id while comparing it with the former one, so a tick is
        // noted only when the marker has changed. A refused ping leaves the old id and adds
        // nothing.
        if (current && std::exchange(last, current->MarkerId) != current->MarkerId) placed.push_back(tick);
    }
    EXPECT_EQ(placed, (std::vector{0, 10, 20, 152, 172, 192, 193}));
}

}
}
