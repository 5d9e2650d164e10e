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

static bool IsWholeRealmLoaded(GameContext& p_game) {
    const GameEntity* realm = p_game.UniqueEntity<CurrentRealm>();
    return realm && realm->Has<ViewSceneInstance>();
}

bool IsTileLoaded(const GameEntity& p_tile, GameContext& p_game) {
    if (CLIOptions::UseRealmEditorScene()) return IsWholeRealmLoaded(p_game);
    const auto* scene = p_tile.TryGet<ViewSceneInstance>();
    return p_tile.Has<Views::ViewPrefabInstance>() || (scene && scene->Operation->IsLoaded());
}

bool IsCurrentTileLoaded(GameContext& p_game) {
    if (CLIOptions::UseRealmEditorScene()) return IsWholeRealmLoaded(p_game);
    const GameEntity* tile = p_game.UniqueEntity<CurrentTile>();
    return !p_game.Is<LoadTileAroundPlayer>() || (tile && IsTileLoaded(*tile, p_game));
}

}
