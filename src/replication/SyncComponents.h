// replication/: sends the state of a server to relays and clients, and writes it as JSON.
#pragma once
#include "core/types/TypeTable.h"
#include "data/replication/Snapshots.h"

namespace Drovix::Networking::Snapshots {

/// The components of the Game context that snapshots carry. Some components have a data key, but can't be encoded: they
/// are not here, because each role makes its own.
struct SyncComponents {
    const ContextTypes& Types;
    ComponentMarks All;     ///< what relays get
    ComponentMarks Public;  ///< what clients get
    ComponentMarks Backup;  ///< what a world's backup keeps

    /// Any thread, once the type table is filled.
    static const SyncComponents& OfGame();
    /// NO_NUMBER when the key names no component of the Game context.
    ComponentNumber NumberOfKey(uint16_t p_key) const { return p_key < Numbers.size() ? Numbers[p_key] : NO_NUMBER; }

    std::vector<ComponentNumber> Numbers;  ///< by data key
    /// The components that say how exactly watchers learn an entity's place. The one that counts stands first.
    std::vector<std::pair<EWatchedPlace, ComponentNumber>> Places;
};

}
