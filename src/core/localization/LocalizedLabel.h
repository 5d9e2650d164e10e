#pragma once
#include <memory>

#include "core/localization/LocalizedText.h"
#include "engine/Object.h"

namespace Drovix::Localization {

/// What a label on the screen must offer to show a translation.
class ITextLabel {
public:
    virtual ~ITextLabel() = default;
    virtual const std::string& Text() const = 0;
    virtual void SetText(const std::string& p_text) = 0;
};

/// Keeps the label of its object at the translation of a term.
class LocalizedLabel final : public Engine::Component {
public:
    explicit LocalizedLabel(LocalizedString p_term) : m_term(std::move(p_term)) {}

    void ApplyLocalizedText(LocalizationVariables p_localVariables);
    void SetLocalizedString(LocalizedString p_term);

protected:
    void OnAwake() override;
    void OnDestroy() override { m_text.reset(); }

private:
    void Show(const std::string& p_text);

    LocalizedString m_term;
    ITextLabel* m_label = nullptr;  // null without one: then nothing is shown
    std::unique_ptr<LocalizedText> m_text;
};

}
