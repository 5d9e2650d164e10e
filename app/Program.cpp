/*
 * Gathers the parts the program is started with into one value: the schedule, two start-up
 * routines, and the factories for contexts and reconciliation. PartsOfProgram asks for the type
 * table before it takes the schedule.
 */
#include "app/Program.h"

#include "app/Types.h"
#include "assets/Catalogues.h"
#include "assets/Config.h"
#include "replication/ReconciliationController.h"

namespace Drovix {

static constexpr StartupRoutine MAIN_PRE_INIT[] = {
    {0, "ContentCatalogsInitializer", Assets::ContentCatalogsInitializer::_LoadCatalogs},
    {100, "RuntimeConfigCollection", Configs::RuntimeConfigCollection::_Load},
};

static std::unique_ptr<Contexts> MakeContexts(ETarget p_role) {
    return std::make_unique<Contexts>(p_role, MakeIndices);
}

static std::unique_ptr<IReconciliationController> MakeReconciliationController(Contexts& p_contexts) {
    return std::make_unique<ReconciliationController>(p_contexts);
}

ProgramParts PartsOfProgram() {
    // Called for its effect: the first call fills the shared type table.
    TypesOfProgram();
    return {
        .Schedule = Schedule(),
        .MainPreInit = MAIN_PRE_INIT,
        .GameStarting = {},
        .GameStopping = {},
        .MakeContexts = MakeContexts,
        .MakeReconciliationController = MakeReconciliationController,
    };
}

}
