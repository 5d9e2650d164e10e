#pragma once
#include <cstdint>

namespace Drovix::Networking::Udp {

/// A caller's doubts about a silent server. When its own address has changed, as on the way from wifi to mobile data,
/// the server goes on sending to the old one, and both would wait for seconds. But it answers strangers all the same:
/// who hears such answers and nothing else has lost only the connection, and can make a new one at once.
class LineWatch {
public:
    /// Times are the library's, in milliseconds.
    void Heard(uint32_t p_now) {
        m_heardAt = p_now;
        m_answers = 0;
    }
    /// When the server should be asked, as a stranger would.
    bool IsTimeToAsk(uint32_t p_now) {
        // A living connection is never silent for more than half a second, apart from what the network loses.
        constexpr uint32_t SILENCE_MS = 1'500, PAUSE_MS = 500;
        if (p_now - m_heardAt < SILENCE_MS || p_now - m_askedAt < PAUSE_MS) return false;
        m_askedAt = p_now;
        return true;
    }
    void Answered() { ++m_answers; }
    bool IsCut() const { return m_answers >= 3; }

private:
    uint32_t m_heardAt = 0, m_askedAt = 0;
    int m_answers = 0;  // since it was heard
};

}
