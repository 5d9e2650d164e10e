// Finds the datagrams in a TCP stream.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>

namespace Drovix::Networking::Udp {

/// Before each datagram stands its length in 2 bytes, the low byte first.
class FrameReader {
public:
    static constexpr size_t LENGTH_SIZE = 2;

    /// The room for the next bytes of the stream. It is never empty.
    std::span<uint8_t> FreeRoom() { return std::span(m_bytes).subspan(m_held); }
    /// Call it after p_count bytes have been written there.
    void Advance(size_t p_count) { m_held += p_count; }
    /// The next whole datagram, valid until FreeRoom. None: more bytes are needed.
    std::optional<std::span<const uint8_t>> Next();
    /// Moves what is left to the front. False when the peer announces more than can ever fit.
    [[nodiscard]] bool Compact();

private:
    size_t LengthAtStart() const { return m_bytes[m_start] | m_bytes[m_start + 1] << 8; }

    std::array<uint8_t, 3000> m_bytes;
    size_t m_start = 0;
    size_t m_held = 0;  ///< from the array's beginning
};

}
