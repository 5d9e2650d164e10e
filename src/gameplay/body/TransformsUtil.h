#pragma once
#include "ecs/Fwd.h"
#include "engine/Math.h"

namespace Drovix::Transforms {

/// Degrees that a head can look up or down.
inline constexpr float MAX_PITCH = 80;

namespace TransformsUtil {

/// Moves the entity and deletes its saved places, so that nothing takes the jump for a movement.
void SetTransform(GameEntity& p_entity, Vector3 p_position, Quaternion p_rotation);

float ClampAngle180(float p_degrees);  ///< the same angle from -180 to 180
float ClampAngle360(float p_degrees);  ///< the same angle from 0 to 360

}

}
