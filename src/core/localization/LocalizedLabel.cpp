/*
 * Connects a LocalizedText to the label of its object. The text is made on awake and made anew
 * when the settings change.
 */
#include "core/localization/LocalizedLabel.h"

#include "engine/ui/Label.h"

namespace Drovix::Localization {

void LocalizedLabel::OnSet() {
    // Before OnAwake there is no text to replace, and OnAwake makes the first one.
    if (m_text) ApplyLocalizedText({});
}

void LocalizedLabel::ApplyLocalizedText(LocalizationVariables p_localVariables) {
    m_text = std::make_unique<LocalizedText>(Get().Term, std::move(p_localVariables));
    // The constructor translated before anyone could listen, so the first text is shown by hand.
    Show(m_text->Text());
    m_text->OnTextChanged.Always(this, &LocalizedLabel::Show);
}

void LocalizedLabel::Show(const std::string& p_text) {
    if (auto* label = Owner().Find<Engine::Label>()) label->SetText(p_text);
}

}
