#pragma once
#include "core/loop/IReconciliationController.h"
#include "core/systems/Contexts.h"

namespace Drovix {

/// After a snapshot of the server was applied, a client's state is that of the snapshot's tick: what it had predicted
/// since must be simulated again. Servers and relays never do.
class ReconciliationController final : public IReconciliationController {
public:
    explicit ReconciliationController(Contexts& p_contexts) : m_contexts(p_contexts) {}

    bool ShouldReconcile() const override;
    uint32_t ReconciliationStartTick() const override;
    uint32_t Tick() const override;
    void SetTick(uint32_t p_tick) override;
    void EndReconciliation() override;

private:
    Contexts& m_contexts;
};

}
