#pragma once
#include "core/components/ViewComponents.h"
#include "core/systems/Contexts.h"
#include "data/ai/Pathfinding.h"
#include "engine/Object.h"
#include "engine/navigation/NavMesh.h"

namespace Drovix::AI::Pathfinding {

/// Questions of tasks to the view that moves an agent.
class IAgentView {
public:
    virtual ~IAgentView() = default;
    virtual bool IsPathCompleted() const = 0;
};

/// The pathfinder's object that holds the realm's mesh. State of a role; none until the mesh is loaded.
using LoadedHost = Engine::Ref<Engine::PathfinderHost>;

namespace PathfindingUtil {

/// The realm's mesh; null until it is loaded.
inline const Engine::NavMesh* ActiveMesh(Contexts& p_role) {
    const auto& host = p_role.State<LoadedHost>();
    return host ? host->Graph.get() : nullptr;
}

inline Engine::NavPath FindPath(Contexts& p_role, Vector3 p_from, Vector3 p_to) {
    const Engine::NavMesh* mesh = ActiveMesh(p_role);
    return mesh ? mesh->FindPath(p_from, p_to) : Engine::NavPath();
}

inline bool IsPositionReachable(Contexts& p_role, Vector3 p_from, Vector3 p_to) {
    return FindPath(p_role, p_from, p_to).State == Engine::NavPath::EState::Complete;
}

/// The nearest place where agents can walk, or p_place itself when there is none near it.
inline Vector3 NearestWalkable(Contexts& p_role, Vector3 p_place) {
    const Engine::NavMesh* mesh = ActiveMesh(p_role);
    return mesh ? mesh->Nearest(p_place).value_or(p_place) : p_place;
}

}

}
