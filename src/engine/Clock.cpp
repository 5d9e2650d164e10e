#include "engine/Clock.h"

#include <thread>

#ifdef __linux__
#include <sys/prctl.h>
#include <time.h>

#include <cerrno>
#endif

namespace Drovix::Engine {

using std::chrono::steady_clock;

static steady_clock::time_point Start() {
    static const steady_clock::time_point START = steady_clock::now();
    return START;
}

// Read before main, because the first call may come late.
static const steady_clock::time_point ASKED_AT_START = Start();

double SecondsSinceStart() { return std::chrono::duration<double>(steady_clock::now() - Start()).count(); }

void SleepFor(std::chrono::nanoseconds p_duration) {
    if (p_duration <= p_duration.zero()) return;
    const steady_clock::time_point end = steady_clock::now() + p_duration;
#ifdef __linux__
    // By default, Linux lets the timers of ordinary threads fire 50 microseconds late, to wake the processor less
    // often.
    thread_local const int EXACT = prctl(PR_SET_TIMERSLACK, 1, 0, 0, 0);
    (void)EXACT;
    const std::chrono::nanoseconds sinceBoot = end.time_since_epoch();
    const auto seconds = std::chrono::floor<std::chrono::seconds>(sinceBoot);
    const timespec until{.tv_sec = static_cast<time_t>(seconds.count()),
                         .tv_nsec = static_cast<long>((sinceBoot - seconds).count())};
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &until, nullptr) == EINTR) {
    }
#else
    std::this_thread::sleep_until(end);
#endif
}

}
