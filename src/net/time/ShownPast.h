// Measures how old the picture of the world is that each client shows. The server does that itself, because a changed
// client could lie about its delay.
#pragma once
#include <cstdint>
#include <mutex>
#include <unordered_map>

#include "net/time/RecentTicks.h"

namespace Drovix::Networking::Time {

/// State of a server. Any thread.
class ShownPast {
public:
    /// An input acts in this tick. It came so many ticks earlier.
    void NoteInput(uint16_t p_clientId, uint32_t p_tick, int32_t p_ticksEarly);
    /// The client has confirmed the snapshot of a tick. The transport has measured a round trip of so many seconds; 0:
    /// unknown.
    void NoteSnapshot(uint16_t p_clientId, uint32_t p_tick, uint32_t p_present, float p_roundTrip);
    void Forget(uint16_t p_clientId);
    /// The newest snapshot that the client has confirmed; 0: none.
    uint32_t NewestSnapshotOf(uint16_t p_clientId) const;

    /// Returns how many ticks late this client's screen shows the others: in its tick k, it shows them as they were in
    /// the server's tick k minus this number. 0 for a client of which too little is known. Ask once for each attack, in
    /// the tick in which its input acts.
    int32_t TicksOf(uint16_t p_clientId, int32_t p_snapshotInterval);

private:
    struct Line {
        RecentTicks<9> Leads;        ///< how many ticks early the last inputs came: for each tick, the shortest lead
        uint32_t LastInput = 0;      ///< the tick in which it acted
        RecentTicks<9> Attacks;      ///< how much earlier they came than the client's usual inputs
        RecentTicks<32> RoundTrips;  ///< about three seconds
        uint32_t LastSnapshot = 0;   ///< the newest one that is confirmed
    };

    mutable std::mutex m_lock;
    std::unordered_map<uint16_t, Line> m_lines;
};

}
