// Datagrams that came in pieces, until the last piece is there.
#pragma once
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "net/transport/Packet.h"

namespace Drovix::Networking {

/// The pieces of one datagram. A piece that doesn't fit is dropped and changes nothing.
class FragmentsList {
public:
    explicit FragmentsList(uint16_t p_count) : m_fragments(p_count) {}

    /// False when it doesn't fit. A repeated one takes the place of the first.
    bool Add(PacketFragment p_fragment);
    size_t Stored() const { return m_stored; }
    bool IsComplete() const { return m_stored == m_fragments.size(); }
    /// The datagram as it was before it was split. None when it has no bytes.
    std::optional<Packet> GetPacket() const;

private:
    int32_t GetTotalSize() const;

    std::vector<std::optional<PacketFragment>> m_fragments;
    size_t m_stored = 0;
};

/// What one connection has received in part. Bounded, since a peer may never send the rest: one that is full forgets
/// the datagram that has waited longest for a piece. The pieces of a reliable one keep coming, so it is never that one.
class FragmentedPacketsList {
public:
    static constexpr size_t MAX_PARTIAL_PACKETS = 32;
    static constexpr double MAX_WAITING_SECONDS = 10.0;

    /// Of one datagram. All together may have twice as many pieces.
    explicit FragmentedPacketsList(uint16_t p_maxFragments) : m_maxFragments(p_maxFragments) {}

    /// The whole datagram when this was its last missing piece.
    std::optional<Packet> AddFragment(PacketFragment p_fragment, double p_now);
    void ForgetOld(double p_now);
    size_t Count() const { return m_fragmentsForPacketId.size(); }

private:
    struct PartialPacket {
        FragmentsList Fragments;
        double LastPieceTime;
    };

    void MakeRoom();

    uint16_t m_maxFragments;
    std::unordered_map<uint32_t, PartialPacket> m_fragmentsForPacketId;
};

}
