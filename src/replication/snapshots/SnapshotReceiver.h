#pragma once
#include <functional>

#include "net/transport/Plugin.h"
#include "replication/snapshots/SnapshotProgress.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking::Snapshots {

/// Receives the snapshots on the connection of a client or relay to its server. It completes each snapshot from its
/// reference, stores it for the applier, and acknowledges it. All of this runs on the transport's thread. If it throws,
/// the network manager logs the error.
class SnapshotReceiver final : public TaggedMessagePlugin {
public:
    using Acknowledge = std::function<void(uint32_t p_tick)>;

    SnapshotReceiver(Contexts& p_role, Acknowledge p_acknowledge);

    /// Makes a receiver that sends acknowledgements through the role's input service.
    static std::shared_ptr<Plugin> Make(Contexts& p_role);

    void ConnectionClosed(Peer&) override;
    void Stop() override;

private:
    void MessageReceivedWithTag(Peer&, const Packet& p_packet) override;
    bool Store(const Inputs::SnapshotInputMessage& p_message);

    const std::shared_ptr<SnapshotProgress> m_progress;
    const Acknowledge m_acknowledge;
    const size_t m_maxBodySize;
};

}
