#pragma once
#include "core/loop/IReconciliationController.h"
#include "core/systems/Contexts.h"

namespace Drovix {

/// After a client has applied a snapshot, its state is the one of the snapshot's tick. So it must simulate the later
/// ticks again. Servers and relays never do that.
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
