// How players join and leave teams. A player who is alone can ask a team, or can be invited by one.
#include <map>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/replication/Snapshots.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Teams {

using namespace Teams::Inputs;
using Factions::FactionRef;
using Networking::Snapshots::Authority;
using Players::PlayerName;
using Users::UserRef;

namespace {

// Null gives false, so callers can pass on a failed lookup. A team without TeamPlayers, such as
// TeamCreator makes for members that aren't players, gives false too.
bool IsOfPlayers(const GameEntity* p_team) { return p_team && p_team->Has<TeamPlayers>(); }
// Needs TeamPlayers, so test with IsOfPlayers first. The list also holds members who are on other
// servers, because TeamPlayersUpdater gathers them from the World context.
int32_t MembersOf(const GameEntity& p_team) { return std::ssize(p_team.Get<TeamPlayers>().PlayersData); }

/// Only a player who is alone can join a team, so nobody is taken away from friends. The team needs a free place, and
/// has only players of its own faction.
bool CanJoin(Contexts& p_server, const GameEntity& p_player, const GameEntity* p_team) {
    // The order of the tests matters: MembersOf reads TeamPlayers, so IsOfPlayers has to come
    // first for each team. With PlayersPerTeam at 4, a team of 3 passes and a team of 4 doesn't.
    // Two missing FactionRefs compare as equal defaults.
    const GameEntity* own = TeamOf(p_server.game, p_player);
    return IsOfPlayers(own) && MembersOf(*own) == 1 && IsOfPlayers(p_team) && p_team != own &&
           MembersOf(*p_team) < p_server.config.Unique<TeamConfigComponent>().PlayersPerTeam &&
           p_player.GetOrDefault<FactionRef>().FactionId == p_team->GetOrDefault<FactionRef>().FactionId;
}

/// The request; null when it is no longer open, or when p_member doesn't belong to the team that was asked.
GameEntity* RequestFor(GameContext& p_game, const GameEntity& p_member, uint32_t p_requestId) {
    // The id comes from a command and may belong to an entity of another kind, hence the test for
    // the component. An answered request can still be found while it is flagged as Destroyed, and
    // must not be answered twice.
    GameEntity* request = p_game.Find<Indices::Id>(p_requestId);
    if (!request || !request->Has<PendingJoinTeamRequest>() || request->Is<Destroyed>()) return nullptr;
    const auto* team = p_member.TryGet<TeamRef>();
    return team && team->TeamId == request->Get<PendingJoinTeamRequest>().TeamId ? request : nullptr;
}

// Common base of the handlers below. They use the command's target without a test, and so rely on
// NeedCommandTarget.
template <class T>
class ATeamHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
protected:
    const TeamConfigComponent& Settings() const { return this->Config().template Unique<TeamConfigComponent>(); }
    void Tell(const GameEntity* p_player, const LocalizedString& p_term, const GameEntity* p_member = nullptr) const {
        // Without p_member the text is empty, and Notify then sends the term without a variable.
        Notify(this->Role(), p_player, p_term, p_member ? p_member->Get<PlayerName>().Value : Text{});
    }
};

}

/// After a "no", the same question can't come again for a minute. A team may ask a player, or a player a team.
class Refusals {
public:
    // p_now must come from the same count of ticks here and in Has; all callers pass RunTicks.
    // Entries that have ended are dropped on each call, so the map doesn't grow with every
    // refusal.
    void Add(uint32_t p_asker, uint32_t p_asked, uint32_t p_now) {
        std::erase_if(m_ends, [&](const auto& p_refusal) { return p_refusal.second <= p_now; });
        // The pair is ordered: a team's refusal of a player doesn't stop that team from inviting
        // the player. A refusal at tick 1000 ends at 1000 plus the ticks of a minute, and a newer
        // one for the same pair overwrites it.
        m_ends[{p_asker, p_asked}] = p_now + Times::Duration::FromMinutes(1).Ticks;
    }
    // The end itself no longer counts: with an end of 5000, tick 4999 is still blocked and tick
    // 5000 is free. Add drops entries by the same limit.
    bool Has(uint32_t p_asker, uint32_t p_asked, uint32_t p_now) const {
        const auto refusal = m_ends.find({p_asker, p_asked});
        return refusal != m_ends.end() && refusal->second > p_now;
    }

private:
    // From the ids of asker and asked to the first tick at which the question is allowed again.
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> m_ends;
};

// Opens a request that the members of the asked team can answer. The player joins only later,
// through the JoinTeam command that an acceptance creates.
struct JoinTeamRequestHandler : ATeamHandler<JoinTeamRequest> {
    void Handle(const JoinTeamRequest& p_request, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        const uint32_t playerId = player.Get<Id>().Value;
        // A player has at most one open request per team, but may ask several teams at once.
        // Asking again leaves the first request and its timer as they are.
        for (const GameEntity& open : Game().Find<Indices::PendingJoinTeamRequest>(p_request.TeamId))
            if (open.Get<PendingJoinTeamRequest>().PlayerId == playerId) return;
        if (!player.Has<UserRef>() || !player.Has<TeamRef>()) return;
        // The asked team may be null here. CanJoin rejects null, so the code after it can use the
        // pointer.
        const GameEntity *own = TeamOf(Game(), player), *team = Game().Find<Indices::Id>(p_request.TeamId);
        if (!IsOfPlayers(own))
            return JDebug::LogError(Format("corrupted team entity with id %u", player.Get<TeamRef>().TeamId));
        // CanJoin would refuse this too, but here the case is logged and the player isn't told.
        if (MembersOf(*own) > 1) return JDebug::LogError("Error joining team: already in a team");
        // The client has said that the request is sent. Its menu may have shown an older state of the team.
        if (!CanJoin(Role(), player, team) ||
            Role().State<Refusals>().Has(playerId, p_request.TeamId, TimeHelpers::RunTicks(Role())))
            return Tell(&player, Settings().JoinRequestRefusedTerm);
        // The name for the request is taken from the player's entity in the World context. Only a
        // server with Authority over the team opens the request.
        const WorldEntity* shared = World().Find<Indices::WorldPlayerByUser>(View(player.Get<UserRef>().UserID));
        if (!shared || !shared->Has<PlayerName>() || !team->Is<Authority>()) return;

        GameEntity& pending = Game().CreateEntity();
        // The list of refusers starts empty; RefuseJoinTeamRequestHandler fills it.
        pending.Add<PendingJoinTeamRequest>({p_request.TeamId, playerId, shared->Get<PlayerName>().Value, {}});
        pending.Add<Networking::Snapshots::PrivateToTeam>({p_request.TeamId});
        // When this timer has finished, PendingJoinTeamRequestTimerOut ends the request.
        pending.Add<Times::Timer>({TimeHelpers::Now(Role()), Settings().JoinRequestDuration});
    }
};

/// It is enough when one member accepts.
struct AcceptJoinTeamRequestHandler : ATeamHandler<AcceptJoinTeamRequest> {
    void Handle(const AcceptJoinTeamRequest& p_answer, const Command& p_command) override {
        // Null also covers a second acceptance in the same tick, because the first has flagged the
        // request as Destroyed.
        GameEntity* request = RequestFor(Game(), p_command.Target(), p_answer.RequestId);
        if (!request) return;
        const auto& pending = request->Get<PendingJoinTeamRequest>();
        const GameEntity* requester = Game().Find<Indices::Id>(pending.PlayerId);
        // The request stays open here; PendingJoinTeamRequestTimerOut destroys it, as its player
        // is gone.
        if (!requester) return;
        // The command goes to the requester, not to the member who answered. JoinTeamHandler
        // checks CanJoin again, since the team may have filled up in between.
        CreateCommand<JoinTeam>(Role(), {pending.TeamId}, pending.PlayerId);
        Tell(requester, Settings().JoinRequestAcceptedTerm);
        request->Set<Destroyed>(true);
    }
};

/// A request is refused only when all members refuse it.
struct RefuseJoinTeamRequestHandler : ATeamHandler<RefuseJoinTeamRequest> {
    void Handle(const RefuseJoinTeamRequest& p_answer, const Command& p_command) override {
        const GameEntity &member = p_command.Target(), *team = TeamOf(Game(), member);
        GameEntity* request = RequestFor(Game(), member, p_answer.RequestId);
        if (!request || !IsOfPlayers(team)) return;
        // Must come before the count below, so that this member's refusal is included.
        request->Change<PendingJoinTeamRequest>([&](auto& p_open) { p_open.Refusers.Add(member.Get<Id>().Value); });
        const auto& pending = request->Get<PendingJoinTeamRequest>();
        // In a team of 3, the first two refusals stop here with 1 < 3 and 2 < 3, and the third
        // ends the request. Members on other servers count as well.
        if (std::ssize(pending.Refusers) < MembersOf(*team)) return;
        request->Set<Destroyed>(true);
        // The player is the asker here, in the same order in which JoinTeamRequestHandler looks
        // the refusal up.
        Role().State<Refusals>().Add(pending.PlayerId, pending.TeamId, TimeHelpers::RunTicks(Role()));
        Tell(Game().Find<Indices::Id>(pending.PlayerId), Settings().JoinRequestRefusedTerm);
    }
};

/// A request also ends when the player can no longer join the team.
struct PendingJoinTeamRequestTimerOut : DrovSystem {
    static constexpr auto Whom = AllOf<PendingJoinTeamRequest>();
    void Update(GameEntity& p_request) {
        const auto& pending = p_request.Get<PendingJoinTeamRequest>();
        const GameEntity* player = Game().Find<Indices::Id>(pending.PlayerId);
        // CanJoin fails when the asked team is full or gone, when the player's own team has got a
        // second member, or when the factions differ.
        if (p_request.Is<Times::TimerFinished>() || !player ||
            !CanJoin(Role(), *player, Game().Find<Indices::Id>(pending.TeamId)))
            p_request.Set<Destroyed>(true);
    }
};

// The reverse of a join request: a member asks, and the guest alone decides. Any member may
// invite.
struct InvitePlayerHandler : ATeamHandler<InvitePlayer> {
    void Handle(const InvitePlayer& p_invite, const Command& p_command) override {
        const GameEntity& host = p_command.Target();
        // Searches only the Game context of this server.
        const GameEntity* guest = Game().Find<Indices::PlayerByUser>(View(p_invite.UserId));
        if (!guest || !host.Has<TeamRef>() || !guest->Has<TeamRef>())
            return JDebug::LogWarning("One of players ref by InvitePlayer input not found");
        const GameEntity *team = TeamOf(Game(), host), *guestsTeam = TeamOf(Game(), *guest);
        if (!IsOfPlayers(team) || !IsOfPlayers(guestsTeam))
            return JDebug::LogError("Corrupted invite sender or target team entity");
        const uint32_t teamId = team->Get<Id>().Value, guestId = guest->Get<Id>().Value;
        // Invitations are found by guest, so a guest has one at a time. A repeat from the same
        // team ends silently; one from another team makes the host get the refusal below.
        const GameEntity* open = Game().Find<Indices::PlayerInvitation>(guestId);
        if (open && open->Get<PlayerInvitation>().TeamId == teamId) return;
        // No return here: CanJoin fails for the same reason, and the host is told below.
        if (MembersOf(*guestsTeam) > 1)
            JDebug::LogError("Cannot invite a player that is already in a team with other players");
        if (open) JDebug::LogWarning("Cant invite player in several teams at the same time");
        if (open || !CanJoin(Role(), *guest, team) ||
            Role().State<Refusals>().Has(teamId, guestId, TimeHelpers::RunTicks(Role())))
            // The client has said that the invitation is sent.
            return Tell(&host, Settings().CantInviteNotificationTerm, guest);

        GameEntity& invitation = Game().CreateEntity();
        // LostInvitationRemover unpacks these two ids by position, so their order must stay.
        invitation.Add<PlayerInvitation>({teamId, guestId});
        invitation.Add<Times::Lifetime>({Settings().PlayerInvitationDuration});
    }
};

/// An invitation also ends when the guest can no longer join the team.
struct LostInvitationRemover : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerInvitation>();
    // The invitation belongs to the team, not to the host, so it stays open when the host leaves
    // and others remain.
    void Update(GameEntity& p_invitation) {
        const auto [teamId, guestId] = p_invitation.Get<PlayerInvitation>();
        const GameEntity* guest = Game().Find<Indices::Id>(guestId);
        if (!guest || !CanJoin(Role(), *guest, Game().Find<Indices::Id>(teamId))) p_invitation.Set<Destroyed>(true);
    }
};

/// Ends the invitation that the player has answered. Returns the team that has invited the player, or none.
static std::optional<uint32_t> EndInvitation(GameContext& p_game, const GameEntity& p_guest) {
    // An answer carries no id; the guest's own id is enough, as a guest has one invitation at a
    // time. A second answer in the same tick finds it flagged as Destroyed and gets none.
    GameEntity* invitation = p_game.Find<Indices::PlayerInvitation>(p_guest.Get<Id>().Value);
    if (!invitation || invitation->Is<Destroyed>()) {
        JDebug::LogError("Invitation not found");
        return std::nullopt;
    }
    invitation->Set<Destroyed>(true);
    return invitation->Get<PlayerInvitation>().TeamId;
}

struct AcceptPlayerInvitationHandler : ATeamHandler<AcceptPlayerInvitation> {
    void Handle(const AcceptPlayerInvitation&, const Command& p_command) override {
        // The invitation is used up even if JoinTeamHandler then finds that the team has no place
        // left.
        if (const auto team = EndInvitation(Game(), p_command.Target()))
            CreateCommand<JoinTeam>(Role(), {*team}, p_command.Target().Get<Id>().Value);
    }
};

struct RefusePlayerInvitationHandler : ATeamHandler<RefusePlayerInvitation> {
    void Handle(const RefusePlayerInvitation&, const Command& p_command) override {
        // Here the team is the asker and the guest the asked, as in the lookup of
        // InvitePlayerHandler.
        if (const auto team = EndInvitation(Game(), p_command.Target()))
            Role().State<Refusals>().Add(*team, p_command.Target().Get<Id>().Value, TimeHelpers::RunTicks(Role()));
    }
};

/// The next tick gives the player a team of its own.
struct LeaveTeamHandler : ATeamHandler<LeaveTeam> {
    void Handle(const LeaveTeam&, const Command& p_command) override {
        GameEntity& leaver = p_command.Target();
        if (!leaver.Is<Authority>() || !leaver.Has<TeamRef>() || !leaver.Has<TeamNameRef>()) return;
        // Kept for the message below, because TeamRef is removed first.
        const uint32_t team = leaver.Get<TeamRef>().TeamId;
        // Both references must go. If the name stayed, TeamRefUpdater would put the player back
        // into the old team.
        leaver.Remove<TeamRef>();
        leaver.Remove<TeamNameRef>();
        if (!leaver.Has<UserRef>() || !leaver.Has<PlayerName>()) return;
        NotifyTeam(Role(), team, Settings().PlayerLeftNotificationTerm, leaver.Get<PlayerName>().Value);
    }
};

// The last step of both ways into a team, an accepted request and an accepted invitation. All
// conditions are tested again, since time has passed since the question.
struct JoinTeamHandler : ATeamHandler<JoinTeam> {
    void Handle(const JoinTeam& p_join, const Command& p_command) override {
        GameEntity& joiner = p_command.Target();
        if (!joiner.Has<PlayerName>() || !joiner.Has<UserRef>() || !joiner.Is<Authority>()) return;
        if (!IsOfPlayers(TeamOf(Game(), joiner)))
            return JDebug::LogError(Format("Corrupted team entity with id %u", joiner.GetOrDefault<TeamRef>().TeamId));
        GameEntity* team = Game().Find<Indices::Id>(p_join.TeamId);
        if (!CanJoin(Role(), joiner, team)) return;
        const Text& name = joiner.Get<PlayerName>().Value;
        // The id finds the team on this server, and the name finds it on all servers. They must
        // change together, because TeamRefUpdater sets the id again from the name.
        joiner.Replace<TeamRef>({p_join.TeamId});
        joiner.Replace<TeamNameRef>({team->Get<Team>().Name});
        // Others may join in the same tick, and must not overfill the team.
        team->Change<TeamPlayers>([&](auto& p_members) {
            // With 4 places and 3 members, the first joiner makes the list 4 long, and the second
            // then fails in CanJoin with 4 < 4.
            p_members.PlayersData.Add({joiner.Get<UserRef>().UserID, name});
        });
        Tell(&joiner, Settings().YouJoinedNotificationTerm);
        // The joiner is left out, having just got a message of its own.
        NotifyTeam(Role(), p_join.TeamId, Settings().PlayerJoinedNotificationTerm, name, &joiner);
    }
};

}

SCHEDULED(Teams::JoinTeamRequestHandler)
SCHEDULED(Teams::AcceptJoinTeamRequestHandler)
SCHEDULED(Teams::RefuseJoinTeamRequestHandler)
SCHEDULED(Teams::PendingJoinTeamRequestTimerOut)
SCHEDULED(Teams::InvitePlayerHandler)
SCHEDULED(Teams::LostInvitationRemover)
SCHEDULED(Teams::AcceptPlayerInvitationHandler)
SCHEDULED(Teams::RefusePlayerInvitationHandler)
SCHEDULED(Teams::LeaveTeamHandler)
SCHEDULED(Teams::JoinTeamHandler)
