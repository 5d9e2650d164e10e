/*
 * Tests the physics of bodies and triggers, and the moving back of players to where an attacker
 * saw them. Objects come from small prefabs defined in the fixture and run on a server without
 * clients. A SeenByAttacker shifts the others into the past for as long as it lives and returns
 * them when it is destroyed, so places are read within its scope.
 */
#include "core/components/NetworkComponents.h"
#include "data/ai/AIState.h"
#include "data/body/Physics.h"
#include "data/combat/Health.h"
#include "data/net/Connections.h"
#include "ecs/events/Listener.h"
#include "gameplay/body/Rewind.h"
#include "net/time/ShownPast.h"
#include "tests/core/assets/TestContent.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Physics {
namespace {

using Transforms::Position;

class PhysicsTest : public testing::Test {
protected:
    PhysicsTest() { Server.game.Set<Realms::RealmSpawned>(true); }

    // Loading the view is asked for last, when the prefab's name, the place and the collider are
    // already set.
    GameEntity& Create(const char* p_object, Vector3 p_place, bool p_isTrigger = false) {
        GameEntity& entity = Server.game.CreateEntity();
        entity.Add<Views::ServerViewPrefab>({{p_object}});
        entity.Add<Position>({p_place});
        entity.Add<Collider>({p_isTrigger});
        entity.Set<Views::ShouldLoadView>(true);
        return entity;
    }

private:
    // Members are built in the order of their declaration: the content has to be there before
    // Match, and Match before the reference to its server.
    const Assets::TestContent m_content{
        {{"Box", {"Object", R"({"Components": {"BoxCollider": {}, "PositionView": {}, "ColliderView": {}}})"}},
         {"Ball", {"Object", R"({"Components": {"SphereCollider": {}, "RigidBody": {"IsKinematic": true},
            "RigidbodyView": {}, "RigidbodyPositionView": {}, "RigidbodyRotationView": {}, "ColliderView": {}}})"}}}};

protected:
    TestMatch Match{{ETarget::Server}, {}};
    Contexts& Server = Match.Server();
};

TEST_F(PhysicsTest, ABallFallsThroughATriggerOntoABox) {
    GameEntity& floor = Create("Box", {});
    GameEntity& gate = Create("Box", {0, 3, 0}, true);
    GameEntity& ball = Create("Ball", {0, 6, 0});
    ball.Add<Rigidbody>({});

    ASSERT_TRUE(Match.RunUntil([&] { return gate.Has<Triggers>(); }));
    EXPECT_EQ(gate.Get<Triggers>().CollisionData[0].OtherId, IdOf(ball));
    EXPECT_EQ(gate.Get<Triggers>().CollisionData[0].Status, ECollisionStatus::Enter);
    // The trigger reports the ball but does not slow it down, so it still falls freely.
    EXPECT_NEAR(ball.Get<Rigidbody>().Acceleration.Y, -9.81f, 0.01f);

    ASSERT_TRUE(Match.RunUntil([&] { return ball.Has<Collisions>(); }));
    EXPECT_EQ(ball.Get<Collisions>().CollisionData[0].OtherId, IdOf(floor));
    EXPECT_FALSE(ball.Get<Collisions>().CollisionData[0].ContactPoints.empty());
    Match.RunTicks(30);
    // It rests at half the box plus its own radius, 0.5 + 0.5. The gate has dropped its report by
    // then because the ball has left it.
    EXPECT_NEAR(PlaceOf(ball).Y, 1, 0.05f);
    EXPECT_FALSE(gate.Has<Triggers>());
}

TEST_F(PhysicsTest, OnlyWhoSimulatesABodyLetsItFall) {
    GameEntity& ball = Create("Ball", {0, 6, 0});
    ball.Add<Rigidbody>({false, {3, 0, 0}, {}, {}});
    // Without authority the body stays exactly in place in spite of its speed. With it, ten ticks
    // at 3 metres a second make one metre.
    ball.Set<Networking::Snapshots::Authority>(false);
    Match.RunTicks(10);
    EXPECT_EQ(PlaceOf(ball), Vector3(0, 6, 0));
    ball.Set<Networking::Snapshots::Authority>(true);
    Match.RunTicks(10);
    EXPECT_NEAR(PlaceOf(ball).X, 1, 0.01f);
}

TEST_F(PhysicsTest, AMemberSwaysAgainstTheLimitedAcceleration) {
    GameEntity& body = Server.game.CreateEntity();
    body.Add<Rigidbody>({false, {}, {}, {100, 0, 0}});
    GameEntity& member = Server.game.CreateEntity();
    member.Add<Parent>({IdOf(body)});
    member.Add<Position>({UP});
    // The curve ends at 10, so an acceleration of 100 counts as 10 and gives 0.5. The member moves
    // against it, to X -0.5, from its place above the body.
    member.Add<RigidbodyMember>({Curve{{{0, 0}, {10, 0.5f}}}, {0}});
    Match.RunTicks(2);
    EXPECT_EQ(PlaceOf(member), Vector3(-0.5f, 1, 0));
}

/// Hears of changes, as a scene object does.
struct Witness : ChangedListener<GameEntity, Position> {
    const Engine::RefAnchor& Anchor() const override { return Life; }
    void OnChanged(GameEntity&, const Position& p_position) override { Seen.push_back(p_position.Value.X); }
    Engine::RefAnchor Life;
    std::vector<float> Seen;
};

TEST_F(PhysicsTest, AnAttackerFindsOthersWhereItSawThemAndNobodyStaysThere) {
    using Transforms::EAim;
    auto& shown = Server.State<Networking::Time::ShownPast>();
    shown.NoteInput(7, 1, 2);
    shown.NoteSnapshot(7, 10, 12, 0);
    GameEntity& attacker = Server.game.CreateEntity();
    attacker.Add<Networking::NetworkClientRef>({7});
    GameEntity& runner = Server.game.CreateEntity();
    runner.Add<Combat::Damages::CurrentHealth>({1});
    // The runner moves one metre per tick, so its X tells the age of a place: 16 is four ticks
    // back from 20.
    for (int x = 0; x <= 20; ++x) {
        runner.Replace<Position>({{static_cast<float>(x), 0, 0}});
        Match.RunTicks();
    }
    Witness witness;
    AddListener<Position>(runner, witness);
    // The result is read before past is destroyed, so it is the shifted place; afterwards the
    // runner is back.
    const auto placeFor = [&](Vector3 p_target, EAim p_aim = EAim::InFlight) {
        const Transforms::SeenByAttacker past(Server, attacker, AgeSeenBy(Server, attacker, p_aim), {}, p_target);
        return PlaceOf(runner).X;
    };
    EXPECT_EQ(placeFor({15, 0, 0}), 16);
    EXPECT_EQ(placeFor({0, 0, 30}), 20) << "a player far from the attack need not move";
    // The first call is heard twice, on the shift and on the return. The second leaves the runner
    // alone and is not heard.
    EXPECT_EQ(witness.Seen, (std::vector<float>{16, 20}));
    // What the attacker had in its picture is one tick older here than what counts for a shot in
    // flight.
    EXPECT_EQ(placeFor({15, 0, 0}, EAim::AtPicture), 15);
    EXPECT_EQ(PlaceOf(runner).X, 20);
    // An attacker with a behaviour tree finds others where they are now, even though it still has
    // a client.
    attacker.Add<AI::BehaviourTree>({});
    EXPECT_EQ(placeFor({15, 0, 0}), 20);
}

TEST(Shots, AreTestedByAClientAgainstThePictureAtWhichItAimed) {
    TestMatch match({ETarget::Client}, {});
    Contexts& client = match.Client();
    GameEntity &attacker = client.game.CreateEntity(), &runner = client.game.CreateEntity();
    runner.Add<Combat::Damages::CurrentHealth>({1});
    runner.Add<Position>({{1, 0, 0}});
    // These ticks put the first place into the history before the runner moves on.
    match.RunTicks(2);
    runner.Replace<Position>({{2, 0, 0}});  // the next tick moves it, and then the shot is tested
    // The shift ends with each round, so the second aim starts from the present place again.
    for (const auto& [aim, place] : {std::pair{Transforms::EAim::AtPicture, 1}, {Transforms::EAim::InFlight, 2}}) {
        const Transforms::SeenByAttacker past(client, attacker, AgeSeenBy(client, attacker, aim), {}, {5, 0, 0});
        EXPECT_EQ(PlaceOf(runner).X, place);
    }
}

}
}
