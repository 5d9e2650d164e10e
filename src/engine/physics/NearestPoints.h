// Finds where simple shapes are nearest to each other. For the sources of engine/physics/.
#pragma once
#include <LinearMath/btVector3.h>

#include <optional>

namespace Drovix::Engine {

/// A line between two places, or a point when both are the same.
struct Segment {
    btVector3 From, To;
};

struct Triangle {
    btVector3 Corners[3];
};

struct PointPair {
    btVector3 First, Second;
};

/// The nearest points of two segments. Parallel segments have many such pairs: this is any one of them.
PointPair NearestPoints(const Segment& p_first, const Segment& p_second);

/// The nearest points of a segment and a triangle. None when the segment passes through the triangle.
std::optional<PointPair> NearestPoints(const Segment& p_segment, const Triangle& p_triangle);

}
