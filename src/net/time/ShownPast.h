// How old the world is that each client shows. The server measures that: what a client says about its delay is not
// believed.
#pragma once
#include <cstdint>
#include <mutex>
#include <unordered_map>

#include "net/time/RecentTicks.h"

namespace Drovix::Networking::Time {

/// State of a server. Any thread.
class ShownPast {
public:
    /// An input came so many ticks before its own tick.
    void NoteInput(uint16_t p_clientId, uint32_t p_present, int32_t p_ticksEarly);
    /// The client has confirmed a snapshot, so many ticks after the tick that it shows.
    void NoteSnapshot(uint16_t p_clientId, int32_t p_roundTrip);
    void Forget(uint16_t p_clientId);

    /// In the client's tick k, it shows the others as they were in the server's tick k minus this. 0 for a client of
    /// which too little is known.
    int32_t TicksOf(uint16_t p_clientId, int32_t p_snapshotInterval) const;

private:
    struct Line {
        RecentTicks<9> Leads;        ///< for each tick in which inputs came, the shortest
        uint32_t LastInput = 0;      ///< the tick in which it came
        RecentTicks<32> RoundTrips;  ///< about three seconds
    };

    mutable std::mutex m_lock;
    std::unordered_map<uint16_t, Line> m_lines;
};

}
