// Requests to move or turn an entity.
#pragma once
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Transforms {

struct Translate {
    Vector3 Value;
    ESpace Space = ESpace::World;
};
FIELDS(Translate, Value, Space)
COMPONENT(Translate, .Commands = {168})

struct Rotate {
    Quaternion Value;
    ESpace Space = ESpace::World;
};
FIELDS(Rotate, Value, Space)
COMPONENT(Rotate, .Commands = {166})

struct Teleport {
    Vector3 Destination;
    Quaternion Rotation = Quaternion::IDENTITY;
    static Teleport Cleared() { return {Vector3(), Quaternion()}; }
};
FIELDS(Teleport, Destination, Rotation)
COMPONENT(Teleport, .Commands = {167}, .Key = 196)

/// An administrator picks a place on the map.
struct CheatTeleport {
    Vector2 Destination;  ///< x and z in the world
};
FIELDS(CheatTeleport, Destination)
COMPONENT(CheatTeleport, .Commands = {165}, .Key = 188)
INPUT(CheatTeleport, .From = Privileged, .PerTick = 4, .Bytes = 16)

}
