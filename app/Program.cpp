#include "app/Program.h"
#include "replication/ReconciliationController.h"

namespace Drovix {

static std::unique_ptr<Contexts> MakeContexts(ETarget p_role) { return std::make_unique<Contexts>(p_role, nullptr); }

static std::unique_ptr<IReconciliationController> MakeReconciliationController(Contexts& p_contexts) {
    return std::make_unique<ReconciliationController>(p_contexts);
}

ProgramParts PartsOfProgram() {
    return {
        .Schedule = Schedule(),
        .MainPreInit = {},
        .GameStarting = {},
        .GameStopping = {},
        .MakeContexts = MakeContexts,
        .MakeReconciliationController = MakeReconciliationController,
    };
}

}
