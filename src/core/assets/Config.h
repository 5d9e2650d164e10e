// Every tunable value of the game stands in a configuration: one file with the value of one component of the Config
// context. They are loaded once at start-up and stay; all roles share the instances.
#pragma once
#include <string>
#include <vector>

#include "ecs/Component.h"
#include "engine/Fields.h"
#include "engine/Routine.h"
#include "engine/Values.h"

namespace Drovix::Configs {

/// The asset that lists them, at most one for each component.
struct ConfigCollection {
    std::vector<AssetReference> Configs;  ///< in the order in which they are loaded
};
FIELDS(ConfigCollection, Configs)

/// Which components of the Config context have no configuration, or several: one line each.
std::vector<std::string> CheckConfigs(const std::vector<AnyComponent>& p_configs);

/// For code that runs outside of systems or before the game state exists; systems read `Config().Unique<X>()`. Main
/// thread only.
class RuntimeConfigCollection {
public:
    static constexpr const char* CONFIG_COLLECTION_ADDRESS = "ConfigCollection.asset";

    /// At the start of the program, when the catalogues are there. Throws when a configuration can't be loaded.
    static Engine::Routine _Load();
    static bool IsLoaded() { return s_isLoaded; }

    /// In the order of the collection; none before all are loaded.
    static const std::vector<AnyComponent>& Configs() { return s_configs; }
    /// Null when there is none of that type.
    template <class T>
    static const T* Get() {
        for (const AnyComponent& config : s_configs)
            if (config.Is<T>()) return &config.As<T>();
        return nullptr;
    }

    /// For tests: roles that start from now on have these.
    static void Set(std::vector<AnyComponent> p_configs) { s_configs = std::move(p_configs); }

private:
    static inline bool s_isLoaded = false;
    static inline std::vector<AnyComponent> s_configs;
};

}
