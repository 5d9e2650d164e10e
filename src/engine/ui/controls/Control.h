// The base of buttons, sliders, scroll views and fields. Main thread only.
#pragma once
#include "engine/JAction.h"
#include "engine/input/Touches.h"
#include "engine/ui/Canvas.h"

namespace Drovix::Engine {

/// A control gets the fingers that go down on a touchable graphic of its object, or on one below it that has no nearer
/// control. The groups above say whether the control is interactable.
class AControl : public Component {
public:
    bool IsInteractable() const { return IsEnabled() && Engine::IsInteractable(Owner()); }
    /// Sets this in the group of the control's own object, which also dims the control when p_greyOut is true.
    void SetInteractable(bool p_is, bool p_greyOut = true);

protected:
    /// Called only while the control is interactable.
    virtual void OnPress(Finger&) {}
    virtual void OnMove(Finger&) {}
    /// Called after each press, however it ends. p_isClick is true when the finger was lifted on the control.
    virtual void OnRelease(Finger&, bool /*p_isClick*/) {}

    /// When a finger has moved some way, the controls above its start are asked, the nearest first. A control that
    /// returns true takes the finger over: it becomes the finger's start element, and is pressed.
    virtual bool TakesDrag(Vector2 /*p_way*/) const { return false; }
    /// Returns false to leave the wheel to the control above.
    virtual bool OnWheel(float /*p_notches*/) { return false; }

private:
    friend class ControlDispatcher;
};

void ConnectControls();
/// Passes the wheel on to the controls. Called once a frame.
void UpdateControls();

}
