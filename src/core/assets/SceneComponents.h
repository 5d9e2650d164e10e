// The components that objects of the content may have. Filled at the start of the program.
#pragma once
#include <typeindex>

#include "core/types/TypeRecord.h"
#include "engine/ComponentTypes.h"

namespace Drovix::Assets {

namespace Detail {
void AddSettings(std::type_index p_settings, const TypeActions& p_actions);

template <class T>
void AddSettingsOf() {
    if constexpr (requires { typename T::Settings; })
        AddSettings(typeid(typename T::Settings), Drovix::Detail::ACTIONS<typename T::Settings>);
    else
        AddSettings(typeid(Engine::NoSettings), Drovix::Detail::ACTIONS<Engine::NoSettings>);
}
}

template <std::derived_from<Engine::Component>... T>
void AddSceneComponents() {
    Engine::ComponentTypes::Add<T...>();
    (Detail::AddSettingsOf<T>(), ...);
}

/// The type of the settings of such a component. Null for a type that only the engine layer knows.
const TypeRecord* SettingsOf(const Engine::ComponentType& p_type);

}
