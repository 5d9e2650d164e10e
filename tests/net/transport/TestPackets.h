#pragma once
#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

#include "net/transport/Packet.h"

namespace Drovix::Networking {

inline Packet MakePacket(std::span<const uint8_t> p_bytes) {
    BytesBuffer buffer(BytesBuffer::MINIMUM_BUFFER_SIZE);
    buffer.WriteBlock(p_bytes);
    return Packet(std::move(buffer));
}
inline Packet MakePacket(std::initializer_list<uint8_t> p_bytes) {
    return MakePacket(std::span(p_bytes.begin(), p_bytes.size()));
}

/// A packet of the given size, with the number after the tag. The bytes after it differ from place to place, so that a
/// wrong order is found.
inline Packet MakePacket(uint8_t p_tag, uint32_t p_number, int32_t p_size) {
    BytesBuffer buffer(p_size);
    buffer.WriteByte(p_tag);
    buffer.WriteUint(p_number);
    while (buffer.BytesWritten() < p_size) buffer.WriteByte(static_cast<uint8_t>(buffer.BytesWritten() * 7));
    return Packet(std::move(buffer));
}

inline std::vector<uint8_t> BytesOf(const Packet& p_packet) {
    return {p_packet.AsArray().begin(), p_packet.AsArray().end()};
}

}
