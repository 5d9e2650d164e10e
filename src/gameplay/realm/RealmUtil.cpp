/*
 * Tells whether tiles, or the ground under an entity, are loaded, judged by the view components on
 * the entities. Questions about tiles end in IsTileLoaded. With the realm editor scene, the view
 * of the current realm answers for every tile.
 */
#include "gameplay/realm/RealmUtil.h"

#include "core/components/ViewComponents.h"
#include "core/views/ViewScenes.h"
#include "data/realm/Realms.h"

namespace Drovix::Realms::RealmUtil {

using Views::Scenes::ViewSceneInstance;

const Realm* Current(GameContext& p_game) {
    const GameEntity* realm = p_game.UniqueEntity<CurrentRealm>();
    return realm ? realm->TryGet<Realm>() : nullptr;
}

// Here, it is enough that the realm has a scene instance; the state of its loading isn't asked.
static bool IsWholeRealmLoaded(GameContext& p_game) {
    const GameEntity* realm = p_game.UniqueEntity<CurrentRealm>();
    return realm && realm->Has<ViewSceneInstance>();
}

bool IsTileLoaded(const GameEntity& p_tile, GameContext& p_game) {
    if (CLIOptions::UseRealmEditorScene()) return IsWholeRealmLoaded(p_game);
    const auto* scene = p_tile.TryGet<ViewSceneInstance>();
    // A prefab counts as soon as its instance exists, but a scene only when its operation has
    // finished.
    return p_tile.Has<Views::ViewPrefabInstance>() || (scene && scene->Operation->IsLoaded());
}

// An empty group counts as loaded.
bool AreTilesLoaded(GroupOf<In::Game> p_tiles, GameContext& p_game) {
    for (const GameEntity& tile : p_tiles)
        if (!IsTileLoaded(tile, p_game)) return false;
    return true;
}

bool IsCurrentTileLoaded(GameContext& p_game) {
    if (CLIOptions::UseRealmEditorScene()) return IsWholeRealmLoaded(p_game);
    const GameEntity* tile = p_game.UniqueEntity<CurrentTile>();
    // While no tiles load around the player, there is nothing to wait for, and a missing current
    // tile doesn't matter.
    return !p_game.Is<LoadTileAroundPlayer>() || (tile && IsTileLoaded(*tile, p_game));
}

bool IsWorldLoaded(GameContext& p_game) {
    return p_game.Is<CurrentRealm>() && IsCurrentTileLoaded(p_game) &&
           AreTilesLoaded(p_game.GetGroup(AllOf<Views::ShouldLoadView>().AnyOf<HQTile, ExplorationTile>()), p_game);
}

bool IsGroundLoaded(const GameEntity& p_entity, GameContext& p_game) {
    const auto* cell = p_entity.TryGet<GridPosition>();
    if (const GameEntity* tile = cell ? p_game.Find<Indices::Tile>(cell->Position) : nullptr)
        return IsTileLoaded(*tile, p_game);
    // Only the hub is beside the grid.
    return AreTilesLoaded(p_game.GetGroup(AllOf<HQTile, Views::ShouldLoadView>()), p_game);
}

}
