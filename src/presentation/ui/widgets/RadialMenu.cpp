/*
 * Follows one finger and turns its way from the start position into one of eight directions, each
 * of which stands for an element. Enable keeps the finger, collects the elements and subscribes to
 * the touch events; each move updates the angle, the distance, the highlight and the knob; the
 * lift passes the chosen element, or null, to the callback. Disable ends the subscriptions, and
 * until then another Enable has no effect. The elements do their own fading and highlighting.
 */
#include "presentation/ui/widgets/RadialMenu.h"

#include "core/base/JDebug.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "engine/input/Screen.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/Buttons.h"

namespace Drovix::UI {

using namespace Engine;

ERadialMenuDir DirectionOf(float p_angle) {
    if (std::isnan(p_angle)) return ERadialMenuDir::None;
    // An angle exactly on a border belongs to the next sector in clockwise direction.
    const auto sector = static_cast<int>(std::ceil((Clamp(p_angle, -180, 180) - 22.5) / 45));
    // The sector runs from -4 to 4, and adding 8 keeps the remainder from being negative. 90
    // degrees gives sector 2 and so North (3); -90 gives -2, then 6, and so South (7). Both -180
    // and 180 end at West (5).
    return static_cast<ERadialMenuDir>((sector + 8) % 8 + 1);
}

static void Fade(Object& p_object, RunningTween& p_running, bool p_isVisible, Times::Duration p_duration) {
    CanvasGroup& group = Ensure<CanvasGroup>(p_object);
    // The old tween is stopped even if the alpha is already right, because a fade that has just
    // begun would otherwise still carry it away from there.
    p_running.Kill();
    if (const float end = p_isVisible ? 1 : 0; group.Alpha() != end)
        p_running = TweenAlpha(group, end, p_duration.Seconds());
}

void RadialMenuElementView::OnAwake() { m_baseColor = m_background->GetColor(); }

void RadialMenuElementView::Init(std::function<void()> p_onClick, Times::Duration p_fadeDuration) {
    // A highlight tween that is still running would overwrite the base colour set below.
    m_highlight.Kill();
    m_background->SetColor(m_baseColor);
    if (auto* button = Owner().FindBelow<DrovButtonBase>(); button && p_onClick) {
        button->OnFingerUp = {};
        button->OnFingerUp.Always(std::move(p_onClick));
    }
    // SetVisibility reads this duration, so it must be stored first.
    m_fadeAnimDuration = p_fadeDuration;
    SetVisibility(true);
}

void RadialMenuElementView::SetVisibility(bool p_isVisible) { Fade(Owner(), m_fade, p_isVisible, m_fadeAnimDuration); }

void RadialMenuElementView::SetHighlight(bool p_isActive) {
    m_highlight = TweenColor(*m_background, p_isActive ? Get().SelectedColor : m_baseColor, 0.2f);
}

void CommunemoteRadialMenuElementView::Init(const Communication::Communemote& p_phrase, std::function<void()> p_onClick,
                                            Times::Duration p_fadeDuration) {
    m_phrase = p_phrase;
    m_face->SetText(Localization::LocalizedTextProvider::WithTerm(p_phrase.Text).GetText());
    m_face->SetEnabled(true);
    RadialMenuElementView::Init(std::move(p_onClick), p_fadeDuration);
}

void EmoteRadialMenuElementView::Init(const SpriteReference& p_icon, float p_clipSeconds, int32_t p_emoteIdx,
                                      std::function<void()> p_onClick, Times::Duration p_fadeDuration) {
    m_animDuration = Times::Duration::FromSeconds(p_clipSeconds);
    // The index is set before the icon is requested, because a failed load calls Reset, which puts
    // it back to -1.
    m_emoteIdx = p_emoteIdx;
    RadialMenuElementView::Init(std::move(p_onClick), p_fadeDuration);
    const Ref<Image> image = *m_face;
    // The image stays hidden until its icon has loaded, so a reused element doesn't show its
    // former one.
    image->SetEnabled(false);
    m_icon.Want(p_icon.RuntimeKey().value_or(""), [this, image, p_icon](Assets::AssetLoad& p_asset) {
        if (!image || !p_asset.GetShared<SpritePicture>()) {
            JDebug::LogError("Cannot load icon ref: " + p_asset.Key());
            return Reset();
        }
        image->SetSprite(p_icon);
        image->SetEnabled(true);
    });
}

void RadialMenu::OnAwake() {
    // A width of 200 and a coefficient of 0.25 give a dead zone of 50.
    m_maxDistance = Ensure<RectTransform>(Owner()).SizeDelta().X * Get().FingerMaxTravelDistCoef;
    m_fingerPosFeedback->Place();
    m_knob = m_fingerPosFeedback->Owner();
    m_fingerPosOrigin = m_knob->LocalPosition();
}

void RadialMenu::Enable(Finger& p_finger, Selection p_onElementSelected) {
    if (m_trackedFinger) return;
    m_trackedFinger = p_finger.Keep();
    Rest();  // the last finger may never have been lifted from the wheel
    m_onElementSelected = std::move(p_onElementSelected);
    // The elements are collected once for each tracked finger. Ones added later are not found
    // until the next Enable.
    m_elements = Elements();
    // The element that was highlighted last gets its colour back now, unless its owner has already done that.
    if (m_highlighted) std::exchange(m_highlighted, {})->SetHighlight(false);
    const auto listen = [this](JAction<Finger&>& p_event, void (RadialMenu::*p_handle)(Finger&)) {
        return p_event.Subscribe([this, p_handle](Finger& p_any) {
            // The touch events report every finger, so the others are filtered out here by
            // identity.
            if (Anchor().IsAlive() && m_trackedFinger.get() == &p_any) (this->*p_handle)(p_any);
        });
    };
    m_moves = listen(Touches::OnFingerMoved, &RadialMenu::OnFingerMoved);
    m_lifts = listen(Touches::OnFingerUp, &RadialMenu::OnFingerUp);
}

void RadialMenu::Disable() {
    // The exchange makes a second call harmless and frees the menu for another finger.
    if (!std::exchange(m_trackedFinger, {})) return;
    m_moves.Stop();
    m_lifts.Stop();
    m_onElementSelected = nullptr;
}

void RadialMenu::SetVisibility(bool p_isVisible) { Fade(Owner(), m_fade, p_isVisible, Get().FadeAnimDuration); }

void RadialMenu::SetItemsPosition() {
    for (const RadialMenuElementView* element : Elements()) {
        const Vector3 out = element->Owner().LocalRotation() * UP * Get().Space;
        Ensure<RectTransform>(element->Owner()).SetAnchoredPosition({out.X, out.Y});
    }
}

RadialMenuElementView* RadialMenu::ElementInDirection() const {
    const auto direction = static_cast<size_t>(DirectionOf(m_curAngle));
    if (direction == 0)
        JDebug::LogError("Angle not recognized: " + std::to_string(m_curAngle) + " for radial menu " + Owner().Name());
    // Gives null when the menu has fewer elements than the direction needs: with six elements,
    // South (7) and SouthEast (8) have none.
    return direction > 0 && direction <= m_elements.size() ? m_elements[direction - 1] : nullptr;
}

void RadialMenu::OnFingerMoved(Finger& p_finger) {
    const auto& rect = Ensure<RectTransform>(Owner());
    // Both points are converted to the menu's local space, because m_maxDistance is measured there
    // and not in pixels.
    const Vector2 way = rect.ToLocal(p_finger.Position) - rect.ToLocal(p_finger.StartPosition);
    m_curAngle = std::atan2(way.Y, way.X) * RADIANS_TO_DEGREES;
    m_curDist = way.Length();
    if (RadialMenuElementView* element = ElementInDirection(); element != m_highlighted.Get()) {
        if (m_highlighted) m_highlighted->SetHighlight(false);
        m_highlighted = m_curDist > m_maxDistance ? element : nullptr;
        if (m_highlighted) m_highlighted->SetHighlight(true);
    }
    const Vector2 moved = p_finger.Position - p_finger.StartPosition;
    // The knob moves by the finger's share of the screen: 216 of 1080 pixels move it by 80 in a
    // menu 400 wide. The next line caps this at 0.6 of the dead zone, so with a dead zone of 100
    // it stops at 60 and keeps its direction.
    Vector2 shift{rect.Size().X * moved.X / Screen::Width(), rect.Size().Y * moved.Y / Screen::Height()};
    if (const float most = m_maxDistance * 0.6f; shift.Length() > most) shift = shift.Normalized() * most;
    if (m_knob) m_knob->SetLocalPosition(m_fingerPosOrigin + Vector3{shift.X, shift.Y, 0});
}

void RadialMenu::Rest() {
    m_curAngle = m_curDist = 0;
    if (m_knob) m_knob->SetLocalPosition(m_fingerPosOrigin);
}

void RadialMenu::OnFingerUp(Finger& p_finger) {
    // The element must be found before Rest sets the angle and the distance to zero. A finger that
    // never moved has the distance 0 and so selects nothing.
    RadialMenuElementView* element = m_curDist < m_maxDistance || p_finger.IsCancelled ? nullptr : ElementInDirection();
    Rest();
    if (const Selection select = m_onElementSelected) select(element);  // a copy: it disables the menu
}

}

LISTED(UI::RadialMenu)
LISTED(UI::RadialMenuElementView)
LISTED(UI::CommunemoteRadialMenuElementView)
LISTED(UI::EmoteRadialMenuElementView)
