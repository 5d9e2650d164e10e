#include "replication/ReconciliationController.h"

#include "core/components/TimeComponents.h"
#include "data/replication/Snapshots.h"

namespace Drovix {

using namespace Networking::Snapshots;

bool ReconciliationController::ShouldReconcile() const {
    GameContext& game = m_contexts.game;
    return m_contexts.IsClient() && game.Is<SnapshotApplied>() && game.HasUnique<LastSnapshotAppliedTick>();
}

uint32_t ReconciliationController::ReconciliationStartTick() const {
    return m_contexts.game.Unique<LastSnapshotAppliedTick>().Value;
}

uint32_t ReconciliationController::Tick() const { return m_contexts.game.Unique<Times::Tick>().Current; }

void ReconciliationController::SetTick(uint32_t p_tick) { m_contexts.game.ReplaceUnique<Times::Tick>({p_tick}); }

void ReconciliationController::EndReconciliation() { m_contexts.game.Set<SnapshotApplied>(false); }

}
