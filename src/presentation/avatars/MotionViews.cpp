// Shows how a character turns and walks, and plays its steps.
#include <cmath>

#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/views/BetweenTicks.h"
#include "core/views/Listed.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "engine/Loop.h"
#include "engine/RareUpdates.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Avatars {

using Transforms::Rotation;

/// Turns the avatar's own object.
class AvatarRotationView final : public ViewOf<GameEntity> {
    static float Wrapped(float p_degrees) { return std::remainder(p_degrees, 360.f); }

    // The view looks in each frame, because turns are shown between ticks. So it needn't hear of changes: hundreds of
    // players turn in every tick.
    void OnUpdate() override {
        auto* animator = IsLinked() ? m_avatarAnimator.Get() : nullptr;
        if (!animator || !Entity().Has<Rotation>()) return;
        animator->RotationType = Entity().GetOrDefault<AvatarRotation>().RotationType;
        if (animator->RotationType != EAvatarRotation::None) Turn(*animator);
        // This comes after the turn. An object whose place was asked for takes longer to turn, because all objects
        // below it must hear of that.
        Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
    }

    void Turn(Animation::AvatarAnimator& p_animator) {
        const EAvatarRotation type = p_animator.RotationType;
        const Quaternion rotation = m_body.Show(Now(), Entity().Get<Rotation>().Value);
        const Vector3 angles = rotation.EulerAngles();
        p_animator.XRotation =
            type == EAvatarRotation::Body ? 0 : m_pitch.Show(Now(), Wrapped(angles.X + PitchOfHead()));
        p_animator.YRotation = type == EAvatarRotation::Neck ? Wrapped(angles.Y) : 0;
        Owner().SetLocalRotation(type == EAvatarRotation::Body   ? rotation
                                 : type == EAvatarRotation::Neck ? Quaternion::IDENTITY
                                                                 : Quaternion::FromAxisAngle(UP, angles.Y));
    }

    void Initialize() override { m_head = {}; }
    float PitchOfHead() {
        if (Entity().Is<Custo::InAvatarCustomization>()) return 0;
        if (!m_head) {
            GameEntity* head = Role().game.Find<Indices::PlayerHead>(Entity().Get<Id>().Value);
            if (head) m_head = EntityHandle(*head);
        }
        const GameEntity* head = m_head.Get();
        return head ? head->GetOrDefault<Rotation>().Value.EulerAngles().X : 0;
    }

    OptionalPart<Animation::AvatarAnimator> m_avatarAnimator{*this};
    EntityHandle<GameEntity> m_head;
    Views::BetweenTicks<Quaternion> m_body;
    Views::BetweenTicks<float> m_pitch;
};

}

namespace Drovix::Animations {

/// Motion changes only in ticks, so the animation follows it smoothly.
class MotionView final : public ViewOf<GameEntity> {
    static constexpr float FOLLOWING = 5;    ///< shares of the difference a second
    static constexpr float UNSEEN = 0.001f;  ///< metres a tick

    void OnUpdate() override {
        CharacterAnimator* animator = IsLinked() && m_container ? m_container->GetCharacterAnimator() : nullptr;
        if (!animator) return;
        const Vector3 target = Entity().GetOrDefault<Motion>().Value;
        const Vector3 now = animator->GetMotion();
        const double time = Engine::GameTime();
        const auto passed = static_cast<float>(time - std::exchange(m_lookedAt, time));
        Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
        if (now == target) return;
        const bool isThere = Distance(now, target) < UNSEEN;
        animator->SetMotion(isThere ? target : Lerp(now, target, std::min(passed * FOLLOWING, 1.f)));
    }

    double m_lookedAt = 0;
    OptionalPart<IAnimatorContainer> m_container{*this};
};

struct FootstepSettings {
    AssetReference FootstepSoundAsset;
    Curve SideCurve, ForwardCurve;  ///< from metres a tick to seconds between two steps
};
FIELDS(FootstepSettings, FootstepSoundAsset, SideCurve, ForwardCurve)

/// This looks in every frame, because a steady walk causes no events.
class MotionAudioView final : public GameView<FootstepSettings> {
    void OnUpdate() override {
        const Motion* motion = IsLinked() ? Entity().TryGet<Motion>() : nullptr;
        if (!motion || IsInTheAir()) return;
        Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
        const Vector2 way{std::abs(motion->Value.X), std::abs(motion->Value.Z)};
        if (way.Length() < 0.01f) return m_nextFootstep.reset();
        if (m_nextFootstep && Engine::GameTime() < *m_nextFootstep) return;
        if (m_nextFootstep) Audio::AudioManager::PlayIfHeard(Get().FootstepSoundAsset, Owner().WorldPosition());
        const float side = Get().SideCurve.Evaluate(way.X), forward = Get().ForwardCurve.Evaluate(way.Y);
        m_nextFootstep = Engine::GameTime() + Lerp(forward, side, way.X / way.Length());
    }

    bool IsInTheAir() const {
        return Entity().Has<Controls::PlayerController>() && !Entity().Is<Controls::PlayerControllerGrounded>();
    }

    std::optional<double> m_nextFootstep;
};

}

LISTED(Avatars::AvatarRotationView)
LISTED(Animations::MotionView)
LISTED(Animations::MotionAudioView)
