#include "gameplay/world/teams/TeamsUtil.h"

#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Episodes.h"
#include "data/world/LastTeam.h"
#include "gameplay/common/NotificationsUtil.h"

namespace Drovix::Teams {

bool IsInvited(GameContext& p_game, const GameEntity& p_player, uint32_t p_teamId) {
    const GameEntity* open = p_game.Find<Indices::PlayerInvitation>(p_player.Get<Id>().Value);
    return open && open->Get<PlayerInvitation>().TeamId == p_teamId;
}

/// True when a host and the guest were in one team in their last match. Only such an invitation keeps players out of a
/// match until it is answered. Otherwise, strangers could keep somebody out of all matches with one invitation after
/// another.
static bool IsOfFriends(GameContext& p_game, const GameEntity& p_invitation) {
    const auto [team, guestId] = p_invitation.Get<PlayerInvitation>();
    const GameEntity* guest = p_game.Find<Indices::Id>(guestId);
    if (!guest || !guest->Has<LastTeam>() || guest->Has<Players::PlayerDisconnected>()) return false;
    for (const GameEntity& host : p_game.Find<Indices::PlayersByTeam>(team))
        if (host.Has<LastTeam>() && host.Get<LastTeam>().Name == guest->Get<LastTeam>().Name) return true;
    return false;
}

bool AwaitsFriend(GameContext& p_game, const GameEntity& p_player) {
    const GameEntity* own = p_game.Find<Indices::PlayerInvitation>(p_player.Get<Id>().Value);
    if (own && IsOfFriends(p_game, *own)) return true;
    for (const GameEntity& open : p_game.Find<Indices::InvitationsOfTeam>(p_player.GetOrDefault<TeamRef>().TeamId))
        if (IsOfFriends(p_game, open)) return true;
    return false;
}

const GameEntity* FriendsWhoWait(GameContext& p_game, const GameEntity& p_team) {
    std::optional<uint32_t> host;
    for (const GameEntity& guest : p_game.Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value)) {
        const GameEntity* open = p_game.Find<Indices::PlayerInvitation>(guest.Get<Id>().Value);
        if (!open || !IsOfFriends(p_game, *open)) return nullptr;
        const uint32_t team = open->Get<PlayerInvitation>().TeamId;
        if (host.value_or(team) != team) return nullptr;
        host = team;
    }
    const GameEntity* team = host ? p_game.Find<Indices::Id>(*host) : nullptr;
    return team && team->Has<Episodes::InWaitingLine>() ? team : nullptr;
}

bool HasRequested(GameContext& p_game, const GameEntity& p_player, uint32_t p_teamId) {
    for (const GameEntity& request : p_game.Find<Indices::PendingJoinTeamRequest>(p_teamId))
        if (request.Get<PendingJoinTeamRequest>().PlayerId == p_player.Get<Id>().Value) return true;
    return false;
}

void Notify(Contexts& p_server, const GameEntity* p_player, const LocalizedString& p_term, const Text& p_member) {
    using Drovix::UI::Notifications::NotificationConfigComponent;
    const auto* client = p_player ? p_player->TryGet<Networking::NetworkClientRef>() : nullptr;
    if (!client) return;
    NotificationsUtil::Notice notice{p_term, p_server.config.Unique<NotificationConfigComponent>().ServerDefaultColor};
    if (p_member) notice.Variables = {"TEAM_MEMBER", p_member};
    NotificationsUtil::CreateServerNotification(p_server, notice, client->Id);
}

void NotifyTeam(Contexts& p_server, uint32_t p_teamId, const LocalizedString& p_term, const Text& p_member,
                const GameEntity* p_except) {
    for (const GameEntity& member : p_server.game.Find<Indices::PlayersByTeam>(p_teamId))
        if (&member != p_except) Notify(p_server, &member, p_term, p_member);
}

}
