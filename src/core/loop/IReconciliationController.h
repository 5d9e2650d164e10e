#pragma once
#include <cstdint>

namespace Drovix {

/// Says when a role must simulate ticks again, and moves its clock meanwhile.
class IReconciliationController {
public:
    virtual ~IReconciliationController() = default;
    virtual bool ShouldReconcile() const = 0;
    /// The tick to which the present state belongs. The next one is the first that is simulated again.
    virtual uint32_t ReconciliationStartTick() const = 0;
    virtual uint32_t Tick() const = 0;
    virtual void SetTick(uint32_t p_tick) = 0;
    virtual void EndReconciliation() = 0;
};

}
