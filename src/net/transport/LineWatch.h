#pragma once
#include <cstdint>

namespace Drovix::Networking::Udp {

/// Helps a caller whose server has become silent. When the caller's address has changed, for example from wifi to
/// mobile data, the server still sends to the old address, and both sides would wait for seconds. But the server also
/// answers strangers. If the caller gets only such answers, it has lost just the connection, and can make a new one at
/// once.
class LineWatch {
public:
    /// Times are the library's, in milliseconds.
    void Heard(uint32_t p_now) {
        m_heardAt = p_now;
        m_answers = 0;
    }
    /// True when the caller should ask the server as a stranger would.
    bool IsTimeToAsk(uint32_t p_now) {
        // A living connection is never silent for more than half a second, unless the network loses its datagrams.
        constexpr uint32_t SILENCE_MS = 1'500, PAUSE_MS = 500;
        if (p_now - m_heardAt < SILENCE_MS || p_now - m_askedAt < PAUSE_MS) return false;
        m_askedAt = p_now;
        return true;
    }
    void Answered() { ++m_answers; }
    bool IsCut() const { return m_answers >= 3; }

private:
    uint32_t m_heardAt = 0, m_askedAt = 0;
    int m_answers = 0;  // since the server was last heard
};

}
