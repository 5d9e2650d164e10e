// Controls the CharacterAnimator of its object with authored values. It is for figures without an entity.
#pragma once
#include <algorithm>
#include <array>
#include <optional>

#include "core/assets/AssetSlot.h"
#include "core/math/EnumExt.h"
#include "engine/Part.h"
#include "presentation/avatars/Bones.h"
#include "presentation/avatars/CharacterAnimator.h"

namespace Drovix::Avatars::Animation {

/// An enumeration as a list of weights, one for each value in ascending order, so that a sequence can blend between the
/// values.
struct AnimatableEnum {
    std::array<float, 10> Weights{};

    /// The value with the largest weight; the first one if several are equal.
    template <class TEnum>
    TEnum GetValue() const {
        static const std::vector<TEnum> VALUES = EnumExt::Values<TEnum>();
        const auto index = static_cast<size_t>(std::ranges::max_element(Weights) - Weights.begin());
        return index < VALUES.size() ? VALUES[index] : TEnum{};
    }
    template <class TEnum>
    void SetValue(TEnum p_value) {
        const std::vector<TEnum> values = EnumExt::Values<TEnum>();
        for (size_t i = 0; i < Weights.size(); ++i) Weights[i] = i < values.size() && values[i] == p_value;
    }
};
FIELDS(AnimatableEnum, Weights)

struct AnimatorHelperSettings {
    bool IsTalking = false, IsHolding = false, IsDriving = false;
    float DriveTurn = 0;
    bool AutoMotion = true;  ///< the figure walks as its object is moved, and Motion is ignored
    Vector3 Motion;
    float AutoMotionLerp = 0.4f;
    ObjectReference ItemInHand;
    bool LeftHanded = false, IsUsingHoldable = false;
    AnimatableEnum Pose, Weapon, AttackState, Emotes, HoldableType;
    std::string AnimationSequence;  ///< a state of the animator on its own object; "Default" switches it off
};
FIELDS(AnimatorHelperSettings, IsTalking, IsHolding, IsDriving, DriveTurn, AutoMotion, Motion, AutoMotionLerp,
       ItemInHand, LeftHanded, IsUsingHoldable, Pose, Weapon, AttackState, Emotes, HoldableType, AnimationSequence)

class CharacterAnimatorHelper final : public Engine::ComponentWith<AnimatorHelperSettings> {
    void OnUpdate() override;
    void Push(Animations::CharacterAnimator& p_target);
    void FollowOwnMotion();
    void PlayAnimationSequence() const;
    void UpdateItemInHand();

    OptionalPart<Animations::CharacterAnimator> m_body{*this};
    OptionalPart<Engine::Animator> m_animator{*this};
    OptionalPart<Animations::BoneMagnetAttacher> m_attacher{*this};
    Vector3 m_motion;
    std::optional<Matrix> m_lastMatrix;  ///< from the world into its object
    Animations::EEmotes m_lastEmote = Animations::EEmotes::Default;
    ObjectReference m_wantedItem;
    Assets::AssetSlot m_item;
    Engine::Ref<Engine::Object> m_itemTemplate;
    Engine::Ref<AttachedBoneMagnet> m_itemInstance;
};

}
