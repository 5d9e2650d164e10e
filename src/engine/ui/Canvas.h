// What interface elements stand on, and what acts on all that is below an element. Siblings draw in order, later ones
// on top. Main thread only.
#pragma once
#include <optional>
#include <span>

#include "engine/ui/RectTransform.h"

namespace Drovix::Engine {

enum class ECanvasMode : uint8_t {
    Overlay,  ///< over all cameras; its world coordinates are screen pixels
    World     ///< stands in the scene, seen by the cameras that draw its layer
};
VALUES(ECanvasMode, Overlay, World)

struct CanvasSettings {
    ECanvasMode Mode = ECanvasMode::Overlay;
    /// Higher ones are on top. A canvas below another one without an order draws in its place in the tree.
    std::optional<int32_t> SortingOrder;
    Vector2 ReferenceSize{1280, 720};  ///< all of this fits on any screen; one side may have more
    std::optional<float> Match;        ///< instead, 0 scales by the width alone and 1 by the height
    float PixelsPerUnit = 2;           ///< in the world: how finely drawings are rasterised
    bool TwoSided = true;              ///< in the world
};
FIELDS(CanvasSettings, Mode, SortingOrder, ReferenceSize, Match, PixelsPerUnit, TwoSided)

/// Disabled, nothing below it is drawn or touched. Below another canvas only that and its order count.
class Canvas final : public Authored<CanvasSettings> {
public:
    using Authored::Authored;
    void SetSortingOrder(int32_t p_order) { Put(&CanvasSettings::SortingOrder, p_order); }
    bool IsRoot() const;
    /// Pixels for one unit of its root.
    float ScaleFactor() const;
    /// A root on the screen takes the screen's size.
    void FitScreen();

    /// Those that are enabled and active, in that order.
    static std::span<Canvas* const> All();

private:
    void OnAwake() override;
    void OnSet() override;
    void OnEnable() override;
    void OnDisable() override;
};

struct CanvasGroupSettings {
    float Alpha = 1;            ///< multiplies down the tree
    bool Interactable = true;   ///< whether controls below it work
    bool BlocksTouches = true;  ///< else fingers go through all that is below it
};
FIELDS(CanvasGroupSettings, Alpha, Interactable, BlocksTouches)

class CanvasGroup final : public Authored<CanvasGroupSettings> {
public:
    using Authored::Authored;
    float Alpha() const { return Get().Alpha; }
    void SetAlpha(float p_alpha) { Put(&CanvasGroupSettings::Alpha, Clamp(p_alpha, 0, 1)); }
    bool IsInteractable() const { return Get().Interactable; }
    void SetInteractable(bool p_is) { Put(&CanvasGroupSettings::Interactable, p_is); }
    bool BlocksTouches() const { return Get().BlocksTouches; }
    void SetBlocksTouches(bool p_does) { Put(&CanvasGroupSettings::BlocksTouches, p_does); }

    /// All three at once.
    void Display(bool p_state) { Set({p_state ? 1.0f : 0.0f, p_state, p_state}); }
    void Show() { Display(true); }
    void Hide() { Display(false); }
    bool IsVisible() const { return Alpha() > 0; }

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Group = this; }
};

/// By every group on the object and above it.
bool IsInteractable(const Object& p_element);

struct MaskSettings {
    float Radius = 0;  ///< of the corners; a large one makes a circle
};
FIELDS(MaskSettings, Radius)

/// What is below its object is drawn and touched only inside of its rectangle.
class Mask final : public Authored<MaskSettings> {
public:
    using Authored::Authored;

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Mask = this; }
};

/// The frame loop calls it last: fits the canvases to the screen and lays out what has changed.
void UpdateCanvases();

}
