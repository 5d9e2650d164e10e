// Terms whose translation has places to fill: {[PLAYER_NAME]}. Main thread only.
//
//     LocalizedTextProvider::WithTerm(config.LootSearchSuccess).WithLocalVariable("ITEM", name).GetText()
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/JAction.h"
#include "engine/Values.h"

namespace Drovix::Localization {

/// A value for the places of a text that have its key.
class LocalizationVariable {
public:
    explicit LocalizationVariable(std::string p_key, std::string p_value = "")
        : Key(std::move(p_key)), m_value(std::move(p_value)) {}

    const std::string Key;
    JAction<LocalizationVariable> OnValueChanged;

    const std::string& Value() const { return m_value; }
    void SetValue(std::string p_value);

private:
    std::string m_value;
};

using LocalizationVariables = std::vector<std::shared_ptr<LocalizationVariable>>;

/// Variables that any text may use. Their keys are made of ASCII letters and underscores.
namespace LocalizationManager {

/// Add variables before texts are made: existing texts only notice when the whole list is replaced.
LocalizationVariables& GlobalVariables();
void SetGlobalVariables(LocalizationVariables p_variables);
JAction<>& OnGlobalVariableAdded();

/// The first one with that key, or null.
std::shared_ptr<LocalizationVariable> GetGlobalVariableByKey(std::string_view p_key);
/// The variables for the places of the text, in the order of the text.
LocalizationVariables GetGlobalVariables(std::string_view p_text);
std::string ApplyVariable(std::string_view p_text, const LocalizationVariable& p_variable);

}

/// The text of a term. While it lives, it follows its variables and the player's language.
class LocalizedText {
public:
    /// Global variables are filled in before local ones. If two have the same key, the first one counts.
    explicit LocalizedText(LocalizedString p_term, LocalizationVariables p_localVariables = {});
    LocalizedText(const LocalizedText&) = delete;
    LocalizedText& operator=(const LocalizedText&) = delete;

    const std::string& Text() const { return m_text; }
    JAction<std::string> OnTextChanged;

private:
    std::vector<JSubscription> RenderOnChangesOf(const LocalizationVariables& p_variables);
    void Translate();
    void Render();

    const LocalizedString m_term;
    const LocalizationVariables m_localVariables;
    LocalizationVariables m_globalVariables;
    std::string m_text;
    JSubscription m_language, m_newVariables;
    std::vector<JSubscription> m_localChanges, m_globalChanges;
};

/// Makes a text that is needed only once.
class LocalizedTextProvider {
public:
    static LocalizedTextProvider WithTerm(LocalizedString p_term) { return LocalizedTextProvider(std::move(p_term)); }
    LocalizedTextProvider& WithLocalVariable(std::string p_key, std::string p_value) {
        return WithLocalVariable(std::make_shared<LocalizationVariable>(std::move(p_key), std::move(p_value)));
    }
    LocalizedTextProvider& WithLocalVariable(std::shared_ptr<LocalizationVariable> p_variable) {
        m_localVariables.push_back(std::move(p_variable));
        return *this;
    }
    std::string GetText() const { return LocalizedText(m_term, m_localVariables).Text(); }

private:
    explicit LocalizedTextProvider(LocalizedString p_term) : m_term(std::move(p_term)) {}

    LocalizedString m_term;
    LocalizationVariables m_localVariables;
};

}
