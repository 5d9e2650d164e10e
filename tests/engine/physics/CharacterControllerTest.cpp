/*
 * Moves a capsule-shaped player through small scenes of boxes and checks where it ends. Walk calls
 * the controller once per tick with a way and a small fall, and At reads the place that results;
 * the physics world itself is stepped only where triggers have to hear of the player. Many
 * expected places follow from a face, the radius of 0.3 and the gap of SKIN. Several tests run a
 * scene a second time, with triangles instead of boxes or with the objects made in another order,
 * and want the same result.
 */
#include "engine/physics/CharacterController.h"

#include <ranges>

#include "tests/engine/physics/BoxOfTriangles.h"
#include "tests/engine/physics/TestPhysics.h"

namespace Drovix::Engine {
namespace {

/// A floor whose top is at 0 and a player on it, whose object is at its feet.
class Walking : public TestPhysics {
protected:
    // The members exist before this body runs, so the player can be let down here: five ticks fall
    // up to 0.5, more than the 0.3 it starts above the floor. Tests therefore begin with a player
    // that stands at SKIN.
    Walking() {
        Player.Add<CapsuleCollider>(CapsuleColliderSettings{.Center = {0, 0.9f, 0}, .Radius = 0.3f, .Height = 1.8f});
        Walk({}, 5);
    }
    /// The player moves by p_way in each tick, and a little downwards, as a body that falls.
    void Walk(Vector3 p_way, int p_ticks) {
        // The fall in each tick keeps the player on the ground when the way leads down or along
        // it; without it, it would not be pressed against anything below.
        for (int i = 0; i < p_ticks; ++i) Controller.Move(p_way - UP * 0.1f);
    }
    Vector3 At() const { return Player.WorldPosition(); }

    static constexpr float SKIN = 0.02f;
    BoxCollider& Floor = Box("floor", {0, -0.5f, 0}, {100, 1, 100});
    Object& Player = Place("player", {0, 0.3f, 0});
    // Has to be declared after Player, which it is added to. The center is at half the height, so
    // the capsule's lower end is at the object's own position.
    CharacterController& Controller = Player.Add<CharacterController>(
        CharacterControllerSettings{.SkinWidth = SKIN, .Center = {0, 0.9f, 0}, .Radius = 0.3f, .Height = 1.8f});
};

TEST_F(Walking, EndsOnTheGround) {
    EXPECT_TRUE(Controller.IsGrounded());
    EXPECT_TRUE(AreNear(At(), {0, SKIN, 0}));
    Walk({0.1f, 0, 0.05f}, 100);
    EXPECT_TRUE(AreNear(At(), {10, SKIN, 5}, 0.01f)) << "nothing holds it back on the way";
    Controller.Move({0, 0.0005f, 0});
    EXPECT_TRUE(Controller.IsGrounded()) << "too short a move is none";
    Controller.Move({0, 0.2f, 0});
    EXPECT_FALSE(Controller.IsGrounded());
    EXPECT_NEAR(At().Y, SKIN + 0.2f, 1e-3f);
}

// The wall's face is at 3 - 0.5 = 2.5, so the player stops at 2.5 - 0.3 - 0.02 = 2.18, while z
// still gets its full 100 * 0.05 = 5. The zone on the way is a trigger and must not stop it.
TEST_F(Walking, StopsAtWallsAndSlidesAlongThem) {
    Box("wall", {3, 1, 0}, {1, 2, 50});
    Box("zone", {1, 1, 0}, {1, 2, 50}).SetTrigger(true);
    Walk({0.15f, 0, 0.05f}, 100);
    EXPECT_TRUE(AreNear(At(), {2.5f - 0.3f - SKIN, SKIN, 5}, 0.02f));
    Box("other wall", {0, 1, 7}, {50, 2, 1});
    Walk({0.15f, 0, 0.05f}, 100);
    EXPECT_TRUE(AreNear(At(), {2.5f - 0.3f - SKIN, SKIN, 6.5f - 0.3f - SKIN}, 0.02f)) << "into the corner";
    // The underside is at 2 and the capsule is 1.8 high, which leaves 0.2 less the gap above the
    // head.
    Box("ceiling", {0, 2.5f, 0}, {50, 1, 50});
    Controller.Move({0, 1, 0});
    EXPECT_NEAR(At().Y, 0.2f - SKIN, 0.01f);
}

// Four steps of 0.25 lead up to 1, and the last one reaches from x = 3.75 to 4.25, where a way of
// 4 ends. The slow run takes about 200 ticks and the fast one 25, so a climb may not depend on how
// far a single move goes. The curb of 0.4 is too high.
TEST_F(Walking, ClimbsWhatIsNotTooHigh) {
    for (const float speed : {0.02f, 0.16f}) {
        Player.SetWorldPosition({0, SKIN, 0});
        std::vector<Ref<Object>> steps;
        for (int i = 0; i < 4; ++i)
            steps.push_back(Box("step", {2.5f + i * 0.5f, 0.125f + i * 0.25f, 0}, {0.5f, 0.25f, 5}).Owner());
        Walk({speed, 0, 0}, static_cast<int>(4 / speed));
        EXPECT_TRUE(AreNear(At(), {4, 1 + SKIN, 0}, 0.05f)) << "up the stairs, at speed " << speed;
        // The stairs have to be gone before the next speed builds its own in the same place.
        for (const Ref<Object>& step : steps) step->Destroy();
    }
    Player.SetWorldPosition({0, SKIN, 0});
    Box("curb", {3, 0.2f, 0}, {1, 0.4f, 5});
    Walk({0.1f, 0, 0}, 100);
    EXPECT_LT(At().X, 2.5f);
    EXPECT_NEAR(At().Y, SKIN, 0.01f);
}

TEST_F(Walking, ClimbsSlopesUpToTheLimit) {
    Object& slope = Box("slope", {}, {40, 1, 5}).Owner();
    const auto walkUp = [&](float p_degrees) {
        slope.SetLocalRotation(Quaternion::FromEuler({0, 0, p_degrees}));
        // Puts the upper edge of the slope's near end at {2, 0, 0} for any angle, so that the
        // slope always starts at the level of the floor. At 30 degrees, a player at x = 6 is 4
        // beyond it and 4 * tan 30° = 2.31 high.
        slope.SetLocalPosition(slope.LocalRotation() * Vector3{20, -0.5f, 0} + Vector3{2, 0, 0});
        Player.SetWorldPosition({0, SKIN, 0});
        Walk({0.1f, 0, 0}, 60);
        return At();
    };
    const Vector3 gentle = walkUp(30);
    EXPECT_NEAR(gentle.X, 6, 0.2f) << "as fast as on the level";
    EXPECT_NEAR(gentle.Y, 4 * 0.577f, 0.2f);
    EXPECT_TRUE(Controller.IsGrounded());
    EXPECT_LT(walkUp(60).Y, 0.2f);

    // The slope is still at 60 degrees, and its surface is 0.5 / cos 60° = 1 above its center. A
    // drop of 2 from a height of 3 thus meets it, far above the floor, which could otherwise
    // ground the player.
    Player.SetWorldPosition(slope.WorldPosition() + UP * 3);
    Controller.Move({0, -2, 0});
    Walk({}, 20);
    EXPECT_FALSE(Controller.IsGrounded()) << "slides down what is too steep";
}

// Two large plates cut through each other, one rising by 20 degrees towards x, the other leaning
// by 60. Both orders of creation are tried, and the ends may differ by no more than 0.001.
TEST_F(Walking, GetsUpAHillBelowALeaningWallWhicheverIsOlder) {
    const Vector3 hill{0, 0, 20}, wall{60, 0, 0};
    std::vector<Vector3> ends;
    for (const auto& [first, second] : {std::pair(hill, wall), {wall, hill}}) {
        std::vector<Ref<Object>> plates;
        for (const Vector3 turn : {first, second}) {
            plates.push_back(Box("plate", {0, 0, 3}, {60, 1, 60}).Owner());
            plates.back()->SetLocalRotation(Quaternion::FromEuler(turn));
        }
        Player.SetWorldPosition({1, 2, -3});
        Walk({0, 0, 0.1f}, 60);
        Walk({0.1f, 0, 0.02f}, 40);
        ends.push_back(At());
        for (const Ref<Object>& plate : plates) plate->Destroy();
    }
    EXPECT_GT(ends[0].X, 4);
    EXPECT_TRUE(AreNear(ends[0], ends[1], 0.001f)) << "so that server and client agree";
}

// The mesh takes center and size from the box and sits on the same object, so it also shares its
// place and rotation. The box is switched off but stays, so references to it remain valid.
void TurnIntoTriangles(BoxCollider& p_box) {
    p_box.Owner().Add<MeshCollider>(MeshColliderSettings{.Mesh = BoxOfTriangles(p_box.Get().Center, p_box.Get().Size)});
    p_box.SetEnabled(false);
}

// Walks 80 * 0.13 = 10.4 in 36 directions, 10 degrees apart, from the same start. The boxes must
// be walked over first, as they are then turned into triangles for good.
TEST_F(Walking, GoesTheSameWayOverTrianglesAsOverBoxes) {
    std::vector<BoxCollider*> boxes = {&Floor, &Box("step", {0, 0.1f, 4}, {6, 0.2f, 2}),
                                       &Box("wall", {4, 1, 0}, {0.5f, 2, 20})};
    for (const auto& [degrees, x] : {std::pair(20.f, -3.f), {55.f, 0.f}, {-35.f, 3.f}}) {
        boxes.push_back(&Box("slope", {x, 0, 8}, {2.5f, 0.4f, 6}));
        boxes.back()->Owner().SetLocalRotation(Quaternion::FromEuler({-degrees, 15, 0}));
    }
    const auto stroll = [&] {
        std::vector<Vector3> places;
        for (int i = 0; i < 36; ++i) {
            Player.SetWorldPosition({-3, SKIN, 0});
            Walk(Quaternion::FromEuler({0, i * 10.f, 0}) * FORWARD * 0.13f, 80);
            places.push_back(At());
        }
        return places;
    };
    const std::vector<Vector3> overBoxes = stroll();
    for (BoxCollider* box : boxes) TurnIntoTriangles(*box);
    const std::vector<Vector3> overTriangles = stroll();
    for (size_t i = 0; i < overBoxes.size(); ++i) EXPECT_TRUE(AreNear(overTriangles[i], overBoxes[i], 0.03f)) << i * 10;
}

TEST_F(Walking, GoesTheSameWayOnAClientAndItsServer) {
    // Both have the same things, but have loaded them in another order.
    const auto strollAmong = [&](auto p_rocks) {
        std::vector<Ref<Object>> objects;
        for (const int rock : p_rocks) {
            // A grid of 7 by 7 rocks that are wider than their distance of 1.2, so neighbors run
            // into each other. Place and rotation depend on the number alone, not on the order:
            // rock 10 is at {3.6, 0, 1.2} both times.
            BoxCollider& box = Box("rock", {1.2f * (rock % 7), 0, 1.2f * (rock / 7)}, {1.4f, 1, 1.4f});
            box.Owner().SetLocalRotation(Quaternion::FromEuler({11.f * rock, 37.f * rock, 23.f * rock}));
            TurnIntoTriangles(box);
            objects.emplace_back(box.Owner());
        }
        std::vector<Vector3> places;
        for (int i = 0; i < 36; ++i) {
            Player.SetWorldPosition({4, 2, 4});
            Walk(Quaternion::FromEuler({0, i * 10.f, 0}) * FORWARD * 0.13f, 60);
            places.push_back(At());
        }
        for (const Ref<Object>& object : objects) object->Destroy();
        return places;
    };
    const auto rocks = std::views::iota(0, 49);
    const std::vector<Vector3> onClient = strollAmong(rocks), onServer = strollAmong(std::views::reverse(rocks));
    for (size_t i = 0; i < onClient.size(); ++i) EXPECT_TRUE(AreNear(onClient[i], onServer[i], 1e-5f)) << i * 10;
}

TEST_F(Walking, KeepsItsGapFromTrianglesToo) {
    TurnIntoTriangles(Floor);
    // From a height of 0.1, the first fall ends at 0.05, clear of the gap. The second would end at
    // 0.002, above the floor but within the gap, and has to stop at 0.02 like the third, which
    // would go through.
    for (const float fall : {0.05f, 0.098f, 0.3f}) {
        Player.SetWorldPosition({0, 0.1f, 0});
        Controller.Move({0, -fall, 0});
        EXPECT_NEAR(At().Y, std::max(0.1f - fall, SKIN), 1e-3f) << fall;
    }
}

// The door reaches from x = 0.15 to 0.65 and so 0.15 into the player. One tick has to move it out
// to 0.15 - 0.3 = -0.15 or further.
TEST_F(Walking, GetsOutOfWhatMovedIntoIt) {
    Box("door", {0.4f, 1, 0}, {0.5f, 2, 2});
    Walk({}, 1);
    EXPECT_LT(At().X, 0.15f - 0.3f + 0.01f);
    EXPECT_TRUE(Controller.IsGrounded());
}

TEST_F(Walking, IsNeverPushedThroughAWallOrTheGround) {
    std::vector<BoxCollider*> solid = {&Floor, &Box("wall", {0.6f, 1, 0}, {0.2f, 3, 20}),
                                       &Box("other wall", {0, 1, 0.6f}, {20, 3, 0.2f})};
    Object& robot = Place("robot", {});
    robot.Add<CapsuleCollider>(CapsuleColliderSettings{.Center = {0, 0.9f, 0}, .Radius = 0.35f, .Height = 1.8f});
    // The robot ends almost where the player stood, so the player must give way. The walls' faces
    // at 0.5 let its center go no further than 0.2; 0.25 allows for some error. One of the starts
    // is above the player, which presses it towards the floor.
    const auto bePushed = [&](const char* p_by) {
        for (const Vector3 from :
             {Vector3{-1, 0, -0.8f}, {-0.3f, 0, -1}, {-1, 0, 0.1f}, {0.05f, 2, 0}, {0, 1, -0.9f}}) {
            Player.SetWorldPosition({0, SKIN, 0});
            for (float share = 0; share <= 1; share += 0.02f) {
                robot.SetWorldPosition(Lerp(from, {0.05f, 0, 0.05f}, share));
                Walk({}, 1);
                // Names the case for the checks below. A failed ASSERT leaves only this lambda, so
                // the test goes on after it.
                SCOPED_TRACE(testing::Message() << p_by << " from " << from.X << ", " << from.Y << ", " << from.Z);
                ASSERT_LT(At().X, 0.25f);
                ASSERT_LT(At().Z, 0.25f);
                ASSERT_GT(At().Y, -0.01f);
            }
        }
    };
    bePushed("boxes");
    for (BoxCollider* box : solid) TurnIntoTriangles(*box);
    bePushed("triangles");
    robot.SetWorldPosition({-5, 0, 0});
    Walk({-0.1f, 0, 0}, 10);
    EXPECT_LT(At().X, -0.5f) << "and then it is free to go";
}

TEST_F(Walking, StaysWhereItIsWhenSomethingPassesThroughThatMayNotPush) {
    constexpr int32_t LAYER = 4;
    Object& minion = Place("minion", {-2, 0, 0});
    minion.SetLayer(LAYER);
    minion.Add<CapsuleCollider>(CapsuleColliderSettings{.Center = {0, 0.9f, 0}, .Radius = 0.35f, .Height = 1.8f});
    const auto pass = [&] {
        Player.SetWorldPosition({0, SKIN, 0});
        for (float x = -2; x < 2; x += 0.1f) {
            minion.SetWorldPosition({x, 0, 0.05f});
            Walk({}, 1);
        }
        return At().X;
    };
    EXPECT_GT(pass(), 1);
    CharacterControllerSettings settings = Controller.Get();
    // The mask has every bit but that of the minions' layer. The settings were copied first, so
    // the others stay as they are.
    settings.Pushers = {~(1 << LAYER)};
    Controller.Set(settings);
    EXPECT_NEAR(pass(), 0, 0.01f);

    // Several of them stand around the player, and inside each other.
    for (const Vector3 place : {Vector3{0.3f, 0, 0}, {-0.2f, 0, 0.3f}, {-0.2f, 0, -0.3f}}) {
        Object& other = Place("minion", place);
        other.SetLayer(LAYER);
        other.Add<CapsuleCollider>(CapsuleColliderSettings{.Center = {0, 0.9f, 0}, .Radius = 0.35f, .Height = 1.8f});
    }
    // The player now stands inside the minions. They let it leave by the full 15 * 0.1 = 1.5, but
    // stop it from outside: unhindered, the 20 ticks back would end near 0.5.
    Player.SetWorldPosition({0, SKIN, 0});
    Walk({-0.1f, 0, 0}, 15);
    EXPECT_LT(At().X, -1.4f) << "it can walk out";
    Walk({0.1f, 0, 0}, 20);
    EXPECT_LT(At().X, -0.6f) << "and not in again";
}

TEST_F(Walking, KnowsWhereThereIsRoomForALargerCapsule) {
    const std::vector<BoxCollider*> solid = {&Floor, &Box("roof", {5, 1.9f, 0}, {2, 0.4f, 2}),
                                             &Box("wall", {4.6f, 0, 0}, {0.2f, 1, 2})};
    Place("somebody on its head", {-5, 1.4f, 0.1f})
        .Add<CapsuleCollider>(CapsuleColliderSettings{.Center = {0, 0.9f, 0}, .Radius = 0.3f, .Height = 1.8f});
    const auto look = [&](const char* p_among) {
        // Heights are measured from SKIN. Under the roof, whose underside is at 1.7, a capsule of
        // 1.68 reaches exactly 0.02 + 1.68 = 1.7 and has no room, while 1.6 has. The wall's face
        // at 4.7 just touches the side of a capsule at x = 5, which must not count. Somebody's
        // feet are at 1.4 above x = -5.
        for (const auto& [x, height, hasRoom] : {std::tuple(0.f, 1.8f, true),
                                                 {5, 1.8f, false},
                                                 {5, 1.68f, false},
                                                 {5, 1.6f, true},
                                                 {-5, 1.8f, false},
                                                 {-5, 1.3f, true}}) {
            const CharacterControllerSettings shape{
                .SkinWidth = SKIN, .Center = {0, height / 2, 0}, .Radius = 0.3f, .Height = height};
            EXPECT_EQ(Controller.HasRoom({x, SKIN, 0}, shape), hasRoom) << x << ", " << height << " among " << p_among;
        }
    };
    look("boxes");
    for (BoxCollider* box : solid) TurnIntoTriangles(*box);
    look("triangles");
}

TEST_F(Walking, IsHeardByTriggers) {
    struct Counter : Component {
        void OnContact(const Contact& p_contact) override { Enters += p_contact.Status == EContactStatus::Enter; }
        int Enters = 0;
    };
    BoxCollider& zone = Box("zone", {5, 1, 0}, {1, 2, 50});
    zone.SetTrigger(true);
    Counter& counter = zone.Owner().Add<Counter>();
    for (int i = 0; i < 100; ++i) {
        Walk({0.1f, 0, 0}, 1);
        // The world steps after each single move, so the player is inside the zone for many steps,
        // and Enter must still come once.
        World.Step(TICK);
    }
    EXPECT_EQ(counter.Enters, 1);
}

}
}
