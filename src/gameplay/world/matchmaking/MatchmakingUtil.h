#pragma once
#include <algorithm>

#include "backend/api/Matchmaking.h"
#include "core/systems/Contexts.h"
#include "data/world/Episodes.h"
#include "data/world/Worlds.h"
#include "gameplay/common/EpisodeUtil.h"

namespace Drovix::Episodes::Matchmaking {

inline std::string InstanceOf(Contexts& p_server) {
    return p_server.dB.Unique<Worlds::WorldInfos>().WorldInstance.value_or("");
}
inline Api::SessionRequest OwnSessionOf(Contexts& p_server) {
    return {InstanceOf(p_server), CLIOptions::ServerName().value_or("")};
}

/// The users in the `WaitingLine` or the `EpisodeUserList`; empty while there is none. Valid until the component
/// changes.
template <class TList>
const std::vector<Text>& UsersIn(GameContext& p_game) {
    return p_game.UniqueOrDefault<TList>().UserIds;
}

inline bool IsAmong(const Text& p_user, const std::vector<Text>& p_users) {
    return std::ranges::find(p_users, p_user) != p_users.end();
}

/// True when the match is over. A player who came now would get the result and the reward of a match that others have
/// played. A winner could even get them twice.
inline bool IsDecided(GameContext& p_game) { return EpisodeUtil::PhaseOf(p_game) > EPhase::Exploration; }

/// Replaces the users of the session. Its bots stay. While a line waits for seats, this is called in each tick.
inline void SetSessionUsers(GameContext& p_game, std::vector<Text> p_users) {
    EpisodeUserList list = p_game.UniqueOrDefault<EpisodeUserList>();
    list.UserIds = std::move(p_users);
    p_game.ReplaceUniqueIfDifferent(std::move(list));
}

}
