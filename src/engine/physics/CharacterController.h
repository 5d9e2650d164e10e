// How characters walk.
#pragma once
#include <span>

#include "engine/Component.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Engine {

struct CharacterControllerSettings {
    float SlopeLimit = 45;           ///< degrees: the character slides down steeper slopes
    float StepOffset = 0.3f;         ///< lower obstacles don't stop the character
    float SkinWidth = 0.08f;         ///< the gap that the character keeps from everything
    float MinMoveDistance = 0.001f;  ///< shorter moves are ignored
    Vector3 Center;
    float Radius = 0.5f;
    float Height = 2;         ///< of the upright capsule, with both ends
    LayerMask Obstacles{-1};  ///< no other layer is in its way, or can push it
    LayerMask Pushers{-1};    ///< obstacles of other layers move into the character and leave it where it is
};
FIELDS(CharacterControllerSettings, SlopeLimit, StepOffset, SkinWidth, MinMoveDistance, Center, Radius, Height,
       Obstacles, Pushers)

/// Moves its object as an upright capsule among the solid colliders of its world, without any force. Queries and other
/// characters don't see the controller itself: put a collider beside it. Colliders on its object and below don't stop
/// it. A collider of the layers `Pushers` that moves into the character pushes it, but never through another one. All
/// others pass through it.
class CharacterController final : public ComponentWith<CharacterControllerSettings> {
public:
    using ComponentWith::ComponentWith;

    /// Moves the object along a way in the world as far as possible: it climbs steps and slopes, and slides along
    /// walls.
    void Move(Vector3 p_way);

    struct Attempt {
        CharacterController* Who = nullptr;
        Vector3 Way;
        Vector3 End;  ///< of the object, in the frame of its parent
        bool IsGrounded = false;
    };
    /// Finds out where each Move would end while everything else stays where it is. Moves no object. Works on several
    /// threads, but the results don't depend on that.
    static void TryAll(std::span<Attempt> p_attempts);

    /// True when nothing is above the object at a place in the world, up to the top of that shape and its skin. Try
    /// this before the capsule becomes higher.
    bool HasRoom(Vector3 p_place, const CharacterControllerSettings& p_shape) const;
    /// True when the last Move ended on ground that a character can stand on.
    bool IsGrounded() const { return m_isGrounded; }
    /// For a move that is made again from an earlier state: only a character that stands on the ground climbs steps.
    void SetGrounded(bool p_isGrounded) { m_isGrounded = p_isGrounded; }

protected:
    void OnAwake() override;

private:
    void Try(Attempt& p_attempt) const;

    bool m_isGrounded = false;
};

}
