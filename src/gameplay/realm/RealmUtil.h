#pragma once
#include "ecs/Fwd.h"

namespace Drovix::Realms::RealmUtil {

/// Its view is there, with its colliders.
bool IsTileLoaded(const GameEntity& p_tile, GameContext& p_game);
/// The ground below the local player is there, or is not waited for.
bool IsCurrentTileLoaded(GameContext& p_game);

}
