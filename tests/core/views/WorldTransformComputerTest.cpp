/*
 * Checks how world positions and rotations come out of a chain of Parent components. Entities in a
 * server match are linked by id, and results worked out by hand are compared with the computed
 * ones. Broken chains follow: an id that nobody has, a null entity and an entity that is its own
 * parent.
 */
#include "core/views/WorldTransformComputer.h"

#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "tests/TestMatch.h"
#include "tests/engine/physics/TestPhysics.h"

namespace Drovix::WorldTransformComputer {
namespace {

using Engine::AreNear;
using Transforms::Position;
using Transforms::Rotation;

TEST(WorldTransformComputer, GoesThroughAllParents) {
    TestMatch match({ETarget::Server}, {});
    GameContext& game = match.Server().game;
    const Quaternion quarter = Quaternion::FromEuler({0, 90, 0});
    GameEntity& ship = game.CreateEntity();
    ship.Add<Position>({{10, 0, 0}});
    ship.Add<Rotation>({quarter});
    GameEntity& mast = game.CreateEntity();
    mast.Add<Parent>({ship.Get<Id>().Value});
    // Without a Position of its own the mast gets the zero vector here, while its whole transform
    // still follows the ship.
    EXPECT_EQ(GetWorldPosition(&mast), Vector3());
    EXPECT_TRUE(AreNear(GetWorldTransform(&mast).Position, {10, 0, 0}));
    mast.Add<Position>({{1, 0, 0}});
    mast.Add<Rotation>({quarter});
    GameEntity& flag = game.CreateEntity();
    flag.Add<Parent>({mast.Get<Id>().Value});
    flag.Add<Position>({{0, 1, 2}});

    EXPECT_TRUE(AreNear(GetWorldPosition(&mast), {10, 0, -1}));
    // Ship and mast turn the flag by 180 degrees together, so (0, 1, 2) becomes (0, 1, -2); added
    // to the mast's (10, 0, -1) that is (10, 1, -3).
    EXPECT_TRUE(AreNear(GetWorldPosition(&flag), {10, 1, -3}));
    EXPECT_NEAR(Angle(GetWorldRotation(&mast), Quaternion::FromEuler({0, 180, 0})), 0, 0.1f);
    EXPECT_TRUE(AreNear(ParentWorldToLocal(&flag).Point({10, 1, -3}), {0, 1, 2}));
    EXPECT_TRUE(AreNear(WorldToLocal(&flag).Point(LocalToWorld(&flag).Point({1, 2, 3})), {1, 2, 3}));

    flag.Replace<Parent>({99});
    EXPECT_EQ(GetWorldPosition(&flag), (Vector3{0, 1, 2})) << "nobody has that id";
    EXPECT_EQ(GetWorldPosition(nullptr), Vector3());
    EXPECT_EQ(LocalToWorld(nullptr), Matrix());
}

TEST(WorldTransformComputer, EndsInACircleOfParents) {
    TestMatch match({ETarget::Server}, {});
    GameEntity& snake = match.Server().game.CreateEntity();
    snake.Add<Position>({{1, 0, 0}});
    snake.Add<Parent>({snake.Get<Id>().Value});
    // The snake's own 1 plus 64 steps to its parent make 65, where the walk is cut off. The second
    // call must not log the error again.
    EXPECT_EQ(GetWorldPosition(&snake), (Vector3{65, 0, 0}));
    GetWorldPosition(&snake);
    EXPECT_EQ(std::ranges::count(match.Log.Lines(), Engine::ELogLevel::Error, &Engine::LogLine::Level), 1);
}

}
}
