// Sends inputs. An input that must be there in its tick is always sent several times: once we knew that it is lost, it
// would be too late to send it again. An input that must arrive is sent once, and the transport repeats it until it has
// arrived. When a client makes such an input without a connection, or while its server is silent, the input waits here.
#pragma once
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "ecs/Component.h"
#include "net/inputs/NetworkPeerResolver.h"

namespace Drovix::Networking {

/// Any thread may queue; the main thread sends.
class InputSender {
public:
    InputSender(NetworkPeerResolver& p_peers, bool p_isClient) : m_peers(p_peers), m_isClient(p_isClient) {}

    /// Sends an input that runs when it arrives, in so many updates.
    void SendWithoutTick(uint16_t p_key, AnyComponent p_data, uint16_t p_to, int p_times);
    /// Sends the same bytes in so many updates. `PlayerMovements` lists inputs that share a datagram.
    void SendRepeatedly(uint16_t p_key, AnyComponent p_data, uint16_t p_to, uint32_t p_tick, int p_times);
    void Forward(uint16_t p_from, uint16_t p_to, uint16_t p_key, Packet p_packet);

    void Update();
    /// Sends only inputs that belong to no tick. A client does that after each tick: its pings and receipts of
    /// snapshots must not wait for the next one.
    void SendUnticked();
    /// Reliable inputs that found no connection, or a silent one, are kept. The next update sends them, unless the
    /// server is still silent. Main thread.
    void SendKept();
    /// The connection of a silent server may be dead: inputs that are sent to it would be lost. Main thread.
    void SetServerSilent(bool p_isSilent) { m_isServerSilent = p_isSilent; }
    void ForgetKept();
    /// Main thread.
    void Clear();

private:
    struct Outgoing {
        PacketInfos Header;  // its source and target are those of the route
        AnyComponent Data = {};
        std::optional<Packet> Bytes = {};  // made when the input is first sent
        int TimesLeft = 1;
    };

    static bool TryBatch(Outgoing& p_batch, const AnyComponent& p_movement);
    void Send(Outgoing& p_input);
    void Keep(const Outgoing& p_input);
    void SendAll(std::vector<Outgoing>& p_inputs);

    NetworkPeerResolver& m_peers;
    const bool m_isClient;
    bool m_isServerSilent = false;
    std::mutex m_lock;
    std::vector<Outgoing> m_queued;   // under the lock
    std::vector<Outgoing> m_sending;  // the newest first
    std::vector<Outgoing> m_unticked;
    std::vector<Outgoing> m_kept;
    std::vector<std::shared_ptr<Peer>> m_receivers;
};

}
