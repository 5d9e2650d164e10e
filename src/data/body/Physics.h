// Bodies, colliders, and their contacts.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/collections/Historic.h"
#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/ContactPoint.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Physics {

enum class ECollisionStatus : int32_t { None = 0, Enter = 1, Stay = 2, Exit = 3 };
VALUES(ECollisionStatus, None, Enter, Stay, Exit)

struct CollisionData {
    uint32_t OtherId = 0;
    std::vector<ContactPoint> ContactPoints;  ///< none for a trigger
    ECollisionStatus Status = ECollisionStatus::None;
};
FIELDS(CollisionData, OtherId, ContactPoints, Status)

struct Collider {
    bool Trigger = false;
    int32_t Layer = 0;
};
FIELDS(Collider, Trigger, Layer)
COMPONENT(Collider, .Game = {.Number = 414, .Changed = 62}, .Key = 156, .InBackup = true)

/// Command: two entities touched.
struct Collision {
    uint32_t firstId = 0;
    uint32_t secondId = 0;
    std::vector<ContactPoint> contactPoints;
    ECollisionStatus collisionStatus = ECollisionStatus::None;
};
FIELDS(Collision, firstId, secondId, contactPoints, collisionStatus)
COMPONENT(Collision, .Commands = {135})

/// Command: an entity is in the trigger of another one.
struct Trigger {
    uint32_t sourceId = 0;
    uint32_t otherId = 0;
    ECollisionStatus triggerStatus = ECollisionStatus::None;
};
FIELDS(Trigger, sourceId, otherId, triggerStatus)
COMPONENT(Trigger, .Commands = {136})

/// The entity's contacts in the last step. Listeners hear of each step, even when the contacts are the same.
struct Collisions {
    std::vector<Physics::CollisionData> CollisionData;
    bool FieldsEquals(const Collisions&) const { return false; }
};
FIELDS(Collisions, CollisionData)
COMPONENT(Collisions, .Game = {.Number = 415, .Changed = 63, .Removed = 64}, .InBackup = true)

struct Triggers {
    std::vector<Physics::CollisionData> CollisionData;
    bool FieldsEquals(const Triggers&) const { return false; }
};
FIELDS(Triggers, CollisionData)
COMPONENT(Triggers, .Game = {.Number = 420, .Changed = 667, .Removed = 668}, .InBackup = true)

struct InTriggerZone {};
FIELDS(InTriggerZone)
COMPONENT(InTriggerZone, .Game = {.Number = 416, .Changed = 573, .Removed = 574},
          .UI = {.Number = 81, .Changed = 266, .Removed = 267}, .InBackup = true)

struct Rigidbody {
    bool IsKinematic = false;
    Vector3 Velocity;
    Vector3 AngularVelocity;  ///< radians per second
    Vector3 Acceleration;
};
FIELDS(Rigidbody, IsKinematic, Velocity, AngularVelocity, Acceleration)
COMPONENT(Rigidbody, .Game = {.Number = 417, .Changed = 646}, .Key = 157, .InBackup = true)

/// A part that sways with the acceleration of the body it sits on.
struct RigidbodyMember {
    std::optional<Curve> TranslationForAcceleration;
    Times::Duration SmoothingDuration;
};
FIELDS(RigidbodyMember, TranslationForAcceleration, SmoothingDuration)
COMPONENT(RigidbodyMember, .Game = {418}, .Key = 158, .InBackup = true)

struct RigidbodyMemberRuntime {
    std::shared_ptr<Collections::Historic<Vector3>> Accelerations;
};
FIELDS(RigidbodyMemberRuntime, Accelerations)
COMPONENT(RigidbodyMemberRuntime, .Game = {419}, .Key = 159)

struct LayersConfigComponent {
    LayerMask ObstacleLayers;  ///< block sight and shots
    LayerMask WalkableLayers;  ///< count as ground
    LayerMask AttackMask;      ///< can be hit, together with the obstacles
    LayerMask PushingLayers;   ///< push a player who stands in their way
};
FIELDS(LayersConfigComponent, ObstacleLayers, WalkableLayers, AttackMask, PushingLayers)
COMPONENT(LayersConfigComponent, .Config = {36}, .IsUnique = true)

}
