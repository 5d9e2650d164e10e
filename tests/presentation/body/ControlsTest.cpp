/*
 * Feeds simulated keys, mouse motion and fingers to one client and checks where the server, and
 * often the client too, then has the player. Input enters through Feed or through helpers such as
 * Hold, Drag and Tap, ticks carry it over the simulated wires, and the result is read from
 * OnServer() and OnClient(). That takes several ticks, so most checks come after a RunTicks that
 * gives the input time to arrive. The later tests go through the menus and sliders, whose settings
 * must outlast poses, modifiers and even the match.
 */
#include "data/body/Controls.h"

#include <map>

#include "data/avatars/Animation.h"
#include "data/body/CameraConfigs.h"
#include "data/meta/CardEffects.h"
#include "data/ui/Menus.h"
#include "engine/ui/controls/Slider.h"
#include "presentation/body/ControlSettings.h"
#include "presentation/rendering/CameraHolders.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Controls {
namespace {

using namespace Engine;
using ControlsTest = TestDesk;

TEST_F(ControlsTest, KeysWalkAndTheMouseLooks) {
    EXPECT_TRUE(Input::IsMouseCaptured());
    // Thirty ticks are one second. With 5 forward and 4.2 sideways, 3.22 on both axes is the
    // diagonal of an ellipse with these half axes: 1 / sqrt(1/25 + 1/17.64).
    Hold({EKey::W, EKey::D}, 30);
    // Opposite keys cancel out, so these ten ticks must add nothing to the place checked below.
    Hold({EKey::W, EKey::A, EKey::S, EKey::D}, 10);
    EXPECT_NEAR(PlaceOf(OnServer()).X, 3.22f, 0.05f);
    EXPECT_NEAR(PlaceOf(OnServer()).Z, 3.22f, 0.05f);
    // One pixel of the mouse turns by 0.1125 degrees, so 160 pixels make 18.
    Feed::MoveMouse({}, {160, 0});
    Match.RunTicks(15);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 18, 0.05f);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(ControlsTest, TheMouseLooksAlsoWhileItsButtonIsHeldSinceItWasFree) {
    Feed::Press(EKey::Alt);
    Feed::MoveMouse({900, 400});
    // The button goes down while Alt is held and stays down, so the motion after Alt's release
    // must turn the view although this press began with a free mouse.
    Feed::Press(EKey::MouseLeft);
    Match.RunTicks(2);
    Feed::Release(EKey::Alt);
    Match.RunTicks(2);
    Feed::MoveMouse({}, {160, 0});
    Match.RunTicks(15);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 18, 0.05f);
}

TEST_F(ControlsTest, TheServerPutsNobodyElsewhereThanHeSawHimself) {
    const auto tickOf = [](Contexts& p_role) { return p_role.game.Unique<Times::Tick>().Current; };
    // Keyed by the client's tick, because server and client need not be in the same tick at the
    // same moment. Places are comparable only for equal tick numbers.
    std::map<uint32_t, Vector3> predicted;
    for (const EKey key : {EKey::W, EKey::D}) Feed::Press(key);
    for (int i = 0; i < 60; ++i) {
        Feed::MoveMouse({}, {1.7f, 0.9f});
        Match.RunTicks();
        predicted[tickOf(Client)] = PlaceOf(OnClient());
        const auto then = predicted.find(tickOf(Match.Server()));
        // The server may still be in a tick from before the recording began, for which there is no
        // prediction.
        if (then == predicted.end()) continue;
        EXPECT_LT(Distance(then->second, PlaceOf(OnServer())), 1e-3f);
    }
    Match.RunTicks(15);
    EXPECT_NEAR(AnglesOf(OnClient()).Y, AnglesOf(OnServer()).Y, 0.01f);
    // The body has only the turn around Y. The pitch is on a separate head entity, which both
    // roles find by the id of the same player.
    const auto pitchIn = [&](Contexts& p_role) {
        return AnglesOf(*p_role.game.Find<Indices::PlayerHead>(IdOf(OnServer()))).X;
    };
    EXPECT_NEAR(pitchIn(Client), pitchIn(Match.Server()), 1e-3f);
}

TEST_F(ControlsTest, TheSmallestTurnIsSeenOnceHoweverLongTheWay) {
    // Counted on across both delays, since the view is never turned back: after the last of ten
    // turns it must stand at 10 * 0.1125 = 1.125 degrees.
    int turns = 0;
    for (const double delay : {0.05, 0.35}) {
        Match.Wires.Delay = delay;
        Match.RunTicks(150);
        for (int i = 0; i < 5; ++i) {
            Feed::MoveMouse({}, {1, -1});
            ++turns;
            Match.RunTicks(3);
            // The view is checked in each of 45 ticks, 1.5 seconds, which outlasts 0.35 seconds
            // there and back. The tolerance is under a tenth of one turn, so a turn that is
            // briefly taken back or applied twice by the server's answer would fail.
            for (int tick = 0; tick < 45; ++tick) {
                Match.RunTicks();
                const Vector3 view = Cameras::RenderCamera::Instance->Owner().WorldRotation().EulerAngles();
                EXPECT_NEAR(view.X, turns * 0.1125f, 0.01f) << delay << " " << tick;
                EXPECT_NEAR(view.Y, turns * 0.1125f, 0.01f) << delay << " " << tick;
            }
        }
    }
}

TEST_F(ControlsTest, AFingerOnTheLeftWalksAndOneOnTheRightLooks) {
    Drag({200, 200}, {0, 300}, 30);
    EXPECT_NEAR(PlaceOf(OnServer()).Z, 5, 0.2f);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 0, 0.01f);
    // A finger turns further than the mouse: 72 pixels make 18 degrees, 0.25 for each. The walked
    // distance is checked again because this finger must not move the player.
    Drag({900, 400}, {72, 0}, 10);
    EXPECT_NEAR(PlaceOf(OnServer()).Z, 5, 0.2f);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 18, 0.05f);
}

TEST_F(ControlsTest, ASecondFingerOnTheLeftLooksAndNeverTakesTheStickOver) {
    Feed::Touch(0, {200, 200});
    Match.RunTicks(2);
    Feed::Touch(1, {300, 100});
    Match.RunTicks(2);
    // The stick is free from here on, but the finger that is still down keeps its role: its 72
    // pixels turn the head by 18 degrees and move nobody.
    Feed::Lift(0);
    Match.RunTicks(2);
    Feed::Touch(1, {372, 100});
    Match.RunTicks(15);
    EXPECT_LT(PlaceOf(OnServer()).Length(), 0.01f);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 18, 0.05f);
    Drag({200, 200}, {0, 300}, 30);
    // The length is compared, not Z, because the player now walks 18 degrees to the side, where Z
    // alone would be 5 * cos(18°) = 4.76.
    EXPECT_NEAR(PlaceOf(OnServer()).Length(), 5, 0.2f) << "the next finger walks again";
}

TEST_F(ControlsTest, TheStickAppearsWhereTheFingerLandedHoweverSlowTheFrame) {
    Match.RunTicks(2);
    Feed::Touch(0, {300, 200});
    // The touch is taken in by hand before any tick runs, and the finger then moves on by 60
    // pixels. The stick must still appear at the landing point, as if the frame had been slow.
    Touches::Update();
    EXPECT_TRUE(Touches::Fingers()[0]->StartedOverGui()) << "or the finger's first motion would turn the head";
    Feed::Touch(0, {300, 260});
    Match.RunTicks(2);
    const Object* stick = nullptr;
    // The scene of templates may hold a stick of its own, which is not the one on the screen.
    for (const auto& scene : Scene::All())
        if (scene.get() != &Scene::Templates() && !stick) stick = scene->FindObject("Stick");
    ASSERT_TRUE(stick);
    EXPECT_LT(Distance(CenterOf(stick->Find<RectTransform>()->WorldRect()), {300, 200}), 1);
    Feed::Lift(0);
}

TEST_F(ControlsTest, OnePressIsOneJumpHoweverLongItIsHeld) {
    const auto jumps = [&] {
        int count = 0;
        // Three seconds are enough to land again, so a held key that jumped repeatedly would be
        // counted more than once. A jump is a tick that begins on the ground and ends off it.
        for (int tick = 0; tick < 90; ++tick) {
            const bool stood = OnServer().Is<PlayerControllerGrounded>();
            Match.RunTicks();
            count += stood && !OnServer().Is<PlayerControllerGrounded>();
        }
        return count;
    };
    Feed::Press(EKey::Space);
    EXPECT_EQ(jumps(), 1);
    Feed::Release(EKey::Space);
    Feed::Touch(0, FindTouchable("Jump")->Point);
    EXPECT_EQ(jumps(), 1);
}

TEST_F(ControlsTest, MenusStackStopTheWalkingAndGiveItBack) {
    Hold({EKey::Escape});
    EXPECT_FALSE(Input::IsMouseCaptured());
    // Space is held too, and the length includes the height, so neither a step nor a jump may come
    // through the open menu.
    Hold({EKey::W, EKey::Space}, 5);
    EXPECT_LT(PlaceOf(OnServer()).Length(), 0.01f);
    Tap("Controls");
    EXPECT_TRUE(Shows("Turning speed"));
    EXPECT_FALSE(Shows("Log out"));
    // Escape goes back by one menu at a time: first from the controls to the menu below, then out
    // of it, which captures the mouse again.
    Hold({EKey::Escape});
    EXPECT_TRUE(Shows("Log out"));
    Hold({EKey::Escape});
    EXPECT_FALSE(Client.uI.Is<Drovix::UI::CurrentMenu>());
    EXPECT_TRUE(Input::IsMouseCaptured());
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(ControlsTest, TheKeyThatOpensAMenuClosesIt) {
    const auto isOpen = [&] { return Client.uI.Is<Drovix::UI::CurrentMenu>(); };
    for (const EKey key : {EKey::Tab, EKey::P}) {
        SCOPED_TRACE(Drovix::NameOf(key));
        Hold({key});
        EXPECT_TRUE(Match.RunUntil(isOpen, 60));
        Match.RunTicks(15);
        Hold({key});
        EXPECT_TRUE(Match.RunUntil([&] { return !isOpen(); }, 60));
        Match.RunTicks(15);
    }
}

TEST_F(ControlsTest, AMenuIsFilledInItsFirstPictureAndTheLastOneStaysUntilThen) {
    Hold({EKey::Escape});
    // Touch and lift are fed without a tick between them, so the loop sees the pictures from the
    // press on. Until the new menu shows, the old one must still be there, and the limit of 20
    // ends the loop if it never comes.
    Feed::Touch(0, FindTouchable("Controls")->Point);
    Feed::Lift(0);
    int ticks = 0;
    for (; !Shows("Turning speed") && ticks < 20; ++ticks) {
        EXPECT_TRUE(Shows("Log out")) << ticks;
        RunTicks(1);
    }
    EXPECT_LT(ticks, 8);
    // The value must be there in the same picture as its label, with no further tick between the
    // two checks.
    EXPECT_TRUE(Shows("180"));
}

TEST_F(ControlsTest, ASliderMovedWhileCrouchingKeepsTheOtherSettings) {
    using namespace Avatars::Animation;
    OnServer().Replace<AvatarPose>({EPose::Crouch});
    Hold({EKey::Escape});
    Tap("Controls");
    Object& menu = *Client.uI.UniqueEntity<UI::ControlsSettingsMenu>()->Get<Views::ViewPrefabInstance>().Instance;
    PartOf<Slider>(menu, "XRotationSpeed/Slider").SetValue(300);
    Match.RunTicks(15);
    // The speeds are compared after standing up, so that a value saved from the crouch would show.
    // Only the first rotation speed may differ from the defaults, by the slider's 300.
    OnServer().Replace<AvatarPose>({EPose::Stand});
    Match.RunTicks(15);
    EXPECT_TRUE(Shows("300"));
    EXPECT_TRUE(Shows("10⁻⁴"));
    for (const GameEntity* player : {&OnServer(), &OnClient()}) {
        EXPECT_EQ(player->Get<MovedBySwipe>().RotationSpeeds, Vector2(300, 180));
        EXPECT_EQ(player->Get<MovedByJoystick>().ForwardSpeed, 5);
        EXPECT_EQ(player->Get<MovedByJoystick>().SideSpeed, 4.2f);
    }
}

TEST_F(ControlsTest, SpeedsThatOnlyTheServerHasChangedComeBack) {
    using namespace Cards::Effects;
    using enum Modifiers::EModifierOperation;
    Client.State<ControlSettings>().Set(ESetting::XRotationSpeed, 300);
    const uint32_t player = IdOf(OnServer());
    // After a restart, the server has the modifiers of cards earlier than the client.
    const auto modify = [&](auto p_effect) {
        ModifiersEntity& modifier = Match.Server().modifiers.CreateEntity();
        modifier.Add<Modifiers::Modifier>({Modifiers::EModifierOrigin::Cards, player, player});
        modifier.Add(p_effect);
    };
    modify(MoveSpeedModifier{Multiply, 0.5f, EMoveDirection::Forward});
    modify(MoveSpeedModifier{Multiply, 2, EMoveDirection::Sideways});
    modify(RotationSpeedModifier{Multiply, 0.5f});
    Match.RunTicks(90);
    // Checked before the modifiers go, as proof that they worked: 5 * 0.5 = 2.5. Without it, the
    // last checks would also pass if nothing had ever changed.
    EXPECT_EQ(OnServer().Get<MovedByJoystick>().ForwardSpeed, 2.5f);
    for (ModifiersEntity& modifier : Match.Server().modifiers.GetGroup(AllOf<Modifiers::Modifier>()))
        modifier.Set<Destroyed>(true);
    Match.RunTicks(15);
    for (const GameEntity* one : {&OnServer(), &OnClient()}) {
        EXPECT_EQ(one->Get<MovedByJoystick>().ForwardSpeed, 5);
        EXPECT_EQ(one->Get<MovedByJoystick>().SideSpeed, 4.2f);
        EXPECT_EQ(one->Get<MovedBySwipe>().RotationSpeeds, Vector2(300, 180));
    }
}

TEST_F(ControlsTest, WhatAPlayerSetsIsThereAtTheNextStartAndMakesNobodyFaster) {
    Hold({EKey::Escape});
    Tap("Controls");
    const Object& menu = *Client.uI.UniqueEntity<UI::ControlsSettingsMenu>()->Get<Views::ViewPrefabInstance>().Instance;
    const auto set = [&](const std::string& p_row, float p_value) {
        PartOf<Slider>(const_cast<Object&>(menu), p_row + "/Slider").SetValue(p_value);
    };
    set("YRotationSpeed", 250);
    set("RotationSmoothing", 3);
    set("DefaultFov", 80);
    set("SideSpeed", 100);
    Match.RunTicks(45);
    // The server keeps its own 4.2, whatever the client's slider says.
    EXPECT_EQ(OnServer().Get<MovedByJoystick>().SideSpeed, 4.2f);

    // A second match in the same process stands for the next start. It gets what the first one
    // stored: Y alone was moved, so the speeds are (180, 250).
    TestPlayers next;
    next.Match.RunTicks(15);
    for (const GameEntity* player : {&next.OnServer(), &next.OnClient()}) {
        EXPECT_EQ(player->Get<MovedBySwipe>().RotationSpeeds, Vector2(180, 250));
        EXPECT_EQ(player->Get<MovedBySwipe>().SmoothDuration.Ticks, 3);
    }
    EXPECT_EQ(next.Match.Client().config.Unique<Cameras::FPSCameraConfigComponent>().Fov, 80);
}

}
}
