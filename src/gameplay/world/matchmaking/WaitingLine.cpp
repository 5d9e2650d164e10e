// A team can want to play. Each server adds the users of its waiting teams to the world's only waiting line.
#include <algorithm>
#include <unordered_set>

#include "backend/calls/AWatcher.h"
#include "backend/users/Whitelist.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/LastTeam.h"
#include "data/world/Spawning.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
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

struct TeamInExplorationInWaitingLineRemover : AComponentRemover<GameEntity, InWaitingLine> {
    static constexpr auto Whom = AllOf<TeamPlayers, InExploration, InWaitingLine>();
};

struct ClosedHourInWaitingLineRemover : AComponentRemover<GameEntity, InWaitingLine> {
    static constexpr auto Whom = AllOf<TeamPlayers, InWaitingLine>();
    bool IsReady() { return TimedSessions::IsClosed(Game()); }
};

struct ToggleWantToPlayHandler : CommandHandler<ToggleWantToPlay, {.NeedCommandTarget = true}> {
    void Handle(const ToggleWantToPlay&, const Command& p_command) override {
        GameEntity* team = Teams::TeamOf(Game(), p_command.Target());
        if (!team) return;
        const uint32_t teamId = team->Get<Id>().Value, player = p_command.Target().Get<Id>().Value;
        const uint32_t now = TimeHelpers::Now(Role());
        if (GameEntity& friendOfTeam = p_command.Target(); HasMissedStart(friendOfTeam, *team)) {
            // A friend who waits beside a team that plays can't take the team out of its match. So only the friend
            // goes, and finds the others again after the match.
            friendOfTeam.Replace<Teams::LastTeam>({team->Get<Teams::Team>().Name});
            CreateCommand<Teams::Inputs::LeaveTeam>(Role(), {}, friendOfTeam.Get<Id>().Value);
            return;
        }
        auto& changes = Role().State<LineChanges>();
        if (!changes.MayUndo(teamId, player, now)) return;
        changes.Add(teamId, player, now);
        const GameEntity* friends = team->Has<InWaitingLine>() ? nullptr : Teams::FriendsWhoWait(Game(), *team);
        if (friends) {
            changes.Add(friends->Get<Id>().Value, player, now);
            // Players who press "Play" want the next match with their friends, and have overlooked the small question.
            for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(teamId)) {
                const uint32_t id = member.Get<Id>().Value;
                Game().Find<Indices::PlayerInvitation>(id)->Set<Destroyed>(true);
                CreateCommand<Teams::Inputs::JoinTeam>(Role(), {friends->Get<Id>().Value, true}, id);
            }
        } else if (!team->Has<InWaitingLine>()) {
            team->Add<InWaitingLine>({now});
        } else {
            team->Remove<InWaitingLine>();
            if (!CLIOptions::MatchmakingDisabled()) NoteCancel(teamId);
            Teams::NotifyTeam(Role(), teamId, {"Team.PlayCancelled"},
                              p_command.Target().GetOrDefault<Players::PlayerName>().Value, &p_command.Target());
        }
    }

private:
    /// Leaves out the friends on other servers. They may play a match there, and must stay in it.
    void NoteCancel(uint32_t p_teamId) const {
        for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(p_teamId))
            if (const auto* user = member.TryGet<UserRef>())
                Role().State<LateCancels>().Users.emplace(View(user->UserID));
    }
};

/// The users who were in the line when this server started, and whose teams have not come back yet.
struct LineBeforeStart {
    std::vector<Text> Users;
};

/// After a crash, the teams that have begun to wait since the last backup don't know it. The backend still does.
struct WaitRestorer : DrovSystem {
    void Execute() {
        std::vector<Text>& users = Role().State<LineBeforeStart>().Users;
        if (users.empty() || Worlds::Sharing::IsAwaited(Role())) return;
        constexpr int TICKS_TO_RETURN = 300;  // later, they are on another server or gone
        const bool isLate = ++m_ticks > TICKS_TO_RETURN;
        std::erase_if(users, [&](const Text& p_user) { return Restore(View(p_user)) || isLate; });
    }

private:
    /// False while the user has no team here.
    bool Restore(std::string_view p_user) const {
        const GameEntity* player = Game().Find<Indices::PlayerByUser>(p_user);
        GameEntity* team =
            player && player->Is<Networking::Snapshots::Authority>() ? Teams::TeamOf(Game(), *player) : nullptr;
        if (!team || !team->Has<TeamPlayers>()) return false;
        if (!team->Has<InWaitingLine>() && !team->Is<InExploration>())
            team->Add<InWaitingLine>({TimeHelpers::Now(Role())});
        return true;
    }

    int m_ticks = 0;
};

/// If a call fails, the next update finds the same difference, and tries again.
struct WaitingLineUpdater : DrovSystem {
    void Initialize() {
        m_waitingTeams = Game().GetGroup(AllOf<TeamPlayers, InWaitingLine>());
        m_playingTeams = Game().GetGroup(AllOf<TeamPlayers, InExploration>());
    }

    void Execute() {
        const std::vector<Text>& line = UsersIn<WaitingLine>(Game());
        const bool isQuiet = line.empty() && m_waitingTeams.empty() && m_playingTeams.empty();
        if ((isQuiet && Role().State<LateCancels>().Users.empty()) || m_routine.IsRunning()) return;
        Difference difference = DifferenceTo(line);
        const auto& [toAdd, toRemove, toHoldBack] = difference;
        if (toAdd.empty() && toRemove.empty() && toHoldBack.empty()) return;

        if (CLIOptions::MatchmakingDisabled()) {
            WaitingLine changed{line};
            for (const Ids* users : {&toRemove, &toHoldBack})
                for (const std::string& user : *users) std::erase(changed.UserIds, user);
            changed.UserIds.insert(changed.UserIds.end(), toAdd.begin(), toAdd.end());
            Game().ReplaceUnique(std::move(changed));
        } else if (DB::CanCall(DBIO(), Api::WaitingLine::AddPlayers)) {
            m_routine.Start(Send(std::move(difference)));
        }
    }

private:
    using Ids = std::vector<std::string>;
    struct Difference {
        Ids ToAdd, ToRemove;
        Ids ToHoldBack;  ///< to remove as well, but they keep their places
    };

    Difference DifferenceTo(const std::vector<Text>& p_line) const {
        const std::vector<Text>& playing = UsersIn<EpisodeUserList>(Game());
        using Users = std::unordered_set<std::string_view, KeyHash, std::equal_to<>, Engine::Pooled<std::string_view>>;
        Users listed, waiting;
        for (const Text& user : p_line) listed.insert(View(user));
        Difference difference;
        const auto compare = [&](const Text& p_user) {
            const bool isNew = waiting.insert(View(p_user)).second && !listed.contains(View(p_user));
            const bool isHeldBack = IsHeldBack(Game(), View(p_user));
            if (IsAmong(p_user, playing) || !MayAdd(View(p_user))) return;
            if (isNew && !isHeldBack) difference.ToAdd.emplace_back(View(p_user));
            if (isHeldBack && listed.contains(View(p_user))) difference.ToHoldBack.emplace_back(View(p_user));
        };
        for (const GameEntity& team : m_waitingTeams)
            for (const auto& [user, name] : team.Get<TeamPlayers>().PlayersData) compare(user);
        for (const GameEntity& team : m_playingTeams)
            for (const GameEntity& player : Game().Find<Indices::PlayersByTeam>(team.Get<Id>().Value))
                if (player.Has<UserRef>() && HasMissedStart(player, team)) compare(player.Get<UserRef>().UserID);
        const std::vector<Text>& awaited = Role().State<LineBeforeStart>().Users;
        const auto& cancels = Role().State<LateCancels>().Users;
        difference.ToRemove.assign(cancels.begin(), cancels.end());
        for (const Text& user : p_line)
            if (!waiting.contains(View(user)) && !IsOfAnotherServer(View(user)) && !IsAmong(user, playing) &&
                !IsAmong(user, awaited) && !cancels.contains(View(user)))
                difference.ToRemove.emplace_back(View(user));
        return difference;
    }
    bool MayAdd(std::string_view p_user) const {
        return CLIOptions::MatchmakingDisabled() || DB::HasAuthority(Role(), p_user);
    }
    /// While a server that has just started doesn't know the players of other servers yet, this is true for all unknown
    /// users.
    bool IsOfAnotherServer(std::string_view p_user) const {
        return !Game().Find<Indices::PlayerByUser>(p_user) &&
               (World().Find<Indices::WorldPlayerByUser>(p_user) || Worlds::Sharing::IsAwaited(Role()));
    }

    Engine::Routine Send(Difference p_difference) {
        const Api::WaitingLineRequest removal{InstanceOf(Role()), std::move(p_difference.ToRemove)};
        const Api::WaitingLineRequest delay{InstanceOf(Role()), std::move(p_difference.ToHoldBack), true};
        const Api::WaitingLineRequest addition{InstanceOf(Role()), std::move(p_difference.ToAdd)};
        for (const Api::WaitingLineRequest* request : {&removal, &delay}) {
            if (request->UserIds.empty()) continue;
            const auto call = DB::Call(DBIO(), Api::WaitingLine::RemovePlayers, *request,
                                       "Failed to remove players from waiting line");
            co_await call;
            if (!call.HasFailed()) co_await TakeOutOfMatches(request->UserIds);
        }
        if (!addition.UserIds.empty()) {
            const auto call =
                DB::Call(DBIO(), Api::WaitingLine::AddPlayers, addition, "Failed to add players in waiting line");
            co_await call;
        }
        // Gives the backend time to send the new line.
        co_await Engine::Seconds(0.1);
    }

    /// The backend may have begun a match with users before it knew that they had cancelled.
    Engine::Routine TakeOutOfMatches(const Ids& p_users) {
        auto& cancels = Role().State<LateCancels>().Users;
        if (cancels.empty()) co_return;
        const auto all = DB::Call(DBIO(), Api::Sessions::Get, {InstanceOf(Role())}, "Failed to get sessions");
        co_await all;
        if (all.HasFailed()) co_return;
        for (const Api::Session& session : all.Result().Sessions)
            for (const std::string& user : session.UserIds) {
                if (!cancels.contains(user) || std::ranges::count(p_users, user) == 0) continue;
                const auto removal =
                    DB::Call(DBIO(), Api::Sessions::RemovePlayer, {InstanceOf(Role()), session.Playground, user},
                             "Failed to remove player from session");
                co_await removal;
                if (removal.HasFailed()) co_return;
            }
        for (const std::string& user : p_users) cancels.erase(user);
    }

    GroupOf<In::Game> m_waitingTeams, m_playingTeams;
    Engine::RunningRoutine m_routine;
};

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
        WaitingLine line{{p_line.UserIds.begin(), p_line.UserIds.end()}};
        if (!std::exchange(m_hasStarted, true)) Role().State<LineBeforeStart>().Users = line.UserIds;
        Game().ReplaceUnique(std::move(line));
    }
    void DataReceived(const Api::WaitingLineEvent& p_event) override {
        WaitingLine line;
        for (const Api::UserID& player : p_event.WaitingLine.Players) line.UserIds.push_back(player.UserId);
        Game().ReplaceUnique(std::move(line));
    }

    bool m_hasStarted = false;
};

/// A player is shown as waiting only when the line contains the user, or while the team waits for a friend's answer.
/// Friends who wait beside a team that plays are shown as well.
struct PlayerInWaitingLineUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Teams::TeamRef, Networking::Snapshots::Authority>();

    void Initialize() { m_news.Watch(Game().GetGroup(AllOf<WaitingLine>())); }
    void Update(GameEntity& p_player) {
        const auto start = StartOf(p_player);
        if (!start || !(IsInLine(p_player.Get<UserRef>().UserID) || Teams::AwaitsFriend(Game(), p_player)))
            return p_player.TryRemove<InWaitingLine>();
        if (const auto* own = p_player.TryGet<InWaitingLine>(); own && own->StartTick == *start) return;
        p_player.Replace<InWaitingLine>({*start});
        p_player.Replace<LastWaitingLine>({*start});
    }

private:
    /// The tick since which the player wants to play. None for a player who doesn't.
    std::optional<uint32_t> StartOf(const GameEntity& p_player) const {
        const GameEntity* team = Teams::TeamOf(Game(), p_player);
        if (!team) return std::nullopt;
        if (const auto* wait = team->TryGet<InWaitingLine>()) return wait->StartTick;
        if (!HasMissedStart(p_player, *team)) return std::nullopt;
        const auto* own = p_player.TryGet<InWaitingLine>();
        return own ? own->StartTick : TimeHelpers::Now(Role());
    }
    bool IsInLine(const Text& p_user) {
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
SCHEDULED(Episodes::Matchmaking::WaitRestorer)
SCHEDULED(Episodes::Matchmaking::WaitingLineUpdater)
SCHEDULED(Episodes::Matchmaking::WaitingLineListener)
SCHEDULED(Episodes::Matchmaking::PlayerInWaitingLineUpdater)
