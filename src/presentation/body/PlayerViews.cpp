// Views of a player's body on clients.
#include <cmath>

#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/loop/GameUpdate.h"
#include "core/views/Listed.h"
#include "data/avatars/Animation.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Following.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "engine/RareUpdates.h"
#include "engine/ShownPoses.h"
#include "gameplay/body/TransformsUtil.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/body/Looking.h"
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
        Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
        const EJumpState state = StateNow();
        if (std::exchange(m_currentJumpState, state) == state) return;
        if (Animations::CharacterAnimator* animator = Animations::AnimatorOf(Owner())) {
            animator->SetJumpState(state);
            if (state == EJumpState::Grounded) animator->PlayOnce(Get().ImpactEmote);
        }
        if (state != EJumpState::Falling)
            Audio::AudioManager::PlayIfHeard(state == EJumpState::Jumping ? Get().JumpSound : Get().ImpactSound,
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

/// Turns the local player's body and eyes by what the hand has done since the last tick. Only the objects turn, and the
/// next tick puts them back.
class PlayerControllerExtrapolation final : public ViewOf<GameEntity> {
    void OnUpdate() override {
        if (!IsLinked() || !Role().IsClient()) return;
        if (!Entity().Is<Players::LocalPlayer>()) return Engine::PauseUpdates(0.2f);
        const Engine::Camera* camera = Cameras::PlayerCamera::Instance.Get();
        const GameEntity* lens = Role().game.UniqueEntity<Cameras::FPSCamera>();
        if (!camera || !lens || !lens->Has<Transforms::Rotation>() || !Entity().Has<Transforms::Rotation>()) return;
        const Quaternion body = Entity().Get<Transforms::Rotation>().Value;
        const Quaternion eyes = lens->Get<Transforms::Rotation>().Value;
        NoteTick({Transforms::TransformsUtil::ClampAngle180(eyes.EulerAngles().X), body.EulerAngles().Y});

        const ControlsUtility::SwipeRotations coming = ComingTurn(Role(), Entity());
        const float toCome = 1 - GameUpdate::Instance()->ShownShare();
        const auto yaw = Quaternion::FromAxisAngle(UP, coming.Yaw - toCome * m_others.Yaw);
        const auto pitch = Quaternion::FromAxisAngle(RIGHT, coming.Pitch - toCome * m_others.Pitch);
        Engine::ShownPoses::Turn(Owner(), yaw * body);
        // A camera that looks back at the player does not nod with the head.
        const auto* head = lens->TryGet<Transforms::FollowRotation>();
        const bool isInHead = !head || head->Offset == Quaternion::IDENTITY;
        Engine::ShownPoses::Turn(camera->Owner(), isInHead ? eyes * pitch : eyes);
    }

    /// Recoil, aim assist and corrections of the server turn the player too. These turns are drawn between the ticks.
    void NoteTick(ControlsUtility::SwipeRotations p_now) {
        constexpr float LARGEST = 20;  // in one tick. More is a jump to another place
        const uint32_t tick = TimeHelpers::Now(Role());
        if (std::exchange(m_tick, tick) == tick) return;
        const auto byHand = std::exchange(Role().State<Looking>().ByTicks, {});
        const auto byOthers = [](float p_from, float p_to, float p_byHand) {
            const float turn = std::remainder(p_to - p_from - p_byHand, 360.f);
            return std::abs(turn) < LARGEST ? turn : 0;
        };
        m_others = {byOthers(m_last.Pitch, p_now.Pitch, byHand.Pitch), byOthers(m_last.Yaw, p_now.Yaw, byHand.Yaw)};
        m_last = p_now;
    }

    uint32_t m_tick = 0;
    ControlsUtility::SwipeRotations m_last;    ///< the angles of eyes and body after the last tick
    ControlsUtility::SwipeRotations m_others;  ///< how far they turned in the last tick without the hand
};

}

LISTED(Controls::PlayerControllerJumpView)
LISTED(Controls::PlayerControllerExtrapolation)
