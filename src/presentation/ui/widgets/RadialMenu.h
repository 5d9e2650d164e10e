// A menu of eight choices around a finger that is already on the screen. Main thread only.
#pragma once
#include <functional>

#include "core/assets/AssetSlot.h"
#include "data/ui/Communication.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Authored.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

/// Direction d is element d - 1.
enum class ERadialMenuDir : uint8_t { None, East, NorthEast, North, NorthWest, West, SouthWest, South, SouthEast };
VALUES(ERadialMenuDir, None, East, NorthEast, North, NorthWest, West, SouthWest, South, SouthEast)

/// p_angle is in degrees from -180 to 180; 90 is up. None for not-a-number.
ERadialMenuDir DirectionOf(float p_angle);

struct RadialMenuElementSettings {
    PartName Background = ".";
    PartName Face = "Face";  ///< the label of a phrase, or the image of an emote
    Color SelectedColor{1, 0.79f, 0.24f, 1};
};
FIELDS(RadialMenuElementSettings, Background, Face, SelectedColor)

class RadialMenuElementView : public Engine::Authored<RadialMenuElementSettings> {
public:
    /// If there is an action and the element has a button, the action replaces the listeners of the button's finger-up
    /// event.
    void Init(std::function<void()> p_onClick, Times::Duration p_fadeDuration);
    void SetVisibility(bool p_isVisible);
    void SetHighlight(bool p_isActive);
    virtual void Reset() {}

private:
    void OnAwake() override;

    Part<Engine::AGraphic> m_background{*this, &Settings::Background};
    Color m_baseColor;
    Times::Duration m_fadeAnimDuration;
    Engine::RunningTween m_fade, m_highlight;
};

class CommunemoteRadialMenuElementView final : public RadialMenuElementView {
public:
    void Init(const Communication::Communemote& p_phrase, std::function<void()> p_onClick,
              Times::Duration p_fadeDuration);
    const Communication::Communemote& Communemote() const { return m_phrase; }

private:
    Part<Engine::Label> m_face{*this, &Settings::Face};
    Communication::Communemote m_phrase;
};

class EmoteRadialMenuElementView final : public RadialMenuElementView {
public:
    void Init(const SpriteReference& p_icon, float p_clipSeconds, int32_t p_emoteIdx, std::function<void()> p_onClick,
              Times::Duration p_fadeDuration);
    void Reset() override { m_emoteIdx = -1; }
    int32_t EmoteIdx() const { return m_emoteIdx; }
    Times::Duration AnimDuration() const { return m_animDuration; }

private:
    Part<Engine::Image> m_face{*this, &Settings::Face};
    int32_t m_emoteIdx = -1;
    Times::Duration m_animDuration;
    Assets::AssetSlot m_icon;
};

struct RadialMenuSettings {
    Times::Duration FadeAnimDuration{4};
    float FingerMaxTravelDistCoef = 0.25f;  ///< the dead zone, as a share of its width
    PartName FingerPosFeedback = "Knob";
    float Space = 55;
};
FIELDS(RadialMenuSettings, FadeAnimDuration, FingerMaxTravelDistCoef, FingerPosFeedback, Space)

class RadialMenu final : public Engine::Authored<RadialMenuSettings> {
public:
    /// p_element is null when the finger was lifted inside the dead zone.
    using Selection = std::function<void(RadialMenuElementView* p_element)>;

    /// The elements below it, in the order of the directions.
    Engine::PooledVector<RadialMenuElementView*> Elements() const {
        return Owner().FindAllBelow<RadialMenuElementView>(Engine::ESearch::All);
    }
    /// Does nothing while the menu already follows a finger.
    void Enable(Engine::Finger& p_finger, Selection p_onElementSelected);
    void Disable();
    void SetVisibility(bool p_isVisible);
    /// Moves each element away from the middle, along the element's own up axis.
    void SetItemsPosition();

private:
    void OnAwake() override;
    void OnFingerMoved(Engine::Finger& p_finger);
    void OnFingerUp(Engine::Finger& p_finger);
    void Rest();
    RadialMenuElementView* ElementInDirection() const;

    Part<Engine::RectTransform> m_fingerPosFeedback{*this, &Settings::FingerPosFeedback};
    Engine::PooledVector<RadialMenuElementView*> m_elements;  // while the menu follows a finger
    Selection m_onElementSelected;
    std::shared_ptr<Engine::Finger> m_trackedFinger;
    JSubscription m_moves, m_lifts;
    Engine::Ref<RadialMenuElementView> m_highlighted;
    Engine::Ref<Engine::Object> m_knob;
    Vector3 m_fingerPosOrigin;
    float m_curAngle = 0, m_curDist = 0, m_maxDistance = 0;
    Engine::RunningTween m_fade;
};

}
