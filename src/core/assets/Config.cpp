/*
 * Loads the configurations at start-up and hands them to each role. _Load first gets the
 * collection and then the assets it lists, refuses values that are no Config components or an
 * incomplete set, and only then publishes the list. ConfigLoader puts each published value on an
 * entity of its own, so it relies on _Load having finished.
 */
#include "core/assets/Config.h"

#include <algorithm>

#include "core/assets/AssetLoad.h"
#include "core/assets/ComponentNumbers.h"
#include "core/assets/ContentFile.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/systems/Scheduled.h"
#include "core/types/TypeTable.h"
#include "engine/Clock.h"

namespace Drovix::Configs {

using Assets::AssetLoad;
using Assets::ContentError;
using Assets::GetOrLoadAssetAsync;

std::vector<std::string> CheckConfigs(const std::vector<AnyComponent>& p_configs) {
    std::vector<std::string> problems;
    const ContextTypes& types = AllTypes().Of("Config");
    for (ComponentNumber number = 0; number < types.Count(); ++number) {
        const TypeRecord* type = types[number];
        // Numbers without a type are skipped, and so are components with another name ending:
        // those may be missing or repeated.
        if (!type || !type->Name.ends_with("ConfigComponent")) continue;
        const auto count = std::ranges::count_if(p_configs, [&](const AnyComponent& p_one) { return type->Is(p_one); });
        if (count == 0) problems.push_back(std::string(type->Name) + " has no configuration");
        if (count > 1) problems.push_back(std::string(type->Name) + " has several configurations: none can be read");
    }
    return problems;
}

// The result refers to the value inside the load, so the load must outlive it; _Load copies it at
// once.
static const AnyComponent& ValueOf(const AssetLoad& p_config) {
    const std::string name = "The configuration \"" + p_config.Key() + "\" ";
    if (!p_config.Value()) throw ContentError(name + "can't be loaded");
    if (Assets::NumberIn("Config", p_config.Value()) == NO_NUMBER)
        throw ContentError(name + "is no component of the Config context");
    return p_config.Value();
}

Engine::Routine RuntimeConfigCollection::_Load() {
    JDebug::Log(Format("[%.1f] Start loading configs", Engine::SecondsSinceStart()));
    const auto collection = GetOrLoadAssetAsync(CONFIG_COLLECTION_ADDRESS);
    while (!collection->IsDone()) co_await Engine::NextFrame();
    const auto* list = collection->Get<ConfigCollection>();
    if (!list) throw ContentError(std::string(CONFIG_COLLECTION_ADDRESS) + " can't be loaded");

    // All loads start at once, so that the workers can read several files at the same time.
    std::vector<std::shared_ptr<AssetLoad>> loads;
    for (const AssetReference& reference : list->Configs)
        loads.push_back(GetOrLoadAssetAsync(reference.RuntimeKey().value_or("")));
    std::vector<AnyComponent> configs;
    // Waiting in the order of the list keeps that order in configs, whichever load finishes first.
    for (const auto& load : loads) {
        while (!load->IsDone()) co_await Engine::NextFrame();
        configs.push_back(ValueOf(*load));
    }
    // This comes before Provide: when it throws, nothing is published and IsLoaded stays false.
    Assets::RaiseAny(CheckConfigs(configs));
    Configs.Provide(std::move(configs));
    s_isLoaded = true;
    JDebug::Log(Format("[%.1f] %zu configs loaded", Engine::SecondsSinceStart(), Configs->size()));
}

/// Gives each role the configurations, before any other system looks for its settings.
struct ConfigLoader : DrovSystem {
    void Initialize() {
        // The type is known only at run time, so the value is put by number. It can't be NO_NUMBER
        // here, because ValueOf has refused such values.
        for (const AnyComponent& config : *RuntimeConfigCollection::Configs)
            Config().CreateEntity().Entity::Put(Assets::NumberIn("Config", config), config);
    }
};

}

SCHEDULED(Configs::ConfigLoader)
