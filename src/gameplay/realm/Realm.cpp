// Creates the realm on a server: its entity and its tiles.
#include <set>

#include "core/assets/AssetsExtensions.h"
#include "core/components/TransformComponents.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/realm/Realms.h"
#include "gameplay/realm/RealmUtil.h"

namespace Drovix::Realms {

using RealmUtil::Current;
using WorldTransformComputer::GetWorldPosition;

// Marks the first realm as the current one. While a realm has the mark, others don't get it.
struct CurrentRealmSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Realm>();
    bool IsReady() { return !Game().HasUnique<CurrentRealm>(); }
    void UpdateAll(GameEntities p_realms) { p_realms[0]->Set<CurrentRealm>(true); }
};

// Creates the default realm once. The flag `RealmSpawned` belongs to the game and not to the realm
// entity, so whoever destroys the realm to have it made again must also reset the flag, as is done
// for restored worlds.
struct RealmSpawner : DelayedInitSystem {
    bool IsReady() override {
        // The order matters: Template() reads the configuration, which must exist by then.
        return Config().HasUnique<RealmConfigComponent>() && Template() && !Game().Is<RealmSpawned>();
    }
    void Setup() override {
        AddEntityTemplateInstance(Game().CreateEntity(), Template());
        Game().Set<RealmSpawned>(true);
    }
    const AssetReference& Template() { return Config().Unique<RealmConfigComponent>().DefaultRealm; }
};

/// Tiles from a backup stay, unless the realm has lost them.
template <auto TILES, class TTile, class TDone>
struct TilesCreator : DrovSystem {
    // The mark is on the realm entity, so the comparison runs once for each realm, and again for a
    // new one.
    static constexpr auto Whom = AllOf<Realm>().NoneOf<TDone>();
    void Update(GameEntity& p_realm) {
        std::set<Text> missing;
        // A set, so a tile that the realm lists twice is created once.
        for (const AssetReference& tile : p_realm.Get<Realm>().*TILES) missing.insert(tile.RuntimeKey());
        // Each match takes its key out of the set, so a second tile with the same template is
        // destroyed too. If the realm lists A and B, and the world has B and C, then B stays, C is
        // destroyed and A is created below.
        for (GameEntity& tile : Game().GetGroup(AllOf<TTile, Templates::EntityTemplateInstance>()))
            if (missing.erase(tile.Get<Templates::EntityTemplateInstance>().Id) == 0) tile.Set<Destroyed>(true);
        for (const Text& tile : missing) Game().CreateEntity().Add<Templates::EntityTemplateInstance>({tile});
        p_realm.Set<TDone>(true);
    }
};
struct GridTilesCreator : TilesCreator<&Realm::Tiles, Tile, GridTilesLoaded> {};
struct OutOfGridExplorationTilesCreator
    : TilesCreator<&Realm::TilesOutOfGridForExploration, ExplorationTile, ExplorationTilesLoaded> {};
struct OutOfGridHQTilesCreator : TilesCreator<&Realm::TilesOutOfGridForHQ, HQTile, HQTilesLoaded> {};

// Turns world positions into cells of the grid. Z becomes the second coordinate: with a `TileSize`
// of 100, a place at X 200 and Z 300 is in cell (2, 3). The component is replaced only when the
// cell changes.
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

// Only the height decides whether a player is in the realm; X and Z aren't looked at.
struct PlayerInRealmUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player>();
    bool IsReady() { return Current(Game()); }
    void Update(GameEntity& p_player) {
        p_player.Set<InRealm>(Current(Game())->YRange.IsInRange(GetWorldPosition(&p_player).Y));
    }
};

}

SCHEDULED(Realms::CurrentRealmSetter)
SCHEDULED(Realms::RealmSpawner)
SCHEDULED(Realms::GridTilesCreator)
SCHEDULED(Realms::OutOfGridExplorationTilesCreator)
SCHEDULED(Realms::OutOfGridHQTilesCreator)
SCHEDULED(Realms::GridPositionComputer)
SCHEDULED(Realms::PlayerInRealmUpdater)
