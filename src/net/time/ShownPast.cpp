#include "net/time/ShownPast.h"

namespace Drovix::Networking::Time {

void ShownPast::NoteInput(uint16_t p_clientId, uint32_t p_present, int32_t p_ticksEarly) {
    const std::lock_guard lock(m_lock);
    Line& line = m_lines[p_clientId];
    const bool isFirstOfTick = std::exchange(line.LastInput, p_present) != p_present || line.Leads.IsEmpty();
    // Only the shortest lead of a tick counts, so that inputs that mean nothing can't make it seem longer.
    if (isFirstOfTick)
        line.Leads.Note(p_ticksEarly);
    else
        line.Leads.Newest() = std::min(line.Leads.Newest(), p_ticksEarly);
}

void ShownPast::NoteSnapshot(uint16_t p_clientId, int32_t p_roundTrip) {
    const std::lock_guard lock(m_lock);
    m_lines[p_clientId].RoundTrips.Note(p_roundTrip);
}

void ShownPast::Forget(uint16_t p_clientId) {
    const std::lock_guard lock(m_lock);
    m_lines.erase(p_clientId);
}

int32_t ShownPast::TicksOf(uint16_t p_clientId, int32_t p_snapshotInterval) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_lines.find(p_clientId);
    if (found == m_lines.end() || found->second.Leads.IsEmpty() || found->second.RoundTrips.IsEmpty()) return 0;
    const Line& line = found->second;
    const int32_t lead = line.Leads.Median();
    // A client shows each snapshot after the longest delay of the last seconds. Here the way back adds its own delays.
    // So when both ways are alike, this is the round trip that one in eight exceeds.
    const int32_t roundTrip = line.RoundTrips.ExceptLargest(line.RoundTrips.Count() / 8);
    // A client with a long way must also run far ahead, or its inputs come too late. One that only confirms its
    // snapshots late does not get a longer past.
    return lead + std::min(roundTrip, 2 * lead + 2) + p_snapshotInterval;
}

}
