/*
 * Builds one small landscape in different ways and compares the results with each other, with
 * Ground and with the physics of a scene. SmallLand holds the landscape and its two models, which
 * the tests share and don't change. BuildTerrain turns them into a piece with ground, collision
 * meshes and instances of models, for the whole land or for one tile.
 */
#include "engine/art/Terrain.h"

#include <gtest/gtest.h>

#include "engine/Object.h"
#include "engine/Scene.h"
#include "engine/art/Ground.h"
#include "engine/navigation/Cover.h"
#include "engine/physics/Collider.h"

namespace Drovix::Engine {
namespace {

struct SmallLand : testing::Test {
    const Model Post{.Parts = {{.Shape = EShape::Box, .Solid = ESolid::Obstacle}}};
    // Unlike Post it names no ESolid, so nothing bumps into it.
    const Model Tuft{.Parts = {{.Shape = EShape::Box}}};
    const ArtLibrary Library{
        {{{"grass", "#00ff00"}, {"sand", "#ff0000"}}},
        [this](const std::string& p_key) -> const Model& { return p_key == "Tuft" ? Tuft : Post; }};
    // Two by two tiles of 30 cover the square from 0 to 60. The sand road runs along z = 20 and is
    // 6 wide, thus from z = 17 to 23.
    const Landscape Land{.Areas = {{0, 0, 60, 60}},
                         .Center = {30, 30},
                         .TileSize = 30,
                         .TilesPerSide = 2,
                         .Relief = 6,
                         .DarkGrass = "grass",
                         .Rock = "grass",
                         .Water = "sand",
                         .ShallowWater = "sand",
                         .Surfaces = {{"sand", "sand", "sand", 0, {{{{0, 20}, {60, 20}}, 6}}}},
                         .Props = {{.Model = "Post", .At = {{40, 45}}, .Clear = 8, .Mirror = true}},
                         .Scatter = {{.Models = {"Post"}, .Spacing = 2.5f, .MaxSlope = 90}}};
};

using Corners = std::multiset<std::tuple<float, float, float>>;
// Collects corners regardless of their order but with their number, so a triangle built twice at
// the seam of two tiles shows up. The coordinates are compared exactly, without tolerance.
void AddCorners(Corners& p_corners, const TerrainPiece& p_piece) {
    for (const auto& mesh : {p_piece.Walkable, p_piece.Obstacles})
        for (const Vector3 vertex : mesh->Vertices) p_corners.emplace(vertex.X, vertex.Y, vertex.Z);
}

TEST_F(SmallLand, TheTilesOfAClientAreTogetherExactlyWhatAServerBumpsInto) {
    Corners whole, ofTiles;
    AddCorners(whole, BuildTerrain(Land, Library, ETerrainUse::Solid));
    for (const Vector2Int tile : {Vector2Int{1, 1}, {0, 1}, {1, 0}, {0, 0}})
        AddCorners(ofTiles, BuildTerrain(Land, Library, ETerrainUse::Near, tile));
    // Two empty sets would be equal too, so this makes sure that there is something to compare.
    EXPECT_GT(whole.size(), 5000u);
    EXPECT_TRUE(whole == ofTiles);
}

TEST_F(SmallLand, IsDrawnWhereItIsSolidWithASharpRoadThatNothingGrowsOn) {
    const TerrainPiece piece = BuildTerrain(Land, Library, ETerrainUse::Near);
    Ground ground(Land);
    for (const Vector3 corner : piece.Walkable->Vertices)
        ASSERT_NEAR(ground.At({corner.X, corner.Z}).Position.Y, corner.Y, 0.005f);
    for (const Vertex& vertex : piece.Ground->Vertices) {
        const auto [x, y, z] = vertex.Position;
        ASSERT_NEAR(ground.At({x, z}).Position.Y, y, 0.005f);
        // The road ends at x = 0 and 60, so the strips beside those borders are left out.
        if (x < 1 || x > 59) continue;
        // Below 0 on the road and above 0 beside it: z = 20 gives -3, z = 24 gives 1.
        const float fromRoad = std::abs(z - 20) - 3;
        // Only sand has red in it. Red vertices may lie at most 0.01 outside the road and the
        // others at most 0.01 inside, which leaves no room for a blend of the two.
        ASSERT_LT(vertex.Color.R > 0 ? fromRoad : -fromRoad, 0.01f) << x << ", " << z;
    }
    ASSERT_EQ(piece.Things.size(), 1u);
    size_t inClearings = 0;
    for (const MeshInstance& post : piece.Things[0].Instances) {
        const auto [x, y, z] = post.Pose.Position;
        EXPECT_NEAR(ground.At({x, z}).Position.Y, y, 0.005f);
        // The image of the prop at (40, 45) is turned half around the centre (30, 30), to (20,
        // 15). Clear keeps scattered posts 8 away from both, so these two are the only ones
        // counted; the others must keep 0.9 off the road's edge.
        if (std::min(Distance(Vector2{x, z}, {40, 45}), Distance(Vector2{x, z}, {20, 15})) < 8)
            ++inClearings;
        else
            EXPECT_GT(std::abs(z - 20), 3.9f);
    }
    EXPECT_EQ(inClearings, 2u) << "the prop and its mirror image";
}

TEST_F(SmallLand, HasNoGapThatIsALittleTooNarrowForAPlayer) {
    const TerrainPiece piece = BuildTerrain(Land, Library, ETerrainUse::Near);
    const std::vector<MeshInstance>& posts = piece.Things[0].Instances;
    ASSERT_GT(posts.size(), 50u);
    // At such a distance, the gap between two posts is too narrow, however they are turned.
    for (const MeshInstance& one : posts)
        for (const MeshInstance& other : posts) {
            const Vector3 way = other.Pose.Position - one.Pose.Position;
            const float distance = Vector2{way.X, way.Z}.Length();
            EXPECT_FALSE(distance > 1.65f && distance < 2.1f) << one.Pose.Position.X << ", " << one.Pose.Position.Z;
        }
}

TEST_F(SmallLand, ASlowMachineLeavesOutNothingThatOneBumpsInto) {
    Landscape land = Land;
    land.Props.clear();
    // Both models come from one scatter entry, yet they must part: the solid one into Things, the
    // other into Eyecandy.
    land.Scatter = {{.Models = {"Post", "Tuft"}, .Range = 20}};
    const TerrainPiece piece = BuildTerrain(land, Library, ETerrainUse::Near);
    ASSERT_EQ(piece.Things.size(), 1u);
    EXPECT_EQ(piece.Things[0].Look.Model.Guid, "Post");
    ASSERT_EQ(piece.Eyecandy.size(), 1u);
    EXPECT_EQ(piece.Eyecandy[0].Look.Model.Guid, "Tuft");
}

TEST_F(SmallLand, GivesCoverBehindItsOwnThingsAndBehindThoseThatStandOnIt) {
    Object& land = Object::Create("Land");
    auto piece = std::make_shared<const TerrainPiece>(BuildTerrain(Land, Library, ETerrainUse::Solid));
    land.Add<Terrain>(TerrainSettings{std::move(piece)});
    Object& crate = Object::Create("Crate");
    crate.SetParent(&land);
    // Far outside the 60 by 60 land, so no post of the terrain can be found in its place.
    crate.SetWorldPosition({200, 0, 200});
    crate.Add<BoxCollider>();
    for (const Vector3 place : {Vector3{40, 0, 45}, crate.WorldPosition()})
        EXPECT_EQ(ObstaclesIn(Scene::Default().Physics(), {place, {1, 20, 1}}, {-1}).size(), 1u) << place.X;
    land.Destroy();
}

}
}
