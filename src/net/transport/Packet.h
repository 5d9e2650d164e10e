// One datagram: a byte that says what it is, then the payload.
//
//     tag 0    a snapshot of the game
//     tag 254  an input: PacketInfos, then the body
//     tag 255  a piece of a datagram too large to travel whole
#pragma once
#include <cstddef>
#include <cstdint>
#include <exception>
#include <optional>
#include <span>
#include <utility>

#include "data/net/EndpointTypes.h"
#include "net/transport/BytesBuffer.h"

namespace Drovix::Networking {

enum class InternalTag : uint8_t { InputMessage = 254, Fragment = 255 };

class PacketFragment;

/// One owner at a time, any thread. After Send has returned, the sender may destroy it.
class Packet {
public:
    static constexpr int32_t PACKET_OVERHEAD = 1;

    /// Takes a filled buffer with at least one byte.
    explicit Packet(BytesBuffer p_buffer) : m_bytesBuffer(std::move(p_buffer)) {}

    /// Makes a packet with the tag, and with the bytes that `p_write(BytesBuffer&)` appends. None when p_write throws,
    /// which is logged.
    template <class TWrite>
    static std::optional<Packet> Create(uint8_t p_tag, TWrite&& p_write) {
        try {
            BytesBuffer buffer(BytesBuffer::MINIMUM_BUFFER_SIZE);
            buffer.WriteByte(p_tag);
            p_write(buffer);
            return Packet(std::move(buffer));
        } catch (...) {
            LogCreationFailure(std::current_exception());
            return std::nullopt;
        }
    }

    uint8_t Tag() const { return m_bytesBuffer.ReadByte(0); }
    /// Valid as long as the packet lives and isn't moved.
    std::span<const uint8_t> Payload() const { return AsArray().subspan(PACKET_OVERHEAD); }
    /// The size with the tag; -1 after the packet was disposed or moved.
    int32_t Size() const { return m_bytesBuffer.IsDisposed() ? -1 : m_bytesBuffer.BytesWritten(); }
    std::span<const uint8_t> AsArray() const { return m_bytesBuffer.OutputAsSpan(); }

    /// Makes a datagram from a piece of this one.
    Packet CreateFragment(uint32_t p_packetId, uint16_t p_index, uint16_t p_count, int32_t p_start,
                          int32_t p_length) const;
    /// Reads this packet as a piece. None when it is too short; then the packet stays as it is.
    std::optional<PacketFragment> AsFragment() &&;

    void Dispose() { m_bytesBuffer.Dispose(); }

private:
    static void LogCreationFailure(const std::exception_ptr& p_exception);

    BytesBuffer m_bytesBuffer;
};

/// A received piece of a larger datagram. On the wire: tag, packet id (4 bytes), index (2), count (2), chunk.
class PacketFragment {
public:
    /// The size of a fragment's header, without the tag.
    static constexpr int32_t FRAGMENT_OVERHEAD = 8;
    static constexpr int32_t HEADER_SIZE = Packet::PACKET_OVERHEAD + FRAGMENT_OVERHEAD;

    uint32_t PacketId() const { return ReadUint(m_packet.AsArray().subspan(1)); }
    uint16_t Index() const { return ReadUshort(m_packet.AsArray().subspan(5)); }
    uint16_t Count() const { return ReadUshort(m_packet.AsArray().subspan(7)); }
    std::span<const uint8_t> PartialPayload() const { return m_packet.AsArray().subspan(HEADER_SIZE); }

private:
    friend class Packet;
    explicit PacketFragment(Packet p_packet) : m_packet(std::move(p_packet)) {}

    Packet m_packet;
};

/// The 15 bytes in front of every input.
struct PacketInfos {
    static constexpr uint16_t TARGET_MULTICAST = 0xFFFF;
    static constexpr uint16_t SOURCE_DIRECT = 0xFFFF;
    static constexpr uint32_t HANDLE_AT_RECEPTION_TICK_VALUE = 0;

    static constexpr size_t HEADER_SIZE = 15;
    static constexpr size_t START_TICK = 4;
    static constexpr size_t START_SOURCE_ID = 8;
    static constexpr size_t START_TARGET_ID = 10;
    static constexpr size_t START_DATA_KEY = 12;
    static constexpr size_t START_USER_DATA = 14;

    uint32_t Id = 0;                       ///< unique among the inputs of its sender
    uint32_t Tick = 0;                     ///< the tick it belongs to; 0: the receiver's own
    uint16_t SourceId = SOURCE_DIRECT;     ///< a client id, or the peer that sent the datagram
    uint16_t TargetId = TARGET_MULTICAST;  ///< a client id, or every peer
    uint16_t DataKey = 0;                  ///< the type of the body
    uint8_t UserData = 0;                  ///< EClientType of the origin; a relay fills it in

    bool IsMulticast() const { return TargetId == TARGET_MULTICAST; }
    bool HandleAtReception() const { return Tick == HANDLE_AT_RECEPTION_TICK_VALUE; }

    void Serialize(BytesBuffer& p_buffer) const;
    /// Reads the header from the start of a payload. Throws when that is too short.
    static PacketInfos Load(std::span<const uint8_t> p_payload);
    static PacketInfos Load(const Packet& p_packet) { return Load(p_packet.Payload()); }

    /// These read one field of a received input. std::out_of_range when the datagram ends before it.
    static uint16_t PacketDataKey(const Packet& p_packet);
    static uint16_t PacketSourceID(const Packet& p_packet);
    static uint8_t PacketUserData(const Packet& p_packet);
};
FIELDS(PacketInfos, Id, Tick, SourceId, TargetId, DataKey, UserData)

}
