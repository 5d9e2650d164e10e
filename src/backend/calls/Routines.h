#pragma once
#include <algorithm>
#include <vector>

#include "engine/Routine.h"

namespace Drovix::DB {

/// The routines of a system that waits for the backend. They end with it, so they may use it and its role.
class Routines {
public:
    Routines() = default;
    Routines(const Routines&) = delete;
    Routines& operator=(const Routines&) = delete;
    ~Routines() { StopAll(); }

    void Start(Engine::Routine p_routine) {
        std::erase_if(m_started, [](const Engine::RunningRoutine& p_started) { return !p_started.IsRunning(); });
        m_started.push_back(Engine::StartRoutine(std::move(p_routine)));
    }
    bool IsBusy() const { return std::ranges::any_of(m_started, &Engine::RunningRoutine::IsRunning); }
    void StopAll() {
        for (Engine::RunningRoutine& routine : std::exchange(m_started, {})) routine.Stop();
    }

private:
    std::vector<Engine::RunningRoutine> m_started;
};

}
