/*
 * Works the settings menu through touches, keys and taps, and checks what then reaches the account
 * services, the clipboard, the screen and the log. The account tests run against services that can
 * be told to fail or to hold back an answer, so that the moment between request and answer can be
 * examined. The panel tests use a desk with a client and put the backend's address, the
 * certificate or the user's row in place themselves.
 */
#include "backend/auth/AuthService.h"
#include "backend/calls/Endpoints.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/ViewComponents.h"
#include "data/body/Players.h"
#include "data/ui/Menus.h"
#include "data/ui/Notifications.h"
#include "engine/devices/Desktop.h"
#include "engine/input/Feed.h"
#include "engine/ui/Authored.h"
#include "engine/ui/Gui.h"
#include "tests/TestOnline.h"
#include "tests/backend/TestUser.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::UI {
namespace {

// Joins the simulated hands to an online match: ticks asked for through TestHands move that match
// on.
struct AccountSettings : testing::Test, TestHands {
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }
    // Waits for each button in turn, since a tap may open the panel that holds the next one. The
    // button is looked up again after ten more ticks, so the touch lands where it is by then.
    void TapAll(std::initializer_list<const char*> p_buttons) {
        for (const char* button : p_buttons) {
            WAIT(Online, Engine::FindTouchable(button).has_value());
            RunTicks(10);
            Engine::Feed::Touch(0, Engine::FindTouchable(button)->Point);
            Engine::Feed::Lift(0);
            RunTicks(3);
        }
    }

    TestOnline Online;
};

TEST_F(AccountSettings, AnAccountIsDeletedOnlyAfterAYesAndLoggedOutOnlyThen) {
    Online.AddPlayer("Ann");
    const auto isDeleted = [] { return Shows("Your account is deleted. Close the game to leave."); };
    // One failure is prepared, so the first confirmed deletion fails and the second goes through.
    Online.Services.Fail("user.v1.Users/Delete", Services::EStatus::Internal, 1);
    TapAll({"Settings", "Delete account", "No", "Delete account", "Yes"});
    WAIT(Online, Shows("The services didn't answer, so your account may still be there. Try again."));
    EXPECT_TRUE(Online.Match().Log.Contains("Failed to delete the account"));
    EXPECT_FALSE(isDeleted());
    TapAll({"Delete account", "Yes"});
    WAIT(Online, isDeleted());
    // The failed call and the repeated one make two; a call after "No" would make it three.
    EXPECT_EQ(Online.Services.CallsTo("user.v1.Users/Delete"), 2);
}

TEST_F(AccountSettings, APlayerWhoClosesTheMenuIsLoggedOutOfTheDeletedAccountToo) {
    const auto& account = Online.AddPlayer("Ann").State<DB::Auth::AuthService>();
    // The answer is held until Heal, so the menu closes while the deletion is still under way.
    Online.Services.Hold("user.v1.Users/Delete");
    TapAll({"Settings", "Delete account", "Yes", "Back"});
    EXPECT_FALSE(Engine::FindTouchable("Delete account"));
    EXPECT_FALSE(account.HasLeft());
    Online.Services.Heal();
    // With the menu gone, the logout has to come from the answer itself.
    WAIT(Online, account.HasLeft());
}

TEST_F(AccountSettings, APlayerIsLoggedOutOnlyAfterAYes) {
    const auto& account = Online.AddPlayer("Ann").State<DB::Auth::AuthService>();
    TapAll({"Settings", "Log out", "No"});
    EXPECT_FALSE(account.HasLeft());
    TapAll({"Log out", "Yes"});
    // Logging out needs no answer from the services, so it is checked without a wait.
    EXPECT_TRUE(account.HasLeft());
    EXPECT_TRUE(Shows("This device has forgotten your sign-in. Close the game to leave."));
}

using SettingsPanels = TestDesk;

TEST_F(SettingsPanels, LinksOpenTheirPagesAndAnInvitationIsShared) {
    std::string opened;
    const JSubscription note =
        Engine::Desktop::OnOpened.Subscribe([&](const std::string& p_address) { opened = p_address; });
    Hold({Engine::EKey::Escape});
    EXPECT_FALSE(Shows("Discord")) << "this world has no such pages";
    Engine::Object& menu = *Client.uI.UniqueEntity<SettingsMenu>()->Get<Views::ViewPrefabInstance>().Instance;
    // These are names of objects in the menu, while the taps below go by the text on the button:
    // "Privacy" here is "Privacy policy" there.
    for (const char* link : {"Terms", "Discord", "Privacy"}) Engine::PartOf(menu, link).SetActive(true);
    Match.RunTicks(2);
    for (const auto& [button, page] :
         {std::pair{"Terms", "/terms"}, {"Discord", "/discord"}, {"Privacy policy", "/privacy"}}) {
        Tap(button);
        EXPECT_TRUE(opened.ends_with(page)) << button;
    }
    Tap("Invite friends");
    EXPECT_EQ(Engine::Input::ClipboardText(), "Come and play Marrowvale with me!");
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(SettingsPanels, AnInvitationSaysHowToJoinOrThatNobodyCan) {
    // Each case gives the backend and certificate in use, the end of the text to be copied and a
    // part of the notice. A loopback address is of no use to a friend, so nothing is copied. A
    // certificate is named without its folder, since /home/ann means nothing on another device.
    struct {
        const char *Backend, *Certificate, *Message, *News;
    } const CASES[] = {
        {"127.0.0.1:50051", "", "", "Nobody can join yet"},
        {"https://play.example.org:50051", "", "DROVIX_BACKEND=https://play.example.org:50051 ./play --mode=client",
         "The invitation is copied."},
        {"https://10.0.0.7:50051", "/home/ann/10.0.0.7.pem",
         "DROVIX_BACKEND=https://10.0.0.7:50051 GRPC_DEFAULT_SSL_ROOTS_FILE_PATH=10.0.0.7.pem ./play --mode=client",
         "attach the file 10.0.0.7.pem"}};
    Hold({Engine::EKey::Escape});
    for (const auto& [backend, certificate, message, news] : CASES) {
        const Replaced address(DB::BackendOfProcess, DB::BackendAddress::Of(backend));
        const Replaced trusted(EnvironmentVariable{"GRPC_DEFAULT_SSL_ROOTS_FILE_PATH"}, certificate);
        Engine::Input::SetClipboardText("");
        // A notice left over from the previous case could be taken for the new one.
        ASSERT_TRUE(Match.RunUntil([&] { return Client.uI.GetGroup(AllOf<Notifications::Notification>()).empty(); }));
        Tap("Invite friends");
        EXPECT_TRUE(Engine::Input::ClipboardText().ends_with(message)) << Engine::Input::ClipboardText();
        // Any text ends with an empty one, so this check is what proves that the first case copies
        // nothing.
        EXPECT_EQ(Engine::Input::ClipboardText().empty(), *message == 0);
        const auto isTold = [&] {
            return std::ranges::any_of(Engine::VisibleTexts(),
                                       [&](const auto& p_text) { return p_text.Text.find(news) != std::string::npos; });
        };
        EXPECT_TRUE(Match.RunUntil(isTold)) << news;
    }
}

TEST_F(SettingsPanels, TheAdminsNameIsWaitedForTwoSeconds) {
    AddEntityTemplateInstance(Client.uI.CreateEntity(), AssetReference{"AdminNameMenu"});
    Match.RunTicks(20);
    Tap("NameField");
    Engine::Feed::Type("Root");
    Match.RunTicks(2);
    EXPECT_FALSE(Shows("Confirm"));
    Hold({Engine::EKey::Enter});
    Tap("Confirm");
    // No user named "Root" arrives during these ticks, so the menu gives up and offers another
    // try.
    Match.RunTicks(60);
    EXPECT_TRUE(Shows("The name could not be saved. Try again."));

    Tap("Confirm");
    auto user = TestUser(NameOf(0));
    user.DisplayName = "Root";
    // Writing the row by hand stands in for the backend's answer to the second try, which closes
    // the form.
    DB::Upsert(Client.dB, user);
    Match.RunTicks(3);
    EXPECT_FALSE(Shows("Confirm"));
    Tap("Back");
    EXPECT_FALSE(Client.uI.Is<CurrentMenu>());
}

}
}
