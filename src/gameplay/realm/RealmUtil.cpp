#include "gameplay/realm/RealmUtil.h"

#include "core/components/ViewComponents.h"
#include "core/views/ViewScenes.h"
#include "data/realm/Realms.h"

namespace Drovix::Realms::RealmUtil {

using Views::Scenes::ViewSceneInstance;

bool IsTileLoaded(const GameEntity& p_tile, GameContext& p_game) {
    if (CLIOptions::UseRealmEditorScene()) {
        const GameEntity* realm = p_game.UniqueEntity<CurrentRealm>();
        return realm && realm->Has<ViewSceneInstance>();
    }
    const auto* scene = p_tile.TryGet<ViewSceneInstance>();
    return p_tile.Has<Views::ViewPrefabInstance>() || (scene && scene->Operation->IsLoaded());
}

bool IsCurrentTileLoaded(GameContext& p_game) {
    if (!CLIOptions::UseRealmEditorScene() && !p_game.Is<LoadTileAroundPlayer>()) return true;
    const GameEntity* tile =
        CLIOptions::UseRealmEditorScene() ? p_game.UniqueEntity<CurrentRealm>() : p_game.UniqueEntity<CurrentTile>();
    return tile && IsTileLoaded(*tile, p_game);
}

}
