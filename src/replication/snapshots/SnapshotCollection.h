#pragma once
#include <cstdint>
#include <map>

namespace Drovix::Networking::Snapshots {

/// Snapshots by tick, which later ones may refer to. One thread at a time.
template <class TSnapshot>
class SnapshotCollection {
public:
    bool IsEmpty() const { return m_snapshots.empty(); }
    /// The newest tick; 0 when the collection is empty.
    uint32_t LastTick() const { return IsEmpty() ? 0 : m_snapshots.rbegin()->first; }
    /// Null when there is no snapshot of that tick. In messages, tick 0 means "none", so nobody can refer to it.
    const TSnapshot* Get(uint32_t p_tick) const {
        const auto found = m_snapshots.find(p_tick);
        return p_tick == 0 || found == m_snapshots.end() ? nullptr : &found->second;
    }

    /// If there is a snapshot of that tick already, it stays.
    void Add(uint32_t p_tick, TSnapshot p_snapshot) { m_snapshots.emplace(p_tick, std::move(p_snapshot)); }
    void RemoveSnapshotOlderThan(uint32_t p_tick) {
        m_snapshots.erase(m_snapshots.begin(), m_snapshots.lower_bound(p_tick));
    }

    /// Asks from the newest one on, and removes the first that shall not stay and all that are older.
    void RemoveOldestUnless(auto p_mayStay) {
        for (auto snapshot = m_snapshots.end(); snapshot != m_snapshots.begin();)
            if (!p_mayStay((--snapshot)->second)) {
                m_snapshots.erase(m_snapshots.begin(), std::next(snapshot));
                return;
            }
    }

private:
    std::map<uint32_t, TSnapshot> m_snapshots;
};

}
