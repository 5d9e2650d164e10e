#include "presentation/avatars/CharacterAnimator.h"

#include "core/base/JDebug.h"
#include "core/math/Random.h"
#include "core/views/Listed.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"
#include "presentation/avatars/AvatarRenderer.h"

namespace Drovix::Animations {

static constexpr std::string_view FORWARD_WALKING = "Forward-Walking", SIDE_WALKING = "Side-Walking",
                                  ATTACK_STATE = "AttackState", EMOTE_TORSO_LAYER_NAME = "Torso One Shot",
                                  EMOTE_BODY_LAYER_NAME = "Body One Shot", EMOTE_DEFAULT_STATE = "Default",
                                  EMOTE_DEATH = "Death";
static constexpr int32_t BASE_LAYERS = 4;
static constexpr uint32_t STANCES = 4;
static constexpr float EMOTE_FADE = 0.1f;

bool CharacterAnimator::IsAnimatorValid() const {
    return m_bodyAnimator && m_bodyAnimator->IsEnabled() && m_bodyAnimator->Owner().IsActiveInScene();
}

template <class T>
void CharacterAnimator::Write(std::string_view p_parameter, T p_value) {
    if (IsAnimatorValid()) m_bodyAnimator->SetFloat(p_parameter, static_cast<float>(p_value));
}

void CharacterAnimator::SetTalking(bool p_isTalking) { Write("IsTalking", m_talking = p_isTalking); }
void CharacterAnimator::SetHolding(bool p_isHolding) { Write("IsHolding", m_holding = p_isHolding); }
void CharacterAnimator::SetDriving(bool p_isDriving) { Write("IsDriving", m_driving = p_isDriving); }
void CharacterAnimator::SetDriveTurn(float p_turn) { Write("DriveTurn", m_driveTurn = p_turn); }
void CharacterAnimator::SetUsingHoldable(bool p_isUsing) { Write("IsUsingHoldable", m_usingHoldable = p_isUsing); }
void CharacterAnimator::SetWeaponPose(EWeaponPose p_pose) { Write("WeaponPose", m_weaponPose = p_pose); }
void CharacterAnimator::SetHoldableType(EHoldableType p_type) { Write("HoldableType", m_holdableType = p_type); }
void CharacterAnimator::SetJumpState(EJumpState p_state) { Write("JumpState", m_jumpState = p_state); }
void CharacterAnimator::SetPolaroidInReverse(bool p_isReversed) {
    Write("IsPolaroidInReverse", m_isPolaroidInReverse = p_isReversed);
}

void CharacterAnimator::SetStance(uint32_t p_number) { Write("Stance", m_stance = p_number % STANCES); }

void CharacterAnimator::SetPose(EPose p_pose) {
    if (p_pose != EPose::LyingDown) m_wasLow = p_pose != EPose::Stand;
    if (std::exchange(m_pose, p_pose) == p_pose || !IsAnimatorValid()) return;
    Write("RootPose", p_pose);
    UpdateEmoteLayers();
}

void CharacterAnimator::SetMotion(Vector3 p_motion) {
    m_motion = p_motion;
    const Vector3 walk = p_motion * m_motionMultiplier;
    Write(FORWARD_WALKING, walk.Z);
    Write(SIDE_WALKING, walk.X);
    if (!m_weaponAnimator) return;
    m_weaponAnimator->SetFloat(FORWARD_WALKING, walk.Z);
    m_weaponAnimator->SetFloat(SIDE_WALKING, walk.X);
}

void CharacterAnimator::SetAttackState(EAttackState p_state) {
    Write(ATTACK_STATE, m_attackState = p_state);
    if (m_weaponAnimator) m_weaponAnimator->SetInt(ATTACK_STATE, static_cast<int32_t>(p_state));
}

void CharacterAnimator::SetDead(bool p_isDead) {
    m_isDead = p_isDead;
    if (m_bodyAnimator) m_bodyAnimator->SetBool("IsDead", p_isDead);
    UpdateEmoteLayers();
}

void CharacterAnimator::SetEmote(Text p_name) {
    m_emote = std::move(p_name);
    UpdateEmoteLayers();
}

void CharacterAnimator::PlayOnce(std::string_view p_state) {
    if (!IsAnimatorValid() || m_isDead || !IsEmpty(m_emote)) return;
    m_bodyAnimator->CrossFade(p_state, EMOTE_FADE, m_bodyAnimator->LayerIndex(EMOTE_BODY_LAYER_NAME));
}

void CharacterAnimator::GetHit(float p_directionX, float p_directionZ) {
    Write("HitDirectionX", p_directionX);
    Write("HitDirectionZ", p_directionZ);
    if (IsAnimatorValid()) m_bodyAnimator->SetTrigger("GetHit");
}

void CharacterAnimator::EquipWeapon(Engine::Animator* p_weapon) {
    m_weaponAnimator = p_weapon;
    SetAttackState(m_attackState);
    SetMotion(m_motion);
}

void CharacterAnimator::OverrideAnimation(const std::string& p_name,
                                          std::shared_ptr<const Engine::AnimationClip> p_clip) {
    if (m_bodyAnimator) m_bodyAnimator->OverrideClip(p_name, p_clip);
    if (p_clip)
        m_overrides[p_name] = std::move(p_clip);
    else
        m_overrides.erase(p_name);
}

void CharacterAnimator::SetBodyAnimator(Engine::Animator* p_animator) {
    m_bodyAnimator = p_animator;
    if (!p_animator) return;
    for (const auto& [name, clip] : m_overrides) p_animator->OverrideClip(name, clip);
    ForceUpdateAnimatorControllerValues();
}

void CharacterAnimator::ForceUpdateAnimatorControllerValues() {
    if (!IsAnimatorValid()) return;
    SetTalking(m_talking);
    SetDriving(m_driving);
    SetDriveTurn(m_driveTurn);
    SetHolding(m_holding);
    SetMotion(m_motion);
    Write("RootPose", m_pose);
    SetStance(m_stance);
    SetWeaponPose(m_weaponPose);
    SetAttackState(m_attackState);
    SetUsingHoldable(m_usingHoldable);
    SetHoldableType(m_holdableType);
    SetPolaroidInReverse(m_isPolaroidInReverse);
    SetDead(m_isDead);
    SetJumpState(m_jumpState);
}

void CharacterAnimator::SetRandomIdle() {
    for (int32_t layer = 0; m_bodyAnimator && layer < std::min(BASE_LAYERS, m_bodyAnimator->LayerCount()); ++layer)
        m_bodyAnimator->Play(m_bodyAnimator->CurrentState(layer).Name, layer, Random::Fraction());
}

void CharacterAnimator::UpdateEmoteLayers() {
    // A body gets all values when it appears or is shown again, so a hidden body needs none now.
    if (!m_bodyAnimator || !m_bodyAnimator->Owner().IsActiveInScene()) return;
    if (!IsAnimatorValid()) return JDebug::LogError("CharacterAnimator is not valid for " + Owner().Name());
    // The clips for the whole body are made for somebody who stands. They would lift everybody else, even through a
    // roof. So somebody who crouches only lies down when knocked out.
    const bool isLow = !m_isDead && m_pose != EPose::Stand;
    const std::string_view name = m_isDead           ? (m_wasLow ? EMOTE_DEFAULT_STATE : EMOTE_DEATH)
                                  : IsEmpty(m_emote) ? EMOTE_DEFAULT_STATE
                                                     : View(m_emote);
    for (const auto& [layerName, plays] : {std::pair(EMOTE_BODY_LAYER_NAME, !isLow), {EMOTE_TORSO_LAYER_NAME, isLow}}) {
        const int32_t layer = m_bodyAnimator->LayerIndex(layerName);
        const std::string_view target = plays ? name : EMOTE_DEFAULT_STATE;
        if (layer >= 0 && m_bodyAnimator->CurrentState(layer).Name != target)
            m_bodyAnimator->CrossFade(target, EMOTE_FADE, layer);
    }
}

void BasicCharacterAnimator::OnAwake() {
    m_motionMultiplier = Get().MotionMultiplierValue;
    SetBodyAnimator(Owner().FindBelow<Engine::Animator>());
}

}

namespace Drovix::Avatars::Animation {

void AvatarAnimator::OnAwake() {
    m_avatar = Owner().Find<AvatarRenderer>();
    if (m_avatar) m_avatar->OnBodyCreated.Always(this, &AvatarAnimator::OnBodyCreated);
}

void AvatarAnimator::OnBodyCreated(bool) {
    SetBodyAnimator(m_avatar->BodyAnimator());
    const auto boneOf = [this](std::string_view p_name) {
        const Bone* bone = m_avatar->Skeleton().TryGetBone(p_name);
        return bone ? bone->Transform : Engine::Ref<Engine::Object>();
    };
    m_neck = boneOf(Skeleton::NECK_BONE_NAME);
    m_spine02 = boneOf(Skeleton::SPIN02_BONE_NAME);
    m_spine03 = boneOf(Skeleton::SPIN03_BONE_NAME);
    m_frowns = false;
    // Later bodies continue the movement of the one before.
    if (!std::exchange(m_hadBody, true)) SetRandomIdle();
}

/// Nobody smiles while hit, knocked out or sad.
void AvatarAnimator::ShowMood() {
    Engine::Animator& body = *BodyAnimator();
    const bool frowns =
        body.GetBool("IsDead") || body.GetBool("IsSad") || body.CurrentState(body.LayerIndex("Hit")).Name == "Hit";
    if (!m_avatar->BodyRenderer() || std::exchange(m_frowns, frowns) == frowns) return;
    m_avatar->BodyRenderer()->OwnMaterial().SetFloat("_Frown", frowns);
}

void AvatarAnimator::OnLateUpdate() {
    // Between two poses the turns are still there, and would add up.
    if (!IsAnimatorValid() || !m_avatar || !BodyAnimator()->HasPosed()) return;
    ShowMood();
    if (DisableDynamicBones) return;
    const float pitch = Clamp(XRotation, -45, 90), neck = std::min(MaxNeckRotation, pitch);
    Turn(m_neck, RIGHT, neck);
    if (RotationType == EAvatarRotation::BodyAndNeck) {
        const float spine = std::min(MaxSpin03Rotation, pitch - neck);
        Turn(m_spine03, RIGHT, spine);
        Turn(m_spine02, RIGHT, pitch - neck - spine);
    } else if (RotationType == EAvatarRotation::Neck) {
        Turn(m_neck, UP, Clamp(YRotation, -60, 60));
    }
}

/// The axis belongs to the whole avatar. Otherwise a look down would go sideways in poses that twist the spine.
void AvatarAnimator::Turn(const Engine::Ref<Engine::Object>& p_bone, Vector3 p_axis, float p_degrees) const {
    if (p_degrees == 0 || !p_bone) return;
    const Quaternion turn = Quaternion::FromAxisAngle(Owner().WorldRotation() * p_axis, p_degrees);
    p_bone->SetWorldRotation(turn * p_bone->WorldRotation());
}

}

LISTED(Animations::BasicCharacterAnimator)
LISTED(Avatars::Animation::AvatarAnimator)
