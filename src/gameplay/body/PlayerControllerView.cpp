#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/views/Listed.h"
#include "data/body/PlayerController.h"
#include "engine/Part.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "gameplay/body/PlayerShape.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Controls {

/// Tries the tick's move with the character controller of its object, which has the shape of the object's capsule.
/// Reports where the move ends. The move depends only on values on the entity, so that a replay of the tick ends in the
/// same place.
class PlayerControllerView final : public Views::ObjectView<GameEntity>, public Views::IPostPhysicsListener {
    void PostPhysicsUpdate() override {
        const GameEntity& player = Entity();
        // This comes first, because a client asks hundreds of players whom it doesn't simulate.
        if (!player.Is<Networking::Snapshots::Authority>() || !m_controller || !m_capsule) return;
        if (!player.Has<PlayerController>() || !player.Has<PlayerControllerMovement>()) return;
        if (!player.Has<Transforms::Position>() || !player.Has<Transforms::Rotation>()) return;

        m_controller->Set(ShapeOf(Role(), player, m_capsule->Get().Radius, m_capsule->Get().Height));
        m_controller->SetGrounded(player.Is<PlayerControllerGrounded>());

        const float seconds = Role().game.Unique<Times::Time>().Dt;
        const Vector3 from = player.Get<Transforms::Position>().Value;
        Owner().SetLocalPosition(from);
        m_controller->Move(WayOf(player, seconds));
        const Vector3 to = Owner().LocalPosition();
        // Put the object back: the handler will move the entity, and the object follows it.
        Owner().SetLocalPosition(from);
        CreateCommand<PlayerControllerMoved>(Role(), {to, m_controller->IsGrounded(), (to - from) / seconds},
                                             player.Get<Id>().Value);
    }

    Vector3 WayOf(const GameEntity& p_player, float p_seconds) const {
        const PlayerController& settings = p_player.Get<PlayerController>();
        const auto& [movement, isJumping] = p_player.Get<PlayerControllerMovement>();
        const Vector3 steered = Owner().WorldRotation() * movement;
        if (isJumping) return steered + UP * (settings.JumpVelocity * p_seconds);
        if (p_player.Is<PlayerControllerGrounded>())
            return steered + UP * (settings.GroundedVerticalVelocity * p_seconds);

        const Vector3 drift = p_player.GetOrDefault<PlayerControllerVelocity>().Velocity * p_seconds;
        Vector3 way = Lerp(drift, steered, settings.AirControl);
        way.Y = drift.Y + settings.Gravity * p_seconds * p_seconds;
        return way;
    }

    Part<Engine::CharacterController> m_controller{*this};
    Part<Engine::CapsuleCollider> m_capsule{*this};
};

}

LISTED(Controls::PlayerControllerView)
