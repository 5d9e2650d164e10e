// An entity with a PrefabAssetId gets the loaded template as its PrefabAsset.
#include "assets/AssetLoad.h"
#include "core/AssetComponents.h"
#include "core/DrovFeature.h"
#include "core/Scheduled.h"
#include "engine/Object.h"

namespace Drovix::Assets {

// Starts the load. The request that is added here takes the entity out of Whom, so one entity
// doesn't ask again while it waits.
template <class TEntity>
struct PrefabAssetRequestCreator : DrovSystem {
    static constexpr auto Whom = AllOf<PrefabAssetId>().template NoneOf<PrefabAssetRequest, PrefabAsset>();

    void Update(TEntity& p_entity) {
        const Text& key = p_entity.template Get<PrefabAssetId>().Id;
        p_entity.template Add<PrefabAssetRequest>({GetOrLoadAssetAsync(std::string(View(key)))});
    }
};

template <class TEntity>
struct PrefabAssetRequestCompletionHandler : DrovSystem {
    static constexpr auto Whom = AllOf<PrefabAssetRequest>().template NoneOf<PrefabAsset>();

    void Update(TEntity& p_entity) {
        // A copy of the shared pointer, because the request that holds it is removed before the
        // prefab is read for the last time.
        const std::shared_ptr<AssetLoad> load = p_entity.template Get<PrefabAssetRequest>().Op;
        // The request stays, so the entity is looked at again at a later update.
        if (!load->IsDone()) return;
        if (load->Prefab()) KeepPrefab(load);
        p_entity.template Remove<PrefabAssetRequest>();
        // A load can end without a prefab. The entity gets its PrefabAsset even then, which keeps
        // the creator from asking anew.
        p_entity.template Add<PrefabAsset>({load->Prefab()});
    }
};

template <class TEntity>
struct PrefabAssets : DrovFeature {
    std::string Name() const override {
        return "Prefab Assets " + std::string(SimpleTypeName<typename TEntity::Context>()) + "Entity";
    }
    void AddSystems() override {
        Add<PrefabAssetRequestCreator<TEntity>>();
        Add<PrefabAssetRequestCompletionHandler<TEntity>>();
    }
};

}

SCHEDULED(Assets::PrefabAssets<GameEntity>)
SCHEDULED(Assets::PrefabAssets<UIEntity>)
SCHEDULED(Assets::PrefabAssets<CardsEntity>)
SCHEDULED(Assets::PrefabAssets<NetworkEntity>)
