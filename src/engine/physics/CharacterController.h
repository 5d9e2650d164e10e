// How characters walk.
#pragma once
#include "engine/Component.h"
#include "engine/Math.h"

namespace Drovix::Engine {

struct CharacterControllerSettings {
    float SlopeLimit = 45;           ///< degrees: it slides down what is steeper
    float StepOffset = 0.3f;         ///< what is lower doesn't stop it
    float SkinWidth = 0.08f;         ///< how far it stays away from everything
    float MinMoveDistance = 0.001f;  ///< shorter moves are ignored
    Vector3 Center;
    float Radius = 0.5f;
    float Height = 2;  ///< of an upright capsule, with both ends
};
FIELDS(CharacterControllerSettings, SlopeLimit, StepOffset, SkinWidth, MinMoveDistance, Center, Radius, Height)

/// Moves its object as an upright capsule among the solid colliders of its world, without any force. Others don't see
/// the controller itself: put a collider beside it. Colliders of its object and below it don't stop it.
class CharacterController final : public ComponentWith<CharacterControllerSettings> {
public:
    using ComponentWith::ComponentWith;

    /// Goes that way in the world as far as it can: climbs steps and slopes, slides along walls.
    void Move(Vector3 p_way);
    /// The last Move ended on something that it can stand on.
    bool IsGrounded() const { return m_isGrounded; }
    /// Only who stands climbs steps. For a move that is made again from an earlier state.
    void SetGrounded(bool p_isGrounded) { m_isGrounded = p_isGrounded; }

protected:
    void OnAwake() override;

private:
    bool m_isGrounded = false;
};

}
