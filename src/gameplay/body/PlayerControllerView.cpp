#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/PlayerController.h"
#include "engine/Part.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "gameplay/body/PlayerShape.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Controls {

/// The moves of this tick. State of a role.
struct PlannedMoves {
    std::vector<Engine::CharacterController::Attempt> Attempts;
    std::vector<uint32_t> Players;  ///< of the attempts, in the same order
};

/// Plans the tick's move with the character controller of its object, which has the shape of the object's capsule. The
/// move depends only on values on the entity, so that a replay of the tick ends in the same place.
class PlayerControllerView final : public Views::ObjectView<GameEntity>, public Views::IPostPhysicsListener {
    void PostPhysicsUpdate() override {
        const GameEntity& player = Entity();
        // This comes first, because a client asks hundreds of players whom it doesn't simulate.
        if (!player.Is<Networking::Snapshots::Authority>() || !m_controller || !m_capsule) return;
        if (!player.Has<PlayerController>() || !player.Has<PlayerControllerMovement>()) return;
        if (!player.Has<Transforms::Position>() || !player.Has<Transforms::Rotation>()) return;

        m_controller->Set(ShapeOf(Role(), player, m_capsule->Get().Radius, m_capsule->Get().Height));
        m_controller->SetGrounded(player.Is<PlayerControllerGrounded>());

        Owner().SetLocalPosition(player.Get<Transforms::Position>().Value);
        auto& [attempts, players] = Role().State<PlannedMoves>();
        attempts.push_back({&*m_controller, WayOf(player, Role().game.Unique<Times::Time>().Dt)});
        players.push_back(player.Get<Id>().Value);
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

/// Tries all moves at once, and reports where they end. The objects follow their entities later.
struct PlayerMover : DrovSystem {
    void Execute() {
        auto& [attempts, players] = Role().State<PlannedMoves>();
        Engine::CharacterController::TryAll(attempts);
        const float seconds = Game().Unique<Times::Time>().Dt;
        for (size_t i = 0; i < attempts.size(); ++i) {
            const auto& [controller, way, end, isGrounded] = attempts[i];
            const Vector3 from = controller->Owner().LocalPosition();
            CreateCommand<PlayerControllerMoved>(Role(), {end, isGrounded, (end - from) / seconds}, players[i]);
        }
        attempts.clear();
        players.clear();
    }
};

}

LISTED(Controls::PlayerControllerView)
SCHEDULED(Controls::PlayerMover)
