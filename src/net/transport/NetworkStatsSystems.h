// In each tick the counters of the network managers become components, for tools that show the traffic.
#pragma once
#include "core/systems/DrovSystem.h"
#include "data/net/Connections.h"
#include "data/net/Statistics.h"

namespace Drovix::Networking {

/// The traffic of the last tick. A manager without counters leaves its entity as it is.
struct NetworkStatsInjector : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkHolder>();
    void Update(NetworkEntity& p_entity);
};

/// Keeps the traffic of the last second, with one value for each tick. Runs after the injector.
struct NetworkStatsHistoricUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkStats>();
    void Update(NetworkEntity& p_entity);
};

}
