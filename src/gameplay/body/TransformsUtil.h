#pragma once
#include "ecs/Fwd.h"
#include "engine/Math.h"

namespace Drovix::Transforms {

/// Degrees that a head can look up or down.
inline constexpr float MAX_PITCH = 80;

namespace TransformsUtil {

/// Puts it there and forgets where it was, so that the jump is never taken for movement.
void SetTransform(GameEntity& p_entity, Vector3 p_position, Quaternion p_rotation);

float ClampAngle180(float p_degrees);  ///< the same angle from -180 to 180
float ClampAngle360(float p_degrees);  ///< the same angle from 0 to 360

}

}
