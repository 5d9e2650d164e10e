// The rectangle of an element of the interface. y is up. Main thread only.
#pragma once
#include <array>
#include <optional>

#include "engine/ui/Authored.h"

namespace Drovix::Engine {

class AGraphic;
class Canvas;
class CanvasGroup;
class ContentSizeFitter;
class LayoutElement;
class LayoutGroup;
class Mask;

/// Axis 0 is x, axis 1 is y.
constexpr float& Along(Vector2& p_vector, int p_axis) { return p_axis == 0 ? p_vector.X : p_vector.Y; }
constexpr float Along(const Vector2& p_vector, int p_axis) { return p_axis == 0 ? p_vector.X : p_vector.Y; }
constexpr Vector2 Times(Vector2 p_left, Vector2 p_right) { return {p_left.X * p_right.X, p_left.Y * p_right.Y}; }
constexpr Vector2 MinOf(const Rect& p_rect) { return {p_rect.X, p_rect.Y}; }
constexpr Vector2 SizeOf(const Rect& p_rect) { return {p_rect.Width, p_rect.Height}; }
constexpr Vector2 CenterOf(const Rect& p_rect) { return MinOf(p_rect) + SizeOf(p_rect) / 2; }
constexpr Rect RectAt(Vector2 p_min, Vector2 p_size) { return {p_min.X, p_min.Y, p_size.X, p_size.Y}; }
constexpr Rect Grown(const Rect& p_rect, float p_by) {
    return {p_rect.X - p_by, p_rect.Y - p_by, p_rect.Width + 2 * p_by, p_rect.Height + 2 * p_by};
}
/// The size is 0 when the two don't meet.
Rect Intersection(const Rect& p_first, const Rect& p_second);
/// The upright rectangle around a rectangle that lies in p_frame.
Rect BoundsOf(const Rect& p_rect, const Matrix& p_frame);

struct RectSettings {
    Vector2 AnchorMin{0, 0}, AnchorMax{1, 1};  ///< shares of the parent's rectangle
    Vector2 Pivot{0.5f, 0.5f};                 ///< share of this rectangle: the object is there
    Vector2 AnchoredPosition;                  ///< of the pivot from the anchors; in a layout, from the place it gives
    Vector2 SizeDelta;                         ///< size beyond the anchors; in a layout, the wanted size unless 0
};
FIELDS(RectSettings, AnchorMin, AnchorMax, Pivot, AnchoredPosition, SizeDelta)

/// Keeps the local x and y of its object at the pivot. When other code moves the object, the anchored position changes.
/// Rotation and scale are those of the object. Every change shows at once, also in the elements below; only layout
/// groups wait for the end of the frame.
class RectTransform final : public Authored<RectSettings> {
public:
    using Authored::Authored;

    /// The rectangle in its own frame, where the pivot is at 0.
    Rect GetRect() const;
    Vector2 Size() const;
    /// The rectangle in the world. On a canvas of the screen, the world counts in pixels.
    Rect WorldRect() const { return BoundsOf(GetRect(), Owner().WorldMatrix()); }
    Vector2 ToLocal(Vector2 p_screenPosition) const;

    Vector2 AnchoredPosition() const;
    Vector2 SizeDelta() const { return Get().SizeDelta; }
    void SetAnchoredPosition(Vector2 p_position);
    void SetAnchoredX(float p_x) { SetAnchoredPosition({p_x, AnchoredPosition().Y}); }
    void SetAnchoredY(float p_y) { SetAnchoredPosition({AnchoredPosition().X, p_y}); }
    void SetSizeDelta(Vector2 p_size) { Change(&RectSettings::SizeDelta, p_size); }
    void SetXSize(float p_x) { SetSizeDelta({p_x, SizeDelta().Y}); }
    void SetYSize(float p_y) { SetSizeDelta({SizeDelta().X, p_y}); }
    void SetSize(Vector2 p_size);  ///< whatever the anchors
    void SetAnchorMin(Vector2 p_anchor) { Change(&RectSettings::AnchorMin, p_anchor); }
    void SetAnchorMax(Vector2 p_anchor) { Change(&RectSettings::AnchorMax, p_anchor); }
    void SetPivot(Vector2 p_pivot) { Change(&RectSettings::Pivot, p_pivot); }

    /// A second part of the position. With it, code can move an element aside while other code places it. See
    /// `CanvasGroup::Presence`.
    Vector2 Shift() const { return m_shift; }
    void SetShift(Vector2 p_shift);

    // These functions set how far an edge lies inside of its anchor. The opposite edge stays.
    void SetLeft(float p_inset) { SetInset(0, false, p_inset); }
    void SetRight(float p_inset) { SetInset(0, true, p_inset); }
    void SetBottom(float p_inset) { SetInset(1, false, p_inset); }
    void SetTop(float p_inset) { SetInset(1, true, p_inset); }

    // --- For the sources of engine/ui

    /// The other components of the same object. They enter themselves here: each frame looks at thousands, and a search
    /// for each would be slow.
    struct {
        AGraphic* Graphic = nullptr;
        Engine::Canvas* Canvas = nullptr;
        CanvasGroup* Group = nullptr;
        Engine::Mask* Mask = nullptr;
        LayoutGroup* Layout = nullptr;
        LayoutElement* Element = nullptr;
        ContentSizeFitter* Fitter = nullptr;
    } Parts;

    /// The values that a layout has decided. They replace the settings as long as the object stays with that parent.
    struct Driven {
        const Object* Parent = nullptr;
        std::array<std::optional<float>, 2> Size;
        std::optional<Vector2> Corner;  ///< the lower left corner, counted from that of the parent
    };
    Driven& Drive();
    /// The state for which the element was last laid out, one for each axis.
    struct Arrangement {
        uint64_t Stamp = 0;
        Vector2 Size;
        bool operator==(const Arrangement&) const = default;
    };
    std::array<Arrangement, 2> Arranged;
    uint64_t Stamp = 0;  ///< sum of the revisions of all active elements from here down

    /// Called when something has changed that a layout reads.
    void Revise() { m_revision = ++s_lastRevision; }
    uint64_t Revision() const { return m_revision; }
    Rect RectIn(Vector2 p_parentSize) const;
    void Place();

private:
    void OnAwake() override;
    void OnSet() override;
    void Change(Vector2 RectSettings::*p_field, Vector2 p_value);
    void SetInset(int p_axis, bool p_isFar, float p_inset);
    const RectTransform* Parent() const;
    Vector2 Origin() const;
    bool WasMoved() const;
    void PlaceBelow();

    static inline uint64_t s_lastRevision = 0;
    uint64_t m_revision = ++s_lastRevision;
    Driven m_driven;
    RectSettings m_applied;
    Vector2 m_shift;
    std::optional<Vector2> m_placed;  // the local position that this component wrote last
};

}
