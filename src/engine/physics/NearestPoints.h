// Where simple shapes come nearest to each other. For the sources of engine/physics/.
#pragma once
#include <LinearMath/btVector3.h>

#include <optional>

namespace Drovix::Engine {

/// A point when both ends are the same.
struct Segment {
    btVector3 From, To;
};

struct Triangle {
    btVector3 Corners[3];
};

struct PointPair {
    btVector3 First, Second;
};

/// Of the two segments. Of parallel ones, any of the nearest pairs.
PointPair NearestPoints(const Segment& p_first, const Segment& p_second);

/// None when the segment passes through the triangle.
std::optional<PointPair> NearestPoints(const Segment& p_segment, const Triangle& p_triangle);

}
