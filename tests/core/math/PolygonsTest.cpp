/*
 * Checks the polygon helpers on small shapes with known answers: containment, convex hull,
 * centroid, scaling, the outline and crossing segments. Polygons are plain lists of corners
 * without a repeated first one. Degenerate input, such as an empty list or points on a line, has a
 * defined result that the tests pin down.
 */
#include "core/math/Polygons.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace Drovix::PolygonUtility {
namespace {

using Points = std::vector<Vector2>;

const Points UNIT{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
const Points SQUARE{{0, 0}, {2, 0}, {2, 2}, {0, 2}};

TEST(Polygons, NeighboursShareNoPoint) {
    EXPECT_TRUE(PointInPolygon(UNIT, {0.5f, 0.5f}));
    EXPECT_FALSE(PointInPolygon(UNIT, {1.5f, 0.5f}));
    // The left edge belongs to the square and the right one does not, so a point on the border
    // between two neighbours is found in just one of them.
    EXPECT_TRUE(PointInPolygon(UNIT, {0, 0.5f}));
    EXPECT_FALSE(PointInPolygon(UNIT, {1, 0.5f}));
    EXPECT_FALSE(PointInPolygon({}, {}));
    const Points diamond{{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
    // A ray to the right meets the corner {1, 0}, where two edges join. It must count as one
    // crossing, or the point would seem to be outside.
    EXPECT_TRUE(PointInPolygon(diamond, {-0.5f, 0})) << "the ray runs through a corner";
}

TEST(Polygons, TheHullLeavesOutWhatIsInside) {
    Points points{{0, 0}, {4, 1}, {2, 1}, {3, 4}, {1, 3}};
    EXPECT_EQ(ConvertPolygonToConvex(points), (Points{{0, 0}, {4, 1}, {3, 4}, {1, 3}}));
    // The call also sorts the caller's list, by X and then by Y. Whoever needs the old order has
    // to pass a copy.
    EXPECT_EQ(points, (Points{{0, 0}, {1, 3}, {2, 1}, {3, 4}, {4, 1}}));
    Points line{{0, 0}, {1, 0}, {2, 0}}, point{{1, 2}}, none;
    // Of points on one line only the two ends remain.
    EXPECT_EQ(ConvertPolygonToConvex(line), (Points{{0, 0}, {2, 0}}));
    EXPECT_EQ(ConvertPolygonToConvex(point), point);
    EXPECT_EQ(ConvertPolygonToConvex(none), none);
}

TEST(Polygons, TheHullDoesNotDependOnTheOrderOfItsPoints) {
    // {0, 1} lies on a side of the square and must drop out in all 120 orders.
    Points points{{0, 0}, {0, 1}, {0, 2}, {2, 0}, {2, 2}};
    std::vector<int> order{0, 1, 2, 3, 4};
    do {
        // Built anew for each order, because the hull rearranges the list it is given.
        Points shuffled;
        for (int i : order) shuffled.push_back(points[static_cast<size_t>(i)]);
        EXPECT_EQ(ConvertPolygonToConvex(shuffled), SQUARE);
    } while (std::ranges::next_permutation(order).found);
}

TEST(Polygons, GrowAroundTheirCentroid) {
    EXPECT_EQ(GetCentroid(SQUARE), (Vector2{1, 1}));
    // The same corners the other way round turn the sign of the area, which must not move the
    // centroid.
    EXPECT_EQ(GetCentroid(Points(SQUARE.rbegin(), SQUARE.rend())), (Vector2{1, 1}));
    // Points on a line enclose no area to divide by, and the result is the zero vector.
    EXPECT_EQ(GetCentroid(Points{{0, 0}, {1, 1}, {2, 2}}), Vector2());
    // A factor of 0.5 adds half of the distance from the centroid: the corner {0, 0} is 1 away
    // from {1, 1} on each axis and moves to 1.5 away.
    EXPECT_EQ(GetScaledPolygon(SQUARE, 0.5f), (Points{{-0.5f, -0.5f}, {2.5f, -0.5f}, {2.5f, 2.5f}, {-0.5f, 2.5f}}));
}

TEST(Polygons, TheOutlineIsMetTowardAPosition) {
    // The line from the first point toward the second is followed to the outline, even if the
    // second lies before it, as here, or beyond it, as in the next case.
    EXPECT_EQ(GetClosestPointOnPolygon(SQUARE, {1, 1}, {1.5f, 1}), (Vector2{2, 1}));
    EXPECT_EQ(GetClosestPointOnPolygon(SQUARE, {1, 1}, {1, -7}), (Vector2{1, 0}));
    // Two equal points give no direction, so the zero vector comes back.
    EXPECT_EQ(GetClosestPointOnPolygon(SQUARE, {1, 1}, {1, 1}), Vector2());
}

TEST(Polygons, TouchingSegmentsMeet) {
    EXPECT_EQ(LineSegmentsIntersection2D({0, 0}, {2, 0}, {1, -1}, {1, 1}), (Vector2{1, 0}));
    EXPECT_EQ(LineSegmentsIntersection2D({0, 0}, {1, 0}, {1, 0}, {1, 1}), (Vector2{1, 0}));
    EXPECT_EQ(LineSegmentsIntersection2D({0, 0}, {1, 0}, {0, 1}, {1, 1}), std::nullopt);
    // The second segment crosses the line of the first, but beyond its end.
    EXPECT_EQ(LineSegmentsIntersection2D({0, 0}, {1, 0}, {2, -1}, {2, 1}), std::nullopt);
}

TEST(Polygons, ADentIsNotConvex) {
    EXPECT_TRUE(PolygonIsConvex(SQUARE));
    // The last corner lies below the diagonal from {2, 2} to {0, 0}, which bends the outline
    // inward.
    EXPECT_FALSE(PolygonIsConvex(Points{{0, 0}, {2, 0}, {2, 2}, {1, 0.5f}}));
    EXPECT_FALSE(PolygonIsConvex(Points{{0, 0}, {2, 0}}));
}

}
}
