#pragma once
#include <memory>
#include <mutex>

#include "data/replication/SnapshotMessage.h"
#include "replication/snapshots/SnapshotCollection.h"

namespace Drovix::Networking::Snapshots {

using Snapshot = std::shared_ptr<const Drovix::Serialization::SerializableContext>;

/// The complete snapshots that a role has received. The transport's thread stores them, the main thread applies them.
class ReceivedSnapshots {
public:
    struct Newest {
        uint32_t Tick = 0;
        Snapshot State;
        Snapshot Previous;             ///< the snapshot of the tick that was asked for; null when there is none
        bool HasTickGoneBack = false;  ///< reported only once
    };

    uint32_t LastTick() const;
    Snapshot Get(uint32_t p_tick) const;
    Newest TakeNewest(uint32_t p_previousTick);

    /// Forgets the oldest ones when too much would be kept. The server then sends a full one again.
    void Add(uint32_t p_tick, Snapshot p_snapshot);
    /// The sender's clock was set back, so this snapshot replaces all others.
    void StartAgainWith(uint32_t p_tick, Snapshot p_snapshot);
    void RemoveOlderThan(uint32_t p_tick);
    void Clear();

private:
    mutable std::mutex m_mutex;  ///< of what follows
    SnapshotCollection<Snapshot> m_snapshots;
    bool m_hasTickGoneBack = false;
};

/// State of a role: what its systems and its plugin know together.
struct SnapshotProgress {
    ReceivedSnapshots Received;
    // Main thread only:
    uint32_t MirrorTick = 0;     ///< of the last cycle; nobody can have received a later snapshot
    bool HasLostServer = false;  ///< since that cycle: snapshots that a relay has sent can't be references any more
};
}
