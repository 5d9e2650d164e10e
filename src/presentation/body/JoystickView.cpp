// The stick appears where a finger touches the lower left of the screen. The keys for walking move it too.
#include <algorithm>
#include <cmath>

#include "core/math/Times.h"
#include "core/views/Listed.h"
#include "data/body/Controls.h"
#include "engine/Loop.h"
#include "engine/input/Input.h"
#include "engine/input/Screen.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Controls::UI {

using namespace Engine;

struct JoystickSettings {
    Vector2 DefaultParentNormalizedPosition{0.1f, 0.1f};
    float ZoneRadius = 0.8f;      ///< the stick takes fingers up to so many screen widths from the lower left corner
    Vector2 CorrectionDistances;  ///< shares of the screen: it can be pushed this far from the edges
    Times::Duration CorrectionDuration{30};
    float BackgroundMinSize = 100, BackgroundDefaultSize = 110;
    float BackgroundAnimationScale = 1.1f, BackgroundAnimationDuration = 0.3f;
    Color HandleDefaultColor = WHITE, HandleMaxColor{0, 1, 0, 1};
    Color BackgroundDefaultColor = WHITE, BackgroundMaxColor{0, 1, 0, 1};
};
FIELDS(JoystickSettings, DefaultParentNormalizedPosition, ZoneRadius, CorrectionDistances, CorrectionDuration,
       BackgroundMinSize, BackgroundDefaultSize, BackgroundAnimationScale, BackgroundAnimationDuration,
       HandleDefaultColor, HandleMaxColor, BackgroundDefaultColor, BackgroundMaxColor)

/// Its object fills the screen, and has a "Stick" with a "Background" and a "Handle" below it.
class JoystickView final : public UIView<JoystickSettings> {
    void Initialize() override {
        Rest();
        // Takes the finger at once. In a slow frame, the next ticks would see its first motion as a turn of the head.
        WhileLinked(Touches::OnFingerDown.Subscribe([this](Finger&) {
            if (Drovix::UI::IsDisplayed(&Entity())) TakeFinger();
        }));
        // Follows the finger right before each tick, which then takes the value.
        WhileLinked(Touches::OnUpdated.Subscribe(this, &JoystickView::Follow));
    }

    void Follow() {
        m_stickGroup->SetAlpha(Input::IsTouchScreenInUse() ? 1 : 0);
        const bool isDisplayed = Drovix::UI::IsDisplayed(&Entity());
        if (const Finger* finger = isDisplayed ? TakeFinger() : nullptr) {
            m_lastHeldAt = Engine::GameTime();
            if (!m_isHeld) Appear(ShareOfScreen(finger->StartPosition));
            const Vector2 way = ShareOfScreen(finger->Position) - m_anchor;
            Tilt(Engine::Times(way, m_screen->Size()) / Radius());
        } else if (const Vector2 keys = isDisplayed ? KeysDirection() : Vector2{}; keys != Vector2{}) {
            if (!m_isHeld) Appear(Get().DefaultParentNormalizedPosition);
            Tilt(keys);
        } else if (m_isHeld) {
            Rest();
        }
    }

    static Vector2 ShareOfScreen(Vector2 p_position) {
        return {p_position.X / Screen::Width(), p_position.Y / Screen::Height()};
    }

    /// A finger that went down while another one held the stick turns the view, also when it is the only finger left.
    const Finger* TakeFinger() {
        const auto secondsAtRest = static_cast<float>(Engine::GameTime() - m_lastHeldAt);
        for (const auto& finger : Touches::Fingers()) {
            const bool isFree = finger->Kind == EFingerKind::Touch && !finger->StartedOverGui() && IsInZone(*finger) &&
                                finger->Age <= secondsAtRest;
            if (!isFree && finger->StartElement.Get() != &Owner()) continue;
            finger->StartElement = Owner();
            return finger.get();
        }
        return nullptr;
    }

    bool IsInZone(const Finger& p_finger) const {
        // In a window that is higher than wide, the stick rests further up.
        return p_finger.StartPosition.Length() < Get().ZoneRadius * std::max(Screen::Width(), Screen::Height());
    }

    static Vector2 KeysDirection() {
        const auto axis = [](EKey p_more, EKey p_less) {
            return static_cast<float>(Input::IsHeld(p_more) - Input::IsHeld(p_less));
        };
        return {axis(EKey::D, EKey::A), axis(EKey::W, EKey::S)};
    }

    void Appear(Vector2 p_place) {
        SetHeld(true, p_place);
        Object& background = m_background->Owner();
        background.SetLocalScale(ONE);
        m_appearing =
            TweenScale(background, ONE * Get().BackgroundAnimationScale, Get().BackgroundAnimationDuration / 2)
                .Loops(2, ELoop::Yoyo);
    }

    void Rest() {
        SetHeld(false, Get().DefaultParentNormalizedPosition);
        Tilt({});
    }

    void SetHeld(bool p_isHeld, Vector2 p_anchor) {
        m_isHeld = p_isHeld;
        m_background->SetEnabled(p_isHeld);
        MoveTo(p_anchor);
    }

    void MoveTo(Vector2 p_anchor) {
        m_anchor = p_anchor;
        m_stick->SetAnchorMin(p_anchor);
        m_stick->SetAnchorMax(p_anchor);
        m_stick->SetAnchoredPosition({});
    }

    /// p_offset is in radii of the background.
    void Tilt(Vector2 p_offset) {
        const Vector2 value = p_offset / std::max(p_offset.Length(), 1.f);
        const float tilt = value.Length();
        const JoystickSettings& look = Get();
        m_handleRect->SetAnchoredPosition(value * Radius());
        m_handle->SetColor(Mix(look.HandleDefaultColor, look.HandleMaxColor, tilt));
        const float size = Lerp(look.BackgroundDefaultSize, look.BackgroundMinSize, tilt);
        m_backgroundRect->SetSizeDelta({size, size});
        m_background->SetColor(Mix(look.BackgroundDefaultColor, look.BackgroundMaxColor, tilt));
        if (Entity().Has<Joystick>()) Entity().ReplaceIfDifferent<Joystick>({value});
        if (tilt > 0.999f) LeaveEdges(value);
    }

    void LeaveEdges(Vector2 p_value) {
        const auto ticks = static_cast<float>(std::max(Get().CorrectionDuration.Ticks, 1));
        Vector2 anchor = m_anchor;
        for (const int axis : {0, 1}) {
            const float distance = Along(Get().CorrectionDistances, axis);
            if (Along(anchor, axis) < distance) Along(anchor, axis) += Clamp(Along(p_value, axis), 0, distance / ticks);
        }
        if (anchor != m_anchor) MoveTo(anchor);
    }

    float Radius() const { return Get().BackgroundMinSize / 2; }

    Part<RectTransform> m_screen{*this}, m_stick{*this, "Stick"};
    Part<RectTransform> m_backgroundRect{*this, "Background"}, m_handleRect{*this, "Handle"};
    Part<CanvasGroup> m_stickGroup{*this, "Stick"};
    Part<Image> m_background{*this, "Background"}, m_handle{*this, "Handle"};
    RunningTween m_appearing;
    Vector2 m_anchor;
    double m_lastHeldAt = 0;  // when a finger last held the stick
    bool m_isHeld = false;
};

}

LISTED(Controls::UI::JoystickView)
