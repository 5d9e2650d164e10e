// The triangles of the parts of models. For the sources of engine/art/.
#pragma once
#include "engine/art/Model.h"

namespace Drovix::Engine {

/// A shape around its own origin. Its triangles are clockwise when seen from outside.
struct Shape {
    std::vector<Vector3> Points, Normals;
    std::vector<uint32_t> Indices;
};

enum class EShapeUse : uint8_t { Near, Far, Solid };

/// Throws an ArtError.
Shape ShapeOf(const ModelPart& p_part, EShapeUse p_use);

}
