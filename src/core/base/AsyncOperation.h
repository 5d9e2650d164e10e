// Work that ends in a later frame, with a result or with an error. Main thread only.
//
//     AsyncOperation<std::string> page = HttpClient::SendAsync(request);
//     co_await page;
//     if (page.HasFailed()) JDebug::LogError(page.ErrorMessage());
//     else Show(page.Result());
#pragma once
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <variant>

#include "engine/Routine.h"

namespace Drovix {

struct OperationError {
    OperationError(int32_t p_code, std::string p_message) : Code(p_code), Message(std::move(p_message)) {}
    int32_t Code;
    std::string Message;
};

/// Copies are the same operation. The code that does the work ends it, once.
template <class T = std::monostate>
class AsyncOperation {
    using State = std::variant<std::monostate, T, OperationError>;  // pending, completed, failed

public:
    class Wait;

    bool IsDone() const { return m_state->index() != 0; }
    bool HasFailed() const { return m_state->index() == 2; }
    /// Throws when there is none.
    const T& Result() const { return std::get<1>(*m_state); }
    int32_t ErrorCode() const { return std::get<2>(*m_state).Code; }
    const std::string& ErrorMessage() const { return std::get<2>(*m_state).Message; }

    void Complete(T p_result = {}) const { End(State(std::in_place_index<1>, std::move(p_result))); }
    void Fail(int32_t p_code, std::string p_message) const {
        End(State(std::in_place_index<2>, p_code, std::move(p_message)));
    }

    /// For routines: they go on in the frame after the operation has ended, or at once when it has ended already.
    Wait operator co_await() const { return Wait(*this); }

private:
    void End(State p_state) const {
        if (IsDone()) throw std::logic_error("AsyncOperation: ended twice");
        *m_state = std::move(p_state);
    }

    std::shared_ptr<State> m_state = std::make_shared<State>();
};

template <class T>
class AsyncOperation<T>::Wait final : public Engine::AWait {
public:
    explicit Wait(const AsyncOperation& p_operation) : m_operation(p_operation) {}
    bool await_ready() const { return m_operation.IsDone(); }
    bool IsOver() override { return m_operation.IsDone(); }

private:
    const AsyncOperation m_operation;
};

}
