/*
 * Checks that an ability button still answers its key after a reconnect, and that its sound is
 * logged once for the press, not again when the client comes back.
 */
#include "data/meta/Abilities.h"
#include "tests/TestEpisode.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Abilities {

struct AbilityButtons : TestDesk {
    void LoseConnection() {
        Match.Disconnect();
        Match.RunTicks(10);
        LogIn(0);
        Match.RunTicks(40);
    }
};

TEST_F(AbilityButtons, WorkAfterALostConnectionAndAreHeardOnlyWhenTheyArePressed) {
    StartEpisode(Match);
    ASSERT_TRUE(Match.RunUntil([] { return Engine::FindTouchable("Activate").has_value(); }));
    LoseConnection();
    Hold({Engine::EKey::Digit1});
    const auto hasSounded = [](const Engine::LogLine& p_line) { return p_line.Text.ends_with("Play activation sfx"); };
    EXPECT_EQ(std::ranges::count_if(Match.Log.Lines(), hasSounded), 1);
    LoseConnection();
    // The activation must still exist on the server, or a count of 1 would prove nothing about the
    // second reconnect.
    EXPECT_FALSE(Match.Server().game.GetGroup(AllOf<AbilityActivated>()).empty());
    EXPECT_EQ(std::ranges::count_if(Match.Log.Lines(), hasSounded), 1);
}

}
