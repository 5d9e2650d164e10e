/*
 * Keeps a table from the C++ type of a component's settings to the record for that type. It starts
 * with the engine's settings, AddSettings adds others, and SettingsOf returns null for a type that
 * isn't there.
 */
#include "assets/SceneComponents.h"

#include <unordered_map>

#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"

namespace Drovix::Assets {

using Settings = std::unordered_map<std::type_index, TypeRecord>;

template <class... T>
static Settings MakeSettings() {
    Settings settings;
    (settings.emplace(typeid(T), Drovix::Detail::ACTIONS<T>), ...);
    return settings;
}

static Settings& AllSettings() {
    using namespace Engine;
    // Made at first use and not destroyed, so it also serves static initialisers and code that
    // runs at exit.
    static auto& all = *new Settings(
        MakeSettings<NoSettings, BoxColliderSettings, CapsuleColliderSettings, CharacterControllerSettings,
                     MeshColliderSettings, RigidBodySettings, SphereColliderSettings>());
    return all;
}

void Detail::AddSettings(std::type_index p_settings, const TypeActions& p_actions) {
    AllSettings().emplace(p_settings, p_actions);
}

const TypeRecord* SettingsOf(const Engine::ComponentType& p_type) {
    const auto found = AllSettings().find(p_type.Settings);
    return found == AllSettings().end() ? nullptr : &found->second;
}

}
