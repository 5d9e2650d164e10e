// Entities that follow another one, and how far they are from the local player.
#pragma once
#include <cstdint>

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

struct FollowRotation {
    uint32_t IdToFollow = 0;
    Quaternion Offset = Quaternion::IDENTITY;
    ESpace OffsetSpace = ESpace::World;
    static FollowRotation Cleared() { return {0, Quaternion(), ESpace::World}; }
};
FIELDS(FollowRotation, IdToFollow, Offset, OffsetSpace)

/// Asks for DistanceToLocalPlayer.
struct ComputeDistanceToLocalPlayer {
    float Precision = 0.5f;  ///< metres; smaller changes are not written
    static ComputeDistanceToLocalPlayer Cleared() { return {0}; }
};
FIELDS(ComputeDistanceToLocalPlayer, Precision)

struct DistanceToLocalPlayer {
    float Distance = 0;
};
FIELDS(DistanceToLocalPlayer, Distance)

/// Degrees between the view direction of the local player's camera and the entity. Kept up to date where it is present.
struct AngleToLocalPlayer {
    float Value = 0;
};
FIELDS(AngleToLocalPlayer, Value)

IN_BACKUP(FollowPosition, FollowRotation, ComputeDistanceToLocalPlayer, DistanceToLocalPlayer, AngleToLocalPlayer)

}
