// Components of entities that ask for assets and entity templates.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Ref.h"
#include "engine/Text.h"

namespace Drovix::Engine {
class Object;
}

namespace Drovix::Views::Scenes {
class SceneLoadingOperation;
}

namespace Drovix::Assets {

class AssetLoad;

/// Asks for the object template with that content key.
struct PrefabAssetId {
    Text Id;
};
FIELDS(PrefabAssetId, Id)
COMPONENT(PrefabAssetId, .Cards = {10}, .Game = {149}, .Network = {1}, .UI = {33}, .Key = 81, .InBackup = true)

struct PrefabAssetRequest {
    std::shared_ptr<AssetLoad> Op;
};
FIELDS(PrefabAssetRequest, Op)
COMPONENT(PrefabAssetRequest, .Cards = {11}, .Game = {150}, .Network = {2}, .UI = {34})

/// The loaded template; none when the load failed.
struct PrefabAsset {
    Engine::Ref<Engine::Object> Prefab;
};
FIELDS(PrefabAsset, Prefab)
COMPONENT(PrefabAsset, .Cards = {9}, .Game = {148}, .Network = {0}, .UI = {32})

struct SceneAssetRequest {
    std::shared_ptr<Views::Scenes::SceneLoadingOperation> Operation;
};
FIELDS(SceneAssetRequest, Operation)
COMPONENT(SceneAssetRequest, .Game = {151})

}

namespace Drovix::Templates {

class EntityTemplate;

/// Gives the entity every component of the template that it doesn't have yet.
struct EntityTemplateInstance {
    Text Id;
};
FIELDS(EntityTemplateInstance, Id)
COMPONENT(EntityTemplateInstance, .Cards = {60}, .Game = {495}, .Network = {50}, .UI = {136}, .Key = 181,
          .InBackup = true)

struct EntityTemplateLoading {
    uint32_t LoaderEntity = 0;
};
FIELDS(EntityTemplateLoading, LoaderEntity)
COMPONENT(EntityTemplateLoading, .Cards = {62}, .Game = {497}, .Network = {52}, .UI = {138})

struct EntityTemplatePrefab {
    Engine::Ref<EntityTemplate> Prefab;
};
FIELDS(EntityTemplatePrefab, Prefab)
COMPONENT(EntityTemplatePrefab, .Cards = {63}, .Game = {498}, .Network = {53}, .UI = {139})

/// The components of the template that the entity has lost since. They must not come back when a restart applies the
/// template again.
struct LostTemplateComponents {
    std::vector<Text> Names;
};
FIELDS(LostTemplateComponents, Names)
COMPONENT(LostTemplateComponents, .Game = {705}, .InBackup = true)

/// The template has been applied, which happens once.
struct EntityTemplateInstanceSetup {};
FIELDS(EntityTemplateInstanceSetup)
COMPONENT(EntityTemplateInstanceSetup, .Cards = {61}, .Game = {496}, .Network = {51}, .UI = {137})

}
