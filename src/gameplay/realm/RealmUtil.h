#pragma once
#include "ecs/Fwd.h"

namespace Drovix::Realms {
struct Realm;
}

namespace Drovix::Realms::RealmUtil {

/// Null before there is one.
const Realm* Current(GameContext& p_game);

/// Its view is there, with its colliders.
bool IsTileLoaded(const GameEntity& p_tile, GameContext& p_game);
/// That under the local player; true while no tile is loaded around the player.
bool IsCurrentTileLoaded(GameContext& p_game);

}
