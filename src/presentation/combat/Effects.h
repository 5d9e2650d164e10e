// Sparks, flashes and blasts: object templates of content/effects/, whose copies come from a pool. Main thread only.
#pragma once
#include "core/math/Times.h"
#include "core/systems/Contexts.h"
#include "engine/Object.h"
#include "engine/Values.h"

namespace Drovix::Effects {

/// Loads any asset for good, so that the first hit needn't wait for its sparks.
void Preload(const Text& p_key);

/// Null when the reference is empty, and while the effect is still loading. The caller must pass the object to
/// SimplePool::Despawn.
Engine::Object* Spawn(const ObjectReference& p_effect, Vector3 p_place, Quaternion p_turn = Quaternion::IDENTITY);
/// Plays an effect that disappears by itself, when its particles have ended.
void Play(const ObjectReference& p_effect, Vector3 p_place, Quaternion p_turn = Quaternion::IDENTITY);

/// A rotation that turns the up axis to p_direction. Particles fly along the up axis.
Quaternion Towards(Vector3 p_direction);

/// A roll of the first-person camera around its line of sight.
struct Roll {
    std::optional<Drovix::Curve> Curve;
    float Angle = 0;
    Times::Duration Duration;
};
FIELDS(Roll, Curve, Angle, Duration)
void ShakeCamera(Contexts& p_role, const Roll& p_roll);

}
