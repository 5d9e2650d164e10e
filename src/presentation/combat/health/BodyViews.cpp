// Shows how other entities flinch when they are hit, and how they fall or explode when they are knocked out.
#include "core/views/SimplePool.h"
#include "data/combat/Health.h"
#include "engine/RareUpdates.h"
#include "engine/animation/Animator.h"
#include "engine/render/Particles.h"
#include "engine/tweens/Tweens.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/combat/Effects.h"
#include "presentation/ui/widgets/LinkedTween.h"

namespace Drovix::Combat::Damages {

using namespace CombatViews;
using Animations::AnimatorOf;
using Animations::CharacterAnimator;

// Turns a reported hit into a flinch of the victim's body. It shows nothing for the viewer's own
// character, nor while there is no Player().
class CharacterDamageTakenView final : public ViewOf<GameEntity, DamageTaken> {
    void OnChanged(GameEntity& p_victim, const DamageTaken& p_hit) override {
        CharacterAnimator* body = Player() && Player() != &p_victim ? AnimatorOf(Owner()) : nullptr;
        if (!body || !body->BodyAnimator()) return;
        // Points back to where the hit came from, as seen from the body. For an unrotated body and
        // a Direction of (0, 0, 1), GetHit receives 0 and -1; the height is dropped.
        const Vector3 from = body->BodyAnimator()->Owner().WorldRotation().Inverse() * -p_hit.Direction;
        body->GetHit(from.X, from.Z);
    }
};

struct KnockedOutSettings {
    ObjectReference Particles;  ///< around the head
};
FIELDS(KnockedOutSettings, Particles)

/// This looks in each frame while the entity is knocked out, because its body may appear later, or be replaced.
class KnockedOutView final : public GameView<KnockedOutSettings> {
    void Initialize() override { Effects::Preload(Get().Particles.RuntimeKey()); }

    void OnLateUpdate() override {
        if (!IsLinked() || Entity().Is<LocalPlayer>()) return;
        // An entity that dies after a knock-out stays on the ground.
        if (!Entity().Has<KnockedOut>() && (Entity().Is<Alive>() || !m_fallen)) {
            // Only this idle branch pauses updates. During a knock-out each frame counts, because
            // the particles follow the head.
            Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
            return StandUp();
        }
        CharacterAnimator* body = m_container ? m_container->GetCharacterAnimator() : nullptr;
        if (!body) return;
        // True once for each new body. The avatar and head of the old body must not be kept, or
        // the particles would stay with it.
        if (std::exchange(m_fallen, body).Get() != body) {
            body->SetDead(true);
            m_avatar = body->Owner().Find<Avatars::AvatarRenderer>();
            m_head = {};
        }
        if (!m_head && m_avatar) {
            m_head = m_avatar->Skeleton().ObjectOf(Avatars::Skeleton::HEAD_BONE_NAME);
            if (m_avatar->BodyAnimator()) m_avatar->BodyAnimator()->LeavesJoints = false;
        }
        if (!m_head) return;
        if (!m_particles) m_particles = Effects::Spawn(Get().Particles, m_head->WorldPosition());
        if (m_particles) m_particles->SetWorldPosition(m_head->WorldPosition());
    }

    void OnUnlinked() override { StandUp(); }
    // Runs on each idle update, so it must bear repetition: after the first call m_fallen is empty
    // and no body is touched.
    void StandUp() {
        m_particles.End();
        if (m_fallen) std::exchange(m_fallen, {})->SetDead(false);
    }

    OptionalPart<Animations::IAnimatorContainer> m_container{*this};
    // Also the mark that this view laid a body down: while it is set, losing KnockedOut without
    // being Alive does not end the fall.
    Ref<CharacterAnimator> m_fallen;
    Ref<Avatars::AvatarRenderer> m_avatar;  // of the same body
    Ref<Object> m_head;                     // the bone; empty when the body was replaced
    Views::UntilUnlinked<SimplePool::KeptObject> m_particles{*this};
};

struct ExplodeSettings {
    PartName ObjectToDisable = "Model";
    ObjectReference Explosion;
    AssetReference ExplosionSfx;
    float DelayBeforeExplosion = 1, BlowUpSize = 1.5f, BlowUpDuration = 0.15f;
};
FIELDS(ExplodeSettings, ObjectToDisable, Explosion, ExplosionSfx, DelayBeforeExplosion, BlowUpSize, BlowUpDuration)

/// The entity falls, grows and disappears in a blast. If it is revived before the blast, it stays.
class ExplodeOnKnockOutView final : public GameView<ExplodeSettings, KnockedOut, Alive> {
    // Kept before the growth can change it, so that Restore can undo a growth that was cut off
    // midway.
    void OnAwake() override { m_scale = m_model->LocalScale(); }
    void Initialize() override {
        Effects::Preload(Get().Explosion.RuntimeKey());
        // Must come first: it shows the model and clears m_isKnockedOut, which the next lines then
        // decide anew.
        Restore();
        // After a missed blast the flag is already set, so OnChanged for KnockedOut returns early
        // and the blast is not replayed.
        m_isKnockedOut = HasExploded();
        m_model->SetActive(Entity().Is<Alive>() && !m_isKnockedOut);
    }
    /// True for an entity that comes into sight after its blast.
    bool HasExploded() const {
        const auto* knockOut = Entity().TryGet<KnockedOut>();
        // With the default delay of 1, a knock-out 3 seconds old counts as exploded, and one half
        // a second old does not.
        return knockOut && Times::Duration::Between(knockOut->StartTick, Now()).Seconds() > Get().DelayBeforeExplosion;
    }

    void OnChanged(GameEntity& p_entity, const KnockedOut&) override {
        if (std::exchange(m_isKnockedOut, true) || p_entity.Is<LocalPlayer>()) return;
        if (CharacterAnimator* body = AnimatorOf(Owner())) body->SetDead(true);
        // With the default settings the blast comes after 1 second, then the model grows to 1.5
        // times its size and is hidden after 1.15 seconds.
        m_sequence = Engine::Tween::Sequence()
                         .AppendInterval(Get().DelayBeforeExplosion)
                         .AppendCall([this] { Explode(); })
                         .Append(Engine::TweenScale(*m_model, m_scale * Get().BlowUpSize, Get().BlowUpDuration))
                         .OnComplete([this] { m_model->SetActive(false); });
    }
    // A revival may remove KnockedOut and bring Alive in either order. Both handlers test for the
    // other half, so the later of the two restores the body.
    void OnRemoved(GameEntity& p_entity, Removed<KnockedOut>) override {
        if (p_entity.Is<Alive>()) Restore();
    }
    void OnChanged(GameEntity& p_entity, const Alive&) override {
        if (!p_entity.Has<KnockedOut>()) Restore();
    }
    void OnRemoved(GameEntity&, Removed<Alive>) override {}

    void Explode() const {
        Effects::Play(Get().Explosion, m_model->WorldPosition());
        PlaySound(Get().ExplosionSfx, m_model->WorldPosition());
    }

    void Restore() {
        // Killed first, or a running sequence could go on to scale the model and hide it.
        m_sequence.Kill();
        m_model->SetLocalScale(m_scale);
        m_model->SetActive(true);
        CharacterAnimator* body = AnimatorOf(Owner());
        if (std::exchange(m_isKnockedOut, false) && body) body->SetDead(false);
    }

    Part<Object> m_model{*this, &Settings::ObjectToDisable};
    Drovix::UI::LinkedTween m_sequence{*this};
    Vector3 m_scale = ONE;
    bool m_isKnockedOut = false;
};

/// Plays the particles of its part "Dead".
class AliveView final : public ViewOf<GameEntity, Alive> {
    void OnChanged(GameEntity&, const Alive&) override { m_particles->Stop(); }
    void OnRemoved(GameEntity& p_entity, Removed<Alive>) override {
        // Losing Alive counts as a death only while the entity still has Health.
        if (!p_entity.Is<LocalPlayer>() && p_entity.Has<Health>()) m_particles->Play();
    }

    Part<Engine::ParticleSystem> m_particles{*this, "Dead"};
};

}

LISTED(Combat::Damages::CharacterDamageTakenView)
LISTED(Combat::Damages::KnockedOutView)
LISTED(Combat::Damages::ExplodeOnKnockOutView)
LISTED(Combat::Damages::AliveView)
