// Vectors, rotations, colours. Left-handed, y up, metres, single precision throughout: client and server must compute
// the same numbers.
#pragma once
#include <cmath>
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix {

inline constexpr float PI = 3.14159265f;
inline constexpr float DEGREES_TO_RADIANS = 0.017453292f;
inline constexpr float RADIANS_TO_DEGREES = 57.29578f;

constexpr float Clamp(float p_value, float p_min, float p_max) {
    return p_value < p_min ? p_min : p_value > p_max ? p_max : p_value;
}
constexpr float Lerp(float p_from, float p_to, float p_fraction) {
    return p_from + (p_to - p_from) * Clamp(p_fraction, 0, 1);
}

struct Vector2 {
    float X = 0, Y = 0;

    constexpr Vector2 operator+(Vector2 p_other) const { return {X + p_other.X, Y + p_other.Y}; }
    constexpr Vector2 operator-(Vector2 p_other) const { return {X - p_other.X, Y - p_other.Y}; }
    constexpr Vector2 operator-() const { return {-X, -Y}; }
    constexpr Vector2 operator*(float p_factor) const { return {X * p_factor, Y * p_factor}; }
    constexpr Vector2 operator/(float p_divisor) const { return {X / p_divisor, Y / p_divisor}; }
    constexpr Vector2& operator+=(Vector2 p_other) { return *this = *this + p_other; }
    constexpr Vector2& operator-=(Vector2 p_other) { return *this = *this - p_other; }
    constexpr Vector2& operator*=(float p_factor) { return *this = *this * p_factor; }
    friend constexpr Vector2 operator*(float p_factor, Vector2 p_vector) { return p_vector * p_factor; }
    friend constexpr bool operator==(Vector2, Vector2) = default;

    constexpr float SqrLength() const { return X * X + Y * Y; }
    float Length() const { return std::sqrt(SqrLength()); }
    /// Zero for a vector too short to have a direction.
    Vector2 Normalized() const;
};
FIELDS(Vector2, X, Y)

struct Vector3 {
    float X = 0, Y = 0, Z = 0;

    constexpr Vector3 operator+(Vector3 p_other) const { return {X + p_other.X, Y + p_other.Y, Z + p_other.Z}; }
    constexpr Vector3 operator-(Vector3 p_other) const { return {X - p_other.X, Y - p_other.Y, Z - p_other.Z}; }
    constexpr Vector3 operator-() const { return {-X, -Y, -Z}; }
    constexpr Vector3 operator*(float p_factor) const { return {X * p_factor, Y * p_factor, Z * p_factor}; }
    constexpr Vector3 operator/(float p_divisor) const { return {X / p_divisor, Y / p_divisor, Z / p_divisor}; }
    constexpr Vector3& operator+=(Vector3 p_other) { return *this = *this + p_other; }
    constexpr Vector3& operator-=(Vector3 p_other) { return *this = *this - p_other; }
    constexpr Vector3& operator*=(float p_factor) { return *this = *this * p_factor; }
    friend constexpr Vector3 operator*(float p_factor, Vector3 p_vector) { return p_vector * p_factor; }
    friend constexpr bool operator==(Vector3, Vector3) = default;

    constexpr float SqrLength() const { return X * X + Y * Y + Z * Z; }
    float Length() const { return std::sqrt(SqrLength()); }
    /// Zero for a vector too short to have a direction.
    Vector3 Normalized() const;
};
FIELDS(Vector3, X, Y, Z)

inline constexpr Vector3 RIGHT{1, 0, 0}, UP{0, 1, 0}, FORWARD{0, 0, 1}, ONE{1, 1, 1};

constexpr float Dot(Vector2 p_left, Vector2 p_right) { return p_left.X * p_right.X + p_left.Y * p_right.Y; }
constexpr float Dot(Vector3 p_left, Vector3 p_right) {
    return p_left.X * p_right.X + p_left.Y * p_right.Y + p_left.Z * p_right.Z;
}
constexpr Vector3 Cross(Vector3 p_left, Vector3 p_right) {
    return {p_left.Y * p_right.Z - p_left.Z * p_right.Y, p_left.Z * p_right.X - p_left.X * p_right.Z,
            p_left.X * p_right.Y - p_left.Y * p_right.X};
}
/// Component by component.
constexpr Vector3 Scale(Vector3 p_left, Vector3 p_right) {
    return {p_left.X * p_right.X, p_left.Y * p_right.Y, p_left.Z * p_right.Z};
}
inline float Distance(Vector2 p_from, Vector2 p_to) { return (p_to - p_from).Length(); }
inline float Distance(Vector3 p_from, Vector3 p_to) { return (p_to - p_from).Length(); }
constexpr Vector2 Lerp(Vector2 p_from, Vector2 p_to, float p_fraction) {
    return p_from + (p_to - p_from) * Clamp(p_fraction, 0, 1);
}
constexpr Vector3 Lerp(Vector3 p_from, Vector3 p_to, float p_fraction) {
    return p_from + (p_to - p_from) * Clamp(p_fraction, 0, 1);
}

struct Vector2Int {
    int32_t X = 0, Y = 0;
    constexpr Vector2Int operator+(Vector2Int p_other) const { return {X + p_other.X, Y + p_other.Y}; }
    constexpr Vector2Int operator-(Vector2Int p_other) const { return {X - p_other.X, Y - p_other.Y}; }
    friend constexpr bool operator==(Vector2Int, Vector2Int) = default;
};
FIELDS(Vector2Int, X, Y)

/// A rotation. IDENTITY turns nothing. A value with all members zero is invalid, and only means that the value was
/// reset.
struct Quaternion {
    float X = 0, Y = 0, Z = 0, W = 0;

    static const Quaternion IDENTITY;
    /// Turns first around z, then x, then y. In degrees.
    static Quaternion FromEuler(Vector3 p_degrees) { return FromEulerRadians(p_degrees * DEGREES_TO_RADIANS); }
    static Quaternion FromEulerRadians(Vector3 p_angles);
    static Quaternion FromAxisAngle(Vector3 p_axis, float p_degrees);
    /// The rotation that turns FORWARD to this direction, and UP as near to p_up as possible. Identity for a zero
    /// direction.
    static Quaternion LookRotation(Vector3 p_forward, Vector3 p_up = UP);
    /// The rotation that turns RIGHT, UP and FORWARD to these three directions, which must be at right angles to each
    /// other.
    static Quaternion FromAxes(Vector3 p_right, Vector3 p_up, Vector3 p_forward);

    /// The inverse of FromEulerRadians, each angle between -pi and pi.
    Vector3 EulerRadians() const;
    /// Degrees from 0 to 360. An angle less than 0.0001 radians below 0 stays there, so that rounding doesn't turn 0
    /// into 360.
    Vector3 EulerAngles() const;

    /// First applies p_other, then this rotation.
    constexpr Quaternion operator*(Quaternion p_other) const {
        return {W * p_other.X + X * p_other.W + Y * p_other.Z - Z * p_other.Y,
                W * p_other.Y + Y * p_other.W + Z * p_other.X - X * p_other.Z,
                W * p_other.Z + Z * p_other.W + X * p_other.Y - Y * p_other.X,
                W * p_other.W - X * p_other.X - Y * p_other.Y - Z * p_other.Z};
    }
    constexpr Vector3 operator*(Vector3 p_vector) const {
        const Vector3 axis{X, Y, Z};
        const Vector3 twice = Cross(axis, p_vector) * 2;
        return p_vector + twice * W + Cross(axis, twice);
    }
    constexpr Quaternion Inverse() const { return {-X, -Y, -Z, W}; }
    /// Identity for a rotation that has no length.
    Quaternion Normalized() const;
    friend constexpr bool operator==(Quaternion, Quaternion) = default;
};
FIELDS(Quaternion, X, Y, Z, W)
inline constexpr Quaternion Quaternion::IDENTITY{0, 0, 0, 1};

constexpr float Dot(Quaternion p_left, Quaternion p_right) {
    return p_left.X * p_right.X + p_left.Y * p_right.Y + p_left.Z * p_right.Z + p_left.W * p_right.W;
}
/// Degrees between two rotations, 0 to 180.
float Angle(Quaternion p_from, Quaternion p_to);
/// Degrees between two directions, 0 to 180.
float Angle(Vector3 p_from, Vector3 p_to);
/// The shorter way, at constant speed.
Quaternion Slerp(Quaternion p_from, Quaternion p_to, float p_fraction);

struct Color {
    float R = 0, G = 0, B = 0, A = 0;
    friend constexpr bool operator==(Color, Color) = default;
};
FIELDS(Color, R, G, B, A)

/// X and Y are its smallest corner.
struct Rect {
    float X = 0, Y = 0, Width = 0, Height = 0;

    constexpr float XMax() const { return X + Width; }
    constexpr float YMax() const { return Y + Height; }
    /// The far edges do not belong to it.
    constexpr bool Contains(Vector2 p_point) const {
        return p_point.X >= X && p_point.X < XMax() && p_point.Y >= Y && p_point.Y < YMax();
    }
    /// False when they only touch.
    constexpr bool Overlaps(const Rect& p_other) const {
        return p_other.XMax() > X && p_other.X < XMax() && p_other.YMax() > Y && p_other.Y < YMax();
    }
    friend constexpr bool operator==(const Rect&, const Rect&) = default;
};
FIELDS(Rect, X, Y, Width, Height)

/// A box along the axes.
struct Bounds {
    Vector3 Center;
    Vector3 Extents;  ///< half its size
    friend constexpr bool operator==(const Bounds&, const Bounds&) = default;
};
FIELDS(Bounds, Center, Extents)

}
