/*
 * Lets a card be dragged, tapped and flipped. A touch on an interactable card is kept in m_finger.
 * While it is active, each update moves the card with it and tilts it by the distance moved. When
 * it ends, the card is laid flat and slides home, and OnRelease is invoked. m_finger marks a card
 * as followed, so the ends of a drag go through StopFollowing, which clears it and undoes the
 * rotation and the sorting order. Keys skip the drag and count as taps. The flip works apart from
 * this, on a sheet of its own.
 */
#include "core/localization/NumberText.h"
#include "core/views/Listed.h"
#include "engine/Loop.h"
#include "engine/input/Screen.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "presentation/meta/cards/CardWidget.h"

namespace Drovix::Cards::UI {

using namespace Engine;

constexpr int32_t ABOVE_ALL = 1000;

void CardControls::OnEnable() {
    m_touches = Touches::OnFingerDown.Subscribe(this, &CardControls::FingerDown);
    m_taps = Touches::OnFingerTap.Subscribe(this, &CardControls::FingerTap);
}

void CardControls::OnDisable() {
    m_touches.Stop();
    m_taps.Stop();
    // No update will run to slide the card home, so it is put there at once.
    if (IsHeld()) Ensure<RectTransform>(Owner()).SetAnchoredPosition({});
    StopFollowing();
}

// Switching it off ends a drag or a slide home and leaves the card where it is, so that another
// animation can move it. Taps are still reported.
void CardControls::SetInteractable(bool p_is) {
    Put(&CardPhysicsInfo::IsInteractable, p_is);
    if (p_is) return;
    m_return.Kill();
    StopFollowing();
}

void CardControls::FingerDown(Finger& p_finger) {
    if (p_finger.StartElement.Get() != &Owner()) return;
    // A key can't move the card, so it chooses it at once. A player may hold the key for longer than a tap.
    if (p_finger.Kind == EFingerKind::Key) return OnTap.Invoke();
    if (!Get().IsInteractable) return;
    m_return.Kill();
    m_finger = p_finger.Keep();
    // The distance between card and finger is kept, so that the card doesn't jump when it is
    // gripped near its edge.
    m_grip = Vector2{Owner().WorldPosition().X, Owner().WorldPosition().Y} - p_finger.Position;
    m_pitch = m_roll = {};
    Canvas& canvas = Ensure<Canvas>(Owner());
    canvas.SetSortingOrder(ABOVE_ALL);
    m_scale = canvas.ScaleFactor();
    OnHold.Invoke();
}

void CardControls::FingerTap(Finger& p_finger) {
    if (p_finger.StartElement.Get() == &Owner() && p_finger.Kind != EFingerKind::Key) OnTap.Invoke();
}

void CardControls::StopFollowing() {
    if (!std::exchange(m_finger, nullptr)) return;
    Owner().SetLocalRotation(Quaternion::IDENTITY);
    Owner().Find<Canvas>()->Put(&CanvasSettings::SortingOrder, std::nullopt);
}

/// A critically damped spring turns the card back until it is flat.
void CardControls::Tilt::Step(float p_way, const CardPhysicsAxisInfo& p_info, float p_seconds) {
    Degrees = Clamp(Degrees + p_way * p_info.ForceMultiplier, p_info.MinDegrees, p_info.MaxDegrees);
    // The step is the exact solution of the spring, so long frames can't make it swing wildly.
    // With RestSeconds 0.5, stiffness is 2 / 0.05 = 40, and a card at 10 degrees without speed is
    // at about 8.6 after 1/60 second.
    const float stiffness = 2 / std::max(p_info.RestSeconds * 0.1f, 1e-4f), decay = std::exp(-stiffness * p_seconds);
    const float push = (Speed + stiffness * Degrees) * p_seconds;
    Speed = (Speed - stiffness * push) * decay;
    Degrees = (Degrees + push) * decay;
}

void CardControls::OnUpdate() {
    if (!m_finger) return;
    if (!m_finger->IsActive) {
        StopFollowing();
        m_return = TweenAnchoredPosition(Ensure<RectTransform>(Owner()), {}, 0.2f).Ease(EEase::OutBack);
        return OnRelease.Invoke();
    }
    // Must be read before the card moves, because the difference gives the tilt.
    const Vector3 old = Owner().WorldPosition();
    const Vector2 place = m_finger->Position + m_grip;
    Owner().SetWorldPosition({place.X, place.Y, 0});
    m_pitch.Step((place.Y - old.Y) / m_scale, Get().PitchInfo, FrameSeconds());
    m_roll.Step((old.X - place.X) / m_scale, Get().RollInfo, FrameSeconds());
    const float across = Clamp(place.X / Screen::Size().X, 0, 1);
    Owner().SetLocalRotation(Quaternion::FromEuler(
        {m_pitch.Degrees, m_roll.Degrees, -Lerp(Get().ZRotation.Min, Get().ZRotation.Max, across)}));
}

bool CardFlipView::IsFlipped() const { return m_reverse->IsVisible(); }

void CardFlipView::SetFlipped(bool p_is) const {
    m_reverse->Display(p_is);
    m_front->Display(!p_is);
}

void CardFlipView::FlipCard(float p_seconds, float p_delay) {
    m_flip.Complete();
    const auto turn = [&sheet = *m_sheet, p_seconds](float p_from, float p_to) {
        const auto set = [&sheet](float p_yaw) { sheet.SetLocalRotation(Quaternion::FromAxisAngle(UP, p_yaw)); };
        return Tween::Of<float>([p_from] { return p_from; }, set, p_to, p_seconds / 2);
    };
    // At 90 degrees the card is seen edge-on, so the sides change places unseen. The second half
    // starts at -90, so the new side isn't mirrored.
    m_flip = Tween::Sequence()
                 .AppendInterval(p_delay)
                 .Append(turn(0, 90).Ease(EEase::InSine))
                 .AppendCall([this] { SetFlipped(!IsFlipped()); })
                 .Append(turn(-90, 0).Ease(EEase::OutSine))
                 .BoundTo(Owner());
}

CardInterface& CardInterface::Add() const {
    Object& copy = Owner().Clone(Owner().Parent());
    // The model may be inactive, and its copy must be seen all the same.
    copy.SetActive(true);
    return *copy.Find<CardInterface>();
}

void CardInterface::SetNew(bool p_is) const { m_new->SetAlpha(p_is ? 1 : 0); }

void CardInterface::SetCount(int32_t p_count) const {
    m_count->SetAlpha(p_count > 1 ? 1 : 0);
    m_countText->SetText(Localization::NumberText("x" + std::to_string(p_count)));
}

}

LISTED(Cards::UI::CardControls)
LISTED(Cards::UI::CardFlipView)
LISTED(Cards::UI::CardInterface)
