// What buttons, sliders, scroll views and fields have in common. Main thread only.
#pragma once
#include "engine/JAction.h"
#include "engine/input/Touches.h"
#include "engine/ui/Canvas.h"

namespace Drovix::Engine {

/// Hears the fingers that go down on a touchable graphic of its object, or of one below it that has no nearer control.
/// A group above it says whether it is interactable.
class AControl : public Component {
public:
    bool IsInteractable() const { return IsEnabled() && Engine::IsInteractable(Owner()); }
    /// Through the group of its own object, which also dims it if asked to.
    void SetInteractable(bool p_is, bool p_greyOut = true);

protected:
    /// Only while it is interactable.
    virtual void OnPress(Finger&) {}
    virtual void OnMove(Finger&) {}
    /// After each press, however it ends: p_isClick when the finger was lifted on it.
    virtual void OnRelease(Finger&, bool /*p_isClick*/) {}

    /// Asked of the controls above a finger's start, nearest first, once it has gone some way. One that says yes takes
    /// the finger away: it becomes the finger's start element, and is pressed.
    virtual bool TakesDrag(Vector2 /*p_way*/) const { return false; }
    /// False hands it to the control above.
    virtual bool OnWheel(float /*p_notches*/) { return false; }

private:
    friend class ControlDispatcher;
};

void ConnectControls();
/// Once a frame: the wheel.
void UpdateControls();

}
