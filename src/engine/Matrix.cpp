/*
 * Builds a frame from a pose and turns it back into an inverse or a rotation.
 */
#include "engine/Matrix.h"

namespace Drovix {

Matrix Matrix::From(Vector3 p_position, Quaternion p_rotation, Vector3 p_scale) {
    const auto [x, y, z, w] = p_rotation;
    return {Vector3{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)} * p_scale.X,
            Vector3{2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)} * p_scale.Y,
            Vector3{2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)} * p_scale.Z, p_position};
}

Matrix Matrix::Inverse() const {
    // The volume spanned by the axes is the divisor below, so zero, subnormal, infinite and NaN
    // values all give the zero matrix.
    const float volume = Dot(X, Cross(Y, Z));
    if (!std::isnormal(volume)) return {{}, {}, {}, {}};
    // Perpendicular axes of length 2, 1 and 1 have volume 2, and the first row gets length 0.5.
    const Vector3 rows[] = {Cross(Y, Z) / volume, Cross(Z, X) / volume, Cross(X, Y) / volume};
    const Vector3 x{rows[0].X, rows[1].X, rows[2].X};
    const Vector3 y{rows[0].Y, rows[1].Y, rows[2].Y};
    const Vector3 z{rows[0].Z, rows[1].Z, rows[2].Z};
    return {x, y, z, -Vector3{Dot(rows[0], Position), Dot(rows[1], Position), Dot(rows[2], Position)}};
}

Quaternion Matrix::Rotation() const { return Quaternion::LookRotation(Z, Y); }

}
