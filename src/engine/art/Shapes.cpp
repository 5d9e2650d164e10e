/*
 * Builds the points, normals and triangles of a model part. ShapeOf checks the ranges, lowers the
 * counts for Far and picks a builder. Cones, spheres, capsules and tori are just profiles, which
 * Lathe turns around the Y axis. Lathe and Box lay their points in rows and leave the facets to
 * AddGrid, while Blob and Extrude write their own indices. Where an edge must look sharp, its
 * points are stored again with another normal.
 */
#include "engine/art/Shapes.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "engine/art/ArtError.h"
#include "engine/art/Noise.h"

namespace Drovix::Engine {
namespace {

using Line = std::vector<Vector2>;

/// Joins the points from p_first on to facets. They lie in rows of p_columns points.
void AddGrid(Shape& p_shape, size_t p_first, size_t p_columns) {
    const auto add = [&](size_t p_a, size_t p_b, size_t p_c) {
        const Vector3* points = p_shape.Points.data();
        // Drops facets without area, which appear where a ring shrinks to a point on the axis or
        // two rings share a place.
        if (Cross(points[p_b] - points[p_a], points[p_c] - points[p_a]).SqrLength() < 1e-16f) return;
        for (const size_t corner : {p_a, p_b, p_c}) p_shape.Indices.push_back(static_cast<uint32_t>(corner));
    };
    // The rows run to the end of Points, so a grid must be joined before other points follow.
    for (size_t at = p_first; at + p_columns + 1 < p_shape.Points.size(); ++at) {
        if ((at - p_first + 1) % p_columns == 0) continue;
        add(at, at + 1, at + p_columns + 1);
        add(at, at + p_columns + 1, at + p_columns);
    }
}

// X of the profile is the distance from the Y axis, Y the height. The outer side must run upwards:
// the direction (0, 1) gives the normal (1, 0), which points outwards.
Shape Lathe(Line p_profile, int32_t p_sides) {
    // Two equal neighbours would have no direction and so no normal. A cone with TopRadius 0
    // brings such a pair.
    p_profile.erase(std::unique(p_profile.begin(), p_profile.end()), p_profile.end());
    Demand(p_profile.size() >= 2, "Profile: needs two points or more");
    Shape shape;
    const auto normalAfter = [&](size_t p_point) {
        const Vector2 along = (p_profile[p_point + 1] - p_profile[p_point]).Normalized();
        return Vector2{along.Y, -along.X};
    };
    const auto addRing = [&](Vector2 p_point, Vector2 p_normal) {
        // One point more than there are sides: the last repeats the first and closes the ring. The
        // half step turns flat sides to the axes: 4 sides have their corners at 45, 135, 225 and
        // 315 degrees.
        for (int32_t side = 0; side <= p_sides; ++side) {
            const float angle = 2 * PI * (side % p_sides + 0.5f) / p_sides, x = std::sin(angle), z = std::cos(angle);
            shape.Points.push_back({p_point.X * x, p_point.Y, p_point.X * z});
            shape.Normals.push_back({p_normal.X * x, p_normal.Y, p_normal.X * z});
        }
    };
    for (size_t i = 0; i < p_profile.size(); ++i) {
        const Vector2 before = normalAfter(i ? i - 1 : 0), after = normalAfter(std::min(i, p_profile.size() - 2));
        // At a bend of more than about 53 degrees, the point gets two rings, one with each normal.
        // At the ends both normals are the same, so an end is never split.
        const bool isEdge = Dot(before, after) < 0.6f;
        addRing(p_profile[i], isEdge ? before : (before + after).Normalized());
        if (isEdge) addRing(p_profile[i], after);
    }
    AddGrid(shape, 0, p_sides + 1);
    return shape;
}

// Goes from the lower pole to the equator, then back through the same points with Y turned round.
// p_height is the distance between the two equators. When it is 0 they coincide, Lathe drops one,
// and a sphere is left. With 12 sides, a quarter has 3 steps of 30 degrees.
Line CapsuleProfile(float p_radius, float p_height, int32_t p_sides) {
    const int32_t steps = std::max(2, p_sides / 4);
    Line profile;
    for (int32_t step = 0; step <= steps; ++step) {
        const float angle = PI / 2 * step / steps;
        profile.push_back(
            {p_radius * std::sin(angle), (step < steps ? -p_radius * std::cos(angle) : 0) - p_height / 2});
    }
    for (int32_t step = steps; step >= 0; --step) profile.push_back({profile[step].X, -profile[step].Y});
    return profile;
}

// Starts at the inner side and goes down first, so that the outer side runs upwards, as Lathe
// needs.
Line TorusProfile(float p_radius, float p_tube, int32_t p_steps) {
    Line profile;
    for (int32_t step = 0; step <= p_steps; ++step) {
        const float angle = PI + 2 * PI * step / p_steps;
        profile.push_back({p_radius + p_tube * std::cos(angle), p_tube * std::sin(angle)});
    }
    return profile;
}

/// The places of the points on a side of a box. Large boxes get more points, which can store the occlusion.
std::vector<float> BoxStops(float p_half, float p_round, EShapeUse p_use) {
    constexpr float LONGEST = 1.8f, MOST = 12;
    // With a half of 3 and a round of 0.1, the inner 5.8 m are cut into 4 steps. The stops are
    // then -3, -2.941, -2.9, -1.45, 0 and the same mirrored.
    const float inner = p_half - p_round;
    const float steps = p_use == EShapeUse::Near ? Clamp(std::ceil(2 * inner / LONGEST), 1, MOST) : 1;
    std::vector<float> stops;
    if (p_round > 0) stops.push_back(-p_half);
    // Box pushes this point out at about 22 degrees, midway between the flat face and the 45
    // degrees where the next face takes over.
    if (p_round > 0.07f) stops.push_back(-inner - p_round * 0.41f);
    const std::vector<float> edge = stops;
    for (float step = 0; step <= steps; ++step) stops.push_back(Lerp(-inner, inner, step / steps));
    for (size_t i = edge.size(); i-- > 0;) stops.push_back(-edge[i]);
    return stops;
}

Shape Box(Vector3 p_size, float p_round, EShapeUse p_use) {
    Demand(p_size.X > 0 && p_size.Y > 0 && p_size.Z > 0, "Size: must be above 0");
    const Vector3 half = p_size / 2;
    const float round = p_use == EShapeUse::Near ? Clamp(p_round, 0, 0.98f * std::min({half.X, half.Y, half.Z})) : 0;
    const Vector3 inner = half - ONE * round;
    // The cross product of a pair points out of the face, so swapping a pair gives the opposite
    // face.
    constexpr std::pair<Vector3, Vector3> FACES[] = {{UP, FORWARD},    {FORWARD, UP}, {FORWARD, RIGHT},
                                                     {RIGHT, FORWARD}, {RIGHT, UP},   {UP, RIGHT}};
    Shape shape;
    for (const auto& [across, along] : FACES) {
        const Vector3 outward = Cross(across, along);
        const std::vector<float> columns = BoxStops(Dot(half, across), round, p_use);
        const size_t first = shape.Points.size();
        for (const float row : BoxStops(Dot(half, along), round, p_use)) {
            for (const float column : columns) {
                const Vector3 point = Scale(outward, half) + across * column + along * row;
                // The nearest point of the inner box. Going from there towards the sharp box's
                // point by the radius rounds edges and corners. Without rounding both are the same
                // point and give no direction, so the face's own is used.
                const Vector3 core{Clamp(point.X, -inner.X, inner.X), Clamp(point.Y, -inner.Y, inner.Y),
                                   Clamp(point.Z, -inner.Z, inner.Z)};
                const Vector3 normal = round > 0 ? (point - core).Normalized() : outward;
                shape.Points.push_back(core + normal * round);
                shape.Normals.push_back(normal);
            }
        }
        AddGrid(shape, first, columns.size());
    }
    return shape;
}

// Starts from the 20 triangles of an icosahedron. Each step cuts a triangle into 4, so a detail of
// 2 gives 320.
Shape Blob(const ModelPart& p_part, int32_t p_detail) {
    constexpr float G = 1.618f;
    Shape shape;
    shape.Normals = {{-1, G, 0},  {1, G, 0},  {-1, -G, 0}, {1, -G, 0}, {0, -1, G},  {0, 1, G},
                     {0, -1, -G}, {0, 1, -G}, {G, 0, -1},  {G, 0, 1},  {-G, 0, -1}, {-G, 0, 1}};
    for (Vector3& normal : shape.Normals) normal = normal.Normalized();
    shape.Indices = {0, 11, 5,  0, 5,  1, 0, 1, 7, 0, 7,  10, 0, 10, 11, 1, 5, 9, 5, 11,
                     4, 11, 10, 2, 10, 7, 6, 7, 1, 8, 3,  9,  4, 3,  4,  2, 3, 2, 6, 3,
                     6, 8,  3,  8, 9,  4, 9, 5, 2, 4, 11, 6,  2, 10, 8,  6, 7, 9, 8, 1};
    for (int32_t step = 0; step < p_detail; ++step) {
        const std::vector<uint32_t> coarse = std::exchange(shape.Indices, {});
        for (size_t i = 0; i < coarse.size(); i += 3) {
            const uint32_t a = coarse[i], b = coarse[i + 1], c = coarse[i + 2], m = shape.Normals.size();
            for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}})
                shape.Normals.push_back((shape.Normals[from] + shape.Normals[to]).Normalized());
            shape.Indices.insert(shape.Indices.end(), {a, m, m + 2, b, m + 1, m, c, m + 2, m + 1, m, m + 1, m + 2});
        }
    }
    // With fewer facets, more of the sphere is cut off, so a coarse one is made larger.
    const float radius = p_part.Radius * (p_detail == 0 && p_part.Detail > 0 ? 1.1f : 1);
    // Neighbouring triangles each added their own middle of a shared edge. The radius depends only
    // on normal and seed, so such twins move alike and no crack opens. A Rough of 0.2 gives 0.8 to
    // 1.2 times the radius.
    for (const Vector3 normal : shape.Normals)
        shape.Points.push_back(normal * (radius * (1 + p_part.Rough * (2 * Hash(normal + ONE * p_part.Seed) - 1))));
    return shape;
}

// Twice the area of the triangle, above 0 when it is anticlockwise: (0, 0), (1, 0), (0, 1) gives
// 1.
float Turning(Vector2 p_a, Vector2 p_b, Vector2 p_c) {
    return (p_b.X - p_a.X) * (p_c.Y - p_a.Y) - (p_b.Y - p_a.Y) * (p_c.X - p_a.X);
}

/// Cuts corner after corner off an anticlockwise outline.
std::vector<std::array<Vector2, 3>> Triangulate(Line p_outline) {
    std::vector<std::array<Vector2, 3>> triangles;
    // The position goes on after a cut too, so the cuts move round the outline. An outline of 6
    // points gives 4 triangles.
    for (size_t at = 0, misses = 0; p_outline.size() >= 3; ++at) {
        const size_t count = p_outline.size();
        const Vector2 a = p_outline[at % count], b = p_outline[(at + 1) % count], c = p_outline[(at + 2) % count];
        const auto isInside = [&](Vector2 p_point) {
            return p_point != a && p_point != b && p_point != c && Turning(a, b, p_point) >= 0 &&
                   Turning(b, c, p_point) >= 0 && Turning(c, a, p_point) >= 0;
        };
        // The small tolerance lets straight corners be cut too. A point with the same place as a
        // corner doesn't count as inside.
        if (Turning(a, b, c) < -1e-9f || std::ranges::any_of(p_outline, isInside)) {
            Demand(++misses <= count, "Outline: crosses itself");
            continue;
        }
        triangles.push_back({a, b, c});
        p_outline.erase(p_outline.begin() + (at + 1) % count);
        misses = 0;
    }
    return triangles;
}

Shape Extrude(Line p_outline, float p_depth) {
    Demand(p_outline.size() >= 3, "Outline: needs three points or more");
    float area = 0;
    // Parts outside a hollow outline count with the opposite sign, so the sum still tells which
    // way the outline runs.
    for (size_t i = 2; i < p_outline.size(); ++i) area += Turning(p_outline[0], p_outline[i - 1], p_outline[i]);
    if (area < 0) std::ranges::reverse(p_outline);
    Shape shape;
    // Facets share no points, so each keeps its flat normal, and the indices at the end just count
    // up.
    const auto add = [&](Vector3 p_a, Vector3 p_b, Vector3 p_c) {
        shape.Points.insert(shape.Points.end(), {p_a, p_b, p_c});
        shape.Normals.insert(shape.Normals.end(), 3, Cross(p_b - p_a, p_c - p_a).Normalized());
    };
    const auto front = [&](Vector2 p_point) { return Vector3{p_point.X, p_point.Y, p_depth / 2}; };
    const auto back = [&](Vector2 p_point) { return Vector3{p_point.X, p_point.Y, -p_depth / 2}; };
    for (const auto& [a, b, c] : Triangulate(p_outline)) {
        add(front(a), front(b), front(c));
        add(back(a), back(c), back(b));
    }
    for (size_t i = 0; i < p_outline.size(); ++i) {
        const Vector2 a = p_outline[i], b = p_outline[(i + 1) % p_outline.size()];
        add(front(a), back(a), back(b));
        add(front(a), back(b), front(b));
    }
    shape.Indices.resize(shape.Points.size());
    std::iota(shape.Indices.begin(), shape.Indices.end(), 0);
    return shape;
}

}

Shape ShapeOf(const ModelPart& p_part, EShapeUse p_use) {
    Demand(p_part.Sides >= 3 && p_part.Sides <= 64, "Sides: must be from 3 to 64");
    Demand(p_part.Detail >= 0 && p_part.Detail <= 4, "Detail: must be from 0 to 4");
    const bool isFar = p_use == EShapeUse::Far;
    // Solid keeps the full count of sides. The only shape it simplifies is Box.
    const int32_t sides = isFar ? std::min(p_part.Sides, 8) : p_part.Sides;
    const float radius = p_part.Radius, half = p_part.Height / 2;
    switch (p_part.Shape) {
        case EShape::None:
            return {};
        case EShape::Box:
            return Box(p_part.Size, p_part.Round, p_use);
        case EShape::Lathe:
            return Lathe(p_part.Profile, sides);
        case EShape::Cone:
            // The profile begins and ends on the axis, which closes the bottom and the top.
            return Lathe({{0, -half}, {radius, -half}, {p_part.TopRadius, half}, {0, half}}, sides);
        case EShape::Sphere:
        case EShape::Capsule:
            return Lathe(CapsuleProfile(radius, p_part.Height, sides), sides);
        case EShape::Torus:
            return Lathe(TorusProfile(radius, p_part.Tube, isFar ? 4 : 7), sides);
        // Players recognise large blobs from afar by their outline.
        case EShape::Blob:
            return Blob(p_part, isFar && p_part.Detail == 1 ? 0 : p_part.Detail);
        case EShape::Extrude:
            return Extrude(p_part.Outline, p_part.Depth);
    }
    throw ArtError("Shape: there is no such shape");
}

}
