/*
 * Places pins around a player and checks what he gets to see and use: where they stand on the
 * screen, when they hide, and which of them answer to a key. The fixture makes a pin from a
 * template, moves it in the world and runs ticks so that the display can follow before anything is
 * read. Other tests start from game entities such as a spawner, a landmark or another player, and
 * expect pins to come and go with them. Keys and touches stay down across ticks until they are
 * released, which the tests of holding depend on.
 */
#include "presentation/ui/pins/Pins.h"

#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/life/TimeHelpers.h"
#include "data/ai/Arena.h"
#include "data/body/TransformCommands.h"
#include "data/cinematics/Graphics.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/realm/Tracking.h"
#include "data/realm/Zones.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "engine/input/Feed.h"
#include "engine/input/Screen.h"
#include "engine/render/Particles.h"
#include "engine/sound/AudioSource.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "presentation/ui/elements/Displayables.h"
#include "tests/presentation/ui/TestHud.h"

namespace Drovix::Pins {
namespace {

using UI::IsDisplayed;

/// The player stands at the origin and looks along z.
class PinsOnScreen : public TestHud {
protected:
    // Runs after each test of this fixture, so an error logged anywhere along the way fails that
    // test even if its own checks pass.
    ~PinsOnScreen() override { EXPECT_EQ(Match.Errors(), ""); }

    // Runs 15 ticks after placing the pin, so that its view is loaded and faded in. ObjectOf
    // depends on this, since it reads the instance of the view.
    UIEntity& Make(const char* p_template, Vector3 p_place) {
        UIEntity& pin = AddEntityTemplateInstance(Client.uI.CreateEntity(), AssetReference{p_template});
        Move(pin, p_place, 15);
        return pin;
    }
    void Move(UIEntity& p_pin, Vector3 p_place, int p_ticks = 3) {
        MovePin(p_pin, p_place);
        Match.RunTicks(p_ticks);
    }
    // The zone is a square of 18 by 18 around the origin, so the player is inside it without
    // moving.
    void EnterHub() {
        GameEntity& hub = Match.Server().game.CreateEntity();
        hub.Set<Episodes::HQ>(true);
        hub.Add<Zones::Zone>({{{-9, -9}, {9, -9}, {9, 9}, {-9, 9}}, {}, {1}, {}, 30});
    }
    static Engine::Object& ObjectOf(const UIEntity& p_pin) { return *p_pin.Get<Views::ViewPrefabInstance>().Instance; }
    // A member of this name hides the inherited Shows that takes a text. The using-declaration
    // below makes both callable.
    static bool Shows(const UIEntity& p_pin, const char* p_part) {
        return Engine::IsVisible(Engine::PartOf<Engine::Object>(ObjectOf(p_pin), p_part));
    }
    using TestHands::Shows;
    // The place as a share of the screen width: 0 is the left edge, 0.5 the middle and 1 the right
    // edge.
    static float Across(const UIEntity& p_pin) { return ObjectOf(p_pin).WorldPosition().X / Engine::Screen::Width(); }
};

TEST_F(PinsOnScreen, OneShowsInItsBandAndConeUnlessSomethingIsInTheWay) {
    // The distance is rounded and not cut off: 12.6 is shown as 13m.
    UIEntity& pin = Make("IconPin", {0, 0, 12.6f});
    EXPECT_TRUE(Shows("13m"));
    EXPECT_NEAR(Across(pin), 0.5f, 0.01f);
    const float near = pin.Get<PinSize>().Value;
    pin.Set<PinObstacleCheck>(true);
    AddBox({5, 1, 10}, {2, 6, 1});
    // The first place is too far away, the second too far to the side. The third is hidden by the
    // box, which stands at the middle of the line from the origin to it. The last is just inside
    // the limit, which lies between 149 and 151, and it leaves the pin visible for the checks that
    // follow.
    const std::pair<Vector3, bool> CASES[] = {
        {{0, 2, 151}, false}, {{-20, 2, 10}, false}, {{10, 2, 20}, false}, {{0, 2, 149}, true}};
    for (const auto& [place, shows] : CASES) {
        Move(pin, place);
        EXPECT_EQ(IsDisplayed(&pin), shows) << place.X << " " << place.Z;
    }
    EXPECT_LT(pin.Get<PinSize>().Value, near);
    // The pin was visible at its last place, so only this flag can be the cause of its going.
    pin.Set<PinHide>(true);
    Match.RunTicks();
    EXPECT_FALSE(IsDisplayed(&pin));
}

TEST_F(PinsOnScreen, WhatLiesAtThePlayersFeetCanBeUsed) {
    for (const char* kind : {"LootPin", "RevivePin"}) {
        for (const float ahead : {0.15f, 0.4f, 1.f}) {
            const bool isLoot = kind == std::string_view("LootPin");
            // The two kinds are placed at different heights, and as near as 0.15 ahead, where the
            // direction to the pin is steep.
            UIEntity& pin = Make(kind, {0, isLoot ? 1.15f : 0.8f, ahead});
            if (isLoot) pin.Add<PinTap>({});
            Match.RunTicks(15);
            SCOPED_TRACE(std::string(kind) + " " + std::to_string(ahead));
            EXPECT_TRUE(IsDisplayed(&pin));
            // The pin must be shown at its own place and not merely be held on screen by sticking.
            EXPECT_FALSE(pin.Is<PinStickingVisibility>());
            EXPECT_TRUE(Engine::FindTouchable("Button"));
            // The next pass looks for a "Button" by name again, so the one of this pin has to be
            // gone first.
            pin.Set<Destroyed>(true);
            Match.RunTicks(3);
        }
    }
}

TEST_F(PinsOnScreen, OneThatHasFadedOutIsNotLaidOutUntilItShowsAgain) {
    UIEntity& pin = Make("IconPin", {0, 2, 10});
    // The reference stays usable while the pin is hidden, because the part is switched off and not
    // removed. A distance of -10 puts the pin behind the player.
    const Engine::Object& body = Engine::PartOf<Engine::Object>(ObjectOf(pin), "Body");
    for (const float distance : {10.f, -10.f, 12.f}) {
        Move(pin, {0, 2, distance}, 30);
        EXPECT_EQ(body.IsActive(), distance > 0) << distance;
    }
    EXPECT_TRUE(Shows("12m"));

    for (const bool hasManyPictures : {true, false}) {
        Client.game.Set<Rendering::VariableFramerateEnabled>(hasManyPictures);
        Move(pin, {0, 2, 10}, 30);
        Move(pin, {0, 2, -10}, 30);
        // Moves the hidden pin without running a tick. The loop then stops at the first tick in
        // which it is displayed, and by then it must already be right of the middle. A pin laid
        // out one step too late would still be at 0.5.
        MovePin(pin, {3, 2, 10});
        for (int tick = 0; tick < 30 && !IsDisplayed(&pin); ++tick) Match.RunTicks();
        EXPECT_GT(Across(pin), 0.55f) << "It comes back at its old place";
    }
}

TEST_F(PinsOnScreen, AStickingOneStaysAtTheEdgeForItsTime) {
    UIEntity& pin = Make("IconPin", {0, 2, 10});
    // The pin sticks for 30 ticks. After 25 out of view it is still at the right edge, and after
    // 35 it has gone.
    pin.Add<PinSticking>({{30}});
    Move(pin, {30, 2, 5}, 25);
    EXPECT_TRUE(IsDisplayed(&pin));
    EXPECT_GT(Across(pin), 0.8f);
    Match.RunTicks(10);
    EXPECT_FALSE(IsDisplayed(&pin));
}

TEST_F(PinsOnScreen, AStickingOneBehindThePlayerIsOnTheSideToWhichHeMustTurn) {
    UIEntity& pin = Make("IconPin", {0, 2, 10});
    pin.Add<PinSticking>({{300}});
    for (const float side : {3.f, -3.f}) {
        Move(pin, {side, 2, -3}, 20);
        // Multiplying by the side covers both cases in one check: for 3 the share must be above
        // 0.8, for -3 below 0.2.
        EXPECT_GT((Across(pin) - 0.5f) * side, 0.9f) << side;
    }
}

TEST_F(PinsOnScreen, AStickingOneIsNotUnderTheThumbThatWalks) {
    UIEntity& pin = Make("IconPin", {0, 2, 10});
    pin.Add<PinSticking>({{300}});
    Move(pin, {-3, 2, -3}, 10);
    const auto place = [&] { return Engine::CenterOf(ObjectOf(pin).Find<Engine::RectTransform>()->WorldRect()); };
    const Vector2 before = place();
    // The finger goes down exactly where the pin is, at the left edge. The walking stick comes up
    // there, so the pin has to move away by more than the radius of the stick.
    Engine::Feed::Touch(0, before);
    Match.RunTicks(15);
    constexpr float STICK = 75;  // pixels from its middle to its rim
    EXPECT_GT(Distance(place(), before), STICK);
    Engine::Feed::Lift(0);
}

TEST_F(PinsOnScreen, OfTwoFriendsToReviveSideBySideOnlyTheNearestHasACaption) {
    // Both pins are in reach, at distances of about 2 and 2.2, and their captions would collide.
    // When the nearest is destroyed, the caption must pass to the other.
    UIEntity &near = Make("RevivePin", {0, 0.5f, 2}), &far = Make("RevivePin", {0.3f, 0.5f, 2.2f});
    Match.RunTicks(60);
    EXPECT_TRUE(Shows(near, "CallToAction"));
    EXPECT_FALSE(Shows(far, "CallToAction"));
    near.Set<Destroyed>(true);
    Match.RunTicks(60);
    EXPECT_TRUE(Shows(far, "CallToAction"));
}

TEST_F(PinsOnScreen, AHeldReviveButtonGoesOnWhenThePlayerComesBackIntoReach) {
    UIEntity& pin = Make("RevivePin", {0, 0.5f, 3});
    // The key stays down until its release further below. The hold ends when the pin is out of
    // reach and starts again on return without a new press.
    Engine::Feed::Press(Engine::EKey::E);
    Match.RunTicks(10);
    EXPECT_TRUE(pin.Is<PinHolding>());
    Move(pin, {0, 0.5f, 8}, 10);
    EXPECT_FALSE(pin.Is<PinHolding>());
    Move(pin, {0, 0.5f, 3}, 10);
    EXPECT_TRUE(pin.Is<PinHolding>());
    Move(pin, {0, 0.5f, -8}, 10);
    // Released while the pin is out of reach. On return the hold must not resume, so it has to
    // depend on the key as it is now and not on a remembered hold.
    Engine::Feed::Release(Engine::EKey::E);
    Match.RunTicks(10);
    Move(pin, {0, 0.5f, 3}, 10);
    EXPECT_FALSE(pin.Is<PinHolding>());
}

TEST_F(PinsOnScreen, ACoreHidesTheSignsBehindItButNotItsOwn) {
    GameEntity& core = AddEntityTemplateInstance(Client.game.CreateEntity(), AssetReference{"Core"});
    core.Replace<Transforms::Position>({{0, 0, 10}});
    core.Replace<Arena::Core>({});
    // One pin is 10 behind the core, the other at the core itself. The reference to the core is
    // what exempts the second from being hidden by it.
    UIEntity &behind = Make("NamePin", {0, 1, 20}), &own = Make("NamePin", {0, 1, 10});
    own.Add<UI::GameEntityRef>({IdOf(core)});
    ASSERT_TRUE(Match.RunUntil([&] { return behind.Is<PinBlocked>(); }, 60));
    // Being blocked is only the start: the pin needs more ticks to fade out before it counts as
    // not displayed.
    Match.RunTicks(40);
    EXPECT_FALSE(IsDisplayed(&behind));
    EXPECT_TRUE(IsDisplayed(&own));
}

TEST_F(PinsOnScreen, APingOutOfSightIsAtTheEdge) {
    // The pin is behind the player to the right. Unlike an IconPin, this kind needs no PinSticking
    // from the test to stay at the edge.
    const UIEntity& pin = Make("MarkerPin", {3, 2, -3});
    EXPECT_TRUE(IsDisplayed(&pin));
    EXPECT_GT(Across(pin), 0.8f);
    const UIEntity& above = Make("MarkerPin", {0, 10, 10});
    EXPECT_TRUE(IsDisplayed(&above));
    // A ping high above is held a little inside the upper edge, within 95 percent of the height.
    EXPECT_LT(ObjectOf(above).WorldPosition().Y, 0.95f * Engine::Screen::Height());
}

TEST_F(PinsOnScreen, ATapCountsOnlyWithinReach) {
    int taps = 0;
    UIEntity& pin = Make("TapPin", {0, 1.5f, 8});
    pin.Add<PinTap>({[&] { ++taps; }});
    // The pin is 8 away, so the key must do nothing. At a distance of 3 the same key counts, and
    // one press gives one tap.
    Hold({Engine::EKey::E});
    EXPECT_EQ(taps, 0);
    Move(pin, {0, 1.5f, 3});
    Hold({Engine::EKey::E});
    EXPECT_EQ(taps, 1);
}

TEST_F(PinsOnScreen, TheCaptionOfAUsableOneIsNotCutOffAtTheSide) {
    for (const float side : {-1.f, 1.f}) {
        UIEntity& pin = Make("HoldPin", {side * 2.8f, 1.5f, 3});
        const Rect caption = Engine::PartOf<Engine::RectTransform>(ObjectOf(pin), "CallToAction").WorldRect();
        // The rectangle of the caption is wider than its text, so it may reach this far beyond the
        // screen without any letter being cut off.
        constexpr float EMPTY = 20;  // pixels beside the text
        EXPECT_GE(caption.X, -EMPTY);
        EXPECT_LE(caption.XMax(), Engine::Screen::Width() + EMPTY);
        // Demands a share above 0.85 or below 0.15, so the caption must be kept on screen without
        // pulling the pin towards the middle.
        EXPECT_GT((Across(pin) - 0.5f) * side, 0.35f) << "it stays at its side";
        pin.Set<Destroyed>(true);
    }
}

TEST_F(PinsOnScreen, TheKeyOfAUsableOneIsNeverBelowAButton) {
    // The sizes have ratios of 16:9, 4:3 and 20:9, which changes where the buttons of the HUD lie
    // relative to the pin.
    for (const Vector2Int size : {Vector2Int{1280, 720}, {1440, 1080}, {2400, 1080}}) {
        const Replaced screen(Engine::Screen::SetSize, Vector2Int{1280, 720}, size);
        UIEntity& pin = Make("LootPin", {0, 1, 2.5f});
        pin.Add<PinTap>({});
        Match.RunTicks(5);
        for (int place = 0; place < 100; ++place) {
            // Walks a grid of 25 columns and 4 rows. Place 30 is column 5 in row 1, which gives x
            // = (5 - 12) * 0.16 = -1.12 and y = 0.8. The division must stay one of integers for
            // the rows to work.
            Move(pin, {(place % 25 - 12) * 0.16f, 0.4f * (place / 25 + 1), 2.5f}, 8);
            SCOPED_TRACE(testing::Message() << size.X << " pixels, place " << place);
            const std::vector<Engine::VisibleText> texts = Engine::VisibleTexts();
            const auto own = std::ranges::find(texts, "E", &Engine::VisibleText::Text);
            ASSERT_NE(own, texts.end());
            int buttons = 0;
            for (const Engine::VisibleText& text : texts) {
                // Labels named "Key" belong to buttons, and the one reading "E" is the pin's own.
                // The button is two levels above its label, and its whole rectangle counts, not
                // just the letter.
                if (text.Text == "E" || text.Element->Name() != "Key") continue;
                ++buttons;
                Engine::Object& button = *text.Element->Parent()->Parent();
                EXPECT_FALSE(Engine::Ensure<Engine::RectTransform>(button).WorldRect().Overlaps(own->Pixels));
            }
            // Without this the check would also pass if no button had been found.
            EXPECT_GT(buttons, 0);
        }
        pin.Set<Destroyed>(true);
        Match.RunTicks(2);
    }
}

TEST_F(PinsOnScreen, AHoldActsOnceAndNotWhenItIsCutShort) {
    int actions = 0;
    UIEntity& pin = Make("HoldPin", {0, 1.5f, 3});
    pin.Add<PinHoldAction>({[&] { ++actions; }});
    // Twenty ticks are too short and 80 are long enough. Holding on after the action must not
    // trigger it a second time.
    Hold({Engine::EKey::E}, 20);
    EXPECT_EQ(actions, 0);
    Hold({Engine::EKey::E}, 80);
    EXPECT_EQ(actions, 1);

    Engine::Feed::Press(Engine::EKey::E);
    ASSERT_TRUE(Appears("Keep holding"));
    // Takes the view away in the middle of a hold while the key is still down. The hold has to end
    // without acting, so the count stays at 1.
    pin.Set<Views::ShouldLoadView>(false);
    Match.RunTicks(40);
    EXPECT_EQ(actions, 1);
    EXPECT_FALSE(pin.Is<PinHolding>());
}

TEST_F(PinsOnScreen, AHoldThatIsBegunTooEarlyCountsOnceThePinIsInReach) {
    int actions = 0;
    UIEntity& pin = Make("HoldPin", {0, 1.5f, 8});
    pin.Add<PinHoldAction>({[&] { ++actions; }});
    Engine::Feed::Press(Engine::EKey::E);
    Match.RunTicks(40);
    EXPECT_EQ(actions, 0);
    // The key has been down since before the pin was in reach, and no new press is needed for the
    // hold to begin here.
    Move(pin, {0, 1.5f, 3}, 60);
    EXPECT_EQ(actions, 1);
}

TEST_F(PinsOnScreen, OneTurnsIntoItsMiniatureWithDistance) {
    UIEntity& pin = Make("IconPin", {0, 0, 5});
    // The change runs evenly from 10 to 20. At 15 the share is (15 - 10) / (20 - 10) = 0.5, and
    // outside that range it stays at 0 or 1. The full size can be used until the share reaches
    // 0.75, so still at 15 but not at 25.
    pin.Add<PinMiniaturization>({{10, 20}});
    for (const auto& [distance, share] : {std::pair{8.f, 0.f}, {15.f, 0.5f}, {25.f, 1.f}}) {
        Move(pin, {0, 0, distance});
        EXPECT_NEAR(Engine::PartOf<Engine::CanvasGroup>(ObjectOf(pin), "Miniature").Alpha(), share, 0.01f);
        EXPECT_EQ(Engine::PartOf<Engine::CanvasGroup>(ObjectOf(pin), "FullSize").IsInteractable(), share < 0.75f);
    }
}

TEST_F(PinsOnScreen, OfNamesThatWouldLieOnEachOtherTheNearestShows) {
    const auto makeNamed = [&](const char* p_name, Vector3 p_place) -> UIEntity& {
        UIEntity& pin = Make("NamePin", p_place);
        pin.Add<PinText>({p_name});
        return pin;
    };
    makeNamed("Ann", {0, 2, 5});
    // From the player's place, Bo is almost exactly behind Ann, so the two names would overlap.
    UIEntity& bo = makeNamed("Bo", {0.3f, 2, 8});
    for (int tick = 0; tick < 5; ++tick) {
        // Checks single ticks because Bo must not flash up even briefly before the overlap is
        // noticed.
        Match.RunTicks(1);
        EXPECT_FALSE(Shows("Bo")) << tick;
    }
    EXPECT_TRUE(Shows("Ann"));
    Move(bo, {4, 2, 8});
    Match.RunTicks(35);
    EXPECT_TRUE(Shows("Bo"));
}

TEST_F(PinsOnScreen, OfTwoNamesThatComeNearerTogetherOnlyOneIsShown) {
    const auto makeNamed = [&](const char* p_name) -> UIEntity& {
        UIEntity& pin = Make("NamePin", {0, 2, 9});
        pin.Add<PinText>({p_name});
        return pin;
    };
    UIEntity &ann = makeNamed("Ann"), &bo = makeNamed("Bo");
    for (float distance = 9; distance > 4; distance -= 0.2f) {
        // Moved without a tick, so that both pins change place in the same one. Ann stays 0.05
        // nearer all the way.
        MovePin(ann, {0, 2, distance});
        Move(bo, {0.1f, 2, distance + 0.05f}, 1);
        EXPECT_FALSE(Shows("Ann") && Shows("Bo")) << distance;
    }
    // The loop would also pass if neither name were shown, which this rules out.
    EXPECT_TRUE(Shows("Ann") || Shows("Bo"));
}

TEST_F(PinsOnScreen, ABarFillsWithTheTimerOfItsGameEntity) {
    UIEntity& pin = Make("TimerPin", {0, 2, 5});
    pin.Add<UI::GameEntityRef>({IdOf(OnClient())});
    const auto& fill = Engine::PartOf<Engine::RectTransform>(ObjectOf(pin), "Fill");
    EXPECT_LT(fill.Size().X, 5);
    // The timer is put on the server's entity while the pin refers to the client's, so it has to
    // get across before the bar can fill. The wide tolerance below leaves room for that delay.
    TimeHelpers::AddTimer(OnServer(), Match.Server(), 2);
    Match.RunTicks(30);
    EXPECT_NEAR(fill.Size().X, 82, 20);
}

TEST_F(PinsOnScreen, AHoldIsHeardWhileItLastsAlsoWhenItsSoundsAreReplaced) {
    // Searches the whole scene, since a sound need not play on an object below the pin. Names are
    // compared at their end, and each source that matches and is playing adds 1.
    const auto playing = [](const std::string& p_sound) {
        int count = 0;
        for (const Engine::Object* root : Engine::Scene::Default().Roots())
            for (const auto* source : root->FindAllBelow<Engine::AudioSource>())
                count += source->IsPlaying() && source->Owner().Name().ends_with(p_sound);
        return count;
    };
    UIEntity& pin = Make("HoldPin", {0, 1.5f, 3});
    Engine::Feed::Press(Engine::EKey::E);
    ASSERT_TRUE(Match.RunUntil([&] { return playing("HoldLoop") == 1; }, 10));
    EXPECT_GE(playing("UiClick"), 1);
    // The key is still down. The old loop has to stop and the new one start by itself, or the two
    // would sound together or the hold would fall silent.
    pin.Replace<PinHoldFeedback>({{}, {"Jump"}});
    Match.RunTicks(2);
    EXPECT_EQ(playing("HoldLoop"), 0);
    EXPECT_EQ(playing("Jump"), 1);
    Engine::Feed::Release(Engine::EKey::E);
    Match.RunTicks(4);
    EXPECT_EQ(playing("Jump"), 0);
}

TEST_F(PinsOnScreen, AMarkerHasItsDistanceBesideItAndAtTheEdgeBelowIt) {
    UIEntity& pin = Make("MarkerPin", {0, 2, 10});
    // The alpha of 0.5 is not taken over: the triangle is expected in the same red but fully
    // opaque.
    pin.Add<PinColor>({{1, 0, 0, 0.5f}});
    const auto wayToText = [&] {
        return Engine::FindPart(ObjectOf(pin), "Distance")->WorldPosition() - ObjectOf(pin).WorldPosition();
    };
    EXPECT_GT(wayToText().X, 40);
    Move(pin, {30, 2, 5}, 5);
    EXPECT_NEAR(wayToText().X, 0, 0.1f);
    // At the edge the text moves from the right of the marker to straight below it, where it still
    // fits on the screen.
    EXPECT_LT(wayToText().Y, -30);
    EXPECT_EQ(Engine::PartOf<Engine::Image>(ObjectOf(pin), "Triangle").GetColor(), (Color{1, 0, 0, 1}));
}

TEST_F(PinsOnScreen, ALandmarkTellsItsDistanceWhileItIsAimedAtAndALittleLonger) {
    GameEntity& landmark = Client.game.CreateEntity();
    landmark.Add<Transforms::Position>({{0, 0, 40}});
    landmark.Add<Tracking::WorldPoint>({.PinVisibilityDistances = {0, 50}});
    landmark.Set<Tracking::HideWorldPoint>(true);
    Make("LandmarkPin", {0, 0, 40}).Add<UI::GameEntityRef>({IdOf(landmark)});
    // Each step gives whether the landmark is aimed at, the ticks to run and whether the distance
    // is then shown. It stays for at least 20 ticks after the aim is lost and is gone after 45.
    // Aiming again in between keeps it up.
    const std::tuple<bool, int, bool> STEPS[] = {
        {false, 10, false}, {true, 10, true}, {false, 20, true}, {true, 40, true}, {false, 45, false}};
    for (const auto& [isAimedAt, ticks, shows] : STEPS) {
        landmark.Set<Tracking::HideWorldPoint>(!isAimedAt);
        Match.RunTicks(ticks);
        EXPECT_EQ(Shows("40m"), shows) << isAimedAt << " for " << ticks;
    }
}

TEST_F(PinsOnScreen, TheSamplesComeAndGoWithTheirObject) {
    GameEntity& samples = Client.game.CreateEntity();
    samples.Add<Views::ClientViewPrefab>({{"PinsSamplesObject"}});
    samples.Set<Views::ShouldLoadView>(true);
    ASSERT_TRUE(Appears("Hold"));
    Match.RunTicks(10);
    const auto pins = Client.uI.GetGroup(AllOf<Pin>());
    EXPECT_EQ(pins.size(), 7u);
    for (const UIEntity& pin : pins)
        if (pin.Has<PinTap>()) pin.Get<PinTap>().Interaction();
    EXPECT_TRUE(
        Engine::PartOf<Engine::ParticleSystem>(*samples.Get<Views::ViewPrefabInstance>().Instance, "Tap").IsPlaying());
    samples.Set<Destroyed>(true);
    Match.RunTicks(5);
    // The group follows the context, so the same variable now tells that the pins have gone along
    // with their object.
    EXPECT_EQ(pins.size(), 0u);
}

TEST_F(PinsOnScreen, ASpawnerHasOneWhileItExists) {
    GameEntity& spawner = Match.Server().game.CreateEntity();
    spawner.Add<PinSpawner>({{"IconPin"}});
    spawner.Add<Transforms::Position>({{0, 0, 20}});
    // The spawner exists on the server, while the pin has to appear on the client, at the distance
    // of the spawner's position.
    EXPECT_TRUE(Appears("20m"));
    spawner.Set<Destroyed>(true);
    Match.RunTicks(15);
    EXPECT_FALSE(Shows("20m"));
}

TEST(NameLabels, AnotherPlayerHasOneWithPlainNameAndPresentLevel) {
    TestPlayers players(2);
    Contexts& client = players.Match.Client();
    auto user = *DB::UserDBUtil::Find(players.Match.Server().dB, TestPlayers::NameOf(1));
    // This changes a copy of the stored user, which takes effect only through the Upsert below.
    // The tag in the name must be shown as text and not turn it italic.
    user.DisplayName = "<i>Bo";
    DB::Upsert(players.Match.Server().dB, user);
    players.Match.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({{user.Id}, {}});
    players.Match.RunTicks(2);
    // The second level proves that a label already on screen follows a change. The count of one
    // pin shows that the player has none for himself.
    for (const int32_t level : {3, 4}) {
        players.OnServer(1).Replace<Leveling::PlayerExperience>({level, 0, 1000});
        players.Match.RunTicks(15);
        const auto pins = client.uI.GetGroup(AllOf<PinLabel>());
        ASSERT_EQ(pins.size(), 1u);
        for (const UIEntity& pin : pins) {
            Engine::Object& object = *pin.Get<Views::ViewPrefabInstance>().Instance;
            EXPECT_EQ(Engine::PartOf<Engine::Label>(object, "UserName").PlainText(), "<i>Bo");
            EXPECT_EQ(Engine::PartOf<Engine::Label>(object, "Level/Text").Text(), std::to_string(level));
        }
    }
}

TEST_F(PinsOnScreen, OfACrowdInTheHubOnlyTheNearestHaveAName) {
    EnterHub();
    GameEntity& stranger = Client.game.CreateEntity();
    stranger.Add<Transforms::Position>({{0, 0, 20}});
    stranger.Add<Views::ClientViewPrefab>({{"MeleeMinionObject"}});
    stranger.Set<Combat::Damages::Alive>(true);
    stranger.Set<Views::ShouldLoadView>(true);
    const auto hasName = [&] { return !Client.uI.GetGroup(AllOf<Pin, PinText>()).empty(); };
    ASSERT_TRUE(Match.RunUntil(hasName, 30));
    for (int other = 0; other < 130; ++other) {
        // These stand between the player and the stranger but have no view, so they get no name of
        // their own. hasName therefore speaks of the stranger alone, who loses his name to the
        // crowd and regains it at a distance of 5.
        GameEntity& nearer = Client.game.CreateEntity();
        nearer.Set<Players::Player>(true);
        nearer.Add<Transforms::Position>({{0, 0, 10}});
    }
    Match.RunTicks(30);
    EXPECT_FALSE(hasName());
    stranger.Replace<Transforms::Position>({{0, 0, 5}});
    Match.RunTicks(30);
    EXPECT_TRUE(hasName());
}

TEST_F(PinsOnScreen, ANameDoesNotBlinkWhenOthersPassInFrontOfIt) {
    UIEntity &passing = Make("NamePin", {4, 1, 8}), &behind = Make("NamePin", {0, 1, 12});
    for (UIEntity* pin : {&passing, &behind}) pin->Replace<PinText>({"Bo"});
    Match.RunTicks(40);
    EXPECT_TRUE(Shows(behind, "UserName"));
    for (int tick = 0; tick < 60; ++tick) {
        // The passing name covers the other for 5 ticks, then stands aside for 5. The free spells
        // are too short for the hidden name to return, so it must stay away from tick 5 on instead
        // of blinking.
        Move(passing, {tick % 10 < 5 ? 0.f : 4.f, 1, 8}, 1);
        EXPECT_TRUE(tick < 5 || !Shows(behind, "UserName")) << tick;
    }
    Match.RunTicks(35);
    EXPECT_TRUE(Shows(behind, "UserName"));
    // The reverse case: a name that has just come back is not hidden at once when it is covered
    // again.
    Move(passing, {0, 1, 8}, 5);
    EXPECT_TRUE(Shows(behind, "UserName")) << "it has only just come back";
}

TEST_F(PinsOnScreen, ANameThatHasJustComeInTheHubStaysForASecondBehindAWall) {
    EnterHub();
    UIEntity& pin = Make("NamePin", {0, 1, 10});
    pin.Add<PinLabel>({});
    pin.Add<PinLevel>({});
    ASSERT_TRUE(Match.RunUntil([&] { return IsDisplayed(&pin); }, 40));
    Match.RunTicks(40);
    // The wall is put up before the pin has a text, so the name arrives when the pin is already
    // blocked.
    AddBox({0, 1, 5}, {1, 6, 1});
    ASSERT_TRUE(Match.RunUntil([&] { return pin.Is<PinBlocked>(); }, 20));
    pin.Add<PinText>({"Bo"});
    ASSERT_TRUE(Match.RunUntil([&] { return Shows("Bo"); }, 5));
    // The name must last for 30 ticks in spite of the wall, and then disappear within the next 80.
    // The loop runs its tick after each check, so the first check is made at once.
    for (int tick = 0; tick < 30; ++tick, Match.RunTicks(1)) EXPECT_TRUE(Shows("Bo")) << tick;
    EXPECT_TRUE(Match.RunUntil([&] { return !Shows("Bo"); }, 80));
}

TEST_F(PinsOnScreen, NamesOfFriendAndFoeHaveSignsOfDifferentShape) {
    UIEntity& pin = Make("NamePin", {0, 1, 10});
    // The second pass reuses the same pin, so the signs of an enemy must also be switched off when
    // the label is replaced by that of a friend.
    for (const bool isEnemy : {true, false}) {
        pin.Replace<PinLabel>({.IsEnemy = isEnemy});
        Match.RunTicks(1);
        for (const char* sign : {"Diamond", "FarDiamond"})
            EXPECT_EQ(Engine::PartOf<Engine::Object>(ObjectOf(pin), sign).IsActive(), isEnemy) << sign;
        for (const char* sign : {"Disc", "Pointer"})
            EXPECT_EQ(Engine::PartOf<Engine::Object>(ObjectOf(pin), sign).IsActive(), !isEnemy) << sign;
    }
}

}
}
