// The objects or scenes of the engine that show an entity.
#pragma once
#include <cstdint>
#include <memory>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Ref.h"
#include "engine/Values.h"

namespace Drovix::Engine {
// The name is enough here, since this header only mentions the type inside Engine::Ref.
class Object;
}

namespace Drovix::Views {

/// The object template that clients show for the entity.
struct ClientViewPrefab {
    ObjectReference ViewRef;
    // ViewPrefabLoading and ViewPrefabInstance have a flag of the same name and the same default.
    bool Pooled = false;
};
FIELDS(ClientViewPrefab, ViewRef, Pooled)
COMPONENT(ClientViewPrefab, .Game = {553}, .Network = {58}, .UI = {203}, .InBackup = true)

/// The object template that servers and relays make for the entity.
struct ServerViewPrefab {
    ObjectReference ViewRef;
};
FIELDS(ServerViewPrefab, ViewRef)
COMPONENT(ServerViewPrefab, .Game = {558}, .Network = {59}, .UI = {204}, .InBackup = true)

/// The view should exist now.
struct ShouldLoadView {};
// There are no fields: that an entity has the component is all it says.
FIELDS(ShouldLoadView)
COMPONENT(ShouldLoadView, .Game = {559}, .Network = {60}, .UI = {205}, .InBackup = true)

struct DistanceView {
    float Distance = 0;
};
FIELDS(DistanceView, Distance)
COMPONENT(DistanceView, .Game = {554}, .InBackup = true)

struct ViewPrefabLoading {
    // A plain number, which keeps no entity alive; 0 until one is set.
    uint32_t LoaderEntity = 0;
    bool Pooled = false;
};
FIELDS(ViewPrefabLoading, LoaderEntity, Pooled)
COMPONENT(ViewPrefabLoading, .Game = {561}, .Network = {62}, .UI = {207}, .InBackup = true)

struct ViewPrefabInstance {
    Engine::Ref<Engine::Object> Prefab;
    Engine::Ref<Engine::Object> Instance;
    bool Pooled = false;
};
// The row has no InBackup, unlike that of ViewPrefabLoading.
FIELDS(ViewPrefabInstance, Prefab, Instance, Pooled)
COMPONENT(ViewPrefabInstance, .Game = {560}, .Network = {61}, .UI = {206})

}

namespace Drovix::Views::Scenes {

// Declared only: a shared_ptr can hold a type that is incomplete here.
class SceneLoadingOperation;

// The counterpart of ClientViewPrefab for a whole scene. It has no Pooled flag, and its row has
// only a Game number.
struct ClientViewScene {
    AssetReference SceneRef;
};
FIELDS(ClientViewScene, SceneRef)
COMPONENT(ClientViewScene, .Game = {555}, .InBackup = true)

struct ServerViewScene {
    AssetReference SceneRef;
};
FIELDS(ServerViewScene, SceneRef)
COMPONENT(ServerViewScene, .Game = {556}, .InBackup = true)

struct ViewSceneInstance {
    // Copies of the component share one operation, which lives until the last of them is gone.
    // Null by default.
    std::shared_ptr<SceneLoadingOperation> Operation;
};
FIELDS(ViewSceneInstance, Operation)
COMPONENT(ViewSceneInstance, .Game = {.Number = 557, .Changed = 674})

}
