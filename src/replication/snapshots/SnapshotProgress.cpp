/*
 * Hands snapshots from the receiving thread to the main thread through one collection and one
 * flag, both under the same mutex. Readers get shared pointers, so a snapshot they hold outlives
 * its removal here.
 */
#include "replication/snapshots/SnapshotProgress.h"

#include <utility>

#include "core/base/JDebug.h"

namespace Drovix::Networking::Snapshots {

uint32_t ReceivedSnapshots::LastTick() const {
    const std::lock_guard lock(m_mutex);
    return m_snapshots.LastTick();
}

static Snapshot OrNull(const Snapshot* p_held) { return p_held ? *p_held : nullptr; }

Snapshot ReceivedSnapshots::Get(uint32_t p_tick) const {
    const std::lock_guard lock(m_mutex);
    return OrNull(m_snapshots.Get(p_tick));
}

// All is read under one lock, so the parts belong together. After a step back there's no previous
// snapshot, since the old tick belongs to another clock.
ReceivedSnapshots::Newest ReceivedSnapshots::TakeNewest(uint32_t p_previousTick) {
    const std::lock_guard lock(m_mutex);
    const uint32_t tick = m_snapshots.LastTick();
    const bool hasGoneBack = std::exchange(m_hasTickGoneBack, false);
    return {tick, OrNull(m_snapshots.Get(tick)), hasGoneBack ? nullptr : OrNull(m_snapshots.Get(p_previousTick)),
            hasGoneBack};
}

void ReceivedSnapshots::Add(uint32_t p_tick, Snapshot p_snapshot) {
    // A minute of changes in a full hub has less, while the main thread stands still. So has the largest snapshot for a
    // relay. A hostile server could send more.
    constexpr size_t MAX_BYTES = 40 << 20;
    const std::lock_guard lock(m_mutex);
    m_snapshots.Add(p_tick, std::move(p_snapshot));
    size_t bytes = 0;
    // Counts from the newest: of three with 15 MB each, the third brings the sum to 45 MB and is
    // removed.
    m_snapshots.RemoveOldestUnless(
        [&](const Snapshot& p_kept) { return (bytes += p_kept->ReceivedBytes) <= MAX_BYTES; });
}

void ReceivedSnapshots::StartAgainWith(uint32_t p_tick, Snapshot p_snapshot) {
    const std::lock_guard lock(m_mutex);
    m_snapshots = {};
    m_snapshots.Add(p_tick, std::move(p_snapshot));
    m_hasTickGoneBack = true;
}

void ReceivedSnapshots::RemoveOlderThan(uint32_t p_tick) {
    const std::lock_guard lock(m_mutex);
    // Until TakeNewest has reported the step back, the caller's tick may be from the old clock:
    // removing all before 900 would delete a new snapshot of tick 5.
    if (!m_hasTickGoneBack) m_snapshots.RemoveSnapshotOlderThan(p_tick);
}

void ReceivedSnapshots::Clear() {
    JDebug::LogWarning("Clear Snapshot Collection");
    const std::lock_guard lock(m_mutex);
    m_snapshots = {};
}

}
