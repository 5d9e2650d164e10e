#include "app/Types.h"

#include "core/assets/Types.h"
#include "core/components/Types.h"
#include "core/types/TypeTable.h"
#include "core/views/Types.h"
#include "data/ai/Types.h"
#include "data/audio/Types.h"
#include "data/avatars/Types.h"
#include "data/backend/Types.h"
#include "data/body/Types.h"
#include "data/cinematics/Types.h"
#include "data/combat/Types.h"
#include "data/meta/Types.h"
#include "data/net/Types.h"
#include "data/realm/Types.h"
#include "data/replication/Types.h"
#include "data/telemetry/Types.h"
#include "data/ui/Types.h"
#include "data/world/Types.h"
#include "net/fleet/Fleet.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix {

const TypeTable& TypesOfProgram() {
    static const TypeTable& types = []() -> TypeTable& {
        for (void (*add)(TypeTable&) :
             {AddCoreTypes, AddAssetTypes, AddViewTypes, AddNetTypes, AddReplicationTypes, AddBodyTypes, AddCombatTypes,
              AddWorldTypes, AddRealmTypes, AddMetaTypes, AddAITypes, AddAvatarTypes, AddAudioTypes, AddCinematicTypes,
              AddBackendTypes, AddUITypes, AddTelemetryTypes})
            add(AllTypes());
        Networking::AddNetworkReleases(AllTypes());
        AllTypes().OnLeaving<Networking::Infra::FleetSdk>(Networking::Infra::ReleaseSdk);
        AddViews();
        return AllTypes();
    }();
    return types;
}

}
