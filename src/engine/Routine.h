// Routines: functions that wait across frames. Main thread only.
//
//     Routine Blink(Lamp& p_lamp) {
//         p_lamp.On();                  // the first step runs inside StartRoutine
//         co_await Seconds(0.5f);       // game time
//         p_lamp.Off();
//         co_await NextFrame();
//         co_await Until([&] { return p_lamp.IsCold(); });
//         co_await Blink(p_lamp);       // until the other routine has ended; its exception arrives here
//     }
//
// What a routine refers to must outlive it: take texts by value, and keep a lambda with captures until it has ended.
//
// g++ 12 destroys twice what a lambda holds by value, or a braced aggregate, when it is written inside a co_await
// expression: `co_await Send([text] { ... })`. Give it a name in the line before. Until refuses such a condition.
#pragma once
#include <concepts>
#include <coroutine>
#include <exception>
#include <memory>
#include <source_location>
#include <type_traits>
#include <utility>

namespace Drovix::Engine {

struct RoutineState;

/// What a routine function returns. It does nothing until it is started or awaited.
class [[nodiscard]] Routine {
public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    Routine() = default;
    explicit Routine(Handle p_handle) : m_handle(p_handle) {}
    Routine(Routine&& p_other) noexcept : m_handle(std::exchange(p_other.m_handle, {})) {}
    Routine& operator=(Routine&& p_other) noexcept {
        std::swap(m_handle, p_other.m_handle);
        return *this;
    }
    ~Routine() {
        if (m_handle) m_handle.destroy();
    }

    bool await_ready() const { return !m_handle || m_handle.done(); }
    void await_suspend(Handle p_awaiting) const;
    void await_resume() const;

private:
    friend struct RoutineState;
    Handle m_handle;
};

struct Routine::promise_type {
    Routine get_return_object(std::source_location p_function = std::source_location::current()) {
        Function = p_function;
        return Routine(Handle::from_promise(*this));
    }
    std::suspend_always initial_suspend() const noexcept { return {}; }
    std::suspend_always final_suspend() const noexcept { return {}; }
    void return_void() const {}
    void unhandled_exception() { Error = std::current_exception(); }

    RoutineState* State = nullptr;  ///< of the started routine that this one is, or is awaited by
    Handle Awaiting;                ///< the routine that goes on when this one ends
    std::exception_ptr Error;
    std::source_location Function;  ///< of the routine, for the log
};

/// What a routine waits for. Asked once a frame, from the next frame on, until it says yes.
/// An exception of the question reaches the routine.
class AWait {
public:
    virtual bool IsOver() = 0;

    bool await_ready() const { return false; }
    void await_suspend(Routine::Handle p_awaiting);
    void await_resume() const {
        if (m_error) std::rethrow_exception(m_error);
    }

protected:
    AWait() = default;
    ~AWait() = default;

private:
    friend struct RoutineState;
    std::exception_ptr m_error;
};

class NextFrame final : public AWait {
public:
    bool IsOver() override { return true; }
};

/// Game time. With 0 it is over in the next frame.
class Seconds final : public AWait {
public:
    explicit Seconds(double p_seconds);
    bool IsOver() override;

private:
    double m_end;
};

/// A condition with a name is not copied.
template <std::predicate TCondition>
class Until final : public AWait {
    static_assert(std::is_trivially_destructible_v<TCondition>, "name the condition before co_await: see Routine.h");

public:
    explicit Until(TCondition&& p_condition) : m_condition(std::forward<TCondition>(p_condition)) {}
    bool IsOver() override { return m_condition(); }

private:
    TCondition m_condition;
};
template <class TCondition>
Until(TCondition&&) -> Until<TCondition>;

/// A started routine. Dropping the handle does not stop it.
class RunningRoutine {
public:
    RunningRoutine() = default;
    bool IsRunning() const;
    /// It never resumes; its locals are destroyed now. From inside its own step it runs on to its next wait first.
    /// Nothing happens when it has ended.
    void Stop();

private:
    friend RunningRoutine StartRoutine(Routine p_routine);
    std::weak_ptr<RoutineState> m_state;
};

/// Runs the first step at once, then one step a frame at most. An exception ends only this routine and is logged.
RunningRoutine StartRoutine(Routine p_routine);

}
