#pragma once

namespace Drovix::Engine {

/// Puts the program's code into large pages, if the system has them. A tick runs through thousands of small ones, each
/// of which the processor must look up again: among busy neighbours the slowest ticks then took twice as long. Call it
/// before other threads start. Tools like perf find no names in such code: DROVIX_SMALL_PAGES=1 leaves it as it is.
void UseLargePagesForCode();

}
