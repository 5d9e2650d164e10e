#pragma once
#include "engine/ui/controls/Slider.h"

namespace Drovix::Engine {

enum class EScrollMovement : uint8_t { Elastic, Clamped };
VALUES(EScrollMovement, Elastic, Clamped)

struct ScrollViewSettings {
    PartName Content = "Content";  ///< the object that moves inside of its parent, which has the mask
    bool Horizontal = false, Vertical = true;
    EScrollMovement Movement = EScrollMovement::Elastic;
    PartName Scrollbar;  ///< inactive while everything fits
    float WheelStep = 80;
};
FIELDS(ScrollViewSettings, Content, Horizontal, Vertical, Movement, Scrollbar, WheelStep)

/// Scrolls by finger and by wheel, and goes on for a moment when the finger is lifted. A finger that scrolls is taken
/// away from the button on which it went down.
class ScrollView final : public Authored<ScrollViewSettings, AControl> {
public:
    JAction<Vector2> OnValueChanged;  ///< the normalised position, after each frame in which the content moved

    RectTransform& Content() const { return *m_content; }
    /// 0 shows the left or bottom end, 1 the right or top end.
    Vector2 NormalizedPosition() const;
    void SetNormalizedPosition(Vector2 p_position);
    void StopMovement() { m_speed = {}; }
    /// Scrolls an element to the middle, as far as the ends allow. The elements must stand in a row and be equally
    /// wide.
    void FocusElement(const RectTransform& p_element);

private:
    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDisable() override;
    void OnPress(Finger& p_finger) override;
    void OnMove(Finger& p_finger) override;
    void Follow(Vector2 p_place);
    void OnRelease(Finger& p_finger, bool p_isClick) override;
    bool TakesDrag(Vector2 p_way) const override;
    bool OnWheel(float p_notches) override;

    bool Scrolls(int p_axis) const { return p_axis == 0 ? Get().Horizontal : Get().Vertical; }
    RectTransform& Viewport() const { return Ensure<RectTransform>(*Content().Owner().Parent()); }
    /// The anchored positions of the content at its two ends, for the normalised positions 0 and 1.
    std::pair<float, float> Ends(int p_axis) const;
    Vector2 Inside(Vector2 p_position) const;
    void Swing(float p_seconds);
    void ShowBar();

    Part<RectTransform> m_content{*this, &Settings::Content};
    Linked<Scrollbar> m_bar{*this, &Settings::Scrollbar};
    std::shared_ptr<Finger> m_finger;
    Vector2 m_grip;  // way from the finger to the content
    Vector2 m_speed, m_lastPosition;
};

}
