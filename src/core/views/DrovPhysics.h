#pragma once
#include "core/systems/Contexts.h"
#include "core/views/ViewsManager.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix {

/// The physics world of a role: the game asks no other, so that a server never hits what only its players see.
///
///     const auto hit = DrovPhysics(Role()).Raycast(eyes, direction, range, {layers});
///     GameEntity* target = hit ? Views::EntityBehind<GameEntity>(hit->Collider->Owner()) : nullptr;
inline Engine::PhysicsWorld& DrovPhysics(Contexts& p_role) { return p_role.Views->PhysicsScene(); }

}
