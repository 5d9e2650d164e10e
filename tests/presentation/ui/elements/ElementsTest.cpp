/*
 * Runs UI elements in a real client, from their order and animations to menus, HUD masks and the
 * loading screen. Most tests create an entity, give it components and let ticks pass, since the
 * systems act on it during ticks; then they look at the loaded view or at what can be touched. The
 * screens of the first tests are small pieces of JSON in a TestContent, which must outlive the
 * views made from them. The loading screen tests build their own TestMatch, because they choose
 * which of server and client exist.
 */
#include "core/views/DrovPhysics.h"
#include "data/net/Connections.h"
#include "data/ui/Hud.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "data/world/Users.h"
#include "engine/devices/Display.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Gui.h"
#include "presentation/ui/elements/Displayables.h"
#include "tests/core/assets/TestContent.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::UI {
namespace {

using Elements = TestDesk;

// The elements are numbered 0 to 3 in order of creation and have the priorities 5, 0, 5 and 3. The
// expected order is 1, 3, 0, 2: lower priorities come first, and of the two with 5 the older one
// does.
TEST_F(Elements, SiblingsStandByPriority) {
    const Assets::TestContent content({{"Plain", {"Screen", R"({"Is": "Element"})"}}});
    std::vector<UIEntity*> made;
    for (const uint8_t priority : {5, 0, 5, 3}) {
        UIEntity& element = *made.emplace_back(&Client.uI.CreateEntity());
        element.Add<UIElement>({EUIGroup::Overlay, priority});
        element.Add<Views::ClientViewPrefab>({{"Plain"}});
        element.Set<Views::ShouldLoadView>(true);
        // Each view is loaded before the next element is made, so later ones must find their place
        // among siblings that already stand.
        Match.RunTicks(8);
    }
    const auto placeOf = [&](int p_made) {
        return made[p_made]->Get<Views::ViewPrefabInstance>().Instance->SiblingIndex();
    };
    // The numbers are sorted by the sibling index that placeOf returns for them, so the check
    // needs no exact indices, just a rising order.
    EXPECT_TRUE(std::ranges::is_sorted(std::array{1, 3, 0, 2}, {}, placeOf));
}

// The three screens appear in different ways, by an animator, by fading and by moving, but must
// keep the same rule: visible during the way in, touchable after it.
TEST_F(Elements, OneIsSeenOnItsWayInAndTakesFingersOnceItIsThere) {
    const std::string box = R"(, "Children": [{"Name": "Box", "Size": 100}]})";
    // Each way in lasts 1 second. The grower's clips scale the box from 0 to 1 and back, the fader
    // changes over ShowFadeDuration, and the slider moves from 0 to 100.
    const Assets::TestContent content({
        {"Grow", {"Animation", R"({
            "Clips": {"In": {"Scale": {"Box": [[0, 0, 0, 0], [1, 1, 1, 1]]}},
                "Out": {"Scale": {"Box": [[0, 1, 1, 1], [1, 0, 0, 0]]}}},
            "Layers": [{"States": [{"Name": "Out", "Clip": "Out"}, {"Name": "In", "Clip": "In"}]}]})"}},
        {"Grows", {"Screen", R"({"Is": "Element", "Animator": {"Controller": "Grow"}, "DisplayAnimator": {})" + box}},
        {"Fades", {"Screen", R"({"Is": "Element", "DisplayableFading": {"ShowFadeDuration": 1})" + box}},
        {"Slides",
         {"Screen", R"({"Is": "Element",
            "DisplayableMovement": {"HiddenAnchoredPosition": [0, 0], "ShowedAnchoredPosition": [100, 0], "Duration": 1})" +
                        box}},
    });
    for (const char* screen : {"Grows", "Fades", "Slides"}) {
        SCOPED_TRACE(screen);
        UIEntity& element = Client.uI.CreateEntity();
        element.Add<UIElement>({EUIGroup::Overlay, 0});
        element.Add<Views::ClientViewPrefab>({{screen}});
        element.Set<Views::ShouldLoadView>(true);
        // The view loads over several ticks, and its CanvasGroup can't be looked up before the
        // instance exists.
        ASSERT_TRUE(Match.RunUntil([&] { return element.Has<Views::ViewPrefabInstance>(); }));
        Match.RunTicks(5);
        const auto& group = *element.Get<Views::ViewPrefabInstance>().Instance->Find<Engine::CanvasGroup>();
        SetDisplayed(element, true);
        // After 15 ticks the element is still on its way in; after 20 more, 35 in all, it has
        // arrived.
        Match.RunTicks(15);
        EXPECT_TRUE(group.IsVisible());
        EXPECT_FALSE(group.BlocksTouches());
        Match.RunTicks(20);
        EXPECT_TRUE(group.BlocksTouches());
        SetDisplayed(element, false);
        // The way out gets the same 35 ticks, after which the element must neither be seen nor
        // catch touches.
        Match.RunTicks(35);
        EXPECT_FALSE(group.IsVisible());
        EXPECT_FALSE(group.BlocksTouches());
    }
    EXPECT_EQ(Match.Errors(), "");
}

// Follows the scale of the ring up past 2.4 and back below 1.1, which proves a swing and not just
// a growth. Once the highlight is taken away, the ring becomes invisible and its scale rests.
TEST_F(Elements, AHighlightSwingsForAsLongAsItIsAskedFor) {
    const Assets::TestContent content({{"Lit", {"Screen", R"({"Is": "Element", "HighlightedView": {},
        "Children": [{"Name": "Highlight", "CanvasGroup": {}}]})"}}});
    UIEntity& element = Client.uI.CreateEntity();
    element.Add<UIElement>({EUIGroup::Overlay, 0});
    element.Add<Views::ClientViewPrefab>({{"Lit"}});
    element.Set<Views::ShouldLoadView>(true);
    ASSERT_TRUE(Match.RunUntil([&] { return element.Has<Views::ViewPrefabInstance>(); })) << Match.Errors();
    auto& ring = Engine::PartOf<Engine::CanvasGroup>(*element.Get<Views::ViewPrefabInstance>().Instance, "Highlight");
    EXPECT_EQ(ring.Alpha(), 0);

    element.Set<Highlighted>(true);
    EXPECT_TRUE(Match.RunUntil([&] { return ring.Owner().LocalScale().X > 2.4f; }, 35));
    EXPECT_TRUE(Match.RunUntil([&] { return ring.Owner().LocalScale().X < 1.1f; }, 45));
    EXPECT_EQ(ring.Alpha(), 1);
    element.Set<Highlighted>(false);
    // Two ticks let the swing stop before its scale is noted. Ten more must then leave that scale
    // unchanged.
    Match.RunTicks(2);
    const Vector3 last = ring.Owner().LocalScale();
    Match.RunTicks(10);
    EXPECT_EQ(ring.Alpha(), 0);
    EXPECT_EQ(ring.Owner().LocalScale(), last);
}

// One modifier shows Jump with priority 2, the other hides it with priority 0. While both exist
// the 2 wins; without it the 0 hides the button; without either the button is back by default.
TEST_F(Elements, TheHighestModifierDecidesAndNoneLeavesTheDefault) {
    const auto modify = [&](HudMaskModifier p_modifier) -> UIEntity& {
        UIEntity& entity = Client.uI.CreateEntity();
        entity.Add(p_modifier);
        entity.Add<Displayable>({true});
        return entity;
    };
    // The comma runs two ticks before the search, so a modifier that was just made or destroyed
    // has taken effect.
    const auto hasJump = [&] { return Match.RunTicks(2), Engine::FindTouchable("Jump").has_value(); };
    UIEntity& showing = modify({EHudMask::Jump, {}, 2});
    UIEntity& hiding = modify({{}, EHudMask::Jump, 0});
    EXPECT_TRUE(hasJump());
    Client.uI.Destroy(showing);
    EXPECT_FALSE(hasJump());
    Client.uI.Destroy(hiding);
    EXPECT_TRUE(hasJump());
}

// Opens three menus in turn, the second of which keeps no place. It is destroyed when the third
// opens, while the first lives on hidden, so going back from the third leads to the first.
TEST_F(Elements, BackSkipsAMenuThatKeptNoPlace) {
    const auto open = [&](bool p_keepsPlace) {
        UIEntity& menu = Client.uI.CreateEntity();
        menu.Add<Menu>({p_keepsPlace, ""});
        Match.RunTicks();
        return EntityHandle(menu);
    };
    // The declarators are initialised from left to right, which gives the order in which the menus
    // open. The handles turn false when their entity is destroyed.
    const auto first = open(true), second = open(false), third = open(true);
    EXPECT_FALSE(second);
    EXPECT_FALSE(IsDisplayed(first.Get()));
    // Both inputs are created before a tick runs. Even so the first menu must be the one displayed
    // at the end.
    for (int i = 0; i < 2; ++i) CreateInput<Users::UI::Inputs::BackToPreviousMenu>(Client);
    Match.RunTicks(3);
    EXPECT_FALSE(third);
    EXPECT_TRUE(IsDisplayed(first.Get()));
}

TEST_F(Elements, KeysThatArePressedTogetherOpenOneMenu) {
    // With 0 both inputs arrive in the same tick, with 1 the second follows a tick later.
    for (const int ticksBetween : {0, 1}) {
        CreateInput<Inputs::OpenSettingsMenu>(Client);
        Match.RunTicks(ticksBetween);
        CreateInput<HQ::UI::Inputs::OpenSocialMenu>(Client);
        Match.RunTicks(20);
        // Both sides are bools, so unequal means that exactly one of the two menus is open.
        EXPECT_NE(Client.uI.Is<SettingsMenu>(), Client.uI.Is<HQ::UI::SocialMenu>()) << ticksBetween;
        EXPECT_TRUE(IsDisplayed(Client.uI.UniqueEntity<CurrentMenu>()));
        // A single step back must leave no menu, which shows that the other one wasn't waiting
        // underneath.
        CreateInput<Users::UI::Inputs::BackToPreviousMenu>(Client);
        Match.RunTicks(10);
        EXPECT_FALSE(Client.uI.Is<CurrentMenu>()) << ticksBetween;
    }
}

// While the connection is lost, the Settings button can't be touched and the mouse is free. After
// a new login both the HUD and the controls must work, so the player finally walks forward.
TEST_F(Elements, ALostConnectionCoversTheGame) {
    EXPECT_TRUE(Engine::FindTouchable("Settings"));
    Match.Disconnect();
    Match.RunTicks(10);
    EXPECT_FALSE(Engine::FindTouchable("Settings"));
    EXPECT_FALSE(Engine::Input::IsMouseCaptured());
    LogIn(0);
    Match.RunTicks(40);
    EXPECT_TRUE(Engine::FindTouchable("Settings"));
    Hold({Engine::EKey::W}, 10);
    EXPECT_GT(PlaceOf(OnServer()).Z, 1);
}

// A background that can't be fetched leaves an error in the log, but the request's text must still
// appear.
TEST_F(Elements, TheLoadingScreenDoesWithoutABackgroundThatIsBroken) {
    Engine::Display::OpenOffScreen();
    Client.uI.CreateEntity().Add<LoadingScreenRequest>({{"NoSuchPicture"}, "Packing"});
    EXPECT_TRUE(Match.RunUntil([&] { return Match.Log.Contains("Error while fetching background image - NoSuch"); }));
    EXPECT_TRUE(Match.RunUntil([&] { return Shows("Packing"); }));
}

// Feeds connection errors to a client that is connected and reads the additional text of the
// loading screen after each. The first NetworkManager error stays silent and the second is
// explained, whereas Full and Routing are explained at once.
TEST(LoadingScreen, SaysWhyNoServerAnswersUntilOneDoes) {
    TestMatch match({ETarget::Server, ETarget::Client});
    ASSERT_TRUE(match.RunUntil([&] { return match.Connection() != nullptr; }));
    match.RunTicks(10);
    Contexts& client = match.Client();
    UIEntity& request = client.uI.CreateEntity();
    request.Add<LoadingScreenRequest>({.Text = "Packing"});
    float now = 0;
    const auto textAfter = [&](Networking::EConnectionErrorType p_error) {
        // The time rises by 1 with each call, so two errors of the same type in a row still
        // differ. A float near 1e6 can hold such steps.
        client.network.ReplaceUnique<Networking::LastConnectionError>({p_error, 1e6f + ++now});
        match.RunTicks(2);
        return client.uI.Unique<LoadingScreen>().AdditionalText.value_or("");
    };
    using enum Networking::EConnectionErrorType;
    EXPECT_EQ(textAfter(NetworkManager), "") << "the server has perhaps sent the player to another one";
    EXPECT_TRUE(textAfter(NetworkManager).starts_with("The game server can't be reached."));
    EXPECT_TRUE(textAfter(Full).starts_with("This server is full."));
    EXPECT_TRUE(textAfter(Routing).starts_with("This world has no game server for you"));
    client.network.DestroyUnique<Networking::LastConnectionError>();
    match.RunTicks(2);
    EXPECT_EQ(client.uI.Unique<LoadingScreen>().AdditionalText.value_or(""), "") << "it is connected again";
}

// There is no server target here, so the client gets no answer. The text must still be empty 110
// ticks after the request and must be there 60 ticks later, at 170.
TEST(LoadingScreen, SaysAfterSomeSecondsThatTheFirstServerDoesNotAnswer) {
    TestMatch match({ETarget::Client});
    match.RunTicks(10);
    match.Client().uI.CreateEntity().Add<LoadingScreenRequest>({.Text = "Packing"});
    const auto textAfter = [&](int p_ticks) {
        match.RunTicks(p_ticks);
        return match.Client().uI.Unique<LoadingScreen>().AdditionalText.value_or("");
    };
    EXPECT_EQ(textAfter(110), "");
    EXPECT_TRUE(textAfter(60).starts_with("The game server can't be reached."));
}

TEST(LoadingScreen, StaysUntilTheGroundOfTheHubIsThereAndNotForEverOnASlowMachine) {
    TestMatch match({ETarget::Server, ETarget::Client}, TestMatch::ConfigsWithRealm());
    const auto isUp = [&] { return IsDisplayed(match.Client().uI.UniqueEntity<LoadingScreen>()); };
    ASSERT_TRUE(match.RunUntil(isUp));
    match.LogIn(0, "ann");
    // Besides asking whether the screen is gone, the condition pushes a tick duration of 500 each
    // time it is evaluated, which feigns a slow machine for as long as the wait lasts. The limit
    // of 1000 makes the test fail if the screen never goes.
    ASSERT_TRUE(match.RunUntil(
        [&] {
            GameUpdate::Instance()->Stats.TickDurations.Push(500);
            return !isUp();
        },
        1000));
    const GameEntity* player = LocalPlayerOf(match.Client().game);
    ASSERT_TRUE(player);
    // The ray goes down 2 units from the player's place, so there must be ground beneath him when
    // the screen has gone.
    EXPECT_TRUE(DrovPhysics(match.Client()).Raycast(PlaceOf(*player) + UP, -UP, 2));
}

}
}
