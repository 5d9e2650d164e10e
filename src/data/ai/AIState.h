// Who is driven by the AI, and in what state it is. Clients get only what they show.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/Fields.h"
#include "engine/JAction.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::AI {

enum class EAIState : int32_t {
    IDLE = 0,
    ATTACK = 1,
    SUPPORT = 2,  ///< enough others attack the target already
    DEFENSE = 3   ///< afraid
};
VALUES(EAIState, IDLE, ATTACK, SUPPORT, DEFENSE)

struct AIState {
    EAIState State = EAIState::IDLE;
};
FIELDS(AIState, State)

/// A robot.
struct Soldier {};
FIELDS(Soldier)

/// On a player: a bot. On a team: has one.
struct PlayerBot {};
FIELDS(PlayerBot)

/// On the episode: its bots are there.
struct PlayerBotSpawned {};
FIELDS(PlayerBotSpawned)

/// Where the NPC belongs. It doesn't follow targets far from there.
struct SpawnPosition {
    Vector3 Value;
};
FIELDS(SpawnPosition, Value)

/// Whom the NPC's model turns to.
struct AIFacingTarget {
    uint32_t EntityRef = 0;
};
FIELDS(AIFacingTarget, EntityRef)

/// For one tick, on an entity of its own: asks to give the NPC another target.
struct AISwitchTarget {
    uint32_t EntityRef = 0;
    uint32_t NewTargetRef = 0;
};
FIELDS(AISwitchTarget, EntityRef, NewTargetRef)

/// Far from all players, the NPC is switched off.
struct CheckPlayerProximity {
    float MaxDistance = 0;      ///< metres
    float MaxTileDistance = 0;  ///< tiles
};
FIELDS(CheckPlayerProximity, MaxDistance, MaxTileDistance)

struct PlayerInProximity {};
FIELDS(PlayerInProximity)

/// The tree that decides what the NPC does.
struct BehaviourTree {
    AssetReference BehaviourTreeRef;
    AssetReference BlackBoardRef;
    std::shared_ptr<JAction<>> Update;  ///< a step of the tree; none until the view has loaded it
};
FIELDS(BehaviourTree, BehaviourTreeRef, BlackBoardRef, Update)

/// While it is there, no tree runs.
struct GraphsUpdateDisabled {};
FIELDS(GraphsUpdateDisabled)

/// Sends an NPC into defence, or back.
struct Fear {
    bool Value = false;
};
FIELDS(Fear, Value)

struct PlayerBotConfigComponent {
    ObjectReference PlayerBotTemplate;
    std::vector<Text> FixersAccounts;  ///< users that play for the faction "fixers"
    std::vector<Text> OccultAccounts;  ///< users that play for the faction "occult"
};
FIELDS(PlayerBotConfigComponent, PlayerBotTemplate, FixersAccounts, OccultAccounts)

IN_BACKUP(AIState, Soldier, PlayerBot, PlayerBotSpawned, SpawnPosition, AIFacingTarget, AISwitchTarget)
IN_BACKUP(CheckPlayerProximity, PlayerInProximity, GraphsUpdateDisabled)

}

namespace Drovix::AI::Input::Admin {

/// Stops all trees, or lets them go on.
struct SwitchBehaviourTreeExecution {};
FIELDS(SwitchBehaviourTreeExecution)

}
