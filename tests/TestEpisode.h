// A match that runs, for the tests of what happens in one.
//
//     TestEpisode episode({"occult", "fixers"});    // the realm, and a player of each of these factions in the hub
//     episode.Start();                              // through the waiting line to their spawn points
//     episode.OnServer(1).Is<InExploration>();
//
//     TestPlayers players(2);                       // or without a realm, and at once: they stay where they are
//     StartEpisode(players.Match);
#pragma once
#include "backend/users/UserDBUtil.h"
#include "data/ai/AIState.h"
#include "data/ui/Notifications.h"
#include "data/world/Factions.h"
#include "data/world/Matchmaking.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/TimedSessions.h"
#include "data/world/Users.h"
#include "gameplay/common/EpisodeUtil.h"
#include "net/sessions/Readiness.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/support/Patience.h"

namespace Drovix {

/// A server that leads an open world and needs no backend for its matches. For `CLIOptions::Current`.
inline StartOptions LocalWorld(int32_t p_bots = 0) {
    return {.SharedStateDisabled = true,
            .MatchmakingDisabled = true,
            .ServerName = "main",
            .WorldLeader = "main",
            .BackupPath = CLIOptions::BackupPath(),
            .OnlineBackup = CLIOptions::OnlineBackup(),
            .TimeSessionOnlineServiceDisabled = true,
            .MaxPlayerBots = p_bots};
}

/// Changes the server's record of a user who has logged in. The player gets the faction in the next tick.
inline void SetFaction(Contexts& p_server, const std::string& p_userId, const std::string& p_faction) {
    auto record = *DB::UserDBUtil::Find(p_server.dB, p_userId);
    record.Faction = p_faction;
    DB::Upsert(p_server.dB, record);
}

/// Changes a configuration of one role that runs.
template <class T>
void Configure(Contexts& p_role, const std::function<void(T&)>& p_edit) {
    p_role.config.UniqueEntity<T>()->template Change<T>(p_edit);
}

/// Puts all players of a match without a realm into a session, and runs until the exploration has begun.
inline void StartEpisode(TestMatch& p_match) {
    using namespace Episodes;
    GameContext& game = p_match.Server().game;
    game.ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Open, {}});
    EpisodeUserList session;
    for (GameEntity& player : game.GetGroup(AllOf<Players::Player, Users::UserRef>().NoneOf<AI::PlayerBot>())) {
        session.UserIds.push_back(player.Get<Users::UserRef>().UserID);
        player.Set<Realms::InRealm>(true);
    }
    game.ReplaceUnique(std::move(session));
    CreateCommand<Episodes::Inputs::StartGameSession>(p_match.Server());
    p_match.RunTicks(2);
    if (EpisodeUtil::PhaseOf(game) != EPhase::Exploration) throw std::runtime_error("No match\n" + p_match.Errors());
}

/// True when the player stands in its base, or anywhere else in the valley.
inline bool HasArrived(const GameEntity& p_player) {
    using namespace Episodes;
    return p_player.Is<InExploration>() && p_player.Is<Realms::InRealm>() && !p_player.Is<InHQ>() &&
           !p_player.Has<Spawning::TeleportingToSpawn>();
}

/// For a `TestOnline` with the realm: the team of that player of its first server waits, and the line is flushed.
[[nodiscard]] bool SendIntoMatch(auto& p_online, const GameEntity& p_player) {
    using namespace Episodes;
    Contexts& server = p_online.Server();
    if (!p_online.Wait([&] { return p_player.Has<Teams::TeamRef>(); })) return false;
    CreateCommand<Spawning::Inputs::ToggleWantToPlay>(server, {}, IdOf(p_player));
    return p_online.Wait([&] {
        if (p_player.Has<InWaitingLine>()) CreateCommand<Matchmaking::Inputs::FlushWaitingLine>(server);
        return HasArrived(p_player);
    });
}

/// True while the player of that client has this notification.
inline bool WasTold(Contexts& p_client, const std::string& p_text) {
    using UI::Notifications::NotificationText;
    for (const UIEntity& notice : p_client.uI.GetGroup(AllOf<NotificationText>()))
        if (notice.Get<NotificationText>().Value == p_text) return true;
    return false;
}

class TestEpisode {
    const Replaced m_options;

public:
    /// One client for each faction named.
    explicit TestEpisode(const std::vector<std::string>& p_factions = {"fixers"}, int32_t p_bots = 0,
                         const std::vector<AnyComponent>& p_configs = TestMatch::ConfigsWithRealm())
        : m_options(CLIOptions::Current, LocalWorld(p_bots)),
          Match(RolesFor(p_factions.size()), p_configs),
          m_clients(p_factions.size()) {
        Match.Connect();
        Await("the realm", [&] { return Networking::IsReadyForPlayers(Server()); });
        for (int i = 0; i < m_clients; ++i) {
            Match.LogIn(i, TestPlayers::NameOf(i));
            SetFaction(Server(), TestPlayers::NameOf(i), p_factions[i]);
        }
        AwaitAll("their places",
                 [](const GameEntity& p_player) { return p_player.Is<Episodes::InHQ>() || HasArrived(p_player); });
    }

    /// Every team waits, the line is flushed, and the players arrive in their bases.
    void Start() {
        using namespace Episodes;
        AwaitAll("teams", [](const GameEntity& p_player) { return p_player.Has<Teams::TeamRef>(); });
        for (GameEntity& team : Server().game.GetGroup(AllOf<Teams::TeamPlayers>())) team.Replace<InWaitingLine>({});
        Match.RunTicks(1);
        CreateCommand<Matchmaking::Inputs::FlushWaitingLine>(Server());
        AwaitAll("the match", HasArrived);
    }

    Contexts& Server() { return Match.Server(); }
    Episodes::EPhase Phase() { return EpisodeUtil::PhaseOf(Server().game); }
    GameEntity& OnServer(int p_client = 0) { return *TestPlayers::Find(Server(), p_client); }
    GameEntity& OnClient(int p_client = 0) { return *TestPlayers::Find(Match.Client(p_client), p_client); }

    /// Throws when it doesn't come. Threads load the realm, so it counts real time.
    void Await(const std::string& p_what, const std::function<bool()>& p_isSo) {
        if (!StepUntil(p_isSo, [this] { Match.RunTicks(1); }))
            throw std::runtime_error("Waited in vain for " + p_what + "\n" + Match.Errors());
    }
    /// Runs until the condition holds for every player, on the server and on its own client.
    void AwaitAll(const std::string& p_what, const std::function<bool(const GameEntity&)>& p_isSo) {
        Await(p_what, [&] {
            for (int i = 0; i < m_clients; ++i)
                for (Contexts* role : {&Server(), &Match.Client(i)})
                    if (const GameEntity* player = TestPlayers::Find(*role, i); !player || !p_isSo(*player))
                        return false;
            return true;
        });
    }

    TestMatch Match;

private:
    static std::vector<ETarget> RolesFor(size_t p_clients) {
        std::vector<ETarget> roles(p_clients + 1, ETarget::Client);
        roles[0] = ETarget::Server;
        return roles;
    }

    const int m_clients;
};

}
