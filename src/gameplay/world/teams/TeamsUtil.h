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

/// True while the player is asked to join the team.
bool IsInvited(GameContext& p_game, const GameEntity& p_player, uint32_t p_teamId);
/// True while the player or the player's team waits for a friend from the last match, who is invited or has invited. A
/// match must not take one of them without the other.
bool AwaitsFriend(GameContext& p_game, const GameEntity& p_player);
/// The waiting team of friends who have invited all members of this team, or null.
const GameEntity* FriendsWhoWait(GameContext& p_game, const GameEntity& p_team);
/// True while the team is asked to take the player.
bool HasRequested(GameContext& p_game, const GameEntity& p_player, uint32_t p_teamId);

/// Sends a player news of a team, which may name a member. Does nothing for bots, and for players without a connection.
void Notify(Contexts& p_server, const GameEntity* p_player, const LocalizedString& p_term, const Text& p_member = {});
/// Sends news of a player, who may have left the team, to all its members on this server but p_except.
void NotifyTeam(Contexts& p_server, uint32_t p_teamId, const LocalizedString& p_term, const Text& p_member,
                const GameEntity* p_except = nullptr);

}
