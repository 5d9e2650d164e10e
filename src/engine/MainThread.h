// Scene objects, routines and the game state belong to the thread that started the program.
#pragma once
#include <source_location>

namespace Drovix::Engine {

namespace Detail {
inline constinit thread_local bool IsMainThread = false;
/// Static objects are made by the thread that will run main. This one is made before those of every file that includes
/// this header.
inline const bool IS_MAIN_THREAD_MARKED = IsMainThread = true;
}

/// This is a single read from memory, because the component pools call it all the time.
inline bool IsMainThread() { return Detail::IsMainThread; }

/// Ends the program with the caller's name when called from another thread. Costs nothing in a release build.
#ifdef NDEBUG
inline void AssertMainThread() {}
#else
void AssertMainThread(std::source_location p_caller = std::source_location::current());
#endif

}
