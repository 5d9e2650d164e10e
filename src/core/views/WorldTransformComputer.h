// The places of entities in the world, computed from their components alone: the same in every role, with or without
// views. A null entity is the origin. Main thread only.
#pragma once
#include "ecs/ContextOf.h"
#include "engine/Matrix.h"

namespace Drovix::WorldTransformComputer {

/// Zero for an entity without a position, whatever its parent.
Vector3 GetWorldPosition(const GameEntity* p_entity);
/// Identity for an entity without a rotation, whatever its parent.
Quaternion GetWorldRotation(const GameEntity* p_entity);

struct WorldTransform {
    Vector3 Position;
    Quaternion Rotation = Quaternion::IDENTITY;
};
/// An entity without a position or a rotation is where its parent is.
WorldTransform GetWorldTransform(const GameEntity* p_entity);

Matrix LocalToWorld(const GameEntity* p_entity);
Matrix WorldToLocal(const GameEntity* p_entity);
/// Turns a place in the world into the value for the entity's position.
Matrix ParentWorldToLocal(const GameEntity* p_entity);

}
