// Polygons in the plane: lists of points, closed from the last one back to the first.
#pragma once
#include <optional>
#include <span>
#include <vector>

#include "engine/Math.h"

namespace Drovix::PolygonUtility {

using Polygon = std::span<const Vector2>;

/// If two polygons share an edge, a point on it belongs to only one of them.
bool PointInPolygon(Polygon p_polyPoints, Vector2 p_point);

/// The convex hull, counter-clockwise from its leftmost point. Sorts the given points from left to right.
std::vector<Vector2> ConvertPolygonToConvex(std::vector<Vector2>& p_polyPoints);

/// The centroid of the area, whether the points run clockwise or not; zero without an area.
Vector2 GetCentroid(Polygon p_poly);

/// Each point moves away from the centroid by p_factor times its distance.
std::vector<Vector2> GetScaledPolygon(Polygon p_oldPoints, float p_factor);

/// The point where a ray from the centroid toward the position meets the outline, which isn't always the nearest point.
/// Zero when the ray doesn't meet it within 2000 metres.
Vector2 GetClosestPointOnPolygon(Polygon p_points, Vector2 p_centroid, Vector2 p_position);

/// The point at which the first segment (p_p1, p_p2) meets the second. Touching ends meet; parallel segments never do.
std::optional<Vector2> LineSegmentsIntersection2D(Vector2 p_p1, Vector2 p_p2, Vector2 p_p3, Vector2 p_p4);

/// True when the way from a over b to c turns to the left.
constexpr bool Ccw(Vector2 p_a, Vector2 p_b, Vector2 p_c) {
    return (p_b.X - p_a.X) * (p_c.Y - p_a.Y) > (p_b.Y - p_a.Y) * (p_c.X - p_a.X);
}

/// The first three points give the direction: if they lie on one line, every polygon passes.
bool PolygonIsConvex(Polygon p_polyPoints);

}
