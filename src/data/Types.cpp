/*
 * Hands one type table to the adders of core, assets, views and the data topics in turn, so a
 * single call fills it. An adder that isn't in the list isn't called from here.
 */
#include "data/Types.h"

#include "core/assets/Types.h"
#include "core/components/Types.h"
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

namespace Drovix {

void AddDataTypes(TypeTable& p_types) {
    // The loop variable's type is spelled out because a braced list of bare function names gives
    // the compiler no element type to deduce.
    for (void (*add)(TypeTable&) :
         {AddCoreTypes, AddAssetTypes, AddViewTypes, AddNetTypes, AddReplicationTypes, AddBodyTypes, AddCombatTypes,
          AddWorldTypes, AddRealmTypes, AddMetaTypes, AddAITypes, AddAvatarTypes, AddAudioTypes, AddCinematicTypes,
          AddBackendTypes, AddUITypes, AddTelemetryTypes})
        add(p_types);
}

}
