/*
 * Writes and reads the byte layouts of fragments and input headers. Writers append fields in a
 * fixed order, and readers find them by offset, so both sides must change together. Lengths are
 * checked before bytes are read, because received datagrams can end anywhere.
 */
#include "net/transport/Packet.h"

#include <stdexcept>
#include <string>

#include "core/base/JDebug.h"
#include "engine/Log.h"

namespace Drovix::Networking {

namespace {

std::span<const uint8_t> PayloadFrom(const Packet& p_packet, size_t p_start) {
    const std::span<const uint8_t> payload = p_packet.Payload();
    // Ensures at least one byte at p_start, so the [0] in PacketUserData is in range. A payload of
    // 14 bytes ends at index 13, and a start of 14 throws.
    if (payload.size() <= p_start)
        throw std::out_of_range("An input of " + std::to_string(payload.size()) + " bytes has nothing at " +
                                std::to_string(p_start));
    return payload.subspan(p_start);
}

}

void Packet::LogCreationFailure(const std::exception_ptr& p_exception) {
    JDebug::LogError("Exception packet create : " + Engine::TextOf(p_exception));
}

// p_start counts from the tag of this packet, so the original tag travels inside the first chunk.
// A p_length of 100 gives a datagram of 109 bytes.
Packet Packet::CreateFragment(uint32_t p_packetId, uint16_t p_index, uint16_t p_count, int32_t p_start,
                              int32_t p_length) const {
    BytesBuffer buffer(PacketFragment::HEADER_SIZE + p_length);
    buffer.WriteByte(static_cast<uint8_t>(InternalTag::Fragment));
    buffer.WriteUint(p_packetId);
    buffer.WriteUshort(p_index);
    buffer.WriteUshort(p_count);
    buffer.WriteBlock(m_bytesBuffer.ReadBlock(p_start, p_length));
    return Packet(std::move(buffer));
}

std::optional<PacketFragment> Packet::AsFragment() && {
    // The check comes before the move, which keeps a short packet intact. Exactly 9 bytes pass, as
    // a fragment with an empty chunk.
    if (Size() < PacketFragment::HEADER_SIZE) return std::nullopt;
    return PacketFragment(std::move(*this));
}

// The order fixes the START_ offsets: 4 + 4 + 2 + 2 + 2 + 1 = 15 bytes.
void PacketInfos::Serialize(BytesBuffer& p_buffer) const {
    p_buffer.WriteUint(Id);
    p_buffer.WriteUint(Tick);
    p_buffer.WriteUshort(SourceId);
    p_buffer.WriteUshort(TargetId);
    p_buffer.WriteUshort(DataKey);
    p_buffer.WriteByte(UserData);
}

PacketInfos PacketInfos::Load(std::span<const uint8_t> p_payload) {
    // This one check covers all the reads below. Bytes after the first 15 belong to the body and
    // are ignored.
    if (p_payload.size() < HEADER_SIZE) throw std::runtime_error("Payload packet size < packet infos size");
    return {.Id = ReadUint(p_payload),
            .Tick = ReadUint(p_payload.subspan(START_TICK)),
            .SourceId = ReadUshort(p_payload.subspan(START_SOURCE_ID)),
            .TargetId = ReadUshort(p_payload.subspan(START_TARGET_ID)),
            .DataKey = ReadUshort(p_payload.subspan(START_DATA_KEY)),
            .UserData = p_payload[START_USER_DATA]};
}

uint16_t PacketInfos::PacketDataKey(const Packet& p_packet) {
    return ReadUshort(PayloadFrom(p_packet, START_DATA_KEY));
}
uint16_t PacketInfos::PacketSourceID(const Packet& p_packet) {
    return ReadUshort(PayloadFrom(p_packet, START_SOURCE_ID));
}
uint8_t PacketInfos::PacketUserData(const Packet& p_packet) { return PayloadFrom(p_packet, START_USER_DATA)[0]; }

}
