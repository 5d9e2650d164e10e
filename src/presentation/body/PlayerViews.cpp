// Views of a player's body on clients.
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/loop/GameUpdate.h"
#include "core/views/Listed.h"
#include "data/avatars/Animation.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "engine/physics/CharacterController.h"
#include "gameplay/body/ControlsUtility.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Controls {

using Animations::EJumpState;

/// A nod of the first-person camera.
struct Shake {
    Drovix::Curve Curve;
    float Angle = 0;
    Times::Duration Duration;
};
FIELDS(Shake, Curve, Angle, Duration)

struct JumpShakes {
    Shake Jump, Impact;
    std::string ImpactEmote = "FallImpact";
    AssetReference JumpSound, ImpactSound;
};
FIELDS(JumpShakes, Jump, Impact, ImpactEmote, JumpSound, ImpactSound)

class PlayerControllerJumpView final : public GameView<JumpShakes> {
    void OnUpdate() override {
        if (!IsLinked()) return;
        const EJumpState state = StateNow();
        if (std::exchange(m_currentJumpState, state) == state) return;
        if (Animations::CharacterAnimator* animator = Animations::AnimatorOf(Owner())) {
            animator->SetJumpState(state);
            if (state == EJumpState::Grounded) animator->PlayOnce(Get().ImpactEmote);
        }
        if (state != EJumpState::Falling)
            Audio::AudioManager::Play(state == EJumpState::Jumping ? Get().JumpSound : Get().ImpactSound,
                                      Owner().WorldPosition());
        if (!Entity().Is<Players::LocalPlayer>()) return;
        if (state == EJumpState::Jumping) ShakeCamera(Get().Jump);
        if (state == EJumpState::Grounded) ShakeCamera(Get().Impact);
    }

    /// Below a metre a second, a small step doesn't count as a fall, and a jump is not over yet.
    EJumpState StateNow() const {
        using enum EJumpState;
        if (Entity().Is<PlayerControllerGrounded>() || !Entity().Has<PlayerControllerVelocity>()) return Grounded;
        const float rise = Entity().Get<PlayerControllerVelocity>().Velocity.Y;
        if (rise > 0) return rise > 1 || m_currentJumpState == Jumping ? Jumping : Grounded;
        return rise < -1 || m_currentJumpState != Grounded ? Falling : Grounded;
    }

    void ShakeCamera(const Shake& p_shake) const {
        if (GameEntity* camera = Role().game.UniqueEntity<Cameras::FPSCamera>())
            camera->Replace<Cameras::CameraShake>(
                {{p_shake.Curve}, {p_shake.Angle, 0, 0}, TimeHelpers::Now(Role()), p_shake.Duration});
    }

    EJumpState m_currentJumpState = EJumpState::Grounded;
};

/// In a frame between two ticks, the player's own body moves on by half a tick. Only the objects move, and the next
/// tick puts them back.
class PlayerControllerExtrapolation final : public ViewOf<GameEntity> {
    void OnLateUpdate() override {
        const GameUpdate* loop = GameUpdate::Instance();
        if (!loop || loop->IsLogicUpdate || !IsLinked() || !Role().IsClient()) return;
        if (!Entity().Is<Networking::Snapshots::Authority>()) return;
        Move(loop->TickDurationSeconds / 2);
        Turn();
    }

    void Move(float p_seconds) {
        // Without a movement the controller doesn't run, and nothing would put the object back.
        if (m_controller && Entity().Has<PlayerControllerMovement>() && Entity().Has<PlayerControllerVelocity>())
            m_controller->Move(Entity().Get<PlayerControllerVelocity>().Velocity * p_seconds);
    }

    void Turn() {
        const Engine::Camera* camera = Cameras::PlayerCamera::Instance.Get();
        if (!camera || !Entity().Is<Swipping>() || !Entity().Has<SwipeBuffer>()) return;
        const auto& swipes = *Entity().Get<SwipeBuffer>().Buffer;
        // Assume that the finger stops now, because players would see it if the view turned too far and back.
        Vector2 expected;
        for (const Vector2 swipe : swipes) expected += swipe / static_cast<float>(swipes.Count() + 1);
        const auto turn = ControlsUtility::TryGetSwipeRotations(Entity(), expected);
        if (!turn) return;
        Owner().SetWorldRotation(Quaternion::FromAxisAngle(UP, turn->Yaw / 2) * Owner().WorldRotation());
        Engine::Object& eyes = camera->Owner();
        eyes.SetLocalRotation(eyes.LocalRotation() * Quaternion::FromAxisAngle(RIGHT, turn->Pitch / 2));
        // The components are replaced by themselves, so that their views put the objects back in the next tick, even if
        // that tick turns nothing. That happens when the finger has stopped, or when the head is at its limit. It
        // matters because the controller walks in the direction of the body's object.
        for (GameEntity* entity : {&Entity(), Role().game.UniqueEntity<Cameras::FPSCamera>()})
            if (entity && entity->Has<Transforms::Rotation>()) entity->Put(entity->Share<Transforms::Rotation>());
    }

    OptionalPart<Engine::CharacterController> m_controller{*this};
};

}

LISTED(Controls::PlayerControllerJumpView)
LISTED(Controls::PlayerControllerExtrapolation)
