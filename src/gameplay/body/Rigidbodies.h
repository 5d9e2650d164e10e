#pragma once
#include "data/body/Physics.h"
#include "ecs/Fwd.h"

namespace Drovix::Physics {

/// The body of the entity, or of its nearest parent that has one. Null when there is none.
const Rigidbody* BodyAbove(GameContext& p_game, const GameEntity& p_entity);

}
