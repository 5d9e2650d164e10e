/*
 * Cuts whole datagrams out of the held bytes by moving m_start, until Compact makes room again.
 */
#include "net/transport/FrameReader.h"

#include <algorithm>
#include <utility>

namespace Drovix::Networking::Udp {

std::optional<std::span<const uint8_t>> FrameReader::Next() {
    // The length can be read only when both its bytes are there. With 7 bytes held and a length of
    // 5, the datagram is whole.
    if (m_held - m_start < LENGTH_SIZE || m_held - m_start < LENGTH_SIZE + LengthAtStart()) return std::nullopt;
    const std::span<const uint8_t> datagram = std::span(m_bytes).subspan(m_start + LENGTH_SIZE, LengthAtStart());
    m_start += LENGTH_SIZE + datagram.size();
    return datagram;
}

bool FrameReader::Compact() {
    std::copy(m_bytes.begin() + m_start, m_bytes.begin() + m_held, m_bytes.begin());
    m_held -= std::exchange(m_start, 0);
    return m_held < LENGTH_SIZE || LENGTH_SIZE + LengthAtStart() <= m_bytes.size();
}

}
