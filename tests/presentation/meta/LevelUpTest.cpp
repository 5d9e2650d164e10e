#include "data/meta/Leveling.h"
#include "tests/TestEpisode.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Leveling {

struct LevelUps : TestDesk {};

TEST_F(LevelUps, AreToldOnceAlsoAfterALostConnection) {
    StartEpisode(Match);
    const auto isTold = [] { return Shows("Level up!"); };
    const auto canChoose = [] { return Engine::FindTouchable("ChooseCard").has_value(); };
    OnServer().Replace<LevelUp>({{{"1", "CardOakheart"}}});
    ASSERT_TRUE(Match.RunUntil(isTold));
    ASSERT_TRUE(Match.RunUntil(canChoose));
    Match.Disconnect();
    Match.RunTicks(10);
    LogIn(0);
    EXPECT_FALSE(Match.RunUntil(isTold, 40));
    EXPECT_TRUE(canChoose());
}

}
