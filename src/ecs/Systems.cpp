#include "ecs/Systems.h"

namespace Drovix {

void Systems::Add(std::unique_ptr<ISystem> p_system) {
    if (p_system->Executes()) m_executeSystems.push_back(p_system.get());
    if (p_system->Cleans()) m_cleanupSystems.push_back(p_system.get());
    m_systems.push_back(std::move(p_system));
}

void Systems::Initialize() {
    for (const auto& system : m_systems) system->Initialize();
}

void Systems::Execute() {
    for (ISystem* system : m_executeSystems) system->Execute();
}

void Systems::Cleanup() {
    for (ISystem* system : m_cleanupSystems) system->Cleanup();
}

void Systems::TearDown() {
    for (const auto& system : m_systems) system->TearDown();
}

void Systems::SetActive(bool p_active) {
    for (const auto& system : m_systems) system->SetActive(p_active);
}

}
