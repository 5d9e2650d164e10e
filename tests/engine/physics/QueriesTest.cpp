/*
 * Asks the physics world what rays, moved boxes and spheres, and resting boxes meet, and compares
 * distances, points, normals and the order of the hits with values worked out by hand. Scenes are
 * built from objects placed directly in the world, and queries follow without a physics step
 * between, so changes have to count at once. Boxes are given to the queries by their half size,
 * but to the colliders by their full size.
 */
#include <cmath>
#include <functional>
#include <limits>

#include "engine/Routine.h"
#include "tests/engine/physics/TestPhysics.h"

namespace Drovix::Engine {
namespace {

class Queries : public TestPhysics {
protected:
    /// Each shape is about 2 wide, 4 high and 2 deep, far from the origin, scaled by 2 and turned around y.
    struct Shape {
        const char* Name;
        std::function<void(Object&)> Add;
    };
    // Each entry adds its collider to an object that the test has already placed. The hull's mesh
    // is captured by value, as a shared pointer, because the functions are called after this one
    // has returned.
    static std::vector<Shape> Shapes() {
        // The indices name a single triangle, at z = -0.5, although the vertices are the corners
        // of a box. A convex collider has to span the vertices: once turned by 180 degrees, its
        // hit side has no triangle at all.
        const auto hull = std::make_shared<Mesh>(Mesh{{{-1, -1, -0.5f},
                                                       {1, -1, -0.5f},
                                                       {1, 1, -0.5f},
                                                       {-1, 1, -0.5f},
                                                       {-1, -1, 0.5f},
                                                       {1, -1, 0.5f},
                                                       {1, 1, 0.5f},
                                                       {-1, 1, 0.5f}},
                                                      {0, 1, 2}});
        return {
            {"box",
             [](Object& o) {
                 o.Add<BoxCollider>(BoxColliderSettings{.Size = {2, 2, 1}});
             }},
            {"sphere", [](Object& o) { o.Add<SphereCollider>(SphereColliderSettings{.Radius = 0.5f}); }},
            {"capsule",
             [](Object& o) { o.Add<CapsuleCollider>(CapsuleColliderSettings{.Radius = 0.5f, .Height = 2}); }},
            {"hull", [=](Object& o) { o.Add<MeshCollider>(MeshColliderSettings{.Mesh = hull, .IsConvex = true}); }},
        };
    }
    // Away from the origin, so that a query that ignored the object's place would miss.
    const Vector3 Center{800, 10, -900};
};

TEST_F(Queries, HitEachShapeWhereItIs) {
    for (const Shape& shape : Shapes()) {
        SCOPED_TRACE(shape.Name);
        Object& object = Place(shape.Name, Center);
        object.SetLocalScale({2, 2, 2});
        object.SetLocalRotation(Quaternion::FromEuler({0, 180, 0}));
        shape.Add(object);

        // The direction is three long, but the distance is still in units of the world: the start
        // is 10 away, the front is 0.5 * 2 = 1 before the center, which leaves 9.
        const auto hit = World.Raycast(Center - FORWARD * 10, FORWARD * 3, 20);
        ASSERT_TRUE(hit);
        EXPECT_NEAR(hit->Distance, 9, 1e-3f);
        EXPECT_TRUE(AreNear(hit->Point, Center - FORWARD));
        EXPECT_TRUE(AreNear(hit->Normal, -FORWARD));
        EXPECT_FALSE(World.Raycast(Center - FORWARD * 10, FORWARD, 8.9f)) << "too short";
        EXPECT_FALSE(World.Raycast(Center - FORWARD * 10, -FORWARD, 20)) << "behind";
        EXPECT_FALSE(World.Raycast(Center - FORWARD * 10 + RIGHT * 2.1f, FORWARD, 20)) << "beside";
        EXPECT_FALSE(World.Raycast(Center + UP * 0.1f, FORWARD, 20)) << "from inside";

        // The sphere's center stops its radius before the surface, at 9 - 0.5, but the point
        // reported is on the surface.
        const auto sphere = World.SphereCast(Center - FORWARD * 10, 0.5f, FORWARD, 20);
        ASSERT_TRUE(sphere);
        EXPECT_NEAR(sphere->Distance, 8.5f, 1e-3f);
        EXPECT_TRUE(AreNear(sphere->Point, Center - FORWARD));
        EXPECT_TRUE(AreNear(sphere->Normal, -FORWARD, 0.01f));

        const Quaternion turned = Quaternion::FromEuler({0, 45, 0});
        // Turned by 45 degrees, the box has an edge in front, √2 from its center. That edge is 0.2
        // high and touches along its length, so the point may be off by 0.1.
        const auto box = World.BoxCast(Center - FORWARD * 10, {1, 0.1f, 1}, FORWARD, turned, 20);
        ASSERT_TRUE(box);
        EXPECT_NEAR(box->Distance, 9 - std::sqrt(2.f), 1e-3f) << "edge first";
        EXPECT_TRUE(AreNear(box->Point, Center - FORWARD, 0.11f));

        EXPECT_TRUE(World.OverlapsBox(Center - FORWARD * 1.9f, {1, 1, 1}, Quaternion::IDENTITY));
        EXPECT_FALSE(World.OverlapsBox(Center - FORWARD * 2.1f, {1, 1, 1}, Quaternion::IDENTITY));
        object.Destroy();
        EXPECT_FALSE(World.Raycast(Center - FORWARD * 10, FORWARD, 20));
    }
}

TEST_F(Queries, HitTheSideAndTheEndsOfACapsule) {
    Place("capsule", {}).Add<CapsuleCollider>(CapsuleColliderSettings{.Radius = 1, .Height = 6});
    struct Case {
        Vector3 Origin, Direction;
        float Distance;
    };
    // The straight part ends at y = ±2, the rounded ends at ±3. At y = -2.6, 0.6 below the lower
    // center, the half width is √(1 - 0.36) = 0.8, so the ray from x = -5 travels 4.2. The last
    // ray aims at the upper center and stops 1 before it.
    for (const Case& c : {Case{{-5, 1.9f, 0}, RIGHT, 4},
                          {{-5, -2.6f, 0}, RIGHT, 4.2f},
                          {{0, 10, 0}, -UP, 7},
                          {{0.6f, -10, 0}, UP, 7.2f},
                          {{-5, 7, 0}, {1, -1, 0}, 5 * std::sqrt(2.f) - 1}}) {
        const auto hit = World.Raycast(c.Origin, c.Direction, 100);
        ASSERT_TRUE(hit);
        EXPECT_NEAR(hit->Distance, c.Distance, 1e-3f);
        EXPECT_NEAR(hit->Normal.Length(), 1, 1e-3f);
    }
    EXPECT_FALSE(World.Raycast({-5, 3.1f, 0}, RIGHT, 100));
    // Height 2.9 is below the top, but 0.9 above the end's center and 0.9 to the side make √1.62 =
    // 1.27, more than the radius.
    EXPECT_FALSE(World.Raycast({-5, 2.9f, 0.9f}, RIGHT, 100)) << "past the rounded end";
}

TEST_F(Queries, HitAMeshFromItsFrontOnly) {
    Object& floor = Place("floor", {100, 5, 0});
    floor.SetLocalScale({10, 1, 10});
    floor.Add<MeshCollider>(MeshColliderSettings{.Mesh = Square()});
    const auto hit = World.Raycast({109, 10, -9}, -UP, 100);
    ASSERT_TRUE(hit);
    EXPECT_NEAR(hit->Distance, 5, 1e-3f);
    EXPECT_TRUE(AreNear(hit->Normal, UP));
    EXPECT_FALSE(World.Raycast({109, 0, -9}, UP, 100));
    EXPECT_FALSE(World.Raycast({111, 10, 0}, -UP, 100));
    const auto box = World.BoxCast({95, 10, 3}, {1, 1, 1}, -UP, Quaternion::IDENTITY, 100);
    ASSERT_TRUE(box);
    EXPECT_NEAR(box->Distance, 4, 1e-3f);
    // The box starts across the floor, as 5.5 - 1 is below 5. Such a hit has distance 0, and its
    // point is the one on the mesh nearest to the box's center.
    const auto overlap = World.BoxCast({95, 5.5f, 3}, {1, 1, 1}, RIGHT, Quaternion::IDENTITY, 100);
    ASSERT_TRUE(overlap);
    EXPECT_EQ(overlap->Distance, 0);
    EXPECT_TRUE(AreNear(overlap->Point, {95, 5, 3}));
    EXPECT_FALSE(World.OverlapsBox({100, 7, 0}, {1, 1, 1}, Quaternion::IDENTITY));

    // A negative scale reverses the order of a triangle's corners, and with it the side they face,
    // unless that is made up for.
    floor.SetLocalScale({-10, 1, 10});
    EXPECT_TRUE(World.Raycast({109, 10, -9}, -UP, 100)) << "a mirrored one keeps its front";
}

TEST_F(Queries, WithoutDirectionOrLengthHitNothing) {
    Box("box", {0, 0, 5});
    // Surrounds the start, so that even an overlap there must not be reported when the cast has no
    // valid direction or length.
    Box("around", {});
    const float nan = std::numeric_limits<float>::quiet_NaN();
    for (const auto& [direction, distance] :
         {std::pair{Vector3(), 10.f}, {FORWARD, 0.f}, {FORWARD, -1.f}, {FORWARD, nan}, {{nan, 0, 0}, 10.f}}) {
        EXPECT_FALSE(World.Raycast({}, direction, distance));
        EXPECT_TRUE(World.BoxCastAll({}, ONE, direction, Quaternion::IDENTITY, distance).empty());
    }
    EXPECT_TRUE(World.Raycast({}, FORWARD, std::numeric_limits<float>::infinity()));
}

// Four things overlap the box at the start. They come first, with distance 0 and in the order they
// were made, each with its point nearest to the box's center; for "around", that is the center
// itself. The front of "next" is at 2.5, which the box reaches after 1.5.
TEST_F(Queries, TellWhatACastOverlapsAtTheStart) {
    Box("away", {0, 0, -1.2f});
    Box("crate", {0.5f, 0, 1.2f}, {4, 1, 1});
    Place("ball", {0, 2, 0}).Add<SphereCollider>(SphereColliderSettings{.Radius = 1.5f});
    Box("around", {}, {9, 9, 9});
    Box("next", {0, 0, 3});
    const auto hits = World.BoxCastAll({}, {1, 1, 1}, FORWARD, Quaternion::IDENTITY, 2);
    ASSERT_EQ(Names(hits), (Texts{"away", "crate", "ball", "around", "next"}));
    const Vector3 points[] = {{0, 0, -0.7f}, {0, 0, 0.7f}, {0, 0.5f, 0}, {}, {0, 0, 2.5f}};
    for (size_t i = 0; i < hits.size(); ++i) EXPECT_NEAR(hits[i].Distance, i < 4 ? 0 : 1.5f, 1e-3f) << i;
    for (size_t i = 0; i < 4; ++i) EXPECT_TRUE(AreNear(hits[i].Point, points[i])) << i;
}

TEST_F(Queries, ReturnTheNearestHundredInOrder) {
    for (int i = 0; i < 150; ++i) {
        // 77 and 150 share no factor, so every place from 0 to 149 comes up once, but out of
        // order. The hits must therefore be sorted by distance and not by age.
        const int place = i * 77 % 150;
        Box(std::to_string(place), {0, 0, 2.f * place + 1});
    }
    Box("twin of 7", {0, 0, 15});
    const auto hits = World.RaycastAll({}, FORWARD, 1000);
    ASSERT_EQ(hits.size(), 100u);
    Texts expected;
    // The twin is as far as 7 but younger, so it follows it. With it, the hundred end at 98.
    for (int i = 0; expected.size() < 100; ++i) {
        expected.push_back(std::to_string(i));
        if (i == 7) expected.push_back("twin of 7");
    }
    EXPECT_EQ(Names(hits), expected);
    EXPECT_EQ(World.OverlapBox({0, 0, 150}, {1, 1, 200}, Quaternion::IDENTITY).size(), 100u);
    EXPECT_EQ(Names(World.OverlapBox({0, 0, 1}, {1, 1, 2}, Quaternion::IDENTITY)), (Texts{"0", "1"}));
    EXPECT_EQ(World.Raycast({}, FORWARD, 1000)->Collider->Owner().Name(), "0");
    EXPECT_TRUE(World.RaycastAll({}, UP, 1000).empty());
}

TEST_F(Queries, LookAtLayersAndTriggersAsAsked) {
    Box("wall", {0, 0, 5}).Owner().SetLayer(31);
    Box("zone", {0, 0, 3}).SetTrigger(true);
    EXPECT_EQ(Names(World.RaycastAll({}, FORWARD, 10)), (Texts{"zone", "wall"}));
    EXPECT_EQ(Names(World.RaycastAll({}, FORWARD, 10, {.Triggers = EQueryTriggers::Ignore})), Texts{"wall"});
    EXPECT_EQ(Names(World.RaycastAll({}, FORWARD, 10, {.Layers = {1}})), Texts{"zone"});
    // INT32_MIN has just bit 31 set, the wall's layer, which is also the sign of the mask.
    EXPECT_EQ(Names(World.RaycastAll({}, FORWARD, 10, {.Layers = {INT32_MIN}})), Texts{"wall"});
    EXPECT_TRUE(World.OverlapBox({0, 0, 3}, ONE, Quaternion::IDENTITY, {.Layers = {2}}).empty());
}

TEST_F(Queries, SeeEveryChangeAtOnce) {
    Object& parent = Place("parent", {});
    BoxCollider& box = Box("box", {0, 0, 5});
    Object& object = box.Owner();
    // Rounded to hundredths, so that the results can be compared exactly; -1 stands for no hit.
    const auto distance = [&] {
        const auto hit = World.Raycast({}, FORWARD, 100);
        return hit ? std::round(hit->Distance * 100) / 100 : -1;
    };
    EXPECT_EQ(distance(), 4.5f);
    object.SetLocalPosition({0, 0, 8});
    EXPECT_EQ(distance(), 7.5f);
    object.SetParent(&parent);
    parent.SetLocalPosition({0, 0, 1});
    EXPECT_EQ(distance(), 8.5f);
    // Reads the position between two moves of the parent. What was worked out here is outdated
    // when the query comes, which has to find 3 + 8 - 0.5 = 10.5.
    object.WorldPosition();
    parent.SetLocalPosition({0, 0, 2});
    parent.SetLocalPosition({0, 0, 3});
    EXPECT_EQ(distance(), 10.5f);
    // The scale also applies to the child's place: 3 + 2 * 8 = 19, less half of the doubled size,
    // is 18. The center set next adds 2 * 1.
    parent.SetLocalScale({2, 2, 2});
    EXPECT_EQ(distance(), 18);
    box.Set({.Center = {0, 0, 1}, .Size = ONE});
    EXPECT_EQ(distance(), 20);
    parent.SetActive(false);
    EXPECT_EQ(distance(), -1);
    parent.SetActive(true);
    EXPECT_EQ(distance(), 20);
    box.SetEnabled(false);
    EXPECT_EQ(distance(), -1);
    box.SetEnabled(true);
    // Kept in a variable, because a routine made from a lambda uses the captures in the lambda
    // object, which has to live as long as the routine runs.
    const auto destroy = [&]() -> Routine {
        parent.Destroy();
        EXPECT_EQ(distance(), -1) << "although its memory stays until the routine has stepped";
        co_return;
    };
    LetRun(destroy());
}

TEST_F(Queries, StayInTheWorldOfTheirScene) {
    Scene& server = Scene::Create("server", Scene::EPhysics::Own);
    Scene& shared = Scene::Create("shared");
    EXPECT_EQ(&shared.Physics(), &World);
    Object& object = Box("box", {0, 0, 5}).Owner();
    EXPECT_TRUE(World.Raycast({}, FORWARD, 100));
    EXPECT_FALSE(server.Physics().Raycast({}, FORWARD, 100));
    object.MoveTo(server);
    EXPECT_FALSE(World.Raycast({}, FORWARD, 100));
    EXPECT_TRUE(server.Physics().Raycast({}, FORWARD, 100));
    // Changes its scene while inactive, and the old world is gone before it wakes; it must then
    // appear in the world of its new scene.
    object.SetActive(false);
    object.MoveTo(shared);
    server.Unload();
    object.SetActive(true);
    EXPECT_TRUE(World.Raycast({}, FORWARD, 100));
    shared.Unload();
    EXPECT_FALSE(World.Raycast({}, FORWARD, 100));
}

TEST_F(Queries, DoNotMeetAMeshThatIsBroken) {
    // One vertex, but indices up to 2. The mesh must be reported in the log and left out, and a
    // collider without any mesh must not be hit either.
    Place("broken", {}).Add<MeshCollider>(MeshColliderSettings{.Mesh = std::make_shared<Mesh>(Mesh{{ONE}, {0, 1, 2}})});
    Place("none", {}).Add<MeshCollider>();
    EXPECT_FALSE(World.Raycast({0, 5, 0}, -UP, 100));
    EXPECT_TRUE(Log.Contains("indices of missing vertices"));
}

}
}
