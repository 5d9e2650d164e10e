/*
 * The field edits its text as decoded letters, where m_caret and m_anchor enclose the selection.
 * OnUpdate hands the keystrokes to the focused field, Handle turns them into caret moves or edits,
 * and edits go through ReplaceSelection to SetText. OnSet decodes the stored text again, and Show
 * draws everything. Text that an input method hasn't finished stays in m_draft: it is shown at the
 * caret, but isn't part of Text(). The fields share s_focused, so at most one has the focus.
 */
#include "engine/ui/controls/TextField.h"

#include <algorithm>

#include "engine/Loop.h"
#include "engine/ui/Authored.h"

namespace Drovix::Engine {

constexpr size_t LONGEST = 4096;  // used when there is no CharacterLimit

static Rect PlaceOf(const TextField& p_field) { return Ensure<RectTransform>(p_field.Owner()).WorldRect(); }

void TextField::SetText(const std::string& p_text) {
    if (p_text == Text()) return;
    SetTextWithoutNotify(p_text);
    OnValueChanged.Invoke(std::string(Text()));
}

// A new text may be shorter, so both ends of the selection are pulled back into it.
void TextField::OnSet() {
    m_letters = DecodeUtf8(Text());
    m_caret = std::min(m_caret, m_letters.size());
    m_anchor = std::min(m_anchor, m_letters.size());
    Show();
}

void TextField::SetFocus(bool p_hasFocus) {
    if (p_hasFocus == IsFocused()) return;
    // The other field ends its editing, with its OnEndEdit, before this one takes the focus.
    if (p_hasFocus && s_focused) s_focused->SetFocus(false);
    // A tap on another button ends the typing. What stands in the field counts, also when an input method would still
    // change it.
    if (!p_hasFocus && Anchor().IsAlive() && !m_draft.empty()) ReplaceSelection(EncodeUtf8(std::exchange(m_draft, {})));
    s_focused = p_hasFocus ? this : nullptr;
    m_focusFrame = FrameCount();
    m_draft.clear();
    Input::SetTyping(p_hasFocus, p_hasFocus ? PlaceOf(*this) : Rect{});
    m_touches = p_hasFocus ? Touches::OnFingerDown.Subscribe(this, &TextField::OnAnyFingerDown) : JSubscription();
    MoveCaret(m_letters.size(), false);
    // Comes last, so that listeners find the field without focus and with its final text.
    if (!p_hasFocus && Anchor().IsAlive()) OnEndEdit.Invoke(std::string(Text()));
}

// A finger that goes down on nothing has no start element, and ends the typing too.
void TextField::OnAnyFingerDown(Finger& p_finger) {
    if (s_focused == this && !(p_finger.StartElement && p_finger.StartElement->IsBelow(Owner()))) SetFocus(false);
}

void TextField::OnPress(Finger& p_finger) {
    SetFocus(true);
    // Puts the caret under the finger. This would select from the old anchor, so the next call
    // drops the selection, and later moves select from here.
    OnMove(p_finger);
    MoveCaret(m_caret, false);
}

void TextField::OnMove(Finger& p_finger) {
    if (m_label && IsFocused()) MoveCaret(m_label->CharacterAt(m_text->ToLocal(p_finger.Position)), true);
}

void TextField::MoveCaret(size_t p_to, bool p_selects) {
    m_caret = std::min(p_to, m_letters.size());
    if (!p_selects) m_anchor = m_caret;
    m_lastMove = GameTime();
    Show();
}

// Gives the caret's next place without moving it. By word it stops where a space comes before
// another letter: in "one two" it goes from 0 to 4, and from 7 back to 4. In a password it goes
// straight to the end, which keeps the places of the spaces hidden.
size_t TextField::Beside(int p_step, bool p_byWord) const {
    const size_t end = p_step < 0 ? 0 : m_letters.size();
    size_t at = m_caret;
    if (p_byWord && Get().IsPassword) return end;
    if (at != end) at += p_step;
    while (p_byWord && at != end && !(m_letters[at - 1] == ' ' && m_letters[at] != ' ')) at += p_step;
    return at;
}

/// True in Hebrew and Arabic, where the next letter is on the left.
bool TextField::IsReadFromRight() const {
    if (!m_label || m_letters.empty()) return false;
    // At the end of the text there is no next letter, so the last one decides.
    const size_t letter = std::min(m_caret, m_letters.size() - 1);
    return m_label->CaretAt(letter + 1).X < m_label->CaretAt(letter).X;
}

// Every edit comes through here; an empty text just deletes the selection.
void TextField::ReplaceSelection(std::string_view p_text) {
    const size_t first = std::min(m_caret, m_anchor), count = std::max(m_caret, m_anchor) - first;
    const size_t limit = Get().CharacterLimit > 0 ? static_cast<size_t>(Get().CharacterLimit) : LONGEST;
    std::u32string added = DecodeUtf8(p_text), letters = m_letters;
    // Drops control characters, so pasted line breaks and tabs vanish.
    std::erase_if(added, [](char32_t p_letter) { return p_letter < ' ' || p_letter == 127; });
    // Cuts the new text to the free room: with a limit of 10, 8 letters and 3 of them selected, 5
    // fit. The inner min keeps the unsigned subtraction from wrapping when the text is already
    // over the limit; then nothing is added.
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
    // Passwords are neither copied nor cut.
    if ((p_key != EKey::C && p_key != EKey::X) || count == 0 || Get().IsPassword) return;
    Input::SetClipboardText(EncodeUtf8(m_letters.substr(first, count)));
    if (p_key == EKey::X) ReplaceSelection("");
}

void TextField::FocusNext() {
    const Canvas* canvas = Owner().FindAbove<Canvas>();
    if (!canvas) return;
    auto fields = canvas->Owner().FindAllBelow<TextField>();
    // Puts this field first, so the search starts with the one after it and wraps around. If no
    // other field is interactable, the focus stays.
    std::ranges::rotate(fields, std::ranges::find(fields, this));
    for (TextField* field : fields)
        if (field != this && field->IsInteractable()) return field->SetFocus(true);
}

void TextField::Handle(const Input::Keystroke& p_stroke) {
    const EKey key = p_stroke.Key;
    // -1 leads to the start of the text. In text read from the right, the Right key does that.
    const int step = key == EKey::Backspace || key == (IsReadFromRight() ? EKey::Right : EKey::Left) ? -1 : 1;
    if (p_stroke.IsDraft) {
        m_draft = DecodeUtf8(p_stroke.Text);
        // A draft replaces the selection as soon as it begins.
        if (!m_draft.empty()) ReplaceSelection("");
    } else if (!p_stroke.Text.empty()) {
        m_draft.clear();
        ReplaceSelection(p_stroke.Text);
    } else if (key == EKey::Left || key == EKey::Right) {
        // Without Shift, an arrow key leaves a selection at its edge instead of going a step
        // further.
        const size_t edge = step < 0 ? std::min(m_caret, m_anchor) : std::max(m_caret, m_anchor);
        MoveCaret(m_caret != m_anchor && !p_stroke.Shift ? edge : Beside(step, p_stroke.Control), p_stroke.Shift);
    } else if (key == EKey::Home || key == EKey::End) {
        MoveCaret(key == EKey::Home ? 0 : m_letters.size(), p_stroke.Shift);
    } else if (key == EKey::Backspace || key == EKey::Delete) {
        // With nothing selected, the caret moves away from the anchor first, and the letter or
        // word between them is then deleted.
        if (m_caret == m_anchor) m_caret = Beside(step, p_stroke.Control);
        ReplaceSelection("");
    } else if (key == EKey::Enter || key == EKey::Escape) {
        // OnEndEdit is therefore raised before OnSubmit. Escape keeps the typed text as well.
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
    Input::SetTyping(true, PlaceOf(*this));  // the field moves while its menu opens, or when a phone is turned
    // This frame's keystrokes still hold the Tab that moved the focus here.
    if (m_focusFrame == FrameCount()) return;
    const std::vector strokes(Input::Keystrokes().begin(), Input::Keystrokes().end());
    // A stroke can move or end the focus, so it is looked up for each one: what follows a Tab goes
    // to the next field.
    for (const Input::Keystroke& stroke : strokes)
        if (s_focused) s_focused->Handle(stroke);
    // Needed even without strokes, for the blinking caret, and for a draft that changes no text.
    Show();
}

void TextField::Show() {
    std::u32string shown = m_letters;
    shown.insert(m_caret, m_draft);
    if (m_placeholder) m_placeholder->SetActive(shown.empty());
    if (m_focus) m_focus->SetActive(IsFocused());
    // Lit for 0.6 of each second, counted from the last move, so a caret that has just moved is
    // visible.
    if (m_caretLine) m_caretLine->Owner().SetActive(IsFocused() && std::fmod(GameTime() - m_lastMove, 1) < 0.6);
    if (m_selection) m_selection->Owner().SetActive(IsFocused() && m_caret != m_anchor);
    if (m_draftLine) m_draftLine->Owner().SetActive(!m_draft.empty());
    if (!m_label) return;
    m_label->Owner().SetActive(true);
    m_label->Put(&LabelSettings::ReadsMarkup, false);
    // One dot for each letter keeps the caret's indices valid in the label.
    m_label->SetText(EncodeUtf8(Get().IsPassword ? std::u32string(shown.size(), U'•') : shown));
    if (!IsFocused()) return m_text->SetLeft(0);

    const Rect area = m_text->GetRect();
    const auto xOf = [&](size_t p_at) { return m_label->CaretAt(p_at).X - area.X; };
    const float caret = xOf(m_caret + m_draft.size());
    // The label is wider than the visible part by what is scrolled, so this is taken off again; 4
    // units stay free at the right end.
    const float scrolled = m_text->SizeDelta().X, room = area.Width - scrolled - 4;
    // Keeps the last scroll, but no more than the end of the text needs, and moves it just enough
    // to show the caret. With a room of 200, nothing scrolled and the caret at the end at 350, the
    // shift is -150 and the caret stands at 200.
    const float shift = -std::max(Clamp(std::min(scrolled, xOf(shown.size()) - room), caret - room, caret), 0.0f);
    if (m_caretLine) m_caretLine->SetAnchoredX(shift + caret);
    const auto stretch = [&](OptionalPart<RectTransform>& p_mark, size_t p_from) {
        if (!p_mark) return;
        // The mark may lie on either side of the caret, so it starts at the smaller place.
        p_mark->SetAnchoredX(shift + std::min(xOf(p_from), caret));
        p_mark->SetXSize(std::abs(xOf(p_from) - caret));
    };
    stretch(m_selection, m_anchor);
    // From the start of the draft to the caret, which is drawn behind the draft.
    stretch(m_draftLine, m_caret);
    // The label grows to the left. If it moved instead, it would leave the mask, and not be drawn.
    m_text->SetLeft(shift);
}

}
