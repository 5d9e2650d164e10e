/*
 * Turns anchors, pivot and size delta, or the values that a layout wrote into Drive(), into a
 * rectangle and a local position. Place writes the position to the object and remembers it in
 * m_placed, so that a later difference shows that other code moved the object. Such a move is
 * taken over into the anchored position before other settings change. Changes of size also clear
 * the layout stamps from here up, which makes the next layout look at these branches again.
 */
#include "engine/ui/RectTransform.h"

#include <algorithm>

#include "engine/ui/Stamps.h"

namespace Drovix::Engine {

void ForgetStamps(const Object* p_object) {
    for (; p_object; p_object = p_object->Parent()) {
        auto* rect = p_object->Find<RectTransform>();
        // When this stamp is unknown, those of all elements above are unknown, too.
        if (rect && std::exchange(rect->Stamp, 0) == 0) return;
    }
}

void ReviseLayout(RectTransform& p_rect) {
    // Without a new revision, Survey would arrive at the old stamp and Arrange would skip this
    // branch.
    p_rect.Revise();
    ForgetStamps(&p_rect.Owner());
}

Rect Intersection(const Rect& p_first, const Rect& p_second) {
    const float x = std::max(p_first.X, p_second.X), y = std::max(p_first.Y, p_second.Y);
    // Rectangles that don't meet give a size of 0, never a negative one.
    return {x, y, std::max(0.0f, std::min(p_first.XMax(), p_second.XMax()) - x),
            std::max(0.0f, std::min(p_first.YMax(), p_second.YMax()) - y)};
}

Rect BoundsOf(const Rect& p_rect, const Matrix& p_frame) {
    const Vector2 middle = CenterOf(p_rect);
    const Vector3 center = p_frame.Point({middle.X, middle.Y, 0});
    // Adds up how far both sides reach along each axis: 100 by 20, turned by 90 degrees, becomes
    // 20 by 100. Mirrored frames need the absolute values.
    const Vector2 size{std::abs(p_frame.X.X * p_rect.Width) + std::abs(p_frame.Y.X * p_rect.Height),
                       std::abs(p_frame.X.Y * p_rect.Width) + std::abs(p_frame.Y.Y * p_rect.Height)};
    return RectAt(Vector2{center.X, center.Y} - size / 2, size);
}

const RectTransform* RectTransform::Parent() const {
    return Owner().Parent() ? Owner().Parent()->Find<RectTransform>() : nullptr;
}

Rect RectTransform::RectIn(Vector2 p_parentSize) const {
    const RectSettings& settings = Get();
    // In a parent 400 wide, anchors at 0.25 and 0.75 with a delta of -20 give 180.
    Vector2 size = Times(p_parentSize, settings.AnchorMax - settings.AnchorMin) + settings.SizeDelta;
    // Values written under another parent no longer count.
    if (m_driven.Parent == Owner().Parent())
        size = {m_driven.Size[0].value_or(size.X), m_driven.Size[1].value_or(size.Y)};
    // The pivot is the zero point: a width of 100 with a pivot of 0.5 starts at -50.
    return RectAt(-Times(size, settings.Pivot), size);
}

Rect RectTransform::GetRect() const {
    // Anchors that are a point take no share of the parent's size, which saves the way up the
    // tree.
    const RectTransform* parent = Get().AnchorMin == Get().AnchorMax ? nullptr : Parent();
    return RectIn(parent ? parent->Size() : Vector2{});
}

Vector2 RectTransform::Size() const { return SizeOf(GetRect()); }

Vector2 RectTransform::ToLocal(Vector2 p_screenPosition) const {
    // The frame is made flat, so that a scale of 0 along z does no harm.
    Matrix world = Owner().WorldMatrix();
    world.Z = FORWARD;
    const Vector3 local = world.Inverse().Point({p_screenPosition.X, p_screenPosition.Y, world.Position.Z});
    return {local.X, local.Y};
}

RectTransform::Driven& RectTransform::Drive() {
    if (m_driven.Parent != Owner().Parent()) m_driven = {.Parent = Owner().Parent()};
    return m_driven;
}

/// The place of the pivot in the parent when the anchored position is 0.
Vector2 RectTransform::Origin() const {
    const RectTransform* parent = Parent();
    const Rect outer = parent ? parent->GetRect() : Rect{};
    // The corner is measured from the parent's lower left, and the position is that of the pivot:
    // a corner at 10 and a width of 100 with a pivot of 0.5 put the pivot at 60.
    if (m_driven.Corner && m_driven.Parent == Owner().Parent())
        return m_shift + MinOf(outer) + *m_driven.Corner - MinOf(RectIn(SizeOf(outer)));
    const RectSettings& settings = Get();
    return m_shift + MinOf(outer) +
           Times(SizeOf(outer), settings.AnchorMin + Times(settings.AnchorMax - settings.AnchorMin, settings.Pivot));
}

bool RectTransform::WasMoved() const {
    const Vector3 local = Owner().LocalPosition();
    // An exact comparison will do, because the same numbers were written to the object. Before the
    // first placing nothing counts as moved.
    return m_placed && *m_placed != Vector2{local.X, local.Y};
}

Vector2 RectTransform::AnchoredPosition() const {
    const Vector3 local = Owner().LocalPosition();
    return WasMoved() ? Vector2{local.X, local.Y} - Origin() : Get().AnchoredPosition;
}

void RectTransform::Place() {
    // OnSet clears m_placed before it calls Place again, so this doesn't go round in circles.
    if (WasMoved()) return SetAnchoredPosition(AnchoredPosition());
    m_placed = Origin() + Get().AnchoredPosition;
    Owner().SetLocalPosition({m_placed->X, m_placed->Y, Owner().LocalPosition().Z});
}

void RectTransform::PlaceBelow() {
    for (Object* child : Owner().Children()) {
        if (auto* rect = child->Find<RectTransform>()) {
            rect->Place();
            // A child whose anchors are a point moves but keeps its size, so nothing changes
            // within its own frame.
            if (rect->Get().AnchorMin != rect->Get().AnchorMax) rect->PlaceBelow();
        }
    }
}

void RectTransform::OnAwake() {
    // The layouts above must count the new child.
    ForgetStamps(Owner().Parent());
    m_applied = Get();
    m_placed.reset();
    Place();
}

void RectTransform::OnSet() {
    const RectSettings &now = Get(), before = std::exchange(m_applied, now);
    // Hundreds of names follow their players over the screen. Their anchors are points, so their size stays the same.
    const bool isPoint = now.AnchorMin == now.AnchorMax && before.AnchorMin == before.AnchorMax;
    // The pivot counts as well: it shifts the rectangle against its own zero point, and the
    // children with it.
    const bool isResized = now.SizeDelta != before.SizeDelta || now.Pivot != before.Pivot ||
                           (!isPoint && (now.AnchorMin != before.AnchorMin || now.AnchorMax != before.AnchorMax));
    // Now the settings win: otherwise Place would read a move by other code back over the new
    // position.
    m_placed.reset();
    Place();
    if (!isResized) return;
    ReviseLayout(*this);
    PlaceBelow();
}

void RectTransform::SetAnchoredPosition(Vector2 p_position) {
    RectSettings settings = Get();
    settings.AnchoredPosition = p_position;
    Set(settings);
}

void RectTransform::Change(Vector2 RectSettings::*p_field, Vector2 p_value) {
    // OnSet forgets such a move, so it has to be taken over first.
    if (WasMoved()) Place();
    Put(p_field, p_value);
}

void RectTransform::SetShift(Vector2 p_shift) {
    if (p_shift == m_shift) return;
    // The move must be read with the old shift, which is part of Origin().
    if (WasMoved()) Place();
    m_shift = p_shift;
    Place();
}

void RectTransform::SetSize(Vector2 p_size) {
    const RectTransform* parent = Parent();
    // Under a group the size delta is the whole size. Otherwise the anchors' share comes off: 300
    // in a parent of 400 with anchors 0 and 1 gives -100.
    const bool isAnchored = parent && !Drive().Corner;
    SetSizeDelta(p_size - (isAnchored ? Times(parent->Size(), Get().AnchorMax - Get().AnchorMin) : Vector2{}));
}

void RectTransform::SetInset(int p_axis, bool p_isFar, float p_inset) {
    RectSettings settings = Get();
    settings.AnchoredPosition = AnchoredPosition();
    float &position = Along(settings.AnchoredPosition, p_axis), &size = Along(settings.SizeDelta, p_axis);
    const float pivot = Along(settings.Pivot, p_axis);
    // Both edges are measured from their own anchors, and the edge that isn't set stays where it
    // is. With position 0, size 100 and pivot 0.5, a near inset of 10 gives edges 10 and 50, so
    // size 40 and position 30. Both must be worked out before size and position, which are
    // references, are overwritten.
    const float near = p_isFar ? position - size * pivot : p_inset;
    const float far = p_isFar ? -p_inset : position + size * (1 - pivot);
    size = far - near;
    position = near + size * pivot;
    Set(settings);
}

}
