// Rows, columns and grids. They are laid out at the end of each frame in which something changed below them. A disabled
// layout leaves everything as it was. Main thread only.
#pragma once
#include "engine/ui/RectTransform.h"

namespace Drovix::Engine {

struct Insets {
    float Left = 0, Top = 0, Right = 0, Bottom = 0;
    bool operator==(const Insets&) const = default;
};
FIELDS(Insets, Left, Top, Right, Bottom)

enum class EDirection : uint8_t { Row, Column, Grid };
VALUES(EDirection, Row, Column, Grid)

/// Start means the left or the top.
enum class EPlacing : uint8_t { Start, Center, End, Stretch };
VALUES(EPlacing, Start, Center, End, Stretch)

struct LayoutSettings {
    EDirection Direction = EDirection::Column;
    float Spacing = 0;
    Insets Padding;
    EPlacing Along = EPlacing::Start;     ///< where the children stand when room is left
    EPlacing Across = EPlacing::Stretch;  ///< Stretch only centres a child that has a size of its own
    Vector2 CellSize{100, 100};           ///< size of the cells of a grid
    int32_t Columns = 0;                  ///< for a grid; 0: as many as fit
};
FIELDS(LayoutSettings, Direction, Spacing, Padding, Along, Across, CellSize, Columns)

/// Places the active children of its object. Each child gets its size delta, or, where that is 0, the size that its
/// text, sprite or own group needs.
class LayoutGroup final : public Authored<LayoutSettings> {
public:
    using Authored::Authored;
    float Measure(int p_axis) const;
    void Arrange(int p_axis);

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Layout = this; }
    void OnSet() override;
    void OnEnable() override { OnSet(); }
    std::vector<RectTransform*> Children() const;
    int32_t ColumnsFor(size_t p_count) const;
    float Room(int p_axis) const;
    void Put(RectTransform& p_child, int p_axis, float p_start, float p_size) const;
    void ArrangeAlong(int p_axis) const;
    void ArrangeAcross(int p_axis) const;
    void ArrangeGrid(int p_axis) const;
};

struct LayoutElementSettings {
    bool Ignored = false;  ///< the child keeps its anchors and takes no room
    float Grow = 0;        ///< the child's share of the room that is left in a row or column
    Vector2 MinSize;
};
FIELDS(LayoutElementSettings, Ignored, Grow, MinSize)

class LayoutElement final : public Authored<LayoutElementSettings> {
public:
    using Authored::Authored;
    void SetIgnored(bool p_is) { Put(&LayoutElementSettings::Ignored, p_is); }

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Element = this; }
    void OnSet() override;
};

struct FitterSettings {
    bool Width = false, Height = false;
};
FIELDS(FitterSettings, Width, Height)

/// Gives a rectangle the size that its text, sprite or group needs. Children of a layout don't need this component.
class ContentSizeFitter final : public Authored<FitterSettings> {
public:
    using Authored::Authored;

private:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Fitter = this; }
    void OnSet() override;
    void OnEnable() override { OnSet(); }
};

/// Lays out this rectangle and everything below it now, and not only at the end of the frame.
void RebuildLayout(RectTransform& p_rect);

// These functions are for layouts that are enabled only while they compute. They enable the layout and the fitters
// below it, rebuild, and disable them again.
void UpdateLayout(LayoutGroup* p_group);
void UpdateLayout(ContentSizeFitter& p_fitter);
/// Updates the first row or column from here down. Without one, updates the first fitter, or else only rebuilds.
void UpdateLayouts(RectTransform& p_rect);

}
