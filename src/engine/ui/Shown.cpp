#include "engine/ui/Shown.h"

#include <algorithm>

#include "engine/render/Enlisted.h"

namespace Drovix::Engine {

bool Clip::Contains(Vector2 p_screenPosition) const {
    const Vector3 local = Frame.Inverse().Point({p_screenPosition.X, p_screenPosition.Y, Frame.Position.Z});
    const float radius = std::min({Radius, Area.Width / 2, Area.Height / 2});
    const Rect core = Grown(Area, -radius);
    const Vector2 point{local.X, local.Y};
    return Area.Contains(point) &&
           Distance(point, {Clamp(point.X, core.X, core.XMax()), Clamp(point.Y, core.Y, core.YMax())}) <= radius;
}

/// Where an entry of a list may still show something, in the frame of the list. Parts of an entry may stand out of it,
/// but not by more than the size of the mask.
static Rect Surroundings(const Clip& p_mask, const Object& p_list) {
    const Rect mask = BoundsOf(p_mask.Area, p_list.WorldMatrix().Inverse() * p_mask.Frame);
    return {mask.X - mask.Width, mask.Y - mask.Height, 3 * mask.Width, 3 * mask.Height};
}

static bool IsIn(const Rect& p_surroundings, const Object& p_entry, Vector2 p_sizeOfList) {
    const auto* rect = p_entry.Find<RectTransform>();
    const auto frame = Matrix::From(p_entry.LocalPosition(), p_entry.LocalRotation(), p_entry.LocalScale());
    return !rect || BoundsOf(rect->RectIn(p_sizeOfList), frame).Overlaps(p_surroundings);
}

void Shown::Add(const Object& p_object, ShownElement p_outer) {
    ShownElement element = p_outer;
    element.Rect = p_object.Find<RectTransform>();
    element.Area = {};
    // Drawings stay sharp on an enlarged element. There is only one step: otherwise an element that grows would be
    // rasterised in each frame.
    if (p_outer.Rect && p_object.LocalScale().X > 1.18f) element.Scale *= 1.5f;
    if (element.Rect) {
        const auto& parts = element.Rect->Parts;
        if (parts.Canvas) {
            if (!parts.Canvas->IsEnabled()) return;
            element.Order = parts.Canvas->Get().SortingOrder.value_or(element.Order);
        }
        if (parts.Group && parts.Group->IsEnabled()) {
            if (parts.Group->Presence() <= 0) return;
            element.Alpha *= parts.Group->Alpha() * parts.Group->Presence();
            element.BlocksTouches &= parts.Group->BlocksTouches();
            element.IsInteractable &= parts.Group->IsInteractable();
            if (element.Alpha <= 0 && !(IsForTouches && element.BlocksTouches)) return;
        }
        element.Area = element.Rect->RectIn(SizeOf(p_outer.Area));
        Elements.push_back(element);
        if (parts.Mask && parts.Mask->IsEnabled()) {
            Clip clip{p_object.WorldMatrix(), element.Area, parts.Mask->Get().Radius};
            if (element.Clip >= 0) {
                const Clip& outer = Clips[element.Clip];
                clip.Area = Intersection(clip.Area, BoundsOf(outer.Area, clip.Frame.Inverse() * outer.Frame));
            }
            element.Clip = static_cast<int32_t>(Clips.size());
            Clips.push_back(clip);
        }
    }
    const std::span<Object* const> children = p_object.Children();
    constexpr size_t MANY = 20;  // a look at each entry of a short list would take longer than it saves
    std::optional<Rect> surroundings;
    if (children.size() > MANY && element.Rect && element.Rect->Parts.Layout && element.Clip >= 0)
        surroundings = Surroundings(Clips[element.Clip], p_object);
    for (size_t i = 0; i < children.size(); ++i) {
        // A crowd has hundreds of names, and each of their objects is somewhere else in the memory.
        constexpr size_t AHEAD = 2, LINE = 64;
        if (i + AHEAD < children.size())
            for (size_t byte = 0; byte < sizeof(Object); byte += LINE)
                __builtin_prefetch(reinterpret_cast<const char*>(children[i + AHEAD]) + byte);
        if (children[i]->IsActive() && (!surroundings || IsIn(*surroundings, *children[i], SizeOf(element.Area))))
            Add(*children[i], element);
    }
}

void Shown::Add(const Canvas& p_root) {
    Add(p_root.Owner(), {nullptr, {}, p_root.ScaleFactor(), 1, 0, -1, true, true});
}

void Shown::Sort() {
    if (!std::ranges::is_sorted(Elements, {}, &ShownElement::Order))
        std::ranges::stable_sort(Elements, {}, &ShownElement::Order);
}

void Shown::GatherScreen() {
    Elements.clear();
    Clips.clear();
    for (const Canvas* canvas : Canvas::All())
        if (canvas->Anchor().IsAlive() && canvas->Get().Mode == ECanvasMode::Overlay && canvas->IsRoot() &&
            !IsHidden(canvas->Owner().Scene()))
            Add(*canvas);
    Sort();
}

void Shown::Gather(const Canvas& p_root) {
    Elements.clear();
    Clips.clear();
    Add(p_root);
    Sort();
}

}
