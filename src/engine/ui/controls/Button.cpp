/*
 * Gives buttons their shrinking press and toggles their state and look. A release starts the tween
 * back, then reports the click and last the lifted finger. A toggle's click goes on to Change,
 * which stores the state, switches exclusive siblings off and then notifies, while Show moves the
 * visible parts to the stored state.
 */
#include "engine/ui/controls/Button.h"

#include "engine/tweens/Tweens.h"

namespace Drovix::Engine {

void Button::OnPress(Finger&) {
    constexpr float GIVE = 8;  // units: a wide row shrinks no more than a small button
    // Kept until the tween back has completed: a press in between would otherwise take a half
    // shrunken scale for the resting one.
    if (!m_restingScale) m_restingScale = Owner().LocalScale();
    const float width = Ensure<RectTransform>(Owner()).Size().X;
    // A width of 400 shrinks to 0.98; widths up to 100 shrink to 0.92.
    m_giving = TweenScale(Owner(), *m_restingScale * (1 - GIVE / std::max(width, 100.0f)), 0.06f);
    OnFingerDown.Invoke();
}

void Button::OnRelease(Finger&, bool p_isClick) {
    m_giving = TweenScale(Owner(), m_restingScale.value_or(Owner().LocalScale()), 0.15f)
                   .Ease(EEase::OutBack)
                   .OnComplete([this] { m_restingScale.reset(); });
    if (p_isClick) Click();
    OnFingerUp.Invoke();
}

void Toggle::OnSet() { Show(Owner().IsActiveInScene() ? 0.12f : 0); }

void Toggle::Click() {
    Button::Click();
    // An exclusive toggle that is on stays on when clicked, and Change then returns without
    // notifying.
    SetOn(Get().IsExclusive || !IsOn());
}

void Toggle::Change(bool p_isOn, bool p_notifies) {
    if (p_isOn == IsOn()) return;
    Put(&ToggleSettings::IsOn, p_isOn);
    // Collected before any of them changes, because their listeners may alter the children or
    // destroy toggles. Switching off collects nobody, so the calls below go no deeper.
    std::vector<Ref<Toggle>> others;
    if (p_isOn && Get().IsExclusive && Owner().Parent())
        for (const Object* sibling : Owner().Parent()->Children())
            if (auto* other = sibling->Find<Toggle>(); other && other != this && other->Get().IsExclusive)
                others.push_back(other);
    const Ref<Toggle> self = this;
    for (const Ref<Toggle>& other : others)
        if (other) other->Change(false, p_notifies);
    // The siblings have notified by now, and one of their listeners may have destroyed this
    // toggle.
    if (p_notifies && self) OnValueChanged.Invoke(p_isOn);
}

void Toggle::Show(float p_seconds) {
    const float end = IsOn() ? 1 : 0;
    m_change = Tween::Sequence().BoundTo(Owner());
    if (m_on) m_change.Join(TweenAlpha(*m_on, end, p_seconds));
    if (m_knob) {
        const auto place = [](RectTransform& p_knob, float p_x) {
            RectSettings settings = p_knob.Get();
            // One share for anchors and pivot keeps the knob inside its parent: at 0 the left
            // edges meet, at 1 the right ones, if the anchored x is 0.
            settings.AnchorMin.X = settings.AnchorMax.X = settings.Pivot.X = p_x;
            p_knob.Set(settings);
        };
        m_change.Join(TweenOf(
            *m_knob, [](const RectTransform& p_knob) { return p_knob.Get().Pivot.X; }, place, end, p_seconds));
    }
    if (p_seconds == 0) m_change.Complete();
    if (m_page) m_page->SetActive(IsOn());
}

}
