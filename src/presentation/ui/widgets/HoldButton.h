// A control that reports in each frame that a finger holds it, and components that are used with the engine's plain
// button.
#pragma once
#include "core/math/Times.h"
#include "engine/Values.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Button.h"

namespace Drovix::UI {

/// The button is pressed while a finger is over its object. The finger may have gone down on any element, so it can
/// slide on and off.
class HoldButton final : public Engine::Component {
public:
    JAction<> OnPressedStarting, OnPressed, OnPressedEnded;

private:
    void OnUpdate() override;
    void OnDisable() override { SetPressed(false); }
    void SetPressed(bool p_isPressed);

    bool m_wasPressed = false;
};

struct HoldButtonColorSettings {
    Color OnColor{0, 1, 0, 1};
    Times::Duration OnDuration{6}, OffDuration{6};
    PartName Graphic = ".";
};
FIELDS(HoldButtonColorSettings, OnColor, OnDuration, OffDuration, Graphic)

class HoldButtonColor final : public Engine::Authored<HoldButtonColorSettings> {
private:
    void OnAwake() override;
    Part<Engine::AGraphic> m_graphic{*this, &Settings::Graphic};
    Engine::RunningTween m_tween;
};

struct HoldButtonScaleSettings {
    float MaxScale = 1.2f;
    Times::Duration ScaleUpDuration{6}, ScaleDownDuration{6};
};
FIELDS(HoldButtonScaleSettings, MaxScale, ScaleUpDuration, ScaleDownDuration)

class HoldButtonScale final : public Engine::Authored<HoldButtonScaleSettings> {
private:
    void OnAwake() override;
    Engine::RunningTween m_tween;
};

struct UIToggleImageSettings {
    PartName Icon = "Icon";
    SpriteReference IconOn, IconOff;
};
FIELDS(UIToggleImageSettings, Icon, IconOn, IconOff)

/// A click doesn't change it. Its screen sets the value.
class UIToggleImage : public Engine::Authored<UIToggleImageSettings> {
public:
    bool Value() const { return m_value; }
    virtual void SetValue(bool p_value);

private:
    Part<Engine::Image> m_icon{*this, &Settings::Icon};
    bool m_value = false;
};

struct UIToggleButtonSettings : UIToggleImageSettings {
    PartName Button = ".", Label = "Text";
    std::string LabelOn, LabelOff;
};
DERIVED_FIELDS(UIToggleButtonSettings, UIToggleImageSettings, Button, Label, LabelOn, LabelOff)

class UIToggleButton final : public Engine::Extending<UIToggleButtonSettings, UIToggleImage> {
public:
    Engine::Button& Button() const { return *m_button; }
    void SetValue(bool p_value) override;

private:
    Part<Engine::Button> m_button{*this, &Settings::Button};
    Part<Engine::Label> m_label{*this, &Settings::Label};
};

struct UIInteractionFeedbackSettings {
    AssetReference InteractionSound;
    PartName Button = ".";
};
FIELDS(UIInteractionFeedbackSettings, InteractionSound, Button)

/// Gives feedback for a click on a plain button, a toggle or a dropdown.
class UIInteractionFeedback final : public Engine::Authored<UIInteractionFeedbackSettings> {
private:
    void OnStart() override;

    Part<Engine::Button> m_button{*this, &Settings::Button};
};

}
