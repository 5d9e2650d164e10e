// What components hear when colliders touch.
#pragma once
#include <cstdint>
#include <span>

#include "engine/ContactPoint.h"

namespace Drovix::Engine {

class Collider;

enum class EContactStatus : uint8_t { Enter, Stay, Exit };

/// Two colliders that began to touch, still touch or no longer touch after a step. Both sides hear it.
/// Solid colliders report when one of them belongs to a dynamic rigid body, a trigger when one of the two belongs to a
/// rigid body or a character controller. Each Enter has its Exit, which comes outside of a step when one of the two is
/// disabled or destroyed.
struct Contact {
    Collider& Own;
    Collider& Other;
    EContactStatus Status;
    bool IsTrigger;                        ///< one of the two is a trigger
    std::span<const ContactPoint> Points;  ///< normals point towards Own. None for a trigger and at the end
};

}
