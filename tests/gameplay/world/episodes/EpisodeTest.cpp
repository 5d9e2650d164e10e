#include "tests/TestEpisode.h"

namespace Drovix::Episodes {
namespace {

TEST(Episode, EachFactionArrivesOnceInItsBaseAndStandsThere) {
    TestEpisode episode({"occult", "fixers"});
    episode.Start();
    EXPECT_EQ(episode.Phase(), EPhase::Exploration);
    episode.Match.RunTicks(60);
    EXPECT_LT(Distance(PlaceOf(episode.OnClient(0)), {66, 14, 66}), 12);
    EXPECT_LT(Distance(PlaceOf(episode.OnClient(1)), {254, 14, 254}), 12);
    EXPECT_EQ(episode.Match.Errors(), "");
}

TEST(Episode, StartsWithoutARealm) {
    TestPlayers players(2);
    StartEpisode(players.Match);
    players.Match.RunTicks(30);
    EXPECT_TRUE(players.OnClient(1).Is<InExploration>());
    EXPECT_FALSE(players.OnServer().Has<Spawning::TeleportingToSpawn>());
    EXPECT_EQ(players.Match.Errors(), "");
}

}
}
