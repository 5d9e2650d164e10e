#include "engine/ui/controls/TextField.h"

#include <algorithm>

#include "engine/Loop.h"
#include "engine/ui/Label.h"

namespace Drovix::Engine {

constexpr size_t LONGEST = 4096;  // used when there is no CharacterLimit

void TextField::SetText(const std::string& p_text) {
    if (p_text == Text()) return;
    SetTextWithoutNotify(p_text);
    OnValueChanged.Invoke(std::string(Text()));
}

void TextField::OnSet() {
    m_letters = DecodeUtf8(Text());
    m_caret = std::min(m_caret, m_letters.size());
    m_anchor = std::min(m_anchor, m_letters.size());
    Show();
}

void TextField::SetFocus(bool p_hasFocus) {
    if (p_hasFocus == IsFocused()) return;
    if (p_hasFocus && s_focused) s_focused->SetFocus(false);
    s_focused = p_hasFocus ? this : nullptr;
    m_focusFrame = FrameCount();
    Input::SetTyping(p_hasFocus);
    m_touches = p_hasFocus ? Touches::OnFingerDown.Subscribe(this, &TextField::OnAnyFingerDown) : JSubscription();
    MoveCaret(m_letters.size(), false);
    if (!p_hasFocus && Anchor().IsAlive()) OnEndEdit.Invoke(std::string(Text()));
}

void TextField::OnAnyFingerDown(Finger& p_finger) {
    if (s_focused == this && !(p_finger.StartElement && p_finger.StartElement->IsBelow(Owner()))) SetFocus(false);
}

void TextField::OnPress(Finger& p_finger) {
    SetFocus(true);
    OnMove(p_finger);
    MoveCaret(m_caret, false);
}

void TextField::OnMove(Finger& p_finger) {
    const Object* part = FindPart(Owner(), Get().Label);
    if (const Label* label = part && IsFocused() ? part->Find<Label>() : nullptr)
        MoveCaret(label->CharacterAt(part->Find<RectTransform>()->ToLocal(p_finger.Position)), true);
}

void TextField::MoveCaret(size_t p_to, bool p_selects) {
    m_caret = std::min(p_to, m_letters.size());
    if (!p_selects) m_anchor = m_caret;
    m_lastMove = GameTime();
    Show();
}

size_t TextField::Beside(int p_step, bool p_byWord) const {
    const size_t end = p_step < 0 ? 0 : m_letters.size();
    size_t at = m_caret;
    if (p_byWord && Get().IsPassword) return end;
    if (at != end) at += p_step;
    while (p_byWord && at != end && !(m_letters[at - 1] == ' ' && m_letters[at] != ' ')) at += p_step;
    return at;
}

void TextField::ReplaceSelection(std::string_view p_text) {
    const size_t first = std::min(m_caret, m_anchor), count = std::max(m_caret, m_anchor) - first;
    const size_t limit = Get().CharacterLimit > 0 ? static_cast<size_t>(Get().CharacterLimit) : LONGEST;
    std::u32string added = DecodeUtf8(p_text), letters = m_letters;
    std::erase_if(added, [](char32_t p_letter) { return p_letter < ' ' || p_letter == 127; });
    added.resize(std::min(added.size(), limit - std::min(limit, letters.size() - count)));
    letters.replace(first, count, added);
    m_caret = m_anchor = first + added.size();
    m_lastMove = GameTime();
    SetText(EncodeUtf8(letters));
}

void TextField::HandleShortcut(EKey p_key) {
    const size_t first = std::min(m_caret, m_anchor), count = std::max(m_caret, m_anchor) - first;
    if (p_key == EKey::A) m_anchor = 0, MoveCaret(m_letters.size(), true);
    if (p_key == EKey::V) ReplaceSelection(Input::ClipboardText());
    if ((p_key != EKey::C && p_key != EKey::X) || count == 0 || Get().IsPassword) return;
    Input::SetClipboardText(EncodeUtf8(m_letters.substr(first, count)));
    if (p_key == EKey::X) ReplaceSelection("");
}

void TextField::FocusNext() {
    const Canvas* canvas = Owner().FindAbove<Canvas>();
    if (!canvas) return;
    auto fields = canvas->Owner().FindAllBelow<TextField>();
    std::ranges::rotate(fields, std::ranges::find(fields, this));
    for (TextField* field : fields)
        if (field != this && field->IsInteractable()) return field->SetFocus(true);
}

void TextField::Handle(const Input::Keystroke& p_stroke) {
    const EKey key = p_stroke.Key;
    const int step = key == EKey::Left || key == EKey::Backspace ? -1 : 1;
    if (!p_stroke.Text.empty()) {
        ReplaceSelection(p_stroke.Text);
    } else if (key == EKey::Left || key == EKey::Right) {
        const size_t edge = step < 0 ? std::min(m_caret, m_anchor) : std::max(m_caret, m_anchor);
        MoveCaret(m_caret != m_anchor && !p_stroke.Shift ? edge : Beside(step, p_stroke.Control), p_stroke.Shift);
    } else if (key == EKey::Home || key == EKey::End) {
        MoveCaret(key == EKey::Home ? 0 : m_letters.size(), p_stroke.Shift);
    } else if (key == EKey::Backspace || key == EKey::Delete) {
        if (m_caret == m_anchor) m_caret = Beside(step, p_stroke.Control);
        ReplaceSelection("");
    } else if (key == EKey::Enter || key == EKey::Escape) {
        SetFocus(false);
        if (key == EKey::Enter) OnSubmit.Invoke(std::string(Text()));
    } else if (key == EKey::Tab) {
        FocusNext();
    } else if (p_stroke.Control) {
        HandleShortcut(key);
    }
}

void TextField::OnUpdate() {
    if (!IsFocused()) return;
    if (!IsInteractable()) return SetFocus(false);
    // This frame's keystrokes still hold the Tab that moved the focus here.
    if (m_focusFrame == FrameCount()) return;
    const std::vector strokes(Input::Keystrokes().begin(), Input::Keystrokes().end());
    for (const Input::Keystroke& stroke : strokes)
        if (s_focused) s_focused->Handle(stroke);
    Show();
}

void TextField::Show() {
    const auto show = [&](const std::string& p_name, bool p_isShown) {
        Object* part = FindPart(Owner(), p_name);
        if (part) part->SetActive(p_isShown);
        return part ? part->Find<RectTransform>() : nullptr;
    };
    show(Get().Placeholder, m_letters.empty());
    show(Get().Focus, IsFocused());
    RectTransform* caret = show(Get().Caret, IsFocused() && std::fmod(GameTime() - m_lastMove, 1) < 0.6);
    RectTransform* selection = show(Get().Selection, IsFocused() && m_caret != m_anchor);
    RectTransform* text = show(Get().Label, true);
    Label* label = text ? text->Owner().Find<Label>() : nullptr;
    if (!label) return;
    label->Put(&LabelSettings::ReadsMarkup, false);
    label->SetText(Get().IsPassword ? EncodeUtf8(std::u32string(m_letters.size(), U'•')) : Text());
    if (!IsFocused()) return text->SetAnchoredX(0);

    const Rect area = text->GetRect();
    const auto xOf = [&](size_t p_at) { return label->CaretAt(p_at).X - area.X; };
    const float room = area.Width - 4, scrolled = std::min(-text->AnchoredPosition().X, xOf(m_letters.size()) - room);
    const float shift = -std::max(Clamp(scrolled, xOf(m_caret) - room, xOf(m_caret)), 0.0f);
    text->SetAnchoredX(shift);
    if (caret) caret->SetAnchoredX(shift + xOf(m_caret));
    if (!selection) return;
    selection->SetAnchoredX(shift + xOf(std::min(m_caret, m_anchor)));
    selection->SetXSize(std::abs(xOf(m_caret) - xOf(m_anchor)));
}

}
