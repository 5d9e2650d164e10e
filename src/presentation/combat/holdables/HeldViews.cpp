// Views of an item in a hand, and of its effect on the holder's body.
#include "core/components/ViewComponents.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"
#include "engine/render/Particles.h"
#include "gameplay/body/TransformViews.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "presentation/combat/CombatViews.h"

namespace Drovix::Holdables {

using namespace CombatViews;
using Animations::BoneMagnetAttacher;
using Animations::CharacterAnimator;
using Avatars::AvatarRenderer;

/// Null while nobody holds the item, and until the holder has a body.
static CharacterAnimator* HolderAnimator(GameContext& p_game, const GameEntity& p_item) {
    const GameEntity* holder = GetHolder(p_game, p_item);
    const auto* view = holder ? holder->TryGet<Views::ViewPrefabInstance>() : nullptr;
    CharacterAnimator* animator = view && view->Instance ? Animations::AnimatorOf(*view->Instance) : nullptr;
    return animator && animator->BodyAnimator() ? animator : nullptr;
}

struct HoldableOwnerSettings {
    Animations::EHoldableType HoldableType = Animations::EHoldableType::None;
    EDummyType TargetBone = EDummyType::HAND_RIGHT;
    Vector3 HeldAt;  ///< its place at that bone
};
FIELDS(HoldableOwnerSettings, HoldableType, TargetBone, HeldAt)

/// This looks in each frame, because the holder may arrive later, and gets a new body after each change of its look.
class HoldableOwnerView : public GameView<HoldableOwnerSettings, HoldableOwner> {
protected:
    virtual void Attached(CharacterAnimator&, const GameEntity& /*p_holder*/) {}
    virtual void Detached(CharacterAnimator&) {}

private:
    void OnChanged(GameEntity& p_item, const HoldableOwner&) final {
        if (m_animator.Get() != HolderAnimator(Game(), p_item)) Detach();
        HideUnattached();  // at once, because it may be drawn before the next update
    }
    void OnRemoved(GameEntity&, Removed<HoldableOwner>) final { Detach(); }
    void OnUnlinked() final { Detach(); }

    void OnUpdate() final {
        Attach();
        HideUnattached();
    }

    /// Hides the item while its holder isn't visible. Otherwise it would lie at the holder's feet, or at the origin,
    /// where cinematics play.
    void HideUnattached() {
        const bool isHidden = IsLinked() && !m_animator && Entity().Has<HoldableOwner>();
        if (std::exchange(m_isHidden, isHidden) != isHidden)
            for (auto* mesh : Owner().FindAllBelow<Engine::AMeshRenderer>(Engine::ESearch::All))
                mesh->SetEnabled(!isHidden);
    }

    void Attach() {
        CharacterAnimator* animator = IsLinked() && !m_animator ? HolderAnimator(Game(), Entity()) : nullptr;
        auto* attacher = animator ? animator->Owner().Find<BoneMagnetAttacher>() : nullptr;
        if (!attacher || !attacher->HasBone(Get().TargetBone)) return;
        m_animator = animator;
        animator->SetHoldableType(Get().HoldableType);
        FollowEntity(false);
        attacher->Attach(Owner(), Get().TargetBone);
        Owner().SetLocalPosition(Get().HeldAt);
        if (auto* body = animator->Owner().Find<AvatarRenderer>())
            m_bodyClearing = body->OnBodyClearing.Subscribe(this, &HoldableOwnerView::Detach);
        const GameEntity& holder = *GetHolder(Game(), Entity());
        ShowInOwnHands(holder.Is<Avatars::FirstPersonAvatar>());
        Attached(*animator, holder);
    }

    void Detach() {
        CharacterAnimator* animator = std::exchange(m_animator, {}).Get();
        if (!animator) return;
        m_bodyClearing.Stop();
        animator->SetHoldableType(Animations::EHoldableType::None);
        Detached(*animator);
        if (!IsLinked()) return;
        animator->Owner().Find<BoneMagnetAttacher>()->Detach(Owner(), false);
        FollowEntity(true);
        ShowInOwnHands(false);
    }

    void FollowEntity(bool p_does) const {
        for (Component* view :
             std::initializer_list<Component*>{m_parentView.Get(), m_positionView.Get(), m_rotationView.Get()})
            if (view) view->SetEnabled(p_does);
    }
    /// First-person arms cast no shadow, so the shadow of the item would float in the air. They are drawn before the
    /// world, and so must be what they hold.
    void ShowInOwnHands(bool p_isInOwnHands) const {
        for (auto* mesh : Owner().FindAllBelow<Engine::AMeshRenderer>(Engine::ESearch::All)) {
            mesh->Change([&](auto& p_mesh) {
                p_mesh.CastsShadows = !p_isInOwnHands;
                p_mesh.IsInFront = p_isInOwnHands;
            });
            mesh->SetShownShare(1);  // the holder may have been close to the player's eye
        }
        for (auto* sparks : Owner().FindAllBelow<Engine::ParticleSystem>(Engine::ESearch::All))
            sparks->Change([&](auto& p_sparks) { p_sparks.IsInFront = p_isInOwnHands; });
    }

    OptionalPart<Transforms::GameParentView> m_parentView{*this};
    OptionalPart<Transforms::PositionView> m_positionView{*this};
    OptionalPart<Transforms::RotationView> m_rotationView{*this};
    Ref<CharacterAnimator> m_animator;
    JSubscription m_bodyClearing;
    bool m_isHidden = false;
};

struct WeaponOwnerSettings : HoldableOwnerSettings {
    Animations::EWeaponPose Pose = Animations::EWeaponPose::None;
    AnimationReference Controller, LocalPlayerController;  ///< for the first animator below the item, if there is one
};
DERIVED_FIELDS(WeaponOwnerSettings, HoldableOwnerSettings, Pose, Controller, LocalPlayerController)

class WeaponOwnerView final : public Engine::Extending<WeaponOwnerSettings, HoldableOwnerView> {
    void Attached(CharacterAnimator& p_body, const GameEntity& p_holder) override {
        p_body.SetWeaponPose(Own().Pose);
        auto* weapon = Owner().FindBelow<Engine::Animator>();
        const bool isNear = p_holder.Is<Avatars::FirstPersonAvatar>() && Own().LocalPlayerController;
        if (const auto& controller = isNear ? Own().LocalPlayerController : Own().Controller; weapon && controller)
            weapon->SetController(controller);
        p_body.EquipWeapon(weapon);
    }
    void Detached(CharacterAnimator& p_body) override {
        p_body.SetWeaponPose(Animations::EWeaponPose::None);
        p_body.EquipWeapon(nullptr);
    }
};

class CurrentWeaponView final : public Animations::AnimatorView<Combat::Weapon::CurrentWeapon> {
    void Show(CharacterAnimator& p_body, const Combat::Weapon::CurrentWeapon* p_weapon) override {
        p_body.SetWeaponPose(p_weapon ? p_weapon->Pose : Animations::EWeaponPose::None);
    }
};

/// Poses relative to the item's object, with rotations in degrees.
struct FocusPoses {
    Vector3 PositionInFocus, PositionOutOfFocus, RotationInFocus, RotationOutOfFocus;
};
FIELDS(FocusPoses, PositionInFocus, PositionOutOfFocus, RotationInFocus, RotationOutOfFocus)

/// Shows that the holder uses the item. In the local player's hand, the part "Model" moves too.
class HoldableInFocusView : public GameView<FocusPoses, HoldableInFocus> {
protected:
    virtual void Show(bool p_isInFocus) {
        const bool isRaised = p_isInFocus && IsHeldByLocalPlayer(Game(), Entity());
        m_model->SetLocalPosition(isRaised ? Get().PositionInFocus : Get().PositionOutOfFocus);
        m_model->SetLocalRotation(Quaternion::FromEuler(isRaised ? Get().RotationInFocus : Get().RotationOutOfFocus));
    }

private:
    void OnChanged(GameEntity&, const HoldableInFocus&) final { Show(true); }
    void OnRemoved(GameEntity&, Removed<HoldableInFocus>) final {
        Show(false);
        OnUnlinked();
    }
    void OnUpdate() final {
        if (m_user || !IsLinked() || !Entity().Is<HoldableInFocus>()) return;
        m_user = HolderAnimator(Game(), Entity());
        if (m_user) m_user->SetUsingHoldable(true);
    }
    void OnUnlinked() final {
        if (m_user) std::exchange(m_user, {})->SetUsingHoldable(false);
    }

    Part<Object> m_model{*this, "Model"};
    Ref<CharacterAnimator> m_user;
};

class HoldableMapInFocusView final : public HoldableInFocusView {
    void Show(bool p_isInFocus) override {
        HoldableInFocusView::Show(p_isInFocus);
        m_unfolded->SetActive(p_isInFocus);
        m_folded->SetActive(!p_isInFocus);
    }

    Part<Object> m_unfolded{*this, "Unfolded"};
    Part<Object> m_folded{*this, "Folded"};
};

struct PolaroidAnimatorSettings {
    std::string CaptureStateName;
};
FIELDS(PolaroidAnimatorSettings, CaptureStateName)

class PolaroidAnimator final : public GameView<PolaroidAnimatorSettings, HoldableInFocus> {
    void OnChanged(GameEntity&, const HoldableInFocus&) override {
        if (m_model->CurrentState().Name != Get().CaptureStateName) m_model->Play(Get().CaptureStateName);
    }
    void OnRemoved(GameEntity&, Removed<HoldableInFocus>) override {}

    Part<Engine::Animator> m_model{*this, "Model"};
};

struct SelfieSettings {
    Vector3 LockedSpineRotation;  ///< degrees
};
FIELDS(SelfieSettings, LockedSpineRotation)

/// Moves the part "Model" below "Default" or "Reverse". The holder looks through the camera, and never sees the model.
class PolaroidInReverseView final : public GameView<SelfieSettings, PolaroidInReverse, HoldableOwner> {
    void OnChanged(GameEntity&, const PolaroidInReverse&) override { PutBelow(*m_reverse); }
    void OnRemoved(GameEntity&, Removed<PolaroidInReverse>) override { PutBelow(*m_default); }
    void OnChanged(GameEntity&, const HoldableOwner&) override { ForgetHolder(); }
    void OnRemoved(GameEntity&, Removed<HoldableOwner>) override { ForgetHolder(); }
    void OnUnlinked() override { ForgetHolder(); }
    void PutBelow(Object& p_parent) const {
        m_model->SetParent(&p_parent, EParentingMode::Reset);
        m_model->SetActive(!IsHeldByLocalPlayer(Game(), Entity()));
    }

    void OnLateUpdate() override {
        if (!IsLinked() || !(m_holder || FindHolder())) return;
        const bool isReversed = Entity().Is<PolaroidInReverse>();
        m_holder->SetPolaroidInReverse(isReversed);
        if (!m_body || !isReversed || !IsHeldByLocalPlayer(Game(), Entity())) return;
        if (!m_spine) m_spine = m_body->Skeleton().ObjectOf(Avatars::Skeleton::SPIN01_BONE_NAME);
        if (m_spine) m_spine->SetLocalRotation(Quaternion::FromEuler(Get().LockedSpineRotation));
    }
    bool FindHolder() {
        m_holder = HolderAnimator(Game(), Entity());
        if (m_holder) m_body = m_holder->Owner().Find<AvatarRenderer>();
        return static_cast<bool>(m_holder);
    }
    void ForgetHolder() {
        if (m_holder) std::exchange(m_holder, {})->SetPolaroidInReverse(false);
        m_spine = {};
    }

    Part<Object> m_model{*this, "Model"}, m_default{*this, "Default"}, m_reverse{*this, "Reverse"};
    Ref<CharacterAnimator> m_holder;
    Ref<AvatarRenderer> m_body;  // the holder's
    Ref<Object> m_spine;         // the bone of that body; empty when the body was replaced
};

struct DragValues {
    float Drag = 0;           ///< degrees that the weapon turns for each degree of the player
    float DragThreshold = 0;  ///< degrees at most
    float Smooth = 0;         ///< a second
};
FIELDS(DragValues, Drag, DragThreshold, Smooth)

struct DragSettings {
    DragValues IdleValues, AimingValues;
};
FIELDS(DragSettings, IdleValues, AimingValues)

/// The part "Sway" follows the local player's turns with a delay.
class WeaponRotationDragView final : public GameView<DragSettings> {
    void OnAwake() override { m_baseRot = m_sway->LocalRotation(); }

    void OnUpdate() override {
        if (!IsLinked() || !IsHeldByLocalPlayer(Game(), Entity())) return;
        const auto [drag, most, smooth] = Entity().Is<HoldableInFocus>() ? Get().AimingValues : Get().IdleValues;
        const auto* body = Player()->TryGet<Views::ViewPrefabInstance>();
        if (!body || !body->Instance || Engine::FrameSeconds() <= 0) return;
        // The object turns in each picture, the entity only in each tick. The values count for a turn in one tick.
        const float ticks = Engine::FrameSeconds() * Times::Duration::TICKS_PER_SECOND;
        const float yaw = body->Instance->WorldRotation().EulerAngles().Y;
        const float turn = std::remainder(yaw - std::exchange(m_lastYaw, yaw).value_or(yaw), 360.f) / ticks;
        const Quaternion target = m_baseRot * Quaternion::FromEuler({0, Clamp(turn * drag, -most, most), 0});
        m_sway->SetLocalRotation(Slerp(m_sway->LocalRotation(), target, Clamp(smooth * Engine::FrameSeconds(), 0, 1)));
    }

    Part<Object> m_sway{*this, "Sway"};
    Quaternion m_baseRot;
    std::optional<float> m_lastYaw;
};

}

LISTED(Holdables::HoldableOwnerView)
LISTED(Holdables::WeaponOwnerView)
LISTED(Holdables::CurrentWeaponView)
LISTED(Holdables::HoldableInFocusView)
LISTED(Holdables::HoldableMapInFocusView)
LISTED(Holdables::PolaroidAnimator)
LISTED(Holdables::PolaroidInReverseView)
LISTED(Holdables::WeaponRotationDragView)
