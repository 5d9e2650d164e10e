/*
 * Stores in the vertices how much light reaches them past the mesh itself and, if wanted, past the
 * ground at height 0. BakeOcclusion first samples the triangles into a grid of 64 cubes per side,
 * then walks from each vertex in a fixed set of directions and looks up the cubes on the way. The
 * weighted mean of these walks becomes Openness. Box, positions, indices and normals must be
 * complete before.
 */
#include <algorithm>

#include "engine/art/Model.h"
#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {
namespace {

/// A grid of cubes that says where a mesh has triangles.
class Voxels {
public:
    // The longest side spans 63 cells, so its far end still falls into the last cube, number 63.
    // The lower limit keeps Cell above 0 for a mesh without extent.
    explicit Voxels(const RenderMesh& p_mesh)
        : Cell(std::max({p_mesh.Box.Extents.X, p_mesh.Box.Extents.Y, p_mesh.Box.Extents.Z, 1e-4f}) * 2 / (SIDE - 1)),
          m_corner(p_mesh.Box.Center - p_mesh.Box.Extents) {
        for (size_t i = 0; i < p_mesh.Indices.size(); i += 3) {
            const auto corner = [&](size_t p_which) { return p_mesh.Vertices[p_mesh.Indices[i + p_which]].Position; };
            Fill(corner(0), corner(1) - corner(0), corner(2) - corner(0));
        }
    }
    bool IsFilled(Vector3 p_place) const { return m_isFilled[IndexOf(p_place)]; }

    const float Cell;

private:
    static constexpr size_t SIDE = 64, OUTSIDE = SIDE * SIDE * SIDE;

    size_t IndexOf(Vector3 p_place) const {
        const auto [x, y, z] = (p_place - m_corner) * (1 / Cell);
        if (!(x >= 0 && y >= 0 && z >= 0 && x < SIDE && y < SIDE && z < SIDE)) return OUTSIDE;
        return (static_cast<int32_t>(z) * SIDE + static_cast<int32_t>(y)) * SIDE + static_cast<int32_t>(x);
    }

    void Fill(Vector3 p_corner, Vector3 p_side, Vector3 p_otherSide) {
        // Samples lie less than half a cube apart along both sides: a side of 3 cubes gets 7 steps
        // of 0.43.
        const float steps = std::floor(1 + 2 * std::max(p_side.Length(), p_otherSide.Length()) / Cell);
        for (float along = 0; along <= steps; ++along)
            for (float across = 0; along + across <= steps; ++across)
                m_isFilled[IndexOf(p_corner + (p_side * along + p_otherSide * across) / steps)] = true;
        // Samples outside the grid wrote here, and a place outside must count as empty.
        m_isFilled[OUTSIDE] = false;
    }

    const Vector3 m_corner;
    std::vector<uint8_t> m_isFilled = std::vector<uint8_t>(OUTSIDE + 1);
};

/// Directions that are spread evenly over the sphere.
std::vector<Vector3> Directions() {
    constexpr float COUNT = 48, GOLDEN_ANGLE = 2.39996f;
    std::vector<Vector3> directions;
    for (float i = 0; i < COUNT; ++i) {
        const float y = 1 - (2 * i + 1) / COUNT, radius = std::sqrt(1 - y * y);
        directions.push_back({radius * std::cos(i * GOLDEN_ANGLE), y, radius * std::sin(i * GOLDEN_ANGLE)});
    }
    return directions;
}

/// Things that are far away block less light.
float LightAlong(const Voxels& p_voxels, Vector3 p_from, Vector3 p_direction, bool p_isOnGround) {
    // A hit after 1 cell gives 0.24, one after 15 cells 0.83.
    for (float step = 1; step < 16; ++step) {
        const Vector3 place = p_from + p_direction * (p_voxels.Cell * step);
        if ((p_isOnGround && place.Y < 0) || p_voxels.IsFilled(place)) return 0.2f + step / 24;
    }
    return 1;
}

}

void BakeOcclusion(RenderMesh& p_mesh, bool p_isOnGround) {
    const Voxels voxels(p_mesh);
    const std::vector<Vector3> directions = Directions();
    for (Vertex& vertex : p_mesh.Vertices) {
        // Two points in one cube are at most 1.73 cells apart, so at 1.75 a flat face doesn't
        // block its own light.
        const Vector3 from = vertex.Position + vertex.Normal * (1.75f * voxels.Cell);
        float light = 0, all = 0;
        for (const Vector3 direction : directions) {
            const float weight = Dot(direction, vertex.Normal);
            if (weight <= 0) continue;
            all += weight;
            light += weight * LightAlong(voxels, from, direction, p_isOnGround);
        }
        if (all > 0) vertex.Openness = ToByte(light / all);
    }
}

}
