/*
 * Runs systems in the order they were added, phase by phase. Add sorts each one into a list for
 * every interface it has, and each phase walks its own list. A nested Systems has all four
 * interfaces, so it runs its own systems at its place in the parent's order.
 */
#include "ecs/Systems.h"

namespace Drovix {

void Systems::Add(std::unique_ptr<ISystem> p_system) {
    ISystem* system = p_system.get();
    if (auto* initialize = dynamic_cast<IInitializeSystem*>(system)) m_initializeSystems.push_back(initialize);
    if (auto* execute = dynamic_cast<IExecuteSystem*>(system)) m_executeSystems.push_back(execute);
    if (auto* cleanup = dynamic_cast<ICleanupSystem*>(system)) m_cleanupSystems.push_back(cleanup);
    if (auto* tearDown = dynamic_cast<ITearDownSystem*>(system)) m_tearDownSystems.push_back(tearDown);
    // The phase lists hold bare pointers; this list owns the systems and keeps those pointers
    // valid.
    m_systems.push_back(std::move(p_system));
}

void Systems::Initialize() {
    for (IInitializeSystem* system : m_initializeSystems) system->Initialize();
}

void Systems::Execute() {
    for (IExecuteSystem* system : m_executeSystems) system->Execute();
}

void Systems::Cleanup() {
    for (ICleanupSystem* system : m_cleanupSystems) system->Cleanup();
}

void Systems::TearDown() {
    for (ITearDownSystem* system : m_tearDownSystems) system->TearDown();
}

void Systems::DeactivateReactiveSystems() {
    for (const auto& system : m_systems) {
        // Asks each owned system, as reactive ones have no list of their own, and goes down into
        // nested lists.
        if (auto* reactive = dynamic_cast<IReactiveSystem*>(system.get())) reactive->SetActive(false);
        if (auto* nested = dynamic_cast<Systems*>(system.get())) nested->DeactivateReactiveSystems();
    }
}

}
