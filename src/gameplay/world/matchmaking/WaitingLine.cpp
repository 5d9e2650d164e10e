// A team can want to play. Each server adds the users of its waiting teams to the world's only waiting line.
#include <algorithm>
#include <unordered_set>

#include "backend/calls/AWatcher.h"
#include "backend/users/Whitelist.h"
#include "core/base/Flow.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/Spawning.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
#include "engine/Loop.h"
#include "engine/MemoryPool.h"
#include "engine/Routine.h"
#include "gameplay/world/episodes/OpeningHours.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "gameplay/world/sharing/Sharing.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes::Matchmaking {

using Spawning::Inputs::ToggleWantToPlay;
using Teams::TeamPlayers;
using Users::UserRef;

/// A team waits until all its members play. A friend may have joined it during its match.
struct TeamInExplorationInWaitingLineRemover : DrovSystem {
    static constexpr auto Whom = AllOf<TeamPlayers, InExploration, InWaitingLine>();
    void Update(GameEntity& p_team) {
        // One member outside the match keeps the whole team in line. That doesn't seek seats for
        // the others again, because WaitingUsersOf leaves out users who are in the session.
        for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
            if (!member.Is<InExploration>()) return;
        p_team.Remove<InWaitingLine>();
    }
};

// Only the teams lose the component here. The rest follows from it: PlayerInWaitingLineUpdater
// takes it from their players, and WaitingLineUpdater finds their users listed without a waiting
// team.
struct ClosedHourInWaitingLineRemover : AComponentRemover<GameEntity, InWaitingLine> {
    static constexpr auto Whom = AllOf<TeamPlayers, InWaitingLine>();
    bool IsReady() { return TimedSessions::IsClosed(Game()); }
};

/// A team's wish to play changes at most once a second. Otherwise, a friend who presses "Play" at the same moment would
/// cancel the search.
struct ToggleWantToPlayHandler : CommandHandler<ToggleWantToPlay, {.NeedCommandTarget = true}> {
    void Handle(const ToggleWantToPlay&, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        GameEntity* team = Teams::TeamOf(Game(), player);
        if (!team) return;
        constexpr Pace ONCE_A_SECOND = {1, 1};
        const uint32_t id = team->Get<Id>().Value;
        // The key is the team's id, so the presses of all its members share one allowance. A
        // refused press ends here, with no change and no notification.
        if (!m_changes.TryAdd(id, 1, ONCE_A_SECOND, Engine::GameTime())) return;

        // Read before the change, because the notification below needs the old state. A team that
        // cancels and asks again gets a new StartTick, and so loses its place in the order of
        // WaitingTeams.
        const bool isWaiting = team->Has<InWaitingLine>();
        if (isWaiting)
            team->Remove<InWaitingLine>();
        else
            team->Add<InWaitingLine>({TimeHelpers::Now(Role())});
        Teams::NotifyTeam(Role(), id, {isWaiting ? "Team.PlayCancelled" : "Team.PlayPressed"},
                          player.GetOrDefault<Players::PlayerName>().Value, &player);
    }

private:
    Flows m_changes;  // by the ids of the teams
};

/// If a call fails, the next update finds the same difference, and tries again.
struct WaitingLineUpdater : DrovSystem {
    void Initialize() { m_waitingTeams = Game().GetGroup(AllOf<TeamPlayers, InWaitingLine>()); }

    void Execute() {
        // Until Send has finished, the local line may not show its changes yet, and the same
        // difference would be sent a second time.
        if (m_routine.IsRunning()) return;
        const std::vector<Text>& line = UsersIn<WaitingLine>(Game());
        Difference difference = DifferenceTo(line);
        const auto& [toAdd, toRemove] = difference;
        if (toAdd.empty() && toRemove.empty()) return;

        if (CLIOptions::MatchmakingDisabled()) {
            // `line` refers to the list inside the component that is replaced below, so the
            // changes are made to a copy.
            WaitingLine changed{line};
            for (const std::string& user : toRemove) std::erase(changed.UserIds, user);
            changed.UserIds.insert(changed.UserIds.end(), toAdd.begin(), toAdd.end());
            Game().ReplaceUnique(std::move(changed));
        } else if (DB::CanCall(DBIO(), Api::WaitingLine::AddPlayers)) {
            // `toAdd` and `toRemove` are bound to `difference`, and must not be read after this
            // move.
            m_routine.Start(Send(std::move(difference)));
        }
    }

private:
    struct Difference {
        // Owned strings rather than views: Send still needs them after a wait, when the lists they
        // were taken from may have changed.
        std::vector<std::string> ToAdd, ToRemove;
    };

    // Compares the line with the teams that wait here. If the line has A and B, and a connected
    // team of B and C waits, C is to be added and A to be removed. A stays if it belongs to
    // another server, and users in the session are neither added nor removed.
    Difference DifferenceTo(const std::vector<Text>& p_line) const {
        const std::vector<Text>& playing = UsersIn<EpisodeUserList>(Game());
        using Users = std::unordered_set<std::string_view, KeyHash, std::equal_to<>, Engine::Pooled<std::string_view>>;
        // Both sets hold views into the line and the teams' player data, so neither may change
        // while this method runs.
        Users listed, waiting;
        for (const Text& user : p_line) listed.insert(View(user));
        Difference difference;
        for (const GameEntity& team : m_waitingTeams) {
            // The users of a skipped team don't get into `waiting`. Those who are listed already
            // are therefore taken out by the last loop.
            if (!IsAnybodyConnected(team)) continue;
            // The insertion has to stay the first condition. It records each member as waiting,
            // even one who is listed already; otherwise the last loop would remove that user. It
            // also keeps a user from being added twice.
            for (const auto& [user, name] : team.Get<TeamPlayers>().PlayersData)
                if (waiting.insert(View(user)).second && !listed.contains(View(user)) && !IsAmong(user, playing) &&
                    MayAdd(View(user)))
                    difference.ToAdd.emplace_back(View(user));
        }
        for (const Text& user : p_line)
            if (!waiting.contains(View(user)) && !IsOfAnotherServer(View(user)) && !IsAmong(user, playing))
                difference.ToRemove.emplace_back(View(user));
        return difference;
    }
    /// A team goes into a match with all its members, but a match needs somebody who plays it.
    bool IsAnybodyConnected(const GameEntity& p_team) const {
        for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
            if (!member.Has<Players::PlayerDisconnected>()) return true;
        return false;
    }
    bool MayAdd(std::string_view p_user) const {
        return CLIOptions::MatchmakingDisabled() || DB::HasAuthority(Role(), p_user);
    }
    /// While a server that has just started doesn't know the players of other servers yet, this is true for all unknown
    /// users.
    bool IsOfAnotherServer(std::string_view p_user) const {
        // A user with a player in this game never counts as another server's, even if the shared
        // world knows the user too. Once sharing is no longer awaited, a user whom neither knows
        // can be removed from the line.
        return !Game().Find<Indices::PlayerByUser>(p_user) &&
               (World().Find<Indices::WorldPlayerByUser>(p_user) || Worlds::Sharing::IsAwaited(Role()));
    }

    // Takes the difference by value, since the routine goes on after the Execute that started it
    // has returned.
    Engine::Routine Send(Difference p_difference) {
        const Api::WaitingLineRequest removal{InstanceOf(Role()), std::move(p_difference.ToRemove)};
        const Api::WaitingLineRequest addition{InstanceOf(Role()), std::move(p_difference.ToAdd)};
        if (!removal.UserIds.empty())
            co_await DB::Call(DBIO(), Api::WaitingLine::RemovePlayers, removal,
                              "Failed to remove players from waiting line");
        if (!addition.UserIds.empty())
            co_await DB::Call(DBIO(), Api::WaitingLine::AddPlayers, addition, "Failed to add players in waiting line");
        // Gives the backend time to send the new line.
        co_await Engine::Seconds(0.1);
    }

    GroupOf<In::Game> m_waitingTeams;
    Engine::RunningRoutine m_routine;
};

// Keeps the local copy of the backend's line, which WaitingLineUpdater compares with the waiting
// teams.
struct WaitingLineListener final : DB::AWatcher<Api::WaitingLineEvent, Api::WaitingLineStatus> {
private:
    bool IsReady() override { return DB::CanCall(DBIO(), Api::WaitingLine::Watch); }
    DB::Stream<Api::WaitingLineEvent> Watch() override {
        return {DBIO(), Api::WaitingLine::Watch, {InstanceOf(Role())}};
    }
    AsyncOperation<Api::WaitingLineStatus> Get() override {
        return DB::Call(DBIO(), Api::WaitingLine::Get, {InstanceOf(Role())}, "Failed to get waiting line");
    }

    void StateReceived(const Api::WaitingLineStatus& p_line) override {
        Game().ReplaceUnique<WaitingLine>({{p_line.UserIds.begin(), p_line.UserIds.end()}});
    }
    // An event brings the whole line and not a single change, so the list is built from empty and
    // replaces the old one.
    void DataReceived(const Api::WaitingLineEvent& p_event) override {
        WaitingLine line;
        for (const Api::UserID& player : p_event.WaitingLine.Players) line.UserIds.push_back(player.UserId);
        Game().ReplaceUnique(std::move(line));
    }
};

/// A player is shown as waiting only when the line contains the user.
struct PlayerInWaitingLineUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Teams::TeamRef, Networking::Snapshots::Authority>();

    void Initialize() { m_news.Watch(Game().GetGroup(AllOf<WaitingLine>())); }
    void Update(GameEntity& p_player) {
        const GameEntity* team = Teams::TeamOf(Game(), p_player);
        const auto* wait = team ? team->TryGet<InWaitingLine>() : nullptr;
        if (!wait || !IsInLine(p_player.Get<UserRef>().UserID)) return p_player.TryRemove<InWaitingLine>();
        // The same tick means the same wait, and nothing is written. If the team cancelled and
        // started again at tick 160 while the player still has 100, the player gets 160.
        if (const auto* own = p_player.TryGet<InWaitingLine>(); own && own->StartTick == wait->StartTick) return;
        p_player.Replace<InWaitingLine>(*wait);
        // Stays when InWaitingLine is removed above, so the start of the latest wait can still be
        // read afterwards.
        p_player.Replace<LastWaitingLine>({wait->StartTick});
    }

private:
    bool IsInLine(const Text& p_user) {
        // Copies and sorts only at the first lookup after the line has changed. The binary search
        // below relies on that order.
        if (m_news.Take()) {
            m_line = UsersIn<WaitingLine>(Game());
            std::ranges::sort(m_line);
        }
        return std::ranges::binary_search(m_line, p_user);
    }

    ChangeFlag m_news;
    std::vector<Text> m_line;  ///< sorted: hundreds of players may wait, and each is looked up in each tick
};

}

SCHEDULED(Episodes::Matchmaking::TeamInExplorationInWaitingLineRemover)
SCHEDULED(Episodes::Matchmaking::ClosedHourInWaitingLineRemover)
SCHEDULED(Episodes::Matchmaking::ToggleWantToPlayHandler)
SCHEDULED(Episodes::Matchmaking::WaitingLineUpdater)
SCHEDULED(Episodes::Matchmaking::WaitingLineListener)
SCHEDULED(Episodes::Matchmaking::PlayerInWaitingLineUpdater)
