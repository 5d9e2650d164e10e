/*
 * The debug check reads the calling thread's own flag, and on failure prints the caller's place to
 * stderr and aborts.
 */
#include "engine/MainThread.h"

#include <cstdio>
#include <cstdlib>

namespace Drovix::Engine {

#ifndef NDEBUG
void AssertMainThread(std::source_location p_caller) {
    if (IsMainThread()) return;
    std::fprintf(stderr, "%s:%u: %s belongs to the main thread, called from another one\n", p_caller.file_name(),
                 static_cast<unsigned>(p_caller.line()), p_caller.function_name());
    std::abort();
}
#endif

}
