// How characters walk.
#pragma once
#include "engine/Component.h"
#include "engine/Math.h"

namespace Drovix::Engine {

struct CharacterControllerSettings {
    float SlopeLimit = 45;           ///< degrees: the character slides down steeper slopes
    float StepOffset = 0.3f;         ///< lower obstacles don't stop the character
    float SkinWidth = 0.08f;         ///< the gap that the character keeps from everything
    float MinMoveDistance = 0.001f;  ///< shorter moves are ignored
    Vector3 Center;
    float Radius = 0.5f;
    float Height = 2;  ///< of the upright capsule, with both ends
};
FIELDS(CharacterControllerSettings, SlopeLimit, StepOffset, SkinWidth, MinMoveDistance, Center, Radius, Height)

/// Moves its object as an upright capsule among the solid colliders of its world, without any force. Queries and other
/// characters don't see the controller itself: put a collider beside it. Colliders on its object and below don't stop
/// it.
class CharacterController final : public ComponentWith<CharacterControllerSettings> {
public:
    using ComponentWith::ComponentWith;

    /// Moves the object along a way in the world as far as possible: it climbs steps and slopes, and slides along
    /// walls.
    void Move(Vector3 p_way);
    /// True when the last Move ended on ground that a character can stand on.
    bool IsGrounded() const { return m_isGrounded; }
    /// For a move that is made again from an earlier state: only a character that stands on the ground climbs steps.
    void SetGrounded(bool p_isGrounded) { m_isGrounded = p_isGrounded; }

protected:
    void OnAwake() override;

private:
    bool m_isGrounded = false;
};

}
