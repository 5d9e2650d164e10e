// The leaves of behaviour trees, and the variables that they share. Main thread only, once a tree has an owner.
#pragma once
#include <any>
#include <cstdint>
#include <map>
#include <string>

#include "engine/Fields.h"

namespace Drovix::Engine {

class Object;

/// Variables by name. The tree defines them, and their types don't change.
struct Blackboard {
    std::map<std::string, std::any, std::less<>> Variables;
};

/// A parameter of a task. It has its own value, or is bound to a variable.
template <class T>
class Parameter {
public:
    using Value = T;
    Parameter(T p_own = {}) : m_own(std::move(p_own)) {}

    bool IsBound() const { return !m_name.empty(); }
    T& operator*() { return m_variable ? *m_variable : m_own; }
    T* operator->() { return &**this; }

    void BindTo(std::string p_name) { m_name = std::move(p_name); }
    void Connect(Blackboard& p_board) {
        if (IsBound()) m_variable = &std::any_cast<T&>(p_board.Variables.at(m_name));
    }

private:
    T m_own;
    std::string m_name;
    T* m_variable = nullptr;
};

enum class ECompare : uint8_t { Equal, Greater, Less, GreaterOrEqual, LessOrEqual };
VALUES(ECompare, Equal, Greater, Less, GreaterOrEqual, LessOrEqual)

constexpr bool Compare(float p_left, ECompare p_how, float p_right) {
    const bool results[] = {p_left == p_right, p_left > p_right, p_left < p_right, p_left >= p_right,
                            p_left <= p_right};
    return p_how <= ECompare::LessOrEqual && results[static_cast<int>(p_how)];
}

enum class EStatus : uint8_t { Failure, Success, Running };

/// A task belongs to one place in the tree of one agent. Its fields keep their values between runs.
class Task {
public:
    virtual ~Task() = default;
    /// Called once, before all other functions.
    virtual void OnInit(Object& /*p_agent*/) {}

    /// Starts the task if it isn't running. Then updates it, unless the start has already ended it.
    EStatus Step(float p_seconds);
    void Interrupt();

protected:
    virtual void OnExecute() {}
    virtual void OnUpdate() {}
    virtual void OnStop() {}  ///< called when the task has ended or was interrupted

    /// Only the first call of a run counts.
    void EndAction(bool p_isSuccess = true);
    /// The seconds that its steps have taken; 0 in the first step. The time stands still while the tree isn't stepped.
    float ElapsedTime() const { return static_cast<float>(m_steps) * m_stepLength; }

private:
    EStatus m_status = EStatus::Failure;
    uint32_t m_steps = 0;
    float m_stepLength = 0;
};

/// A task that ends at once. Its result is the answer to a question.
class ConditionTask : public Task {
protected:
    virtual bool OnCheck() = 0;

private:
    void OnExecute() final { EndAction(OnCheck()); }
};

}
