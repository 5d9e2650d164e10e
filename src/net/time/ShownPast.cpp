#include "net/time/ShownPast.h"

#include <cmath>

#include "core/math/Times.h"

namespace Drovix::Networking::Time {

void ShownPast::NoteInput(uint16_t p_clientId, uint32_t p_tick, int32_t p_ticksEarly) {
    const std::lock_guard lock(m_lock);
    Line& line = m_lines[p_clientId];
    const bool isFirstOfTick = std::exchange(line.LastInput, p_tick) != p_tick || line.Leads.IsEmpty();
    // Only the shortest lead of a tick counts, so that inputs that mean nothing can't make it seem longer.
    if (isFirstOfTick)
        line.Leads.Note(p_ticksEarly);
    else
        line.Leads.Newest() = std::min(line.Leads.Newest(), p_ticksEarly);
}

void ShownPast::NoteSnapshot(uint16_t p_clientId, uint32_t p_tick, uint32_t p_present, float p_roundTrip) {
    const std::lock_guard lock(m_lock);
    Line& line = m_lines[p_clientId];
    // Nobody has received a snapshot of a tick that is still to come. A snapshot that is confirmed again, or after a
    // newer one, would make the way seem longer. When the world's clock was set back, the last snapshot is in the
    // future, and says nothing about this one.
    const bool isOld = p_tick <= line.LastSnapshot && line.LastSnapshot <= p_present;
    if (p_tick > p_present || isOld) return;
    line.LastSnapshot = p_tick;
    // A program that holds back its confirmations gains nothing as long as its transport answers at once. The server
    // handles the confirmation a tick later.
    const int32_t roundTrip = static_cast<int32_t>(std::ceil(p_roundTrip * Times::Duration::TICKS_PER_SECOND)) + 1;
    const auto late = static_cast<int32_t>(p_present - p_tick);
    line.RoundTrips.Note(p_roundTrip > 0 ? std::min(late, roundTrip) : late);
}

void ShownPast::Forget(uint16_t p_clientId) {
    const std::lock_guard lock(m_lock);
    m_lines.erase(p_clientId);
}

uint32_t ShownPast::NewestSnapshotOf(uint16_t p_clientId) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_lines.find(p_clientId);
    return found == m_lines.end() ? 0 : found->second.LastSnapshot;
}

int32_t ShownPast::TicksOf(uint16_t p_clientId, int32_t p_snapshotInterval) {
    const std::lock_guard lock(m_lock);
    const auto found = m_lines.find(p_clientId);
    if (found == m_lines.end() || found->second.Leads.IsEmpty() || found->second.RoundTrips.IsEmpty()) return 0;
    Line& line = found->second;
    // A client may send everything else far ahead, and its attack at the last moment. So the attack's own lead counts.
    // An honest client has a lead that is a tick shorter when a datagram was lost. But that doesn't happen to nearly
    // all of its attacks.
    const int32_t usual = line.Leads.Median();
    line.Attacks.Note(line.Leads.Newest() - usual);
    const size_t attacks = line.Attacks.Count();
    const bool areAlwaysLate = attacks > 2 && line.Attacks.ExceptLargest(attacks / 4) < 0;
    const int32_t lead = std::min(line.Leads.Newest() + (areAlwaysLate ? 0 : 1), usual);
    // A client shows each snapshot after the longest delay of the last seconds. Here the way back adds its own delays.
    // So when both ways are alike, this is the round trip that one in eight exceeds.
    const int32_t roundTrip = line.RoundTrips.ExceptLargest(line.RoundTrips.Count() / 8);
    // A changed program can hold back all answers, also those of its transport: nothing tells it from a slow line. But
    // an honest client runs ahead by its round trip, so its inputs are early by half of it and one or two ticks. So a
    // client that claims a long way must also act late, as if it were true.
    return lead + std::min(roundTrip, 2 * lead + 1) + p_snapshotInterval;
}

}
