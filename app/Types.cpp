/*
 * Fills the shared type table with the types of each folder and hands it out. The first call of
 * TypesOfProgram does the work, and later calls return the same table.
 */
#include "app/Types.h"

#include "ai/Types.h"
#include "assets/Types.h"
#include "audio/Types.h"
#include "avatars/Types.h"
#include "backend/Types.h"
#include "cinematics/Types.h"
#include "core/Types.h"
#include "core/types/TypeTable.h"
#include "gameplay/body/Types.h"
#include "gameplay/combat/Types.h"
#include "meta/Types.h"
#include "net/Types.h"
#include "realm/Types.h"
#include "replication/Types.h"
#include "telemetry/Types.h"
#include "ui/Types.h"
#include "views/Types.h"
#include "world/Types.h"

namespace Drovix {

const TypeTable& TypesOfProgram() {
    // A static local is initialised once, even if several threads arrive together, so the list
    // isn't run through a second time.
    static const TypeTable& types = []() -> TypeTable& {
        for (void (*add)(TypeTable&) :
             {AddCoreTypes, AddAssetTypes, AddViewTypes, AddNetTypes, AddReplicationTypes, AddBodyTypes, AddCombatTypes,
              AddWorldTypes, AddRealmTypes, AddMetaTypes, AddAITypes, AddAvatarTypes, AddAudioTypes, AddCinematicTypes,
              AddBackendTypes, AddUITypes, AddTelemetryTypes})
            add(AllTypes());
        return AllTypes();
    }();
    return types;
}

}
