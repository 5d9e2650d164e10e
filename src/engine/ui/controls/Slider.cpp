/*
 * Both controls turn a finger's place into a share of the track, the share into a value, and the
 * value into anchors of the handle. SetValue stores the value and raises the event if it changed,
 * while OnSet only redraws. The slider waits for a click or a clear drag, but the scrollbar
 * follows from the press on and remembers where its handle was gripped.
 */
#include "engine/ui/controls/Slider.h"

namespace Drovix::Engine {

using Handle = OptionalPart<RectTransform>;

// The track is the handle's parent, or the control itself without a handle. The share isn't
// limited: a finger beyond the track gives less than 0 or more than 1. A track without length
// gives 0.
static float ShareOfTrack(Object& p_control, const Handle& p_handle, int p_axis, Vector2 p_screenPosition) {
    Object* parent = p_handle ? p_handle->Owner().Parent() : nullptr;
    const RectTransform& track = Ensure<RectTransform>(parent ? *parent : p_control);
    const float length = Along(track.Size(), p_axis);
    return length > 0 ? Along(track.ToLocal(p_screenPosition) - MinOf(track.GetRect()), p_axis) / length : 0;
}

static void Span(const Handle& p_rect, int p_axis, float p_from, float p_to) {
    if (!p_rect) return;
    RectSettings settings = p_rect->Get();
    Along(settings.AnchorMin, p_axis) = p_from;
    Along(settings.AnchorMax, p_axis) = p_to;
    p_rect->Set(settings);
}

float Slider::Allowed(float p_value) const {
    // Rounds before it limits, so a bound that isn't whole can still be the result: with Max 2.5,
    // 2.6 becomes 3 and then 2.5.
    return Clamp(Get().WholeNumbers ? std::round(p_value) : p_value, Get().Min, Get().Max);
}

void Slider::SetValue(float p_value) {
    const float before = Value();
    SetValueWithoutNotify(p_value);
    if (Value() != before) OnValueChanged.Invoke(Value());
}

void Slider::SetBounds(float p_min, float p_max) {
    Put(&SliderSettings::Min, p_min);
    Put(&SliderSettings::Max, p_max);
    // Value() already uses the new bounds here, so an 8 is stored as 5 when the bounds become 0 to
    // 5.
    SetValueWithoutNotify(Value());
}

void Slider::OnSet() {
    const float range = Get().Max - Get().Min, share = range > 0 ? (Value() - Get().Min) / range : 0;
    Span(m_fill, 0, 0, share);
    Span(m_handle, 0, share, share);
}

void Slider::Follow(const Finger& p_finger) {
    SetValue(Lerp(Get().Min, Get().Max, ShareOfTrack(Owner(), m_handle, 0, p_finger.Position)));
}

void Slider::OnMove(Finger& p_finger) {
    // The slider moves only when it is clear that the finger doesn't scroll the list around it.
    if (p_finger.StartElement.IsTo(Owner()) && IsInteractable() &&
        (TakesDrag(p_finger.Position - p_finger.StartPosition) || p_finger.Age > 0.3f))
        Follow(p_finger);
}

void Slider::OnRelease(Finger& p_finger, bool p_isClick) {
    if (p_isClick) Follow(p_finger);
}

void Scrollbar::SetValue(float p_value) {
    const float before = Value();
    SetValueWithoutNotify(p_value);
    if (Value() != before) OnValueChanged.Invoke(Value());
}

void Scrollbar::OnSet() {
    // The handle's start has only the rest of the track to move in. Size 0.2 and value 0.5 cover
    // 0.4 to 0.6.
    const float start = Value() * (1 - Get().Size);
    Span(m_handle, Get().IsVertical, start, start + Get().Size);
}

void Scrollbar::OnPress(Finger& p_finger) {
    m_grip = ShareOfTrack(Owner(), m_handle, Get().IsVertical, p_finger.Position) - Value() * (1 - Get().Size);
    // A press beside the handle grips its middle, so the handle jumps to the finger.
    if (m_grip < 0 || m_grip > Get().Size) m_grip = Get().Size / 2;
    OnMove(p_finger);
}

void Scrollbar::OnMove(Finger& p_finger) {
    // A handle that fills the track can't move, and would cause a division by zero.
    if (Get().Size < 1)
        SetValue((ShareOfTrack(Owner(), m_handle, Get().IsVertical, p_finger.Position) - m_grip) / (1 - Get().Size));
}

}
