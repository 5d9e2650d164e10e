#include "presentation/ui/elements/Displayables.h"

#include <functional>

#include "core/math/Ranges.h"
#include "core/views/Listed.h"
#include "data/realm/Tracking.h"
#include "data/ui/Menus.h"
#include "engine/Loop.h"
#include "engine/animation/Animator.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

using namespace Engine;

bool IsMenuOpen(UIContext& p_ui) {
    return p_ui.Is<CurrentMenu>() || IsDisplayed(p_ui.UniqueEntity<Tracking::UI::MapOverlay>());
}

void DisplayBehaviour::Start(bool p_toVisible) { m_visibilityCoroutine.Start(Transition(p_toVisible)); }

void DisplayableView::OnAwake() {
    const auto* canvas = Owner().Find<Canvas>();
    if (canvas && !Owner().Find<CanvasGroup>()) {
        m_isVisible = canvas->IsEnabled();
        return;
    }
    m_isVisible = m_showByDefault = Ensure<CanvasGroup>(Owner()).Alpha() >= 0.5f;
    Display(m_isVisible);
}

void DisplayableView::SetVisibility(bool p_isVisible) {
    if (std::exchange(m_isVisible, p_isVisible) == p_isVisible) return;
    m_visibilityCoroutine.Start(Change(p_isVisible));
}

void DisplayableView::OnUnlinked() {
    m_isVisible = m_showByDefault;
    if (Anchor().IsAlive()) Display(m_isVisible);
}

Routine DisplayableView::Change(bool p_toVisible) {
    // The element needs its place in a layout as soon as one sees it coming. Otherwise it would lie on its siblings.
    if (p_toVisible && m_element) m_element->SetIgnored(false);
    if (m_behaviour) co_await m_behaviour->Transition(p_toVisible);
    Display(p_toVisible);
}

void DisplayableView::Display(bool p_isVisible) {
    // Not a part: a layer of the interface gets its canvas later.
    if (auto* canvas = Owner().Find<Canvas>()) return canvas->SetEnabled(p_isVisible);
    Ensure<CanvasGroup>(Owner()).Display(p_isVisible);
    if (m_element) m_element->SetIgnored(!p_isVisible);
}

/// Calls p_set with values from 0 to 1 during p_seconds, as long as the component lives.
static Routine Over(Ref<Component> p_owner, float p_seconds, std::function<void(float)> p_set) {
    const double start = GameTime();
    while (p_owner && p_seconds >= 0.001f && GameTime() < start + p_seconds) {
        p_set(static_cast<float>(GameTime() - start) / p_seconds);
        co_await NextFrame();
    }
    if (p_owner) p_set(1);
}

struct FadingSettings {
    float ShowFadeDuration = 0.5f, HideFadeDuration = 0.5f;
};
FIELDS(FadingSettings, ShowFadeDuration, HideFadeDuration)

struct DisplayableFading final : ComponentWith<FadingSettings, DisplayBehaviour> {
    Routine Transition(bool p_toVisible) override {
        CanvasGroup& group = Ensure<CanvasGroup>(Owner());
        return Over(this, p_toVisible ? Get().ShowFadeDuration : Get().HideFadeDuration,
                    [&group, from = group.Alpha(), to = p_toVisible ? 1.f : 0.f](float p_share) {
                        group.SetAlpha(Lerp(from, to, p_share));
                    });
    }
};

/// Makes an element visible at once when it moves onto the screen. Otherwise its view would show it only after it has
/// arrived.
static void Uncover(Object& p_object) {
    if (auto* group = p_object.Find<CanvasGroup>()) group->SetAlpha(1);
}

struct MovementSettings {
    Vector2 HiddenAnchoredPosition, ShowedAnchoredPosition;
    float Duration = 0.2f;  ///< of the whole movement
};
FIELDS(MovementSettings, HiddenAnchoredPosition, ShowedAnchoredPosition, Duration)

struct DisplayableMovement final : ComponentWith<MovementSettings, DisplayBehaviour> {
    Routine Transition(bool p_toVisible) override {
        if (p_toVisible) Uncover(Owner());
        RectTransform& rect = Ensure<RectTransform>(Owner());
        const auto [hidden, shown, seconds] = Get();
        const Vector2 from = rect.AnchoredPosition(), to = p_toVisible ? shown : hidden;
        return Over(this, hidden == shown ? 0 : seconds * Distance(from, to) / Distance(hidden, shown),
                    [&rect, from, to](float p_share) { rect.SetAnchoredPosition(Lerp(from, to, p_share)); });
    }
};

struct DisplayAnimatorSettings {
    std::string AnimationIn = "In", AnimationOut = "Out";  ///< states of the animator on the same object
};
FIELDS(DisplayAnimatorSettings, AnimationIn, AnimationOut)

class DisplayAnimator final : public ComponentWith<DisplayAnimatorSettings, DisplayBehaviour> {
    Routine Transition(bool p_toVisible) override {
        if (p_toVisible) Uncover(Owner());
        return Play(m_animator.Get(), p_toVisible ? Get().AnimationIn : Get().AnimationOut);
    }

    static Routine Play(Ref<Animator> p_animator, std::string p_state) {
        while (p_animator && !p_animator->Owner().IsActiveInScene()) co_await NextFrame();
        if (!p_animator) co_return;
        p_animator->Play(p_state);
        p_animator->Advance(0);  // otherwise one frame would show its end
        co_await Seconds(p_animator->CurrentState().Seconds);
    }

    Part<Animator> m_animator{*this};
};

struct HighlightSettings {
    PartName Target = "Highlight";  ///< an object with a canvas group
    Times::Duration Duration{30};
    FloatRange Range{1, 2.5f};
    bool IsHorizontal = false;  ///< for an element that moves
};
FIELDS(HighlightSettings, Target, Duration, Range, IsHorizontal)

/// Moves the target back and forth while the element is highlighted.
class AHighlightedView : public UIView<HighlightSettings, Highlighted> {
    virtual Tween Swing(Object& p_target) = 0;

    void OnChanged(UIEntity&, const Highlighted&) final {
        if (m_fadeTween.IsActive()) return;
        Target().SetAlpha(1);
        m_fadeTween = Swing(Target().Owner()).Loops(Tween::FOREVER, ELoop::Yoyo);
    }
    void OnRemoved(UIEntity&, Removed<Highlighted>) final {
        m_fadeTween.Kill();
        Target().SetAlpha(0);
    }
    CanvasGroup& Target() const { return *m_target; }

    Part<CanvasGroup> m_target{*this, &Settings::Target};
    RunningTween m_fadeTween;
};

class HighlightedView final : public AHighlightedView {
    Tween Swing(Object& p_target) override {
        return TweenScale(p_target, ONE * Get().Range.Max, Get().Duration.Seconds()).From(ONE * Get().Range.Min);
    }
};

class HighlightedMovingView final : public AHighlightedView {
    Tween Swing(Object& p_target) override {
        // Local values are used, because the place in the world changes with the size of the window.
        RectTransform& rect = Ensure<RectTransform>(p_target);
        const EAxis axis = Get().IsHorizontal ? EAxis::X : EAxis::Y;
        const Vector2 place = rect.AnchoredPosition();
        if (!m_initialPosition) m_initialPosition = Get().IsHorizontal ? place.X : place.Y;
        return TweenAnchoredPosition(rect, axis, *m_initialPosition + Get().Range.Max, Get().Duration.Seconds())
            .From(*m_initialPosition + Get().Range.Min);
    }

    std::optional<float> m_initialPosition;
};

}

LISTED(UI::DisplayableView)
LISTED(UI::DisplayableFading)
LISTED(UI::DisplayableMovement)
LISTED(UI::DisplayAnimator)
LISTED(UI::HighlightedView)
LISTED(UI::HighlightedMovingView)
