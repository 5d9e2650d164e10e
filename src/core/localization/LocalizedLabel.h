#pragma once
#include <memory>

#include "core/localization/LocalizedText.h"
#include "engine/Object.h"

namespace Drovix::Localization {

struct LocalizedLabelSettings {
    LocalizedString Term;
};
FIELDS(LocalizedLabelSettings, Term)

/// Keeps the label of its object, if it has one, at the translation of a term. Pass a text that a player wrote through
/// Engine::EscapeMarkup before you put it into a variable.
class LocalizedLabel final : public Engine::ComponentWith<LocalizedLabelSettings> {
public:
    LocalizedLabel() = default;
    explicit LocalizedLabel(LocalizedString p_term) : ComponentWith({std::move(p_term)}) {}

    void ApplyLocalizedText(LocalizationVariables p_localVariables);
    void SetLocalizedString(LocalizedString p_term) { Set({std::move(p_term)}); }

private:
    void OnAwake() override { ApplyLocalizedText({}); }
    void OnSet() override;
    void Show(const std::string& p_text);

    std::unique_ptr<LocalizedText> m_text;
};

}
