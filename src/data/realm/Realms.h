// The map of a match: a square grid of tiles that is loaded around the players.
// Cell (x, y) covers x * TileSize to (x + 1) * TileSize of world x, and the same of world z with y.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Ranges.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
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
COMPONENT(Realm, .Game = {456}, .InBackup = true)

struct Tile {
    Vector2Int GridIndex;
    ERegion Region = ERegion::None;
};
FIELDS(Tile, GridIndex, Region)
COMPONENT(Tile, .Game = {462}, .InBackup = true)

/// A simple view that stands in for the tile while it is not loaded.
struct TileProxy {
    ObjectReference Prefab;
};
FIELDS(TileProxy, Prefab)
COMPONENT(TileProxy, .Game = {463}, .InBackup = true)

struct TileProxyInstance {
    uint32_t EntityID = 0;
};
FIELDS(TileProxyInstance, EntityID)
COMPONENT(TileProxyInstance, .Game = {464}, .InBackup = true)

/// The cells that this process needs, as [x][y].
struct TilesToLoad {
    std::vector<std::vector<bool>> Value;
};
FIELDS(TilesToLoad, Value)
COMPONENT(TilesToLoad, .Game = {465}, .IsUnique = true)

/// The cell that the entity stands in.
struct GridPosition {
    Vector2Int Position;
};
FIELDS(GridPosition, Position)
COMPONENT(GridPosition, .Game = {450}, .Key = 40, .InBackup = true)

/// The entity gets its present grid position in every tick.
struct ComputeGridPosition {};
FIELDS(ComputeGridPosition)
COMPONENT(ComputeGridPosition, .Game = {442}, .Key = 42, .InBackup = true)

struct CurrentRealm {};
FIELDS(CurrentRealm)
COMPONENT(CurrentRealm, .Game = {443}, .IsUnique = true, .InBackup = true)

/// The tile that the local player stands on.
struct CurrentTile {};
FIELDS(CurrentTile)
COMPONENT(CurrentTile, .Game = {444}, .IsUnique = true, .InBackup = true)

/// A tile beside the grid.
struct HQTile {};
FIELDS(HQTile)
COMPONENT(HQTile, .Game = {452}, .Key = 172, .InBackup = true)

/// A tile beside the grid.
struct ExplorationTile {};
FIELDS(ExplorationTile)
COMPONENT(ExplorationTile, .Game = {445}, .Key = 171, .InBackup = true)

/// Stands on the realm once the server has made the entities of these tiles.
struct GridTilesLoaded {};
FIELDS(GridTilesLoaded)
COMPONENT(GridTilesLoaded, .Game = {451}, .InBackup = true)
struct HQTilesLoaded {};
FIELDS(HQTilesLoaded)
COMPONENT(HQTilesLoaded, .Game = {453}, .InBackup = true)
struct ExplorationTilesLoaded {};
FIELDS(ExplorationTilesLoaded)
COMPONENT(ExplorationTilesLoaded, .Game = {446}, .InBackup = true)

/// The player is at a height that belongs to the realm.
struct InRealm {};
FIELDS(InRealm)
COMPONENT(InRealm, .Game = {454}, .Key = 173, .InBackup = true)

struct LoadTileAroundPlayer {};
FIELDS(LoadTileAroundPlayer)
COMPONENT(LoadTileAroundPlayer, .Game = {455}, .IsUnique = true, .InBackup = true)

struct RealmSpawned {};
FIELDS(RealmSpawned)
COMPONENT(RealmSpawned, .Game = {458}, .IsUnique = true, .InBackup = true)

struct RealmShaderData {
    AssetReference ShaderDataReference;
};
FIELDS(RealmShaderData, ShaderDataReference)
COMPONENT(RealmShaderData, .Game = {.Number = 457, .Changed = 638}, .InBackup = true)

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
COMPONENT(RealmConfigComponent, .Config = {40}, .IsUnique = true)

}

namespace Drovix::Indices {

struct Tile : One<&Realms::Tile::GridIndex, In::Game> {};

}
