// Every tunable value of the game stands in a configuration: one file with the value of one component of the Config
// context. They are loaded once at start-up and stay; all roles share the instances.
#pragma once
#include <string>
#include <vector>

#include "ecs/Component.h"
#include "engine/Fields.h"
#include "engine/Provided.h"
#include "engine/Routine.h"
#include "engine/Values.h"

namespace Drovix::Configs {

/// The asset that lists all configurations, at most one for each component.
struct ConfigCollection {
    std::vector<AssetReference> Configs;  ///< in the order in which they are loaded
};
FIELDS(ConfigCollection, Configs)

/// The components of the Config context that have no configuration, or several; one line each.
std::vector<std::string> CheckConfigs(const std::vector<AnyComponent>& p_configs);

/// For code that runs outside of systems or before the game state exists; systems read `Config().Unique<X>()`. Main
/// thread only.
class RuntimeConfigCollection {
public:
    static constexpr const char* CONFIG_COLLECTION_ADDRESS = "ConfigCollection.asset";

    /// Runs at the start of the program, after the catalogues are loaded. Throws when a configuration can't be loaded.
    static Engine::Routine _Load();
    static bool IsLoaded() { return s_isLoaded; }

    /// All configurations, in the order of the collection; empty until all are loaded. Roles that start from then on
    /// have them.
    static inline Provided<std::vector<AnyComponent>> Configs;
    /// Null when there is none of that type.
    template <class T>
    static const T* Get() {
        for (const AnyComponent& config : *Configs)
            if (config.Is<T>()) return &config.As<T>();
        return nullptr;
    }

private:
    static inline bool s_isLoaded = false;
};

}
