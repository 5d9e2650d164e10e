// Projections, and the part of the world that they see.
#pragma once
#include <array>

#include "engine/Matrix.h"

namespace Drovix::Engine {

using Float4 = std::array<float, 4>;

/// A frame as shaders take it: the rows of its matrix. The fourth column is the position.
using Rows = std::array<Float4, 3>;
Rows RowsOf(const Matrix& p_frame);
/// The same as the product of two matrices, but several times as fast.
inline Rows Product(const Rows& p_outer, const Rows& p_inner) {
    Rows result;
    for (size_t row = 0; row < 3; ++row) {
        const auto& [x, y, z, w] = p_outer[row];
        const Float4 place{0, 0, 0, w};
        for (size_t i = 0; i < 4; ++i)
            result[row][i] = x * p_inner[0][i] + y * p_inner[1][i] + z * p_inner[2][i] + place[i];
    }
    return result;
}

/// The values stand column after column, as shaders need them.
struct Matrix4 {
    std::array<Float4, 4> Columns{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

    static Matrix4 From(const Matrix& p_frame);
    // Projects from a frame that looks along its z axis to the cube from -1 to 1.
    static Matrix4 Perspective(float p_verticalDegrees, float p_aspect, float p_near, float p_far);
    static Matrix4 Orthographic(const Rect& p_area, float p_near, float p_far);

    Matrix4 operator*(const Matrix4& p_inner) const;
    Float4 operator*(const Float4& p_point) const;
};

struct Sphere {
    Vector3 Center;
    float Radius = 0;

    /// A sphere around the box, at the place where the frame puts it.
    static Sphere Around(const Bounds& p_box, const Matrix& p_frame);
};

/// The part of the world that a projection sees.
class Frustum {
public:
    explicit Frustum(const Matrix4& p_worldToClip);

    /// May also be true for a sphere that lies just outside of a corner.
    bool Touches(const Sphere& p_sphere) const {
        for (const Plane& plane : m_planes)
            if (Dot(plane.Normal, p_sphere.Center) + plane.Offset < -p_sphere.Radius) return false;
        return true;
    }

    /// All places from which a shadow as long as p_way reaches this part of the world.
    Frustum ReachedBy(Vector3 p_way) const;

private:
    struct Plane {
        Vector3 Normal;  // points inwards
        float Offset = 0;
    };
    std::array<Plane, 6> m_planes;
};

}
