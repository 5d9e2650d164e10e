// Real time. Game time belongs to the frame loop (Loop.h); dates are std::chrono::system_clock.
#pragma once
#include <chrono>

namespace Drovix::Engine {

/// Real seconds since the process started; never runs backwards. Any thread.
double SecondsSinceStart();

/// Blocks the calling thread, exact to a fraction of a millisecond: ticks are paced with it.
void SleepFor(std::chrono::nanoseconds p_duration);

}
