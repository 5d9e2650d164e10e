#pragma once
#include "core/components/Components.h"
#include "data/body/Players.h"
#include "ecs/ContextOf.h"

namespace Drovix::Networking::Snapshots {

/// Returns 0 while there is no local player.
inline uint32_t LocalPlayerId(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    return player ? player->Get<Id>().Value : 0;
}

}
