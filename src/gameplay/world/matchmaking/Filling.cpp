// Sends teams from the waiting line into matches. A flush makes a new session, and teams that come late fill up the
// sessions that run.
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/Factions.h"
#include "data/world/Matchmaking.h"
#include "data/world/RunningMatch.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "gameplay/world/sharing/Sharing.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes::Matchmaking {

using Factions::FactionNameRef;
using Matchmaking::Inputs::FlushWaitingLine;
using Matchmaking::Inputs::FlushWaitingLineInput;
using Teams::TeamPlayers;
using Users::UserRef;

namespace {

const MatchmakingConfigComponent& SettingsOf(Contexts& p_server) {
    return p_server.config.Unique<MatchmakingConfigComponent>();
}

/// The users of the team who are in the waiting line.
std::vector<Text> WaitingUsersOf(Contexts& p_server, const GameEntity& p_team) {
    const std::vector<Text>& playing = UsersIn<EpisodeUserList>(p_server.game);
    std::vector<Text> users;
    for (const GameEntity& player : p_server.game.Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
        if (player.Has<InWaitingLine>() && !IsAmong(player.Get<UserRef>().UserID, playing))
            users.push_back(player.Get<UserRef>().UserID);
    return users;
}

/// The teams in the waiting line, first the one that has waited longest.
std::vector<GameEntity*> WaitingTeams(Contexts& p_server) {
    std::vector<GameEntity*> teams;
    for (GameEntity& team :
         p_server.game.GetGroup(AllOf<TeamPlayers, Networking::Snapshots::Authority, FactionNameRef, InWaitingLine>()))
        if (!WaitingUsersOf(p_server, team).empty()) teams.push_back(&team);
    std::ranges::stable_sort(teams, {},
                             [](const GameEntity* p_team) { return p_team->Get<InWaitingLine>().StartTick; });
    return teams;
}

/// True when the session has seats for so many more members of the team.
bool CanTake(Contexts& p_server, const auto& p_usersOfSession, const GameEntity& p_team, size_t p_members) {
    const size_t seats = SettingsOf(p_server).MaxPlayersPerFaction;
    if (p_members == 0 || p_usersOfSession.size() + p_members > 2 * seats) return false;
    size_t ofFaction = p_members;
    for (const auto& user : p_usersOfSession) {
        const WorldEntity* player = p_server.world.Find<Indices::WorldPlayerByUser>(View(user));
        const auto* faction = player ? player->TryGet<FactionNameRef>() : nullptr;
        if (!faction) {
            JDebug::LogError("Player does not exist in shared state: " + Text(user).value_or(""));
            return false;
        }
        ofFaction += faction->FactionName == p_team.Get<FactionNameRef>().FactionName;
    }
    return ofFaction <= seats;
}

/// How long a match can last from the start of that phase.
Times::Duration LongestFrom(Contexts& p_server, EPhase p_phase) {
    Times::Duration length;
    for (const PhaseConfig& phase : p_server.config.Unique<EpisodesConfigComponent>().PhaseConfigs)
        if (phase.Phase >= p_phase) length = length + phase.Duration;
    return length;
}

/// The tick by which a match of that age is probably over. One that takes longer than usual may take all its time.
uint32_t ProbableEnd(Contexts& p_server, Times::Duration p_age, bool p_isDecided) {
    const Times::Duration results = LongestFrom(p_server, EPhase::Result),
                          longest = LongestFrom(p_server, EPhase::Exploration),
                          usual = p_server.config.Unique<EpisodesConfigComponent>().UsualExploration + results;
    const Times::Duration rest = (p_age < usual ? std::min(usual, longest) : longest) - p_age;
    return TimeHelpers::Now(p_server) + std::max(p_isDecided ? std::min(rest, results).Ticks : rest.Ticks, 0);
}

}

struct FlushWaitingLineCheatHandler : CommandHandler<FlushWaitingLineInput, {.NeedCommandTarget = true}> {
    void Handle(const FlushWaitingLineInput&, const Command&) override {
        if (!Commands().GetGroup(AllOf<FlushWaitingLine>()).empty()) return;
        JDebug::Log("Flush waiting line handler");
        CreateCommand<FlushWaitingLine>(Role());
    }
};

struct AutoFlushWaitingLine : DrovSystem {
    static constexpr auto MAX_WAITING_DURATION = Times::Duration::FromMinutes(1);

    void Execute() {
        const std::vector<GameEntity*> teams = WaitingTeams(Role());
        if (!teams.empty() && Times::Duration::Between(teams.front()->Get<InWaitingLine>().StartTick,
                                                       TimeHelpers::Now(Role())) >= MAX_WAITING_DURATION)
            CreateCommand<FlushWaitingLine>(Role());
    }
};

struct FlushWaitingLineHandler : CommandHandler<FlushWaitingLine> {
    void Handle(const FlushWaitingLine&, const Command&) override {
        if (CLIOptions::MatchmakingDisabled()) return FlushHere();
        if (m_flush && !m_flush->IsDone()) return;
        m_flush = DB::Call(DBIO(), Api::WaitingLine::Flush, {InstanceOf(Role()), true}, "Failed to flush waiting line");
    }

private:
    void FlushHere() {
        if (IsDecided(Game())) return;
        std::vector<Text> session = UsersIn<EpisodeUserList>(Game());
        for (const GameEntity* team : WaitingTeams(Role())) {
            const std::vector<Text> users = WaitingUsersOf(Role(), *team);
            // One seat of each faction stays free for a player who comes late.
            if (CanTake(Role(), session, *team, users.size() + 1))
                session.insert(session.end(), users.begin(), users.end());
        }
        SetSessionUsers(Game(), std::move(session));
    }

    std::optional<AsyncOperation<Api::Empty>> m_flush;
};

/// Offers this server's waiting teams to the sessions of all servers.
struct RunningSessionsFiller : DrovSystem {
    void Execute() {
        if (TimeHelpers::RunTicks(Role()) <= m_nextCheckTick || m_routine.IsRunning()) return;
        // A server that has just started doesn't know the players of the world yet.
        if (Worlds::Sharing::IsAwaited(Role()) || !DB::CanCall(DBIO(), Api::Sessions::Get)) return;
        if (WaitingTeams(Role()).empty()) return;
        m_nextCheckTick = TimeHelpers::RunTicks(Role()) + SettingsOf(Role()).OngoingSessionCheckFrequency.Ticks;
        m_routine.Start(Fill());
    }

private:
    Engine::Routine Fill() {
        const auto all = DB::Call(DBIO(), Api::Sessions::Get, {InstanceOf(Role())}, "Failed to get sessions");
        co_await all;
        if (all.HasFailed()) co_return;
        Api::SessionList list = all.Result();
        const std::optional<uint32_t> firstEnd = FirstEndOf(list);
        std::vector<EntityHandle<GameEntity>> teams;
        for (GameEntity* team : WaitingTeams(Role())) teams.emplace_back(*team);
        for (const EntityHandle<GameEntity>& team : teams) {
            Api::WaitingLineRequest joined{InstanceOf(Role()), {}};
            for (Api::Session& session : list.Sessions) {
                if (!team || !team.Get()->Has<InWaitingLine>() || !joined.UserIds.empty()) break;
                const std::vector<Text> users = WaitingUsersOf(Role(), *team.Get());
                if (Suits(session, *team.Get(), list.IsBusy) &&
                    CanTake(Role(), session.UserIds, *team.Get(), users.size()))
                    co_await Join(users, session, joined.UserIds);
            }
            if (!joined.UserIds.empty())
                co_await DB::Call(DBIO(), Api::WaitingLine::RemovePlayers, joined,
                                  "Failed to remove users from waiting line");
            else if (team && firstEnd)
                team.Get()->Replace<RunningMatch>({*firstEnd});
            else if (team)
                team.Get()->TryRemove<RunningMatch>();
        }
    }

    /// Friends who come late go to their team. While a server is free, other teams get a new match rather than the end
    /// of an old one.
    bool Suits(const Api::Session& p_session, const GameEntity& p_team, bool p_isBusy) const {
        const Times::Duration age = AgeOf(p_session);
        if (p_session.IsDecided || age >= SettingsOf(Role()).OngoingSessionMaxAge) return false;
        if (p_team.Is<InExploration>()) return p_session.Playground == OwnSessionOf(Role()).Playground;
        return p_isBusy || age < Times::Duration::FromMinutes(5);
    }

    /// Asks for a seat in the session for each of these users. Adds those who get one to p_joined.
    Engine::Routine Join(std::vector<Text> p_users, Api::Session& p_session, std::vector<std::string>& p_joined) {
        for (const Text& user : p_users) {
            const std::string id(View(user));
            const auto join = DB::Call(DBIO(), Api::Sessions::JoinPlayer,
                                       {InstanceOf(Role()), p_session.Playground, id}, "Failed to join session");
            co_await join;
            if (join.HasFailed()) continue;
            p_joined.push_back(id);
            p_session.UserIds.push_back(id);
        }
    }

    static Times::Duration AgeOf(const Api::Session& p_session) {
        const std::chrono::duration<float> age = std::chrono::system_clock::now() - p_session.StartedAt;
        return Times::Duration::FromSeconds(age.count());
    }
    /// The tick by which one of these matches is probably over. None while a server is free: a new match begins soon.
    std::optional<uint32_t> FirstEndOf(const Api::SessionList& p_list) const {
        std::optional<uint32_t> first;
        if (!p_list.IsBusy) return first;
        for (const Api::Session& session : p_list.Sessions) {
            const uint32_t end = ProbableEnd(Role(), AgeOf(session), session.IsDecided);
            first = std::min(first.value_or(end), end);
        }
        return first;
    }

    uint32_t m_nextCheckTick = 0;
    Engine::RunningRoutine m_routine;
};

/// Without a backend there is only this server's session.
struct SingleRunningSessionFiller : DrovSystem {
    void Execute() {
        if (EpisodeUtil::PhaseOf(Game()) == EPhase::None || !Game().HasUnique<EpisodeUserList>()) return;
        if (TimeHelpers::RunTicks(Role()) < m_nextCheckTick || Worlds::Sharing::IsAwaited(Role())) return;
        m_nextCheckTick = TimeHelpers::RunTicks(Role()) + SettingsOf(Role()).OngoingSessionCheckFrequency.Ticks;
        const auto age = EpisodeUtil::TryGetTimeInExploration(Role());
        const bool isYoung = age && *age < SettingsOf(Role()).OngoingSessionMaxAge;
        std::vector<Text> session = UsersIn<EpisodeUserList>(Game());
        for (GameEntity* team : WaitingTeams(Role())) {
            const std::vector<Text> users = WaitingUsersOf(Role(), *team);
            if (isYoung && CanTake(Role(), session, *team, users.size()))
                session.insert(session.end(), users.begin(), users.end());
            else
                team->Replace<RunningMatch>({ProbableEnd(Role(), age.value_or(Times::Duration()), !age)});
        }
        SetSessionUsers(Game(), std::move(session));
    }

private:
    uint32_t m_nextCheckTick = 0;
};

struct RunningMatchRemover : AComponentRemover<GameEntity, RunningMatch> {
    static constexpr auto Whom = AllOf<RunningMatch>().NoneOf<InWaitingLine>();
};

}

SCHEDULED(Episodes::Matchmaking::FlushWaitingLineCheatHandler)
SCHEDULED(Episodes::Matchmaking::AutoFlushWaitingLine)
SCHEDULED(Episodes::Matchmaking::FlushWaitingLineHandler)
SCHEDULED(Episodes::Matchmaking::RunningSessionsFiller)
SCHEDULED(Episodes::Matchmaking::SingleRunningSessionFiller)
SCHEDULED(Episodes::Matchmaking::RunningMatchRemover)
