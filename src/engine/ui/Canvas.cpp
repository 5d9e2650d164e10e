#include "engine/ui/Canvas.h"

#include <algorithm>

#include "engine/input/Screen.h"
#include "engine/ui/CanvasRenderer.h"
#include "engine/ui/Gui.h"
#include "engine/ui/Layout.h"

namespace Drovix::Engine {

static std::vector<Canvas*>& Enabled() {
    static auto& enabled = *new std::vector<Canvas*>;
    return enabled;
}

std::span<Canvas* const> Canvas::All() { return Enabled(); }

/// Letters and buttons are as large, in millimetres, as on a monitor of 24 inches that the reference area fills. On a
/// smaller monitor they shrink until the area fits. On a larger one they shrink too, compared with the picture, but
/// only so far, because a television is seen from farther away.
static float WithSizeOfLetters(float p_fitting) {
    constexpr float UNITS_PER_INCH = 60, LEAST_SHARE = 0.7f;
    return Clamp(Screen::Dpi() / UNITS_PER_INCH, LEAST_SHARE * p_fitting, p_fitting);
}

bool Canvas::IsRoot() const { return !Owner().Parent() || !Owner().Parent()->FindAbove<Canvas>(); }

float Canvas::ScaleFactor() const {
    if (!IsRoot()) return Owner().Parent()->FindAbove<Canvas>()->ScaleFactor();
    const CanvasSettings& settings = Get();
    if (settings.Mode == ECanvasMode::World) return settings.PixelsPerUnit;
    const float byWidth = Screen::Width() / std::max(settings.ReferenceSize.X, 1.0f);
    const float byHeight = Screen::Height() / std::max(settings.ReferenceSize.Y, 1.0f);
    if (!settings.Match) return WithSizeOfLetters(std::min(byWidth, byHeight));
    return WithSizeOfLetters(std::pow(byWidth, 1 - *settings.Match) * std::pow(byHeight, *settings.Match));
}

void Canvas::FitScreen() {
    if (Get().Mode != ECanvasMode::Overlay || !IsRoot()) return;
    const float scale = ScaleFactor();
    const Vector2 size = Screen::Size() / scale;
    RectTransform& rect = Ensure<RectTransform>(Owner());
    rect.Drive().Size = {size.X, size.Y};
    rect.Drive().Corner = Times(Screen::Size() - size, rect.Get().Pivot);
    rect.SetAnchoredPosition({});
    Owner().SetLocalScale(ONE * scale);
}

void Canvas::OnAwake() { Ensure<RectTransform>(Owner()).Parts.Canvas = this; }

void Canvas::OnSet() {
    if (Get().Mode != ECanvasMode::World) return;
    if (Owner().IsActiveInScene()) Ensure<CanvasRenderer>(Owner());
    // Until a canvas has its settings, it counts as one of the screen and gets the size of the screen. This takes the
    // size back.
    if (auto* rect = Owner().Find<RectTransform>(); rect && rect->Drive().Corner) {
        rect->Drive() = {};
        rect->Place();
        Owner().SetLocalScale(ONE);
    }
}

void Canvas::OnEnable() {
    Enabled().push_back(this);
    ConnectGui();
    ConnectOverlay();
    if (Get().Mode == ECanvasMode::World) Ensure<CanvasRenderer>(Owner());
    FitScreen();
    if (IsRoot()) RebuildLayout(Ensure<RectTransform>(Owner()));
}

void Canvas::OnDisable() { std::erase(Enabled(), this); }

bool IsInteractable(const Object& p_element) {
    for (const Object* object = &p_element; object; object = object->Parent()) {
        const auto* rect = object->Find<RectTransform>();
        if (rect && rect->Parts.Group && !rect->Parts.Group->IsInteractable()) return false;
    }
    return true;
}

bool IsVisible(const Object& p_element) {
    for (const Object* object = &p_element; object; object = object->Parent()) {
        const auto* rect = object->Find<RectTransform>();
        if (!rect) continue;
        const auto& parts = rect->Parts;
        if (parts.Group && (!parts.Group->IsVisible() || parts.Group->Presence() <= 0)) return false;
        if (parts.Canvas && !parts.Canvas->IsEnabled()) return false;
    }
    return p_element.IsActiveInScene();
}

void UpdateCanvases() {
    for (Canvas* canvas : Enabled()) {
        if (!canvas->Anchor().IsAlive() || !canvas->IsRoot()) continue;
        canvas->FitScreen();
        RebuildLayout(*canvas->Owner().Find<RectTransform>());
    }
    OnCanvasesUpdated.Invoke();
}

}
