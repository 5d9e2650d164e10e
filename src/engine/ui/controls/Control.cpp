/*
 * Routes fingers and the mouse wheel to controls. A press belongs to the nearest control above the
 * touched element, which gets the moves and the release even when the finger has left it. Once the
 * finger has moved far enough, the press may pass to a control that takes drags, such as one
 * further up. The state of each press is kept by the index of its finger.
 */
#include "engine/ui/controls/Control.h"

#include "engine/ObjectTable.h"
#include "engine/input/Input.h"
#include "engine/input/Screen.h"
#include "engine/ui/Gui.h"

namespace Drovix::Engine {

void AControl::SetInteractable(bool p_is, bool p_greyOut) {
    CanvasGroup& group = Ensure<CanvasGroup>(Owner());
    group.SetInteractable(p_is);
    // Disabling without greying out leaves the alpha alone, but enabling sets it to 1 in either
    // case.
    if (p_is || p_greyOut) group.SetAlpha(p_is ? 1 : 0.45f);
}

class ControlDispatcher {
public:
    static void Down(Finger& p_finger) {
        // Reset before the checks, so that a finger that lands beside all controls doesn't keep an
        // earlier press.
        Press& press = Presses()[p_finger.Index] = {};
        AControl* control = p_finger.StartElement ? p_finger.StartElement->FindAbove<AControl>() : nullptr;
        if (!control || !control->IsInteractable()) return;
        const DestroyLater later;
        press.Control = control;
        control->OnPress(p_finger);
    }

    static void Move(Finger& p_finger) {
        const DestroyLater later;
        Press& press = Presses()[p_finger.Index];
        const Vector2 way = p_finger.Position - p_finger.StartPosition;
        // On a shorter side of 1080, a drag starts beyond 18. The flag is set before the offer, so
        // each press is offered once, even if nobody takes it.
        if (!press.IsDragging && way.Length() > Screen::ShorterSide() / 60 && p_finger.Kind != EFingerKind::Key) {
            press.IsDragging = true;
            OfferDrag(press, p_finger, way);
        }
        if (press.Control) press.Control->OnMove(p_finger);
    }

    static void Up(Finger& p_finger) {
        const DestroyLater later;
        // The entry is emptied before the control hears of the release. The control is null if it
        // was destroyed meanwhile.
        AControl* control = std::exchange(Presses()[p_finger.Index], {}).Control.Get();
        if (!control) return;
        const Object* below = p_finger.ElementBelow();
        // A click needs the finger to be over the same control still, and that control to be
        // interactable at this moment.
        control->OnRelease(p_finger, below && below->FindAbove<AControl>() == control && control->IsInteractable());
    }

    static void TurnWheel(float p_notches) {
        const DestroyLater later;
        // Climbs until a control reports that it used the wheel, so a control that declines leaves
        // it to those above.
        for (Object* object = ElementAt(Input::PointerPosition()); object; object = object->Parent())
            if (auto* control = object->Find<AControl>();
                control && control->IsInteractable() && control->OnWheel(p_notches))
                return;
    }

private:
    struct Press {
        Ref<AControl> Control;
        bool IsDragging = false;
    };
    // References to entries of a map stay valid when another finger adds one, which Move relies on
    // while it calls controls.
    static std::map<int32_t, Press>& Presses() {
        static auto& presses = *new std::map<int32_t, Press>;
        return presses;
    }

    // The first interactable control from the touched element upwards that wants this direction
    // gets the press. If none does, it stays where it was.
    static void OfferDrag(Press& p_press, Finger& p_finger, Vector2 p_way) {
        for (Object* object = p_finger.StartElement.Get(); object; object = object->Parent()) {
            auto* control = object->Find<AControl>();
            if (!control || !control->IsInteractable() || !control->TakesDrag(p_way)) continue;
            p_finger.StartElement = object;
            const Ref<AControl> before = std::exchange(p_press.Control, control);
            // The control already has the press; going on would release and press it again.
            if (before.Get() == control) return;
            // The former owner is released without a click before the new one is pressed, so one
            // finger never holds two controls.
            if (before) before->OnRelease(p_finger, false);
            return control->OnPress(p_finger);
        }
    }
};

void ConnectControls() {
    // Being static, the subscriptions are made once, however often this is called, and last until
    // the program ends.
    static const JSubscription connected[] = {Touches::OnFingerDown.Subscribe(&ControlDispatcher::Down),
                                              Touches::OnFingerMoved.Subscribe(&ControlDispatcher::Move),
                                              Touches::OnFingerUp.Subscribe(&ControlDispatcher::Up)};
}

void UpdateControls() {
    if (Input::Wheel() != 0 && !Input::IsMouseCaptured()) ControlDispatcher::TurnWheel(Input::Wheel());
}

}
