#pragma once
#include <memory>
#include <mutex>

#include "data/replication/SnapshotMessage.h"
#include "replication/snapshots/SnapshotCollection.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking::Snapshots {

using Snapshot = std::shared_ptr<const Drovix::Serialization::SerializableContext>;

/// The complete snapshots that a role has received. The transport's thread stores them, the main thread applies them.
class ReceivedSnapshots {
public:
    struct Newest {
        uint32_t Tick = 0;
        Snapshot State;
        Snapshot Previous;             ///< of the tick that was asked about; null when that isn't held
        bool HasTickGoneBack = false;  ///< told once
    };

    /// The receiver holds it from its look at the reference until it has stored, so that no pruning comes between. It
    /// waits for a pruning at most: on a busy machine that may take a while, but a snapshot given up would take longer.
    [[nodiscard]] std::unique_lock<std::mutex> Lock() { return std::unique_lock(m_inUse); }

    uint32_t LastTick() const;
    Snapshot Get(uint32_t p_tick) const;
    Newest TakeNewest(uint32_t p_previousTick);

    void Add(uint32_t p_tick, Snapshot p_snapshot);
    /// The sender's clock was set back: this one replaces all others.
    void StartAgainWith(uint32_t p_tick, Snapshot p_snapshot);
    /// Does nothing while the receiver is at work.
    void TryRemoveSnapshotOlderThan(uint32_t p_tick);
    void Clear();

private:
    std::mutex m_inUse;
    mutable std::mutex m_mutex;  ///< of what follows
    SnapshotCollection<Snapshot> m_snapshots;
    bool m_hasTickGoneBack = false;
};

/// What the systems and the plugin of one role know together.
struct SnapshotProgress {
    /// Lives as long as somebody holds it. Main thread.
    static std::shared_ptr<SnapshotProgress> Of(const Contexts& p_role);

    ReceivedSnapshots Received;
    // Main thread only:
    uint32_t MirrorTick = 0;     ///< of the last cycle; nobody can have received a later snapshot
    bool HasLostServer = false;  ///< since that cycle: what a relay has sent is no reference any more
};

}
