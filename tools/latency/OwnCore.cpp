#include "tools/latency/OwnCore.h"

#include <sched.h>
#include <unistd.h>

#include <filesystem>
#include <string>

namespace Drovix::Crowd {
namespace {

/// Two processors may be halves of one core. The client uses the first of the last two, and the other one stays idle.
int FirstOfOwnCore() { return static_cast<int>(sysconf(_SC_NPROCESSORS_ONLN)) - 2; }
/// A small machine needs all its processors.
bool HasOwnCore() { return FirstOfOwnCore() >= 4; }

void Keep(pid_t p_thread, int p_first, int p_end) {
    cpu_set_t processors;
    CPU_ZERO(&processors);
    for (int processor = p_first; processor < p_end; ++processor) CPU_SET(processor, &processors);
    sched_setaffinity(p_thread, sizeof(processors), &processors);
}

}

void KeepFromOwnCore() {
    if (HasOwnCore()) Keep(0, 0, FirstOfOwnCore());
}

Engine::Routine StayOnOwnCore() {
    if (!HasOwnCore()) co_return;
    const int own = FirstOfOwnCore();
    // A new thread begins where the thread that starts it is, so they are moved again and again.
    for (;; co_await Engine::Seconds(1)) {
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task"))
            if (const pid_t id = std::stoi(thread.path().filename()); id != getpid()) Keep(id, 0, own);
        Keep(getpid(), own, own + 1);
    }
}

}
