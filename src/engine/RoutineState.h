// A started routine, and how the frame loop drives all of them. For the sources of engine/ only.
#pragma once
#include <cstdint>

#include "engine/Routine.h"

namespace Drovix::Engine {

struct RoutineState {
    explicit RoutineState(Routine p_root) : Root(std::move(p_root)), Innermost(Root.m_handle) {
        Innermost.promise().State = this;
    }

    Routine Root;
    Routine::Handle Innermost;  // the routine to resume: Root, or the one that it awaits in the end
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

/// One step for each routine whose wait is over.
void StepRoutines();
void StopRoutines();
bool AreRoutinesRunning();

}
