/*
 * Steps a physics world by hand and checks how bodies move, come to rest and report their
 * contacts. Ball and Box place the things, and Steps advances the world by whole ticks. Feelers
 * write what they are told into the shared Events, which Happened returns and empties, so a bare
 * call of Happened drops what came before. Expected texts therefore cover only the time since the
 * last call.
 */
#include <numbers>
#include <random>
#include <set>

#include "engine/physics/CharacterController.h"
#include "tests/engine/physics/TestPhysics.h"

namespace Drovix::Engine {
namespace {

class Bodies : public TestPhysics {
protected:
    static RigidBody& Ball(Vector3 p_position, RigidBodySettings p_settings = {}) {
        Object& object = Place("ball", p_position);
        object.Add<SphereCollider>();
        return object.Add<RigidBody>(p_settings);
    }
    void Steps(int p_count) {
        for (int i = 0; i < p_count; ++i) World.Step(TICK);
    }
    /// Notes the contacts of its object.
    struct Feeler : Component {
        explicit Feeler(Texts& p_events) : Events(p_events) {}
        void OnContact(const Contact& p_contact) override {
            const char* names[] = {" enters ", " stays at ", " leaves "};
            // The status serves as the index, so the three words must keep the order of
            // EContactStatus.
            Events.push_back(Owner().Name() + names[static_cast<int>(p_contact.Status)] +
                             p_contact.Other.Owner().Name());
            // Keeps a copy of the points of the latest contact, for the test to read after the
            // step.
            Points.assign(p_contact.Points.begin(), p_contact.Points.end());
        }
        Texts& Events;
        std::vector<ContactPoint> Points;
    };
};

TEST_F(Bodies, FallOnlyWhenTheirWorldSteps) {
    RigidBody& ball = Ball({0, 10, 0});
    // Neither a frame of one second nor a step of no length may move the ball.
    RunFrame(1);
    World.Step(0);
    EXPECT_EQ(ball.Owner().WorldPosition(), (Vector3{0, 10, 0}));
    Steps(30);
    EXPECT_NEAR(ball.Velocity().Y, -9.81f, 0.01f);
    // 30 ticks are one second. Adding gravity to the speed before each move gives 9.81 * 465 / 900
    // = 5.07 instead of 4.905, which the tolerance of 0.2 allows for.
    EXPECT_NEAR(ball.Owner().WorldPosition().Y, 10 - 9.81f / 2, 0.2f);
    // Moving the object moves the body, which keeps its velocity. Nobody has asked where it is since the last step.
    Steps(1);
    ball.Owner().SetWorldPosition({5, 100, 0});
    Steps(1);
    // This is the 32nd tick, so the speed is about 9.81 * 32 / 30 = 10.5, and one tick covers a
    // thirtieth of that.
    EXPECT_NEAR(ball.Owner().WorldPosition().Y, 100 - 10.5f / 30, 0.05f);
    EXPECT_EQ(ball.Owner().WorldPosition().X, 5);
    ball.Owner().SetActive(false);
    ball.Owner().SetActive(true);
    EXPECT_EQ(ball.Velocity(), Vector3()) << "as a pooled one starts anew";
}

TEST_F(Bodies, ObeyTheirSettings) {
    RigidBody& floating = Ball({}, {.UseGravity = false});
    floating.SetVelocity({3, 0, 0});
    floating.SetAngularVelocity({0, std::numbers::pi_v<float> / 2, 0});
    // Only the way up and down is left free. Starting upwards at 1, the ball is about 4 below its
    // start after a second.
    RigidBody& onRails = Ball({0, 0, 5}, {.FreezePosition = {true, false, true}, .FreezeRotation = {true, true, true}});
    onRails.SetVelocity({1, 1, 1});
    RigidBody& kinematic = Ball({0, 0, 10}, {.IsKinematic = true});
    kinematic.SetVelocity({1, 1, 1});
    Steps(30);
    EXPECT_TRUE(AreNear(floating.Owner().WorldPosition(), {3, 0, 0}));
    EXPECT_TRUE(AreNear(floating.Owner().WorldRotation() * FORWARD, RIGHT, 0.05f)) << "a quarter turn to the right";
    EXPECT_EQ(onRails.Owner().WorldPosition().X, 0);
    EXPECT_LT(onRails.Owner().WorldPosition().Y, -3);
    EXPECT_EQ(kinematic.Owner().WorldPosition(), (Vector3{0, 0, 10}));

    kinematic.SetKinematic(false);
    kinematic.SetVelocity({0, 0, 30});
    Steps(1);
    // A speed of 30 for a thirtieth of a second moves it by 1, from 10 to 11.
    EXPECT_NEAR(kinematic.Owner().WorldPosition().Z, 11, 0.01f);
    kinematic.SetKinematic(true);
    EXPECT_EQ(kinematic.Velocity(), Vector3());
}

TEST_F(Bodies, LieOnTheFloorAndAreFoundThere) {
    Box("floor", {0, -0.5f, 0}, {20, 1, 20});
    Object& parent = Place("parent", {3, 1, 0});
    // The turned and shifted parent makes local and world positions differ, so a result of the
    // step written to the wrong one of them would show.
    parent.SetLocalRotation(Quaternion::FromEuler({0, 90, 0}));
    RigidBody& ball = Ball({3, 2, 1});
    ball.Owner().SetParent(&parent);
    Steps(120);
    EXPECT_TRUE(AreNear(ball.Owner().WorldPosition(), {3, 0.5f, 1}, 0.02f));
    // The floor's top is at 0 and the ball's radius is 0.5, so its centre rests at 0.5 and its top
    // at 1. A ray from 10 meets it after 9.
    const auto hit = World.Raycast({3, 10, 1}, -UP, 20);
    ASSERT_TRUE(hit);
    EXPECT_EQ(hit->Collider->Owner().Name(), "ball");
    EXPECT_NEAR(hit->Distance, 9, 0.02f);
}

TEST_F(Bodies, AreMadeOfTheCollidersBelowThem) {
    Box("floor", {0, -0.5f, 0}, {20, 1, 20});
    Object& table = Place("table", {0, 3, 0});
    RigidBody& body = table.Add<RigidBody>();
    for (const float x : {-2.f, 2.f}) {
        BoxCollider& leg = Box("leg", {x, 2, 0}, {0.5f, 1, 2});
        leg.Owner().SetParent(&table);
        // The collider must know its new body as soon as it has its parent, without a step in
        // between.
        EXPECT_EQ(leg.Body(), &body);
    }
    Steps(90);
    // The legs are centred 1 below the table and reach 0.5 further down, so the table comes to
    // rest at 1.5.
    EXPECT_NEAR(table.WorldPosition().Y, 1.5f, 0.03f) << "its legs stand";
    EXPECT_EQ(World.Raycast({2, 5, 0}, -UP, 20)->Collider->Owner().Name(), "leg");
    // When the body is disabled, its colliders stay, but nothing moves them.
    body.SetEnabled(false);
    table.SetWorldPosition({0, 6, 0});
    Steps(30);
    EXPECT_EQ(table.WorldPosition().Y, 6);
    // With the table at 6 the legs are centred at 5 and end at 5.5, which is 4.5 below the start
    // of the ray.
    EXPECT_NEAR(World.Raycast({2, 10, 0}, -UP, 20)->Distance, 4.5f, 1e-3f);
}

TEST_F(Bodies, DoNotPassThroughWallsHoweverFast) {
    Box("wall", {20, 0, 0}, {0.1f, 10, 10});
    Box("zone", {10, 0, 0}, {0.1f, 10, 10}).SetTrigger(true);
    RigidBody& ball = Ball({}, {.UseGravity = false});
    ball.Owner().Add<Feeler>(Events);
    // One tick covers 200 / 30 = 6.67, far more than the wall's thickness of 0.1. The zone on the
    // way must neither stop the ball nor be the first thing it reports.
    ball.SetVelocity({200, 0, 0});
    Steps(10);
    EXPECT_LT(ball.Owner().WorldPosition().X, 20);
    ASSERT_FALSE(Events.empty());
    EXPECT_EQ(Events[0], "ball enters wall");
}

TEST_F(Bodies, LeaveNothingBehindWhenTheyVanishInFrontOfAWall) {
    Box("wall", {20, 0, 0}, {0.1f, 10, 10}).Owner().Add<Feeler>(Events);
    // The ball would reach the wall in its third tick, so these counts destroy it before, during
    // and after the impact.
    for (int steps = 1; steps < 6; ++steps) {
        RigidBody& ball = Ball({}, {.UseGravity = false});
        ball.SetVelocity({200, 0, 0});
        Steps(steps);
        ball.Owner().Destroy();
        // Drops the events up to and including the destruction. The next step must not add a late
        // one.
        Happened();
        Steps(1);
        EXPECT_EQ(Happened(), Texts{}) << steps;
    }
}

TEST_F(Bodies, TellBothSidesWhatTheyTouch) {
    BoxCollider& floor = Box("floor", {0, -0.5f, 0}, {20, 1, 20});
    Feeler& below = floor.Owner().Add<Feeler>(Events);
    RigidBody& ball = Ball({0, 0.52f, 0});
    Feeler& above = ball.Owner().Add<Feeler>(Events);
    // Stops at the very step that brings the first events, so that the next step has to report a
    // stay.
    for (int i = 0; Events.empty() && i < 10; ++i) Steps(1);
    EXPECT_EQ(Happened(), (Texts{"floor enters ball", "ball enters floor"}));
    Steps(1);
    EXPECT_EQ(Happened(), (Texts{"floor stays at ball", "ball stays at floor"}));
    ASSERT_EQ(above.Points.size(), 1u);
    EXPECT_TRUE(AreNear(above.Points[0].Point, {}, 0.05f));
    EXPECT_TRUE(AreNear(above.Points[0].Normal, UP));
    // The normal points towards the one who is told: up for the ball, down for the floor.
    EXPECT_TRUE(AreNear(below.Points[0].Normal, -UP));
    Steps(100);
    Happened();
    ball.Owner().SetWorldPosition({0, 5, 0});
    Steps(1);
    EXPECT_EQ(Happened(), (Texts{"floor leaves ball", "ball leaves floor"}));
}

TEST_F(Bodies, ReportTriggersOfWhatMoves) {
    BoxCollider& zone = Box("zone", {}, {4, 4, 4});
    zone.SetTrigger(true);
    zone.Owner().Add<Feeler>(Events);
    Box("rock", {});
    Object& player = Box("player", {1, 0, 0}).Owner();
    player.Add<RigidBody>(RigidBodySettings{.IsKinematic = true});
    Steps(1);
    // Only the zone has a Feeler. The rock lies inside it too, but neither of the two has a body,
    // so they make no pair.
    EXPECT_EQ(Happened(), Texts{"zone enters player"}) << "the rock never moves";
    Steps(1);
    EXPECT_EQ(Happened(), Texts{"zone stays at player"});
    player.SetLocalPosition({5, 0, 0});
    Steps(1);
    EXPECT_EQ(Happened(), Texts{"zone leaves player"});
    player.SetLocalPosition({});
    Steps(1);
    Happened();
    player.Destroy();
    // The exit is expected without another step, and the step after it must not repeat it.
    EXPECT_EQ(Happened(), Texts{"zone leaves player"}) << "each one that enters leaves";
    Steps(1);
    EXPECT_EQ(Happened(), Texts{});
}

/// The search for pairs keeps things that have moved lately apart from the others.
TEST_F(Bodies, AreKnownToAZoneWhicheverOfThemMovedLast) {
    // Keeps the set of those inside from enters and exits alone, so a single lost or doubled event
    // leaves it wrong in the checks that follow.
    struct Guard : Component {
        void OnContact(const Contact& p_contact) override {
            if (p_contact.Status == EContactStatus::Enter) Inside.insert(&p_contact.Other.Owner());
            if (p_contact.Status == EContactStatus::Exit) Inside.erase(&p_contact.Other.Owner());
        }
        std::set<const Object*> Inside;
    };
    std::vector<Guard*> guards;
    std::vector<Object*> players, all;
    for (int i = 0; i < 8; ++i) {
        BoxCollider& zone = Box("zone", {});
        zone.SetTrigger(true);
        guards.push_back(&zone.Owner().Add<Guard>());
        Object& player = Place("player", {});
        player.Add<CharacterController>();
        player.Add<BoxCollider>();
        players.push_back(&player);
        all.insert(all.end(), {&zone.Owner(), &player});
    }
    std::mt19937 random{7};
    const auto below = [&](int p_end) { return std::uniform_int_distribution(0, p_end - 1)(random); };
    for (int step = 0; step < 400; ++step) {
        // It lies far outside the places from 0 to 2.8 where the others move, so it touches none
        // of them.
        if (step == 200) Ball({50, 0, 0});  // now there is a body, too
        for (Object* object : all)
            if (below(8) == 0) object->SetLocalPosition(Vector3(below(5), 0, below(5)) * 0.7f);
        Steps(1);
        for (const Guard* guard : guards)
            for (const Object* player : players) {
                const Vector3 way = player->LocalPosition() - guard->Owner().LocalPosition();
                // Boxes of size 1 overlap when their centres are less than 1 apart on both axes.
                // Places are multiples of 0.7, so 0.7 is inside, 1.4 is outside, and no pair is
                // ever exactly at the limit.
                ASSERT_EQ(guard->Inside.contains(player), std::abs(way.X) < 1 && std::abs(way.Z) < 1) << step;
            }
    }
}

TEST_F(Bodies, MayVanishWhileTheirContactsAreTold) {
    struct Grenade : Component {
        void OnContact(const Contact& p_contact) override {
            p_contact.Other.Owner().DestroyNow();
            // This call destroys the component whose method is running, so it must come last and
            // nothing of the component may be used after it.
            Owner().DestroyNow();
        }
    };
    Box("crate", {});
    Box("other crate", {0.5f, 0, 0});
    const Ref<Object> ball = Ball({0, 0.9f, 0}).Owner();
    ball->Add<Grenade>();
    Steps(3);
    EXPECT_FALSE(ball);
    // The ball touches both crates at once. The first contact destroys one crate and the ball, so
    // the second must not be told. The ray at 0.2 passes through the places of both crates and
    // finds the one that is left.
    EXPECT_EQ(World.RaycastAll({0.2f, 5, 0}, -UP, 10).size(), 1u);
}

}
}
