#include "engine/physics/NearestPoints.h"

#include <algorithm>

namespace Drovix::Engine {

static constexpr float SHORTEST = 1e-12f;  // square of a length: a shorter segment is a point

/// The share of the segment that leads to its nearest place to the point.
static float ShareTowards(const Segment& p_segment, const btVector3& p_way, const btVector3& p_point) {
    const float length = p_way.length2();
    return length < SHORTEST ? 0 : std::clamp((p_point - p_segment.From).dot(p_way) / length, 0.f, 1.f);
}

PointPair NearestPoints(const Segment& p_first, const Segment& p_second) {
    const btVector3 first = p_first.To - p_first.From, second = p_second.To - p_second.From;
    const float along = first.dot(second);
    const float firstLength = first.length2(), secondLength = second.length2();
    const float notParallel = firstLength * secondLength - along * along;
    float share = 0;
    if (notParallel > 1e-6f * firstLength * secondLength) {
        const btVector3 between = p_first.From - p_second.From;
        share = (along * second.dot(between) - first.dot(between) * secondLength) / notParallel;
        share = std::clamp(share, 0.f, 1.f);
    }
    // The share may have been cut off at an end: so each of the two points is now found from the other one.
    const btVector3 onSecond = p_second.From + second * ShareTowards(p_second, second, p_first.From + first * share);
    const btVector3 onFirst = p_first.From + first * ShareTowards(p_first, first, onSecond);
    return {onFirst, onSecond};
}

/// True when the point, which is in the plane of the triangle, lies inside of it.
static bool Contains(const Triangle& p_triangle, const btVector3& p_normal, const btVector3& p_point) {
    for (int i = 0; i < 3; ++i) {
        const btVector3& corner = p_triangle.Corners[i];
        const btVector3 edge = p_triangle.Corners[(i + 1) % 3] - corner;
        if (edge.cross(p_point - corner).dot(p_normal) < 0) return false;
    }
    return true;
}

std::optional<PointPair> NearestPoints(const Segment& p_segment, const Triangle& p_triangle) {
    const auto& [a, b, c] = p_triangle.Corners;
    const btVector3 normal = (b - a).cross(c - a);
    const float size = normal.length2();
    const bool hasFace = size >= SHORTEST * SHORTEST;
    const float from = normal.dot(p_segment.From - a), to = normal.dot(p_segment.To - a);
    const auto below = [&](const btVector3& p_end, float p_height) { return p_end - normal * (p_height / size); };
    const bool isFromNearer = std::abs(from) <= std::abs(to);
    if (hasFace && (from < 0) != (to < 0)) {
        const btVector3 crossing = p_segment.From + (p_segment.To - p_segment.From) * (from / (from - to));
        if (Contains(p_triangle, normal, crossing)) return std::nullopt;
    } else if (hasFace) {
        // When an end of the segment is straight above the face, as with a foot on the ground, nothing else is nearer.
        const btVector3& end = isFromNearer ? p_segment.From : p_segment.To;
        const btVector3 foot = below(end, isFromNearer ? from : to);
        if (Contains(p_triangle, normal, foot)) return PointPair{end, foot};
    }

    PointPair nearest = NearestPoints(p_segment, Segment{a, b});
    float distance = (nearest.First - nearest.Second).length2();
    const auto consider = [&](const PointPair& p_pair) {
        const float other = (p_pair.First - p_pair.Second).length2();
        if (other >= distance) return;
        distance = other;
        nearest = p_pair;
    };
    consider(NearestPoints(p_segment, Segment{b, c}));
    consider(NearestPoints(p_segment, Segment{c, a}));
    if (!hasFace) return nearest;
    for (const auto& [end, height] : {std::pair(p_segment.From, from), {p_segment.To, to}})
        if (const btVector3 point = below(end, height); Contains(p_triangle, normal, point)) consider({end, point});
    return nearest;
}

}
