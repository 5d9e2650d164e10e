// Requests to move or turn an entity.
#pragma once
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Transforms {

struct Translate {
    Vector3 Value;
    ESpace Space = ESpace::World;
};
FIELDS(Translate, Value, Space)

struct Rotate {
    Quaternion Value;
    ESpace Space = ESpace::World;
};
FIELDS(Rotate, Value, Space)

struct Teleport {
    Vector3 Destination;
    Quaternion Rotation = Quaternion::IDENTITY;
    static Teleport Cleared() { return {Vector3(), Quaternion()}; }
};
FIELDS(Teleport, Destination, Rotation)

/// An administrator picks a place on the map.
struct CheatTeleport {
    Vector2 Destination;  ///< x and z in the world
};
FIELDS(CheatTeleport, Destination)

}
