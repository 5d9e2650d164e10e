#pragma once
#include "ecs/Fwd.h"

namespace Drovix::Realms {
struct Realm;
}

namespace Drovix::Realms::RealmUtil {

/// The present realm, or null.
const Realm* Current(GameContext& p_game);

/// True when the tile's view exists, with its colliders.
bool IsTileLoaded(const GameEntity& p_tile, GameContext& p_game);
bool AreTilesLoaded(GroupOf<In::Game> p_tiles, GameContext& p_game);
/// True when the tile under the local player is loaded, and also while no tiles are loaded around the player.
bool IsCurrentTileLoaded(GameContext& p_game);
/// True when there is a realm, and all of its tiles that should be seen are loaded.
bool IsWorldLoaded(GameContext& p_game);
/// True when the ground under the entity is there, with its colliders.
bool IsGroundLoaded(const GameEntity& p_entity, GameContext& p_game);

}
