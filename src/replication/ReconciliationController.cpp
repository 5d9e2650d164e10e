#include "replication/ReconciliationController.h"

#include "core/components/TimeComponents.h"
#include "data/replication/Snapshots.h"

namespace Drovix {

using namespace Networking::Snapshots;

/// In ten seconds, any snapshot has arrived or is lost. After the server's clock was set back, its first snapshot often
/// comes before the answer to the ping that sets the client's clock back too. With the old clock, the client would
/// repeat all ticks in between, and stand still for minutes or hours.
static constexpr Times::Duration LONGEST_REPLAY{300};

bool ReconciliationController::ShouldReconcile() const {
    GameContext& game = m_contexts.game;
    return m_contexts.IsClient() && game.Is<SnapshotApplied>() && game.HasUnique<LastSnapshotAppliedTick>() &&
           Times::Duration::Between(ReconciliationStartTick(), Tick()) <= LONGEST_REPLAY;
}

uint32_t ReconciliationController::ReconciliationStartTick() const {
    return m_contexts.game.Unique<LastSnapshotAppliedTick>().Value;
}

uint32_t ReconciliationController::Tick() const { return m_contexts.game.Unique<Times::Tick>().Current; }

void ReconciliationController::SetTick(uint32_t p_tick) { m_contexts.game.ReplaceUnique<Times::Tick>({p_tick}); }

void ReconciliationController::EndReconciliation() { m_contexts.game.Set<SnapshotApplied>(false); }

}
