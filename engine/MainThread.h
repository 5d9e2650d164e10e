// Scene objects, routines and the game state belong to the thread that started the program.
#pragma once
#include <source_location>

namespace Drovix::Engine {

bool IsMainThread();

/// Ends the program with the caller's name when called from another thread. Costs nothing in a release build.
#ifdef NDEBUG
inline void AssertMainThread() {}
#else
void AssertMainThread(std::source_location p_caller = std::source_location::current());
#endif

}
