// Passes the simulation's data about a character to its CharacterAnimator. The button for crouching is here too.
#include <utility>

#include "core/views/Listed.h"
#include "engine/animation/Clip.h"
#include "engine/ui/Image.h"
#include "net/inputs/InputService.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Animations {

// A character without the component is shown as idle, so the end of an attack needs no value of
// its own.
class CharacterAttackStateView final : public AnimatorView<CharacterAttackState> {
    void Show(CharacterAnimator& p_animator, const CharacterAttackState* p_state) override {
        p_animator.SetAttackState(p_state ? p_state->Current : EAttackState::Idle);
    }
};

}

namespace Drovix::Avatars::Animation {

using Animations::AnimatorView;
using Animations::CharacterAnimator;

class AvatarPoseView final : public AnimatorView<AvatarPose> {
    void Show(CharacterAnimator& p_animator, const AvatarPose* p_pose) override {
        // Without a pose nothing is passed on, so the animator keeps the last one. The attack
        // state differs: it falls back to Idle.
        if (p_pose) p_animator.SetPose(p_pose->Current);
    }
};

class AvatarHoldingMapView final : public AnimatorView<AvatarHoldingMap> {
    void Show(CharacterAnimator& p_animator, const AvatarHoldingMap* p_holds) override {
        // Only the presence of the component counts here. Nothing inside it is read.
        p_animator.SetHolding(p_holds != nullptr);
    }
};

class AvatarEmoteView final : public AnimatorView<Emote> {
    void Show(CharacterAnimator& p_animator, const Emote* p_emote) override {
        // When a player chooses the same emote again, it begins anew. A start that differs by only some ticks is the
        // server's correction.
        constexpr uint32_t CORRECTION = 15;
        const uint32_t start = p_emote ? p_emote->StartTick : 0;
        // The new start is stored in any case, and the old one is compared. After a start at tick
        // 100, one at 200 is above 115, so the emote is cleared first and the same name counts as
        // new. A start at 110 isn't above 115, so the name is just set again and the emote goes
        // on.
        if (start > std::exchange(m_startTick, start) + CORRECTION) p_animator.SetEmote({});
        p_animator.SetEmote(p_emote ? p_emote->EmoteName : Text());
    }

    // The start of the emote shown last, or 0 when there was none.
    uint32_t m_startTick = 0;
};

class AvatarCustomIdleView final : public AnimatorView<AvatarCustomIdle> {
    static constexpr const char* IDLE_NAME = "idle_blendshapes";

    void Show(CharacterAnimator& p_animator, const AvatarCustomIdle* p_idle) override {
        const Text clip = p_idle ? p_idle->AnimationClip.RuntimeKey() : Text();
        // A missing component and an empty key both lead to a null clip, so no clip is looked up
        // by an empty name.
        p_animator.OverrideAnimation(IDLE_NAME, IsEmpty(clip) ? nullptr : Engine::AnimationClip::Named(*clip));
    }
};

struct CrouchButtonSettings {
    // CrouchBtnView takes these fields apart by position, so their order must stay the same there.
    // Two swapped colours or sprites would still compile.
    ColorPalette CrouchColor, StandColor, WaitColor;
    SpriteReference CrouchSprite, StandSprite, WaitSprite;
};
FIELDS(CrouchButtonSettings, CrouchColor, StandColor, WaitColor, CrouchSprite, StandSprite, WaitSprite)

/// The button shows what a press would do, or that the player waits for room to stand up.
class CrouchBtnView final : public GameView<CrouchButtonSettings, AvatarPose, WantsToStand> {
    void OnStart() override { m_crouch->OnClick.Always(this, &CrouchBtnView::ChangePose); }

    void OnChanged(GameEntity& p_player, const AvatarPose&) override { Show(p_player); }
    void OnChanged(GameEntity& p_player, const WantsToStand&) override { Show(p_player); }
    // The removal matters as well: a player who stops waiting but stays low causes no change of
    // pose, and the button would go on showing the wait.
    void OnRemoved(GameEntity& p_player, Removed<WantsToStand>) override { Show(p_player); }

    void Show(const GameEntity& p_player) {
        const auto* pose = p_player.TryGet<AvatarPose>();
        // In any other pose the button keeps its last look.
        if (!pose || (pose->Current != EPose::Stand && pose->Current != EPose::Crouch)) return;
        const auto& [crouchColor, standColor, waitColor, crouchSprite, standSprite, waitSprite] = Get();
        const bool stands = pose->Current == EPose::Stand, waits = p_player.Has<WantsToStand>();
        // Standing is tested first, so a wait only shows while the player crouches.
        m_crouchImage->SetPalette(stands ? crouchColor : waits ? waitColor : standColor);
        m_crouchIcon->SetSprite(stands ? crouchSprite : waits ? waitSprite : standSprite);
    }

    void ChangePose() {
        const AvatarPose* pose = IsLinked() ? Entity().TryGet<AvatarPose>() : nullptr;
        if (!pose) return;
        // A player who waits for room to stand up may also stay low.
        const bool wantsLow = pose->Current == EPose::Stand || Entity().Has<WantsToStand>();
        // Standing asks for Crouch, crouching asks for Stand, and crouching with a wait asks for
        // Crouch again. Only an input is made here. The button gets its new look when the
        // components change.
        CreateInput<ChangeAvatarPose>(Role(), {wantsLow ? EPose::Crouch : EPose::Stand});
    }

    Part<UI::DrovButtonBase> m_crouch{*this, "Crouch"};
    Part<UI::GradientImage> m_crouchImage{*this, "Crouch"};
    Part<Engine::Image> m_crouchIcon{*this, "Crouch/Icon"};
};

}

LISTED(Animations::CharacterAttackStateView)
LISTED(Avatars::Animation::AvatarPoseView)
LISTED(Avatars::Animation::AvatarHoldingMapView)
LISTED(Avatars::Animation::AvatarEmoteView)
LISTED(Avatars::Animation::AvatarCustomIdleView)
LISTED(Avatars::Animation::CrouchBtnView)
