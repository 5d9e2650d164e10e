/*
 * Adds the types behind snapshots to the type table: components that control or track replication,
 * and the classes that make up a snapshot message.
 */
#include "data/replication/Types.h"

#include "core/types/TypeTable.h"
#include "data/replication/SnapshotMessage.h"
#include "data/replication/Snapshots.h"

namespace Drovix {

void AddReplicationTypes(TypeTable& p_types) {
    {
        using namespace Networking::Snapshots;
        p_types.Add<Predicted, NotInSnapshot, RemovedComponents, PrivateToClient, PrivateToPlayer, PrivateToUser,
                    PrivateToTeam, PrivateToFaction, PrivateToServer, SnapshotReceived, SnapshotApplied,
                    LastSnapshotAppliedTick, SyncComponentsModified>();
    }
    {
        using namespace Serialization;
        // The last two have no component row; WIRE_CLASS declares them, as it does
        // SnapshotInputMessage below.
        p_types.Add<BackupComponentsModified, Binary::ComponentsEndMarker, SerializableEntity, SerializableContext>();
    }
    p_types.Add<Networking::Inputs::SnapshotInputMessage>();
}

}
