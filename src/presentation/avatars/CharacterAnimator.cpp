/*
 * Keeps the state of a character as plain values and passes it to the animator that its body has
 * at the moment. A setter stores its value and writes it only to a usable animator; when a body is
 * set or the component is enabled, ForceUpdateAnimatorControllerValues sends everything again.
 * Pose, death and emote together decide in UpdateEmoteLayers what the two one-shot layers play.
 * The avatar's variant also sets a frown and turns neck and spine in its late update.
 */
#include "presentation/avatars/CharacterAnimator.h"

#include "core/base/JDebug.h"
#include "core/math/Random.h"
#include "core/views/Listed.h"
#include "engine/Loop.h"
#include "engine/RareUpdates.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"
#include "presentation/avatars/AvatarRenderer.h"

namespace Drovix::Animations {

static constexpr std::string_view EMOTE_TORSO_LAYER_NAME = "Torso One Shot", EMOTE_BODY_LAYER_NAME = "Body One Shot",
                                  EMOTE_DEFAULT_STATE = "Default", EMOTE_DEATH = "Death";
static constexpr int32_t BASE_LAYERS = 4;
static constexpr uint32_t STANCES = 4;
static constexpr float EMOTE_FADE = 0.1f;

bool CharacterAnimator::IsAnimatorValid() const {
    return m_bodyAnimator && m_bodyAnimator->IsEnabled() && m_bodyAnimator->Owner().IsActiveInScene();
}

// While the animator is unusable, the value just stays in Now, and the next full update delivers
// it.
void CharacterAnimator::Write(Value& p_value) {
    if (IsAnimatorValid()) m_bodyAnimator->SetFloat(p_value, p_value.Now);
}

void CharacterAnimator::SetTalking(bool p_isTalking) { Set(m_talking, p_isTalking); }
void CharacterAnimator::SetHolding(bool p_isHolding) { Set(m_holding, p_isHolding); }
void CharacterAnimator::SetDriving(bool p_isDriving) { Set(m_driving, p_isDriving); }
void CharacterAnimator::SetDriveTurn(float p_turn) { Set(m_driveTurn, p_turn); }
void CharacterAnimator::SetUsingHoldable(bool p_isUsing) { Set(m_usingHoldable, p_isUsing); }
void CharacterAnimator::SetWeaponPose(EWeaponPose p_pose) { Set(m_weaponPose, p_pose); }
void CharacterAnimator::SetHoldableType(EHoldableType p_type) { Set(m_holdableType, p_type); }
void CharacterAnimator::SetJumpState(EJumpState p_state) { Set(m_jump, p_state); }
void CharacterAnimator::SetPolaroidInReverse(bool p_isReversed) { Set(m_polaroidInReverse, p_isReversed); }
// The remainder keeps the number below STANCES: 6 becomes 2.
void CharacterAnimator::SetStance(uint32_t p_number) { Set(m_stance, p_number % STANCES); }

void CharacterAnimator::SetPose(EPose p_pose) {
    // Lying down tells nothing about how the character got there, so it leaves m_wasLow alone: a
    // low pose followed by LyingDown keeps it true, Stand followed by LyingDown keeps it false.
    if (p_pose != EPose::LyingDown) m_wasLow = p_pose != EPose::Stand;
    if (std::exchange(m_pose, p_pose) == p_pose) return;
    Set(m_rootPose, p_pose);
    if (IsAnimatorValid()) UpdateEmoteLayers();
}

void CharacterAnimator::SetMotion(Vector3 p_motion) {
    // The motion is kept without the multiplier, because EquipWeapon and the full update pass it
    // in here again. A stored product would be multiplied twice.
    m_motion = p_motion;
    const Vector3 walk = p_motion * m_motionMultiplier;
    const auto show = [&walk](Engine::Animator& p_animator, WalkParameters& p_parameters) {
        p_animator.SetFloat(p_parameters.Forward, walk.Z);
        p_animator.SetFloat(p_parameters.Side, walk.X);
    };
    if (IsAnimatorValid()) show(*m_bodyAnimator, m_bodyWalk);
    if (m_weaponAnimator) show(*m_weaponAnimator, m_weaponWalk);
}

void CharacterAnimator::SetAttackState(EAttackState p_state) {
    Set(m_attack, p_state);
    if (m_weaponAnimator) m_weaponAnimator->SetFloat("AttackState", m_attack.Now);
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

// Unlike the other values, a hit isn't stored: without a usable animator it is lost. The direction
// goes in before the trigger, so that the reaction finds the values of this hit.
void CharacterAnimator::GetHit(float p_directionX, float p_directionZ) {
    if (!IsAnimatorValid()) return;
    m_bodyAnimator->SetFloat("HitDirectionX", p_directionX);
    m_bodyAnimator->SetFloat("HitDirectionZ", p_directionZ);
    m_bodyAnimator->SetTrigger("GetHit");
}

void CharacterAnimator::EquipWeapon(Engine::Animator* p_weapon) {
    m_weaponAnimator = p_weapon;
    SetAttackState(static_cast<EAttackState>(m_attack.Now));
    SetMotion(m_motion);
}

void CharacterAnimator::OverrideAnimation(const std::string& p_name,
                                          std::shared_ptr<const Engine::AnimationClip> p_clip) {
    // The body gets the clip before the move below, which empties p_clip.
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
    for (Value* value : {&m_talking, &m_holding, &m_driving, &m_driveTurn, &m_usingHoldable, &m_holdableType,
                         &m_polaroidInReverse, &m_weaponPose, &m_attack, &m_jump, &m_stance, &m_rootPose})
        Write(*value);
    SetMotion(m_motion);
    // This also restores the emote layers, because SetDead ends in UpdateEmoteLayers.
    SetDead(m_isDead);
}

// Restarts the present state of each base layer at its own random fraction. A controller with two
// layers gets this for 0 and 1, one with six only for 0 to 3.
void CharacterAnimator::SetRandomIdle() {
    for (int32_t layer = 0; m_bodyAnimator && layer < std::min(BASE_LAYERS, m_bodyAnimator->LayerCount()); ++layer)
        m_bodyAnimator->Play(m_bodyAnimator->CurrentState(layer).Name, layer, Random::Fraction());
}

// Gives the chosen state to one of the two layers and the default to the other, so an emote
// changes layers when the pose does. Death ignores the pose and uses the body layer.
void CharacterAnimator::UpdateEmoteLayers() {
    // A body gets all values when it appears or is shown again, so a hidden body needs none now.
    if (!m_bodyAnimator || !m_bodyAnimator->Owner().IsActiveInScene()) return;
    if (!IsAnimatorValid()) return JDebug::LogError("CharacterAnimator is not valid for " + Owner().Name());
    // The clips for the whole body are made for somebody who stands. They would lift everybody else, even through a
    // roof. So somebody who crouches only lies down when knocked out.
    const bool isLow = !m_isDead && m_pose != EPose::Stand;
    // m_wasLow is asked instead of m_pose, because the pose may already be LyingDown at death.
    // Somebody who was low gets the default in both layers.
    const std::string_view name = m_isDead           ? (m_wasLow ? EMOTE_DEFAULT_STATE : EMOTE_DEATH)
                                  : IsEmpty(m_emote) ? EMOTE_DEFAULT_STATE
                                                     : View(m_emote);
    for (const auto& [layerName, plays] : {std::pair(EMOTE_BODY_LAYER_NAME, !isLow), {EMOTE_TORSO_LAYER_NAME, isLow}}) {
        const int32_t layer = m_bodyAnimator->LayerIndex(layerName);
        const std::string_view target = plays ? name : EMOTE_DEFAULT_STATE;
        // A layer that is already in the target state is left alone, so repeated calls don't
        // restart an emote. A negative index means that there is no such layer to fade.
        if (layer >= 0 && m_bodyAnimator->CurrentState(layer).Name != target)
            m_bodyAnimator->CrossFade(target, EMOTE_FADE, layer);
    }
}

void BasicCharacterAnimator::OnAwake() {
    // The multiplier must be there first, because SetBodyAnimator can already send the motion.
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
    m_neck = m_avatar->Skeleton().ObjectOf(Skeleton::NECK_BONE_NAME);
    m_spine02 = m_avatar->Skeleton().ObjectOf(Skeleton::SPIN02_BONE_NAME);
    m_spine03 = m_avatar->Skeleton().ObjectOf(Skeleton::SPIN03_BONE_NAME);
    // The new body hasn't been told to frown. If the flag stayed true, ShowMood would see no
    // change and leave the new face as it is.
    m_frowns = false;
    // A later body continues the movement of the body before it.
    if (!std::exchange(m_hadBody, true)) SetRandomIdle();
}

/// Nobody smiles while hit, knocked out or sad.
void AvatarAnimator::ShowMood() {
    constexpr double SECONDS = 0.1;
    if (Engine::GameTime() < m_moodDue) return;
    m_moodDue = Engine::GameTime() + SECONDS;
    Engine::Animator& body = *BodyAnimator();
    const bool frowns = body.GetBool(m_isDead) || body.GetBool(m_isSad) || body.IsIn(m_isHit);
    // The renderer is checked before the exchange, so that without one the flag stays and the
    // change is shown later.
    if (!m_avatar->BodyRenderer() || std::exchange(m_frowns, frowns) == frowns) return;
    m_avatar->BodyRenderer()->OwnMaterial().SetFloat("_Frown", frowns);
}

void AvatarAnimator::OnLateUpdate() {
    Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
    if (!IsAnimatorValid() || !m_avatar) return;
    ShowMood();
    auto& turns = BodyAnimator()->Turns;
    // Cleared before the check, so that switching DisableDynamicBones on also removes the turns of
    // the last update.
    turns.clear();
    if (DisableDynamicBones) return;
    // The axes belong to the whole avatar. Otherwise a look down would go sideways in poses that twist the spine.
    const auto turn = [&](const Engine::Ref<Engine::Object>& p_bone, Vector3 p_axis, float p_degrees) {
        if (p_degrees != 0 && p_bone) turns.push_back({p_bone, Quaternion::FromAxisAngle(p_axis, p_degrees)});
    };
    // The neck takes the pitch up to its limit, m_spine03 the next share and m_spine02 the rest.
    // With the default limits, 80 degrees become 30, 30 and 20. A look up of -30 stays in the
    // neck, and the spine gets 0.
    const float pitch = Clamp(XRotation, -45, 90), neck = std::min(MaxNeckRotation, pitch);
    turn(m_neck, RIGHT, neck);
    if (RotationType == EAvatarRotation::BodyAndNeck) {
        const float spine = std::min(MaxSpin03Rotation, pitch - neck);
        turn(m_spine03, RIGHT, spine);
        turn(m_spine02, RIGHT, pitch - neck - spine);
    } else if (RotationType == EAvatarRotation::Neck) {
        turn(m_neck, UP, Clamp(YRotation, -60, 60));
    }
}

}

LISTED(Animations::BasicCharacterAnimator)
LISTED(Avatars::Animation::AvatarAnimator)
