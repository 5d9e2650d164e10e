#pragma once
#include <algorithm>

#include "backend/api/Matchmaking.h"
#include "core/systems/Contexts.h"
#include "data/world/Episodes.h"
#include "data/world/Worlds.h"

namespace Drovix::Episodes::Matchmaking {

inline std::string InstanceOf(Contexts& p_server) {
    return p_server.dB.Unique<Worlds::WorldInfos>().WorldInstance.value_or("");
}
inline Api::SessionRequest OwnSessionOf(Contexts& p_server) {
    return {InstanceOf(p_server), CLIOptions::ServerName().value_or("")};
}

/// Of the `WaitingLine` or the `EpisodeUserList`; nobody while there is none. Valid until that changes.
template <class TList>
const std::vector<Text>& UsersIn(GameContext& p_game) {
    static const std::vector<Text> NOBODY;
    return p_game.HasUnique<TList>() ? p_game.Unique<TList>().UserIds : NOBODY;
}

inline bool IsAmong(const Text& p_user, const std::vector<Text>& p_users) {
    return std::ranges::find(p_users, p_user) != p_users.end();
}

/// The bots of the session stay.
inline void SetSessionUsers(GameContext& p_game, std::vector<Text> p_users) {
    EpisodeUserList list = p_game.HasUnique<EpisodeUserList>() ? p_game.Unique<EpisodeUserList>() : EpisodeUserList();
    list.UserIds = std::move(p_users);
    p_game.ReplaceUnique(std::move(list));
}

}
