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

namespace PathfindingUtil {

/// The realm's mesh; null until it is loaded.
inline const Engine::NavMesh* ActiveMesh(GameContext& p_game) {
    const GameEntity* pathfinder = p_game.UniqueEntity<NavmeshLoaded>();
    const auto* view = pathfinder ? pathfinder->TryGet<Views::ViewPrefabInstance>() : nullptr;
    const auto* host = view && view->Instance ? view->Instance->Find<Engine::PathfinderHost>() : nullptr;
    return host ? host->Graph.get() : nullptr;
}

inline Engine::NavPath FindPath(GameContext& p_game, Vector3 p_from, Vector3 p_to) {
    const Engine::NavMesh* mesh = ActiveMesh(p_game);
    return mesh ? mesh->FindPath(p_from, p_to) : Engine::NavPath();
}

inline bool IsPositionReachable(GameContext& p_game, Vector3 p_from, Vector3 p_to) {
    return FindPath(p_game, p_from, p_to).State == Engine::NavPath::EState::Complete;
}

/// The nearest place where agents can walk, or p_place itself when there is none near it.
inline Vector3 NearestWalkable(GameContext& p_game, Vector3 p_place) {
    const Engine::NavMesh* mesh = ActiveMesh(p_game);
    return mesh ? mesh->Nearest(p_place).value_or(p_place) : p_place;
}

}

}
