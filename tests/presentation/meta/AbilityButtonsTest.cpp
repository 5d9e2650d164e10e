#include "data/meta/Abilities.h"
#include "tests/TestEpisode.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Abilities {

struct AbilityButtons : TestDesk {};

TEST_F(AbilityButtons, WorkAfterALostConnection) {
    StartEpisode(Match);
    ASSERT_TRUE(Match.RunUntil([] { return Engine::FindTouchable("Activate").has_value(); }));
    Match.Disconnect();
    Match.RunTicks(10);
    LogIn(0);
    Match.RunTicks(40);
    Hold({Engine::EKey::Digit1});
    EXPECT_FALSE(Match.Server().game.GetGroup(AllOf<AbilityActivated>()).empty());
}

}
