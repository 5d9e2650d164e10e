/*
 * Turns team news into server notifications: NotifyTeam goes through the team's players on this
 * server and hands each to Notify, which needs a client reference to address the notice.
 */
#include "gameplay/world/teams/TeamsUtil.h"

#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "gameplay/common/NotificationsUtil.h"

namespace Drovix::Teams {

void Notify(Contexts& p_server, const GameEntity* p_player, const LocalizedString& p_term, const Text& p_member) {
    using Drovix::UI::Notifications::NotificationConfigComponent;
    // Null is allowed, so callers can pass a failed lookup.
    const auto* client = p_player ? p_player->TryGet<Networking::NetworkClientRef>() : nullptr;
    if (!client) return;
    NotificationsUtil::Notice notice{p_term, p_server.config.Unique<NotificationConfigComponent>().ServerDefaultColor};
    // The variable is set only when a member is named.
    if (p_member) notice.Variables = {"TEAM_MEMBER", p_member};
    NotificationsUtil::CreateServerNotification(p_server, notice, client->Id);
}

void NotifyTeam(Contexts& p_server, uint32_t p_teamId, const LocalizedString& p_term, const Text& p_member,
                const GameEntity* p_except) {
    for (const GameEntity& member : p_server.game.Find<Indices::PlayersByTeam>(p_teamId))
        if (&member != p_except) Notify(p_server, &member, p_term, p_member);
}

}
