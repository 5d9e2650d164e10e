#pragma once
#include "core/systems/Contexts.h"
#include "core/views/ViewsManager.h"
#include "engine/Layers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix {

/// The physics world of a role. Game code uses no other world, so that a server never hits an object that only players
/// see.
///
///     const auto hit = DrovPhysics(Role()).Raycast(eyes, direction, range, {layers});
///     GameEntity* target = hit ? Views::EntityBehind<GameEntity>(hit->Collider->Owner()) : nullptr;
inline Engine::PhysicsWorld& DrovPhysics(Contexts& p_role) {
    return p_role.State<Views::ViewsManager>().PhysicsScene();
}

/// The first thing that a ray meets, if it is on one of the success layers. Anything in front of such a thing hides it.
inline auto Raycast(Contexts& p_role, Vector3 p_origin, Vector3 p_direction, float p_distance, LayerMask p_layers,
                    LayerMask p_successLayers) {
    auto hit = DrovPhysics(p_role).Raycast(p_origin, p_direction, p_distance, {p_layers});
    if (hit && !p_successLayers.Contains(hit->Collider->Owner().Layer())) hit.reset();
    return hit;
}
inline auto Raycast(Contexts& p_role, Vector3 p_origin, Vector3 p_direction, float p_distance, LayerMask p_layers,
                    int32_t p_successLayer) {
    const LayerMask success{p_successLayer >= 0 && p_successLayer < 32 ? 1 << p_successLayer : 0};
    return Raycast(p_role, p_origin, p_direction, p_distance, p_layers, success);
}
inline auto Raycast(Contexts& p_role, Vector3 p_origin, Vector3 p_direction, float p_distance, LayerMask p_layers,
                    std::string_view p_successLayer) {
    return Raycast(p_role, p_origin, p_direction, p_distance, p_layers, Engine::LayerNamed(p_successLayer));
}

}
