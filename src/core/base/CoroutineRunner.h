// Routines and per-frame listeners for code that has no scene object of its own. Main thread only.
#pragma once
#include <functional>
#include <utility>

#include "engine/JAction.h"
#include "engine/Routine.h"

namespace Drovix {

/// A started routine. Dropping it does not stop the routine.
class JCoroutine {
public:
    JCoroutine() = default;
    explicit JCoroutine(Engine::Routine p_routine) : m_coroutine(Engine::StartRoutine(std::move(p_routine))) {}

    /// Runs it up to its first wait.
    static JCoroutine Start(Engine::Routine p_routine) { return JCoroutine(std::move(p_routine)); }
    /// It never resumes. Nothing happens when it has ended.
    void Stop() { m_coroutine.Stop(); }

private:
    Engine::RunningRoutine m_coroutine;
};

class CoroutineRunner {
public:
    /// Lives on a scene object that is kept across scenes; a new one is made when that was destroyed.
    static CoroutineRunner& Instance();

    JAction<> OnUpdate;      ///< each frame
    JAction<> OnLateUpdate;  ///< each frame, after every per-frame hook

    /// After that much game time, in the next frame at the earliest.
    JCoroutine Invoke(std::function<void()> p_action, float p_timeInSeconds);
    JCoroutine Invoke(Engine::Routine p_coroutine, float p_timeInSeconds);
};

}
