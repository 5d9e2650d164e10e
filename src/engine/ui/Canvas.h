// Canvases carry the elements of the interface; groups and masks act on everything below an element. Siblings are drawn
// in order, later ones on top. Main thread only.
#pragma once
#include <optional>
#include <span>

#include "engine/JAction.h"
#include "engine/ui/RectTransform.h"

namespace Drovix::Engine {

enum class ECanvasMode : uint8_t {
    Overlay,  ///< over all cameras; its world coordinates are screen pixels
    World     ///< stands in the scene; cameras that draw its layer see it
};
VALUES(ECanvasMode, Overlay, World)

struct CanvasSettings {
    ECanvasMode Mode = ECanvasMode::Overlay;
    /// Canvases with a higher order are on top. A canvas below another canvas that has no order is drawn at its place
    /// in the tree.
    std::optional<int32_t> SortingOrder;
    Vector2 ReferenceSize{1280, 720};  ///< this area fits on any screen; one side may have more
    std::optional<float> Match;        ///< if set: 0 scales by the width alone, 1 by the height alone
    float PixelsPerUnit = 2;           ///< for the world only: how finely drawings are rasterised
    bool TwoSided = true;              ///< for the world only
};
FIELDS(CanvasSettings, Mode, SortingOrder, ReferenceSize, Match, PixelsPerUnit, TwoSided)

/// While a canvas is disabled, nothing below it is drawn or touched. A canvas below another one ignores
/// all its settings but the order.
class Canvas final : public Authored<CanvasSettings> {
public:
    using Authored::Authored;
    void SetSortingOrder(int32_t p_order) { Put(&CanvasSettings::SortingOrder, p_order); }
    bool IsRoot() const;
    /// How many pixels one unit of the root canvas has.
    float ScaleFactor() const;
    /// Gives a root canvas of the screen the size of the screen.
    void FitScreen();

    /// All enabled and active canvases, in the order in which they became so.
    static std::span<Canvas* const> All();

private:
    void OnAwake() override;
    void OnSet() override;
    void OnEnable() override;
    void OnDisable() override;
};

struct CanvasGroupSettings {
    float Alpha = 1;            ///< multiplied down the tree
    bool Interactable = true;   ///< true: controls below the group work
    bool BlocksTouches = true;  ///< false: fingers go through everything below the group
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

    /// Sets all three values at once.
    void Display(bool p_state) { Set({p_state ? 1.0f : 0.0f, p_state, p_state}); }
    void Show() { Display(true); }
    void Hide() { Display(false); }
    bool IsVisible() const { return Alpha() > 0; }

    /// A second factor of the opacity, for code that finds no room for an element which others show and hide. At 0,
    /// nothing below is drawn or touched.
    float Presence() const { return m_presence; }
    void SetPresence(float p_share) { m_presence = p_share; }

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Group = this; }
    float m_presence = 1;
};

/// True when every group on the object and above it says so.
bool IsInteractable(const Object& p_element);
/// False where a group or a canvas on the object or above it hides all that is below.
bool IsVisible(const Object& p_element);

struct MaskSettings {
    float Radius = 0;  ///< of the corners; a large one makes a circle
};
FIELDS(MaskSettings, Radius)

/// Everything below the mask's object is drawn and touched only inside of the mask's rectangle.
class Mask final : public Authored<MaskSettings> {
public:
    using Authored::Authored;

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Mask = this; }
};

/// Fits the canvases to the screen, and lays out everything that has changed. The frame loop calls this last.
void UpdateCanvases();
/// Invoked in each frame after that. What a listener then moves or fades is seen at once.
inline JAction<> OnCanvasesUpdated;

}
