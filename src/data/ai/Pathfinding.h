// Agents that walk on the navigation mesh. Servers only.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::AI::Pathfinding {

/// Makes an entity an agent. Speeds in metres a second, and in degrees a tick.
struct AgentSettings {
    float WalkSpeed = 0;
    float RunSpeed = 0;
    float RotationSpeed = 0;
    bool SnappingEnabled = false;  ///< to the ground
    LayerMask SnappingMask;
    float SnappingRaycastHeight = 0;
};
FIELDS(AgentSettings, WalkSpeed, RunSpeed, RotationSpeed, SnappingEnabled, SnappingMask, SnappingRaycastHeight)
COMPONENT(AgentSettings, .Game = {121}, .InBackup = true)

/// An agent without one stands still.
struct AgentDestination {
    Vector3 Position;
};
FIELDS(AgentDestination, Position)
COMPONENT(AgentDestination, .Game = {.Number = 118, .Changed = 11, .Removed = 12}, .InBackup = true)

// The wishes of other systems to an agent.

struct AgentCanMove {};
FIELDS(AgentCanMove)
COMPONENT(AgentCanMove, .Game = {116}, .InBackup = true)

struct AgentCanRotate {};
FIELDS(AgentCanRotate)
COMPONENT(AgentCanRotate, .Game = {117}, .InBackup = true)

struct AgentWalking {};
FIELDS(AgentWalking)
COMPONENT(AgentWalking, .Game = {123}, .InBackup = true)

struct AgentRunning {};
FIELDS(AgentRunning)
COMPONENT(AgentRunning, .Game = {120}, .InBackup = true)

// The state of the agent's view as a result.

struct AgentMovement {
    bool CanMove = false;
    bool CanRotate = false;
};
FIELDS(AgentMovement, CanMove, CanRotate)
COMPONENT(AgentMovement, .Game = {.Number = 119, .Changed = 13}, .InBackup = true)

struct AgentSpeed {
    float CurMoveSpeed = 0;
    float CurRotSpeed = 0;
};
FIELDS(AgentSpeed, CurMoveSpeed, CurRotSpeed)
COMPONENT(AgentSpeed, .Game = {.Number = 122, .Changed = 14}, .InBackup = true)

/// Stands on a realm and has its navigation mesh.
struct Navmesh {
    AssetReference NavmeshData;
};
FIELDS(Navmesh, NavmeshData)
COMPONENT(Navmesh, .Game = {124}, .InBackup = true)

/// The entity whose view finds the paths.
struct Pathfinder {};
FIELDS(Pathfinder)
COMPONENT(Pathfinder, .Game = {127}, .IsUnique = true, .InBackup = true)

struct NavmeshLoading {};
FIELDS(NavmeshLoading)
COMPONENT(NavmeshLoading, .Game = {126}, .IsUnique = true, .InBackup = true)

struct NavmeshLoaded {};
FIELDS(NavmeshLoaded)
COMPONENT(NavmeshLoaded, .Game = {125}, .IsUnique = true, .InBackup = true)

struct PathfindingConfigComponent {
    ObjectReference PathfinderTemplate;
};
FIELDS(PathfindingConfigComponent, PathfinderTemplate)
COMPONENT(PathfindingConfigComponent, .Config = {3}, .IsUnique = true)

enum class EAgentType : int32_t { Teen = 0, Military = 1, Robots = 2, Alien = 3 };
VALUES(EAgentType, Teen, Military, Robots, Alien)

/// An asset.
struct AgentProfile {
    EAgentType AgentType = EAgentType::Teen;
    float WalkSpeed = 0;
    float RunSpeed = 0;
    float RotationSpeed = 0;
};
FIELDS(AgentProfile, AgentType, WalkSpeed, RunSpeed, RotationSpeed)

}

namespace Drovix::AI::Pathfinding::Inputs {

/// The place to which the agent's view has walked it in a frame.
struct AgentMovement {
    uint32_t AgentId = 0;
    Vector3 Position;
    Quaternion Rotation;
};
FIELDS(AgentMovement, AgentId, Position, Rotation)
COMPONENT(AgentMovement, .Commands = {7})

}
