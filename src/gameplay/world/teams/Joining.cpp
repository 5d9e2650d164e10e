// How players join and leave teams. A player who is alone can ask a team, or can be invited by one.
#include <algorithm>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/LastTeam.h"
#include "data/world/Moderation.h"
#include "data/world/TimedSessions.h"
#include "data/world/Users.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Teams {

using namespace Teams::Inputs;
using Factions::FactionRef;
using Networking::Snapshots::Authority;
using Players::PlayerName;
using Users::UserRef;

namespace {

bool IsOfPlayers(const GameEntity* p_team) { return p_team && p_team->Has<TeamPlayers>(); }
int32_t MembersOf(const GameEntity& p_team) { return std::ssize(p_team.Get<TeamPlayers>().PlayersData); }

/// True when player and team belong to different factions. Such a player would be removed from the team a tick later.
bool AreOpposed(const GameEntity& p_player, const GameEntity& p_team) {
    const auto *own = p_player.TryGet<FactionRef>(), *theirs = p_team.TryGet<FactionRef>();
    return own && theirs && own->FactionId != theirs->FactionId;
}

/// A player may follow friends into their match, but can't leave a match for a team.
bool WouldLeaveMatch(const GameEntity& p_player, const GameEntity& p_team) {
    return p_player.Is<Episodes::InExploration>() && !p_team.Is<Episodes::InExploration>();
}

/// True when the player can't go over to the team now, even if all agree. Perhaps the player is already there: two
/// friends may have asked each other.
bool IsKeptFrom(const GameEntity& p_player, const GameEntity& p_team) {
    return p_player.Is<Moderation::Banned>() || p_player.GetOrDefault<TeamRef>().TeamId == p_team.Get<Id>().Value ||
           AreOpposed(p_player, p_team) || WouldLeaveMatch(p_player, p_team);
}

/// Players who have joined in this tick, and are not in the team's list yet.
int32_t NewcomersOf(GameContext& p_game, const GameEntity& p_team) {
    const Set<TeamPlayerData>& listed = p_team.Get<TeamPlayers>().PlayersData;
    int32_t newcomers = 0;
    for (const GameEntity& member : p_game.Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
        newcomers += !member.Has<UserRef>() ||
                     std::ranges::count(listed, member.Get<UserRef>().UserID, &TeamPlayerData::UserId) == 0;
    return newcomers;
}

bool IsAlone(GameContext& p_game, const GameEntity& p_player) {
    const GameEntity* team = TeamOf(p_game, p_player);
    return IsOfPlayers(team) && MembersOf(*team) == 1;
}

template <class T>
class ATeamHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
protected:
    const TeamConfigComponent& Settings() const { return this->Config().template Unique<TeamConfigComponent>(); }

    /// Things may have changed since somebody has accepted.
    bool CanJoin(const GameEntity& p_player, const GameEntity* p_team) const {
        return IsOfPlayers(p_team) && !p_team->Is<Destroyed>() && !IsKeptFrom(p_player, *p_team) && !IsFull(*p_team);
    }
    bool IsFull(const GameEntity& p_team) const {
        return MembersOf(p_team) + NewcomersOf(this->Game(), p_team) >= Settings().PlayersPerTeam;
    }

    void Tell(const GameEntity* p_player, const LocalizedString& p_term, const GameEntity* p_member = nullptr) const {
        Notify(this->Role(), p_player, p_term, p_member ? p_member->Get<PlayerName>().Value : Text{});
    }
};

/// The request; null when it is no longer open, or when p_member doesn't belong to the team that was asked.
GameEntity* RequestFor(GameContext& p_game, const GameEntity& p_member, uint32_t p_requestId) {
    GameEntity* request = p_game.Find<Indices::Id>(p_requestId);
    if (!request || !request->Has<PendingJoinTeamRequest>() || request->Is<Destroyed>()) return nullptr;
    const auto* team = p_member.TryGet<TeamRef>();
    return team && team->TeamId == request->Get<PendingJoinTeamRequest>().TeamId ? request : nullptr;
}

/// True when the player has pressed a button that was there for an earlier invitation, of another host. The answer
/// doesn't name the invitation. The player is asked again, and reads who has invited now.
bool CameTooEarly(Contexts& p_server, const Command& p_answer, const GameEntity& p_invitation) {
    constexpr uint32_t TICKS_TO_READ = 15;
    const auto* timer = p_invitation.TryGet<Times::Timer>();
    return p_answer.Source && (!timer || TimeHelpers::Now(p_server) - timer->StartTick < TICKS_TO_READ);
}

/// Ends the invitation that the player has answered. Returns the team that has invited the player, or none.
std::optional<uint32_t> EndInvitation(Contexts& p_server, const Command& p_answer) {
    GameEntity* invitation = p_server.game.Find<Indices::PlayerInvitation>(p_answer.Target().Get<Id>().Value);
    if (!invitation || invitation->Is<Destroyed>()) {
        JDebug::LogError("Invitation not found");
        return std::nullopt;
    }
    if (CameTooEarly(p_server, p_answer, *invitation)) return std::nullopt;
    invitation->Set<Destroyed>(true);
    return invitation->Get<PlayerInvitation>().TeamId;
}

}

/// Keeps players from asking the same player or the same team again and again. Otherwise, a guest whom one host always
/// invites could never be invited by another team, and a team could never get rid of a player whom it has refused.
class AskingPauses {
public:
    bool Has(const GameEntity& p_asker, const GameEntity& p_asked, uint32_t p_now) {
        std::erase_if(m_pauses, [&](const Pause& p_pause) { return p_pause.EndTick <= p_now; });
        return std::ranges::any_of(m_pauses, [&](const Pause& p_pause) {
            return p_pause.Asker == p_asker.Get<Id>().Value && p_pause.Asked == p_asked.Get<Id>().Value;
        });
    }
    void Add(const GameEntity& p_asker, const GameEntity& p_asked, uint32_t p_endTick) {
        m_pauses.push_back({p_asker.Get<Id>().Value, p_asked.Get<Id>().Value, p_endTick});
    }
    /// The guest has accepted, and may need another invitation after leaving the team.
    void EndFor(const GameEntity& p_guest) {
        std::erase_if(m_pauses, [&](const Pause& p_pause) { return p_pause.Asked == p_guest.Get<Id>().Value; });
    }
    void End(uint32_t p_asker, uint32_t p_asked) {
        std::erase_if(m_pauses,
                      [&](const Pause& p_pause) { return p_pause.Asker == p_asker && p_pause.Asked == p_asked; });
    }

private:
    struct Pause {
        uint32_t Asker, Asked, EndTick;
    };
    std::vector<Pause> m_pauses;
};

struct JoinTeamRequestHandler : ATeamHandler<JoinTeamRequest> {
    void Handle(const JoinTeamRequest& p_request, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        const uint32_t playerId = player.Get<Id>().Value;
        const GameEntity* team = Game().Find<Indices::Id>(p_request.TeamId);
        // The menu may still have shown an older state of the team.
        if (!CanJoin(player, team))
            return Tell(&player, IsOfPlayers(team) && IsFull(*team) ? LocalizedString{"Team.Full"}
                                                                    : Settings().JoinRequestRefusedTerm);
        if (Role().State<AskingPauses>().Has(player, *team, TimeHelpers::RunTicks(Role())))
            return Tell(&player, Settings().JoinRequestRefusedTerm);
        if (HasRequested(Game(), player, p_request.TeamId)) return;
        if (OpenRequestsOf(playerId) >= MOST_OPEN) return Tell(&player, {"Team.RequestsOpen"});
        if (!player.Has<UserRef>() || !player.Has<TeamRef>()) return;

        const GameEntity* own = TeamOf(Game(), player);
        if (!IsOfPlayers(own))
            return JDebug::LogError(Format("corrupted team entity with id %u", player.Get<TeamRef>().TeamId));
        if (MembersOf(*own) > 1) return JDebug::LogError("Error joining team: already in a team");
        const WorldEntity* shared = World().Find<Indices::WorldPlayerByUser>(View(player.Get<UserRef>().UserID));
        if (!shared || !shared->Has<PlayerName>() || !team->Is<Authority>()) return;

        GameEntity& pending = Game().CreateEntity();
        pending.Add<PendingJoinTeamRequest>({p_request.TeamId, playerId, shared->Get<PlayerName>().Value, {}});
        pending.Add<Networking::Snapshots::PrivateToTeam>({p_request.TeamId});
        pending.Add<Times::Timer>({TimeHelpers::Now(Role()), Settings().JoinRequestDuration});
    }

private:
    /// The requests that one player can have open. Without a limit, two players who ask every team of a village could
    /// keep the questions of all others off the screens.
    static constexpr int MOST_OPEN = 3;

    int OpenRequestsOf(uint32_t p_player) const {
        int open = 0;
        for (const GameEntity& pending : Game().GetGroup(AllOf<PendingJoinTeamRequest>().NoneOf<Destroyed>()))
            open += pending.Get<PendingJoinTeamRequest>().PlayerId == p_player;
        return open;
    }
};

/// It is enough when one member accepts.
struct AcceptJoinTeamRequestHandler : ATeamHandler<AcceptJoinTeamRequest> {
    void Handle(const AcceptJoinTeamRequest& p_answer, const Command& p_command) override {
        GameEntity* request = RequestFor(Game(), p_command.Target(), p_answer.RequestId);
        if (!request) return;
        const auto& pending = request->Get<PendingJoinTeamRequest>();
        const GameEntity* requester = Game().Find<Indices::Id>(pending.PlayerId);
        // Meanwhile the player may have found other friends, and must not be taken away from them. Or the player is on
        // another server.
        if (!requester || !IsAlone(Game(), *requester)) return request->Set<Destroyed>(true);
        const bool canJoin = CanJoin(*requester, Game().Find<Indices::Id>(pending.TeamId));
        if (canJoin) CreateCommand<JoinTeam>(Role(), {pending.TeamId}, pending.PlayerId);
        Tell(requester, canJoin ? Settings().JoinRequestAcceptedTerm : Settings().JoinRequestRefusedTerm);
        request->Set<Destroyed>(true);
    }
};

/// A request is refused only when all members who are there refuse it.
struct RefuseJoinTeamRequestHandler : ATeamHandler<RefuseJoinTeamRequest> {
    void Handle(const RefuseJoinTeamRequest& p_answer, const Command& p_command) override {
        const GameEntity& member = p_command.Target();
        GameEntity* request = RequestFor(Game(), member, p_answer.RequestId);
        if (!request) return;
        request->Change<PendingJoinTeamRequest>([&](auto& p_open) { p_open.Refusers.Add(member.Get<Id>().Value); });
        const auto& pending = request->Get<PendingJoinTeamRequest>();
        for (const GameEntity& other : Game().Find<Indices::PlayersByTeam>(pending.TeamId))
            if (other.Has<Networking::NetworkClientRef>() && !pending.Refusers.Contains(other.Get<Id>().Value)) return;
        request->Set<Destroyed>(true);
        const GameEntity *asker = Game().Find<Indices::Id>(pending.PlayerId), *team = TeamOf(Game(), member);
        if (!asker || !team) return;
        Role().State<AskingPauses>().Add(*asker, *team,
                                         TimeHelpers::RunTicks(Role()) + 2 * Settings().JoinRequestDuration.Ticks);
        Tell(asker, Settings().JoinRequestRefusedTerm);
    }
};

/// A request also ends when the asker's match begins, when the asker changes sides or is banned, or when others have
/// taken the last place. Otherwise the team could still accept it, and the asker would read that it was refused.
struct PendingJoinTeamRequestTimerOut : DrovSystem {
    static constexpr auto Whom = AllOf<PendingJoinTeamRequest>().NoneOf<Destroyed>();
    void Update(GameEntity& p_request) {
        const auto& pending = p_request.Get<PendingJoinTeamRequest>();
        const GameEntity *player = Game().Find<Indices::Id>(pending.PlayerId),
                         *team = Game().Find<Indices::Id>(pending.TeamId);
        const bool hasGone = player && team && IsKeptFrom(*player, *team);
        const bool isFull =
            IsOfPlayers(team) && MembersOf(*team) >= Config().Unique<TeamConfigComponent>().PlayersPerTeam;
        if (!hasGone && !isFull && !p_request.Is<Times::TimerFinished>()) return;
        p_request.Set<Destroyed>(true);
        // Another team may have accepted.
        if (player && IsAlone(Game(), *player)) Notify(Role(), player, {isFull ? "Team.Full" : "Team.NoAnswer"});
    }
};

struct InvitePlayerHandler : ATeamHandler<InvitePlayer> {
    void Handle(const InvitePlayer& p_invite, const Command& p_command) override {
        const GameEntity& host = p_command.Target();
        const GameEntity* guest = Game().Find<Indices::PlayerByUser>(View(p_invite.UserId));
        if (!guest || !host.Has<TeamRef>() || !guest->Has<TeamRef>())
            return JDebug::LogWarning("One of players ref by InvitePlayer input not found");
        const GameEntity *team = TeamOf(Game(), host), *guestsTeam = TeamOf(Game(), *guest);
        if (!IsOfPlayers(team) || !IsOfPlayers(guestsTeam))
            return JDebug::LogError("Corrupted invite sender or target team entity");
        if (team == guestsTeam || IsInvited(Game(), *guest, team->Get<Id>().Value)) return;
        // The host's menu may still have shown an older state of the guest, and has said that the invitation is sent.
        const bool hasTeam = MembersOf(*guestsTeam) > 1;
        if (hasTeam) JDebug::LogError("Cannot invite a player that is already in a team with other players");
        const bool isInvited = Game().Find<Indices::PlayerInvitation>(guest->Get<Id>().Value);
        if (isInvited) JDebug::LogWarning("Cant invite player in several teams at the same time");
        auto& pauses = Role().State<AskingPauses>();
        if (hasTeam || isInvited || !CanAnswer(*guest, !p_command.Source) || IsKeptFrom(*guest, *team) ||
            !HasPlaceFor(*team) || pauses.Has(host, *guest, TimeHelpers::RunTicks(Role())))
            // The server also invites by itself, to bring friends together again.
            return Tell(p_command.Source ? &host : nullptr, Settings().CantInviteNotificationTerm, guest);

        GameEntity& invitation = Game().CreateEntity();
        invitation.Add<PlayerInvitation>({team->Get<Id>().Value, guest->Get<Id>().Value});
        invitation.Add<Times::Lifetime>({Settings().PlayerInvitationDuration});
        pauses.Add(host, *guest, TimeHelpers::RunTicks(Role()) + 2 * Settings().PlayerInvitationDuration.Ticks);
    }

private:
    bool CanAnswer(const GameEntity& p_guest, bool p_isReunion) const {
        // A film covers the question, except for that of a closed world. The film of the results ends when the guest
        // comes back from the match.
        const GameEntity* film = Game().Find<Indices::Id>(p_guest.GetOrDefault<Cinematics::CinematicRef>().Id);
        return !p_guest.Has<Players::PlayerDisconnected>() && !p_guest.Is<AI::PlayerBot>() &&
               (p_isReunion || !film || film->Is<TimedSessions::ClosedHoursCinematic>());
    }
    /// A team can't invite more players than it has room for.
    bool HasPlaceFor(const GameEntity& p_team) const {
        int32_t taken = MembersOf(p_team);
        for (const GameEntity& open : Game().Find<Indices::InvitationsOfTeam>(p_team.Get<Id>().Value))
            taken += !open.Is<Destroyed>();
        return taken < Settings().PlayersPerTeam;
    }
};

/// Removes an invitation that the guest can't follow any more: the team has ended, the guest's match has begun, or the
/// guest has changed sides. Otherwise, the question would stay, or appear after the match's opening, and a "yes" would
/// do nothing.
struct LostInvitationRemover : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerInvitation>();
    void Update(GameEntity& p_invitation) {
        const auto [teamId, guestId] = p_invitation.Get<PlayerInvitation>();
        const GameEntity *team = Game().Find<Indices::Id>(teamId), *guest = Game().Find<Indices::Id>(guestId);
        if (!team || (guest && IsKeptFrom(*guest, *team))) p_invitation.Set<Destroyed>(true);
    }
};

/// A player who leaves a match also leaves the team. So this system keeps the name of the team on the player.
struct LastTeamNoter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Episodes::InExploration, Authority>();
    static constexpr ETrigger When = ETrigger::Added;
    /// A player who comes back from another server may still be marked as in the match there.
    bool IsReady() const { return Game().HasUnique<Episodes::EpisodeUserList>(); }
    void Initialize() {
        m_absent =
            Game().GetGroup(AllOf<LastTeam, TeamRef, Players::PlayerDisconnected>().NoneOf<Episodes::InExploration>());
    }
    void Update(GameEntity& p_player) {
        const auto* team = p_player.TryGet<TeamNameRef>();
        if (!team) return;
        const Text before = p_player.GetOrDefault<LastTeam>().Name;
        if (!IsEmpty(before) && before != team->TeamName) TakeAlong(p_player, before);
        p_player.Replace<LastTeam>({team->TeamName});
    }

private:
    /// A friend who lost the connection at the results leaves the team after a while. Once this player has another last
    /// team, the friend would not find the way back.
    void TakeAlong(const GameEntity& p_player, const Text& p_team) {
        for (const GameEntity& mate : m_absent)
            if (mate.Get<LastTeam>().Name == p_team && IsAlone(Game(), mate))
                CreateCommand<JoinTeam>(Role(), {p_player.Get<TeamRef>().TeamId, true}, mate.Get<Id>().Value);
    }

    GroupOf<In::Game> m_absent;
};

/// Notes this team as the last one of its members: a friend who found no place in its match is still in the team, and
/// wants to find the others again.
static void NoteLateFriends(GameContext& p_game, const GameEntity& p_team) {
    for (GameEntity& member : p_game.Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
        member.Replace<LastTeam>({p_team.Get<Team>().Name});
}

struct LateFriendNoter : DrovSystem {
    static constexpr auto Whom = AllOf<Team, TeamPlayers, Episodes::InExploration, Authority>();
    static constexpr ETrigger When = ETrigger::Removed;
    void Update(GameEntity& p_team) {
        if (!p_team.IsEnabled() || !HasPlayed(p_team.Get<Team>().Name)) return;
        NoteLateFriends(Game(), p_team);
        SendAbsentFriends(p_team);
    }

private:
    /// Friends who lost the connection at the end of the match can't be asked. The others may already play again when
    /// they are back. As members of that team, they can follow it.
    void SendAbsentFriends(const GameEntity& p_team) const {
        const auto& absent = Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value);
        const auto isAway = [](const GameEntity& p_member) { return p_member.Has<Players::PlayerDisconnected>(); };
        for (const GameEntity& member : absent)
            if (!isAway(member)) return;
        for (const GameEntity& mate : Game().GetGroup(AllOf<LastTeam, TeamRef>().NoneOf<Episodes::InExploration>())) {
            if (mate.Get<LastTeam>().Name != p_team.Get<Team>().Name || isAway(mate) || AreOpposed(mate, p_team))
                continue;
            for (const GameEntity& member : absent)
                CreateCommand<JoinTeam>(Role(), {mate.Get<TeamRef>().TeamId, true}, member.Get<Id>().Value);
            return;
        }
    }
    /// A player who leaves a match has a new team before the backend has answered. It must not be remembered in place
    /// of the team with the friends.
    bool HasPlayed(const Text& p_name) const {
        for (const GameEntity& player : Game().GetGroup(AllOf<LastTeam>()))
            if (player.Get<LastTeam>().Name == p_name) return true;
        return false;
    }
};

/// Friends are one team again as they come back from a match, or from a lost connection right after it. Only when one
/// of them already waits for the next match, the other is asked.
struct FriendsReuniter : DrovSystem {
    static constexpr auto Whom =
        AllOf<LastTeam, TeamRef, UserRef, Authority>().NoneOf<Episodes::InExploration, Players::PlayerDisconnected>();
    static constexpr ETrigger When = ETrigger::Added;

    void Initialize() { m_back = Game().GetGroup(Whom); }
    void Update(GameEntity& p_player) {
        const GameEntity *own = TeamOf(Game(), p_player),
                         *lastTeam = Game().Find<Indices::Team>(View(p_player.Get<LastTeam>().Name));
        // This server doesn't see the end of a match on another one.
        if (lastTeam && lastTeam != own && !lastTeam->Is<Episodes::InExploration>()) NoteLateFriends(Game(), *lastTeam);
        for (const GameEntity* mate : FriendsApartFrom(p_player)) {
            // Friends who have seen the results to the end are still a team. When those who left earlier are one too,
            // each of the others goes over alone, as soon as there is an own team.
            const bool areTeams = own == lastTeam && !IsAlone(Game(), p_player) && !IsAlone(Game(), *mate);
            if (areTeams && !IsWaiting(p_player)) {
                p_player.Remove<TeamRef>();
                p_player.TryRemove<TeamNameRef>();
                return;
            }
            Reunite(p_player, *mate);
            // The answer to a friend who waits may be no, so the player also needs the others.
            if (IsWaiting(p_player) || !IsWaiting(*mate)) return;
        }
    }

private:
    /// The friend with the highest rank comes first.
    std::vector<const GameEntity*> FriendsApartFrom(const GameEntity& p_player) const {
        std::vector<const GameEntity*> friends;
        for (const GameEntity& mate : m_back)
            if (mate.Get<LastTeam>().Name == p_player.Get<LastTeam>().Name &&
                mate.Get<TeamRef>().TeamId != p_player.Get<TeamRef>().TeamId &&
                !AreOpposed(mate, p_player))  // has changed sides since the match
                friends.push_back(&mate);
        std::ranges::sort(friends, std::greater(), [this](const GameEntity* p_mate) { return RankOf(*p_mate); });
        return friends;
    }
    /// The others come to the friend with the highest rank. One who is alone may leave for the others at the same time,
    /// but one who waits for the next match would lose the place. Friends of the same rank go to the one with the
    /// lowest id: when three come back in one tick, two of them must not go to different friends.
    std::pair<int, int64_t> RankOf(const GameEntity& p_player) const {
        return {IsAlone(Game(), p_player) ? IsWaiting(p_player) : 2, -int64_t{p_player.Get<Id>().Value}};
    }
    bool IsWaiting(const GameEntity& p_player) const {
        const GameEntity* team = TeamOf(Game(), p_player);
        return team && team->Has<Episodes::InWaitingLine>();
    }
    void Reunite(const GameEntity& p_one, const GameEntity& p_other) const {
        const bool isHost = RankOf(p_one) > RankOf(p_other);
        const GameEntity &host = isHost ? p_one : p_other, &guest = isHost ? p_other : p_one;
        if (!IsAlone(Game(), guest) || IsInvited(Game(), host, guest.Get<TeamRef>().TeamId)) return;
        if (IsWaiting(host) || IsWaiting(guest))
            CreateCommand<InvitePlayer>(Role(), {guest.Get<UserRef>().UserID}, host.Get<Id>().Value);
        else
            CreateCommand<JoinTeam>(Role(), {host.Get<TeamRef>().TeamId, true}, guest.Get<Id>().Value);
    }

    GroupOf<In::Game> m_back;
};

struct AcceptPlayerInvitationHandler : ATeamHandler<AcceptPlayerInvitation> {
    void Handle(const AcceptPlayerInvitation&, const Command& p_command) override {
        const auto team = EndInvitation(Role(), p_command);
        if (!team) return;
        Role().State<AskingPauses>().EndFor(p_command.Target());
        CreateCommand<JoinTeam>(Role(), {*team}, p_command.Target().Get<Id>().Value);
    }
};

struct RefusePlayerInvitationHandler : ATeamHandler<RefusePlayerInvitation> {
    void Handle(const RefusePlayerInvitation&, const Command& p_command) override { EndInvitation(Role(), p_command); }
};

/// The next tick gives the player a team of its own.
struct LeaveTeamHandler : ATeamHandler<LeaveTeam> {
    void Handle(const LeaveTeam&, const Command& p_command) override {
        GameEntity& leaver = p_command.Target();
        // The match may have begun while the player was still asked.
        if (p_command.Source && leaver.Is<Episodes::InExploration>()) return;
        if (!leaver.Is<Authority>() || !leaver.Has<TeamRef>() || !leaver.Has<TeamNameRef>()) return;
        const uint32_t team = leaver.Get<TeamRef>().TeamId;
        if (p_command.Source) leaver.TryRemove<LastTeam>();  // otherwise, the player would be in it again at once
        leaver.Remove<TeamRef>();
        leaver.Remove<TeamNameRef>();
        // A player who comes back from a match is in the team again as soon as the others are back.
        if (leaver.Is<Episodes::InExploration>() || !leaver.Has<UserRef>() || !leaver.Has<PlayerName>()) return;
        NotifyTeam(Role(), team, Settings().PlayerLeftNotificationTerm, leaver.Get<PlayerName>().Value);
    }
};

struct JoinTeamHandler : ATeamHandler<JoinTeam> {
    void Handle(const JoinTeam& p_join, const Command& p_command) override {
        GameEntity& joiner = p_command.Target();
        if (!joiner.Has<PlayerName>() || !joiner.Is<Authority>()) return;
        if (joiner.Has<TeamRef>() && !IsOfPlayers(TeamOf(Game(), joiner)))
            return JDebug::LogError(Format("Corrupted team entity with id %u", joiner.Get<TeamRef>().TeamId));
        // Since the invitation, the guest may have come into this team by a request, or have found other friends.
        const uint32_t former = joiner.GetOrDefault<TeamRef>().TeamId;
        if (former == p_join.TeamId) return;
        const GameEntity* team = Game().Find<Indices::Id>(p_join.TeamId);
        if (!CanJoin(joiner, team)) {
            // Others may have joined after the invitation.
            if (!p_join.IsReunion && IsOfPlayers(team) && IsFull(*team)) Tell(&joiner, {"Team.Full"});
            return;
        }
        // Two players who have invited each other may accept in the same tick, and would only change places.
        if (Game().Find<Indices::PlayersByTeam>(p_join.TeamId).empty()) return;
        if (IsAlone(Game(), joiner))
            // The joiner's old team ends, and its open invitations with it. Nobody has refused them, so the joiner may
            // invite the same guests again at once.
            for (const GameEntity& open : Game().Find<Indices::InvitationsOfTeam>(former))
                Role().State<AskingPauses>().End(joiner.Get<Id>().Value, open.Get<PlayerInvitation>().PlayerId);
        else if (!p_join.IsReunion)
            joiner.TryRemove<LastTeam>();  // a player who leaves friends for others doesn't want them back
        joiner.Replace<TeamRef>({p_join.TeamId});
        joiner.Replace<TeamNameRef>({team->Get<Team>().Name});
        // Friends who have met in a match want to find each other again after it.
        if (joiner.Is<Episodes::InExploration>()) joiner.Replace<LastTeam>({team->Get<Team>().Name});
        if (p_join.IsReunion) return;
        Tell(&joiner, Settings().YouJoinedNotificationTerm);
        const Text& name = joiner.Get<PlayerName>().Value;
        NotifyTeam(Role(), p_join.TeamId, Settings().PlayerJoinedNotificationTerm, name, &joiner);
        NotifyTeam(Role(), former, Settings().PlayerLeftNotificationTerm, name);
    }
};

}

SCHEDULED(Teams::JoinTeamRequestHandler)
SCHEDULED(Teams::AcceptJoinTeamRequestHandler)
SCHEDULED(Teams::RefuseJoinTeamRequestHandler)
SCHEDULED(Teams::PendingJoinTeamRequestTimerOut)
SCHEDULED(Teams::InvitePlayerHandler)
SCHEDULED(Teams::LostInvitationRemover)
SCHEDULED(Teams::LastTeamNoter)
SCHEDULED(Teams::LateFriendNoter)
SCHEDULED(Teams::FriendsReuniter)
SCHEDULED(Teams::AcceptPlayerInvitationHandler)
SCHEDULED(Teams::RefusePlayerInvitationHandler)
SCHEDULED(Teams::LeaveTeamHandler)
SCHEDULED(Teams::JoinTeamHandler)
