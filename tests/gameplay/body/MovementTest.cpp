/*
 * Measures how players move under joystick, swipe, jump and crouch, and whether the client's
 * prediction matches the server. The MovementTest cases steer for a fixed time and compare
 * distances with the expected speeds. The Prediction cases put delay, jitter and loss on the
 * wires, note where the client places its player in each tick, and compare when the server reaches
 * that tick. They also watch how evenly another client sees the walker move.
 */
#include <cmath>
#include <limits>

#include "core/math/Random.h"
#include "data/avatars/Animation.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/combat/Health.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Controls {
namespace {

class MovementTest : public testing::Test, public TestPlayers {
protected:
    /// How far the server lets the player go in a second.
    Vector3 WayOf(Vector2 p_stick) {
        // Thirty ticks are one second, so the way in metres reads as metres per second. The 15
        // ticks after it let the player come to rest and the client catch up, and then both must
        // agree to a millimetre.
        const Vector3 from = PlaceOf(OnServer());
        Steer(p_stick, 30);
        Match.RunTicks(15);
        EXPECT_LT(Distance(PlaceOf(OnClient()), PlaceOf(OnServer())), 0.001f);
        return PlaceOf(OnServer()) - from;
    }
    template <class T>
    void Send(T p_input) {
        CreateInput<T>(Match.Client(), std::move(p_input));
        Match.RunTicks(15);
    }
    // Searches by the id of the body and expects the head to exist already.
    GameEntity& Head() { return *Match.Server().game.Find<Indices::PlayerHead>(IdOf(OnServer())); }
};

TEST_F(MovementTest, EachDirectionHasItsSpeed) {
    const auto [forward, backward, side] = std::tuple(5.f, 3.5f, 4.2f);
    // Half a push gives half the speed, 2.5. On the diagonal the speed is the mean of forward and
    // side, (5 + 4.2) / 2 = 4.6, and not the longer sum of the two.
    const std::pair<Vector2, float> CASES[] = {{{0, 1}, forward},
                                               {{0, -1}, backward},
                                               {{-1, 0}, side},
                                               {{0, 0.5f}, forward / 2.f},
                                               {{1, 1}, (forward + side) / 2}};
    for (const auto& [stick, speed] : CASES) {
        const Vector3 way = WayOf(stick);
        // Normalising drops the strength of the push, which the speed already contains. The
        // stick's Y is the world's Z here because the player has not turned.
        EXPECT_LT(Distance({way.X, way.Z}, stick.Normalized() * speed), 0.03f) << stick.X << ", " << stick.Y;
    }
    // With health, its rules would end the frozen state.
    OnServer().Remove<Combat::Damages::Health>();
    OnServer().Remove<Combat::Damages::CurrentHealth>();
    OnServer().Set<Frozen>(true);
    EXPECT_EQ(WayOf({0, 1}), Vector3{});
}

TEST_F(MovementTest, ItClimbsAStepAndStopsAtAWall) {
    // The step rises 0.2 from Z 1 onwards, and the wall's front is at Z 4. A free second would
    // reach 5; the body stops 0.4 before the wall, at 3.6.
    AddBox({0, 0.1f, 3}, {4, 0.2f, 4});
    AddBox({0, 2, 4.5f}, {4, 4, 1});
    const Vector3 way = WayOf({0, 1});
    EXPECT_NEAR(way.Y, 0.2f, 0.01f);
    EXPECT_NEAR(way.Z, 3.6f, 0.02f);
}

TEST_F(MovementTest, AJumpBeginsAtOnceOnTheClientAndOnlyFromTheGround) {
    float top = 0;
    for (int tick = 0; tick < 50; ++tick) {
        // The second jump comes while the player is in the air. If it counted, the top would lie
        // well above 1.17.
        if (tick == 0 || tick == 10) CreateInput<Jump>(Match.Client());
        Match.RunTicks(1);
        // After two ticks the client is already higher than the server, as it does not wait for an
        // answer before it jumps.
        if (tick == 1) {
            EXPECT_GT(PlaceOf(OnClient()).Y, PlaceOf(OnServer()).Y + 0.1f);
        }
        top = std::max(top, PlaceOf(OnServer()).Y);
    }
    EXPECT_NEAR(top, 1.17f, 0.05f);
    EXPECT_TRUE(OnServer().Is<PlayerControllerGrounded>());
}

TEST_F(MovementTest, ASwipeTurnsTheBodyAndNodsTheHeadUpToItsLimit) {
    // Three swipes of 0.1 at 180 degrees each turn the body by 54. The vertical part goes to the
    // head and leaves the body level.
    for (int i = 0; i < 3; ++i) Send(Swipe{{0.1f, -0.2f}, true});
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 54, 0.05f);
    EXPECT_NEAR(AnglesOf(Head()).X, 72, 0.05f);
    // Walking follows the turned body, so straight ahead is now 54 degrees off.
    EXPECT_NEAR(Angle(WayOf({0, 1}), FORWARD), 54, 0.1f);
}

TEST_F(MovementTest, APlayerWhoIsTakenElsewhereAimsWhereItLooks) {
    for (const float yaw : {12.39f, 303.4f, 359.99f, 0.f}) {
        CreateCommand<Transforms::Teleport>(Match.Server(), {{5, 0.1f, 0}, Quaternion::FromEuler({0, yaw, 0})},
                                            IdOf(OnServer()));
        Match.RunTicks(15);
        // The remainder folds the difference into -180 to 180, so 359.99 and 0 count as 0.01 apart
        // and not as almost a full turn.
        EXPECT_NEAR(std::remainder(AnglesOf(OnClient()).Y - AnglesOf(OnServer()).Y, 360.f), 0, 0.01f)
            << "its shots must go where it aims, also after a teleport to " << yaw;
    }
}

TEST_F(MovementTest, TheServerLimitsWhatAClientSetsForItself) {
    constexpr float NAN_VALUE = std::numeric_limits<float>::quiet_NaN();
    const MovedByJoystick before = OnServer().Get<MovedByJoystick>();
    // A value that is not a number compares false with any limit, so it needs a check of its own.
    // One bad value refuses the whole message: the side speed of 1 or -1 beside it is not taken
    // over either.
    Send(MovedByJoystick{NAN_VALUE, 1, 1, {}, {}});
    Send(MovedByJoystick{1, -1, 1, {}, {}});
    Send(MovedBySwipe{{1, NAN_VALUE}, false, {}});
    EXPECT_EQ(OnServer().Get<MovedByJoystick>().SideSpeed, before.SideSpeed);
    EXPECT_EQ(OnServer().Get<MovedBySwipe>().RotationSpeeds.X, 180);

    // Values that are merely too large are cut: the duration ends at 60 ticks, and a forward speed
    // of 1000 still covers 5 metres in a second.
    Send(MovedByJoystick{1000, 2, 2, Curve{{{0, 100}}}, {1 << 30}});
    EXPECT_EQ(OnServer().Get<MovedByJoystick>().SmoothDuration.Ticks, 60);
    EXPECT_NEAR(WayOf({0, 1}).Z, 5, 0.01f);
    Send(MovedByJoystick{1000, 1000, 1000, {}, {}});
    EXPECT_EQ(OnServer().Get<MovedByJoystick>().BackwardSpeed, before.BackwardSpeed);
    EXPECT_EQ(OnServer().Get<MovedByJoystick>().SideSpeed, before.SideSpeed);
}

TEST_F(MovementTest, CrouchingLowersTheEyesAndSlowsDownWhileItLasts) {
    using namespace Avatars::Animation;
    OnServer().Replace<AvatarPose>({EPose::Crouch});
    // The new speed is set during the crouch and becomes the base: it walks at half of it, 2, and
    // at the full 4 once it stands.
    Send(MovedByJoystick{4, 4, 4, {}, {}});
    EXPECT_NEAR(WayOf({0, 1}).Z, 2, 0.01f);
    EXPECT_NEAR(PlaceOf(Head()).Y, 1.1f, 0.05f);
    OnServer().Replace<AvatarPose>({EPose::Stand});
    Match.RunTicks(15);
    EXPECT_NEAR(WayOf({0, 1}).Z, 4, 0.01f);
    EXPECT_EQ(OnClient().Get<MovedByJoystick>().ForwardSpeed, 4);
}

TEST_F(MovementTest, AClientThatFindsItsPlayerCrouchingSlowsItDownOnce) {
    OnServer().Replace<Avatars::Animation::AvatarPose>({Avatars::Animation::EPose::Crouch});
    Match.Disconnect();
    Contexts& next = Match.Add(ETarget::Client);
    Match.LogIn(1, NameOf(0));
    Match.RunTicks(15);
    const auto unmodified = Modifiers::ModifierHelpers::GetUnmodified<MovedByJoystick>(next, *Find(next, 0));
    // The base must still be 5 and the effective speed 2.5. Slowing down a value that had arrived
    // already halved would give 1.25.
    EXPECT_FLOAT_EQ(unmodified->ForwardSpeed, 5);
    EXPECT_FLOAT_EQ(Find(next, 0)->Get<MovedByJoystick>().ForwardSpeed, 2.5f);
}

TEST_F(MovementTest, TheHeadBobsWhileItWalks) {
    // Both start beyond the range of the head, so the first tick replaces them.
    float low = 10, high = 0;
    for (int tick = 0; tick < 40; ++tick) {
        Steer({0, 1}, 1);
        low = std::min(low, PlaceOf(Head()).Y);
        high = std::max(high, PlaceOf(Head()).Y);
    }
    EXPECT_NEAR(high - low, 0.09f, 0.02f);
}

TEST(Prediction, APlayerWhoCrouchesOrStandsUpOnTheWayIsWhereTheServerHasIt) {
    using namespace Avatars::Animation;
    TestPlayers players;
    TestMatch& match = players.Match;
    match.Wires.Delay = 0.08;
    // Lets the roles settle on the delayed line before anything is compared.
    match.RunTicks(300);

    const auto tickOf = [](Contexts& p_role) { return p_role.game.Unique<Times::Tick>().Current; };
    // The client is ahead of the server. What it shows in its tick 110, say, is kept here and
    // compared when the server gets to tick 110 itself.
    std::map<uint32_t, Vector3> predicted;
    // As 61 is odd, the changes alternate: crouch in tick 0, stand in 61, crouch in 122.
    for (int tick = 0; tick < 400; ++tick) {
        // Each change comes at another distance to the next snapshot.
        if (tick % 61 == 0) CreateInput<ChangeAvatarPose>(match.Client(), {tick % 2 ? EPose::Stand : EPose::Crouch});
        players.Steer({0, 1}, 1);
        predicted[tickOf(match.Client())] = PlaceOf(players.OnClient());
        const auto guess = predicted.find(tickOf(match.Server()));
        // At the start the server's tick may be older than the first prediction.
        if (guess == predicted.end()) continue;
        ASSERT_LT(Distance(guess->second, PlaceOf(players.OnServer())), 0.01f) << "in tick " << tick;
    }
    // 400 ticks are 13.3 seconds, half of them at 5 and half at 2.5 metres a second, which makes
    // 50 metres.
    EXPECT_NEAR(PlaceOf(players.OnServer()).Z, 50, 3) << "half of the time at half the speed";
}

TEST(Prediction, BelowLowRoofsTheClientGoesWhereTheServerDoes) {
    using namespace Avatars::Animation;
    TestPlayers players;
    TestMatch& match = players.Match;
    match.Wires.Delay = 0.16;
    match.RunTicks(300);
    // Ten roofs with their undersides at 1.5, each 2 metres deep with 3 metres of open ground
    // between: Z 2 to 4, 7 to 9 and so on.
    for (int i = 0; i < 10; ++i) players.AddBox({0, 1.7f, 3.f + 5 * i}, {4, 0.4f, 2});

    const auto tickOf = [](Contexts& p_role) { return p_role.game.Unique<Times::Tick>().Current; };
    std::map<uint32_t, std::pair<Vector3, EPose>> predicted;
    int ticksBelow = 0;
    for (int tick = 0; tick < 900; ++tick) {
        // Some changes come below a roof, some before it, and each at another distance to the next snapshot.
        if (tick % 23 == 0) CreateInput<ChangeAvatarPose>(match.Client(), {tick % 2 ? EPose::Stand : EPose::Crouch});
        if (tick % 37 == 0) CreateInput<Controls::Jump>(match.Client());
        players.Steer({0, 1}, 1);
        // The pose is compared with the place, since a client that rises a tick too early may
        // still be on the right spot.
        const auto stateOf = [](const GameEntity& p_player) {
            return std::pair(PlaceOf(p_player), p_player.Get<AvatarPose>().Current);
        };
        predicted[tickOf(match.Client())] = stateOf(players.OnClient());
        const auto guess = predicted.find(tickOf(match.Server()));
        if (guess == predicted.end()) continue;
        const auto [place, pose] = stateOf(players.OnServer());
        ASSERT_LT(Distance(guess->second.first, place), 0.001f) << "in tick " << tick;
        ASSERT_EQ(guess->second.second, pose) << "in tick " << tick;
        // Counts the ticks in which a roof holds the player down. The check after the loop makes
        // sure that this happened often enough for the test to mean something.
        ticksBelow += players.OnServer().Has<WantsToStand>();
    }
    EXPECT_GT(ticksBelow, 20);
    EXPECT_GT(PlaceOf(players.OnServer()).Z, 45);
}

TEST(Prediction, OnAMobileNetworkTheOwnPlayerIsRightAndOthersGlide) {
    TestPlayers players(2);
    TestMatch& match = players.Match;
    match.Wires.Delay = 0.085;
    match.Wires.Jitter = 0.03;
    match.Wires.Loss = 0.05;
    match.Wires.Doubling = 0.01;
    match.RunTicks(600);

    const auto tickOf = [](Contexts& p_role) { return p_role.game.Unique<Times::Tick>().Current; };
    std::map<uint32_t, Vector3> predicted;
    // The first player as the other client sees it, which is not predicted there but follows the
    // server's snapshots.
    Vector3 seen = PlaceOf(*players.Find(match.Client(1), 0));
    int corrections = 0, leaps = 0;
    bool wasWrong = false;
    for (int tick = 0; tick < 3600; ++tick) {
        if (tick % 70 == 0) CreateInput<Jump>(match.Client());
        // Swipe and stick vary from tick to tick, so an input that gets lost leaves a visible
        // difference in place.
        CreateInput<Swipe>(match.Client(), {{0.003f + 0.01f * std::sin(tick * 0.03f), 0}, true});
        players.Steer({0.3f * std::sin(tick * 0.1f), 0.9f}, 1);
        predicted[tickOf(match.Client())] = PlaceOf(players.OnClient());
        const auto guess = predicted.find(tickOf(match.Server()));
        const bool isWrong = guess != predicted.end() && Distance(guess->second, PlaceOf(players.OnServer())) > 0.1f;
        // Counts the beginning of each wrong stretch and not its ticks: wrong, wrong, right, wrong
        // makes two.
        corrections += !std::exchange(wasWrong, isWrong) && isWrong;
        const Vector3 now = PlaceOf(*players.Find(match.Client(1), 0));
        // A walker covers about 0.17 metres in a tick, so half a metre is three ticks at once. The
        // limit of 36 is one in a hundred of the 3600 ticks.
        leaps += Distance(std::exchange(seen, now), now) > 0.5f;
    }
    EXPECT_LE(corrections, 3) << "four in ten minutes are usual";
    EXPECT_LT(leaps, 36);
    EXPECT_EQ(match.Errors(), "");
}

struct WalkSeenOn {
    const char* Network;
    double Jitter, Loss;
    double MostStops;  ///< share of the ticks in which the walker seems to stand
};

TEST(Prediction, OthersWalkEvenly) {
    for (const auto& [network, jitter, loss, mostStops] : {WalkSeenOn{"quiet", 0, 0, 0},
                                                           {"30 ms of jitter", 0.03, 0, 0.01},
                                                           {"30 ms more or less", 0.06, 0, 0.01},
                                                           {"4g", 0.03, 0.05, 0.05}}) {
        TestPlayers players(2);
        TestMatch& match = players.Match;
        // Jitter adds to the delay, so half of it is taken off to keep the mean at 0.1 in each
        // row: 0.06 of jitter gives 0.07 to 0.13.
        match.Wires.Delay = 0.1 - jitter / 2;
        match.Wires.Jitter = jitter;
        match.Wires.Loss = loss;
        match.RunTicks(300);
        constexpr int TICKS = 1800;
        int stops = 0;
        float lag = 0;
        Vector3 seen;
        // The 60 ticks below zero bring the walker up to speed and fill seen. Otherwise the start
        // would count as stops.
        for (int tick = -60; tick < TICKS; ++tick) {
            players.Steer({0, 1}, 1);
            const Vector3 now = PlaceOf(*players.Find(match.Client(1), 0));
            // Less than a centimetre in a tick, where an even walk gives about 17.
            stops += tick >= 0 && Distance(seen, now) < 0.01f;
            seen = now;
            // Adds each tick's share, so that lag ends as the mean distance.
            if (tick >= 0) lag += Distance(now, PlaceOf(players.OnServer())) / TICKS;
        }
        std::cout << network << ": the walker seems to stand in " << 100.f * stops / TICKS << " % of the ticks\n";
        // For a share of 0.01 this allows 18 ticks of the 1800; the quiet line allows none.
        EXPECT_LE(stops, TICKS * mostStops) << network;
        EXPECT_LT(lag, 1.2f) << "metres; on a quiet line it is 1";
    }
}

}
}
