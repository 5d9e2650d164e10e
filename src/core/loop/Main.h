// The program's life: start routine, frames, end.
#pragma once
#include "core/loop/GameRunner.h"

namespace Drovix {

class Main {
public:
    /// Starts the game and runs frames until the process is asked to end, by an interrupt or a terminate signal,
    /// or by closing its window.
    /// Returns the exit code: not 0 when the game could not start.
    static int Run(ProgramParts (*p_makeParts)());

    /// Begins the start-up; the runner exists some frames later.
    static void Start(const ProgramParts& p_parts);
    static void Stop();

private:
    static Engine::Routine _Start(ProgramParts p_parts);
    static std::unique_ptr<GameRunner> m_gameRunner;
    static bool m_hasFailed;
};

}
