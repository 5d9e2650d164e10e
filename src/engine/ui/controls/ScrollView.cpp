/*
 * Scrolling means changing the anchored position of the content, which fingers, wheel, bar and
 * setters all do directly. Ends gives the limits and Inside applies them. OnLateUpdate then
 * follows the finger or lets the content glide, and compares the position with that of the frame
 * before. From this it gets the speed for the glide and raises OnValueChanged, so the setters
 * raise nothing themselves.
 */
#include "engine/ui/controls/ScrollView.h"

#include "engine/Loop.h"
#include "engine/ui/Layout.h"

namespace Drovix::Engine {

void ScrollView::OnAwake() {
    if (!m_bar) return;
    m_bar->OnValueChanged.Always([self = Ref(this)](float p_value) {
        if (!self) return;
        Vector2 position = self->NormalizedPosition();
        Along(position, self->m_bar->Get().IsVertical) = p_value;
        self->SetNormalizedPosition(position);
    });
}

// The first end is where the lower edges of content and view meet: the current anchored position
// plus the way between these edges in the parent's space.
std::pair<float, float> ScrollView::Ends(int p_axis) const {
    const RectTransform& content = Content();
    const Rect view = Viewport().GetRect(), inner = content.GetRect();
    const Vector3 local = content.Owner().LocalPosition();
    const float atLow =
        Along(content.AnchoredPosition() + MinOf(view) - MinOf(inner) - Vector2{local.X, local.Y}, p_axis);
    const float spare = Along(SizeOf(view) - SizeOf(inner), p_axis);
    // Larger content moves left or down to show its far end, so the second end is the smaller
    // number. A view of 300 and content of 1000 give 0 and -700 when the edges meet at 0.
    if (spare < 0) return {atLow, atLow + spare};
    // Content that fits has one resting place, and its pivot shares out the spare room: pivot 1
    // puts it at the top or right, 0 at the bottom or left.
    const float rest = atLow + spare * Along(content.Get().Pivot, p_axis);
    return {rest, rest};
}

Vector2 ScrollView::Inside(Vector2 p_position) const {
    // The high end is passed as the lower limit, because Ends returns descending numbers.
    for (const int axis : {0, 1})
        if (const auto [low, high] = Ends(axis); Scrolls(axis))
            Along(p_position, axis) = Clamp(Along(p_position, axis), high, low);
    return p_position;
}

Vector2 ScrollView::NormalizedPosition() const {
    // An axis on which everything fits reports left or top. While the content is stretched past an
    // end, the result lies outside 0 to 1.
    Vector2 position{0, 1};
    for (const int axis : {0, 1})
        if (const auto [low, high] = Ends(axis); low != high)
            Along(position, axis) = (Along(Content().AnchoredPosition(), axis) - low) / (high - low);
    return position;
}

void ScrollView::SetNormalizedPosition(Vector2 p_position) {
    // Ends reads the sizes, so the layout must be up to date first.
    RebuildLayout(Viewport());
    Vector2 position = Content().AnchoredPosition();
    for (const int axis : {0, 1})
        if (const auto [low, high] = Ends(axis); Scrolls(axis))
            Along(position, axis) = Lerp(low, high, Along(p_position, axis));
    Content().SetAnchoredPosition(position);
    StopMovement();
}

void ScrollView::FocusElement(const RectTransform& p_element) {
    const auto* row = Content().Owner().Find<LayoutGroup>();
    const float width = p_element.SizeDelta().X, step = width + (row ? row->Get().Spacing : 0);
    // The position that centres the first element. With a view of 500, elements of 100 and a
    // spacing of 20 it is 200, and the element with index 3 needs 200 - 360 = -160.
    const float middle = (Ensure<RectTransform>(Owner()).Size().X - width) / 2;
    RebuildLayout(Viewport());
    Content().SetAnchoredPosition(Inside({middle - step * static_cast<float>(p_element.Owner().SiblingIndex()), 0}));
    StopMovement();
}

// Takes only drags along an axis that scrolls and has something to show, and leaves the others to
// the controls above. Equal ways count as vertical.
bool ScrollView::TakesDrag(Vector2 p_way) const {
    const int axis = std::abs(p_way.X) > std::abs(p_way.Y) ? 0 : 1;
    return Scrolls(axis) && Ends(axis).first != Ends(axis).second;
}

void ScrollView::OnPress(Finger& p_finger) {
    m_finger = p_finger.Keep();
    m_grip = Content().AnchoredPosition() - Viewport().ToLocal(p_finger.Position);
    // Movement from before the press must not count towards the finger's speed.
    m_lastPosition = Content().AnchoredPosition();
    StopMovement();
}

void ScrollView::OnMove(Finger& p_finger) {
    if (m_finger.get() == &p_finger) Follow(p_finger.Position);
}

void ScrollView::Follow(Vector2 p_place) {
    // When the finger went down on something below the view that is no control, the view is pressed, but moves nothing
    // until it takes the drag.
    const Vector2 wanted = Viewport().ToLocal(p_place) + m_grip;
    // The grip takes up the finger's way, so that the content doesn't jump once the drag is taken
    // over.
    if (!m_finger->StartElement.IsTo(Owner())) return void(m_grip += Content().AnchoredPosition() - wanted);
    const Vector2 inside = Inside(wanted);
    Vector2 position = Content().AnchoredPosition();
    for (const int axis : {0, 1}) {
        constexpr float MOST_STRETCH = 160;
        // The pull past an end is halved, then weakened so that it stays below MOST_STRETCH. A
        // finger 320 too far gives 160, and then 160 / (1 + 1) = 80.
        const float beyond = Get().Movement == EScrollMovement::Elastic ? Along(wanted - inside, axis) / 2 : 0;
        if (Scrolls(axis)) Along(position, axis) = Along(inside, axis) + beyond / (1 + std::abs(beyond) / MOST_STRETCH);
    }
    Content().SetAnchoredPosition(position);
}

void ScrollView::OnRelease(Finger& p_finger, bool) {
    if (m_finger.get() == &p_finger) m_finger.reset();
}

void ScrollView::OnDisable() {
    m_finger.reset();
    StopMovement();
}

// Vertical wins when both axes scroll. Positive notches move the content down or right. At an end
// this still returns true, so the control above doesn't start to scroll; only content that fits
// leaves the wheel to it.
bool ScrollView::OnWheel(float p_notches) {
    const int axis = Get().Vertical;
    if (Ends(axis).first == Ends(axis).second) return false;
    const float way = p_notches * Get().WheelStep;
    Content().SetAnchoredPosition(
        Inside(Content().AnchoredPosition() + (axis == 1 ? Vector2{0, -way} : Vector2{way, 0})));
    StopMovement();
    return true;
}

void ScrollView::Swing(float p_seconds) {
    Vector2 position = Content().AnchoredPosition() + m_speed * p_seconds;
    const Vector2 beyond = position - Inside(position);
    const bool isOutside = beyond.Length() > 0.01f, isElastic = Get().Movement == EScrollMovement::Elastic;
    // Exponential decay makes the glide independent of the frame rate. About 5% of the speed is
    // left after a second, and far less past an end.
    m_speed *= std::exp((isOutside ? -30 : -3) * p_seconds);
    if (m_speed.Length() < 10 || (isOutside && !isElastic)) StopMovement();
    // Elastic content goes back by a share of the excess, about a fifth in a frame of 1/60 s, and
    // snaps when half a unit is left. Clamped content goes back at once.
    if (isOutside) position -= beyond * (isElastic && beyond.Length() > 0.5f ? 1 - std::exp(-14 * p_seconds) : 1);
    if (position != Content().AnchoredPosition()) Content().SetAnchoredPosition(position);
}

void ScrollView::ShowBar() {
    const int axis = m_bar->Get().IsVertical;
    const float view = Along(Viewport().Size(), axis), all = Along(Content().Size(), axis);
    m_bar->Owner().SetActive(all > view + 0.5f);
    if (all <= view) return;
    m_bar->SetSize(std::max(view / all, 0.1f));
    // Without an event, as the bar's listener would set the position again and stop the glide.
    m_bar->SetValueWithoutNotify(Along(NormalizedPosition(), axis));
}

void ScrollView::OnLateUpdate() {
    // Layout comes later in the frame: in the first frame on a new parent, the content would have a wrong position
    // without this.
    Content().Place();
    const float seconds = FrameSeconds();
    if (m_finger && !m_finger->IsActive) m_finger.reset();
    // Fingers move in ticks, and there may be several pictures in a tick.
    const Vector2 motion = m_finger ? Touches::MotionSinceUpdate(*m_finger) : Vector2{};
    if (motion != Vector2{}) Follow(m_finger->Position + motion);
    if (!m_finger) Swing(seconds);
    const Vector2 way = Content().AnchoredPosition() - m_lastPosition;
    m_lastPosition = Content().AnchoredPosition();
    // Smooths the speed over several frames: at 60 frames a second, a quarter of the new speed is
    // mixed in. A finger that rests before it lifts therefore leaves little glide.
    if (m_finger && seconds > 0) m_speed = Lerp(m_speed, way / seconds, seconds * 15);
    if (m_bar) ShowBar();
    if (way != Vector2{}) OnValueChanged.Invoke(NormalizedPosition());
}

}
