// Keeps datagrams that come in pieces, until the last piece is there.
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

    /// False when the piece doesn't fit. A repeated piece replaces the first one.
    bool Add(PacketFragment p_fragment);
    size_t Stored() const { return m_stored; }
    bool IsComplete() const { return m_stored == m_fragments.size(); }
    /// The datagram before it was split. None when it has no bytes.
    std::optional<Packet> GetPacket() const;

private:
    int32_t GetTotalSize() const;

    std::vector<std::optional<PacketFragment>> m_fragments;
    size_t m_stored = 0;
};

/// The datagrams of which one connection has received some pieces. Their number is limited, since a peer may never send
/// the rest. When the list is full, it drops the datagram that has waited for a piece for the longest time. That is
/// never a reliable one, because its pieces keep coming.
class FragmentedPacketsList {
public:
    static constexpr size_t MAX_PARTIAL_PACKETS = 32;
    static constexpr double MAX_WAITING_SECONDS = 10.0;

    /// p_maxFragments limits the pieces of one datagram. All datagrams together may have twice as many.
    explicit FragmentedPacketsList(uint16_t p_maxFragments) : m_maxFragments(p_maxFragments) {}

    /// Returns the whole datagram when this was its last missing piece.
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
