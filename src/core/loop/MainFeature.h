#pragma once
#include <span>

#include "core/loop/IReconciliationController.h"
#include "core/systems/DrovFeature.h"
#include "core/systems/Schedule.h"

namespace Drovix {

/// All systems of one role, in three phases.
class MainFeature {
public:
    /// Makes the systems that the schedule gives the role. The systems of a phase are initialized after all of them are
    /// made.
    MainFeature(Contexts& p_contexts, std::span<const SystemRow> p_schedule,
                std::unique_ptr<IReconciliationController> p_controller);

    /// One tick.
    void Execute();
    void TearDown();

private:
    Systems& SystemsOf(ESimulationOrder p_phase);
    void RunDuring();
    static void Run(Systems& p_phase);

    Contexts& m_contexts;
    const std::unique_ptr<IReconciliationController> m_reconciliationController;
    Systems m_before{"Before"}, m_during{"During"}, m_after{"After"};
};

}
