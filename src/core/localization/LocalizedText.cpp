/*
 * Fills the {[KEY]} places of translated terms with the values of variables and keeps the result
 * current. A LocalizedText listens to the language, to the list of global variables and to the
 * variables it uses. A new language or list leads to Translate, which looks up the global
 * variables again and then renders; a changed value only renders.
 */
#include "core/localization/LocalizedText.h"

#include <algorithm>

#include "core/localization/TermTable.h"

namespace Drovix::Localization {

static constexpr std::string_view OPEN = "{[", CLOSE = "]}";
static constexpr std::string_view KEY_LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_";

void LocalizationVariable::SetValue(std::string p_value) {
    // An equal value would make the texts that use this variable render again for nothing.
    if (p_value == m_value) return;
    m_value = std::move(p_value);
    OnValueChanged.Invoke(*this);
}

LocalizationVariables& LocalizationManager::GlobalVariables() {
    static LocalizationVariables variables;
    return variables;
}

void LocalizationManager::SetGlobalVariables(LocalizationVariables p_variables) {
    GlobalVariables() = std::move(p_variables);
    // Existing texts still hold the variables of the old list until this event makes them look
    // theirs up again.
    OnGlobalVariableAdded().Invoke();
}

JAction<>& LocalizationManager::OnGlobalVariableAdded() {
    static JAction<> listeners;
    return listeners;
}

std::shared_ptr<LocalizationVariable> LocalizationManager::GetGlobalVariableByKey(std::string_view p_key) {
    const auto found =
        std::ranges::find_if(GlobalVariables(), [&](const auto& p_variable) { return p_variable->Key == p_key; });
    return found == GlobalVariables().end() ? nullptr : *found;
}

LocalizationVariables LocalizationManager::GetGlobalVariables(std::string_view p_text) {
    LocalizationVariables variables;
    // The search goes on right after the start of the last find, so in "{[{[ITEM]}" the second
    // opening is found although no key follows the first.
    for (size_t open = p_text.find(OPEN); open != p_text.npos; open = p_text.find(OPEN, open + 1)) {
        const std::string_view rest = p_text.substr(open + OPEN.size());
        const std::string_view key = rest.substr(0, rest.find_first_not_of(KEY_LETTERS));
        // If the text ends within a key, the key takes all that is left and the missing "]}"
        // rejects it.
        if (key.empty() || !rest.substr(key.size()).starts_with(CLOSE)) continue;
        if (auto variable = GetGlobalVariableByKey(key)) variables.push_back(std::move(variable));
    }
    return variables;
}

std::string LocalizationManager::ApplyVariable(std::string_view p_text, const LocalizationVariable& p_variable) {
    const std::string place = std::string(OPEN) + p_variable.Key + std::string(CLOSE);
    std::string result;
    // Only the text behind a filled place is searched further. A value that contains its own place
    // is therefore not filled again, and the loop ends.
    for (size_t found = p_text.find(place); found != p_text.npos; found = p_text.find(place)) {
        result.append(p_text.substr(0, found)).append(p_variable.Value());
        p_text.remove_prefix(found + place.size());
    }
    return result.append(p_text);
}

// The members are built in the order of their declaration: m_localVariables has to stand before
// m_localChanges, which reads it.
LocalizedText::LocalizedText(LocalizedString p_term, LocalizationVariables p_localVariables)
    : m_term(std::move(p_term)),
      m_localVariables(std::move(p_localVariables)),
      m_language(TermTable::OnLanguageChanged().Subscribe(this, &LocalizedText::Translate)),
      m_newVariables(LocalizationManager::OnGlobalVariableAdded().Subscribe(this, &LocalizedText::Translate)),
      m_localChanges(RenderOnChangesOf(m_localVariables)) {
    Translate();
}

// The callbacks capture this, so they would still point to the first object if a LocalizedText
// could be copied.
std::vector<JSubscription> LocalizedText::RenderOnChangesOf(const LocalizationVariables& p_variables) {
    std::vector<JSubscription> changes;
    for (const auto& variable : p_variables)
        changes.push_back(variable->OnValueChanged.Subscribe([this](const LocalizationVariable&) { Render(); }));
    return changes;
}

void LocalizedText::Translate() {
    // Another translation may name other variables.
    m_globalVariables = LocalizationManager::GetGlobalVariables(TermTable::Translate(m_term));
    m_globalChanges = RenderOnChangesOf(m_globalVariables);
    Render();
}

void LocalizedText::Render() {
    // Starts from the translation again and not from m_text, whose places are already filled.
    std::string text = TermTable::Translate(m_term);
    for (const auto& variable : m_globalVariables) text = LocalizationManager::ApplyVariable(text, *variable);
    for (const auto& variable : m_localVariables) text = LocalizationManager::ApplyVariable(text, *variable);
    if (text == m_text) return;
    // Copied and not moved: the listeners get the local text, which stays valid if one of them
    // destroys this object and m_text with it.
    m_text = text;
    OnTextChanged.Invoke(text);  // a listener may destroy this object
}

}
