/*
 * Lists the AI and arena types for the type table, in one helper for each namespace, which the
 * public function calls in turn. A type's namespace decides which helper can name it without a
 * qualifier.
 */
#include "data/ai/Types.h"

#include "core/types/TypeTable.h"
#include "data/ai/AIState.h"
#include "data/ai/Aggro.h"
#include "data/ai/Arena.h"
#include "data/ai/Pathfinding.h"

namespace Drovix {

namespace AI {
static void AddTypes(TypeTable& p_types) {
    // AggroConfigComponent needs no Aggro qualifier, since it is declared directly in AI.
    p_types.Add<AIState, Soldier, PlayerBot, PlayerBotSpawned, SpawnPosition, AIFacingTarget, AISwitchTarget,
                CheckPlayerProximity, PlayerInProximity, BehaviourTree, GraphsUpdateDisabled, Fear,
                PlayerBotConfigComponent, AggroConfigComponent>();
    p_types.Add<Aggro::AggroScore, Aggro::AggroScoreAlteratorComponent, Aggro::AlertNearby, Aggro::VisibleBy,
                Aggro::TargetUnset, Aggro::SwitchTargetComponent, Aggro::AITarget, Aggro::Vision>();
    p_types.Add<Input::Admin::SwitchBehaviourTreeExecution>();
    // AgentProfile, the last one here, has fields but no component row: it is an asset and doesn't
    // stand on entities.
    p_types.Add<Pathfinding::AgentSettings, Pathfinding::AgentDestination, Pathfinding::AgentCanMove,
                Pathfinding::AgentCanRotate, Pathfinding::AgentWalking, Pathfinding::AgentRunning,
                Pathfinding::AgentMovement, Pathfinding::AgentSpeed, Pathfinding::Navmesh, Pathfinding::Pathfinder,
                Pathfinding::NavmeshLoading, Pathfinding::NavmeshLoaded, Pathfinding::PathfindingConfigComponent,
                Pathfinding::AgentProfile>();
    // A command, and a different type from the component Pathfinding::AgentMovement above, so both
    // have to be added.
    p_types.Add<Pathfinding::Inputs::AgentMovement>();
}
}

namespace Arena {
static void AddTypes(TypeTable& p_types) {
    p_types.Add<Core, Turret, Lane, LaneGuide, Minion, NextMinionWave, FixersAttackFirst, CurrentLane, TargetLane,
                BuildingInDanger, CoreSpawner, TurretSpawner, MinionSpawner, ArenaConfigComponent>();
}
}

void AddAITypes(TypeTable& p_types) {
    // Both helpers have the same name and signature, so the qualifier is what picks one.
    AI::AddTypes(p_types);
    Arena::AddTypes(p_types);
}

}
