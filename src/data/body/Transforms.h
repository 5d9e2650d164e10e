// Components that move and turn entities, and their earlier places.
#pragma once
#include <cstdint>
#include <memory>

#include "core/collections/Historic.h"
#include "core/components/TransformComponents.h"
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Transforms {

/// A world direction that the view turns its forward axis to.
struct Direction {
    Vector3 Value;
};
FIELDS(Direction, Value)
COMPONENT(Direction, .Game = {.Number = 532, .Changed = 72}, .InBackup = true)

/// The place of a pin or label that stands in the world.
struct WorldPosition {
    Vector3 Value;
};
FIELDS(WorldPosition, Value)
COMPONENT(WorldPosition, .UI = {.Number = 150, .Changed = 279})

/// The entity keeps its yaw in the world while its parent turns.
struct FixedWorldRotation {};
FIELDS(FixedWorldRotation)
COMPONENT(FixedWorldRotation, .Game = {.Number = 534, .Changed = 90}, .InBackup = true)

struct SpinMove {
    float Speed = 0;
};
FIELDS(SpinMove, Speed)
COMPONENT(SpinMove, .Game = {548}, .InBackup = true)

struct SaveLastPosition {};
FIELDS(SaveLastPosition)
COMPONENT(SaveLastPosition, .Game = {546}, .InBackup = true)
struct SaveLastRotation {};
FIELDS(SaveLastRotation)
COMPONENT(SaveLastRotation, .Game = {547}, .InBackup = true)

struct LastPosition {
    Vector3 Value;
};
FIELDS(LastPosition, Value)
COMPONENT(LastPosition, .Game = {538}, .InBackup = true)

struct LastRotation {
    Quaternion Value;
};
FIELDS(LastRotation, Value)
COMPONENT(LastRotation, .Game = {539}, .InBackup = true)

struct LastWorldPosition {
    Vector3 Value;
};
FIELDS(LastWorldPosition, Value)
COMPONENT(LastWorldPosition, .Game = {540}, .InBackup = true)

struct LastWorldRotation {
    Quaternion Value;
};
FIELDS(LastWorldRotation, Value)
COMPONENT(LastWorldRotation, .Game = {541}, .InBackup = true)

/// The place of an entity at the end of a tick, and how it stood there.
struct PastBody {
    Vector3 Position;
    AnyComponent Rotation, Pose;  ///< the components that it had; none when it had none
};

/// The last ticks: the server looks back to see what a client saw.
struct PositionBuffer {
    std::shared_ptr<Collections::Historic<PastBody>> Buffer;
};
FIELDS(PositionBuffer, Buffer)
COMPONENT(PositionBuffer, .Game = {543})

struct WaitingForTeleport {};
FIELDS(WaitingForTeleport)
COMPONENT(WaitingForTeleport, .Game = {549}, .InBackup = true)

}
