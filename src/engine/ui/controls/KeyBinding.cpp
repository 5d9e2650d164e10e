/*
 * Shows the key's name in the hint's label, and checks in each update whether the hint should be
 * visible.
 */
#include "engine/ui/controls/KeyBinding.h"

#include "engine/input/Input.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"

namespace Drovix::Engine {

std::string CaptionOf(EKey p_key) {
    constexpr std::pair<EKey, const char*> SHORT[] = {{EKey::Escape, "Esc"},
                                                      {EKey::Control, "Ctrl"},
                                                      {EKey::MouseLeft, "Click"},
                                                      {EKey::MouseRight, "R-click"},
                                                      {EKey::MouseMiddle, "M-click"}};
    for (const auto& [key, caption] : SHORT)
        if (key == p_key) return caption;
    // Letters are asked from Input, because the sign on a key depends on the keyboard layout.
    if (p_key >= EKey::A && p_key <= EKey::Z) return Input::SignOn(p_key);
    const std::string_view name = NameOf(p_key);
    // Cuts the five letters of "Digit", so "Digit1" becomes "1".
    return std::string(name.starts_with("Digit") ? name.substr(5) : name);
}

void KeyBinding::OnAwake() {
    // Another keyboard may print other signs, so the caption is made anew.
    m_keyboard = Input::OnKeyboardChanged.Subscribe(this, &KeyBinding::OnSet);
    OnSet();
}

void KeyBinding::OnSet() {
    // Comes first, so that a hint without a label is still shown and hidden.
    OnUpdate();
    Label* label = m_hint ? m_hint->FindBelow<Label>(ESearch::All) : nullptr;
    if (!label) return;
    const std::string caption = CaptionOf(Get().Key);
    label->SetText(TranslateCaption ? TranslateCaption(caption) : caption);
}

void KeyBinding::OnUpdate() {
    if (!m_hint) return;
    // Only a binding that is aimed at hides its hint while it can't be interacted with.
    const bool isOutOfReach = Get().IsAimedAt && !IsInteractable(Owner());
    m_hint->SetActive(Get().Key != EKey::None && !isOutOfReach && !Input::IsTouchScreenInUse());
}

}
