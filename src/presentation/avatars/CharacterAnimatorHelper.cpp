/*
 * Drives a figure from its settings. Each update pushes them to the CharacterAnimator, derives the
 * walk from the movement of the object, keeps the object's own animator in the wanted state and
 * puts an item in a hand. Nothing happens until there is a body with an animator.
 */
#include "presentation/avatars/CharacterAnimatorHelper.h"

#include "core/views/Listed.h"
#include "engine/Loop.h"
#include "engine/animation/Animator.h"

namespace Drovix::Avatars::Animation {

using namespace Animations;

void CharacterAnimatorHelper::OnUpdate() {
    if (!m_body || !m_body->BodyAnimator()) return;
    Push(*m_body);
    // Runs after Push, so the body shows the motion of the update before.
    if (Get().AutoMotion) FollowOwnMotion();
    PlayAnimationSequence();
    UpdateItemInHand();
}

void CharacterAnimatorHelper::Push(CharacterAnimator& p_target) {
    const AnimatorHelperSettings& values = Get();
    p_target.SetTalking(values.IsTalking);
    p_target.SetHolding(values.IsHolding);
    p_target.SetDriving(values.IsDriving);
    p_target.SetDriveTurn(values.DriveTurn);
    p_target.SetMotion(values.AutoMotion ? m_motion : values.Motion);
    p_target.SetUsingHoldable(values.IsUsingHoldable);
    p_target.SetPose(values.Pose.GetValue<EPose>());
    p_target.SetWeaponPose(values.Weapon.GetValue<EWeaponPose>());
    p_target.SetAttackState(values.AttackState.GetValue<EAttackState>());
    p_target.SetHoldableType(values.HoldableType.GetValue<EHoldableType>());
    const auto emote = values.Emotes.GetValue<EEmotes>();
    // Sent only on a change, so an emote set by other code isn't overwritten in each update.
    if (std::exchange(m_lastEmote, emote) != emote)
        p_target.SetEmote(InfoOf<EEmotes>().NameOf(static_cast<int64_t>(emote)));
}

void CharacterAnimatorHelper::FollowOwnMotion() {
    constexpr float TICK_SECONDS = 0.033f;
    if (m_lastMatrix && Engine::FrameSeconds() > 0) {
        // The old inverse matrix turns the new position into the way since the last update, along
        // the object's own axes. A way of 0.1 in a frame of 0.066 seconds counts as 0.05 per tick.
        const Vector3 way = m_lastMatrix->Point(Owner().WorldPosition());
        m_motion = Lerp(m_motion, way * (TICK_SECONDS / Engine::FrameSeconds()), Get().AutoMotionLerp);
    }
    m_lastMatrix = Owner().WorldMatrix().Inverse();
}

void CharacterAnimatorHelper::PlayAnimationSequence() const {
    const std::string& state = Get().AnimationSequence;
    if (state.empty() || !m_animator) return;
    // An unknown state switches the animator off, just like "Default".
    const bool hasState = m_animator->HasState(0, state), plays = hasState && state != "Default";
    if (plays == m_animator->IsEnabled() && m_animator->CurrentState().Name == state) return;
    m_animator->SetEnabled(plays);
    if (hasState) m_animator->Play(state);
}

void CharacterAnimatorHelper::UpdateItemInHand() {
    if (!m_attacher) return;
    if (std::exchange(m_wantedItem, Get().ItemInHand) != Get().ItemInHand) {
        // Both hands are emptied, since LeftHanded may have changed after the item was attached.
        // The old template goes too, or it could be attached again while the new one loads.
        for (const EDummyType hand : {EDummyType::HAND_RIGHT, EDummyType::HAND_LEFT}) m_attacher->Detach(hand, true);
        m_itemTemplate = {};
        m_item.Want(m_wantedItem, [this](Assets::AssetLoad& p_item) { m_itemTemplate = p_item.Prefab(); });
    }
    const EDummyType hand = Get().LeftHanded ? EDummyType::HAND_LEFT : EDummyType::HAND_RIGHT;
    if (m_itemTemplate && !m_itemInstance && m_attacher->HasBone(hand))
        m_itemInstance = m_attacher->Attach(*m_itemTemplate, hand, true);
}

}

LISTED(Avatars::Animation::CharacterAnimatorHelper)
