/*
 * A click opens a popup on the root canvas: a see-through sheet that catches clicks elsewhere and,
 * above it, a copy of the list with a toggle for each option. Choosing one closes the popup, then
 * sets the value. The popup itself is the only record of being open, so Close just destroys it,
 * and disabling the dropdown does the same.
 */
#include "engine/ui/controls/Dropdown.h"

#include <algorithm>

#include "engine/tweens/Tweens.h"
#include "engine/ui/Image.h"
#include "engine/ui/controls/KeyBinding.h"

namespace Drovix::Engine {

static Object& AddChild(Object& p_parent, std::string p_name, const RectSettings& p_rect) {
    Object& child = Object::Create(std::move(p_name), p_parent.Scene());
    child.SetParent(&p_parent, EParentingMode::KeepLocalValues);
    child.Add<RectTransform>(p_rect);
    return child;
}

// The stored value may lie outside the options. With three options, 7 reads as 2; with none, the
// limit of -1 is raised to 0, so test for an empty list before using this as an index.
int32_t Dropdown::Value() const {
    return std::max(std::min(Get().Value, static_cast<int32_t>(Get().Options.size()) - 1), 0);
}

// Compares the values as Value() limits them: with three options and the last one chosen, setting
// 9 raises no event.
void Dropdown::SetValue(int32_t p_value) {
    const int32_t before = Value();
    SetValueWithoutNotify(p_value);
    if (Value() != before) OnValueChanged.Invoke(Value());
}

void Dropdown::OnSet() {
    if (m_caption) m_caption->SetText(Get().Options.empty() ? "" : Get().Options[Value()]);
}

void Dropdown::Close() {
    if (m_popup) m_popup->Destroy();
}

void Dropdown::Fill(Object& p_list) {
    Object& model = PartOf<Toggle>(p_list, Get().Option).Owner();
    for (int32_t i = 0; i < std::ssize(Get().Options); ++i) {
        Object& option = model.Clone(model.Parent());
        if (auto* label = option.FindBelow<Label>()) label->SetText(Get().Options[i]);
        Toggle& toggle = *option.Find<Toggle>();
        toggle.SetOnWithoutNotify(i == Value());
        // The popup is closed before listeners of OnValueChanged run. The Ref is tested before
        // each call, as the dropdown may be gone by then.
        toggle.OnClick.Always([self = Ref(this), i] {
            if (self) self->Close();
            if (self) self->SetValue(i);
        });
    }
    // The pattern is hidden before the layout is rebuilt and the content measured.
    model.SetActive(false);
    RectTransform& rect = Ensure<RectTransform>(p_list);
    RebuildLayout(rect);
    const RectTransform& content = Ensure<RectTransform>(*model.Parent());
    // The frame is the height of the list around its view. With a list of 320 and a view of 300 it
    // is 20, so content of 120 gives a list of 140, and content of 900 stops at MaxHeight.
    const float frame = rect.Size().Y - Ensure<RectTransform>(*content.Owner().Parent()).Size().Y;
    rect.SetYSize(std::min(content.Size().Y + frame, Get().MaxHeight));
}

void Dropdown::Click() {
    Button::Click();
    // The list is put on the root canvas, where no mask cuts it and nothing lies above it.
    Canvas* root = Owner().FindAbove<Canvas>();
    while (root && !root->IsRoot()) root = root->Owner().Parent()->FindAbove<Canvas>();
    if (!root || IsOpen() || !Anchor().IsAlive()) return;
    m_popup = AddChild(root->Owner(), Owner().Name() + "Popup", {});
    m_popup->Add<Canvas>().SetSortingOrder(INT32_MAX);
    // Made before the list, so that the list lies above it and gets its own clicks. Escape works
    // as a click here.
    Object& outside = AddChild(*m_popup, "Outside", {});
    outside.Add<Image>().Set({.Color = {}, .Touchable = true});
    outside.Add<KeyBinding>().Set({.Key = EKey::Escape});
    outside.Add<Button>().OnFingerUp.Always([self = Ref(this)] {
        if (self) self->Close();
    });

    // Takes only the position of the dropdown's own transform. Its own rotation and scale are left
    // out, so they don't change the list's place or width.
    const Matrix toRoot = root->Owner().WorldMatrix().Inverse() * Owner().Parent()->WorldMatrix() *
                          Matrix::From(Owner().LocalPosition(), Quaternion::IDENTITY);
    const Rect own = BoundsOf(Ensure<RectTransform>(Owner()).GetRect(), toRoot);
    const Rect screen = Ensure<RectTransform>(root->Owner()).GetRect();
    Object& list = m_list->Clone(m_popup.Get());
    RectTransform& rect = Ensure<RectTransform>(list);
    // The height is provisional: Fill needs a sized list to measure its frame, and then shrinks
    // it.
    rect.Set({.AnchorMax = {}, .SizeDelta = {own.Width, Get().MaxHeight}});
    list.SetActive(true);
    Fill(list);
    // Hangs down if the list fits below, or if there is at least as much room below as above. A
    // list of 200 with 150 below hangs when 100 is free above, but stands above when 400 is.
    const bool hangs = own.Y - screen.Y >= std::min(rect.Size().Y, screen.YMax() - own.YMax());
    rect.SetPivot({0.5f, hangs ? 1.0f : 0});
    rect.SetAnchoredPosition(Vector2{CenterOf(own).X, hangs ? own.Y - 4 : own.YMax() + 4} - MinOf(screen));
    TweenScale(list, ONE, 0.12f).From(Vector3{1, 0.6f, 1});
}

}
