/*
 * Sorts the Game context's components into the sets that relays, clients and backups get, once per
 * process.
 */
#include "replication/SyncComponents.h"

#include <algorithm>

namespace Drovix::Networking::Snapshots {

static SyncComponents Classify(const ContextTypes& p_types) {
    // Keys without a synced component keep NO_NUMBER.
    SyncComponents sync{p_types, {}, {}, {}, std::vector(AllTypes().KeyCount(), NO_NUMBER), {}};
    for (const ComponentNumber number : p_types.SyncComps) {
        const TypeRecord& type = *p_types[number];
        sync.Numbers[type.Key] = number;
        sync.All[number] = type.Travels();
        sync.Public[number] = type.Travels() && p_types.IsPublicSync(number);
        if (type.Place != EWatchedPlace::Usual) sync.Places.emplace_back(type.Place, number);
    }
    // Pairs compare by place first, then by number.
    std::ranges::sort(sync.Places);
    for (const ComponentNumber number : p_types.BackupComps) sync.Backup[number] = true;
    return sync;
}

const SyncComponents& SyncComponents::OfGame() {
    // Built by the first call and never again, so later types would be missed.
    static const SyncComponents OF_GAME = Classify(AllTypes().Of("Game"));
    return OF_GAME;
}

}
