/*
 * Works out the sizes and places of everything below a rectangle, in three passes over the tree.
 * Survey gives each rectangle a stamp that sums up its own revision and those of its active
 * children. Arrange then runs once for the widths and once for the heights, and skips branches
 * whose stamp and size are the same as last time. Groups write their results into the Driven
 * values of their children, and RectTransform::Place turns these into positions during the second
 * pass.
 */
#include "engine/ui/Layout.h"

#include <algorithm>

#include "engine/ui/Graphic.h"
#include "engine/ui/Stamps.h"

namespace Drovix::Engine {
namespace {

void Revise(const Component& p_component) {
    if (auto* rect = p_component.Owner().Find<RectTransform>()) ReviseLayout(*rect);
}

// Stretch counts as the middle, which centres a child that keeps a size of its own.
float ShareOf(EPlacing p_placing) { return p_placing == EPlacing::Start ? 0 : p_placing == EPlacing::End ? 1 : 0.5f; }
float GrowthOf(const RectTransform& p_rect) { return p_rect.Parts.Element ? p_rect.Parts.Element->Get().Grow : 0; }
bool HasOwnSize(const RectTransform& p_rect, int p_axis) { return Along(p_rect.SizeDelta(), p_axis) > 0; }
float LeastOf(const RectTransform& p_rect, int p_axis) {
    return p_rect.Parts.Element ? Along(p_rect.Parts.Element->Get().MinSize, p_axis) : 0;
}

/// Heights are worked out after the widths, since text wraps.
float Needs(const RectTransform& p_rect, int p_axis) {
    const auto& parts = p_rect.Parts;
    // A group goes before a graphic on the same object, and is measured even while it is disabled.
    const float size = parts.Layout    ? parts.Layout->Measure(p_axis)
                       : parts.Graphic ? parts.Graphic->Preferred(p_axis)
                                       : 0;
    return std::max(size, LeastOf(p_rect, p_axis));
}

float Wish(const RectTransform& p_rect, int p_axis) {
    // A size delta above 0 wins even over MinSize.
    return HasOwnSize(p_rect, p_axis) ? Along(p_rect.SizeDelta(), p_axis) : Needs(p_rect, p_axis);
}

uint64_t Survey(const Object& p_object) {
    auto* rect = p_object.Find<RectTransform>();
    // 0 means unknown. A known stamp covers the whole branch, so only changed branches are walked
    // again.
    if (rect && rect->Stamp != 0) return rect->Stamp;
    uint64_t stamp = rect ? rect->Revision() : 0;
    // The multiplication and rotation make the order of the children count, so swapping two of
    // them changes the stamp.
    for (const Object* child : p_object.Children())
        if (child->IsActive()) stamp = std::rotl(stamp * 0x9E3779B97F4A7C15, 29) + Survey(*child);
    if (rect) rect->Stamp = stamp;
    return stamp;
}

void Arrange(const Object& p_object, int p_axis) {
    if (auto* rect = p_object.Find<RectTransform>()) {
        const ContentSizeFitter* fitter = rect->Parts.Fitter;
        const bool isFitted =
            fitter && fitter->IsEnabled() && (p_axis == 0 ? fitter->Get().Width : fitter->Get().Height);
        // A size given by a group above goes before the fitter's own.
        if (isFitted && !rect->Drive().Corner) rect->Drive().Size[p_axis] = Needs(*rect, p_axis);
        // The place depends on both sizes, so it waits for the second pass. It comes before the
        // early return below, because an unchanged branch may still have to move.
        if (p_axis == 1) rect->Place();
        const Vector2 size = rect->Size();
        // The height is left out of the first pass, so that a new height alone doesn't work out
        // the widths again.
        const RectTransform::Arrangement now{rect->Stamp, {size.X, p_axis == 0 ? 0 : size.Y}};
        if (std::exchange(rect->Arranged[p_axis], now) == now) return;
        // The group sets the sizes of its children before the loop below enters them, as they
        // arrange their own children by those sizes.
        if (LayoutGroup* group = rect->Parts.Layout; group && group->IsEnabled()) group->Arrange(p_axis);
    }
    for (const Object* child : p_object.Children())
        if (child->IsActive()) Arrange(*child, p_axis);
}

void RebuildWithFitters(Object& p_object) {
    const auto fitters = p_object.FindAllBelow<ContentSizeFitter>();
    for (ContentSizeFitter* fitter : fitters) fitter->SetEnabled(true);
    RebuildLayout(Ensure<RectTransform>(p_object));
    // The sizes stay in the Driven values after this. Fitters that were enabled before the call
    // end up disabled, too.
    for (ContentSizeFitter* fitter : fitters) fitter->SetEnabled(false);
}

}

void LayoutGroup::OnSet() { Revise(*this); }
void ContentSizeFitter::OnSet() { Revise(*this); }

void LayoutElement::OnSet() {
    auto* rect = Owner().Find<RectTransform>();
    if (!rect) return;
    ReviseLayout(*rect);
    // Drops what a group wrote here, so that the anchors and the size delta count again.
    if (Get().Ignored) rect->Drive() = {};
}

std::vector<RectTransform*> LayoutGroup::Children() const {
    std::vector<RectTransform*> children;
    for (const Object* child : Owner().Children()) {
        auto* rect = child->IsActive() ? child->Find<RectTransform>() : nullptr;
        if (rect && !(rect->Parts.Element && rect->Parts.Element->Get().Ignored)) children.push_back(rect);
    }
    return children;
}

static float PaddingOf(const Insets& p_padding, int p_axis) {
    return p_axis == 0 ? p_padding.Left + p_padding.Right : p_padding.Top + p_padding.Bottom;
}

float LayoutGroup::Room(int p_axis) const {
    // Padding wider than the rectangle leaves a room of 0.
    return std::max(0.0f, Along(Owner().Find<RectTransform>()->Size(), p_axis) - PaddingOf(Get().Padding, p_axis));
}

int32_t LayoutGroup::ColumnsFor(size_t p_count) const {
    if (Get().Columns > 0) return Get().Columns;
    // The last column needs no spacing, so one is added to the room: for a width of 320, cells of
    // 100 and a spacing of 10 this is 330.01 / 110, or 3 columns. The 0.01 keeps rounding from
    // losing a column. There are never more columns than children, so that Along places the cells
    // that are really there.
    const float fitting = (Room(0) + Get().Spacing + 0.01f) / std::max(Get().CellSize.X + Get().Spacing, 1.0f);
    return static_cast<int32_t>(Clamp(fitting, 1, static_cast<float>(std::max<size_t>(p_count, 1))));
}

float LayoutGroup::Measure(int p_axis) const {
    const LayoutSettings& settings = Get();
    const auto children = Children();
    float size = 0;
    if (settings.Direction == EDirection::Grid) {
        const auto count = static_cast<int32_t>(children.size());
        // A grid that is free to choose its columns asks for the width of a single row.
        const int32_t columns = p_axis == 0 && settings.Columns <= 0 ? count : ColumnsFor(children.size());
        // Rows are rounded up: 7 children in 3 columns give (7 + 2) / 3 = 3 rows.
        const auto cells = static_cast<float>(p_axis == 0 ? columns : (count + columns - 1) / columns);
        size = cells * (Along(settings.CellSize, p_axis) + settings.Spacing) - settings.Spacing;
    } else if ((settings.Direction == EDirection::Row) == (p_axis == 0)) {
        for (const RectTransform* child : children) size += Wish(*child, p_axis) + settings.Spacing;
        size -= settings.Spacing;
    } else {
        for (const RectTransform* child : children) size = std::max(size, Wish(*child, p_axis));
    }
    // Without children the size is minus one spacing here, and only the padding remains.
    return std::max(size, 0.0f) + PaddingOf(settings.Padding, p_axis);
}

/// p_start is measured from the left or from the top, inside of the padding.
void LayoutGroup::Put(RectTransform& p_child, int p_axis, float p_start, float p_size) const {
    RectTransform::Driven& driven = p_child.Drive();
    driven.Size[p_axis] = p_size;
    // Each pass sets one coordinate and must keep the other.
    Vector2 corner = driven.Corner.value_or(Vector2{});
    if (p_axis == 0)
        corner.X = Get().Padding.Left + p_start;
    else
        corner.Y = Owner().Find<RectTransform>()->Size().Y - Get().Padding.Top - p_start - p_size;
    driven.Corner = corner;
}

void LayoutGroup::ArrangeAlong(int p_axis) const {
    const auto children = Children();
    std::vector<float> sizes;
    // One extra spacing makes up for the one that is taken after the last child.
    float left = Room(p_axis) + Get().Spacing, growth = 0, yielding = 0;
    // Children that grow start from their least size, so that equal shares are equal sizes. When there is too little
    // room, wide children get narrower, and their text wraps.
    const auto yields = [&](const RectTransform& p_child) { return p_axis == 0 && !HasOwnSize(p_child, p_axis); };
    for (const RectTransform* child : children) {
        const bool grows = GrowthOf(*child) > 0 && !HasOwnSize(*child, p_axis);
        sizes.push_back(grows ? LeastOf(*child, p_axis) : Wish(*child, p_axis));
        left -= sizes.back() + Get().Spacing;
        growth += GrowthOf(*child);
        // What the children can give up before they reach their least width.
        if (yields(*child)) yielding += sizes.back() - LeastOf(*child, p_axis);
    }
    // Growing children use up the room that is left, so Along only counts without them. Children
    // that need too much room begin at the start and stick out at the end.
    float start = left > 0 && growth == 0 ? left * ShareOf(Get().Along) : 0;
    for (size_t i = 0; i < children.size(); ++i) {
        // With 90 left, two children of least size 100 that grow by 1 and 2 become 130 and 160. A
        // child with a size delta and a Grow above 0 gets its share on top of that size.
        if (left > 0 && growth > 0)
            sizes[i] += left * GrowthOf(*children[i]) / growth;
        else if (left < 0 && yielding > 0 && yields(*children[i]))
            sizes[i] -= (sizes[i] - LeastOf(*children[i], p_axis)) * std::min(-left / yielding, 1.0f);
        Put(*children[i], p_axis, start, sizes[i]);
        start += sizes[i] + Get().Spacing;
    }
}

void LayoutGroup::ArrangeAcross(int p_axis) const {
    const float room = Room(p_axis);
    for (RectTransform* child : Children()) {
        // Only a size delta may exceed the room; then Center makes the child stick out on both
        // sides.
        const float size = HasOwnSize(*child, p_axis)          ? Wish(*child, p_axis)
                           : Get().Across == EPlacing::Stretch ? room
                                                               : std::min(Wish(*child, p_axis), room);
        Put(*child, p_axis, (room - size) * ShareOf(Get().Across), size);
    }
}

void LayoutGroup::ArrangeGrid(int p_axis) const {
    const auto children = Children();
    const auto columns = static_cast<size_t>(ColumnsFor(children.size()));
    const float cell = Along(Get().CellSize, p_axis), step = cell + Get().Spacing;
    // The free width beside the columns. Rows always begin at the top.
    const float left = Room(0) + Get().Spacing - step * static_cast<float>(columns);
    const float start = p_axis == 0 ? left * ShareOf(Get().Along) : 0;
    for (size_t i = 0; i < children.size(); ++i)
        Put(*children[i], p_axis, start + step * static_cast<float>(p_axis == 0 ? i % columns : i / columns), cell);
}

void LayoutGroup::Arrange(int p_axis) {
    if (Get().Direction == EDirection::Grid)
        ArrangeGrid(p_axis);
    else if ((Get().Direction == EDirection::Row) == (p_axis == 0))
        ArrangeAlong(p_axis);
    else
        ArrangeAcross(p_axis);
}

void RebuildLayout(RectTransform& p_rect) {
    // Arrange compares the stamps, so they must be known first. All widths come before the first
    // height, since the height of wrapped text follows from its width.
    Survey(p_rect.Owner());
    Arrange(p_rect.Owner(), 0);
    Arrange(p_rect.Owner(), 1);
}

void UpdateLayout(LayoutGroup* p_group) {
    if (!p_group) return;
    // Arrange passes over a disabled group, so it is enabled just for this. The children keep
    // their Driven values afterwards.
    p_group->SetEnabled(true);
    RebuildWithFitters(p_group->Owner());
    p_group->SetEnabled(false);
}

void UpdateLayout(ContentSizeFitter& p_fitter) { RebuildWithFitters(p_fitter.Owner()); }

void UpdateLayouts(RectTransform& p_rect) {
    for (LayoutGroup* group : p_rect.Owner().FindAllBelow<LayoutGroup>())
        if (group->Get().Direction != EDirection::Grid) return UpdateLayout(group);
    if (auto* fitter = p_rect.Owner().FindBelow<ContentSizeFitter>()) return UpdateLayout(*fitter);
    RebuildLayout(p_rect);
}

}
