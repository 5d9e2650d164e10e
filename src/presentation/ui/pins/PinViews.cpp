// Puts pins to their places on the screen, and sets their colours, sizes and texts.
#include <cmath>

#include "core/components/ViewComponents.h"
#include "core/math/Geometry.h"
#include "core/views/BetweenTicks.h"
#include "core/views/Listed.h"
#include "data/body/Following.h"
#include "data/body/Transforms.h"
#include "engine/ui/Label.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/pins/Pins.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/Signs.h"

namespace Drovix::Pins {

using namespace Engine;

/// The pin's place in the viewport of the player's camera. None when the pin needs no place.
static std::optional<Vector3> Project(const UIEntity& p_pin, uint32_t p_now, Views::BetweenTicks<Vector3>& p_way) {
    const auto* place = p_pin.TryGet<Transforms::WorldPosition>();
    if (!place || !Cameras::PlayerCamera::Instance || !UI::IsDisplayed(&p_pin)) return std::nullopt;
    return Cameras::PlayerCamera::Instance->WorldToViewport(p_way.Show(p_now, place->Value));
}

/// Late updates run in the order of creation. The camera is older than any pin, so it has already moved.
class PinView final : public ViewOf<UIEntity, UI::Displayable> {
public:
    void Place(Vector2 p_anchor, Vector2 p_offset) {
        m_body->SetActive(true);
        // The pin that the player holds stays in sight, whatever else comes nearer.
        UIEntity& pin = Entity();
        const float distance =
            pin.Is<PinHolding>() ? 0 : pin.GetOrDefault<Transforms::DistanceToLocalPlayer>().Distance;
        for (const Ref<UI::Sign>& sign : m_signs) {
            sign->SetDistance(distance);
            if (sign->IsNew()) KeepSteady(pin);
        }
        const bool isUsable = pin.Is<PinInteractable>() && !pin.Is<PinStickingVisibility>();
        if (m_sign) m_sign->SetRank(isUsable ? UI::ERank::Usable : m_sign->Get().Rank);
        if (!std::isfinite(p_anchor.SqrLength())) return;  // the pin is too near to the camera
        RectSettings settings = m_rect->Get();
        if (settings.AnchorMin == p_anchor && settings.AnchorMax == p_anchor && settings.AnchoredPosition == p_offset)
            return;
        settings.AnchorMin = settings.AnchorMax = p_anchor;
        settings.AnchoredPosition = p_offset;
        m_rect->Set(settings);
    }

private:
    void OnAwake() override {
        for (UI::Sign* sign : Owner().FindAllBelow<UI::Sign>(ESearch::All)) m_signs.emplace_back(*sign);
    }
    /// A new pin has its first late update only in the next frame. Until then, it would be in the middle of the screen.
    void Initialize() override {
        if (IsEnabled()) OnLateUpdate();
    }

    void OnLateUpdate() override {
        const auto point = IsLinked() ? Project(Entity(), Now(), m_way) : std::nullopt;
        if (point) return Place({point->X, point->Y}, Entity().GetOrDefault<PinUIPositionOffset>().Offset);
        // In a crowd, most pins are hidden. Once such a pin has faded out, its parts needn't be laid out, and nothing
        // need happen until it is displayed again.
        if (!IsLinked() || UI::IsDisplayed(&Entity()) || !m_group || m_group->IsVisible()) return;
        m_body->SetActive(false);
        SetEnabled(false);
    }
    void OnChanged(UIEntity& p_pin, const UI::Displayable& p_display) override {
        if (!p_display.IsVisible || IsEnabled() || p_pin.Has<PinSticking>()) return;
        SetEnabled(true);
        OnLateUpdate();
    }

    Part<RectTransform> m_rect{*this};
    Part<Object> m_body{*this, "Body"};
    OptionalPart<CanvasGroup> m_group{*this};
    OptionalPart<UI::Sign> m_sign{*this};
    std::vector<Ref<UI::Sign>> m_signs;  // also those of its parts
    Views::BetweenTicks<Vector3> m_way;
};

struct PinStickingSettings {
    Vector2 Padding{0.04f, 0.08f};  ///< shares of the screen: how far from its edge the pin stays
    float AngleDelta = 180;         ///< 180 is for an indicator whose picture points to the left
};
FIELDS(PinStickingSettings, Padding, AngleDelta)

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
        const Rect inside = RectAt(Get().Padding, center * 2 - Get().Padding * 2);
        m_view->Place(
            center + way * Clamp(Raycast2DLineRect::RaycastLineRect(center, center + way, inside).t_exit, 0, 1), {});
        const float angle = std::atan2(way.Y, way.X) * RADIANS_TO_DEGREES + Get().AngleDelta;
        if (std::isfinite(angle)) m_indicator->SetLocalRotation(Quaternion::FromEuler({0, 0, angle}));
    }

    /// The projection of a point behind the camera is mirrored. Such a pin is always at the edge, on the side to which
    /// the player has to turn.
    static Vector2 WayFromCenter(Vector3 p_point) {
        const Vector2 way{p_point.X - 0.5f, p_point.Y - 0.5f};
        if (p_point.Z >= 0) return way;
        return way.SqrLength() > 0 ? way.Normalized() * -1 : Vector2{0, -1};
    }

    Part<PinView> m_view{*this};
    Part<Object> m_indicator{*this, "Indicator"};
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
