#pragma once
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix {

/// The point at which two colliders touch, in the world.
struct ContactPoint {
    Vector3 Point;
    Vector3 Normal;
    friend constexpr bool operator==(const ContactPoint&, const ContactPoint&) = default;
};
FIELDS(ContactPoint, Point, Normal)

}
