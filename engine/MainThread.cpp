/*
 * Takes the first thread that asks for the main thread and compares later callers with it.
 */
#include "engine/MainThread.h"

#include <cstdio>
#include <cstdlib>
#include <thread>

namespace Drovix::Engine {

static std::thread::id MainThread() {
    // Set once, by whichever call comes first; a static initializer of another source may get here
    // before ASKED_AT_START, and later calls change nothing.
    static const std::thread::id THREAD = std::this_thread::get_id();
    return THREAD;
}

// Asked before main, so that it is the thread that runs main.
static const std::thread::id ASKED_AT_START = MainThread();

bool IsMainThread() { return std::this_thread::get_id() == MainThread(); }

#ifndef NDEBUG
void AssertMainThread(std::source_location p_caller) {
    if (IsMainThread()) return;
    std::fprintf(stderr, "%s:%u: %s belongs to the main thread, called from another one\n", p_caller.file_name(),
                 static_cast<unsigned>(p_caller.line()), p_caller.function_name());
    std::abort();
}
#endif

}
