// Contacts of colliders, as components are told of them.
#pragma once
#include <cstdint>
#include <span>

#include "engine/ContactPoint.h"

namespace Drovix::Engine {

class Collider;

enum class EContactStatus : uint8_t { Enter, Stay, Exit };

/// Two colliders that began to touch, still touch or no longer touch after a step. The components of both sides are
/// told. Solid colliders report contacts when one of the two belongs to a dynamic rigid body, triggers when one of the
/// two belongs to a rigid body or a character controller. Each Enter is followed by an Exit, which comes outside of a
/// step when one of the two is disabled or destroyed.
struct Contact {
    Collider& Own;
    Collider& Other;
    EContactStatus Status;
    bool IsTrigger;                        ///< one of the two is a trigger
    std::span<const ContactPoint> Points;  ///< normals point towards Own. Empty for a trigger, and for Exit
};

}
