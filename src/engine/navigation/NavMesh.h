// Where figures can walk, and the ways between such places.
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

/// The bytes of a mesh for figures of a player's size; nobody stands on an obstacle. Takes seconds. Throws.
std::string BuildNavMesh(const Mesh& p_walkable, const Mesh& p_obstacles);

struct NavPath {
    enum class EState : uint8_t { Error, Partial, Complete };
    EState State = EState::Error;
    PooledVector<Vector3> Corners;  ///< with start and end; a partial path ends as near to the goal as one can get
};

/// Made on any thread, then used by one at a time.
class NavMesh {
public:
    /// Throws for what BuildNavMesh has not made.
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

/// Holds the mesh of a realm; disabled while that is being replaced.
class PathfinderHost final : public Component {
public:
    std::shared_ptr<const NavMesh> Graph;
};

}
