// Triangles.
#pragma once
#include <cstdint>
#include <vector>

#include "engine/Math.h"

namespace Drovix::Engine {

/// Three indices a triangle, clockwise seen from its front.
struct Mesh {
    std::vector<Vector3> Vertices;
    std::vector<int32_t> Indices;
};
FIELDS(Mesh, Vertices, Indices)

}
