// Which objects or scenes of the engine show an entity.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/Fields.h"
#include "engine/Ref.h"
#include "engine/Values.h"

namespace Drovix::Engine {
class Object;
}

namespace Drovix::Views {

/// What clients show.
struct ClientViewPrefab {
    ObjectReference ViewRef;
    bool Pooled = false;
};
FIELDS(ClientViewPrefab, ViewRef, Pooled)

/// What servers and relays instantiate.
struct ServerViewPrefab {
    ObjectReference ViewRef;
};
FIELDS(ServerViewPrefab, ViewRef)

/// The view should exist now.
struct ShouldLoadView {};
FIELDS(ShouldLoadView)

struct DistanceView {
    float Distance = 0;
};
FIELDS(DistanceView, Distance)

struct ViewPrefabLoading {
    uint32_t LoaderEntity = 0;
    bool Pooled = false;
};
FIELDS(ViewPrefabLoading, LoaderEntity, Pooled)

struct ViewPrefabInstance {
    Engine::Ref<Engine::Object> Prefab;
    Engine::Ref<Engine::Object> Instance;
    bool Pooled = false;
};
FIELDS(ViewPrefabInstance, Prefab, Instance, Pooled)

IN_BACKUP(ClientViewPrefab, ServerViewPrefab, ShouldLoadView, DistanceView, ViewPrefabLoading)

}

namespace Drovix::Views::Scenes {

class SceneLoadingOperation;

struct ClientViewScene {
    AssetReference SceneRef;
};
FIELDS(ClientViewScene, SceneRef)

struct ServerViewScene {
    AssetReference SceneRef;
};
FIELDS(ServerViewScene, SceneRef)

struct ViewSceneInstance {
    std::shared_ptr<SceneLoadingOperation> Operation;
};
FIELDS(ViewSceneInstance, Operation)

IN_BACKUP(ClientViewScene, ServerViewScene)

}
