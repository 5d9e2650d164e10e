#include "tools/baking/Roads.h"

#include <gtest/gtest.h>

#include <set>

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
    const RoadStroke stone{{52, 20}, {.Range = 10, .RoadPreset = 1}};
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

TEST(Roads, BadDesignsAreRefused) {
    for (const RoadDesign& second :
         std::vector<RoadDesign>{STRAIGHT,
                                 {.Id = "Dot", .Nodes = {{0, 0}}},
                                 {.Id = "Bent", .Nodes = STRAIGHT.Nodes, .Bends = STRAIGHT.Nodes},
                                 {.Id = "Lost", .MirrorOf = "Nowhere"}})
        EXPECT_THROW(LayRoads({STRAIGHT, second}, {}), Assets::ContentError) << second.Id;
}

TEST(Roads, TheGameGetsAThinnedLineInPartsOfOnePreset) {
    using namespace Realms::Roads;
    Realms::Roads::GD::RoadGD kept("Main", LayRoads({STRAIGHT}, {}).at("Main"));
    ASSERT_EQ(kept.MeshSamples.size(), 5u) << "at 0, 28, 56, 84 and 100";
    kept.Presets = {1, 1, 2, 2, 1};
    Contexts state(ETarget::Server, nullptr);
    kept.AddDataToContext(state.game);
    std::multiset<std::pair<size_t, long>> parts;
    for (const GameEntity& part : state.game.GetGroup(AllOf<RoadPart>()))
        parts.emplace(part.Get<RoadPart>().Points.size(), std::lround(part.Get<RoadPart>().Extend));
    EXPECT_EQ(parts, (std::multiset<std::pair<size_t, long>>{{1, 5}, {2, 19}, {2, 19}}));
    EXPECT_EQ(state.game.GetGroup(AllOf<Road>()).size(), 1u);
}

}
}
