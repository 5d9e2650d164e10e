#pragma once
#include <algorithm>
#include <set>

#include "backend/api/Matchmaking.h"
#include "core/systems/Contexts.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "data/world/Worlds.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"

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

/// True for a player of this server who isn't put into a match now, but keeps the place in the line for a while. That
/// is one who has lost the connection or is banned, or whose team waits for a friend's answer.
inline bool IsHeldBack(GameContext& p_game, std::string_view p_user) {
    const GameEntity* player = p_game.Find<Indices::PlayerByUser>(p_user);
    return player && (player->Has<Players::PlayerDisconnected>() || player->Is<Moderation::Banned>() ||
                      Teams::AwaitsFriend(p_game, *player));
}

/// True when the match is over. A player who came now would get the result and the reward of a match that others have
/// played. A winner could even get them twice.
inline bool IsDecided(GameContext& p_game) { return EpisodeUtil::PhaseOf(p_game) > EPhase::Exploration; }

/// True for a player of this server whose team plays without this member, who was away when the match began.
inline bool HasMissedStart(const GameEntity& p_player, const GameEntity& p_team) {
    return p_team.Is<InExploration>() && !p_player.Is<InExploration>() && !p_player.Has<AI::PlayerBot>();
}

/// The users who have cancelled the search for a match, until the backend knows it. Meanwhile it may begin a match with
/// them.
struct LateCancels {
    std::set<std::string, std::less<>> Users;
};

/// "Play" and "Cancel" are the same button, and friends often press it together. So a press doesn't undo another one of
/// which the player can't know yet.
class LineChanges {
public:
    void Add(uint32_t p_team, uint32_t p_player, uint32_t p_now) {
        std::erase_if(m_changes, [&](const Change& p_one) { return p_now - p_one.Tick >= TO_LEARN_OF_FRIEND; });
        m_changes.push_back({p_team, p_player, p_now});
    }
    bool MayUndo(uint32_t p_team, uint32_t p_player, uint32_t p_now) const {
        return std::ranges::none_of(m_changes, [&](const Change& p_one) {
            const uint32_t toLearn = p_one.Player == p_player ? TO_LEARN_OF_OWN : TO_LEARN_OF_FRIEND;
            return p_one.Team == p_team && p_now - p_one.Tick < toLearn;
        });
    }

private:
    /// In ticks. The friend's press also takes its time to the server. The own client waits for the answer before it
    /// sends another press, but after a hole in the network two may come together.
    static constexpr uint32_t TO_LEARN_OF_FRIEND = 20, TO_LEARN_OF_OWN = 10;

    struct Change {
        uint32_t Team, Player, Tick;
    };
    std::vector<Change> m_changes;
};

/// Replaces the users of the session. Its bots stay. While a line waits for seats, this is called in each tick.
inline void SetSessionUsers(GameContext& p_game, std::vector<Text> p_users) {
    EpisodeUserList list = p_game.UniqueOrDefault<EpisodeUserList>();
    list.UserIds = std::move(p_users);
    p_game.ReplaceUniqueIfDifferent(std::move(list));
}

}
