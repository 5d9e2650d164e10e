// Where an entity is and which way it faces. Values are local to its parent when it has one.
#pragma once
#include "core/types/OwnForm.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Transforms {

struct Position {
    Vector3 Value;
};
FIELDS(Position, Value)

/// On a player it holds the yaw only; the pitch is on the head.
struct Rotation {
    Quaternion Value = Quaternion::IDENTITY;
    static Rotation Cleared() { return {Quaternion()}; }
};
FIELDS(Rotation, Value)
OWN_FORM(Rotation, InSnapshot)

IN_BACKUP(Position, Rotation)

}
