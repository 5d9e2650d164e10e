// What moves and turns entities, and where they were.
#pragma once
#include <cstdint>
#include <memory>

#include "core/collections/Historic.h"
#include "core/components/TransformComponents.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Transforms {

/// A world direction that the view turns its forward axis to.
struct Direction {
    Vector3 Value;
};
FIELDS(Direction, Value)

/// Of a pin or label that stands in the world.
struct WorldPosition {
    Vector3 Value;
};
FIELDS(WorldPosition, Value)

/// Keeps its yaw in the world while its parent turns.
struct FixedWorldRotation {};
FIELDS(FixedWorldRotation)

struct SpinMove {
    float Speed = 0;
};
FIELDS(SpinMove, Speed)

struct SaveLastPosition {};
FIELDS(SaveLastPosition)
struct SaveLastRotation {};
FIELDS(SaveLastRotation)

struct LastPosition {
    Vector3 Value;
};
FIELDS(LastPosition, Value)

struct LastRotation {
    Quaternion Value;
};
FIELDS(LastRotation, Value)

struct LastWorldPosition {
    Vector3 Value;
};
FIELDS(LastWorldPosition, Value)

struct LastWorldRotation {
    Quaternion Value;
};
FIELDS(LastWorldRotation, Value)

/// Where the entity was in the last ticks: the server looks back to see what a client saw.
struct PositionBuffer {
    std::shared_ptr<Collections::Historic<Vector3>> Buffer;
};
FIELDS(PositionBuffer, Buffer)

struct WaitingForTeleport {};
FIELDS(WaitingForTeleport)

IN_BACKUP(Direction, FixedWorldRotation, SpinMove, SaveLastPosition, SaveLastRotation)
IN_BACKUP(LastPosition, LastRotation, LastWorldPosition, LastWorldRotation, WaitingForTeleport)

}
