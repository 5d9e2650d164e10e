/*
 * Builds projections and reads from them the planes that culling tests against. Points are columns
 * to the right of a matrix, so in a product the right matrix acts first.
 */
#include "engine/render/Matrix4.h"

#include <algorithm>

namespace Drovix::Engine {

Rows RowsOf(const Matrix& p_frame) {
    const auto& [x, y, z, position] = p_frame;
    return {{{x.X, y.X, z.X, position.X}, {x.Y, y.Y, z.Y, position.Y}, {x.Z, y.Z, z.Z, position.Z}}};
}

Matrix4 Matrix4::From(const Matrix& p_frame) {
    const auto column = [](Vector3 p_axis, float p_w) { return Float4{p_axis.X, p_axis.Y, p_axis.Z, p_w}; };
    return {{column(p_frame.X, 0), column(p_frame.Y, 0), column(p_frame.Z, 0), column(p_frame.Position, 1)}};
}

Matrix4 Matrix4::Perspective(float p_verticalDegrees, float p_aspect, float p_near, float p_far) {
    const float zoom = 1 / std::tan(p_verticalDegrees * DEGREES_TO_RADIANS / 2);
    const float depth = p_far - p_near;
    // The 1 copies z into w for the later division. With near 1 and far 3, clip z is 2z - 3: depth
    // 1 gives -1 / 1 = -1, and depth 3 gives 3 / 3 = 1.
    return {{{{zoom / p_aspect, 0, 0, 0},
              {0, zoom, 0, 0},
              {0, 0, (p_far + p_near) / depth, 1},
              {0, 0, -2 * p_far * p_near / depth, 0}}}};
}

Matrix4 Matrix4::Orthographic(const Rect& p_area, float p_near, float p_far) {
    const float depth = p_far - p_near;
    return {{{{2 / p_area.Width, 0, 0, 0},
              {0, 2 / p_area.Height, 0, 0},
              {0, 0, 2 / depth, 0},
              {-(p_area.X + p_area.XMax()) / p_area.Width, -(p_area.Y + p_area.YMax()) / p_area.Height,
               -(p_far + p_near) / depth, 1}}}};
}

Float4 Matrix4::operator*(const Float4& p_point) const {
    Float4 result{};
    for (size_t column = 0; column < 4; ++column)
        for (size_t row = 0; row < 4; ++row) result[row] += Columns[column][row] * p_point[column];
    return result;
}

Matrix4 Matrix4::operator*(const Matrix4& p_inner) const {
    Matrix4 result;
    for (size_t column = 0; column < 4; ++column) result.Columns[column] = *this * p_inner.Columns[column];
    return result;
}

Sphere Sphere::Around(const Bounds& p_box, const Matrix& p_frame) {
    // One radius serves all directions, so the longest axis decides.
    const float sqrScale = std::max({p_frame.X.SqrLength(), p_frame.Y.SqrLength(), p_frame.Z.SqrLength()});
    return {p_frame.Point(p_box.Center), std::sqrt(p_box.Extents.SqrLength() * sqrScale)};
}

Frustum::Frustum(const Matrix4& p_worldToClip) {
    for (size_t i = 0; i < m_planes.size(); ++i) {
        const auto part = [&](size_t p_column) {
            const Float4& column = p_worldToClip.Columns[p_column];
            // A point is seen while -w <= x <= w, and likewise for y and z. Planes 0 and 1 are
            // therefore w + x >= 0 and w - x >= 0, and the next pairs do the same for y and z.
            return i % 2 == 0 ? column[3] + column[i / 2] : column[3] - column[i / 2];
        };
        const Vector3 normal{part(0), part(1), part(2)};
        // Normals of length 1 make the offset a distance, which Touches can compare with a radius.
        m_planes[i] = {normal / normal.Length(), part(3) / normal.Length()};
    }
}

Frustum Frustum::ReachedBy(Vector3 p_way) const {
    Frustum all = *this;
    // A plane moves outwards only if the way leads inwards through it. For a way of 10 straight
    // down, a plane whose normal points down moves by 10, and one whose normal points up stays.
    for (Plane& plane : all.m_planes) plane.Offset += std::max(Dot(plane.Normal, p_way), 0.f);
    return all;
}

}
