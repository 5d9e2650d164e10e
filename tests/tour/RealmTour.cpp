/*
 * Drives one player through the hub and then through five places of a match, with a named stop at
 * each sight. Between some stops the quality is changed in the menu, so that the pictures differ
 * in quality as well as in place. The steps build on each other: the pose check and the last stop
 * rely on the player still being at the last of the listed views.
 */
#include "core/components/TransformComponents.h"
#include "data/avatars/Animation.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "net/commands/CommandHandler.h"
#include "tests/TestEpisode.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;

TEST_F(Tour, ThroughTheHubAndTheValley) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    EXPECT_TRUE(Player().Is<Episodes::InHQ>());
    Stop("hub-arrival");

    const Vector3 start = PlaceOf(Player());
    Hold({EKey::S}, 30);
    EXPECT_GT(Distance(PlaceOf(Player()), start), 2);

    Hold({EKey::Escape});
    Tap("Mid");
    Hold({EKey::Escape});
    Stop("hub-medium-quality");
    Hold({EKey::Escape});
    Tap("High");
    Hold({EKey::Escape});

    ASSERT_TRUE(SendIntoMatch(Online, Player())) << Online.EndOfLog();
    Player().Replace<Combat::Damages::Immortal>({});  // turrets see her at some of these places
    const struct {
        const char* Name;
        Vector3 Place;
        float Heading;
    } views[] = {{"valley-base", {86, 16, 86}, 225},
                 {"valley-lane", {104, 17, 104}, 45},
                 {"valley-bridge", {146, 15.5f, 149}, 55},
                 {"valley-tower", {208, 19, 186}, 140},
                 {"valley-below-bridge", {160, 13, 160.5f}, 320}};
    for (const auto& [name, at, heading] : views) {
        Place(Player(), at, heading);
        RunTicks(15);
        ASSERT_NO_FATAL_FAILURE(AwaitSurroundings());
        RunTicks(60);
        // A view's place need not touch the ground exactly, so she may settle by less than 4
        // units. A fall through the ground during the 60 ticks before would take her further than
        // that.
        EXPECT_LT(Distance(PlaceOf(Player()), at), 4) << "she stands on the ground";
        Stop(name);
    }
    EXPECT_EQ(Player().Get<Avatars::Animation::AvatarPose>().Current, Avatars::Animation::EPose::Crouch)
        << "there is no room to stand below the bridge";

    Hold({EKey::Escape});
    Tap("Low");
    Hold({EKey::Escape});
    RunTicks(30);
    Stop("valley-lowest-quality");
}

}
