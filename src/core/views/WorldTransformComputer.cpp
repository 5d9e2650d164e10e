/*
 * Composes an entity's pose with those of its ancestors, from the nearest parent upwards, until an
 * entity has no parent. The matrix functions build on the same walk, and nothing is kept between
 * calls, so a changed component shows in the next result.
 */
#include "core/views/WorldTransformComputer.h"

#include <stdexcept>

#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "engine/Failure.h"

namespace Drovix::WorldTransformComputer {

using Transforms::Position;
using Transforms::Rotation;

static const GameEntity* ParentOf(const GameEntity& p_entity) {
    const auto* parent = p_entity.TryGet<Parent>();
    return parent ? static_cast<GameContext&>(p_entity.Owner()).Find<Indices::Id>(parent->Id) : nullptr;
}

static WorldTransform ValuesOf(const GameEntity& p_entity) {
    return {p_entity.GetOrDefault<Position>().Value, p_entity.GetOrDefault<Rotation>().Value};
}

static void LogCircle(const GameEntity& p_entity) {
    // The exception is only built to carry the text to the log and is never thrown, so the caller
    // still gets a pose.
    const std::runtime_error circle("More than " + std::to_string(MAX_PARENTS) + " parents above " + p_entity.ToText() +
                                    ": the rest is ignored");
    Engine::LogFailure("WorldTransformComputer", std::make_exception_ptr(circle));
}

/// Turns a pose in the frame of the entity's parent into a pose in the world.
static WorldTransform ToWorld(const GameEntity& p_entity, WorldTransform p_local) {
    const GameEntity* parent = ParentOf(p_entity);
    for (int level = 0; parent; ++level, parent = ParentOf(*parent)) {
        // Reached only if a further parent exists after MAX_PARENTS were applied, so a chain of
        // exactly that length logs nothing. Without this exit, two entities that are each other's
        // parent would loop forever.
        if (level == MAX_PARENTS) {
            LogCircle(p_entity);
            break;
        }
        const auto [position, rotation] = ValuesOf(*parent);
        // The rotation must come before the shift: with a parent at (10, 0, 0) turned 180 degrees
        // about y, a local (1, 0, 0) becomes (-1, 0, 0), then (9, 0, 0).
        p_local = {position + rotation * p_local.Position, rotation * p_local.Rotation};
    }
    return p_local;
}

Vector3 GetWorldPosition(const GameEntity* p_entity) {
    return p_entity && p_entity->Has<Position>() ? GetWorldTransform(p_entity).Position : Vector3();
}

Quaternion GetWorldRotation(const GameEntity* p_entity) {
    return p_entity && p_entity->Has<Rotation>() ? GetWorldTransform(p_entity).Rotation : Quaternion::IDENTITY;
}

WorldTransform GetWorldTransform(const GameEntity* p_entity) {
    return p_entity ? ToWorld(*p_entity, ValuesOf(*p_entity)) : WorldTransform();
}

Matrix LocalToWorld(const GameEntity* p_entity) {
    const auto [position, rotation] = GetWorldTransform(p_entity);
    return Matrix::From(position, rotation);
}

Matrix WorldToLocal(const GameEntity* p_entity) { return LocalToWorld(p_entity).Inverse(); }

// Without a parent this is the identity, so a place in the world is already the entity's position.
Matrix ParentWorldToLocal(const GameEntity* p_entity) { return WorldToLocal(p_entity ? ParentOf(*p_entity) : nullptr); }

}
