/*
 * Keeps one type record per settings type, through which a component's settings can be read and
 * walked.
 */
#include "core/assets/SceneComponents.h"

#include <unordered_map>

namespace Drovix::Assets {

static std::unordered_map<std::type_index, TypeRecord>& AllSettings() {
    // Never deleted, so it stays usable while other statics are destroyed.
    static auto& all = *new std::unordered_map<std::type_index, TypeRecord>;
    return all;
}

void Detail::AddSettings(std::type_index p_settings, const TypeActions& p_actions) {
    // emplace keeps the first record, so components that share NoSettings can each add it.
    AllSettings().emplace(p_settings, p_actions);
}

const TypeRecord* SettingsOf(const Engine::ComponentType& p_type) {
    const auto found = AllSettings().find(p_type.Settings);
    return found == AllSettings().end() ? nullptr : &found->second;
}

}
