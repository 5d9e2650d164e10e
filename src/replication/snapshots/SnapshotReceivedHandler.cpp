#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "net/commands/CommandHandler.h"
#include "replication/snapshots/SnapshotProgress.h"

namespace Drovix::Networking::Snapshots {

/// Notes on each connection the newest snapshot that it has acknowledged. The next delta is based on that snapshot.
struct SnapshotReceivedHandler final : CommandHandler<SnapshotReceived> {
    void Handle(const SnapshotReceived& p_received, const Command& p_command) override {
        // Ignore a tick from the future: it would stay the newest one, and all correct acknowledgements would be
        // ignored.
        if (!p_command.Source || p_received.Tick > Role().State<SnapshotProgress>().MirrorTick) return;
        NetworkEntity* connection = Network().Find<Indices::NetworkClientId>(*p_command.Source);
        // The clients of a relay get their snapshots from the relay.
        if (!connection || connection->Is<IndirectConnection>()) return;
        const auto* newest = connection->TryGet<SnapshotReceived>();
        if (!newest || newest->Tick < p_received.Tick) connection->Replace<SnapshotReceived>(p_received);
    }
};
}

SCHEDULED(Networking::Snapshots::SnapshotReceivedHandler)
