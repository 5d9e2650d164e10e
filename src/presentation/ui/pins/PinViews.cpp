// Puts pins to their places on the screen, and sets their colours, sizes and texts.
#include <cmath>

#include "core/components/ViewComponents.h"
#include "core/math/Geometry.h"
#include "core/views/Listed.h"
#include "data/body/Transforms.h"
#include "data/ui/Guidance.h"
#include "data/ui/Hud.h"
#include "engine/Loop.h"
#include "engine/input/Screen.h"
#include "engine/ui/Label.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::Pins {

using namespace Engine;

/// The pin's place in the viewport of the player's camera. None when the pin needs no place.
static std::optional<Vector3> Project(const UIEntity& p_pin) {
    const auto* place = p_pin.TryGet<Transforms::WorldPosition>();
    if (!place || !Cameras::PlayerCamera::Instance || !UI::IsDisplayed(&p_pin)) return std::nullopt;
    return Cameras::PlayerCamera::Instance->WorldToViewport(place->Value);
}

static void Place(Object& p_pin, Vector2 p_anchor, Vector2 p_offset) {
    if (!std::isfinite(p_anchor.SqrLength())) return;  // the pin is too near to the camera
    RectTransform& rect = Ensure<RectTransform>(p_pin);
    RectSettings settings = rect.Get();
    if (settings.AnchorMin == p_anchor && settings.AnchorMax == p_anchor && settings.AnchoredPosition == p_offset)
        return;
    settings.AnchorMin = settings.AnchorMax = p_anchor;
    settings.AnchoredPosition = p_offset;
    rect.Set(settings);
}

struct PinSettings {
    bool MakesWay = false;  ///< moves down below the screen's top, hints, instructions and the minimap
};
FIELDS(PinSettings, MakesWay)

/// Late updates run in the order of creation. The camera is older than any pin, so it has already moved.
class PinView final : public ComponentWith<PinSettings, Views::ObjectView<UIEntity>> {
    void OnLateUpdate() override {
        const auto point = IsLinked() ? Project(Entity()) : std::nullopt;
        if (!point) return;
        const auto* offset = Entity().TryGet<PinUIPositionOffset>();
        const Vector2 anchor{point->X, point->Y - (Get().MakesWay ? WayDown({point->X, point->Y}) : 0)};
        Place(Owner(), anchor, offset ? offset->Offset : Vector2{});
    }

    /// How far the pin must move down, as a share of the screen. Near a covering element the value changes smoothly, so
    /// that the pin doesn't jump when the player turns.
    float WayDown(Vector2 p_anchor) {
        const RectTransform& rect = Ensure<RectTransform>(Owner());
        const Vector2 size = SizeOf(rect.WorldRect());
        Rect free = RectAt(Engine::Times(p_anchor, Screen::Size()) - Engine::Times(rect.Get().Pivot, size), size);
        const float wanted = free.Y, inSight = std::min(wanted, Screen::Height() - size.Y);
        free.Y = inSight;
        const auto goBelow = [&free](const UIEntity* p_cover, std::string_view p_part) {
            const auto* view = UI::IsDisplayed(p_cover) ? p_cover->TryGet<Views::ViewPrefabInstance>() : nullptr;
            const auto* part = view && view->Instance ? FindPart<RectTransform>(*view->Instance, p_part) : nullptr;
            if (part && part->WorldRect().Overlaps(free)) free.Y = part->WorldRect().Y - free.Height * 1.2f;
        };
        UIContext& ui = Role().uI;
        goBelow(ui.UniqueEntity<UI::Hints::HintsOverlay>(), "Bubble");
        goBelow(ui.UniqueEntity<UI::Instructions::InstructionsOverlay>(), "Card");
        goBelow(ui.Find<Indices::HudElement>(UI::EHudElement::Minimap), "MapPlace");
        m_wayDown += (inSight - free.Y - m_wayDown) * std::min(1.f, FrameSeconds() * 12);
        return (wanted - inSight + m_wayDown) / Screen::Height();
    }

    float m_wayDown = 0;  // pixels
};

struct PinStickingSettings {
    Vector2 Padding;         ///< shares of the screen
    float AngleDelta = 180;  ///< 180 is for an indicator whose picture points to the left
};
FIELDS(PinStickingSettings, Padding, AngleDelta)

/// Places the pin instead of the PinView on the same object, while the pin stays at the edge of the screen.
class PinStickingView final : public ComponentWith<PinStickingSettings, PinViewOf<PinSticking>> {
    void OnChanged(UIEntity&, const PinSticking&) override { Stick(true); }
    void OnRemoved(UIEntity&, Removed<PinSticking>) override { Stick(false); }
    void Stick(bool p_sticks) {
        Indicator().SetActive(p_sticks);
        SetEnabled(p_sticks);
        Ensure<PinView>(Owner()).SetEnabled(!p_sticks);
    }

    void OnLateUpdate() override {
        const auto point = IsLinked() ? Project(Entity()) : std::nullopt;
        if (!point) return;
        const Vector2 center{0.5f, 0.5f}, end = Vector2{point->X, point->Y} * (point->Z < 0 ? -1.f : 1.f);
        const Rect inside = RectAt(Get().Padding, (center - Get().Padding) * 2);
        const Vector2 way =
            (end - center) * Clamp(Raycast2DLineRect::RaycastLineRect(center, end, inside).t_exit, 0, 1);
        Place(Owner(), center + way, {});
        const float angle = std::atan2(way.Y, way.X) * RADIANS_TO_DEGREES + Get().AngleDelta;
        if (std::isfinite(angle)) Indicator().SetLocalRotation(Quaternion::FromEuler({0, 0, angle}));
    }
    Object& Indicator() const { return Named<RectTransform>(Owner(), "Indicator").Owner(); }
};

class PinStickingVisibilityView final : public PinViewOf<PinStickingVisibility> {
    void OnChanged(UIEntity&, const PinStickingVisibility&) override { FadePart(Owner(), "Indicator", 1); }
    void OnRemoved(UIEntity&, Removed<PinStickingVisibility>) override { FadePart(Owner(), "Indicator", 0); }
};

class PinMarkerStickingVisibilityView final : public PinViewOf<PinStickingVisibility> {
    void OnChanged(UIEntity&, const PinStickingVisibility&) override { Show(true); }
    void OnRemoved(UIEntity&, Removed<PinStickingVisibility>) override { Show(false); }
    void Show(bool p_isAtEdge) {
        FadePart(Owner(), "Indicator", p_isAtEdge);
        FadePart(Owner(), "Tail", !p_isAtEdge);
        Label& text = Named<Label>(Owner(), "Distance");
        text.SetAlign(p_isAtEdge ? EAlign::Center : EAlign::Left);
        text.Owner().SetWorldPosition(
            Named<RectTransform>(Owner(), p_isAtEdge ? "TextBottom" : "TextRight").Owner().WorldPosition());
    }
};

static void ShowSprite(Object& p_pin, std::string_view p_part, const SpriteReference& p_sprite) {
    Image& image = Named<Image>(p_pin, p_part);
    image.SetSprite(p_sprite);
    image.SetEnabled(static_cast<bool>(p_sprite));
}

class PinIconView final : public PinViewOf<PinIcon> {
    void OnChanged(UIEntity&, const PinIcon& p_icon) override { ShowSprite(Owner(), "Icon", p_icon.IconRef); }
    void OnRemoved(UIEntity&, Removed<PinIcon>) override { ShowSprite(Owner(), "Icon", {}); }
};

class PinBackgroundView final : public PinViewOf<PinBackground> {
    void OnChanged(UIEntity&, const PinBackground& p_back) override {
        ShowSprite(Owner(), "Background", p_back.BackgroundRef);
    }
    void OnRemoved(UIEntity&, Removed<PinBackground>) override { ShowSprite(Owner(), "Background", {}); }
};

class PinBackgroundColorView final : public PinViewOf<PinBackgroundColor> {
    void OnChanged(UIEntity&, const PinBackgroundColor& p_back) override {
        ColorPart(Owner(), "Background", p_back.Color);
    }
};

class PinColorView final : public PinViewOf<PinColor> {
    void OnChanged(UIEntity&, const PinColor& p_color) override {
        for (const char* part : {"Icon", "Distance"}) TintPart(Owner(), part, p_color.Color);
    }
};

class PinMarkerColorView final : public PinViewOf<PinColor> {
    void OnChanged(UIEntity&, const PinColor& p_color) override {
        for (const char* part : {"Icon", "Distance"}) TintPart(Owner(), part, p_color.Color);
        if (const auto* icon = FindPart<Image>(Owner(), "Icon"))
            for (const char* part : {"Tail", "Triangle"}) ColorPart(Owner(), part, icon->GetColor());
    }
};

struct TextPinColorSettings {
    bool ColorsOutline = false;  ///< colours the outline instead of the letters
};
FIELDS(TextPinColorSettings, ColorsOutline)

class TextPinColorView final : public ComponentWith<TextPinColorSettings, PinViewOf<PinColor>> {
    void OnChanged(UIEntity&, const PinColor& p_color) override {
        Named<Label>(Owner(), "Text")
            .Put(Get().ColorsOutline ? &LabelSettings::OutlineColor : &LabelSettings::Color, p_color.Color);
    }
};

class PinOutlineColorView final : public PinViewOf<PinOutlineColor> {
    void OnChanged(UIEntity&, const PinOutlineColor& p_line) override { ColorPart(Owner(), "Outline", p_line.Color); }
    void OnRemoved(UIEntity&, Removed<PinOutlineColor>) override { ColorPart(Owner(), "Outline", {0, 0, 0, 0}); }
};

/// The icon is a gradient image, which needs no material of its own, and so no extra draw call.
class PinGradientView final : public PinViewOf<PinGradient> {
    void OnChanged(UIEntity&, const PinGradient& p_gradient) override {
        if (auto* icon = FindPart<UI::GradientImage>(Owner(), "Icon"))
            icon->SetPalette({{p_gradient.ColorStart, p_gradient.ColorEnd}});
    }
};

struct PinSizeSettings {
    bool UseScaleInsteadOfSizeDelta = false;
};
FIELDS(PinSizeSettings, UseScaleInsteadOfSizeDelta)

class PinSizeView final : public ComponentWith<PinSizeSettings, PinViewOf<PinSize>> {
    void OnChanged(UIEntity&, const PinSize& p_size) override {
        if (Get().UseScaleInsteadOfSizeDelta) return Owner().SetLocalScale(ONE * p_size.Value);
        Ensure<RectTransform>(Owner()).SetSizeDelta({p_size.Value, p_size.Value});
    }
};

/// This can't use the group of the root, which shows and hides the whole pin.
class PinOpacityView final : public PinViewOf<PinOpacity> {
    void OnChanged(UIEntity& p_pin, const PinOpacity& p_opacity) override {
        if (!p_pin.Has<UI::Displayable>() || UI::IsDisplayed(&p_pin)) FadePart(Owner(), "Body", p_opacity.Value);
    }
};

class PinTextView final : public PinViewOf<PinText> {
    void OnChanged(UIEntity&, const PinText& p_text) override {
        Named<Label>(Owner(), "Text").SetText(p_text.Text.value_or(""));
    }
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
