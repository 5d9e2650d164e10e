// Entities that follow another one, and how far they are from the local player.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Transforms {

struct FollowPosition {
    uint32_t IdToFollow = 0;
    Vector3 Offset;
    ESpace OffsetSpace = ESpace::World;
};
FIELDS(FollowPosition, IdToFollow, Offset, OffsetSpace)
COMPONENT(FollowPosition, .Game = {.Number = 535, .Changed = 92}, .Key = 192, .InBackup = true)

struct FollowRotation {
    uint32_t IdToFollow = 0;
    Quaternion Offset = Quaternion::IDENTITY;
    ESpace OffsetSpace = ESpace::World;
    static FollowRotation Cleared() { return {0, Quaternion(), ESpace::World}; }
};
FIELDS(FollowRotation, IdToFollow, Offset, OffsetSpace)
COMPONENT(FollowRotation, .Game = {.Number = 536, .Changed = 93}, .Key = 193, .InBackup = true)

/// The entity gets a DistanceToLocalPlayer.
struct ComputeDistanceToLocalPlayer {
    float Precision = 0.5f;  ///< metres; smaller changes are not written
    static ComputeDistanceToLocalPlayer Cleared() { return {0}; }
};
FIELDS(ComputeDistanceToLocalPlayer, Precision)
COMPONENT(ComputeDistanceToLocalPlayer, .Game = {530}, .UI = {148}, .InBackup = true)

struct DistanceToLocalPlayer {
    float Distance = 0;
};
FIELDS(DistanceToLocalPlayer, Distance)
COMPONENT(DistanceToLocalPlayer, .Game = {.Number = 533, .Changed = 571, .Removed = 572},
          .UI = {.Number = 149, .Changed = 262, .Removed = 263}, .InBackup = true)

/// Degrees between the view direction of the local player's camera and the entity. Entities that have this component
/// get the present value.
struct AngleToLocalPlayer {
    float Value = 0;
};
FIELDS(AngleToLocalPlayer, Value)
COMPONENT(AngleToLocalPlayer, .Game = {.Number = 529, .Changed = 569}, .UI = {.Number = 147, .Changed = 261},
          .InBackup = true)

}
