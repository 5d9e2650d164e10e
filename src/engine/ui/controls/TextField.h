#pragma once
#include "engine/input/Input.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Control.h"

namespace Drovix::Engine {

struct TextFieldSettings {
    std::string Text;
    int32_t CharacterLimit = 0;  ///< counts for typing and pasting only; 0: no limit
    bool IsPassword = false;     ///< the text is shown as dots, and can't be copied
    // The names of the field's parts. The label is aligned to the left and as wide as its parent; the last three parts
    // lie beside it.
    PartName Label = "Text", Placeholder = "Placeholder", Focus = "Focus", Caret = "Caret", Selection = "Selection";
    PartName Draft = "Draft";  ///< marks text that is still composed
};
FIELDS(TextFieldSettings, Text, CharacterLimit, IsPassword, Label, Placeholder, Focus, Caret, Selection, Draft)

/// A text field has one line, and its text is never read as markup. A click gives it the focus. Enter, Escape and a
/// finger elsewhere end the edit; Tab goes on to the next field.
class TextField final : public Authored<TextFieldSettings, AControl> {
public:
    JAction<std::string> OnValueChanged;  ///< raised by SetText too
    JAction<std::string> OnEndEdit;
    JAction<std::string> OnSubmit;  ///< raised by Enter, after the end of the edit

    const std::string& Text() const { return Get().Text; }
    void SetText(const std::string& p_text);
    void SetTextWithoutNotify(const std::string& p_text) { Put(&TextFieldSettings::Text, p_text); }
    bool IsFocused() const { return s_focused == this; }
    void SetFocus(bool p_hasFocus);

private:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
    void OnUpdate() override;
    void OnDisable() override { SetFocus(false); }
    void OnPress(Finger& p_finger) override;
    void OnMove(Finger& p_finger) override;
    bool TakesDrag(Vector2 p_way) const override { return std::abs(p_way.X) >= std::abs(p_way.Y); }
    void OnAnyFingerDown(Finger& p_finger);

    void Handle(const Input::Keystroke& p_stroke);
    void HandleShortcut(EKey p_key);
    void ReplaceSelection(std::string_view p_text);
    void MoveCaret(size_t p_to, bool p_selects);
    size_t Beside(int p_step, bool p_byWord) const;
    bool IsReadFromRight() const;
    void FocusNext();
    void Show();

    OptionalPart<Engine::Label> m_label{*this, &Settings::Label};
    OptionalPart<RectTransform> m_text{*this, &Settings::Label};
    OptionalPart<Object> m_placeholder{*this, &Settings::Placeholder}, m_focus{*this, &Settings::Focus};
    OptionalPart<RectTransform> m_caretLine{*this, &Settings::Caret}, m_selection{*this, &Settings::Selection};
    OptionalPart<RectTransform> m_draftLine{*this, &Settings::Draft};
    JSubscription m_touches;
    static inline TextField* s_focused = nullptr;
    std::u32string m_letters;
    std::u32string m_draft;            // is shown at the caret, but not part of the text yet
    size_t m_caret = 0, m_anchor = 0;  // the selection lies between the two
    double m_lastMove = 0;
    uint64_t m_focusFrame = 0;
};

}
