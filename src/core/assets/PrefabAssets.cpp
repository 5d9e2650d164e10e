// An entity with a PrefabAssetId gets the loaded template as its PrefabAsset.
#include "core/assets/AssetLoad.h"
#include "core/components/AssetComponents.h"
#include "core/systems/Scheduled.h"
#include "engine/Object.h"

namespace Drovix::Assets {

// Starts one load for each entity that has an id. Excluding entities with a request or an asset
// keeps a second load from starting on the next update.
template <class TEntity>
struct PrefabAssetRequestCreator : DrovSystem {
    static constexpr auto Whom = AllOf<PrefabAssetId>().template NoneOf<PrefabAssetRequest, PrefabAsset>();

    void Update(TEntity& p_entity) {
        const Text& key = p_entity.template Get<PrefabAssetId>().Id;
        p_entity.template Add<PrefabAssetRequest>({GetOrLoadAssetAsync(std::string(View(key)))});
    }
};

// Polls the request on each update and swaps it for the asset once the load is done.
template <class TEntity>
struct PrefabAssetRequestCompletionHandler : DrovSystem {
    static constexpr auto Whom = AllOf<PrefabAssetRequest>().template NoneOf<PrefabAsset>();

    void Update(TEntity& p_entity) {
        // A copy of the pointer, because removing the request below destroys the one in the
        // component.
        const std::shared_ptr<AssetLoad> load = p_entity.template Get<PrefabAssetRequest>().Op;
        if (!load->IsDone()) return;
        if (load->Prefab()) KeepPrefab(load);
        p_entity.template Remove<PrefabAssetRequest>();
        // Added even when the prefab is null: without it the entity would match the creator again
        // and the load would be requested anew.
        p_entity.template Add<PrefabAsset>({load->Prefab()});
    }
};

}

SCHEDULED_FOR(Assets::PrefabAssetRequestCreator, GameEntity, UIEntity, CardsEntity, NetworkEntity)
SCHEDULED_FOR(Assets::PrefabAssetRequestCompletionHandler, GameEntity, UIEntity, CardsEntity, NetworkEntity)
