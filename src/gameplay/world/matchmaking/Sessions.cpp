// The session of this server. The users in its list play, and the match runs as long as the list isn't empty.
#include <set>

#include "backend/calls/AWatcher.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Matchmaking.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/world/episodes/OpeningHours.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "gameplay/world/sharing/Sharing.h"
#include "net/commands/CommandHandler.h"
#include "net/sessions/Readiness.h"

namespace Drovix::Episodes::Matchmaking {

using Matchmaking::Inputs::LeaveSession;
using Networking::Snapshots::Authority;
using Users::UserRef;

struct SessionListener final : DB::AWatcher<Api::SessionEvent, Api::SessionList> {
    void Execute() {
        AWatcher::Execute();
        // A match without a list has lost its session, and stops now. The users of the next session must not get into
        // it. The services may send them at once, to a server that was away for so long that its session has ended.
        const bool isStopping = EpisodeUtil::PhaseOf(Game()) != EPhase::None && !Game().HasUnique<EpisodeUserList>();
        if (!m_users || isStopping) return;
        SetSessionUsers(Game(), *std::exchange(m_users, {}));
        Game().UniqueEntity<EpisodeUserList>()->Change<EpisodeUserList>(
            [this](auto& p_list) { p_list.SessionStart = m_start; });
    }

private:
    bool IsReady() override {
        if (!DB::CanCall(DBIO(), Api::Sessions::Watch)) return false;
        // While another program has this server's port, players would be sent into a match that they can't reach.
        if (Network().GetGroup(AllOf<Networking::NetworkHolder>()).empty()) return false;
        // A server without a name would hear of all sessions, and take the session of another server for its own.
        const bool hasName = !IsEmpty(CLIOptions::ServerName());
        if (!hasName && !std::exchange(m_hasComplained, true))
            JDebug::LogError(
                "No match can start here: matchmaking needs the option --servername, or --matchmaking-off");
        return hasName;
    }
    DB::Stream<Api::SessionEvent> Watch() override { return {DBIO(), Api::Sessions::Watch, OwnSessionOf(Role())}; }
    AsyncOperation<Api::SessionList> Get() override {
        return DB::Call(DBIO(), Api::Sessions::Get, OwnSessionOf(Role()), "Failed to get sessions");
    }

    void StateReceived(const Api::SessionList& p_list) override {
        p_list.Sessions.empty() ? OnEnded() : OnStarted(p_list.Sessions.front());
    }
    void DataReceived(const Api::SessionEvent& p_event) override {
        if (p_event.Type == Api::SessionEvent::EType::Started) OnStarted(p_event.Session);
        if (p_event.Type == Api::SessionEvent::EType::Ended) OnEnded();
    }
    void OnStarted(const Api::Session& p_session) {
        m_start = std::chrono::floor<std::chrono::seconds>(p_session.StartedAt.time_since_epoch()).count();
        // After a crash, the backup may have the match of an earlier session.
        const int64_t running = Game().UniqueOrDefault<EpisodeUserList>().SessionStart;
        if (running != 0 && running != m_start) Game().DestroyUnique<EpisodeUserList>();
        m_users.emplace(p_session.UserIds.begin(), p_session.UserIds.end());
    }
    void OnEnded() {
        m_users.reset();
        Game().TryDestroyUnique<EpisodeUserList>();
    }

    int64_t m_start = 0;                       ///< when the session began, in seconds since 1970
    std::optional<std::vector<Text>> m_users;  ///< the session's users, until the match can take them
    bool m_hasComplained = false;
};

/// Tells the other servers that the match is decided. Otherwise, they would send late players into it.
struct DecidedSessionReporter : DrovSystem {
    void Execute() {
        if (!IsDecided(Game()))
            m_isReported = m_isUnknown;
        else if (!m_isReported && !m_routine.IsRunning() && DB::CanCall(DBIO(), Api::Sessions::SessionDecided))
            m_routine.Start(Report());
    }

private:
    Engine::Routine Report() {
        const auto call = DB::Call(DBIO(), Api::Sessions::SessionDecided, OwnSessionOf(Role()),
                                   "Failed to tell that the match is decided");
        co_await call;
        m_isUnknown = DB::StatusOf(call) == DB::EStatus::Unimplemented;
        m_isReported = !call.HasFailed() || m_isUnknown;
        if (!m_isReported) co_await Engine::Seconds(DB::RETRY_SECONDS);
    }

    bool m_isReported = false;
    bool m_isUnknown = false;  ///< another backend may not have this call
    Engine::RunningRoutine m_routine;
};

struct GameSessionStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Episode>();

    void Update(GameEntity& p_episode) {
        const bool isDue = p_episode.Get<Episode>().CurrentPhase == EPhase::None &&
                           !UsersIn<EpisodeUserList>(Game()).empty() && Networking::IsReadyForPlayers(Role());
        // While the world is closed, this happens in every tick, so it is logged only once.
        if (isDue && !m_wasDue) JDebug::Log("Start game session (Reason: Players in session)");
        if (isDue) CreateCommand<Episodes::Inputs::StartGameSession>(Role());
        m_wasDue = isDue;
    }

private:
    bool m_wasDue = false;
};

struct EmptyGameSessionStopper : DrovSystem {
    void Execute() {
        if (EpisodeUtil::PhaseOf(Game()) != EPhase::None && UsersIn<EpisodeUserList>(Game()).empty())
            CreateCommand<Episodes::Inputs::StopGameSession>(Role(), {"Empty session"});
    }
};

struct PlayerInExplorationUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Authority>();

    void UpdateAll(GameEntities p_players) {
        const auto* list = Game().TryUnique<EpisodeUserList>();
        for (GameEntity* player : p_players) {
            const Text& user = player->Get<UserRef>().UserID;
            player->Set<InExploration>(list &&
                                       IsAmong(user, player->Has<AI::PlayerBot>() ? list->BotIds : list->UserIds));
        }
    }
};

struct TeamInExplorationUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Teams::TeamPlayers, Authority>();

    void Update(GameEntity& p_team) {
        bool isPlaying = false;
        for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
            isPlaying |= member.Is<InExploration>();
        p_team.Set<InExploration>(isPlaying);
    }
};

struct MissingPlayerSessionLeaver : DrovSystem {
    void Execute() {
        // A server that has just started gets its session before it knows the players of the world.
        if (Worlds::Sharing::IsAwaited(Role())) return;
        // If the world closes after the waiting line and before the match, the players would have to wait until it
        // opens again.
        const bool isTooLate = TimedSessions::IsClosed(Game()) && EpisodeUtil::PhaseOf(Game()) == EPhase::None;
        for (const Text& user : UsersIn<EpisodeUserList>(Game()))
            if (isTooLate || !IsInWorld(View(user))) CreateCommand<LeaveSession>(Role(), {user});
    }

private:
    bool IsInWorld(std::string_view p_user) const {
        return Game().Find<Indices::PlayerByUser>(p_user) || World().Find<Indices::WorldPlayerByUser>(p_user);
    }
};

struct LeaveSessionCheatHandler : CommandHandler<Matchmaking::Inputs::LeaveSessionInput, {.NeedCommandTarget = true}> {
    void Handle(const Matchmaking::Inputs::LeaveSessionInput&, const Command& p_command) override {
        if (const auto* user = p_command.Target().TryGet<UserRef>())
            CreateCommand<LeaveSession>(Role(), {user->UserID});
    }
};

struct LeaveSessionHandler : CommandHandler<LeaveSession> {
    void Handle(const LeaveSession& p_leave, const Command&) override {
        const std::string user(View(p_leave.UserId));
        if (m_leaving.contains(user)) return;
        if (const GameEntity* player = Game().Find<Indices::PlayerByUser>(user))
            CreateCommand<Teams::Inputs::LeaveTeam>(Role(), {}, player->Get<Id>().Value);
        if (!CLIOptions::MatchmakingDisabled()) return m_routines.Start(Remove(user));
        if (GameEntity* list = Game().UniqueEntity<EpisodeUserList>())
            list->Change<EpisodeUserList>([&](auto& p_list) { std::erase(p_list.UserIds, user); });
    }

private:
    /// The server's own list changes when the backend sends the session without the user. A player presses the button
    /// to leave only once, so this asks until the backend has answered.
    Engine::Routine Remove(std::string p_user) {
        m_leaving.insert(p_user);
        const Api::SessionRequest session = OwnSessionOf(Role());
        do {
            const auto call =
                DB::Call(DBIO(), Api::Sessions::RemovePlayer, {session.WorldInstance, session.Playground, p_user},
                         "Failed to remove player from session");
            co_await call;
            if (!call.HasFailed()) break;
            co_await Engine::Seconds(DB::RETRY_SECONDS);
        } while (IsAmong(p_user, UsersIn<EpisodeUserList>(Game())));
        m_leaving.erase(p_user);
    }

    std::set<std::string> m_leaving;
    Engine::Routines m_routines;
};

}

SCHEDULED(Episodes::Matchmaking::SessionListener)
SCHEDULED(Episodes::Matchmaking::DecidedSessionReporter)
SCHEDULED(Episodes::Matchmaking::GameSessionStarter)
SCHEDULED(Episodes::Matchmaking::EmptyGameSessionStopper)
SCHEDULED(Episodes::Matchmaking::PlayerInExplorationUpdater)
SCHEDULED(Episodes::Matchmaking::TeamInExplorationUpdater)
SCHEDULED(Episodes::Matchmaking::MissingPlayerSessionLeaver)
SCHEDULED(Episodes::Matchmaking::LeaveSessionCheatHandler)
SCHEDULED(Episodes::Matchmaking::LeaveSessionHandler)
