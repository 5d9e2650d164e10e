// Puts pins to their places on the screen, and sets their colours, sizes and texts.
#include <cmath>

#include "core/components/ViewComponents.h"
#include "core/math/Geometry.h"
#include "core/views/BetweenTicks.h"
#include "core/views/Listed.h"
#include "data/body/Transforms.h"
#include "data/ui/Hud.h"
#include "engine/Loop.h"
#include "engine/input/Screen.h"
#include "engine/render/Enlisted.h"
#include "engine/ui/Label.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::Pins {

using namespace Engine;

/// The pin's place in the viewport of the player's camera. None when the pin needs no place.
static std::optional<Vector3> Project(const UIEntity& p_pin, uint32_t p_now, Views::BetweenTicks<Vector3>& p_way) {
    const auto* place = p_pin.TryGet<Transforms::WorldPosition>();
    if (!place || !Cameras::PlayerCamera::Instance || !UI::IsDisplayed(&p_pin)) return std::nullopt;
    return Cameras::PlayerCamera::Instance->WorldToViewport(p_way.Show(p_now, place->Value));
}

static void Place(RectTransform& p_pin, Vector2 p_anchor, Vector2 p_offset) {
    if (!std::isfinite(p_anchor.SqrLength())) return;  // the pin is too near to the camera
    RectSettings settings = p_pin.Get();
    if (settings.AnchorMin == p_anchor && settings.AnchorMax == p_anchor && settings.AnchoredPosition == p_offset)
        return;
    settings.AnchorMin = settings.AnchorMax = p_anchor;
    settings.AnchoredPosition = p_offset;
    p_pin.Set(settings);
}

/// Moves an area sideways, toward the middle of the screen, until it is beside the other one. Returns false when there
/// is no room.
static bool MoveBeside(const Rect& p_other, Rect& p_area) {
    const float middle = Screen::Width() / 2, half = p_area.Width / 2;
    constexpr float GAP = 1;  // pixels
    const bool isRight = CenterOf(p_other).X > middle;
    const float center = isRight ? p_other.X - GAP - half : p_other.XMax() + GAP + half;
    if (isRight ? center < middle : center > middle) return false;
    p_area.X = center - half;
    return true;
}

/// An element of the screen for which pins make room in some way.
template <class TSelf>
class Cover : public Enlisted<TSelf> {
public:
    static void ForEachShown(auto&& p_visit) {
        for (const Ref<TSelf>& one : OnScreen())
            if (one) p_visit(*one);
    }
    bool Covers(const Rect& p_area) const { return Area().Overlaps(p_area) && IsVisible(this->Owner()); }
    /// Moves a covered area to a place beside the element. Returns whether it did.
    bool MoveOut(Rect& p_area) const { return Covers(p_area) && MoveBeside(Area(), p_area); }

protected:
    const Rect& Area() const { return m_area; }

private:
    /// All pins ask in each picture, and a long list has hundreds of elements that are out of sight.
    static const std::vector<Ref<TSelf>>& OnScreen() {
        static auto& found = *new std::vector<Ref<TSelf>>;
        static uint64_t frame = 0;
        if (std::exchange(frame, FrameCount()) == FrameCount()) return found;
        found.clear();
        Enlisted<TSelf>::ForEachShown([](TSelf& p_one) {
            p_one.m_area = p_one.m_rect->WorldRect();
            if (p_one.m_area.Overlaps(RectAt({}, Screen::Size()))) found.emplace_back(p_one);
        });
        return found;
    }

    Part<RectTransform> m_rect{*this};
    Rect m_area;  // in this picture
};

/// Marks a button or a title that lies above the pins: a pin below it would be half a text.
class HidesPins final : public Cover<HidesPins> {
public:
    bool IsButton() const { return static_cast<bool>(m_button); }
    bool MoveOut(Rect& p_area) const { return IsButton() && Cover::MoveOut(p_area); }

private:
    OptionalPart<UI::DrovButtonBase> m_button{*this};
};

/// Marks an element that pins with `MakesWay` don't cover: they move down below it.
class PushesPins final : public Cover<PushesPins> {
public:
    /// True when the area was in the way.
    bool Push(Rect& p_area) const {
        if (!Covers(p_area)) return false;
        p_area.Y = Area().Y - p_area.Height * 1.2f;
        return true;
    }
};

/// Marks an element under the player's thumb. Signs at the edge of the screen, and pins that can be used, stand beside
/// it.
class PushesSigns final : public Cover<PushesSigns> {};

/// p_width is the share of the sign that isn't empty. Texts don't hide a pin that the player can use.
static bool IsBelowOthers(const RectTransform& p_sign, float p_width, bool p_isUsed) {
    Rect area = p_sign.WorldRect();
    area = RectAt({area.X + area.Width * (1 - p_width) / 2, area.Y}, {area.Width * p_width, area.Height});
    bool isBelow = false;
    HidesPins::ForEachShown([&](const HidesPins& p_cover) {
        if (!p_isUsed || p_cover.IsButton()) isBelow |= p_cover.Covers(area);
    });
    return isBelow;
}

/// Returns a place beside all elements with that mark.
template <class TMark>
static Vector2 Beside(const RectTransform& p_sign, Vector2 p_anchor) {
    constexpr float WITH_KEY = 1.4f;  // the keys of buttons stick out
    const Vector2 size = SizeOf(p_sign.WorldRect()) * WITH_KEY;
    Rect area = RectAt(Engine::Times(p_anchor, Screen::Size()) - size / 2, size);
    // Beside one element may be the next one.
    for (bool wasMoved = true; std::exchange(wasMoved, false);)
        TMark::ForEachShown([&](const TMark& p_cover) { wasMoved |= p_cover.MoveOut(area); });
    return {CenterOf(area).X / Screen::Width(), p_anchor.Y};
}

/// The parts of a pin that may lie below buttons and titles.
class CoveredParts {
public:
    explicit CoveredParts(Engine::Component& p_view)
        : m_body(p_view, "Body"), m_distance(p_view, "Distance"), m_caption(p_view, "CallToAction") {}

    /// Most pins have empty sides. p_isHidden says that the pin has to make room for another one.
    void Update(const UIEntity& p_pin, const RectTransform& p_root, float p_width = 0.5f, bool p_isHidden = false) {
        const bool isUsed = p_pin.Is<PinInteractable>();
        // The view may turn while the player holds a pin, and its progress stays in sight.
        m_body->SetActive(p_pin.Is<PinHolding>() || !(p_isHidden || IsBelowOthers(p_root, p_width, isUsed)));
        // The distance stands below the pin, so it may be free when the pin is not.
        if (m_distance) m_distance->Owner().SetActive(isUsed || !IsBelowOthers(*m_distance, 0.5f, false));
        if (m_caption && !p_pin.Has<PinSticking>())
            m_caption->Owner().SetActive(!IsBelowOthers(*m_caption, 0.6f, true));
    }
    void Hide() const { m_body->SetActive(false); }

private:
    Part<Object> m_body;
    OptionalPart<RectTransform> m_distance, m_caption;
};

struct PinSettings {
    bool MakesWay = false;  ///< moves down below the screen's top and all elements that have `PushesPins`
    /// The share of the pin that isn't empty. A bar needs 1, or it would slide under buttons, and more when something
    /// sticks out at its sides.
    float Width = 0.5f;
};
FIELDS(PinSettings, MakesWay, Width)

/// At the player's feet, the caption of a pin would be under the cards and tools.
static constexpr float LOWEST_TO_USE = 0.28f;  // share of the screen

/// Late updates run in the order of creation. The camera is older than any pin, so it has already moved.
class PinView final : public UIView<PinSettings, UI::Displayable> {
    /// A new pin has its first late update only in the next frame. Until then, it would be in the middle of the screen.
    void Initialize() override {
        if (IsEnabled()) OnLateUpdate();
    }

    void OnLateUpdate() override {
        const auto point = IsLinked() ? Project(Entity(), Now(), m_way) : std::nullopt;
        if (!point) return Rest();
        Vector2 anchor{point->X, point->Y - (Get().MakesWay ? WayDown({point->X, point->Y}) : 0)};
        if (Entity().Is<PinInteractable>()) {
            KeepWhole(anchor);
            // Below a button, nobody could read the key of the pin. Below the thumb, the pin would take the next touch.
            anchor = Beside<PushesSigns>(*m_rect, Beside<HidesPins>(*m_rect, anchor));
        }
        Place(*m_rect, anchor, Entity().GetOrDefault<PinUIPositionOffset>().Offset);
        m_covered.Update(Entity(), *m_rect, Get().Width);
    }

    /// The caption of a usable pin is neither under the cards nor cut off by the side of the screen.
    void KeepWhole(Vector2& p_anchor) const {
        p_anchor.Y = std::max(p_anchor.Y, LOWEST_TO_USE);
        if (!m_caption || p_anchor.X < 0 || p_anchor.X > 1) return;
        const float half = std::min(m_caption->WorldRect().Width / Screen::Width() / 2, 0.5f);
        p_anchor.X = Clamp(p_anchor.X, half, 1 - half);
    }

    /// In a crowd, most pins are hidden. Once such a pin has faded out, its parts needn't be laid out, and nothing need
    /// happen until it is displayed again.
    void Rest() {
        if (!IsLinked() || UI::IsDisplayed(&Entity()) || !m_group || m_group->IsVisible()) return;
        m_covered.Hide();
        SetEnabled(false);
    }
    void OnChanged(UIEntity& p_pin, const UI::Displayable& p_display) override {
        if (!p_display.IsVisible || IsEnabled() || p_pin.Has<PinSticking>()) return;
        SetEnabled(true);
        OnLateUpdate();
    }

    /// How far the pin must move down, as a share of the screen. Near a covering element the value changes smoothly, so
    /// that the pin doesn't jump when the player turns.
    float WayDown(Vector2 p_anchor) {
        const Vector2 size = SizeOf(m_rect->WorldRect());
        Rect free = RectAt(Engine::Times(p_anchor, Screen::Size()) - Engine::Times(m_rect->Get().Pivot, size), size);
        const float wanted = free.Y, inSight = std::min(wanted, Screen::Height() - size.Y);
        free.Y = inSight;
        // Below one element may be the next one.
        for (bool wasPushed = true; std::exchange(wasPushed, false);)
            PushesPins::ForEachShown([&](const PushesPins& p_cover) { wasPushed |= p_cover.Push(free); });
        m_wayDown += (inSight - free.Y - m_wayDown) * std::min(1.f, FrameSeconds() * 12);
        return (wanted - inSight + m_wayDown) / Screen::Height();
    }

    Part<RectTransform> m_rect{*this};
    OptionalPart<CanvasGroup> m_group{*this};
    OptionalPart<RectTransform> m_caption{*this, "CallToAction"};
    CoveredParts m_covered{*this};
    Views::BetweenTicks<Vector3> m_way;
    float m_wayDown = 0;  // pixels
};

struct PinStickingSettings {
    /// The corners of the area that has room for the pin, as shares of the screen: all around are buttons, and below it
    /// two rows of cards.
    Vector2 From{0.14f, 0.24f}, To{0.74f, 0.8f};
    float AngleDelta = 180;  ///< 180 is for an indicator whose picture points to the left
};
FIELDS(PinStickingSettings, From, To, AngleDelta)

/// Places the pin instead of the PinView on the same object, while the pin stays at the edge of the screen.
class PinStickingView final : public UIView<PinStickingSettings, PinSticking> {
    void OnChanged(UIEntity&, const PinSticking&) override { Stick(true); }
    void OnRemoved(UIEntity&, Removed<PinSticking>) override { Stick(false); }
    void Stick(bool p_sticks) {
        m_indicator->SetActive(p_sticks);
        SetEnabled(p_sticks);
        m_view->SetEnabled(!p_sticks);
        if (p_sticks) OnLateUpdate();
    }

    void OnLateUpdate() override {
        const auto point = IsLinked() ? Project(Entity(), Now(), m_way) : std::nullopt;
        if (!point) return;
        const Vector2 center{0.5f, 0.5f}, way = WayFromCenter(*point);
        Vector2 anchor = center + way;
        const Rect picture = RectAt({0.03f, 0.05f}, {0.94f, 0.9f});  // with room for half a pin
        const bool isInView = !Entity().Is<PinStickingVisibility>() && picture.Contains(anchor);
        if (!isInView) {
            const Rect inside = RectAt(Get().From, Get().To - Get().From);
            anchor = center + way * Clamp(Raycast2DLineRect::RaycastLineRect(center, anchor, inside).t_exit, 0, 1);
            anchor.Y = std::max(anchor.Y, AboveAbilities(anchor.X));
        }
        if (Entity().Is<PinInteractable>())
            anchor = {Clamp(anchor.X, LEFTMOST_TO_USE, RIGHTMOST_TO_USE),
                      Clamp(anchor.Y, LOWEST_TO_USE, HIGHEST_TO_USE)};
        else if (isInView)
            anchor = Beside<HidesPins>(*m_rect, anchor);
        anchor = Beside<PushesSigns>(*m_rect, anchor);
        Place(*m_rect, anchor, {});
        m_covered.Update(Entity(), *m_rect, 0.5f, GivesWay());
        const float angle = std::atan2(way.Y, way.X) * RADIANS_TO_DEGREES + Get().AngleDelta;
        if (std::isfinite(angle)) m_indicator->SetLocalRotation(Quaternion::FromEuler({0, 0, angle}));
    }

    /// Over the heart of a friend at the player's feet, the sign of another friend behind the player would seem to be
    /// its name. But the progress of a revival stays in sight.
    bool GivesWay() const {
        if (!Entity().Is<PinStickingVisibility>() || Entity().Has<PinProgression>()) return false;
        const auto inView = AllOf<PinInteractable, Views::ViewPrefabInstance>().NoneOf<PinStickingVisibility>();
        for (const UIEntity& pin : Role().uI.GetGroup(inView)) {
            const auto& view = pin.Get<Views::ViewPrefabInstance>().Instance;
            const auto* rect = view && UI::IsDisplayed(&pin) ? view->Find<RectTransform>() : nullptr;
            if (rect && rect->WorldRect().Overlaps(m_rect->WorldRect())) return true;
        }
        return false;
    }

    /// The pin's button is below the crosshair, where it doesn't cover an enemy at whom the player shoots. Above the
    /// button is its progress, which the thumb must not cover.
    static constexpr float HIGHEST_TO_USE = 0.275f;
    /// Further out are the stick and the buttons for weapons.
    static constexpr float LEFTMOST_TO_USE = 0.27f, RIGHTMOST_TO_USE = 0.62f;

    /// The buttons for abilities reach further into the picture than all others.
    static float AboveAbilities(float p_x) {
        constexpr float LEFT = 0.6f, RIGHT = 0.7f, TOP = 0.48f;
        return TOP * Clamp((p_x - LEFT) / (RIGHT - LEFT), 0, 1);
    }

    /// The projection of a point behind the camera is mirrored. Such a pin is always at the edge, on the side to which
    /// the player has to turn.
    static Vector2 WayFromCenter(Vector3 p_point) {
        const Vector2 way{p_point.X - 0.5f, p_point.Y - 0.5f};
        if (p_point.Z >= 0) return way;
        return way.SqrLength() > 0 ? way.Normalized() * -1 : Vector2{0, -1};
    }

    Part<PinView> m_view{*this};
    Part<RectTransform> m_rect{*this};
    Part<Object> m_indicator{*this, "Indicator"};
    CoveredParts m_covered{*this};
    Views::BetweenTicks<Vector3> m_way;
};

class PinStickingVisibilityView final : public PinViewOf<PinStickingVisibility> {
    void OnChanged(UIEntity&, const PinStickingVisibility&) override { Fade(m_indicator, 1); }
    void OnRemoved(UIEntity&, Removed<PinStickingVisibility>) override { Fade(m_indicator, 0); }

    OptionalPart<CanvasGroup> m_indicator{*this, "Indicator"};
};

class PinMarkerStickingVisibilityView final : public PinViewOf<PinStickingVisibility> {
    void OnChanged(UIEntity&, const PinStickingVisibility&) override { Show(true); }
    void OnRemoved(UIEntity&, Removed<PinStickingVisibility>) override { Show(false); }
    void Show(bool p_isAtEdge) {
        Fade(m_indicator, p_isAtEdge);
        Fade(m_tail, !p_isAtEdge);
        m_distance->SetAlign(p_isAtEdge ? EAlign::Center : EAlign::Left);
        m_distance->Owner().SetWorldPosition((p_isAtEdge ? m_textBottom : m_textRight)->WorldPosition());
    }
    /// A ping marks the ground behind an enemy, and would cover the enemy.
    void OnUpdate() override { m_body->SetAlpha(AlphaWhileAiming(Role().game, *m_rect)); }

    Part<RectTransform> m_rect{*this};
    Part<CanvasGroup> m_body{*this, "Body"};
    OptionalPart<CanvasGroup> m_indicator{*this, "Indicator"}, m_tail{*this, "Tail"};
    Part<Label> m_distance{*this, "Distance"};
    Part<Object> m_textBottom{*this, "TextBottom"}, m_textRight{*this, "TextRight"};
};

static void ShowSprite(Image& p_image, const SpriteReference& p_sprite) {
    p_image.SetSprite(p_sprite);
    p_image.SetEnabled(static_cast<bool>(p_sprite));
}

class PinIconView final : public PinViewOf<PinIcon> {
    void OnChanged(UIEntity&, const PinIcon& p_icon) override { ShowSprite(*m_icon, p_icon.IconRef); }
    void OnRemoved(UIEntity&, Removed<PinIcon>) override { ShowSprite(*m_icon, {}); }

    Part<Image> m_icon{*this, "Icon"};
};

class PinBackgroundView final : public PinViewOf<PinBackground> {
    void OnChanged(UIEntity&, const PinBackground& p_back) override { ShowSprite(*m_image, p_back.BackgroundRef); }
    void OnRemoved(UIEntity&, Removed<PinBackground>) override { ShowSprite(*m_image, {}); }

    Part<Image> m_image{*this, "Background"};
};

class PinBackgroundColorView final : public PinViewOf<PinBackgroundColor> {
    void OnChanged(UIEntity&, const PinBackgroundColor& p_back) override { Paint(m_background, p_back.Color); }

    OptionalPart<AGraphic> m_background{*this, "Background"};
};

class PinColorView final : public PinViewOf<PinColor> {
    void OnChanged(UIEntity&, const PinColor& p_color) override {
        Tint(m_icon, p_color.Color);
        Tint(m_distance, p_color.Color);
    }

    OptionalPart<AGraphic> m_icon{*this, "Icon"}, m_distance{*this, "Distance"};
};

class PinMarkerColorView final : public PinViewOf<PinColor> {
    void OnChanged(UIEntity&, const PinColor& p_color) override {
        Tint(m_icon, p_color.Color);
        Tint(m_distance, p_color.Color);
        if (!m_icon) return;
        Paint(m_tail, m_icon->GetColor());
        Paint(m_triangle, m_icon->GetColor());
    }

    OptionalPart<AGraphic> m_icon{*this, "Icon"}, m_distance{*this, "Distance"};
    OptionalPart<AGraphic> m_tail{*this, "Tail"}, m_triangle{*this, "Triangle"};
};

struct TextPinColorSettings {
    bool ColorsOutline = false;  ///< colours the outline instead of the letters
};
FIELDS(TextPinColorSettings, ColorsOutline)

class TextPinColorView final : public UIView<TextPinColorSettings, PinColor> {
    void OnChanged(UIEntity&, const PinColor& p_color) override {
        m_text->Put(Get().ColorsOutline ? &LabelSettings::OutlineColor : &LabelSettings::Color, p_color.Color);
    }

    Part<Label> m_text{*this, "Text"};
};

class PinOutlineColorView final : public PinViewOf<PinOutlineColor> {
    void OnChanged(UIEntity&, const PinOutlineColor& p_line) override { Paint(m_outline, p_line.Color); }
    void OnRemoved(UIEntity&, Removed<PinOutlineColor>) override { Paint(m_outline, {0, 0, 0, 0}); }

    OptionalPart<AGraphic> m_outline{*this, "Outline"};
};

/// The icon is a gradient image, which needs no material of its own, and so no extra draw call.
class PinGradientView final : public PinViewOf<PinGradient> {
    void OnChanged(UIEntity&, const PinGradient& p_gradient) override {
        if (m_icon) m_icon->SetPalette({{p_gradient.ColorStart, p_gradient.ColorEnd}});
    }

    OptionalPart<UI::GradientImage> m_icon{*this, "Icon"};
};

struct PinSizeSettings {
    bool UseScaleInsteadOfSizeDelta = false;
};
FIELDS(PinSizeSettings, UseScaleInsteadOfSizeDelta)

class PinSizeView final : public UIView<PinSizeSettings, PinSize> {
    void OnChanged(UIEntity&, const PinSize& p_size) override {
        if (Get().UseScaleInsteadOfSizeDelta) return Owner().SetLocalScale(ONE * p_size.Value);
        Ensure<RectTransform>(Owner()).SetSizeDelta({p_size.Value, p_size.Value});
    }
};

/// This can't use the group of the root, which shows and hides the whole pin.
class PinOpacityView final : public PinViewOf<PinOpacity> {
    void OnChanged(UIEntity& p_pin, const PinOpacity& p_opacity) override {
        if (!p_pin.Has<UI::Displayable>() || UI::IsDisplayed(&p_pin)) Fade(m_body, p_opacity.Value);
    }

    OptionalPart<CanvasGroup> m_body{*this, "Body"};
};

class PinTextView final : public PinViewOf<PinText> {
    void OnChanged(UIEntity&, const PinText& p_text) override { m_text->SetText(p_text.Text.value_or("")); }

    Part<Label> m_text{*this, "Text"};
};

}

LISTED(Pins::HidesPins)
LISTED(Pins::PushesSigns)
LISTED(Pins::PushesPins)
LISTED(Pins::PinView)
LISTED(Pins::PinStickingView)
LISTED(Pins::PinStickingVisibilityView)
LISTED(Pins::PinMarkerStickingVisibilityView)
LISTED(Pins::PinIconView)
LISTED(Pins::PinBackgroundView)
LISTED(Pins::PinBackgroundColorView)
LISTED(Pins::PinColorView)
LISTED(Pins::PinMarkerColorView)
LISTED(Pins::TextPinColorView)
LISTED(Pins::PinOutlineColorView)
LISTED(Pins::PinGradientView)
LISTED(Pins::PinSizeView)
LISTED(Pins::PinOpacityView)
LISTED(Pins::PinTextView)
