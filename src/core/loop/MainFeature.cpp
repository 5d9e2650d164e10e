/*
 * Simulates one tick of a role as three phases in a fixed order, and can repeat the middle one for
 * past ticks. The constructor fills each phase from the schedule and keeps the order of its rows.
 * Before and After run at most once in an Execute, however many ticks During replays.
 */
#include "core/loop/MainFeature.h"

#include "ecs/Errors.h"
#include "engine/Failure.h"

namespace Drovix {

MainFeature::MainFeature(Contexts& p_contexts, std::span<const SystemRow> p_schedule,
                         std::unique_ptr<IReconciliationController> p_controller)
    : m_contexts(p_contexts), m_reconciliationController(std::move(p_controller)) {
    for (const ESimulationOrder phase : {ESimulationOrder::Before, ESimulationOrder::During, ESimulationOrder::After}) {
        Systems& systems = SystemsOf(phase);
        // First all systems of a phase are made, and only then initialized, so that reactive systems hear of what the
        // others set up.
        for (const SystemRow& row : p_schedule)
            if (row.Phase == phase && Overlaps(row.Target, p_contexts.Role()))
                systems.Add(MakeSystem(row.System, p_contexts));
        systems.Initialize();
    }
}

Systems& MainFeature::SystemsOf(ESimulationOrder p_phase) {
    return p_phase == ESimulationOrder::Before ? m_before : p_phase == ESimulationOrder::During ? m_during : m_after;
}

void MainFeature::Execute() {
    const Engine::Place role(NameOf(m_contexts.Role()));
    Run(m_before);
    RunDuring();
    Run(m_after);
}

void MainFeature::Run(Systems& p_phase) {
    const Engine::Place phase(p_phase.Name());
    p_phase.Execute();
    p_phase.Cleanup();
}

void MainFeature::RunDuring() {
    IReconciliationController& controller = *m_reconciliationController;
    if (!controller.ShouldReconcile()) return Run(m_during);

    // Read before the clock goes back, because afterwards Tick() gives a past tick. It ends the
    // loop, and restores the clock after an exception.
    const uint32_t now = controller.Tick();
    controller.SetTick(controller.ReconciliationStartTick());
    try {
        while (controller.Tick() < now) {
            controller.SetTick(controller.Tick() + 1);
            // With a start at tick 10 and now at 13, During runs for 11, 12 and 13. The flag is
            // set for 11 and 12 only, since 13 is the tick that this Execute is for. That last
            // pass also leaves the flag off.
            m_contexts.IsReplaying = controller.Tick() < now;
            Run(m_during);
        }
    } catch (...) {
        // The next tick replays again, and must not start from a tick in the past.
        controller.SetTick(now);
        m_contexts.IsReplaying = false;
        throw;
    }
    controller.EndReconciliation();
}

void MainFeature::TearDown() {
    FirstError error;
    for (Systems* phase : {&m_before, &m_during, &m_after}) {
        error.Try([&] { phase->TearDown(); });
        phase->SetActive(false);
    }
    error.Raise();
}

}
