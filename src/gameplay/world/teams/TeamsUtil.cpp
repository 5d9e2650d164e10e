#include "gameplay/world/teams/TeamsUtil.h"

#include "data/net/Connections.h"
#include "gameplay/common/NotificationsUtil.h"

namespace Drovix::Teams {

void Notify(Contexts& p_server, const GameEntity* p_player, const LocalizedString& p_term, const Text& p_member) {
    using Drovix::UI::Notifications::NotificationConfigComponent;
    const auto* client = p_player ? p_player->TryGet<Networking::NetworkClientRef>() : nullptr;
    if (!client) return;
    NotificationsUtil::Notice notice{p_term, p_server.config.Unique<NotificationConfigComponent>().ServerDefaultColor};
    if (p_member) notice.Variables = {"TEAM_MEMBER", p_member};
    NotificationsUtil::CreateServerNotification(p_server, notice, client->Id);
}

}
