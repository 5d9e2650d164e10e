/*
 * Lays small roads with LayRoads and checks their nodes, samples, paint and pavings, and at last
 * the entities that the game gets from them. The second argument of LayRoads is the point about
 * which copies are turned by half. With (50, 10), a node (x, z) of the original lands at (100 - x,
 * 20 - z), so the copy of STRAIGHT runs from (100, 20) back to (0, 20).
 */
#include "tools/baking/Roads.h"

#include <gtest/gtest.h>

#include <set>

#include "app/Types.h"
#include "core/assets/ContentError.h"
#include "data/net/Connections.h"
#include "data/realm/GameDesign.h"

namespace Drovix::Roads {
namespace {

const RoadDesign STRAIGHT{.Id = "Main", .Nodes = {{0, 0}, {100, 0}}};

TEST(Roads, ACurveGoesThroughThePointToWhichItWasBent) {
    RoadCurve curve({0, 0, 0}, {10, 0, 0});
    EXPECT_EQ(curve.InterpolateCurve(4).size(), 3u);
    for (const float t : {0.2f, 0.5f, 0.9f}) {
        curve.WorldPointToControlNode({4, 0, 3}, t);
        EXPECT_LT(Distance(curve.GetBezierPoint(t), {4, 0, 3}), 1e-4f) << t;
    }
}

TEST(Roads, ABranchMeetsItsRoadAndACopyIsPaintedAlone) {
    // Samples lie 4 m apart, so those at x = 48, 52 and 56 get the preset, while those at 44 and
    // 60 are 8 m away. The painted stretch cuts the copy into three pavings, of which the first
    // two share their border point.
    const RoadStroke stone{Vector2{52, 20}, {.Range = 10, .RoadPreset = 1}};
    const auto roads = LayRoads({STRAIGHT,
                                 {.Id = "Copy", .MirrorOf = "Main", .Strokes = {stone}},
                                 {.Id = "Branch", .Nodes = {{30, 2}, {40, 17}}, .StartsOn = "Main", .EndsOn = "Copy"}},
                                {50, 10});
    EXPECT_LT(Distance(roads.at("Branch").MeshSamples().front(), {30, 0, 0}), 0.05f);
    EXPECT_LT(Distance(roads.at("Branch").MeshSamples().back(), {40, 0, 20}), 0.05f);
    EXPECT_EQ(std::ranges::count(roads.at("Copy").PaintNodes(), 1, &PaintNode::RoadPreset), 3) << "within 5 m";
    EXPECT_EQ(PavingsOf(roads.at("Main")).size(), 1u);

    const std::vector<Paving> pavings = PavingsOf(roads.at("Copy"));
    ASSERT_EQ(pavings.size(), 3u);
    EXPECT_EQ(pavings[0].Points.back(), pavings[1].Points.front());
    EXPECT_EQ(pavings[2].Points.back(), (Vector2{0, 20}));
}

TEST(Roads, ACopyMayGoAnotherWay) {
    const RoadDesign bent{.Id = "Main", .Nodes = {{0, 0}, {50, 0}, {100, 0}}};
    // Nodes to remove or insert are given where the copy lies, after the turn: the middle node
    // (50, 0) is at (50, 20) there. A place 0.3 m off still finds it.
    const auto roads =
        LayRoads({bent,
                  {.Id = "Detour", .MirrorOf = "Main", .RemoveNodes = {{50.3f, 20}}, .InsertNodes = {{40, 35}}},
                  {.Id = "Short", .MirrorOf = "Main", .RemoveNodes = {{0, 20}}}},
                 {50, 10});
    const SerializableRoad& detour = roads.at("Detour");
    EXPECT_EQ(detour.Curves().size(), 2u);
    EXPECT_TRUE(detour.HasNode({40, 0, 35}));
    EXPECT_FALSE(detour.HasNode({50, 0, 20}));
    EXPECT_EQ(detour.MeshSamples().back(), (Vector3{0, 0, 20}));
    EXPECT_EQ(detour.PaintNodes().size(), detour.MeshSamples().size());
    EXPECT_EQ(roads.at("Short").MeshSamples().back(), (Vector3{50, 0, 20}));
    EXPECT_TRUE(roads.at("Main").HasNode({50, 0, 0}));
}

TEST(Roads, StrokesPaintAPlaceOrTheWholeRoad) {
    using enum PaintMode;
    // Sample i lies 4 * i m along the road, so [10] is at 40 m and [25] is the far end.
    const auto paintsOf = [](std::vector<RoadStroke> p_strokes) {
        RoadDesign road = STRAIGHT;
        road.Strokes = std::move(p_strokes);
        return LayRoads({road}, {}).at("Main").PaintNodes();  // one each 4 m
    };
    const RoadStroke wide{{}, {.Mode = Width, .RoadWidth = 12}};
    const RoadStroke narrow{Vector2{40, 0}, {.Mode = Width, .Strength = 1, .Range = 2, .RoadWidth = 4}};
    EXPECT_EQ(paintsOf({wide})[25].RoadWidth, 12);
    EXPECT_EQ(paintsOf({wide, narrow})[10].RoadWidth, 4);
    const auto smooth = paintsOf({wide, narrow, {Vector2{40, 0}, {.Mode = Smoothing, .Strength = 1, .Range = 16}}});
    EXPECT_EQ(smooth[10].RoadWidth, 4);
    // This sample is 8 m from the stroke, half of its range of 16, so it goes halfway from 12 to
    // 4. Sample 15 is 20 m away and keeps its width.
    EXPECT_FLOAT_EQ(smooth[12].RoadWidth, 8) << "half the range away half as narrow";
    EXPECT_EQ(smooth[15].RoadWidth, 12);
    const auto leafy = paintsOf({{Vector2{0, 0}, {.Mode = Details, .Strength = 1, .Range = 8, .Details = {0, 6}}}});
    EXPECT_EQ(leafy[1].Details, (std::array<float, 4>{0, 3}));
    EXPECT_EQ(paintsOf({{{}, {.RoadPreset = 1}}})[25].RoadPreset, 1);
}

TEST(Roads, BadDesignsAreRefused) {
    for (const RoadDesign& second :
         std::vector<RoadDesign>{STRAIGHT,
                                 {.Id = "Dot", .Nodes = {{0, 0}}},
                                 {.Id = "Bent", .Nodes = STRAIGHT.Nodes, .Bends = STRAIGHT.Nodes},
                                 {.Id = "Lost", .MirrorOf = "Nowhere"},
                                 {.Id = "Gone", .MirrorOf = "Main", .RemoveNodes = STRAIGHT.Nodes},
                                 {.Id = "Off", .MirrorOf = "Main", .RemoveNodes = {{50, 50}}}})
        EXPECT_THROW(LayRoads({STRAIGHT, second}, {}), Assets::ContentError) << second.Id;
}

TEST(Roads, TheGameGetsAThinnedLineInPartsOfOnePreset) {
    using namespace Realms::Roads;
    Realms::Roads::GD::RoadGD kept("Main", LayRoads({STRAIGHT}, {}).at("Main"));
    ASSERT_EQ(kept.MeshSamples.size(), 5u) << "at 0, 28, 56, 84 and 100";
    kept.Presets = {1, 1, 2, 2, 1};
    TypesOfProgram();
    Contexts state(ETarget::Server, nullptr);
    kept.AddDataToContext(state.game);
    std::multiset<std::pair<size_t, long>> parts;
    for (const GameEntity& part : state.game.GetGroup(AllOf<RoadPart>()))
        parts.emplace(part.Get<RoadPart>().Points.size(), std::lround(part.Get<RoadPart>().Extend));
    // Extend is half the length of a part plus 5: 28 / 2 + 5 = 19 for the pairs, and 5 for the
    // single point at 100. That point stays apart from the first pair, though both have preset 1,
    // because preset 2 lies between them.
    EXPECT_EQ(parts, (std::multiset<std::pair<size_t, long>>{{1, 5}, {2, 19}, {2, 19}}));
    EXPECT_EQ(state.game.GetGroup(AllOf<Road>()).size(), 1u);
}

}
}
