#pragma once
#include <memory>

#include "engine/physics/Collider.h"

namespace Drovix::Engine {

/// The same as a BoxCollider, but hollow, as everything in the valley is.
inline std::shared_ptr<const Mesh> BoxOfTriangles(Vector3 p_center, Vector3 p_size) {
    Mesh mesh;
    for (int corner = 0; corner < 8; ++corner)
        mesh.Vertices.push_back(p_center + Scale(p_size, {corner & 1 ? 0.5f : -0.5f, corner & 2 ? 0.5f : -0.5f,
                                                          corner & 4 ? 0.5f : -0.5f}));
    mesh.Indices = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                    2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
    return std::make_shared<Mesh>(std::move(mesh));
}

}
