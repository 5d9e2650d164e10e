// The entities that the AI controls, and their states. Clients get only what they show.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/JAction.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::AI {

enum class EAIState : int32_t {
    IDLE = 0,
    ATTACK = 1,
    SUPPORT = 2,  ///< doesn't attack, since enough others attack the target already
    DEFENSE = 3   ///< afraid
};
VALUES(EAIState, IDLE, ATTACK, SUPPORT, DEFENSE)

struct AIState {
    EAIState State = EAIState::IDLE;
};
FIELDS(AIState, State)
COMPONENT(AIState, .Game = {.Number = 111, .Changed = 23}, .Key = 71, .InBackup = true)

/// A robot.
struct Soldier {};
FIELDS(Soldier)
COMPONENT(Soldier, .Game = {131}, .Key = 72, .InBackup = true)

/// Stands on a player who is a bot, and on a team that has one.
struct PlayerBot {};
FIELDS(PlayerBot)
COMPONENT(PlayerBot, .Game = {128}, .InBackup = true)

/// Stands on an episode whose bots have been made.
struct PlayerBotSpawned {};
FIELDS(PlayerBotSpawned)
COMPONENT(PlayerBotSpawned, .Game = {129}, .InBackup = true)

/// The NPC's home. It doesn't follow targets far from there.
struct SpawnPosition {
    Vector3 Value;
};
FIELDS(SpawnPosition, Value)
COMPONENT(SpawnPosition, .Game = {132}, .InBackup = true)

/// The entity that the NPC's model turns to.
struct AIFacingTarget {
    uint32_t EntityRef = 0;
};
FIELDS(AIFacingTarget, EntityRef)
COMPONENT(AIFacingTarget, .Game = {.Number = 110, .Changed = 15, .Removed = 16}, .Key = 70, .InBackup = true)

/// Stands for one tick on an entity of its own, and asks to give the NPC another target.
struct AISwitchTarget {
    uint32_t EntityRef = 0;
    uint32_t NewTargetRef = 0;
};
FIELDS(AISwitchTarget, EntityRef, NewTargetRef)
COMPONENT(AISwitchTarget, .Game = {112}, .InBackup = true)

/// The NPC is switched off while it is far from all players.
struct CheckPlayerProximity {
    float MaxDistance = 0;      ///< metres
    float MaxTileDistance = 0;  ///< tiles
};
FIELDS(CheckPlayerProximity, MaxDistance, MaxTileDistance)
COMPONENT(CheckPlayerProximity, .Game = {114}, .InBackup = true)

struct PlayerInProximity {};
FIELDS(PlayerInProximity)
COMPONENT(PlayerInProximity, .Game = {130}, .InBackup = true)

/// The tree that decides what the NPC does.
struct BehaviourTree {
    AssetReference BehaviourTreeRef;
    AssetReference BlackBoardRef;
    std::shared_ptr<JAction<>> Update;  ///< a step of the tree; none until the view has loaded it
};
FIELDS(BehaviourTree, BehaviourTreeRef, BlackBoardRef, Update)
COMPONENT(BehaviourTree, .Game = {.Number = 113, .Changed = 45})

/// While it is there, no tree runs.
struct GraphsUpdateDisabled {};
FIELDS(GraphsUpdateDisabled)
COMPONENT(GraphsUpdateDisabled, .Game = {115}, .IsUnique = true, .InBackup = true)

/// Sends an NPC into defence, or back.
struct Fear {
    bool Value = false;
};
FIELDS(Fear, Value)
COMPONENT(Fear, .Commands = {5})

struct PlayerBotConfigComponent {
    ObjectReference PlayerBotTemplate;
    std::vector<Text> FixersAccounts;  ///< users that play for the faction "fixers"
    std::vector<Text> OccultAccounts;  ///< users that play for the faction "occult"
};
FIELDS(PlayerBotConfigComponent, PlayerBotTemplate, FixersAccounts, OccultAccounts)
COMPONENT(PlayerBotConfigComponent, .Config = {4}, .IsUnique = true)

}

namespace Drovix::AI::Input::Admin {

/// Stops all trees, or lets them go on.
struct SwitchBehaviourTreeExecution {};
FIELDS(SwitchBehaviourTreeExecution)
COMPONENT(SwitchBehaviourTreeExecution, .Commands = {6}, .Key = 336)
INPUT(SwitchBehaviourTreeExecution, .From = Privileged, .PerTick = 1, .Bytes = 16, .MustArrive = true)

}

namespace Drovix::Indices {

struct AISwitchTarget : Many<&AI::AISwitchTarget::NewTargetRef, In::Game> {};

}
