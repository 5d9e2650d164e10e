// Controls that a finger moves along a track. Main thread only.
#pragma once
#include "engine/ui/controls/Control.h"

namespace Drovix::Engine {

struct SliderSettings {
    float Value = 0, Min = 0, Max = 1;
    bool WholeNumbers = false;
    PartName Fill = "Fill";      ///< its right anchor follows the value
    PartName Handle = "Handle";  ///< its left and right anchors follow the value; its parent is the track
};
FIELDS(SliderSettings, Value, Min, Max, WholeNumbers, Fill, Handle)

class Slider final : public Authored<SliderSettings, AControl> {
public:
    JAction<float> OnValueChanged;

    float Value() const { return Allowed(Get().Value); }
    void SetValue(float p_value);
    void SetValueWithoutNotify(float p_value) { Put(&SliderSettings::Value, Allowed(p_value)); }
    /// Raises no event, even when this changes the value.
    void SetBounds(float p_min, float p_max);

private:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
    void OnMove(Finger& p_finger) override;
    void OnRelease(Finger& p_finger, bool p_isClick) override;
    bool TakesDrag(Vector2 p_way) const override { return std::abs(p_way.X) >= std::abs(p_way.Y); }
    float Allowed(float p_value) const;
    void Follow(const Finger& p_finger);

    OptionalPart<RectTransform> m_fill{*this, &Settings::Fill}, m_handle{*this, &Settings::Handle};
};

struct ScrollbarSettings {
    float Value = 0;    ///< 0 is left or at the bottom
    float Size = 0.2f;  ///< the share of the track that the handle covers
    bool IsVertical = true;
    PartName Handle = "Handle";
};
FIELDS(ScrollbarSettings, Value, Size, IsVertical, Handle)

class Scrollbar final : public Authored<ScrollbarSettings, AControl> {
public:
    JAction<float> OnValueChanged;

    float Value() const { return Get().Value; }
    void SetValue(float p_value);
    void SetValueWithoutNotify(float p_value) { Put(&ScrollbarSettings::Value, Clamp(p_value, 0, 1)); }
    void SetSize(float p_size) { Put(&ScrollbarSettings::Size, Clamp(p_size, 0, 1)); }

private:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
    void OnPress(Finger& p_finger) override;
    void OnMove(Finger& p_finger) override;
    bool TakesDrag(Vector2) const override { return true; }

    OptionalPart<RectTransform> m_handle{*this, &Settings::Handle};
    float m_grip = 0;  // distance from the start of the handle, as a share of the track
};

}
