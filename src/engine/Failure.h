// Exceptions that nobody handles end in the log, with the place at which they were raised.
#pragma once
#include <exception>
#include <string>
#include <string_view>
#include <typeinfo>

namespace Drovix::Engine {

class Object;

/// While it lives, it is part of the description of what its thread does: "Server > During > TimerSystem".
class Place {
public:
    explicit Place(std::string_view p_name = {}) : Name(p_name), m_outer(s_innermost) { s_innermost = this; }
    ~Place() { s_innermost = m_outer; }
    Place(const Place&) = delete;
    Place& operator=(const Place&) = delete;

    /// Remembers the present places for an exception that is thrown again. Only the first call for an exception counts.
    /// Any thread.
    static void Note(const std::exception_ptr& p_exception = std::current_exception());

    std::string_view Name;

private:
    const Place* const m_outer;
    static inline thread_local const Place* s_innermost = nullptr;
};

/// Logs an error with the noted place, or else with p_catcher. An error that is repeated in each frame would fill the
/// log. So repetitions are counted, and logged only at 10, 100, 1000 ... Main thread only.
void LogFailure(std::string_view p_catcher, const std::exception_ptr& p_exception, const Object* p_context = nullptr);
void ForgetFailures();

/// The name of a type, such as "Drovix::Transforms::PositionView"
std::string NameOfType(const std::type_info& p_type);

}
