// The state of a started routine, and the function with which the frame loop runs all routines. For the sources of
// engine/ only.
#pragma once
#include <cstdint>

#include "engine/Routine.h"

namespace Drovix::Engine {

struct RoutineState {
    explicit RoutineState(Routine p_root) : Root(std::move(p_root)), Innermost(Root.m_handle) {
        Innermost.promise().State = this;
    }

    Routine Root;
    Routine::Handle Innermost;  // the routine to resume: Root, or the innermost one that it awaits
    AWait* Wait = nullptr;      // lives in the frame of Innermost
    uint64_t WaitsSince = 0;    // frame
    bool IsStepping = false;
    bool HasEnded = false;

    void Step();
    void Stop();

private:
    bool IsWaitOver() const;
    void RunToNextWait();
    void Free();
};

/// Runs one step of each routine whose wait is over.
void StepRoutines();
void StopRoutines();
bool AreRoutinesRunning();

}
