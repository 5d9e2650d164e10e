// To report something, put an event or a trait on a new entity of the role's Analytics context; these functions do so.
// The senders make a request from it, and destroy the entity. Main thread only.
#pragma once
#include "core/systems/Contexts.h"
#include "data/world/Users.h"

namespace Drovix::Analytics {

/// Reports an event of a client. It is about the user who is signed in when it is sent.
template <class TEvent>
void Report(Contexts& p_client, TEvent p_event = {}) {
    p_client.analytics.CreateEntity().Add<TEvent>(std::move(p_event));
}

/// Reports an event about a user on a server.
template <class TEvent>
void ReportOf(Contexts& p_server, const Text& p_userId, TEvent p_event = {}) {
    AnalyticsEntity& entity = p_server.analytics.CreateEntity();
    entity.Add<Users::UserRef>({p_userId});
    entity.Add<TEvent>(std::move(p_event));
}
/// Does nothing for null, and for entities without a user, such as minions and turrets.
template <class TEvent>
void ReportOf(Contexts& p_server, const GameEntity* p_player, TEvent p_event = {}) {
    if (p_player && p_player->Has<Users::UserRef>())
        ReportOf(p_server, p_player->Get<Users::UserRef>().UserID, std::move(p_event));
}

namespace AnalyticsUtil {

/// True during the whole first run of an installation.
bool IsFreshInstall();
/// True when the user's connection to this server is a bot's.
bool IsBotClient(Contexts& p_server, const Text& p_userId);

struct Traffic {
    int64_t Received = 0, Sent = 0;  ///< kilobytes
};
/// The traffic of the time that the role's statistics cover; none without statistics.
std::optional<Traffic> RecentTraffic(Contexts& p_role);

}

}
