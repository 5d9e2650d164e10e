// Small helpers over the engine's vectors. The ground is the plane of x and z; as a point of the plane, y is z.
#pragma once
#include <cmath>
#include <vector>

#include "engine/Math.h"

namespace Drovix::VectorExtension {

constexpr Vector2 SetX(Vector2 p_vector, float p_x) { return {p_x, p_vector.Y}; }
constexpr Vector2 SetY(Vector2 p_vector, float p_y) { return {p_vector.X, p_y}; }
constexpr Vector3 SetX(Vector3 p_vector, float p_x) { return {p_x, p_vector.Y, p_vector.Z}; }
constexpr Vector3 SetY(Vector3 p_vector, float p_y) { return {p_vector.X, p_y, p_vector.Z}; }
constexpr Vector3 SetZ(Vector3 p_vector, float p_z) { return {p_vector.X, p_vector.Y, p_z}; }

/// No component differs by more than the tolerance.
constexpr bool Equals(Vector3 p_this, Vector3 p_other, float p_tolerance) {
    const auto isNear = [=](float p_left, float p_right) {
        return p_right >= p_left - p_tolerance && p_right <= p_left + p_tolerance;
    };
    return isNear(p_this.X, p_other.X) && isNear(p_this.Y, p_other.Y) && isNear(p_this.Z, p_other.Z);
}

/// Rounds so finely that nobody sees it. When p_stepsPerUnit is a power of two, the last bytes of the number are zero,
/// so that more bytes are equal on the wire. Adding 0 removes a negative zero, which has other bytes.
inline float Rounded(float p_value, float p_stepsPerUnit) {
    return std::round(p_value * p_stepsPerUnit) / p_stepsPerUnit + 0.f;
}
inline Vector3 Rounded(Vector3 p_value, float p_stepsPerUnit) {
    return {Rounded(p_value.X, p_stepsPerUnit), Rounded(p_value.Y, p_stepsPerUnit), Rounded(p_value.Z, p_stepsPerUnit)};
}

}

namespace Drovix::Vector2Util {

constexpr float SqrDistance(Vector2 p_from, Vector2 p_to) { return (p_to - p_from).SqrLength(); }
/// The threshold is a squared distance.
constexpr bool Approximately(Vector2 p_left, Vector2 p_right, float p_threshold = 0.000001f) {
    return SqrDistance(p_left, p_right) < p_threshold;
}
constexpr Vector2 Clamp(Vector2 p_vector, Vector2 p_min, Vector2 p_max) {
    return {Drovix::Clamp(p_vector.X, p_min.X, p_max.X), Drovix::Clamp(p_vector.Y, p_min.Y, p_max.Y)};
}
constexpr float Cross(Vector2 p_left, Vector2 p_right) { return p_left.X * p_right.Y - p_left.Y * p_right.X; }

constexpr Vector3 ToVector3XZ(Vector2 p_vector) { return {p_vector.X, 0, p_vector.Y}; }
constexpr Vector2 ToVector2XZ(Vector3 p_vector) { return {p_vector.X, p_vector.Z}; }
inline std::vector<Vector3> ToVector3XZList(const std::vector<Vector2>& p_vectors) {
    std::vector<Vector3> result;
    for (Vector2 vector : p_vectors) result.push_back(ToVector3XZ(vector));
    return result;
}
inline std::vector<Vector2> ToVector2XZList(const std::vector<Vector3>& p_vectors) {
    std::vector<Vector2> result;
    for (Vector3 vector : p_vectors) result.push_back(ToVector2XZ(vector));
    return result;
}

/// Turns the vector counter-clockwise.
inline Vector2 Rotate(Vector2 p_vector, float p_degrees) {
    const float cos = std::cos(p_degrees * DEGREES_TO_RADIANS), sin = std::sin(p_degrees * DEGREES_TO_RADIANS);
    return {p_vector.X * cos - p_vector.Y * sin, p_vector.X * sin + p_vector.Y * cos};
}
inline Vector2 RotateAround(Vector2 p_point, Vector2 p_pivot, float p_degrees) {
    return p_pivot + Rotate(p_point - p_pivot, p_degrees);
}

}

namespace Drovix::Vector3Util {

constexpr float SqrDistance(Vector3 p_from, Vector3 p_to) { return (p_to - p_from).SqrLength(); }
/// The threshold is a squared distance.
constexpr bool Approximately(Vector3 p_left, Vector3 p_right, float p_threshold = 0.000001f) {
    return SqrDistance(p_left, p_right) < p_threshold;
}
constexpr Vector3 Clamp(Vector3 p_vector, Vector3 p_min, Vector3 p_max) {
    return {Drovix::Clamp(p_vector.X, p_min.X, p_max.X), Drovix::Clamp(p_vector.Y, p_min.Y, p_max.Y),
            Drovix::Clamp(p_vector.Z, p_min.Z, p_max.Z)};
}

}
