/*
 * Turns the counters of a NetworkManager into components, then into a history. The injector copies
 * the counters into NetworkStats and NetworkProviderStats and resets them, so each copy covers the
 * time since the previous one. The historic updater pushes the NetworkStats values into one ring
 * per counter, which stays with the entity from tick to tick.
 */
#include "net/transport/NetworkStatsSystems.h"

#include "core/loop/GameUpdate.h"
#include "core/systems/Scheduled.h"
#include "net/transport/NetworkManager.h"

namespace Drovix::Networking {

namespace {

// Each field gets a ring of its own, sized by the tick rate: at 30 ticks per second, 30.
NetworkStatsHistoric MakeHistoric() {
    const auto ticksPerSecond = static_cast<int32_t>(GameUpdate::Instance()->TargetTickRate());
    NetworkStatsHistoric historic;
    ForEachField(historic, [&](const char*, auto& p_ring) {
        p_ring = std::make_shared<Collections::Historic<int64_t>>(ticksPerSecond);
    });
    return historic;
}

}

void NetworkStatsInjector::Update(NetworkEntity& p_entity) {
    const std::shared_ptr<NetworkManager> manager = p_entity.Get<NetworkHolder>().NetworkManager;
    const NetworkStatsCounters* counters = manager ? manager->Statistics() : nullptr;
    if (!counters) return;
    p_entity.Replace<NetworkStats>({.NbBytesReceived = counters->NbBytesReceived(),
                                    .NbBytesSent = counters->NbBytesSent(),
                                    .NbPacketsReceived = counters->NbPacketsReceived(),
                                    .NbPacketsSent = counters->NbPacketsSent(),
                                    .NbFragmentReceived = counters->NbFragmentReceived(),
                                    .NbFragmentSent = counters->NbFragmentSent()});
    p_entity.Replace<NetworkProviderStats>({manager->GetBytesReceived(), manager->GetBytesSent()});
    // Must come after both replaces, because it clears the manager's counters and the provider's
    // too.
    manager->ResetStats();
}

void NetworkStatsHistoricUpdater::Update(NetworkEntity& p_entity) {
    const NetworkStats& stats = p_entity.Get<NetworkStats>();
    // The copy shares its rings with the component, since the fields are shared pointers. So the
    // pushes below reach the stored history, and const protects only the pointers. New rings are
    // made only on the first update.
    const NetworkStatsHistoric historic =
        p_entity.Has<NetworkStatsHistoric>() ? p_entity.Get<NetworkStatsHistoric>() : MakeHistoric();
    historic.NbBytesReceived->Push(stats.NbBytesReceived);
    historic.NbBytesSent->Push(stats.NbBytesSent);
    historic.NbPacketsReceived->Push(stats.NbPacketsReceived);
    historic.NbPacketsSent->Push(stats.NbPacketsSent);
    historic.NbFragmentReceived->Push(stats.NbFragmentReceived);
    historic.NbFragmentSent->Push(stats.NbFragmentSent);
    // The component is replaced although it has the same rings, because listeners only hear of a replace.
    p_entity.Replace<NetworkStatsHistoric>(historic);
}

}

SCHEDULED(Networking::NetworkStatsInjector)
SCHEDULED(Networking::NetworkStatsHistoricUpdater)
