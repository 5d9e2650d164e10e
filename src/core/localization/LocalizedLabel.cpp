#include "core/localization/LocalizedLabel.h"

namespace Drovix::Localization {

void LocalizedLabel::OnAwake() {
    m_label = Owner().Find<ITextLabel>();
    ApplyLocalizedText({});
}

void LocalizedLabel::ApplyLocalizedText(LocalizationVariables p_localVariables) {
    m_text = std::make_unique<LocalizedText>(m_term, std::move(p_localVariables));
    Show(m_text->Text());
    m_text->OnTextChanged += {this, &LocalizedLabel::Show};
}

void LocalizedLabel::SetLocalizedString(LocalizedString p_term) {
    m_term = std::move(p_term);
    ApplyLocalizedText({});
}

void LocalizedLabel::Show(const std::string& p_text) {
    if (m_label && m_label->Text() != p_text) m_label->SetText(p_text);
}

}
