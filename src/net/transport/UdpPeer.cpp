#include "net/transport/UdpPeer.h"

#include <utility>

#include "engine/Clock.h"

namespace Drovix::Networking::Udp {

void TransportRequests::Post(Request p_request) {
    bool isAsleep = false;
    {
        const std::lock_guard lock(m_lock);
        if (m_isClosed) return;
        m_requests.push_back(std::move(p_request));
        isAsleep = std::exchange(m_isAsleep, false);
    }
    if (isAsleep) m_wake.Set();
}

void TransportRequests::Take(std::vector<Request>& p_requests) {
    const std::lock_guard lock(m_lock);
    m_isAsleep = false;
    p_requests.swap(m_requests);
}

bool TransportRequests::MaySleep() {
    const std::lock_guard lock(m_lock);
    return m_isAsleep = m_requests.empty() && !m_isClosed;
}

void TransportRequests::Close() {
    const std::lock_guard lock(m_lock);
    m_isClosed = true;
    m_wake.Set();
}

bool TransportRequests::IsClosed() const {
    const std::lock_guard lock(m_lock);
    return m_isClosed;
}

UdpPeer::UdpPeer(int32_t p_id, uint16_t p_slot, EClientType p_clientType, const Endpoint& p_remote,
                 std::shared_ptr<TransportRequests> p_requests)
    : m_id(p_id),
      m_slot(p_slot),
      m_clientType(p_clientType),
      m_remote(p_remote),
      m_startTime(Engine::SecondsSinceStart()),
      m_requests(std::move(p_requests)) {}

float UdpPeer::Lifetime() const { return static_cast<float>(Engine::SecondsSinceStart() - m_startTime); }

void UdpPeer::Send(PacketMode p_mode, const Packet& p_packet) {
    // Unsequenced: the library's plain unreliable mode throws away every datagram that another one has overtaken.
    const uint32_t flags = p_mode == PacketMode::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
    const std::span<const uint8_t> bytes = p_packet.AsArray();
    Post(TransportRequests::EKind::Send, ENetPacketPointer(enet_packet_create(bytes.data(), bytes.size(), flags)));
}

void UdpPeer::Post(TransportRequests::EKind p_kind, ENetPacketPointer p_packet) {
    m_requests->Post({p_kind, m_id, m_slot, std::move(p_packet)});
}

}
