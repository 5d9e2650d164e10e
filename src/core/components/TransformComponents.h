// The place of an entity, and the way it faces. Values are local to its parent when it has one.
#pragma once
#include "core/math/Vectors.h"
#include "core/types/OwnForm.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Transforms {

struct Position {
    Vector3 Value;
};
FIELDS(Position, Value)
COMPONENT(Position, .Game = {.Number = 542, .Changed = 636}, .Key = 2, .InBackup = true)
/// Watchers get even less of some entities, such as heads and held items: core/types/WatchedPlace.h.
inline Position ForWatchers(const Position& p_position) { return {VectorExtension::Rounded(p_position.Value, 128)}; }

/// A player's rotation has only the yaw; the pitch is on the head. Watchers of a held item don't get its rotation.
struct Rotation {
    Quaternion Value = Quaternion::IDENTITY;
    static Rotation Cleared() { return {Quaternion()}; }
};
FIELDS(Rotation, Value)
COMPONENT(Rotation, .Game = {.Number = 545, .Changed = 647}, .Key = 3, .InBackup = true)
OWN_FORM(Rotation, InSnapshot)

}
