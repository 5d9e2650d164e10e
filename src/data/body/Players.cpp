/*
 * Finds the local player through its LocalPlayer component, declared unique.
 */
#include "data/body/Players.h"

#include "ecs/ContextOf.h"

namespace Drovix {

GameEntity* LocalPlayerOf(GameContext& p_client) { return p_client.UniqueEntity<Players::LocalPlayer>(); }

}
