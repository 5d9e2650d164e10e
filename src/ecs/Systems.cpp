#include "ecs/Systems.h"

#include "ecs/Errors.h"
#include "engine/Failure.h"

namespace Drovix {

template <auto STEP>
static void Run(const auto& p_systems) {
    Engine::Place place;
    try {
        for (size_t i = 0; i < p_systems.size(); ++i) {
            // Most systems have nothing to do, and only their memory takes time.
            if (i + 2 < p_systems.size()) __builtin_prefetch(p_systems[i + 2].System);
            place.Name = p_systems[i].Name;
            (p_systems[i].System->*STEP)();
        }
    } catch (...) {
        Engine::Place::Note();
        throw;
    }
}

void Systems::Add(std::unique_ptr<ISystem> p_system) {
    if (p_system->Executes()) m_executeSystems.push_back({p_system.get(), p_system->Name()});
    if (p_system->Cleans()) m_cleanupSystems.push_back({p_system.get(), p_system->Name()});
    m_systems.push_back(std::move(p_system));
}

void Systems::Initialize() {
    for (const auto& system : m_systems) system->Initialize();
}

void Systems::Execute() { Run<&ISystem::Execute>(m_executeSystems); }

void Systems::Cleanup() { Run<&ISystem::Cleanup>(m_cleanupSystems); }

// All systems end, even if one of them throws: another one may have a last backup to write.
void Systems::TearDown() {
    FirstError error;
    for (const auto& system : m_systems) error.Try([&] { system->TearDown(); });
    error.Raise();
}

void Systems::SetActive(bool p_active) {
    for (const auto& system : m_systems) system->SetActive(p_active);
}

}
