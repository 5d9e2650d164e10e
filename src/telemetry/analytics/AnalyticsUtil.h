// How something is reported: an entity of the role's Analytics context with one event or trait. The senders make a
// request of it and destroy it. Main thread only.
#pragma once
#include "core/systems/Contexts.h"
#include "data/world/Users.h"

namespace Drovix::Analytics {

/// On a client: about whoever is signed in when it is sent.
template <class TEvent>
void Report(Contexts& p_client, TEvent p_event = {}) {
    p_client.analytics.CreateEntity().Add<TEvent>(std::move(p_event));
}

/// On a server.
template <class TEvent>
void ReportOf(Contexts& p_server, const Text& p_userId, TEvent p_event = {}) {
    AnalyticsEntity& entity = p_server.analytics.CreateEntity();
    entity.Add<Users::UserRef>({p_userId});
    entity.Add<TEvent>(std::move(p_event));
}
/// Nothing for null, and for what is no user: a minion, a turret.
template <class TEvent>
void ReportOf(Contexts& p_server, const GameEntity* p_player, TEvent p_event = {}) {
    if (p_player && p_player->Has<Users::UserRef>())
        ReportOf(p_server, p_player->Get<Users::UserRef>().UserID, std::move(p_event));
}

namespace AnalyticsUtil {

/// Through the whole first run of an installation.
bool IsFreshInstall();
/// Its connection to this server says so.
bool IsBotClient(Contexts& p_server, const Text& p_userId);

struct Traffic {
    int64_t Received = 0, Sent = 0;  ///< kilobytes
};
/// Over the time that the role's statistics remember; none without them.
std::optional<Traffic> RecentTraffic(Contexts& p_role);

}

}
