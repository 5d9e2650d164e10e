// Knows where figures can walk, and finds ways between such places.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Component.h"
#include "engine/MemoryPool.h"
#include "engine/physics/Mesh.h"

class dtNavMesh;
class dtNavMeshQuery;

namespace Drovix::Engine {

/// Makes the bytes of a mesh for figures of a player's size; nobody can stand on an obstacle. Takes seconds. Throws.
std::string BuildNavMesh(const Mesh& p_walkable, const Mesh& p_obstacles);

struct NavPath {
    enum class EState : uint8_t { Error, Partial, Complete };
    EState State = EState::Error;
    PooledVector<Vector3> Corners;  ///< includes start and end; a partial path ends as near to the goal as possible
};

/// Any thread may make a mesh. After that, one thread at a time may use it.
class NavMesh {
public:
    /// Takes bytes that BuildNavMesh has made, and throws for others.
    explicit NavMesh(std::string_view p_bytes);

    /// None when nothing walkable is within a few metres.
    std::optional<Vector3> Nearest(Vector3 p_place) const;
    NavPath FindPath(Vector3 p_from, Vector3 p_to) const;

private:
    uint32_t PolygonNear(Vector3& p_place) const;

    std::vector<uint8_t> m_bytes;
    std::unique_ptr<dtNavMesh, void (*)(dtNavMesh*)> m_mesh;
    std::unique_ptr<dtNavMeshQuery, void (*)(dtNavMeshQuery*)> m_query;
};

/// Holds the mesh of a realm. It is disabled while a mesh is being loaded.
class PathfinderHost final : public Component {
public:
    std::shared_ptr<const NavMesh> Graph;
};

}
