// Loading of assets and entity templates, seen by the entities that ask for them.
#pragma once
#include <cstdint>
#include <memory>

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

struct PrefabAssetRequest {
    std::shared_ptr<AssetLoad> Op;
};
FIELDS(PrefabAssetRequest, Op)

/// The loaded template; none when the load failed.
struct PrefabAsset {
    Engine::Ref<Engine::Object> Prefab;
};
FIELDS(PrefabAsset, Prefab)

struct SceneAssetRequest {
    std::shared_ptr<Views::Scenes::SceneLoadingOperation> Operation;
};
FIELDS(SceneAssetRequest, Operation)

IN_BACKUP(PrefabAssetId)

}

namespace Drovix::Templates {

class EntityTemplate;

/// Gives the entity every component of the template that it doesn't have yet.
struct EntityTemplateInstance {
    Text Id;
};
FIELDS(EntityTemplateInstance, Id)

struct EntityTemplateLoading {
    uint32_t LoaderEntity = 0;
};
FIELDS(EntityTemplateLoading, LoaderEntity)

struct EntityTemplatePrefab {
    Engine::Ref<EntityTemplate> Prefab;
};
FIELDS(EntityTemplatePrefab, Prefab)

/// The template has been applied, which happens once.
struct EntityTemplateInstanceSetup {};
FIELDS(EntityTemplateInstanceSetup)

IN_BACKUP(EntityTemplateInstance)

}
