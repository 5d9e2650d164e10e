// Routines: functions that wait across frames. Main thread only.
//
//     Routine Blink(Lamp& p_lamp) {
//         p_lamp.On();                  // the first step runs inside Start
//         co_await Seconds(0.5f);       // game time
//         p_lamp.Off();
//         co_await NextFrame();
//         co_await Until([&] { return p_lamp.IsCold(); });
//         co_await Blink(p_lamp);       // until the other routine has ended; its exception arrives here
//     }
//
//     RunningRoutine m_blinking;        // a member: the routine ends with its owner, or when another one is started
//     m_blinking.Start(Blink(lamp));
//
//     LetRun(Blink(lamp));              // belongs to nobody and runs to its end
//
// Everything that a routine refers to must live longer than the routine: take texts by value, and keep a lambda with
// captures until the routine has ended.
//
// g++ 12 destroys twice what a lambda holds by value, or a braced aggregate, when it is written inside a co_await
// expression: `co_await Send([text] { ... })`. Give it a name in the line before. Until refuses such a condition.
#pragma once
#include <concepts>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <source_location>
#include <type_traits>
#include <utility>
#include <vector>

namespace Drovix::Engine {

struct RoutineState;

/// The result of a routine function. It does nothing until it is started or awaited.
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

    RoutineState* State = nullptr;  ///< the started routine: this one, or the one that awaits it
    Handle Awaiting;                ///< the routine that goes on when this one ends
    std::exception_ptr Error;
    std::source_location Function;  ///< of the routine, for the log
};

/// Something for which a routine can wait. It is asked once in each frame, from the next frame on, until it is ready.
/// If it throws, the routine gets the exception.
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

/// Waits for game time. With 0, the wait ends in the next frame.
class Seconds final : public AWait {
public:
    explicit Seconds(double p_seconds);
    bool IsOver() override;

private:
    double m_end;
};

/// If the condition is a variable, it is not copied.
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

/// The routine that an object has started, and that ends with it: it is stopped when this handle is destroyed. Members
/// die in reverse order, so declare it after what the locals of the routine use while they are destroyed.
class [[nodiscard]] RunningRoutine {
public:
    RunningRoutine() = default;
    explicit RunningRoutine(Routine p_routine) { Start(std::move(p_routine)); }
    RunningRoutine(RunningRoutine&&) = default;
    RunningRoutine& operator=(RunningRoutine&& p_other) noexcept;
    ~RunningRoutine() { Stop(); }

    /// Stops the former routine. The new one makes its first step at once, and from the next frame on one step a frame
    /// at most. An exception ends only this routine and is logged.
    void Start(Routine p_routine);
    bool IsRunning() const;
    /// The routine never resumes, and its locals are destroyed now. When it stops itself, it runs on to its next wait
    /// first: until there it must not use what it has destroyed. Nothing happens when it has ended.
    void Stop();

private:
    std::weak_ptr<RoutineState> m_state;
};

/// The routines of an object that has several at once. They end with it.
class Routines {
public:
    void Start(Routine p_routine);

private:
    std::vector<RunningRoutine> m_started;
};

/// Starts a routine that belongs to nobody: only its own end, or that of the program, ends it. So it must own all that
/// it uses, or look whether that is still there.
void LetRun(Routine p_routine);

/// Calls the action after that much game time, in the next frame at the earliest.
Routine CallAfter(double p_seconds, std::function<void()> p_action);

}
