#pragma once
#include "core/components/Components.h"
#include "data/world/Teams.h"
#include "ecs/ContextOf.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Teams {

/// The entity of the player's team on this server. Null for a moment after the player has left a team.
inline GameEntity* TeamOf(GameContext& p_game, const GameEntity& p_member) {
    return p_game.Find<Indices::Id>(p_member.GetOrDefault<TeamRef>().TeamId);
}

/// Sends a player news of a team, which may name a member. Does nothing for bots, and for players without a connection.
void Notify(Contexts& p_server, const GameEntity* p_player, const LocalizedString& p_term, const Text& p_member = {});
/// Sends news of a player, who may have left the team, to all its members on this server but p_except.
void NotifyTeam(Contexts& p_server, uint32_t p_teamId, const LocalizedString& p_term, const Text& p_member,
                const GameEntity* p_except = nullptr);

}
