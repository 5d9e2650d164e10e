/*
 * Follows a moderator through reporting, muting, banning and renaming another player, until she is
 * banned herself, and then turns the roles round for a forced new name. Taps go through the
 * client, and the waits look at the server's player or the stored report to see that they took
 * effect. The rights are granted before Arrive, so the moderator's buttons are there from the
 * start.
 */
#include "backend/users/UserDBUtil.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "net/inputs/InputService.h"
#include "net/sessions/NetworkSetup.h"
#include "services/Moderation.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using namespace Moderation;
using ModerationTour = Tour;

TEST_F(ModerationTour, AModeratorMutesRenamesAndBansAndIsBannedInTurn) {
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Mod");
    AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());

    CreateInput<Moderation::UI::OpenPlayerInfoOverlay>(Client(), {Online.IdOf("Bo")});
    WAIT(Online, Shows("Team up"));
    RunTicks(15);
    Stop("player-info");
    Tap("Report");
    // The button is there but locked until a reason has been chosen.
    EXPECT_FALSE(Engine::FindTouchable("Confirm")->IsInteractable);
    Tap("Spam");
    Tap("Confirm");
    WAIT(Online, Online.Stored("SELECT reason FROM reports") == "Spam");
    Drag({640, 600}, {});
    EXPECT_FALSE(Shows("Team up"));

    Hold({Engine::EKey::Tab});
    WAIT(Online, Shows("Team up"));
    Stop("player-list");
    Tap("Moderate");
    Tap("ForceMute");
    EXPECT_TRUE(Shows("Mute: Bo"));
    Tap("Confirm");
    WAIT(Online, Player("Bo").Is<ForceMuted>());
    WAIT(Online, Shows("Unmute"));
    Stop("player-list-of-a-moderator");

    Tap("Ban");
    Tap("Cheating");
    Stop("ban-reasons");
    Tap("Confirm");
    WAIT(Online, Player("Bo").Is<Banned>());
    WAIT(Online, Shows("Unban"));
    Tap("Unban");
    WAIT(Online, !Player("Bo").Is<Banned>());
    WAIT(Online, Shows("Ban"));

    Tap("Rename");
    Tap("Confirm");
    WAIT(Online, Player("Bo").Is<NameChangeRequired>());
    // Having to choose a new name must not put Bo into InFTUe as well.
    EXPECT_FALSE(Player("Bo").Has<Players::InFTUe>());

    Services::Penalize(Online.Services.Store(), Services::BANNED, Online.Services.Player("Ann").Email);
    // The ban is written to the services, not to the game server, so the test waits until the
    // server has let go of her.
    WAIT(Online, !Online.Server().network.Find<Indices::UniqueUserRef>(Online.IdOf("Ann")));
    // In this process, the client knows where its server is. Elsewhere it asks the services.
    Client().State<Networking::NetworkSetup>().GetServer(Client(), "1", [](const auto&) {});
    WAIT(Online, Client().uI.Is<Moderation::UI::BannedScreen>());
    RunTicks(20);
    Stop("banned-while-playing");
}

TEST_F(ModerationTour, ASecondEnterAfterANewNameStartsNoMatch) {
    Online.Services.Grant(Online.Services.Player("Bo").Email, "Mod");
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_NO_FATAL_FAILURE(AwaitDeck());
    CreateInput<ForceChangeName>(bo, {Online.IdOf("Ann")});
    WAIT(Online, Engine::FindTouchable("Understood").has_value());
    RunTicks(15);
    Tap("Understood");
    Type("Annie");
    WAIT(Online, Engine::FindTouchable("Play").has_value());
    // Type has already sent the new name. This further Enter comes when Play is on the screen and
    // must not set it off.
    Hold({Engine::EKey::Enter});
    EXPECT_FALSE(Shows("Cancel"));
}

}
