/*
 * Computes the longer parts of the vector and rotation arithmetic. Rotations are unit quaternions,
 * which hold the sine and cosine of half the angle, and a quaternion and its negative are the same
 * rotation. Normalized is the common base: the functions that build a rotation from directions use
 * its exact zero to notice a missing direction. Several steps guard against rounding, which could
 * otherwise lead to a division by zero or an acos outside its range.
 */
#include "engine/Math.h"

#include <algorithm>

namespace Drovix {

// Shorter vectors normalize to exactly zero, which FromAxisAngle and LookRotation compare with
// Vector3().
static constexpr float TOO_SHORT = 0.00001f;

Vector2 Vector2::Normalized() const {
    const float length = Length();
    return length > TOO_SHORT ? *this / length : Vector2();
}

Vector3 Vector3::Normalized() const {
    const float length = Length();
    return length > TOO_SHORT ? *this / length : Vector3();
}

Quaternion Quaternion::FromEulerRadians(Vector3 p_angles) {
    const Vector3 half = p_angles * 0.5f;
    const Quaternion x{std::sin(half.X), 0, 0, std::cos(half.X)};
    const Quaternion y{0, std::sin(half.Y), 0, std::cos(half.Y)};
    const Quaternion z{0, 0, std::sin(half.Z), std::cos(half.Z)};
    // The rightmost factor acts first, so changing this order changes the meaning of all three
    // angles.
    return y * x * z;
}

Quaternion Quaternion::FromAxisAngle(Vector3 p_axis, float p_degrees) {
    const Vector3 axis = p_axis.Normalized();
    if (axis == Vector3()) return IDENTITY;
    const float half = p_degrees * DEGREES_TO_RADIANS * 0.5f;
    const float sine = std::sin(half);
    return {axis.X * sine, axis.Y * sine, axis.Z * sine, std::cos(half)};
}

Quaternion Quaternion::LookRotation(Vector3 p_forward, Vector3 p_up) {
    const Vector3 forward = p_forward.Normalized();
    if (forward == Vector3()) return IDENTITY;
    // When the direction is straight up or down, p_up doesn't define the turn around it. Take the shortest rotation.
    Vector3 right = Cross(p_up, forward).Normalized();
    // Also reached when p_up is zero. For forward = UP the axis is (-1, 0, 0) and the angle 90
    // degrees. When forward lies along z there is no axis either, and it is no turn or a half turn
    // around UP.
    if (right == Vector3()) {
        const Vector3 axis = Cross(FORWARD, forward);
        return axis.SqrLength() < TOO_SHORT * TOO_SHORT ? FromAxisAngle(UP, forward.Z > 0 ? 0.f : 180.f)
                                                        : FromAxisAngle(axis, Angle(FORWARD, forward));
    }
    // The second axis is computed anew, because p_up needn't be at a right angle to forward.
    return FromAxes(right, Cross(forward, right), forward);
}

Quaternion Quaternion::FromAxes(Vector3 p_right, Vector3 p_up, Vector3 p_forward) {
    const Vector3 right = p_right, up = p_up, forward = p_forward;
    const float trace = right.X + up.Y + forward.Z;
    Quaternion result;
    // For unit axes the trace is 4 * W * W - 1, so here W is above one half and scale is 4 * W.
    // Otherwise the largest of X, Y and Z is at least one half, and its branch divides by four
    // times that. So no divisor is near zero. Without a turn, the trace is 3, scale is 4 and W is
    // 1.
    if (trace > 0) {
        const float scale = std::sqrt(trace + 1) * 2;
        result = {(up.Z - forward.Y) / scale, (forward.X - right.Z) / scale, (right.Y - up.X) / scale, scale / 4};
    } else if (right.X >= up.Y && right.X >= forward.Z) {
        const float scale = std::sqrt(1 + right.X - up.Y - forward.Z) * 2;
        result = {scale / 4, (right.Y + up.X) / scale, (right.Z + forward.X) / scale, (up.Z - forward.Y) / scale};
    } else if (up.Y > forward.Z) {
        const float scale = std::sqrt(1 + up.Y - right.X - forward.Z) * 2;
        result = {(up.X + right.Y) / scale, scale / 4, (forward.Y + up.Z) / scale, (forward.X - right.Z) / scale};
    } else {
        const float scale = std::sqrt(1 + forward.Z - right.X - up.Y) * 2;
        result = {(forward.X + right.Z) / scale, (forward.Y + up.Z) / scale, scale / 4, (right.Y - up.X) / scale};
    }
    return result.Normalized();
}

Vector3 Quaternion::EulerRadians() const {
    // The direction to which the rotation turns FORWARD, and its length seen from above.
    const Vector3 forward{2 * (X * Z + W * Y), 2 * (Y * Z - W * X), 1 - 2 * (X * X + Y * Y)};
    const float level = std::sqrt(forward.X * forward.X + forward.Z * forward.Z);
    // Looking down is positive: forward (0, -1, 0) gives atan2(1, 0), a quarter turn. As level is
    // never negative, x stays within a quarter turn either way.
    const float x = std::atan2(-forward.Y, level);
    // For a look straight up or down, turns around y and z are the same. So all of it counts as y.
    if (level < 0.0003f) return {x, std::atan2(2 * (W * Y - X * Z), 1 - 2 * (Y * Y + Z * Z)), 0};
    return {x, std::atan2(forward.X, forward.Z), std::atan2(2 * (X * Y + W * Z), 1 - 2 * (X * X + Z * Z))};
}

Vector3 Quaternion::EulerAngles() const {
    constexpr float ROUNDING = 0.0057295780f;
    const auto positive = [](float p_degrees) {
        // -90 becomes 270, but -0.003 stays as it is.
        if (p_degrees < -ROUNDING) return p_degrees + 360;
        return p_degrees > 360 - ROUNDING ? p_degrees - 360 : p_degrees;
    };
    const Vector3 angles = EulerRadians() * RADIANS_TO_DEGREES;
    return {positive(angles.X), positive(angles.Y), positive(angles.Z)};
}

Quaternion Quaternion::Normalized() const {
    const float length = std::sqrt(Dot(*this, *this));
    if (length == 0) return IDENTITY;
    return {X / length, Y / length, Z / length, W / length};
}

float Angle(Quaternion p_from, Quaternion p_to) {
    // The absolute value makes a quaternion and its negative count as equal. Rounding can lift the
    // product above 1, where acos gives NaN.
    const float dot = std::min(std::abs(Dot(p_from, p_to)), 1.f);
    // Rotations less than about 0.16 degrees apart count as equal.
    return dot > 0.999999f ? 0 : std::acos(dot) * 2 * RADIANS_TO_DEGREES;
}

float Angle(Vector3 p_from, Vector3 p_to) {
    // Gives 0 if either vector is zero, since there is no angle to measure.
    const float length = std::sqrt(p_from.SqrLength() * p_to.SqrLength());
    return length < 1e-15f ? 0 : std::acos(Clamp(Dot(p_from, p_to) / length, -1, 1)) * RADIANS_TO_DEGREES;
}

Quaternion Slerp(Quaternion p_from, Quaternion p_to, float p_fraction) {
    const float fraction = Clamp(p_fraction, 0, 1);
    float dot = Dot(p_from, p_to);
    // Negating one end keeps its rotation but takes the shorter way round.
    const float sign = dot < 0 ? -1.f : 1.f;
    dot *= sign;
    float first = 1 - fraction;
    float second = fraction;
    // Nearly equal rotations, up to about 3.6 degrees apart, keep the plain weights, because
    // sin(angle) gets close to zero. Otherwise, halfway at dot = 0, both weights are 0.707.
    // Normalized at the end restores the length that plain weights lose.
    if (dot < 0.9995f) {
        const float angle = std::acos(dot);
        first = std::sin(first * angle) / std::sin(angle);
        second = std::sin(second * angle) / std::sin(angle);
    }
    second *= sign;
    return Quaternion{p_from.X * first + p_to.X * second, p_from.Y * first + p_to.Y * second,
                      p_from.Z * first + p_to.Z * second, p_from.W * first + p_to.W * second}
        .Normalized();
}

}
