/*
 * Turns calls on a peer into requests in a locked queue, which the transport's thread takes in
 * batches. That thread must ask MaySleep before it sleeps, so that the next post wakes it. Once
 * the queue is closed, new requests are dropped.
 */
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
        // Only the first post after MaySleep gets true here, so ten posts in a row set the signal
        // once.
        isAsleep = std::exchange(m_isAsleep, false);
    }
    if (isAsleep) m_wake.Set();
}

void TransportRequests::Take(std::vector<Request>& p_requests) {
    const std::lock_guard lock(m_lock);
    m_isAsleep = false;
    // The given list must be empty, or its old requests would enter the queue.
    p_requests.swap(m_requests);
}

bool TransportRequests::MaySleep() {
    const std::lock_guard lock(m_lock);
    // The check and the flag share one lock, so no request can slip in between without a wake.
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
    Post(TransportRequests::EKind::Send, p_mode, p_packet.AsArray());
}

void UdpPeer::Post(TransportRequests::EKind p_kind, PacketMode p_mode, std::span<const uint8_t> p_bytes) {
    m_requests->Post({p_kind, m_id, m_slot, p_mode, {p_bytes.begin(), p_bytes.end()}});
}

}
