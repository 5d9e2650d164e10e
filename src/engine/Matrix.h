// Frames of reference: the axes and the origin of one frame in another.
#pragma once
#include "engine/Math.h"

namespace Drovix {

/// Converts places and directions of a frame to the frame in which it lies.
struct Matrix {
    Vector3 X = RIGHT, Y = UP, Z = FORWARD;  ///< the axes, as long as the frame is scaled
    Vector3 Position;

    static Matrix From(Vector3 p_position, Quaternion p_rotation, Vector3 p_scale = ONE);

    constexpr Vector3 Direction(Vector3 p_vector) const { return X * p_vector.X + Y * p_vector.Y + Z * p_vector.Z; }
    constexpr Vector3 Point(Vector3 p_point) const { return Direction(p_point) + Position; }
    /// p_inner lies in this frame. The result is its place in the outer frame.
    constexpr Matrix operator*(const Matrix& p_inner) const {
        return {Direction(p_inner.X), Direction(p_inner.Y), Direction(p_inner.Z), Point(p_inner.Position)};
    }
    /// All zero for a frame that is scaled to nothing.
    Matrix Inverse() const;
    Quaternion Rotation() const;
    friend constexpr bool operator==(const Matrix&, const Matrix&) = default;
};

}
