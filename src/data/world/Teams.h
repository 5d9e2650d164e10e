/*
 * Describes teams, the ways into and out of them, and the menus and notifications around them. A
 * player gets in by one of two paths. Either the player sends JoinTeamRequest, which is kept as a
 * PendingJoinTeamRequest until a member accepts, or a member sends InvitePlayer, which is kept as
 * a PlayerInvitation until the invited player answers. After an acceptance both paths end in the
 * server's JoinTeam. Membership shows on the team as TeamPlayers and on the player as TeamRef and
 * TeamNameRef, so a change of team concerns both sides.
 */
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Values.h"

namespace Drovix::Teams {

struct Team {
    // Identifies the team across servers, through TeamNameRef. Indices::Team expects one team per
    // name.
    Text Name;
};
FIELDS(Team, Name)
COMPONENT(Team, .Game = {491}, .Key = 178, .InBackup = true)

struct TeamPlayerData {
    Text UserId;
    Text DisplayName;
    // Compares both fields. The same UserId with the names "Ann" and "Bob" gives two unequal
    // values, so to find a member whose name may have changed, compare UserId alone.
    friend bool operator==(const TeamPlayerData&, const TeamPlayerData&) = default;
};
FIELDS(TeamPlayerData, UserId, DisplayName)

struct TeamPlayers {
    Set<TeamPlayerData> PlayersData;
};
FIELDS(TeamPlayers, PlayersData)
COMPONENT(TeamPlayers, .Game = {.Number = 493, .Changed = 656}, .Key = 179, .InBackup = true)

/// The team's entity on this server.
struct TeamRef {
    // An entity's number means something on this server only, so this component, unlike
    // TeamNameRef, has no World row and isn't shared.
    uint32_t TeamId = 0;
};
FIELDS(TeamRef, TeamId)
COMPONENT(TeamRef, .Game = {.Number = 494, .Changed = 657, .Removed = 658}, .Key = 180, .InBackup = true)

/// The name of the player's team, by which all servers know it.
struct TeamNameRef {
    // Indices::Team leads from this name to the team's entity here.
    Text TeamName;
};
FIELDS(TeamNameRef, TeamName)
COMPONENT(TeamNameRef, .Game = {492}, .World = {17}, .InBackup = true, .IsShared = true)

struct LookingForTeammates {};
FIELDS(LookingForTeammates)
COMPONENT(LookingForTeammates, .Game = {488}, .Key = 175, .InBackup = true)

/// A request to join a team, on an entity of its own. One refusal doesn't end it: another member may still accept.
struct PendingJoinTeamRequest {
    uint32_t TeamId = 0;
    uint32_t PlayerId = 0;
    Text PlayerDisplayName;
    // Being a set, it holds a member who refuses twice only once.
    Set<uint32_t> Refusers;
};
FIELDS(PendingJoinTeamRequest, TeamId, PlayerId, PlayerDisplayName, Refusers)
COMPONENT(PendingJoinTeamRequest, .Game = {489}, .Key = 176, .InBackup = true)

/// An invitation to a team. Each invited player has an entity for it.
struct PlayerInvitation {
    uint32_t TeamId = 0;
    // Indices::PlayerInvitation is keyed by this field, with one invitation per player.
    uint32_t PlayerId = 0;
};
FIELDS(PlayerInvitation, TeamId, PlayerId)
COMPONENT(PlayerInvitation, .Game = {490}, .Key = 177, .InBackup = true)

struct TeamConfigComponent {
    int32_t PlayersPerTeam = 0;
    Times::Duration PlayerInvitationDuration;
    Times::Duration MatchmakingDuration;
    Times::Duration JoinRequestDuration;
    LocalizedString JoinRequestNotificationTerm;
    LocalizedString JoinRequestRefusedTerm;
    LocalizedString JoinRequestAcceptedTerm;
    LocalizedString PlayerInvitationNotificationTerm;
    LocalizedString CantInviteNotificationTerm;
    LocalizedString MatchmakingFailedNotificationTerm;
    LocalizedString LeaveConfirmationTerm;
    LocalizedString PlayerJoinedNotificationTerm;
    LocalizedString PlayerLeftNotificationTerm;
    LocalizedString YouJoinedNotificationTerm;
    LocalizedString YouLeftNotificationTerm;
    LocalizedString MatchmakingOpenNotificationTerm;
    LocalizedString MatchmakingClosedNotificationTerm;
};
FIELDS(TeamConfigComponent, PlayersPerTeam, PlayerInvitationDuration, MatchmakingDuration, JoinRequestDuration,
       JoinRequestNotificationTerm, JoinRequestRefusedTerm, JoinRequestAcceptedTerm, PlayerInvitationNotificationTerm,
       CantInviteNotificationTerm, MatchmakingFailedNotificationTerm, LeaveConfirmationTerm,
       PlayerJoinedNotificationTerm, PlayerLeftNotificationTerm, YouJoinedNotificationTerm, YouLeftNotificationTerm,
       MatchmakingOpenNotificationTerm, MatchmakingClosedNotificationTerm)
COMPONENT(TeamConfigComponent, .Config = {43}, .IsUnique = true)

WIRE_STRUCT(TeamPlayerData)

}

namespace Drovix::Teams::Inputs {

struct JoinTeamRequest {
    uint32_t TeamId = 0;
};
FIELDS(JoinTeamRequest, TeamId)
COMPONENT(JoinTeamRequest, .Commands = {155}, .Key = 328)
INPUT(JoinTeamRequest, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct AcceptJoinTeamRequest {
    // The entity that carries the PendingJoinTeamRequest, not the team or the player: a team can
    // have several requests at once.
    uint32_t RequestId = 0;
};
FIELDS(AcceptJoinTeamRequest, RequestId)
COMPONENT(AcceptJoinTeamRequest, .Commands = {151}, .Key = 325)
INPUT(AcceptJoinTeamRequest, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct RefuseJoinTeamRequest {
    uint32_t RequestId = 0;
};
FIELDS(RefuseJoinTeamRequest, RequestId)
COMPONENT(RefuseJoinTeamRequest, .Commands = {157}, .Key = 330)
INPUT(RefuseJoinTeamRequest, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct InvitePlayer {
    // A user's id is text, so .Bytes is 256 here, against 16 for the inputs that carry a number or
    // nothing.
    Text UserId;
};
FIELDS(InvitePlayer, UserId)
COMPONENT(InvitePlayer, .Commands = {153}, .Key = 327)
INPUT(InvitePlayer, .From = Player, .PerTick = 4, .Bytes = 256, .MustArrive = true)

struct AcceptPlayerInvitation {};
// Needs no id: the sender has at most one invitation in Indices::PlayerInvitation, and that is the
// one meant.
FIELDS(AcceptPlayerInvitation)
COMPONENT(AcceptPlayerInvitation, .Commands = {152}, .Key = 326)
INPUT(AcceptPlayerInvitation, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct RefusePlayerInvitation {};
FIELDS(RefusePlayerInvitation)
COMPONENT(RefusePlayerInvitation, .Commands = {158}, .Key = 331)
INPUT(RefusePlayerInvitation, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

/// Moves a player into a team. Only servers make it, after somebody has accepted.
struct JoinTeam {
    uint32_t TeamId = 0;
};
// Has no INPUT row, unlike LeaveTeam, because clients don't send it. With one, a player could
// enter a team without anybody's acceptance.
FIELDS(JoinTeam, TeamId)
COMPONENT(JoinTeam, .Commands = {154})

struct LeaveTeam {};
FIELDS(LeaveTeam)
COMPONENT(LeaveTeam, .Commands = {156}, .Key = 329)
INPUT(LeaveTeam, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct JoinTeamRequestNotification {
    // Links the notification to its request. Indices::JoinTeamRequestNotification finds it by this
    // number, for instance when the request is over.
    uint32_t RequestId = 0;
};
FIELDS(JoinTeamRequestNotification, RequestId)
COMPONENT(JoinTeamRequestNotification, .UI = {132})

struct PlayerInvitationNotification {};
// Is unique and carries no id, whereas notifications of join requests can stand side by side, one
// per request.
FIELDS(PlayerInvitationNotification)
COMPONENT(PlayerInvitationNotification, .UI = {133}, .IsUnique = true)

}

namespace Drovix::Teams::UI {

struct TeamMenu {};
FIELDS(TeamMenu)
COMPONENT(TeamMenu, .UI = {134}, .IsUnique = true)

/// The menu in which a player looks for a team.
struct TeamResearchMenu {};
FIELDS(TeamResearchMenu)
COMPONENT(TeamResearchMenu, .UI = {135}, .IsUnique = true)

}

namespace Drovix::Teams::UI::Inputs {

// The commands that open menus have no INPUT row: they aren't messages from a client to the
// server.
struct OpenTeamMenu {};
FIELDS(OpenTeamMenu)
COMPONENT(OpenTeamMenu, .Commands = {159})

struct OpenTeamResearchMenu {};
FIELDS(OpenTeamResearchMenu)
COMPONENT(OpenTeamResearchMenu, .Commands = {160})

}

namespace Drovix::Indices {

// Team has no field for its faction, so no member can serve as the key here; a rule supplies it.
struct TeamsByFaction : ManyByRule<uint32_t, In::Game> {};
// The member's name must start with Teams:: because the bare name would mean the index that is
// being declared.
struct PendingJoinTeamRequest : Many<&Teams::PendingJoinTeamRequest::TeamId, In::Game> {};
struct PlayerInvitation : One<&Teams::PlayerInvitation::PlayerId, In::Game> {};
struct Team : One<&Teams::Team::Name, In::Game> {};
// Leads from a team's entity to all entities that refer to it, hence Many.
struct TeamRef : Many<&Teams::TeamRef::TeamId, In::Game> {};
struct JoinTeamRequestNotification : One<&Teams::Inputs::JoinTeamRequestNotification::RequestId, In::UI> {};

}
