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

constexpr auto WAITING_TEAMS = AllOf<TeamPlayers, Networking::Snapshots::Authority, FactionNameRef, InWaitingLine>();

const MatchmakingConfigComponent& SettingsOf(Contexts& p_server) {
    return p_server.config.Unique<MatchmakingConfigComponent>();
}

auto PlayersOf(Contexts& p_server, const GameEntity& p_team) {
    return p_server.game.Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value);
}

/// The members of a team who can go into a match now.
std::vector<Text> ReadyUsersOf(GameContext& p_game, const GameEntity& p_team) {
    std::vector<Text> users;
    for (const auto& [user, name] : p_team.Get<TeamPlayers>().PlayersData)
        if (!IsHeldBack(p_game, View(user))) users.push_back(user);
    return users;
}

/// Null when the user's faction is unknown.
const Text* FactionOf(Contexts& p_server, const Text& p_user) {
    const WorldEntity* player = p_server.world.Find<Indices::WorldPlayerByUser>(View(p_user));
    return player && player->Has<FactionNameRef>() ? &player->Get<FactionNameRef>().FactionName : nullptr;
}

/// False when nobody can say how many seats each faction has left. That is logged.
bool KnowsFactionsOf(Contexts& p_server, const auto& p_usersOfSession) {
    for (const auto& user : p_usersOfSession) {
        if (FactionOf(p_server, user)) continue;
        JDebug::LogError("Player does not exist in shared state: " + Text(user).value_or(""));
        return false;
    }
    return true;
}

/// The members who are here and wait for a match: all of a waiting team, or those without whom the team plays.
std::vector<Text> WaitingMembersOf(Contexts& p_server, const GameEntity& p_team) {
    const std::vector<Text>& playing = UsersIn<EpisodeUserList>(p_server.game);
    std::vector<Text> members;
    for (const GameEntity& player : PlayersOf(p_server, p_team)) {
        const auto* user = player.TryGet<UserRef>();
        if (!user || IsAmong(user->UserID, playing) || IsHeldBack(p_server.game, View(user->UserID))) continue;
        if (p_team.Has<InWaitingLine>() || HasMissedStart(player, p_team)) members.push_back(user->UserID);
    }
    return members;
}

/// The tick since which the team waits, or the member who has waited longest for a seat beside it.
uint32_t WaitsSince(Contexts& p_server, const GameEntity& p_team) {
    if (const auto* line = p_team.TryGet<InWaitingLine>()) return line->StartTick;
    uint32_t since = TimeHelpers::Now(p_server);
    for (const GameEntity& player : PlayersOf(p_server, p_team))
        if (const auto* line = player.TryGet<InWaitingLine>()) since = std::min(since, line->StartTick);
    return since;
}

/// The teams in which somebody waits, first the one that has waited longest. In the order in which teams were made, the
/// oldest ones would get every free seat of an evening on which all servers are busy.
std::vector<GameEntity*> WaitingOf(Contexts& p_server, std::span<GameEntity* const> p_teams) {
    std::vector<GameEntity*> waiting;
    for (GameEntity* team : p_teams)
        if (team->Has<InWaitingLine>() || (team->Is<InExploration>() && !WaitingMembersOf(p_server, *team).empty()))
            waiting.push_back(team);
    std::ranges::stable_sort(waiting, {}, [&](const GameEntity* p_team) { return WaitsSince(p_server, *p_team); });
    return waiting;
}

/// True when the session has seats for so many more members of the team.
bool CanTake(Contexts& p_server, const auto& p_usersOfSession, const GameEntity& p_team, size_t p_members) {
    const size_t seats = SettingsOf(p_server).MaxPlayersPerFaction;
    if (p_members == 0 || p_usersOfSession.size() + p_members > 2 * seats) return false;
    if (!KnowsFactionsOf(p_server, p_usersOfSession)) return false;
    size_t ofFaction = p_members;
    for (const auto& user : p_usersOfSession)
        ofFaction += *FactionOf(p_server, user) == p_team.Get<FactionNameRef>().FactionName;
    return ofFaction <= seats;
}

/// How long a match can last from the start of that phase.
Times::Duration LongestFrom(Contexts& p_server, EPhase p_phase) {
    Times::Duration length;
    for (const PhaseConfig& phase : p_server.config.Unique<EpisodesConfigComponent>().PhaseConfigs)
        if (phase.Phase >= p_phase) length = length + phase.Duration;
    return length;
}

/// The time after which a match of that age is probably over. One that takes longer than usual may take all its time.
Times::Duration RestOf(Contexts& p_server, Times::Duration p_age) {
    const Times::Duration longest = LongestFrom(p_server, EPhase::Exploration);
    const Times::Duration usual =
        p_server.config.Unique<EpisodesConfigComponent>().UsualExploration + LongestFrom(p_server, EPhase::Result);
    return (p_age < usual ? std::min(usual, longest) : longest) - p_age;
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
    static constexpr auto Whom = AllOf<TeamPlayers, InWaitingLine>();

    void UpdateAll(GameEntities p_teams) {
        const auto hasWaitedEnough = [this, now = TimeHelpers::Now(Role())](const GameEntity* p_team) {
            return Times::Duration::Between(p_team->Get<InWaitingLine>().StartTick, now) >= MAX_WAITING_DURATION &&
                   !ReadyUsersOf(Game(), *p_team).empty();
        };
        if (std::ranges::any_of(p_teams, hasWaitedEnough)) CreateCommand<FlushWaitingLine>(Role());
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
        std::vector<GameEntity*> teams;
        Game().GetGroup(WAITING_TEAMS).CopyTo(teams);
        std::ranges::stable_sort(teams, {},
                                 [](const GameEntity* p_team) { return p_team->Get<InWaitingLine>().StartTick; });

        std::vector<Text> users = UsersIn<EpisodeUserList>(Game());
        std::map<Text, size_t> taken;  // by faction
        for (const Text& user : users)
            if (const Text* faction = FactionOf(Role(), user)) ++taken[*faction];
        for (const GameEntity* team : teams) {
            std::vector<Text> members = ReadyUsersOf(Game(), *team);
            std::erase_if(members, [&](const Text& p_user) { return IsAmong(p_user, users); });
            size_t& seats = taken[team->Get<FactionNameRef>().FactionName];
            if (seats + members.size() >= SettingsOf(Role()).MaxPlayersPerFaction) continue;
            seats += members.size();
            users.insert(users.end(), members.begin(), members.end());
        }
        SetSessionUsers(Game(), std::move(users));
    }

    std::optional<AsyncOperation<Api::Empty>> m_flush;
};

/// Offers this server's waiting teams to the sessions of all servers. Friends who wait for a seat beside their team get
/// it from the backend.
struct RunningSessionsFiller : DrovSystem {
    static constexpr auto Whom = AllOf<TeamPlayers, Networking::Snapshots::Authority, FactionNameRef>();

    bool IsReady() {
        // A server that has just started doesn't know the players of the world yet.
        return TimeHelpers::RunTicks(Role()) > m_nextCheckTick && !m_routine.IsRunning() &&
               !Worlds::Sharing::IsAwaited(Role()) && DB::CanCall(DBIO(), Api::Sessions::Get);
    }
    void UpdateAll(GameEntities p_teams) {
        std::vector<EntityHandle<GameEntity>> teams;
        for (GameEntity* team : WaitingOf(Role(), p_teams)) teams.emplace_back(*team);
        if (teams.empty()) {
            m_failures = 0;
            return;
        }
        m_nextCheckTick = TimeHelpers::RunTicks(Role()) + SettingsOf(Role()).OngoingSessionCheckFrequency.Ticks;
        m_routine.Start(Fill(std::move(teams)));
    }

private:
    Engine::Routine Fill(std::vector<EntityHandle<GameEntity>> p_teams) {
        const auto all = DB::Call(DBIO(), Api::Sessions::Get, {InstanceOf(Role())}, "Failed to get sessions");
        co_await all;
        const Api::SessionList list = all.HasFailed() ? Api::SessionList{{}, true} : all.Result();
        // One call may fail, and a server may just be restarting. Until that has lasted for a while, the teams go on to
        // read what was last known.
        const bool isWorldThere = !list.IsBusy || !list.Sessions.empty();
        m_failures = isWorldThere ? 0 : m_failures + 1;
        if (!isWorldThere && m_failures < FAILURES_UNTIL_TOLD) {
            m_nextCheckTick = TimeHelpers::RunTicks(Role());
            co_return co_await Engine::Seconds(DB::RETRY_SECONDS);
        }
        std::vector<Api::Session> sessions = OpenOf(list);
        std::map<Text, size_t> waiting, inLine;  // all players, and those who have found no seat, by faction
        for (const EntityHandle<GameEntity>& team : p_teams)
            if (team) waiting[FactionOf(team)] += WaitingMembersOf(Role(), *team.Get()).size();

        for (const EntityHandle<GameEntity>& team : p_teams) {
            Api::WaitingLineRequest joined{InstanceOf(Role()), {}};
            for (Api::Session& session : sessions) {
                if (!joined.UserIds.empty() || !IsWaiting(team)) break;
                // When not everybody gets into the next match, those who have waited longest would lose their places in
                // the line for the last minutes of an old one.
                const bool isCrowd = waiting[FactionOf(team)] > SettingsOf(Role()).MaxPlayersPerFaction;
                if (isCrowd && AgeOf(session) >= YOUNG) continue;
                if (session.Playground == OwnSessionOf(Role()).Playground && IsDecided(Game())) continue;
                if (!CanTake(Role(), session.UserIds, *team.Get(), WaitingMembersOf(Role(), *team.Get()).size()))
                    continue;
                // The users are copied before the first call, because a team stops waiting as soon as one member is in
                // the session.
                co_await Join(WaitingUsersOf(*team.Get()), session, joined.UserIds);
            }
            if (joined.UserIds.empty()) {
                if (!team) continue;
                const bool isPlaying = team.Get()->Is<InExploration>();
                size_t& before = inLine[FactionOf(team)];
                Explain(*team.Get(), list, isPlaying ? 0 : before / SettingsOf(Role()).MaxPlayersPerFaction);
                before += WaitingMembersOf(Role(), *team.Get()).size();
                continue;
            }
            const auto removal =
                DB::Call(DBIO(), Api::WaitingLine::RemovePlayers, joined, "Failed to remove users from waiting line");
            co_await removal;
        }
    }

    /// Asks for a seat in the session for each of these users. Adds those who get one to p_joined.
    Engine::Routine Join(std::vector<std::string> p_users, Api::Session& p_session,
                         std::vector<std::string>& p_joined) {
        for (const std::string& user : p_users) {
            const auto join =
                DB::Call(DBIO(), Api::Sessions::JoinPlayer, {InstanceOf(Role()), p_session.Playground, user});
            co_await join;
            if (join.HasFailed()) {
                // Since the sessions were read, somebody may have taken the seat, or the server may have crashed.
                const bool isUsual = DB::StatusOf(join) == DB::EStatus::FailedPrecondition;
                const std::string text = "Failed to join session: " + join.ErrorMessage();
                isUsual ? JDebug::LogWarning(text) : JDebug::LogError(text);
                continue;
            }
            p_joined.push_back(user);
            p_session.UserIds.push_back(user);
        }
    }

    static Text FactionOf(const EntityHandle<GameEntity>& p_team) {
        return p_team.Get()->GetOrDefault<FactionNameRef>().FactionName;
    }
    Times::Duration AgeOf(const Api::Session& p_session) const {
        // This server's own match stands still while the machine sleeps.
        if (p_session.Playground == OwnSessionOf(Role()).Playground)
            if (const auto played = EpisodeUtil::TryGetTimeInExploration(Role())) return *played;
        const std::chrono::duration<float> age = std::chrono::system_clock::now() - p_session.StartedAt;
        return Times::Duration::FromSeconds(age.count());
    }
    /// The sessions that teams may join, the youngest first. While a server is free, a new match is better than the end
    /// of an old one.
    std::vector<Api::Session> OpenOf(Api::SessionList p_list) const {
        const Times::Duration longest = SettingsOf(Role()).OngoingSessionMaxAge;
        const Times::Duration maxAge = p_list.IsBusy ? longest : std::min(longest, YOUNG);
        std::erase_if(p_list.Sessions, [&](const Api::Session& p_session) {
            return p_session.IsDecided || AgeOf(p_session) >= maxAge || !KnowsFactionsOf(Role(), p_session.UserIds);
        });
        std::ranges::stable_sort(p_list.Sessions, {},
                                 [this](const Api::Session& p_session) { return AgeOf(p_session).Ticks; });
        return p_list.Sessions;
    }
    /// Says why the team has to wait. While a server is free there is nothing to say: a new match begins soon. In a
    /// crowd, not everybody gets into the next match, and p_matchesBefore begin before the team's own.
    void Explain(GameEntity& p_team, const Api::SessionList& p_list, size_t p_matchesBefore) const {
        p_team.Set<NoMatchServer>(p_list.IsBusy && p_list.Sessions.empty());
        if (const auto lastTick = LastTickOf(p_list, p_matchesBefore))
            p_team.Replace<RunningMatch>({*lastTick});
        else
            p_team.TryRemove<RunningMatch>();
    }
    /// The tick by which the session is over that makes room for the team. None when a server is free.
    std::optional<uint32_t> LastTickOf(const Api::SessionList& p_list, size_t p_matchesBefore) const {
        if (!p_list.IsBusy || p_list.Sessions.empty()) return std::nullopt;
        std::vector<int32_t> rests;
        for (const Api::Session& session : p_list.Sessions) {
            const Times::Duration rest = RestOf(Role(), AgeOf(session)), results = LongestFrom(Role(), EPhase::Result);
            rests.push_back(std::max(session.IsDecided ? std::min(rest, results).Ticks : rest.Ticks, 0));
        }
        std::ranges::sort(rests);
        const auto rounds = static_cast<int32_t>(p_matchesBefore / rests.size());
        return TimeHelpers::Now(Role()) + rests[p_matchesBefore % rests.size()] + rounds * RestOf(Role(), {}).Ticks;
    }
    bool IsWaiting(const EntityHandle<GameEntity>& p_team) const {
        return p_team && Game().GetGroup(WAITING_TEAMS).Contains(*p_team.Get());
    }
    std::vector<std::string> WaitingUsersOf(const GameEntity& p_team) const {
        std::vector<std::string> users;
        for (const GameEntity& player : PlayersOf(Role(), p_team))
            if (const auto* user = player.TryGet<UserRef>();
                user && player.Has<InWaitingLine>() && !IsHeldBack(Game(), View(user->UserID)))
                users.emplace_back(View(user->UserID));
        return users;
    }

    static constexpr auto YOUNG = Times::Duration::FromMinutes(5);
    static constexpr int FAILURES_UNTIL_TOLD = 15;
    uint32_t m_nextCheckTick = 0;
    int m_failures = 0;  ///< attempts in a row that have found no server for matches
    Engine::RunningRoutine m_routine;
};

/// Without a backend there is only this server's session. It also takes members who were away when their team began.
struct SingleRunningSessionFiller : DrovSystem {
    static constexpr auto Whom = AllOf<TeamPlayers, Networking::Snapshots::Authority, FactionNameRef>();

    bool IsReady() {
        return EpisodeUtil::PhaseOf(Game()) != EPhase::None && TimeHelpers::RunTicks(Role()) >= m_nextCheckTick &&
               Game().HasUnique<EpisodeUserList>() && !Worlds::Sharing::IsAwaited(Role());
    }
    void UpdateAll(GameEntities p_teams) {
        m_nextCheckTick = TimeHelpers::RunTicks(Role()) + SettingsOf(Role()).OngoingSessionCheckFrequency.Ticks;
        const auto age = EpisodeUtil::TryGetTimeInExploration(Role());
        const bool isOpen = age && *age < SettingsOf(Role()).OngoingSessionMaxAge;
        std::vector<Text> users = UsersIn<EpisodeUserList>(Game());
        for (GameEntity* team : WaitingOf(Role(), p_teams)) {
            const std::vector<Text> members = WaitingMembersOf(Role(), *team);
            if (members.empty()) continue;
            size_t left = members.size();
            for (const Text& user : members) {
                // A waiting team stays together. Friends of a team that plays come one by one.
                if (!isOpen || !CanTake(Role(), users, *team, team->Is<InExploration>() ? 1 : left)) break;
                users.push_back(user);
                --left;
            }
            if (left > 0) {
                team->Replace<RunningMatch>({LastTick()});
                continue;
            }
            for (GameEntity& player : PlayersOf(Role(), *team)) player.TryRemove<InWaitingLine>();
            team->TryRemove<InWaitingLine>();
        }
        if (isOpen) SetSessionUsers(Game(), std::move(users));
    }

private:
    uint32_t LastTick() const {
        const uint32_t now = TimeHelpers::Now(Role());
        if (const auto age = EpisodeUtil::TryGetTimeInExploration(Role())) return now + RestOf(Role(), *age).Ticks;
        const auto* timer = Game().UniqueEntity<Episode>()->TryGet<Times::Timer>();
        return (timer ? timer->StartTick : now) + LongestFrom(Role(), EPhase::Result).Ticks;
    }

    uint32_t m_nextCheckTick = 0;
};

/// A team that no longer waits needs no reason for it.
struct ReasonToWaitRemover : DrovSystem {
    static constexpr auto Whom = AllOf<TeamPlayers>().AnyOf<RunningMatch, NoMatchServer>().NoneOf<InWaitingLine>();
    void Update(GameEntity& p_team) {
        if (!WaitingMembersOf(Role(), p_team).empty()) return;
        p_team.TryRemove<RunningMatch>();
        p_team.Set<NoMatchServer>(false);
    }
};

}

SCHEDULED(Episodes::Matchmaking::FlushWaitingLineCheatHandler)
SCHEDULED(Episodes::Matchmaking::AutoFlushWaitingLine)
SCHEDULED(Episodes::Matchmaking::FlushWaitingLineHandler)
SCHEDULED(Episodes::Matchmaking::RunningSessionsFiller)
SCHEDULED(Episodes::Matchmaking::SingleRunningSessionFiller)
SCHEDULED(Episodes::Matchmaking::ReasonToWaitRemover)
