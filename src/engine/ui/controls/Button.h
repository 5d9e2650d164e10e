// Plain controls that people click. Main thread only.
#pragma once
#include "engine/tweens/Tween.h"
#include "engine/ui/controls/Control.h"

namespace Drovix::Engine {

/// A button shrinks a little while it is pressed.
class Button : public AControl {
public:
    JAction<> OnClick, OnFingerDown, OnFingerUp;

protected:
    virtual void Click() { OnClick.Invoke(); }

private:
    void OnPress(Finger& p_finger) override;
    void OnRelease(Finger& p_finger, bool p_isClick) override;

    RunningTween m_giving;
    std::optional<Vector3> m_restingScale;
};

struct ToggleSettings {
    bool IsOn = false;
    PartName On = "On";        ///< the group that is shown while the toggle is on
    PartName Knob;             ///< moves from the left end of its parent to the right one
    bool IsExclusive = false;  ///< only one exclusive toggle of a parent is on at a time: tabs
    PartName Page;             ///< an object that is active while the toggle is on
};
FIELDS(ToggleSettings, IsOn, On, Knob, IsExclusive, Page)

class Toggle final : public Authored<ToggleSettings, Button> {
public:
    JAction<bool> OnValueChanged;

    bool IsOn() const { return Get().IsOn; }
    void SetOn(bool p_isOn) { Change(p_isOn, true); }
    void SetOnWithoutNotify(bool p_isOn) { Change(p_isOn, false); }

private:
    void OnAwake() override { Show(0); }
    void OnSet() override;
    void Click() override;
    void Change(bool p_isOn, bool p_notifies);
    void Show(float p_seconds);

    OptionalPart<CanvasGroup> m_on{*this, &Settings::On};
    OptionalPart<RectTransform> m_knob{*this, &Settings::Knob};
    Linked<Object> m_page{*this, &Settings::Page};
    RunningTween m_change;
};

}
