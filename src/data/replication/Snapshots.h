// The clients that see an entity, the one that predicts it, and the server's snapshots that a client has applied.
#pragma once
#include <bitset>
#include <cstdint>
#include <memory>

#include "core/components/NetworkComponents.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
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
COMPONENT(Predicted, .Game = {398}, .Key = 309, .InBackup = true)

/// Says in a delta that the entity has left the client's view.
struct NotInSnapshot {};
FIELDS(NotInSnapshot)
COMPONENT(NotInSnapshot, .Game = {397}, .Key = 308, .InBackup = true)

/// Says in a delta which components the entity has lost.
struct RemovedComponents {
    Set<int32_t> Indices;
};
FIELDS(RemovedComponents, Indices)
COMPONENT(RemovedComponents, .Game = {405}, .Key = 316)

struct PrivateToClient {
    int32_t ClientId = 0;
};
FIELDS(PrivateToClient, ClientId)
COMPONENT(PrivateToClient, .Game = {399}, .Key = 310, .ForRelays = true, .InBackup = true)

struct PrivateToPlayer {
    uint32_t PlayerId = 0;
};
FIELDS(PrivateToPlayer, PlayerId)
COMPONENT(PrivateToPlayer, .Game = {401}, .Key = 312, .ForRelays = true, .InBackup = true)

struct PrivateToUser {
    Text UserId;
};
FIELDS(PrivateToUser, UserId)
COMPONENT(PrivateToUser, .Game = {404}, .Key = 315, .ForRelays = true, .InBackup = true)

struct PrivateToTeam {
    uint32_t TeamId = 0;
};
FIELDS(PrivateToTeam, TeamId)
COMPONENT(PrivateToTeam, .Commands = {130}, .Game = {403}, .Key = 314, .ForRelays = true, .InBackup = true)

struct PrivateToFaction {
    uint32_t FactionId = 0;
};
FIELDS(PrivateToFaction, FactionId)
COMPONENT(PrivateToFaction, .Game = {400}, .Key = 311, .ForRelays = true, .InBackup = true)

struct PrivateToServer {};
FIELDS(PrivateToServer)
COMPONENT(PrivateToServer, .Game = {402}, .Key = 313, .ForRelays = true, .InBackup = true)

/// The client acknowledges the snapshot of that tick.
struct SnapshotReceived {
    uint32_t Tick = 0;
};
FIELDS(SnapshotReceived, Tick)
COMPONENT(SnapshotReceived, .Commands = {131}, .Network = {43}, .Key = 317)
INPUT(SnapshotReceived, .From = Stranger | Relay, .PerTick = 8, .Bytes = 16, .AtReception = true)

/// The client has applied a snapshot in this tick.
struct SnapshotApplied {};
FIELDS(SnapshotApplied)
COMPONENT(SnapshotApplied, .Game = {406}, .IsUnique = true, .InBackup = true)

struct LastSnapshotAppliedTick {
    uint32_t Value = 0;
};
FIELDS(LastSnapshotAppliedTick, Value)
COMPONENT(LastSnapshotAppliedTick, .Game = {396}, .IsUnique = true, .InBackup = true)

/// A mark for each component number.
using ComponentMarks = std::bitset<ComponentTable::MAX_NUMBERS>;

/// The components that have changed since the snapshot mirror last looked. The marks are the only value that changes in
/// place, because no snapshot, backup or worker takes them.
struct SyncComponentsModified {
    std::shared_ptr<ComponentMarks> ChangedComponents;
};
FIELDS(SyncComponentsModified, ChangedComponents)
COMPONENT(SyncComponentsModified, .Game = {407})

}

namespace Drovix::Serialization {

/// The components that have changed since the mirror for the world's backup last looked.
struct BackupComponentsModified {
    std::shared_ptr<Networking::Snapshots::ComponentMarks> ChangedComponents;
};
FIELDS(BackupComponentsModified, ChangedComponents)
COMPONENT(BackupComponentsModified, .Game = {487})

}

namespace Drovix::Serialization::Binary {

/// Keeps the key 0 from being given to another component: in a snapshot, 0 ends the list of an entity's components.
struct ComponentsEndMarker {};
FIELDS(ComponentsEndMarker)
COMPONENT(ComponentsEndMarker, .Network = {49}, .Key = 0)

}
