// The only way to animate a character. Views say what the character does, and this class tells the animator of the
// present body. It keeps all values, so they can be set before there is a body, and new bodies get them too. Main
// thread only.
#pragma once
#include <memory>

#include "data/avatars/Animation.h"
#include "data/avatars/Avatars.h"
#include "engine/JAction.h"
#include "engine/Object.h"
#include "engine/animation/Animator.h"

namespace Drovix::Animations {

class CharacterAnimator : public Engine::Component {
public:
    using EPose = Avatars::Animation::EPose;

    /// Null while there is no body.
    Engine::Animator* BodyAnimator() const { return m_bodyAnimator.Get(); }
    bool IsAnimatorValid() const;

    void SetTalking(bool p_isTalking);
    void SetHolding(bool p_isHolding);  ///< true while the character holds the map
    void SetDriving(bool p_isDriving);
    void SetDriveTurn(float p_turn);
    void SetUsingHoldable(bool p_isUsing);
    void SetPolaroidInReverse(bool p_isReversed);
    void SetWeaponPose(EWeaponPose p_pose);
    void SetHoldableType(EHoldableType p_type);
    void SetJumpState(EJumpState p_state);
    void SetPose(EPose p_pose);
    /// Chooses one of the ways in which the character holds its empty hands while it stands. Every number means one of
    /// them.
    void SetStance(uint32_t p_number);
    /// The movement of one tick: x sideways, z forward. The weapon gets it too.
    void SetMotion(Vector3 p_motion);
    Vector3 GetMotion() const { return m_motion; }
    void SetAttackState(EAttackState p_state);  ///< the weapon gets it too
    void SetDead(bool p_isDead);
    /// The name of a state in the layers for emotes; none ends the emote. A character who doesn't stand plays it only
    /// with the upper body.
    void SetEmote(Text p_name);
    /// Plays a short state of these layers that ends by itself, such as a landing. It doesn't interrupt an emote or
    /// death.
    void PlayOnce(std::string_view p_state);
    void GetHit(float p_directionX, float p_directionZ);
    /// Null when the character holds no weapon.
    void EquipWeapon(Engine::Animator* p_weapon);

    /// Plays another clip instead of the controller's clip with this name, also in later bodies. Null restores the
    /// controller's own clip.
    void OverrideAnimation(const std::string& p_name, std::shared_ptr<const Engine::AnimationClip> p_clip);

protected:
    /// Sets the animator of the body, and gives it all values.
    void SetBodyAnimator(Engine::Animator* p_animator);
    /// Starts at a random point, so that characters that appear together don't move in step.
    void SetRandomIdle();

    float m_motionMultiplier = 1;

private:
    /// A value under the name that it has in the controllers of bodies.
    struct Value : Engine::AnimatorParameter {
        using AnimatorParameter::AnimatorParameter;
        float Now = 0;
    };
    struct WalkParameters {
        Engine::AnimatorParameter Forward{"Forward-Walking"}, Side{"Side-Walking"};
    };
    void OnEnable() override { ForceUpdateAnimatorControllerValues(); }
    void ForceUpdateAnimatorControllerValues();
    void UpdateEmoteLayers();
    void Write(Value& p_value);
    template <class T>
    void Set(Value& p_value, T p_now) {
        p_value.Now = static_cast<float>(p_now);
        Write(p_value);
    }

    Engine::Ref<Engine::Animator> m_bodyAnimator, m_weaponAnimator;
    Value m_talking{"IsTalking"}, m_holding{"IsHolding"}, m_driving{"IsDriving"}, m_driveTurn{"DriveTurn"};
    Value m_usingHoldable{"IsUsingHoldable"}, m_holdableType{"HoldableType"};
    Value m_polaroidInReverse{"IsPolaroidInReverse"}, m_weaponPose{"WeaponPose"}, m_attack{"AttackState"};
    Value m_jump{"JumpState"}, m_stance{"Stance"}, m_rootPose{"RootPose"};
    WalkParameters m_bodyWalk, m_weaponWalk;
    bool m_isDead = false;
    bool m_wasLow = false;  ///< the character didn't stand before it lay down
    Vector3 m_motion;
    EPose m_pose = EPose::Stand;
    Text m_emote;
    std::map<std::string, std::shared_ptr<const Engine::AnimationClip>> m_overrides;
};

/// A view of a character has it as a part: `OptionalPart<IAnimatorContainer> m_container{*this}`.
class IAnimatorContainer {
public:
    virtual ~IAnimatorContainer() = default;
    /// Null until the avatar is loaded. An avatar's BoneMagnetAttacher and AvatarRenderer are on the
    /// CharacterAnimator's object.
    virtual CharacterAnimator* GetCharacterAnimator() = 0;
    /// Called when there is a new CharacterAnimator. Its body may come later. Views that derive from AnimatorView
    /// listen already.
    JAction<CharacterAnimator*> OnAnimatorSet;
};

struct BasicAnimatorSettings {
    float MotionMultiplierValue = 1;
};
FIELDS(BasicAnimatorSettings, MotionMultiplierValue)

/// For characters that are no avatars. It controls the first animator below its object.
class BasicCharacterAnimator final : public Engine::ComponentWith<BasicAnimatorSettings, CharacterAnimator>,
                                     public IAnimatorContainer {
public:
    CharacterAnimator* GetCharacterAnimator() override { return this; }

private:
    void OnAwake() override;
};

}

namespace Drovix::Avatars {
class AvatarRenderer;
}

namespace Drovix::Avatars::Animation {

/// Stands on the object of an AvatarRenderer. It bends neck and spine in addition to the animation, so that the avatar
/// looks in the player's direction.
class AvatarAnimator final : public Animations::CharacterAnimator {
public:
    float XRotation = 0, YRotation = 0;  ///< degrees of pitch, down, and of yaw
    float MaxNeckRotation = 30, MaxSpin03Rotation = 30;
    bool DisableDynamicBones = false;
    EAvatarRotation RotationType = EAvatarRotation::BodyAndNeck;

private:
    void OnAwake() override;
    void OnLateUpdate() override;
    void OnBodyCreated(bool p_ignoreItems);
    void ShowMood();

    Engine::Ref<AvatarRenderer> m_avatar;
    Engine::Ref<Engine::Object> m_neck, m_spine02, m_spine03;  // bones of the present body
    Engine::AnimatorParameter m_isDead{"IsDead"}, m_isSad{"IsSad"};
    Engine::AnimatorLayerState m_isHit{"Hit", "Hit"};
    bool m_hadBody = false, m_frowns = false;
    double m_moodDue = 0;
};

}
