// The map of a match: a square grid of tiles that is loaded around the players.
// Cell (x, y) covers x * TileSize to (x + 1) * TileSize of world x, and the same of world z with y.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Ranges.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Realms {

/// The regions of the map. Their names belong to the content.
enum class ERegion : uint8_t {
    None = 0,
    Region1 = 1,
    Region2 = 2,
    Region3 = 3,
    Region4 = 4,
    Region5 = 5,
    Region6 = 6,
    Region7 = 7,
    Region8 = 8,
    Region9 = 9,
};
VALUES(ERegion, None, Region1, Region2, Region3, Region4, Region5, Region6, Region7, Region8, Region9)

struct Realm {
    AssetReference EditorScene;
    int32_t GridDimensions = 8;
    std::vector<AssetReference> Tiles;  ///< an entity template for each cell
    int32_t TileSize = 0;               ///< metres
    Text Name;
    FloatRange YRange;  ///< heights that belong to the realm
    std::vector<AssetReference> TilesOutOfGridForHQ;
    std::vector<AssetReference> TilesOutOfGridForExploration;

    static Realm Cleared() {
        Realm cleared;
        cleared.GridDimensions = 0;
        return cleared;
    }
};
FIELDS(Realm, EditorScene, GridDimensions, Tiles, TileSize, Name, YRange, TilesOutOfGridForHQ,
       TilesOutOfGridForExploration)

struct Tile {
    Vector2Int GridIndex;
    ERegion Region = ERegion::None;
};
FIELDS(Tile, GridIndex, Region)

/// A simple view that stands in for the tile while it is not loaded.
struct TileProxy {
    ObjectReference Prefab;
};
FIELDS(TileProxy, Prefab)

struct TileProxyInstance {
    uint32_t EntityID = 0;
};
FIELDS(TileProxyInstance, EntityID)

/// The cells that this process needs, as [x][y].
struct TilesToLoad {
    std::vector<std::vector<bool>> Value;
};
FIELDS(TilesToLoad, Value)

/// The cell that the entity stands in.
struct GridPosition {
    Vector2Int Position;
};
FIELDS(GridPosition, Position)

/// The entity's grid position is kept up to date.
struct ComputeGridPosition {};
FIELDS(ComputeGridPosition)

struct CurrentRealm {};
FIELDS(CurrentRealm)

/// The tile that the local player stands on.
struct CurrentTile {};
FIELDS(CurrentTile)

/// A tile beside the grid.
struct HQTile {};
FIELDS(HQTile)

/// A tile beside the grid.
struct ExplorationTile {};
FIELDS(ExplorationTile)

/// On the realm: the server has made the entities of these tiles.
struct GridTilesLoaded {};
FIELDS(GridTilesLoaded)
struct HQTilesLoaded {};
FIELDS(HQTilesLoaded)
struct ExplorationTilesLoaded {};
FIELDS(ExplorationTilesLoaded)

/// The player is at a height that belongs to the realm.
struct InRealm {};
FIELDS(InRealm)

struct LoadTileAroundPlayer {};
FIELDS(LoadTileAroundPlayer)

struct RealmSpawned {};
FIELDS(RealmSpawned)

struct RealmShaderData {
    AssetReference ShaderDataReference;
};
FIELDS(RealmShaderData, ShaderDataReference)

struct RegionConfig {
    ERegion Region = ERegion::None;
    LocalizedString Name;
};
FIELDS(RegionConfig, Region, Name)

struct RealmConfigComponent {
    AssetReference DefaultRealm;
    int32_t ClientChunkLoadRange = 0;  ///< cells in each direction around a player
    int32_t ServerChunkLoadRange = 0;
    std::vector<RegionConfig> Regions;
};
FIELDS(RealmConfigComponent, DefaultRealm, ClientChunkLoadRange, ServerChunkLoadRange, Regions)

IN_BACKUP(Realm, Tile, TileProxy, TileProxyInstance, GridPosition, ComputeGridPosition, CurrentRealm, CurrentTile)
IN_BACKUP(HQTile, ExplorationTile, GridTilesLoaded, HQTilesLoaded, ExplorationTilesLoaded, InRealm)
IN_BACKUP(LoadTileAroundPlayer, RealmSpawned, RealmShaderData)

}
