/*
 * Fills one shared type table step by step under a function-local static, so that the steps run
 * once even if several threads ask at the same time.
 */
#include "app/Types.h"

#include "core/types/TypeTable.h"
#include "data/Types.h"
#include "gameplay/ai/trees/TreeContent.h"
#include "net/fleet/Fleet.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix {

const TypeTable& TypesOfProgram() {
    static const TypeTable& types = []() -> TypeTable& {
        AddDataTypes(AllTypes());
        Networking::AddNetworkReleases(AllTypes());
        AllTypes().OnLeaving<Networking::Infra::FleetSdk>(Networking::Infra::ReleaseSdk);
        AI::AddTreeAssetTypes();
        AddViews();
        return AllTypes();
    }();
    return types;
}

}
