#include "gameplay/body/TransformsUtil.h"

#include <cmath>

#include "data/body/Transforms.h"
#include "ecs/Entity.h"

namespace Drovix::Transforms::TransformsUtil {

template <class... T>
static void RemovePresent(GameEntity& p_entity) {
    (p_entity.TryRemove<T>(), ...);
}

void SetTransform(GameEntity& p_entity, Vector3 p_position, Quaternion p_rotation) {
    p_entity.Replace<Position>({p_position});
    p_entity.Replace<Rotation>({p_rotation});
    // A shot at the place that the entity has left must not hit it at the new one.
    RemovePresent<LastPosition, LastRotation, LastWorldPosition, LastWorldRotation, PositionBuffer>(p_entity);
}

/// There is no loop here, because subtracting 360 from a huge float doesn't change it.
static float TurnInto(float p_degrees, float p_min) {
    const float max = p_min + 360;
    if (p_degrees > max) return p_degrees - 360 * std::ceil((p_degrees - max) / 360);
    if (p_degrees < p_min) return p_degrees + 360 * std::ceil((p_min - p_degrees) / 360);
    return p_degrees;
}

float ClampAngle180(float p_degrees) { return TurnInto(p_degrees, -180); }
float ClampAngle360(float p_degrees) { return TurnInto(p_degrees, 0); }

}
