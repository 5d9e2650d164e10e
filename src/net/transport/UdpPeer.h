// A connection of the UDP transport, and the requests of other threads to the transport's thread.
#pragma once
#include <enet/enet.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "net/transport/Peer.h"
#include "net/transport/Sockets.h"

namespace Drovix::Networking::Udp {

struct ENetPacketDeleter {
    void operator()(ENetPacket* p_packet) const { enet_packet_destroy(p_packet); }
};
using ENetPacketPointer = std::unique_ptr<ENetPacket, ENetPacketDeleter>;

/// Any thread may post requests; the transport's thread takes them. Peers hold this object, so it may live longer than
/// the transport. Then it accepts no more requests.
class TransportRequests {
public:
    enum class EKind : uint8_t { Send, Open, Disconnect, Refuse, LoggedIn };
    struct Request {
        EKind Kind;
        int32_t PeerId;
        uint16_t Slot;  ///< of the peer in the library's table
        PacketMode Mode = {};
        Engine::PooledVector<uint8_t> Bytes = {};  ///< to be sent
    };

    void Post(Request p_request);
    /// Moves all requests, in order, into an empty list.
    void Take(std::vector<Request>& p_requests);
    void Close();
    bool IsClosed() const;

    /// The transport's thread calls this before it sleeps. After that the next request wakes it.
    bool MaySleep();
    int WakeHandle() const { return m_wake.Handle(); }
    void Awoken() { m_wake.Clear(); }

private:
    mutable std::mutex m_lock;
    std::vector<Request> m_requests;
    bool m_isClosed = false;
    bool m_isAsleep = false;
    WakeSignal m_wake;
};

class UdpPeer final : public IPeer {
public:
    /// A client sends some ten messages in a tick, and each counts as a datagram. Many more would only take the
    /// transport's time from the others, so their sender loses its connection.
    static constexpr Pace DATAGRAMS_OF_PLAYER = {4000, 1500};
    /// With all headers, such a datagram fits every network path, even tunnels with 1,280 bytes.
    static constexpr int32_t MAX_PAYLOAD_SIZE = 1200;

    UdpPeer(int32_t p_id, uint16_t p_slot, EClientType p_clientType, const Endpoint& p_remote,
            std::shared_ptr<TransportRequests> p_requests);

    int32_t Id() const override { return m_id; }
    float Lifetime() const override;
    EClientType ClientType() const override { return m_clientType; }
    uint32_t Address() const override { return CallerAt(AddressOf(m_remote)); }
    std::string AddressText() const override { return ToString(m_remote); }
    float RoundTrip() const override { return static_cast<float>(m_roundTripMs) / 1000; }
    int32_t GetMaxPayloadSize(PacketMode) const override { return MAX_PAYLOAD_SIZE; }
    void Send(PacketMode p_mode, const Packet& p_packet) override;
    void Disconnect() override { Post(TransportRequests::EKind::Disconnect); }
    void Refuse() override { Post(TransportRequests::EKind::Refuse); }
    void LoggedIn() override { Post(TransportRequests::EKind::LoggedIn); }

    /// From now on the peer's datagrams are handed over.
    void Open() { Post(TransportRequests::EKind::Open); }
    const Endpoint& Remote() const { return m_remote; }
    void NoteRoundTrip(uint32_t p_milliseconds) { m_roundTripMs = p_milliseconds; }

private:
    void Post(TransportRequests::EKind p_kind, PacketMode p_mode = {}, std::span<const uint8_t> p_bytes = {});

    int32_t m_id;
    uint16_t m_slot;
    EClientType m_clientType;
    Endpoint m_remote;
    double m_startTime;
    std::atomic<uint32_t> m_roundTripMs = 0;
    std::shared_ptr<TransportRequests> m_requests;
};

}
