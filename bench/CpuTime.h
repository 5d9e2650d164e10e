// Time that a benchmark's neighbours on the machine do not spoil.
#pragma once
#include <time.h>

namespace Drovix {

/// The time of CLOCK_THREAD_CPUTIME_ID or CLOCK_PROCESS_CPUTIME_ID.
inline double CpuSeconds(clockid_t p_clock) {
    timespec now{};
    clock_gettime(p_clock, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

}
