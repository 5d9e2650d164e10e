// Who sees an entity, who simulates it, and how far a client has come with the server's snapshots.
#pragma once
#include <bitset>
#include <cstdint>
#include <memory>

#include "core/components/NetworkComponents.h"
#include "ecs/ComponentTable.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"

namespace Drovix::Networking::Snapshots {

/// The client of that player predicts the entity.
struct Predicted {
    uint32_t PlayerId = 0;
};
FIELDS(Predicted, PlayerId)

/// Inside a delta: the entity left the client's view.
struct NotInSnapshot {};
FIELDS(NotInSnapshot)

/// Inside a delta: what the entity lost.
struct RemovedComponents {
    Set<int32_t> Indices;
};
FIELDS(RemovedComponents, Indices)

struct PrivateToClient {
    int32_t ClientId = 0;
};
FIELDS(PrivateToClient, ClientId)

struct PrivateToPlayer {
    uint32_t PlayerId = 0;
};
FIELDS(PrivateToPlayer, PlayerId)

struct PrivateToUser {
    Text UserId;
};
FIELDS(PrivateToUser, UserId)

struct PrivateToTeam {
    uint32_t TeamId = 0;
};
FIELDS(PrivateToTeam, TeamId)

struct PrivateToFaction {
    uint32_t FactionId = 0;
};
FIELDS(PrivateToFaction, FactionId)

struct PrivateToServer {};
FIELDS(PrivateToServer)

/// The client acknowledges the snapshot of that tick.
struct SnapshotReceived {
    uint32_t Tick = 0;
};
FIELDS(SnapshotReceived, Tick)

/// In this tick.
struct SnapshotApplied {};
FIELDS(SnapshotApplied)

struct LastSnapshotAppliedTick {
    uint32_t Value = 0;
};
FIELDS(LastSnapshotAppliedTick, Value)

/// A mark for each component number.
using ComponentMarks = std::bitset<ComponentTable::MAX_NUMBERS>;

/// Changed since the snapshot mirror last looked. The marks change in place: no snapshot, backup or worker takes them.
struct SyncComponentsModified {
    std::shared_ptr<ComponentMarks> ChangedComponents;
};
FIELDS(SyncComponentsModified, ChangedComponents)

IN_BACKUP(Predicted, NotInSnapshot, PrivateToClient, PrivateToPlayer, PrivateToUser, PrivateToTeam)
IN_BACKUP(PrivateToFaction, PrivateToServer, SnapshotApplied, LastSnapshotAppliedTick)

}

namespace Drovix::Serialization {

/// The same for the mirror that the world's backup is written from.
struct BackupComponentsModified {
    std::shared_ptr<Networking::Snapshots::ComponentMarks> ChangedComponents;
};
FIELDS(BackupComponentsModified, ChangedComponents)

}

namespace Drovix::Serialization::Binary {

/// Ends the component list of an entity in a snapshot.
struct ComponentsEndMarker {};
FIELDS(ComponentsEndMarker)

}
