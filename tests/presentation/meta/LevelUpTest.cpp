/*
 * Sets the level and the card choice directly on the server and watches the client: the message
 * comes once per level, while the choice stays open as long as the server holds it. The steps
 * build on each other, from level 2 to level 4, in one match.
 */
#include "data/meta/Leveling.h"
#include "tests/TestEpisode.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Leveling {

struct LevelUps : TestDesk {};

TEST_F(LevelUps, AreToldOnceAlsoWithSeveralCardsAndAfterALostConnection) {
    StartEpisode(Match);
    const auto isTold = [] { return Shows("Level up!"); };
    const auto canChoose = [] { return Engine::FindTouchable("ChooseCard").has_value(); };
    OnServer().Replace<PlayerExperience>({2, 0, 1000});
    OnServer().Replace<LevelUp>({{{"1", "CardOakheart"}}});
    ASSERT_TRUE(Match.RunUntil(isTold));
    ASSERT_TRUE(Match.RunUntil(canChoose));
    OnServer().Replace<PlayerExperience>({3, 0, 1000});
    ASSERT_TRUE(Match.RunUntil(isTold)) << "the card of the second level isn't chosen yet";
    ASSERT_TRUE(Match.RunUntil([&] { return !isTold() && canChoose(); }));
    OnServer().Remove<LevelUp>();
    ASSERT_TRUE(Match.RunUntil([&] { return !canChoose(); }));
    // The level is still 3, so the new choice must appear without the message.
    OnServer().Replace<LevelUp>({{{"2", "CardOakheart"}}});
    EXPECT_FALSE(Match.RunUntil(isTold, 40));
    EXPECT_TRUE(canChoose());
    Match.Disconnect();
    Match.RunTicks(10);
    LogIn(0);
    // The reconnected client gets level 3 afresh and must not take it for news.
    EXPECT_FALSE(Match.RunUntil(isTold, 40));
    EXPECT_TRUE(canChoose());
    OnServer().Remove<LevelUp>();
    OnServer().Replace<PlayerExperience>({4, 0, 1000});
    OnServer().Replace<LevelUp>({{{"3", "CardOakheart"}}});
    EXPECT_TRUE(Match.RunUntil(isTold));
}

}
