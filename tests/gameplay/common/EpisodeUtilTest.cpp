/*
 * Checks that a time is given only in the exploration phase and with a timer present, by adding
 * these one after the other.
 */
#include "gameplay/common/EpisodeUtil.h"

#include "core/components/TimeComponents.h"
#include "data/world/Episodes.h"
#include "tests/TestMatch.h"

namespace Drovix {
namespace {

TEST(EpisodeUtil, TellsTheTimeOfTheExplorationOnly) {
    using namespace Episodes;
    TestMatch match({ETarget::Server});
    Contexts& server = match.Server();
    EXPECT_FALSE(EpisodeUtil::TryGetTimeInExploration(server));
    GameEntity& episode = server.game.SetUnique<Episode>({EPhase::Exploration});
    EXPECT_FALSE(EpisodeUtil::TryGetTimeInExploration(server));
    episode.Add<Times::Timer>({100, {300}});
    // The timer started at tick 100 and runs for 300, so at tick 145 the answer is 145 - 100 = 45.
    server.game.ReplaceUnique<Times::Tick>({145});
    EXPECT_EQ(EpisodeUtil::TryGetTimeInExploration(server), Times::Duration{45});
    episode.Replace<Episode>({EPhase::Result});
    EXPECT_FALSE(EpisodeUtil::TryGetTimeInExploration(server));
}

}
}
