/*
 * Shows single screens in states that are hard to reach by playing: loading, a refused sign-in,
 * settings, notifications, pins and sheets of widgets. Tests that need a player call Arrive first.
 * Those about the connection add a bare client and, where needed, write the state behind the
 * message by hand. After some ticks for the screen to settle, Stop is called and visible texts or
 * rectangles are compared. Entities and objects made in a loop are removed before the next round
 * where they would disturb it.
 */
#include "backend/calls/Endpoints.h"
#include "backend/users/Login.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/ViewComponents.h"
#include "data/net/Connections.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/controls/KeyBinding.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/pins/Pins.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;

TEST_F(Tour, ShowsTheLoadingScreenUntilThereIsAPlayer) {
    // Only a client is added and no player, so there is nothing that would end the loading screen.
    Online.AddClient();
    WAIT(Online, Shows("Loading…"));
    RunTicks(30);
    Stop("loading");
}

TEST_F(Tour, TellsThatTheAccountPlaysOnAnotherDevice) {
    // The companion has to take the account first, so that the player added next is the one who is
    // kept out.
    AddCompanion("Ann");
    Online.AddPlayer("Ann");
    WAIT(
        Online,
        Shows("This account already plays in another window or on another device. You get in as soon as it has left."));
    RunTicks(30);
    Stop("plays-elsewhere");
    Tap("OtherAccount");
    EXPECT_FALSE(Client().dBIO.HasUnique<DB::AuthToken>()) << "a guest's account would keep this device";
}

TEST_F(Tour, TellsThatTheServerIsFullOrHasAnotherVersion) {
    Online.AddClient();
    // The error is written straight into the client's state, which saves filling a server with
    // players.
    Client().network.ReplaceUnique<Networking::LastConnectionError>({Networking::EConnectionErrorType::Full, 1e6f});
    WAIT(Online, Shows("This server is full. You get in as soon as somebody leaves."));
    RunTicks(30);
    Stop("server-full");

    // The end lies 60 ahead of the present game time, so that the news still holds while the text
    // is awaited. The test does not take back the error from above, so this message has to win
    // over the full server.
    Client().State<Users::LoginNews>() = {.OtherVersionUntil = Engine::GameTime() + 60, .Server = EWireAge::Older};
    WAIT(Online, Shows("This server runs an older version of the game than yours. Ask its host to install the newest "
                       "one."));
    RunTicks(30);
    Stop("server-too-old");
}

TEST_F(Tour, ThroughTheSettings) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Hold({EKey::Escape});
    Stop("settings");
    Tap("Audio");
    Stop("settings-sound");
    Tap("Close");
    Tap("Controls");
    EXPECT_TRUE(Shows("Turning speed"));
    Stop("settings-controls");
    Tap("Back");
    const Replaced host(DB::BackendOfProcess, DB::BackendAddress::Of("https://10.0.0.7:50051"));
    // gRPC takes its root certificates from the file that this variable names. Both values are
    // replaced before the invitation opens, so its page does not depend on the machine that runs
    // the test.
    const Replaced trusted(EnvironmentVariable{"GRPC_DEFAULT_SSL_ROOTS_FILE_PATH"}, "/home/ann/services/10.0.0.7.pem");
    Tap("Invite friends");
    Stop("settings-invitation");
    Tap("Delete account");
    Stop("settings-delete-account");
    Tap("No");
    Tap("Back");
    // Log out stands for the whole menu here: after the No, a single Back has to close it.
    EXPECT_FALSE(Shows("Log out"));
}

TEST_F(Tour, ShowsEachKindOfNotification) {
    using namespace UI::Notifications;
    ASSERT_NO_FATAL_FAILURE(Arrive());
    UIContext& ui = Client().uI;
    // This one comes by way of the server, the others are made in the client. The last list
    // alternates names and values, so ATTACKER becomes Ann and VICTIM becomes Bo in the text
    // expected below.
    NotificationsUtil::CreateServerNotification(
        Online.Server(), {{"Combat.PvpKo"}, {"PaletteBad"}, {"ATTACKER", "Ann", "VICTIM", "Bo"}});
    // Two buttons, each with an action, a colour and an icon. The actions are empty because nobody
    // presses them.
    NotificationsUtil::CreateNotification(ui, "Rosalind wants to join your team")
        .Add<NotificationButtons>({[] {}, {"PaletteBad"}, {"IconClose"}, [] {}, {"PaletteGood"}, {"IconCheck"}});
    NotificationsUtil::CreateNotification(ui, "Defend the turret!", ENotificationType::Big);
    NotificationsUtil::CreateNotification(ui, "Matches are open", ENotificationType::Centered);
    RunTicks(30);
    EXPECT_TRUE(Shows("Ann knocked out Bo"));
    EXPECT_TRUE(Shows("Defend the turret!"));
    EXPECT_TRUE(Shows("Matches are open"));
    Stop("notifications");
}

TEST_F(Tour, AnInvitationCoversNothingOfAMenu) {
    constexpr const char* QUESTION = "Join the team of Rosalind?";
    ASSERT_NO_FATAL_FAILURE(Arrive());
    for (const EKey menu : {EKey::I, EKey::O, EKey::K, EKey::B, EKey::L, EKey::Tab, EKey::Escape}) {
        SCOPED_TRACE(Engine::CaptionOf(menu));
        // Made anew for each menu and before it opens, so every menu has to make room for an
        // invitation that is already there.
        UIEntity& notice = NotificationsUtil::CreateNotification(Client().uI, QUESTION);
        notice.Add<UI::Notifications::NotificationButtons>(
            {[] {}, {"PaletteBad"}, {"IconClose"}, [] {}, {"PaletteGood"}, {"IconCheck"}});
        Hold({menu});
        RunTicks(15);
        if (menu == EKey::K) Stop("menu-with-invitation");
        const auto texts = Engine::VisibleTexts();
        const auto question = std::ranges::find(texts, QUESTION, &Engine::VisibleText::Text);
        // Stops the test here if the question is not visible, since the next line follows its
        // element to the panel.
        ASSERT_NE(question, texts.end());
        const Engine::Object& panel = *question->Element->Parent();
        const Rect covered = panel.Find<Engine::RectTransform>()->WorldRect();
        for (const Engine::VisibleText& text : texts) {
            // The invitation's own texts lie inside its panel and are let through. Any other text
            // that touches the panel's rectangle fails.
            EXPECT_TRUE(text.Element->IsBelow(panel) || !text.Pixels.Overlaps(covered)) << text.Text;
        }
        // Both the notice and the menu have to go, or the next round would find two questions or
        // open its menu over this one.
        notice.Set<Destroyed>(true);
        Hold({EKey::Escape});
        RunTicks(15);
    }
}

TEST_F(Tour, ShowsPinsNearFarAndAtTheEdge) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    // Comes before the pins, because their places are worked out once from where the camera is at
    // that moment.
    Place(Player(), ANNS_PLACE, 0);
    // X and Y are shares of the screen and Z is the distance from the camera: {0.4, 0.6, 10} lies
    // at 40 % of the width and 60 % of the height, ten units away.
    const auto move = [](UIEntity& p_pin, Vector3 p_inViewport) -> UIEntity& {
        Pins::MovePin(p_pin, Cameras::PlayerCamera::Instance->ViewportToWorld(p_inViewport));
        return p_pin;
    };
    const auto add = [&](const char* p_template, Vector3 p_inViewport) -> UIEntity& {
        return move(AddEntityTemplateInstance(Client().uI.CreateEntity(), AssetReference{p_template}), p_inViewport);
    };
    add("IconPin", {0.4f, 0.6f, 10});
    add("IconPin", {0.6f, 0.62f, 100});
    add("TapPin", {0.7f, 0.4f, 3});
    add("HoldPin", {0.5f, 0.3f, 3});
    add("TimerPin", {0.25f, 0.35f, 4});
    UIEntity& sticking = add("IconPin", {0.5f, 0.5f, 20});
    sticking.Add<Pins::PinSticking>({{300}});
    const Color gold = Engine::Rgb(0xffc93d);
    add("MarkerPin", {0.25f, 0.65f, 30}).Add<Pins::PinColor>({gold});
    UIEntity& marker = add("MarkerPin", {0.5f, 0.5f, 30});
    marker.Add<Pins::PinColor>({Engine::Rgb(0xff4f56)});
    add("LandmarkPin", {0.75f, 0.7f, 60}).Add<Pins::PinBackgroundColor>({Engine::Rgb(0x9fd0ff)});
    UIEntity& text = add("TextPin", {0.5f, 0.78f, 10});
    text.Add<Pins::PinText>({"Over here!"});
    text.Add<Pins::PinColor>({gold});
    // In its first picture, a pin must not be in the middle of the screen.
    for (int tick = 0; tick < 20; ++tick, RunTicks(1)) {
        const auto texts = Engine::VisibleTexts();
        const auto shown = std::ranges::find(texts, "Over here!", &Engine::VisibleText::Text);
        EXPECT_TRUE(shown == texts.end() || shown->Pixels.Y > Engine::Screen::Height() * 0.6f) << tick;
    }
    // Puts one pin a full screen width off to the left and the other as far off to the right, to
    // show how a pin with PinSticking and one without it behave there.
    move(marker, {-1, 0.6f, 10});
    move(sticking, {2, 0.7f, 10});
    RunTicks(10);
    Stop("pins");

    // A pin below a button hides, or one would see half of its text.
    const Vector2 jump = Engine::FindTouchable("Jump")->Point;
    // Turns pixels into shares of the screen: 1200 on a width of 1600 gives 0.75.
    move(text, {jump.X / Engine::Screen::Width(), jump.Y / Engine::Screen::Height(), 10});
    RunTicks(20);
    EXPECT_FALSE(Shows("Over here!"));
    move(text, {0.5f, 0.78f, 10});
    RunTicks(45);
    EXPECT_TRUE(Shows("Over here!"));
}

TEST_F(Tour, ShowsTheSamplesOfPinsAndASign) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    const Engine::Object& eyes = Cameras::PlayerCamera::Instance->Owner();
    for (const auto& [view, way] :
         {std::pair{"PinsSamplesObject", Vector3{0, -1.6f, 0}}, {"SampleSign", {-2.6f, 0.8f, 5}}}) {
        GameEntity& entity = Client().game.CreateEntity();
        entity.Add<Views::ClientViewPrefab>({{view}});
        entity.Set<Views::ShouldLoadView>(true);
        // The instance comes some ticks after the request, and it is dereferenced right below.
        WAIT(Online, entity.Has<Views::ViewPrefabInstance>());
        Engine::Object& object = *entity.Get<Views::ViewPrefabInstance>().Instance;
        // The offset is turned with the camera, so {-2.6, 0.8, 5} means to the left, a little up
        // and five ahead, whichever way the player looks.
        object.SetWorldPosition(eyes.WorldPosition() + eyes.WorldRotation() * way);
        object.SetWorldRotation(eyes.WorldRotation());
        // A canvas is laid out in pixels and would be huge in the world. At 0.005, a width of 1000
        // becomes 5.
        if (object.Find<Engine::Canvas>()) object.SetLocalScale(ONE * 0.005f);
    }
    RunTicks(30);
    Stop("pins-samples");
}

TEST_F(Tour, ShowsEveryWidget) {
    for (const auto& [key, picture] : {std::pair{"WidgetSheet", "widgets"}, {"MotionSheet", "widgets-in-motion"}}) {
        const auto sheet = Assets::GetOrLoadAssetAsync(key);
        WAIT(Online, sheet->IsDone());
        Engine::Object& canvas = Engine::Object::Create("Canvas");
        canvas.Add<Engine::Canvas>();
        sheet->Prefab()->Clone(&canvas);
        RunTicks(30);
        Stop(picture);
        // Otherwise the first sheet would still be on the screen in the picture of the second.
        canvas.Destroy();
    }
}

}
