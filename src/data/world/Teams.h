#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Values.h"

namespace Drovix::Teams {

struct Team {
    Text Name;
};
FIELDS(Team, Name)

struct TeamPlayerData {
    Text UserId;
    Text DisplayName;
    friend bool operator==(const TeamPlayerData&, const TeamPlayerData&) = default;
};
FIELDS(TeamPlayerData, UserId, DisplayName)

struct TeamPlayers {
    Set<TeamPlayerData> PlayersData;
};
FIELDS(TeamPlayers, PlayersData)

/// The team's entity on this server.
struct TeamRef {
    uint32_t TeamId = 0;
};
FIELDS(TeamRef, TeamId)

/// The same team as every server knows it.
struct TeamNameRef {
    Text TeamName;
};
FIELDS(TeamNameRef, TeamName)

struct LookingForTeammates {};
FIELDS(LookingForTeammates)

/// An entity of its own. One refusal doesn't end it: another member may still accept.
struct PendingJoinTeamRequest {
    uint32_t TeamId = 0;
    uint32_t PlayerId = 0;
    Text PlayerDisplayName;
    Set<uint32_t> Refusers;
};
FIELDS(PendingJoinTeamRequest, TeamId, PlayerId, PlayerDisplayName, Refusers)

/// An entity of its own, one for each invited player.
struct PlayerInvitation {
    uint32_t TeamId = 0;
    uint32_t PlayerId = 0;
};
FIELDS(PlayerInvitation, TeamId, PlayerId)

struct TeamConfigComponent {
    int32_t PlayersPerTeam = 0;
    Times::Duration PlayerInvitationDuration;
    Times::Duration MatchmakingDuration;
    Times::Duration JoinRequestDuration;
    LocalizedString JoinRequestNotificationTerm;
    LocalizedString JoinRequestRefusedTerm;
    LocalizedString JoinRequestAcceptedTerm;
    LocalizedString PlayerInvitationNotificationTerm;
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
       MatchmakingFailedNotificationTerm, LeaveConfirmationTerm, PlayerJoinedNotificationTerm,
       PlayerLeftNotificationTerm, YouJoinedNotificationTerm, YouLeftNotificationTerm, MatchmakingOpenNotificationTerm,
       MatchmakingClosedNotificationTerm)

IN_BACKUP(Team, TeamPlayers, TeamRef, TeamNameRef, LookingForTeammates, PendingJoinTeamRequest, PlayerInvitation)
IN_SHARED_STATE(TeamNameRef)
WIRE_STRUCT(TeamPlayerData)

}

namespace Drovix::Teams::Inputs {

struct JoinTeamRequest {
    uint32_t TeamId = 0;
};
FIELDS(JoinTeamRequest, TeamId)

struct AcceptJoinTeamRequest {
    uint32_t RequestId = 0;
};
FIELDS(AcceptJoinTeamRequest, RequestId)

struct RefuseJoinTeamRequest {
    uint32_t RequestId = 0;
};
FIELDS(RefuseJoinTeamRequest, RequestId)

struct InvitePlayer {
    Text UserId;
};
FIELDS(InvitePlayer, UserId)

struct AcceptPlayerInvitation {};
FIELDS(AcceptPlayerInvitation)

struct RefusePlayerInvitation {};
FIELDS(RefusePlayerInvitation)

/// Made by servers only, once somebody has accepted.
struct JoinTeam {
    uint32_t TeamId = 0;
};
FIELDS(JoinTeam, TeamId)

struct LeaveTeam {};
FIELDS(LeaveTeam)

struct JoinTeamRequestNotification {
    uint32_t RequestId = 0;
};
FIELDS(JoinTeamRequestNotification, RequestId)

struct PlayerInvitationNotification {};
FIELDS(PlayerInvitationNotification)

}

namespace Drovix::Teams::UI {

struct TeamMenu {};
FIELDS(TeamMenu)

/// Where a player looks for a team.
struct TeamResearchMenu {};
FIELDS(TeamResearchMenu)

}

namespace Drovix::Teams::UI::Inputs {

struct OpenTeamMenu {};
FIELDS(OpenTeamMenu)

struct OpenTeamResearchMenu {};
FIELDS(OpenTeamResearchMenu)

}
