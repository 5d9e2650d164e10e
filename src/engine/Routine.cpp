#include "engine/Routine.h"

#include <algorithm>
#include <string>
#include <vector>

#include "engine/Failure.h"
#include "engine/Loop.h"
#include "engine/MainThread.h"
#include "engine/ObjectTable.h"
#include "engine/RoutineState.h"

namespace Drovix::Engine {

/// All routines in the order in which they have started. The list is never destroyed, like the table of objects.
static std::vector<std::shared_ptr<RoutineState>>& Started() {
    static auto& routines = *new std::vector<std::shared_ptr<RoutineState>>;
    return routines;
}

static void Report(const Routine::promise_type& p_promise) {
    std::string name = p_promise.Function.function_name();
    if (name.starts_with("Drovix::Engine::Routine ")) name.erase(0, name.find(' ') + 1);
    LogFailure(name, p_promise.Error);
}

void Routine::await_suspend(Handle p_awaiting) const {
    promise_type& promise = m_handle.promise();
    promise.State = p_awaiting.promise().State;
    promise.Awaiting = p_awaiting;
    promise.State->Innermost = m_handle;
}

void Routine::await_resume() const {
    if (m_handle && m_handle.promise().Error) std::rethrow_exception(m_handle.promise().Error);
}

void AWait::await_suspend(Routine::Handle p_awaiting) {
    RoutineState& state = *p_awaiting.promise().State;
    state.Wait = this;
    state.WaitsSince = FrameCount();
}

// Frame times are sums and lengths are often 32-bit floats: both round, and a wait of 15 frames must not take 16.
static constexpr double ROUNDING = 1e-4;

Seconds::Seconds(double p_seconds) : m_end(GameTime() + p_seconds - ROUNDING) {}
bool Seconds::IsOver() { return GameTime() >= m_end; }

void RoutineState::Step() {
    const DestroyLater later;
    IsStepping = true;
    if (!Wait || IsWaitOver()) RunToNextWait();
    IsStepping = false;
    if (HasEnded) Free();
}

bool RoutineState::IsWaitOver() const {
    try {
        return Wait->IsOver();
    } catch (...) {
        Wait->m_error = std::current_exception();
        return true;
    }
}

void RoutineState::RunToNextWait() {
    Wait = nullptr;
    // Nested routines return to this loop instead of resuming each other, so that a long chain can't use up the stack.
    while (!Wait && !HasEnded) {
        const Routine::Handle current = Innermost;
        current.resume();
        if (!current.done()) continue;
        Innermost = current.promise().Awaiting;
        if (Innermost && !HasEnded) continue;
        HasEnded = true;
        if (current.promise().Error) Report(current.promise());
    }
}

void RoutineState::Stop() {
    if (HasEnded) return;
    HasEnded = true;
    if (!IsStepping) Free();
}

void RoutineState::Free() {
    const DestroyLater later;
    const Routine freed = std::move(Root);
}

void StepRoutines() {
    auto& routines = Started();
    // The loop uses an index, because steps may start routines. A wait that has begun in this frame ends in the next
    // one at the earliest.
    for (size_t i = 0; i < routines.size(); ++i) {
        RoutineState& state = *routines[i];
        if (!state.HasEnded && state.WaitsSince != FrameCount()) state.Step();
    }
    std::erase_if(routines, [](const auto& p_state) { return p_state->HasEnded; });
}

void StopRoutines() {
    auto& routines = Started();
    for (size_t i = 0; i < routines.size(); ++i) routines[i]->Stop();
}

bool AreRoutinesRunning() {
    return std::ranges::any_of(Started(), [](const auto& p_state) { return !p_state->HasEnded; });
}

bool RunningRoutine::IsRunning() const {
    const auto state = m_state.lock();
    return state && !state->HasEnded;
}

void RunningRoutine::Stop() {
    const auto state = m_state.lock();
    if (!state) return;
    AssertMainThread();
    state->Stop();
}

static std::shared_ptr<RoutineState> Enlist(Routine p_routine) {
    AssertMainThread();
    return Started().emplace_back(std::make_shared<RoutineState>(std::move(p_routine)));
}

void RunningRoutine::Start(Routine p_routine) {
    Stop();
    if (p_routine.await_ready()) return;
    const auto state = Enlist(std::move(p_routine));
    m_state = state;  // before the first step: that may stop the routine, or destroy this handle
    state->Step();
}

RunningRoutine& RunningRoutine::operator=(RunningRoutine&& p_other) noexcept {
    RunningRoutine former;
    former.m_state = std::exchange(m_state, std::exchange(p_other.m_state, {}));
    return *this;
}

void Routines::Start(Routine p_routine) {
    std::erase_if(m_started, [](const RunningRoutine& p_started) { return !p_started.IsRunning(); });
    m_started.emplace_back().Start(std::move(p_routine));
}

void LetRun(Routine p_routine) {
    if (!p_routine.await_ready()) Enlist(std::move(p_routine))->Step();
}

Routine CallAfter(double p_seconds, std::function<void()> p_action) {
    co_await Seconds(p_seconds);
    p_action();
}

}
