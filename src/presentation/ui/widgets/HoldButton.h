// A control that tells, frame by frame, that a finger holds it; and the companions of the engine's plain button.
#pragma once
#include "core/math/Times.h"
#include "engine/Values.h"
#include "engine/ui/controls/Button.h"

namespace Drovix::UI {

/// Pressed while a finger that went down on any element is over its object: it may slide on and off.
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
    Engine::Tween m_tween;
};

struct HoldButtonScaleSettings {
    float MaxScale = 1.2f;
    Times::Duration ScaleUpDuration{6}, ScaleDownDuration{6};
};
FIELDS(HoldButtonScaleSettings, MaxScale, ScaleUpDuration, ScaleDownDuration)

class HoldButtonScale final : public Engine::Authored<HoldButtonScaleSettings> {
private:
    void OnAwake() override;
    Engine::Tween m_tween;
};

struct UIToggleImageSettings {
    PartName Icon = "Icon";
    SpriteReference IconOn, IconOff;
};
FIELDS(UIToggleImageSettings, Icon, IconOn, IconOff)

/// No click changes it: its screen sets the value.
class UIToggleImage : public Engine::Authored<UIToggleImageSettings> {
public:
    bool Value() const { return m_value; }
    virtual void SetValue(bool p_value);

private:
    bool m_value = false;
};

struct UIToggleButtonSettings : UIToggleImageSettings {
    PartName Button = ".", Label = "Text";
    std::string LabelOn, LabelOff;
};
DERIVED_FIELDS(UIToggleButtonSettings, UIToggleImageSettings, Button, Label, LabelOn, LabelOff)

class UIToggleButton final : public Engine::Extending<UIToggleButtonSettings, UIToggleImage> {
public:
    Engine::Button& Button() const { return Engine::Named<Engine::Button>(Owner(), Own().Button); }
    void SetValue(bool p_value) override;
};

struct UIInteractionFeedbackSettings {
    AssetReference InteractionSound;
    PartName Button = ".";
};
FIELDS(UIInteractionFeedbackSettings, InteractionSound, Button)

/// The click of a plain button, a toggle or a dropdown.
class UIInteractionFeedback final : public Engine::Authored<UIInteractionFeedbackSettings> {
private:
    void OnStart() override;
};

}
