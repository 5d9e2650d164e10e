// Creates the realm on a server: its entity, its tiles, and the things that designers have placed in it.
#include "core/assets/AssetLoad.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/JDebug.h"
#include "core/components/TransformComponents.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "core/types/Json.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Realms.h"
#include "gameplay/realm/RealmUtil.h"
#include "replication/json/ContextUtils.h"

namespace Drovix::Realms {

using RealmUtil::Current;
using WorldTransformComputer::GetWorldPosition;

struct CurrentRealmSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Realm>();
    bool IsReady() { return !Game().HasUnique<CurrentRealm>(); }
    void UpdateAll(GameEntities p_realms) { p_realms[0]->Set<CurrentRealm>(true); }
};

struct RealmSpawner : DelayedInitSystem {
    bool IsReady() override {
        return Config().HasUnique<RealmConfigComponent>() && Template() && !Game().Is<RealmSpawned>();
    }
    void Setup() override {
        AddEntityTemplateInstance(Game().CreateEntity(), Template());
        Game().Set<RealmSpawned>(true);
    }
    const AssetReference& Template() { return Config().Unique<RealmConfigComponent>().DefaultRealm; }
};

template <auto TILES, class TDone>
struct TilesCreator : DrovSystem {
    static constexpr auto Whom = AllOf<Realm>().NoneOf<TDone>();
    void Update(GameEntity& p_realm) {
        for (const AssetReference& tile : p_realm.Get<Realm>().*TILES)
            AddEntityTemplateInstance(Game().CreateEntity(), tile);
        p_realm.Set<TDone>(true);
    }
};
struct GridTilesCreator : TilesCreator<&Realm::Tiles, GridTilesLoaded> {};
struct OutOfGridExplorationTilesCreator : TilesCreator<&Realm::TilesOutOfGridForExploration, ExplorationTilesLoaded> {};
struct OutOfGridHQTilesCreator : TilesCreator<&Realm::TilesOutOfGridForHQ, HQTilesLoaded> {};

struct GridPositionComputer : DrovSystem {
    static constexpr auto Whom = AllOf<Transforms::Position, ComputeGridPosition>();
    bool IsReady() { return Current(Game()); }
    void UpdateAll(GameEntities p_entities) {
        const auto size = static_cast<float>(Current(Game())->TileSize);
        for (GameEntity* entity : p_entities) {
            const Vector3 place = GetWorldPosition(entity);
            entity->ReplaceIfDifferent<GridPosition>(
                {{ToInteger<int32_t>(place.X / size), ToInteger<int32_t>(place.Z / size)}});
        }
    }
};

struct PlayerInRealmUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player>();
    bool IsReady() { return Current(Game()); }
    void Update(GameEntity& p_player) {
        p_player.Set<InRealm>(Current(Game())->YRange.IsInRange(GetWorldPosition(&p_player).Y));
    }
};

}

namespace Drovix::Realms::GD {

struct GameDesignDataLoader : DrovSystem {
    static constexpr auto Whom = AllOf<GameDesignData>().NoneOf<GameDesignDataLoading, GameDesignDataLoaded>();
    /// After a restart from a backup that was written during the load, the realm would wait for that load for ever.
    void Initialize() {
        for (GameEntity& realm : Game().GetGroup(AllOf<GameDesignDataLoading>().NoneOf<GameDesignDataLoaded>()))
            realm.Set<GameDesignDataLoading>(false);
    }
    void Update(GameEntity& p_realm) {
        p_realm.Set<GameDesignDataLoading>(true);
        m_loads.Start(Load(p_realm, p_realm.Get<GameDesignData>().DataFile));
    }

private:
    Engine::Routine Load(EntityHandle<GameEntity> p_realm, AssetReference p_file) {
        const auto asset = Assets::GetOrLoadAssetAsync(p_file.RuntimeKey().value_or(""));
        while (!asset->IsDone()) co_await Engine::NextFrame();
        if (!p_realm) co_return;
        try {
            if (!asset->GetText()) throw JsonError("it is no text");
            if (!asset->GetText()->empty()) Serialization::ContextUtils::Deserialize(Game(), *asset->GetText());
        } catch (const JsonError& error) {
            co_return JDebug::LogError("The game-design data \"" + asset->Key() +
                                       "\" can't be loaded: " + error.what());
        }
        p_realm.Get()->Set<GameDesignDataLoaded>(true);
    }

    Engine::Routines m_loads;
};

}

SCHEDULED(Realms::CurrentRealmSetter)
SCHEDULED(Realms::RealmSpawner)
SCHEDULED(Realms::GridTilesCreator)
SCHEDULED(Realms::OutOfGridExplorationTilesCreator)
SCHEDULED(Realms::OutOfGridHQTilesCreator)
SCHEDULED(Realms::GridPositionComputer)
SCHEDULED(Realms::PlayerInRealmUpdater)
SCHEDULED(Realms::GD::GameDesignDataLoader)
