// Agents that walk on the navigation mesh. Servers only.
#pragma once
#include <cstdint>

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

/// An agent without one stands still.
struct AgentDestination {
    Vector3 Position;
};
FIELDS(AgentDestination, Position)

// What is wanted of an agent.

struct AgentCanMove {};
FIELDS(AgentCanMove)

struct AgentCanRotate {};
FIELDS(AgentCanRotate)

struct AgentWalking {};
FIELDS(AgentWalking)

struct AgentRunning {};
FIELDS(AgentRunning)

// What follows from it for the agent's view.

struct AgentMovement {
    bool CanMove = false;
    bool CanRotate = false;
};
FIELDS(AgentMovement, CanMove, CanRotate)

struct AgentSpeed {
    float CurMoveSpeed = 0;
    float CurRotSpeed = 0;
};
FIELDS(AgentSpeed, CurMoveSpeed, CurRotSpeed)

/// On a realm: its mesh.
struct Navmesh {
    AssetReference NavmeshData;
};
FIELDS(Navmesh, NavmeshData)

/// The entity whose view finds the paths.
struct Pathfinder {};
FIELDS(Pathfinder)

struct NavmeshLoading {};
FIELDS(NavmeshLoading)

struct NavmeshLoaded {};
FIELDS(NavmeshLoaded)

struct PathfindingConfigComponent {
    ObjectReference PathfinderTemplate;
};
FIELDS(PathfindingConfigComponent, PathfinderTemplate)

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

IN_BACKUP(AgentSettings, AgentDestination, AgentCanMove, AgentCanRotate, AgentWalking, AgentRunning, AgentMovement)
IN_BACKUP(AgentSpeed, Navmesh, Pathfinder, NavmeshLoading, NavmeshLoaded)

}

namespace Drovix::AI::Pathfinding::Inputs {

/// Where the agent's view has walked it in a frame.
struct AgentMovement {
    uint32_t AgentId = 0;
    Vector3 Position;
    Quaternion Rotation;
};
FIELDS(AgentMovement, AgentId, Position, Rotation)

}
