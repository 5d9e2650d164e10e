// The bubble of a hint, the arrows that point at its element, and the buttons that acknowledge it.
#include "core/localization/TermTable.h"
#include "core/math/Ranges.h"
#include "core/views/Listed.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Image.h"
#include "engine/ui/controls/Button.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/guidance/Hints.h"
#include "presentation/ui/widgets/LinkedTween.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/ui/widgets/TextRevealer.h"

namespace Drovix::UI::Hints {

using Engine::ComponentWith;
using Engine::EAxis;
using Engine::RectTransform;
using Engine::Tween;
using Times::Duration;

struct DisplayHintSettings {
    Duration AppearDuration{30}, DisappearDuration{15};
    FloatRange MoveRange;  ///< of the bubble, from hidden to shown
};
FIELDS(DisplayHintSettings, AppearDuration, DisappearDuration, MoveRange)

class DisplayHintView final : public ComponentWith<DisplayHintSettings, ScreenView<DisplayableView>> {
    // Both parts are looked up under the same name, so the group that hides the line and the
    // revealer that writes it belong to one object.
    struct Line {
        Line(Engine::Component& p_view, const std::string& p_name) : Group(p_view, p_name), Revealer(p_view, p_name) {}
        // The group becomes opaque at once. What the player sees as an animation is the revealer's
        // work, so the alpha must be set before it starts.
        void Reveal() const {
            Group->SetAlpha(1);
            Revealer->StartRevealingText();
        }

        Part<Engine::CanvasGroup> Group;
        Part<TextRevealer> Revealer;
    };

    void OnChanged(UIEntity&, const Displayable& p_displayable) override {
        if (p_displayable.IsVisible) return Appear();
        // The view stays visible until the slide is complete; hiding it at once would cut the
        // movement off. This slide has no From, unlike the one in Appear, so it starts where the
        // bubble is, even halfway in.
        m_animation = Slide(Get().MoveRange.Min, Get().DisappearDuration).OnComplete([this] { SetVisibility(false); });
    }

    void Appear() {
        SetVisibility(true);
        // An earlier showing has left these at an alpha of 1. Without this, the old content would
        // ride in with the bubble.
        for (const auto* group : {&m_hintIcon, &m_hintLine.Group, &m_assist.Group}) (*group)->SetAlpha(0);
        // The calls take no time of their own, so the icon fades in while the line is still being
        // revealed. With an AppearDuration of 30, the bubble arrives at 30, the icon is complete
        // at 45, and the assist line starts then.
        m_animation = Tween::Sequence()
                          .Append(Slide(Get().MoveRange.Max, Get().AppearDuration).From(Get().MoveRange.Min))
                          .AppendCall([this] { m_hintLine.Reveal(); })
                          .Append(TweenAlpha(*m_hintIcon, 1, Get().AppearDuration.Seconds() / 2))
                          .AppendCall([this] { m_assist.Reveal(); })
                          .BoundTo(Owner());
    }

    Tween Slide(float p_to, Duration p_length) const {
        return TweenAnchoredPosition(*m_bubble, EAxis::Y, p_to, p_length.Seconds());
    }

    Part<RectTransform> m_bubble{*this, "Bubble"};
    Part<Engine::CanvasGroup> m_hintIcon{*this, "HintIcon"};
    Line m_hintLine{*this, "HintLine"}, m_assist{*this, "Assist"};
    Engine::RunningTween m_animation;
};

struct HintViewSettings {
    Color BaseColor{1, 1, 1, 1};
};
FIELDS(HintViewSettings, BaseColor)

class HintView final : public ComponentWith<HintViewSettings, ScreenView<ViewOf<UIEntity, Hint>>> {
    void OnStart() override {
        OnClickOf("Close", [this] {
            // Without a hint, the click must leave no HintChecked behind: the next hint would
            // start as acknowledged, and AHintHighlighter would not mark its element.
            if (!Entity().Has<Hint>()) return;
            HintsUtil::CheckHint(Entity().Get<Hint>().HintType);
            Entity().Set<HintChecked>(true);
        });
    }

    void OnChanged(UIEntity&, const Hint& p_hint) override {
        // HintCheckedView colours a part of the same name, so each new hint has to restore the
        // base colour.
        m_bubble->SetColor(Get().BaseColor);
        m_hintTitle->SetText(
            Localization::TermTable::Translate(Role().config.Unique<HintsConfigComponent>().HintsTitle));
        ShowText(p_hint);
    }
    // Nothing is cleared here. The last text stays in the bubble while DisplayHintView slides it
    // out.
    void OnRemoved(UIEntity&, Removed<Hint>) override {}

    void OnUpdate() override {
        // HaveChanged stands first because it must run in each frame, also without a hint. A
        // change that it uses up then is not lost, since OnChanged picks the text for the controls
        // in use anyway.
        if (m_controls.HaveChanged() && IsLinked() && Entity().Has<Hint>()) ShowText(Entity().Get<Hint>());
    }

    void ShowText(const Hint& p_hint) const {
        // End a running animation of the text first: it would write the last text over this one.
        m_hintLine->ShowEverythingWithoutAnimation();
        m_hintLineLabel->SetText(TextForControlsInUse(p_hint.Text));
    }

    Part<Engine::Image> m_bubble{*this, "Bubble"};
    Part<TextRevealer> m_hintLine{*this, "HintLine"};
    Part<Engine::Label> m_hintTitle{*this, "HintTitle"};
    Part<Engine::Label> m_hintLineLabel{*this, "HintLine"};
    ControlsInUse m_controls;
};

struct HintCheckedSettings {
    Color CheckedColor{1, 1, 1, 1};
    Duration TimeBeforeDisparitionDuration{60};
};
FIELDS(HintCheckedSettings, CheckedColor, TimeBeforeDisparitionDuration)

class HintCheckedView final : public ComponentWith<HintCheckedSettings, ScreenView<ViewOf<UIEntity, HintChecked>>> {
    void OnChanged(UIEntity& p_overlay, const HintChecked&) override {
        m_bubble->SetColor(Get().CheckedColor);
        if (!p_overlay.Has<Hint>()) return;
        // The type is copied for the call below. When the wait ends, the overlay may hold another
        // hint, and RemoveHintHandler ignores a type that is not on it.
        const EHintType type = p_overlay.Get<Hint>().HintType;
        // Acknowledge and ServerCheckHintHandler only set HintChecked on the overlay. For them,
        // this is the place where the hint is stored as seen.
        HintsUtil::CheckHint(type);
        m_waiting =
            Tween::Sequence().AppendInterval(Get().TimeBeforeDisparitionDuration.Seconds()).AppendCall([this, type] {
                Send<Hints::Inputs::RemoveHint>({type});
            });
    }

    Part<Engine::Image> m_bubble{*this, "Bubble"};
    LinkedTween m_waiting{*this};
};

struct HintGroupTarget {
    EHintType HintType = EHintType::None;
    PartName TargetGroup;  ///< the group of its arrow, which is authored with an alpha of 0
};
FIELDS(HintGroupTarget, HintType, TargetGroup)

struct HintArrowSettings {
    // A hint type without an entry here gets no arrow. If a type is listed twice, the first entry
    // counts.
    std::vector<HintGroupTarget> Targets;
    Duration MoveDuration{20};
    // Offsets from the place where the arrow was authored, not positions.
    FloatRange MoveRange{0, 30};
    bool IsHorizontal = false;
};
FIELDS(HintArrowSettings, Targets, MoveDuration, MoveRange, IsHorizontal)

class HintArrowView final : public ComponentWith<HintArrowSettings, ScreenView<ViewOf<UIEntity, HintHighlighted>>> {
    void OnChanged(UIEntity& p_target, const HintHighlighted& p_highlighted) override {
        // Puts the arrow of an earlier hint back to rest first. Otherwise m_rest could be read in
        // the middle of a swing, and the arrow would drift further with each hint.
        OnRemoved(p_target, {});
        const auto entry = std::ranges::find(Get().Targets, p_highlighted.HintType, &HintGroupTarget::HintType);
        if (entry == Get().Targets.end()) return;
        m_arrow = PartOf<Engine::CanvasGroup>(Owner(), entry->TargetGroup);
        m_arrow->SetAlpha(1);
        RectTransform& rect = PartOf<RectTransform>(Owner(), entry->TargetGroup);
        m_rest = rect.AnchoredPosition();
        const Vector2 along = Get().IsHorizontal ? Vector2{1, 0} : Vector2{0, 1};
        // With a rest position of y = 100 and the default range, the arrow swings between 100 and
        // 130, and needs MoveDuration for each direction.
        m_move = TweenAnchoredPosition(rect, m_rest + along * Get().MoveRange.Max, Get().MoveDuration.Seconds())
                     .From(m_rest + along * Get().MoveRange.Min)
                     .Loops(Tween::FOREVER, Engine::ELoop::Yoyo);
    }

    void OnRemoved(UIEntity&, Removed<HintHighlighted>) override {
        // The movement must end before the position is restored, or its next step would overwrite
        // it.
        m_move.Kill();
        if (!m_arrow) return;
        m_arrow->SetAlpha(0);
        m_arrow->Owner().Find<RectTransform>()->SetAnchoredPosition(m_rest);
        m_arrow = {};
    }

    // Null while no arrow is shown. m_rest has a meaning only while this is set.
    Engine::Ref<Engine::CanvasGroup> m_arrow;
    Vector2 m_rest;
    Engine::RunningTween m_move;
};

struct RemoveHintSettings {
    PartName Button;
    EHintType HintType = EHintType::None;
};
FIELDS(RemoveHintSettings, Button, HintType)

/// Its object has the button to which a hint belongs. A click acknowledges the hint.
template <class TButton>
class ARemoveHintView : public ComponentWith<RemoveHintSettings, ScreenView<>> {
    void OnStart() final {
        m_button->OnClick.Always([this] {
            // Checked at the time of the click, because the handler stays on the button even while
            // the view has no entity. Acknowledge searches the whole UI context, so the button
            // need not know where the hint is.
            if (IsLinked()) HintsUtil::Acknowledge(Role().uI, Get().HintType);
        });
    }

    // The name of the part comes from the settings, so one class serves differently named buttons.
    Part<TButton> m_button{*this, &Settings::Button};
};
class RemoveHintBtnView final : public ARemoveHintView<Engine::Button> {};
class RemoveHintDrovBtnView final : public ARemoveHintView<DrovButtonBase> {};

}

LISTED(UI::Hints::DisplayHintView)
LISTED(UI::Hints::HintView)
LISTED(UI::Hints::HintCheckedView)
LISTED(UI::Hints::HintArrowView)
LISTED(UI::Hints::RemoveHintBtnView)
LISTED(UI::Hints::RemoveHintDrovBtnView)
