// Decides which tiles are loaded: on a server all, on a client those around its player, or those of a cinematic.
#include <cmath>

#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/cinematics/Graphics.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "gameplay/realm/RealmUtil.h"

namespace Drovix::Realms {

using Cinematics::Cinematic;
using Networking::Snapshots::Authority;
using Players::Player;
using RealmUtil::Current;
using Views::ShouldLoadView;
using Views::ViewPrefabInstance;
using Views::Scenes::ViewSceneInstance;

static bool IsIn(const TilesToLoad& p_grid, Vector2Int p_cell) {
    return std::min(p_cell.X, p_cell.Y) >= 0 && std::max(p_cell.X, p_cell.Y) < std::ssize(p_grid.Value);
}

/// Writes the grid of needed cells again. It keeps the grid between ticks, and replaces the component only when
/// something has changed.
class AGridWriter : public DrovSystem {
protected:
    void Begin(bool p_areWanted = false) {
        const auto side = static_cast<size_t>(std::sqrt(static_cast<float>(Current(Game())->Tiles.size())));
        m_grid.Value.resize(side);
        for (std::vector<bool>& column : m_grid.Value) column.assign(side, p_areWanted);
    }
    void Mark(Vector2Int p_cell) {
        if (IsIn(m_grid, p_cell)) m_grid.Value[p_cell.X][p_cell.Y] = true;
    }
    void End() {
        const auto* known = Game().TryUnique<TilesToLoad>();
        if (known && known->Value == m_grid.Value) return;
        Game().ReplaceUnique(m_grid);
        Game().UniqueEntity<TilesToLoad>()->Set<ExcludeFromBackup>(true);
    }

private:
    TilesToLoad m_grid;
};

struct AllTilesLoader : AGridWriter {
    void Execute() {
        if (Game().HasUnique<TilesToLoad>() || !Current(Game())) return;
        Begin(true);
        End();
    }
};

struct LoadTileAroundPlayerUpdater : DrovSystem {
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        Game().Set<LoadTileAroundPlayer>(player && !player->Has<Cinematics::CinematicRef>() &&
                                         !player->Is<Episodes::InHQ>());
    }
};

struct CinematicsTilesToLoadSetter : AGridWriter {
    static constexpr auto Whom = AllOf<Cinematic>();
    bool IsReady() { return Current(Game()); }
    void UpdateAll(GameEntities p_cinematics) {
        Begin();
        for (const GameEntity* cinematic : p_cinematics)
            for (const Vector2Int cell : cinematic->Get<Cinematic>().Tiles) Mark(cell);
        End();
    }
};

struct CurrentTileSystem : DrovSystem {
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        if (!player || !player->Has<GridPosition>()) return;
        GameEntity* now = Game().Find<Indices::Tile>(player->Get<GridPosition>().Position);
        if (GameEntity* before = Game().UniqueEntity<CurrentTile>(); before && before != now)
            before->Set<CurrentTile>(false);
        if (now) now->Set<CurrentTile>(true);
    }
};

struct AroundPlayersTilesLoader : AGridWriter {
    static constexpr auto Whom = AllOf<Player, GridPosition, Authority>();
    bool IsReady() { return Current(Game()) && Game().Is<LoadTileAroundPlayer>(); }
    void UpdateAll(GameEntities p_players) {
        const int32_t range = Config().Unique<RealmConfigComponent>().ClientChunkLoadRange;
        // When the process also has a server, which loads every tile, the client loads only the few that it really
        // needs.
        const bool isFast = range == 0 || Overlaps(CLIOptions::Target(), ETarget::Server);
        Begin();
        const auto mark = [&](const GameEntity& p_center) {
            isFast ? MarkNearestFour(p_center) : MarkAround(p_center, range);
        };
        for (const GameEntity* player : p_players) {
            mark(*player);
            // For a moment after a teleport, this is still the cell that the player has left. Without its tile, the
            // loading screen would open.
            Mark(player->Get<GridPosition>().Position);
            if (const GameEntity* core = IsOnWayHome(*player) ? CoreOf(*player) : nullptr) mark(*core);
            // After the match, the closing scene follows, which plays at the origin.
            if (player->Has<Episodes::EpisodeGameOver>()) Mark({});
        }
        End();
    }

private:
    /// The base is loaded while the player waits to be taken there, so that there is no loading screen. The player's
    /// new place comes some ticks after the end of the wait.
    bool IsOnWayHome(const GameEntity& p_player) {
        constexpr uint32_t TICKS_TO_ARRIVE = 30;
        const uint32_t now = TimeHelpers::RunTicks(Role());
        if (p_player.Has<Episodes::Spawning::RespawnTime>() || p_player.Has<Episodes::Spawning::TeleportingToSpawn>())
            m_isHomeBy = now + TICKS_TO_ARRIVE;
        return now < m_isHomeBy;
    }
    const GameEntity* CoreOf(const GameEntity& p_player) const {
        const auto* faction = p_player.TryGet<Factions::FactionRef>();
        return faction ? Game().Find<Indices::Core>(faction->FactionId) : nullptr;
    }

    void MarkAround(const GameEntity& p_center, int32_t p_range) {
        const Vector3 place = WorldTransformComputer::GetWorldPosition(&p_center);
        const auto size = static_cast<float>(Current(Game())->TileSize);
        const Vector2Int cell{ToInteger<int32_t>(place.X / size), ToInteger<int32_t>(place.Z / size)};
        for (int32_t x = -p_range; x <= p_range; ++x)
            for (int32_t y = -p_range; y <= p_range; ++y) Mark({cell.X + x, cell.Y + y});
    }
    void MarkNearestFour(const GameEntity& p_center) {
        const Vector3 place = WorldTransformComputer::GetWorldPosition(&p_center);
        if (place.X < 0 || place.Z < 0) return;
        const auto withNeighbour = [size = static_cast<float>(Current(Game())->TileSize)](float p_metres) {
            const int32_t cell = ToInteger<int16_t>(p_metres / size);
            return std::array{cell, p_metres / size - static_cast<float>(cell) > 0.5f ? cell + 1 : cell - 1};
        };
        for (const int32_t x : withNeighbour(place.X))
            for (const int32_t y : withNeighbour(place.Z)) Mark({x, y});
    }

    uint32_t m_isHomeBy = 0;
};

struct TileProxyInstanceCreator : DrovSystem {
    static constexpr auto Whom = AllOf<TileProxy>().NoneOf<TileProxyInstance>();
    void Update(GameEntity& p_tile) {
        GameEntity& proxy = Game().CreateEntity();
        proxy.Add<Views::ClientViewPrefab>({p_tile.Get<TileProxy>().Prefab});
        proxy.Set<ShouldLoadView>(true);
        proxy.Add<CascadeDestroyed>({p_tile.Get<Id>().Value});
        p_tile.Add<TileProxyInstance>({proxy.Get<Id>().Value});
    }
};

template <bool IS_VISIBLE>
struct AProxySwitch : DrovSystem {
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity& p_tile) {
        if (GameEntity* proxy = Game().Find<Indices::Id>(p_tile.Get<TileProxyInstance>().EntityID))
            proxy->Set<Rendering::Visible>(IS_VISIBLE);
    }
};
struct TileProxyHider : AProxySwitch<false> {
    static constexpr auto Whom = AllOf<TileProxyInstance>().AnyOf<ViewSceneInstance, ViewPrefabInstance>();
};
struct TileProxyShower : AProxySwitch<true> {
    static constexpr auto Whom = AllOf<TileProxyInstance>().NoneOf<ViewSceneInstance, ViewPrefabInstance>();
};

/// Tiles outside the grid are loaded together. A server always has them, also in one process with a client, because it
/// sends players there only when the floor exists.
template <class TTile, class TInside, bool Cinematic::*ASKED>
struct AOutOfGridLoader : DrovSystem {
    static constexpr auto Whom = AllOf<TTile>();
    void UpdateAll(GameEntities p_tiles) {
        bool isWanted = IsServer() || !Game().GetGroup(AllOf<Player, TInside, Authority>()).empty();
        for (const GameEntity& cinematic : Game().GetGroup(AllOf<Cinematic>()))
            isWanted = isWanted || cinematic.Get<Cinematic>().*ASKED;
        for (GameEntity* tile : p_tiles) tile->Set<ShouldLoadView>(isWanted);
    }
};
struct HQTilesLoader : AOutOfGridLoader<HQTile, Episodes::InHQ, &Cinematic::LoadHQTiles> {};
struct ExplorationTilesLoader
    : AOutOfGridLoader<ExplorationTile, Episodes::InExploration, &Cinematic::LoadExplorationTiles> {};

struct TilesLoader : DrovSystem {
    static constexpr auto Whom = AllOf<Tile>();
    bool IsReady() { return Current(Game()) && Game().HasUnique<TilesToLoad>(); }
    void UpdateAll(GameEntities p_tiles) {
        const TilesToLoad& grid = Game().Unique<TilesToLoad>();
        for (GameEntity* tile : p_tiles) {
            const Vector2Int cell = tile->Get<Tile>().GridIndex;
            tile->Set<ShouldLoadView>(IsIn(grid, cell) && grid.Value[cell.X][cell.Y]);
        }
    }
};

/// With the option full-realm there are no tiles: the realm's own scenes show all of it.
struct WholeRealmLoader : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentRealm>().NoneOf<ShouldLoadView>();
    void Update(GameEntity& p_realm) { p_realm.Set<ShouldLoadView>(true); }
};

}

SCHEDULED(Realms::AllTilesLoader)
SCHEDULED(Realms::LoadTileAroundPlayerUpdater)
SCHEDULED(Realms::CinematicsTilesToLoadSetter)
SCHEDULED(Realms::CurrentTileSystem)
SCHEDULED(Realms::AroundPlayersTilesLoader)
SCHEDULED(Realms::TileProxyInstanceCreator)
SCHEDULED(Realms::TileProxyHider)
SCHEDULED(Realms::TileProxyShower)
SCHEDULED(Realms::HQTilesLoader)
SCHEDULED(Realms::ExplorationTilesLoader)
SCHEDULED(Realms::TilesLoader)
SCHEDULED(Realms::WholeRealmLoader)
