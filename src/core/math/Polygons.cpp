/*
 * Answers questions about point lists in the plane: containment, hull, centroid, scaling and
 * crossings. Nothing is kept between calls, and only the hull reorders its input. Loops over edges
 * reach the closing one by wrapping the index in Next, so the first point needs no repeat at the
 * end. Scaling builds on the centroid, and the outline search on the segment intersection.
 */
#include "core/math/Polygons.h"

#include <algorithm>
#include <tuple>

#include "core/math/Vectors.h"

namespace Drovix::PolygonUtility {

// Wraps past the last point, so size - 1 steps lead to the previous one. The list must not be
// empty, as the remainder divides by its size.
static Vector2 Next(Polygon p_points, size_t p_index, size_t p_steps = 1) {
    return p_points[(p_index + p_steps) % p_points.size()];
}

bool PointInPolygon(Polygon p_polyPoints, Vector2 p_point) {
    bool isInside = false;
    for (size_t i = 0; i < p_polyPoints.size(); ++i) {
        const Vector2 to = p_polyPoints[i], from = Next(p_polyPoints, i, p_polyPoints.size() - 1);
        // An edge includes the height of its lower end, but not of its upper end, so that a corner counts once.
        const bool isBeside = (to.Y <= p_point.Y && p_point.Y < from.Y) || (from.Y <= p_point.Y && p_point.Y < to.Y);
        // Counts the edges to the right of the point: an odd number means inside. A horizontal
        // edge is never beside the point, so the height in the division isn't zero.
        if (isBeside && p_point.X < to.X + (p_point.Y - to.Y) * (from.X - to.X) / (from.Y - to.Y)) isInside = !isInside;
    }
    return isInside;
}

std::vector<Vector2> ConvertPolygonToConvex(std::vector<Vector2>& p_polyPoints) {
    if (p_polyPoints.empty()) return {};
    std::ranges::sort(p_polyPoints, {}, [](Vector2 p_point) { return std::tuple(p_point.X, p_point.Y); });

    std::vector<Vector2> hull;
    size_t finished = 0;  // points of the lower side that the upper side leaves alone
    // Drops the last point while it makes no left turn, which also removes points along a straight
    // side: after (0, 0) and (1, 0), adding (2, 0) removes (1, 0).
    const auto add = [&](Vector2 p_point) {
        while (hull.size() >= finished + 2 && !Ccw(hull[hull.size() - 2], hull.back(), p_point)) hull.pop_back();
        hull.push_back(p_point);
    };
    std::for_each(p_polyPoints.begin(), p_polyPoints.end(), add);
    finished = hull.size() - 1;
    std::for_each(p_polyPoints.rbegin(), p_polyPoints.rend(), add);
    // The way back ends on the leftmost point, which already opens the hull.
    hull.pop_back();
    return hull;
}

Vector2 GetCentroid(Polygon p_poly) {
    float area = 0;  // twice
    Vector2 sum;
    for (size_t i = 0; i < p_poly.size(); ++i) {
        const Vector2 point = p_poly[i], previous = Next(p_poly, i, p_poly.size() - 1);
        const float cross = Vector2Util::Cross(point, previous);
        area += cross;
        sum += (point + previous) * cross;
    }
    // The formula divides by six times the area, and area holds twice of it. Both parts flip their
    // sign with the direction, so it cancels: (0, 0), (3, 0), (0, 3) gives -27 / -27 = 1 on each
    // axis.
    return area == 0 ? Vector2() : sum / (3 * area);
}

std::vector<Vector2> GetScaledPolygon(Polygon p_oldPoints, float p_factor) {
    const Vector2 centroid = GetCentroid(p_oldPoints);
    std::vector<Vector2> result;
    for (Vector2 point : p_oldPoints) result.push_back(point + (point - centroid) * p_factor);
    return result;
}

Vector2 GetClosestPointOnPolygon(Polygon p_points, Vector2 p_centroid, Vector2 p_position) {
    const Vector2 end = p_centroid + (p_position - p_centroid).Normalized() * 2000;
    // The first edge in list order wins, even if the ray meets another one sooner.
    for (size_t i = 0; i < p_points.size(); ++i)
        if (const auto met = LineSegmentsIntersection2D(p_centroid, end, p_points[i], Next(p_points, i))) return *met;
    return {};
}

std::optional<Vector2> LineSegmentsIntersection2D(Vector2 p_p1, Vector2 p_p2, Vector2 p_p3, Vector2 p_p4) {
    const Vector2 first = p_p2 - p_p1, second = p_p4 - p_p3, between = p_p3 - p_p1;
    const float denominator = Vector2Util::Cross(first, second);
    if (denominator == 0) return std::nullopt;
    // Both fractions run from 0 to 1 along their segment. For (0, 0) to (4, 0) and (1, -1) to (1,
    // 3), both are 4 / 16 = 0.25, and the result is (1, 0).
    const float alongSecond = (first.Y * between.X - first.X * between.Y) / denominator;
    if (alongSecond > 1 || alongSecond < 0) return std::nullopt;
    const float alongFirst = (between.X * second.Y - between.Y * second.X) / denominator;
    if (alongFirst < 0 || alongFirst > 1) return std::nullopt;
    return p_p1 + first * alongFirst;
}

bool PolygonIsConvex(Polygon p_polyPoints) {
    if (p_polyPoints.size() < 3) return false;
    // The sign tells which way the outline bends at the point after p_index; a straight corner
    // gives 0 and fits either direction.
    const auto turn = [&](size_t p_index) {
        const Vector2 start = p_polyPoints[p_index];
        return Vector2Util::Cross(Next(p_polyPoints, p_index) - start, Next(p_polyPoints, p_index, 2) - start);
    };
    const float reference = turn(0);
    for (size_t i = 1; i < p_polyPoints.size(); ++i)
        if ((reference < 0 && turn(i) > 0) || (reference > 0 && turn(i) < 0)) return false;
    return true;
}

}
