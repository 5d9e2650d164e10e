/*
 * Checks how entities are moved and turned by commands, by following a leader and by interpolation
 * over ticks. The fixture runs a server and a client without players; Create puts a bare entity
 * with a place and angles into either role, and the tests read it back after some ticks. The test
 * of the angle helpers needs no match.
 */
#include "data/body/Following.h"
#include "data/body/Transforms.h"
#include "gameplay/body/TransformsUtil.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Transforms {
namespace {

class TransformsTest : public testing::Test {
protected:
    static GameEntity& Create(Contexts& p_role, Vector3 p_place, Vector3 p_angles = {}) {
        GameEntity& entity = p_role.game.CreateEntity();
        entity.Add<Position>({p_place});
        entity.Add<Rotation>({Quaternion::FromEuler(p_angles)});
        return entity;
    }

    TestMatch Match{{ETarget::Server, ETarget::Client}, {}};
    // Refers into Match and so has to be declared after it.
    Contexts& Server = Match.Server();
};

TEST(TransformsUtil, AnglesKeepTheirBounds) {
    // Both ends of the range are kept: 540 - 360 stays 180 and does not turn into -180, and 720
    // becomes 360, not 0.
    EXPECT_EQ(TransformsUtil::ClampAngle180(540), 180);
    EXPECT_EQ(TransformsUtil::ClampAngle180(-540), -180);
    EXPECT_EQ(TransformsUtil::ClampAngle360(-30), 330);
    EXPECT_EQ(TransformsUtil::ClampAngle360(720), 360);
}

TEST_F(TransformsTest, AMoveInItsOwnSpaceIgnoresThePitch) {
    GameEntity& entity = Create(Server, {}, {45, 90, 0});
    CreateCommand<Translate>(Server, {FORWARD, ESpace::Self}, IdOf(entity));
    Match.RunTicks();
    // The full step goes sideways. If the pitch of 45 counted, the entity would get just 0.71 far
    // and also change its height.
    EXPECT_LT(Distance(PlaceOf(entity), RIGHT), 1e-5f);
}

TEST_F(TransformsTest, APlayersPitchGoesToItsHead) {
    GameEntity& player = Create(Server, {}, {10, 30, 0});
    player.Set<Players::Player>(true);
    GameEntity& head = Create(Server, {}, {75, 0, 0});
    head.Add<Players::PlayerHead>({IdOf(player)});
    Match.RunTicks();
    EXPECT_LT(Distance(AnglesOf(player), {0, 30, 0}), 0.01f);
    // 75 + 10 would be 85, but the head stops at 80. The player itself keeps only its yaw.
    EXPECT_NEAR(AnglesOf(head).X, 80, 0.01f);
}

TEST_F(TransformsTest, AFollowerJoinsItsLeadersParentButNeverItself) {
    GameEntity& ship = Create(Server, {100, 0, 0});
    GameEntity& leader = Create(Server, {1, 0, 0}, {0, 90, 0});
    GameEntity& follower = Create(Server, {});
    leader.Add<Parent>({IdOf(ship)});
    follower.Add<FollowPosition>({IdOf(leader), FORWARD, ESpace::Self});
    ship.Add<FollowRotation>({IdOf(leader)});
    Match.RunTicks();
    EXPECT_EQ(follower.Get<Parent>().Id, IdOf(ship));
    // The leader looks along x, so its forward offset adds 1 to its own x of 1. The result is in
    // the ship's space, without the ship's 100.
    EXPECT_LT(Distance(PlaceOf(follower), {2, 0, 0}), 1e-5f);
    // The ship follows its own child, and joining that leader's parent would make it its own
    // parent.
    EXPECT_FALSE(ship.Has<Parent>());

    ship.Set<Destroyed>(true);
    Match.RunTicks(2);
    EXPECT_FALSE(follower.Has<Parent>());
}

TEST_F(TransformsTest, InterpolationGoesTickByTickAndTheShortWay) {
    Match.RunTicks();
    GameEntity& entity = Create(Match.Client(), {});
    const uint32_t start = Match.Client().game.Unique<Times::Tick>().Current + 1;
    entity.Add<InterpolatePosition>({{}, {3, 0, 0}, start, start + 3});
    entity.Add<InterpolateRotation>(
        {Quaternion::FromAxisAngle(UP, 10), Quaternion::FromAxisAngle(UP, 340), start, start + 3});
    // Three steps lead from the start tick to the end, after which the value stays. From 10 to 340
    // degrees the short way is 30 back, so the yaw passes 0 and ends at -20.
    for (const auto& [x, yaw] : {std::pair(0, 10), {1, 0}, {2, -10}, {3, -20}, {3, -20}}) {
        Match.RunTicks();
        EXPECT_FLOAT_EQ(PlaceOf(entity).X, x);
        EXPECT_NEAR(TransformsUtil::ClampAngle180(AnglesOf(entity).Y), yaw, 0.1f);
    }
    // A replay runs ticks before the start again, in which the entity stands at the end.
    const auto place = entity.Share<Position>();
    const uint32_t now = Match.Client().game.Unique<Times::Tick>().Current;
    entity.Replace<InterpolatePosition>({{5, 0, 0}, {3, 0, 0}, now + 10, now + 12});
    Match.RunTicks();
    // Compares addresses, not values, since replacing the position by an equal one would also
    // count as a change.
    EXPECT_EQ(&*place, &entity.Get<Position>()) << "nobody must hear of a change that is none";
}

}
}
