// Sparks, flashes and blasts: object templates of content/effects/, whose copies come from a pool. Main thread only.
#pragma once
#include "core/math/Times.h"
#include "core/systems/Contexts.h"
#include "engine/Object.h"
#include "engine/Values.h"

namespace Drovix::Effects {

/// Any asset. It stays loaded from now on: the first hit must not wait for its sparks.
void Preload(const Text& p_key);

/// Null for a reference to nothing, and while it is still loading. The caller gives it to SimplePool::Despawn.
Engine::Object* Spawn(const ObjectReference& p_effect, Vector3 p_place, Quaternion p_turn = Quaternion::IDENTITY);
/// Goes by itself, when its particles have died.
void Play(const ObjectReference& p_effect, Vector3 p_place, Quaternion p_turn = Quaternion::IDENTITY);

/// Turns the up axis, along which particles are thrown, to that direction.
Quaternion Towards(Vector3 p_direction);

/// Of the first-person camera, around its line of sight.
struct Roll {
    std::optional<Drovix::Curve> Curve;
    float Angle = 0;
    Times::Duration Duration;
};
FIELDS(Roll, Curve, Angle, Duration)
void ShakeCamera(Contexts& p_role, const Roll& p_roll);

}
