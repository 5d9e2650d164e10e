// For code that must go on although something failed: hand the exception over, and the frame loop reports it like any
// other that leaves the game's code.
//
//     try { handler.Handle(command); } catch (...) { SafeExceptionHandler::Add(std::current_exception()); }
#pragma once
#include <cstddef>
#include <exception>

namespace Drovix {

class SafeExceptionHandler {
public:
    static constexpr int NB_THROWERS = 10;
    /// When something fails for each entity in each tick, more exceptions are added than rethrown. The first ones say
    /// enough.
    static constexpr size_t MOST_WAITING = 1000;

    /// Call it once, at the start. Exceptions that were added earlier are kept until then.
    static void Initialize();

    /// Any thread. At most NB_THROWERS exceptions are rethrown in a frame, in order; the rest follows in the next
    /// frames. While MOST_WAITING are waiting, others are dropped.
    static void Add(std::exception_ptr p_exception);
};

}
