/*
 * Sends and receives datagrams of any size over one IPeer. Send splits what exceeds the
 * transport's limit into numbered fragments, and MessageReceived collects fragments until a
 * datagram is complete. Sending shares only atomic counters between threads, while the collected
 * fragments are guarded by m_fragmentsLock.
 */
#include "net/transport/Peer.h"

#include <algorithm>
#include <limits>
#include <stdexcept>
#include <string>
#include <utility>

#include "engine/Clock.h"

namespace Drovix::Networking {

namespace {

/// Players send only inputs, whose contracts allow a few kilobytes. Whole snapshots come only from servers and relays,
/// and none for a player is larger than 4 MB. A hostile server could fill a phone's memory with more. But a relay gets
/// the cards of all players, which can be 20 MB.
uint16_t MaxFragmentsFrom(EClientType p_type, EClientType p_ownType) {
    // These limits count fragments, not bytes: 4 MB in 4096 fragments means 1024 bytes in each.
    constexpr uint16_t MAX_FROM_PLAYERS = 16, MAX_FOR_PLAYERS = 4096, MAX_FOR_RELAYS = 32768;
    if (IsPlayer(p_type)) return MAX_FROM_PLAYERS;
    return p_ownType == EClientType::Relay ? MAX_FOR_RELAYS : MAX_FOR_PLAYERS;
}

}

// The fragment limit is read through the member, because the parameter has been moved from by
// then. This relies on m_peerImplementation being declared before the list.
Peer::Peer(std::shared_ptr<IPeer> p_peerImplementation, std::shared_ptr<NetworkStatsCounters> p_statistics,
           EClientType p_ownType)
    : m_peerImplementation(std::move(p_peerImplementation)),
      m_statistics(std::move(p_statistics)),
      m_fragmentedPacketsList(MaxFragmentsFrom(m_peerImplementation->ClientType(), p_ownType)) {}

void Peer::Send(PacketMode p_mode, const Packet& p_packet) {
    const int32_t maxSize = m_peerImplementation->GetMaxPayloadSize(p_mode);
    if (p_packet.Size() <= maxSize) {
        SendPiece(p_mode, p_packet);
    } else {
        SendInFragments(p_mode, p_packet, maxSize);
    }
}

void Peer::SendPiece(PacketMode p_mode, const Packet& p_packet) {
    m_peerImplementation->Send(p_mode, p_packet);
    if (!m_statistics) return;
    m_statistics->AddPacketSent();
    m_statistics->AddBytesSent(p_packet.Size());
}

void Peer::SendInFragments(PacketMode p_mode, const Packet& p_packet, int32_t p_maxSize) {
    const int32_t size = p_packet.Size();
    const int32_t chunk = p_maxSize - PacketFragment::HEADER_SIZE;
    // Rounds up. With a p_maxSize of 1200 the chunk is 1191, and 3000 bytes need 3 fragments of
    // 1191, 1191 and 618 bytes. p_maxSize must be greater than the 9 header bytes.
    const int32_t count = (size + chunk - 1) / chunk;
    // Index and count travel as 16 bits. The check comes before the first piece, so a datagram
    // that is too large sends nothing.
    if (count > std::numeric_limits<uint16_t>::max())
        throw std::length_error("A datagram of " + std::to_string(size) + " bytes needs " + std::to_string(count) +
                                " fragments, 65535 is the most");
    // The atomic increment gives concurrent sends different ids, so their pieces can interleave
    // without being mixed up.
    const uint32_t packetId = ++m_packetIdToSend;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t start = i * chunk;
        SendPiece(p_mode, p_packet.CreateFragment(packetId, static_cast<uint16_t>(i), static_cast<uint16_t>(count),
                                                  start, std::min(chunk, size - start)));
        if (m_statistics) m_statistics->AddFragmentSent();
    }
}

std::optional<Packet> Peer::MessageReceived(Packet p_packet) {
    if (p_packet.Tag() != static_cast<uint8_t>(InternalTag::Fragment)) return p_packet;
    std::optional<PacketFragment> fragment = std::move(p_packet).AsFragment();
    // A fragment too short for its header is dropped without a log line.
    if (!fragment) return std::nullopt;
    // ForgetOldFragments runs from the manager's Update on the main thread, while this adds pieces
    // on the transport's.
    const std::lock_guard lock(m_fragmentsLock);
    return m_fragmentedPacketsList.AddFragment(std::move(*fragment), Engine::SecondsSinceStart());
}

void Peer::ForgetOldFragments() {
    const std::lock_guard lock(m_fragmentsLock);
    // Uses the same clock as AddFragment above, since ages only make sense on one clock; the
    // manager's own clock may differ.
    m_fragmentedPacketsList.ForgetOld(Engine::SecondsSinceStart());
}

}
