/*
 * Feeds sticks, fingers, mouse and components into a match and reads where the camera stands and
 * how far the player has turned. Ticks change the state of the game, RunFrame and ShownPoses::Show
 * the picture between them, and several tests hold the two apart. The expected numbers follow from
 * 30 ticks a second, a walk of 5 units a second and 0.1125 degrees for each count of the mouse.
 */
#include "data/body/Cameras.h"

#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/body/Following.h"
#include "engine/ShownPoses.h"
#include "engine/input/Feed.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/touch/TouchReceivers.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Cameras {
namespace {

class CamerasTest : public TestDesk {
protected:
    // Asked anew each time, since another camera takes over during an emote.
    static Engine::Object& Eyes() { return RenderCamera::Instance->Owner(); }
    static float FoV() { return RenderCamera::Instance->Get().FieldOfView; }
};

TEST_F(CamerasTest, TheCameraIsInTheHeadAndLevelAgainAfterAShake) {
    Steer({0, 1}, 30);
    CreateInput<Controls::Swipe>(Client, {{0, 0.1f}, true});
    Match.RunTicks(15);
    EXPECT_LT(Distance(Eyes().WorldPosition(), {0, 1.65f, 5}), 0.06f);
    const Quaternion calm = Eyes().WorldRotation();
    // This is 18 degrees up, counted down from 360.
    EXPECT_NEAR(calm.EulerAngles().X, 342, 0.1f);

    const uint32_t now = Client.game.Unique<Times::Tick>().Current;
    Client.game.UniqueEntity<FPSCamera>()->Replace<CameraShake>({{Curve{{{0, 1}}}}, {10, 0, 0}, now, {5}});
    Match.RunTicks(3);
    Engine::RunFrame(0);  // pictures shake, ticks don't
    // The curve is 1 throughout, so the full 10 degrees show after 3 ticks. The 5 ticks below lead
    // past the end.
    EXPECT_NEAR(Angle(Eyes().WorldRotation(), calm), 10, 0.1f);
    Match.RunTicks(5);
    EXPECT_NEAR(Angle(Eyes().WorldRotation(), calm), 0, 0.1f);
}

TEST_F(CamerasTest, BetweenTwoTicksThePictureMovesOnAndTheStateDoesNot) {
    const Replaced manyPictures(Engine::ShownPoses::AreBetweenTicks, true);
    Steer({0, 1}, 10);
    const float after = Eyes().WorldPosition().Z;
    for (const float share : {0.f, 0.25f, 0.75f, 1.f}) {
        Engine::ShownPoses::Show(share);
        // One tick is 5 / 30 of a unit. Share 0 shows the tick before and share 1 the newest: at
        // 0.25 the eyes are 0.125 behind.
        EXPECT_NEAR(Eyes().WorldPosition().Z - after, (share - 1) * 5 / 30, 0.001f);
    }
    Engine::ShownPoses::Show(0.5f);
    // The picture was left halfway. The next step must start from the state, or it would end half
    // a step short.
    Steer({0, 1}, 1);
    EXPECT_NEAR(Eyes().WorldPosition().Z - after, 5 / 30.f, 0.001f);
}

/// As in the game: the devices are read, the picture shows what they said, and the next tick takes it.
TEST_F(CamerasTest, TheEyesTurnAtOnceAndTheTickTurnsThePlayerAsFar) {
    const auto look = [] { return Eyes().WorldRotation().EulerAngles(); };
    float yaw = look().Y;
    for (int tick = 0; tick < 5; ++tick) {
        for (int picture = 0; picture < 4; ++picture) {
            Engine::Feed::MoveMouse({}, {8, -2});
            Engine::RunFrame(0);
            // 8 counts of the mouse are 0.9 degrees, and four pictures make the 3.6 of a tick. The
            // remainder copes with the jump from 360 to 0.
            EXPECT_NEAR(std::remainder(look().Y - yaw, 360.f), 0.9f, 0.002f) << "picture " << picture;
            yaw = look().Y;
        }
        EXPECT_NEAR(AnglesOf(OnClient()).Y, tick * 3.6f, 0.01f) << "the player turns only in ticks";
        Match.RunTicks();
        EXPECT_NEAR(AnglesOf(OnClient()).Y, (tick + 1) * 3.6f, 0.01f);
    }
    Match.RunTicks(15);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 18, 0.05f);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(CamerasTest, AQuickTurnLosesNothingAndStopsOnlyAtTheLimitOfTheHead) {
    // Half a turn, and far more than up.
    Engine::Feed::MoveMouse({}, {1600, 3000});
    Match.RunTicks(15);
    EXPECT_NEAR(std::abs(AnglesOf(OnServer()).Y), 180, 0.1f);
    // 3000 counts would be 337.5 degrees, but the head stops at 80 above level, which reads as
    // 280.
    EXPECT_NEAR(Eyes().WorldRotation().EulerAngles().X, 280, 0.1f);
    Engine::Feed::MoveMouse({}, {0, -160});
    Match.RunTicks(15);
    // 160 counts are 18 degrees, from 280 to 298. If the part beyond the limit were kept, the eyes
    // wouldn't move yet.
    EXPECT_NEAR(Eyes().WorldRotation().EulerAngles().X, 298, 0.1f) << "the way back begins at once";

    // The tick must take all of it, or a shot would go elsewhere than the crosshair.
    const float before = AnglesOf(OnClient()).Y;
    Engine::Feed::MoveMouse({}, {4800, 0});  // one and a half turns
    Match.RunTicks(1);
    EXPECT_NEAR(std::abs(std::remainder(AnglesOf(OnClient()).Y - before, 360.f)), 180, 0.1f);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(CamerasTest, TheFieldOfViewFollowsTheMostUrgentWish) {
    Client.game.CreateEntity().Add<FoVModifier>({35, {6}, 5});
    Match.RunTicks(3);
    // After 3 of its 6 ticks the change to 35 has got to 50.
    EXPECT_EQ(FoV(), 50);
    // This modifier changes at once to the value that is already there. The way between the two was once computed as 0
    // / 0.
    GameEntity& photo = Client.game.CreateEntity();
    // Its 100 beats the 5 of the other modifier, which goes on wanting 35 all the while.
    photo.Add<FoVModifier>({50, {0}, 100});
    Match.RunTicks(3);
    EXPECT_EQ(FoV(), 50);
    photo.Remove<FoVModifier>();
    Match.RunTicks(7);
    EXPECT_EQ(FoV(), 35);
}

TEST_F(CamerasTest, AnEmoteIsSeenFromBehindAndFromBeforeAWall) {
    OnServer().Add<Avatars::Animation::Emote>({"Wave", 0, {100}});
    Match.RunTicks(10);
    EXPECT_FALSE(PlayerCamera::Instance->IsEnabled());
    EXPECT_LT(Distance(Eyes().WorldPosition(), {0, 2, -3.5f}), 0.01f);
    AddBox({0, 2, -1.5f}, {4, 4, 1});
    Match.RunTicks(2);
    // The wall reaches from -2 to -1, and the camera stops 0.1 before it on the side of the
    // player.
    EXPECT_NEAR(Eyes().WorldPosition().Z, -0.9f, 0.01f);
    Drag({900, 400}, {360, 0});
    // A quarter turn takes the camera out from behind the wall, so it has its full distance of 3.5
    // again.
    EXPECT_NEAR(Eyes().WorldPosition().X, -3.5f, 0.01f);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 0, 0.01f);
    OnServer().Remove<Avatars::Animation::Emote>();
    Match.RunTicks(10);
    EXPECT_EQ(RenderCamera::Instance, PlayerCamera::Instance);
}

TEST_F(CamerasTest, ThePictureOfAnEmoteTurnsWithTheFingerAndTheTickKeepsThat) {
    OnServer().Add<Avatars::Animation::Emote>({"Wave", 0, {100}});
    Match.RunTicks(10);
    const Replaced manyPictures(Engine::ShownPoses::AreBetweenTicks, true);
    Engine::Feed::Touch(0, {900, 400});
    Match.RunTicks(2);
    const Vector3 before = Eyes().WorldPosition();
    Engine::Feed::Touch(0, {990, 400});
    Engine::RunFrame(0);
    const Vector3 turned = Eyes().WorldPosition();
    // By the measure of the test before, 90 are 22.5 degrees, about 1.4 units at this distance.
    EXPECT_GT(Distance(turned, before), 0.5f);
    Match.RunTicks(3);
    Engine::RunFrame(0);
    // The tick takes the same movement of the finger. Counted twice, it would have carried the
    // camera further.
    EXPECT_LT(Distance(Eyes().WorldPosition(), turned), 0.01f);
}

TEST_F(CamerasTest, ATurnThatAnEmoteHasCutOffDoesNotGoOnAfterIt) {
    CreateInput<Controls::MovedBySwipe>(Client, {{180, 180}, false, {10}});
    Match.RunTicks(15);
    OnServer().Add<Avatars::Animation::Emote>({"Wave", Match.Server().game.Unique<Times::Tick>().Current, {300}});
    // The mouse keeps turning until the camera changes, so a turn is under way when the emote cuts
    // it off.
    EXPECT_TRUE(Match.RunUntil([&] {
        Engine::Feed::MoveMouse({}, {40, 0});
        return Client.game.Unique<CurrentCamera>().Value == ECameraType::Emote;
    }));
    Match.RunTicks(30);
    const float yaw = AnglesOf(OnServer()).Y;
    EXPECT_GT(yaw, 1);
    OnServer().Remove<Avatars::Animation::Emote>();
    Match.RunTicks(30);
    EXPECT_EQ(RenderCamera::Instance, PlayerCamera::Instance);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, yaw, 0.01f);
}

TEST_F(CamerasTest, DistanceAndAngleAreWrittenAfterARealChange) {
    using namespace Transforms;
    GameEntity& thing = Client.game.CreateEntity();
    thing.Add<ComputeDistanceToLocalPlayer>({});
    thing.Add<AngleToLocalPlayer>({});
    // 10.4 is only 0.4 off and isn't written. 10.6 is, since it is compared with the 10 that was
    // written and not with the last place.
    for (const auto& [x, known] : {std::pair(10.f, 10.f), {10.4f, 10}, {10.6f, 10.6f}}) {
        thing.Replace<Position>({{x, 0, 0}});
        Match.RunTicks();
        EXPECT_NEAR(thing.Get<DistanceToLocalPlayer>().Distance, known, 0.001f);
    }
    EXPECT_NEAR(thing.Get<AngleToLocalPlayer>().Value, 90, 0.01f);
}

struct Knob : Engine::Component, Controls::ITouchDown {
    bool FingerDown(const Controls::WorldTouch& p_touch) override {
        WasFirst = p_touch.IsFirstHit;
        return true;
    }
    std::optional<bool> WasFirst;
};

TEST_F(CamerasTest, AFingerOnAThingOfTheWorldIsTakenByIt) {
    const auto knobAt = [&](float p_distance) -> Knob& {
        Engine::Object& object = Engine::Object::Create("Knob", Eyes().Scene());
        object.SetWorldPosition({0, 1.65f, p_distance});
        object.Add<Engine::SphereCollider>();
        return object.Add<Knob>();
    };
    const Knob &behind = knobAt(3.5f), &near = knobAt(2), &far = knobAt(12);
    Drag({640, 360}, {100, 0});
    EXPECT_EQ(near.WasFirst, true);
    EXPECT_EQ(behind.WasFirst, false);
    // Asks whether the value is empty: the far knob was never reached, while the one behind was
    // reached and holds false.
    EXPECT_FALSE(far.WasFirst);
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 0, 0.01f);
}

}
}
