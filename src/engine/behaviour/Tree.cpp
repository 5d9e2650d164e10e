/*
 * Runs one agent's behaviour tree, one step at a time. The owner copies the variables and builds
 * nodes that mirror the design, then each step goes down from the root with the current time. A
 * node first asks its guards, then steps its task or its children, and keeps its place while the
 * result is Running. Normal ends and interruptions go through the same reset, which also starts
 * the cooldown.
 */
#include "engine/behaviour/Tree.h"

#include <algorithm>

namespace Drovix::Engine {

using enum EStatus;

EStatus Task::Step(float p_seconds) {
    m_stepLength = p_seconds;
    if (m_status == Running) {
        ++m_steps;
    } else {
        m_status = Running;
        m_steps = 0;
        OnExecute();
    }
    if (m_status == Running) OnUpdate();
    return m_status;
}

void Task::Interrupt() { EndAction(false); }

void Task::EndAction(bool p_isSuccess) {
    if (m_status != Running) return;
    // The status changes before OnStop, so an EndAction inside OnStop does nothing.
    m_status = p_isSuccess ? Success : Failure;
    OnStop();
}

class TreeOwner::Node {
public:
    struct Time {
        double Now;
        float Step;
    };

    Node(const NodeDesign& p_design, Blackboard& p_board, Object& p_agent)
        : m_kind(p_design.Kind), m_cooldown(p_design.Cooldown) {
        if (p_design.MakeTask) {
            m_task = p_design.MakeTask(p_board);
            m_task->OnInit(p_agent);
        }
        for (const NodeDesign& child : p_design.Children) m_children.emplace_back(child, p_board, p_agent);
        for (const NodeDesign& guard : p_design.If) m_if.emplace_back(guard, p_board, p_agent);
        for (const NodeDesign& guard : p_design.While) m_while.emplace_back(guard, p_board, p_agent);
    }

    EStatus Step(Time p_time) {
        if (m_isRunning ? Hold(m_while, p_time) : CanStart(p_time)) return Run(p_time);
        // A node that couldn't start isn't running, so this leaves its cooldown as it was.
        Interrupt(p_time);
        return Failure;
    }

    void Interrupt(Time p_time) {
        if (!m_isRunning) return;
        // Does nothing if the task has ended by itself, so OnStop runs once for each run.
        if (m_task) m_task->Interrupt();
        for (Node& child : m_children) child.Interrupt(p_time);
        m_isRunning = false;
        m_current = 0;
        m_restsUntil = p_time.Now + m_cooldown;
    }

private:
    static bool Hold(std::vector<Node>& p_guards, Time p_time) {
        // A guard that is still Running counts as false. The guards after the first false one
        // aren't stepped.
        return std::ranges::all_of(p_guards, [&](Node& p_guard) { return p_guard.Step(p_time) == Success; });
    }

    bool CanStart(Time p_time) { return p_time.Now >= m_restsUntil && Hold(m_while, p_time) && Hold(m_if, p_time); }

    EStatus Run(Time p_time) {
        m_isRunning = true;
        const EStatus status = RunKind(p_time);
        // Also stops the children of a Parallel that still run when another has ended.
        if (status != Running) Interrupt(p_time);
        return status;
    }

    EStatus RunKind(Time p_time) {
        using EKind = NodeDesign::EKind;
        if (m_kind == EKind::Task) return m_task->Step(p_time.Step);
        if (m_kind == EKind::Selector) return RunSelector(p_time);
        if (m_kind == EKind::Parallel) {
            for (Node& child : m_children)
                if (const EStatus status = child.Step(p_time); status != Running) return status;
            return Running;
        }
        const EStatus status = RunWhile(Success, p_time);
        if (status == Running || m_kind == EKind::Sequence) return status;
        if (m_kind == EKind::Not) return status == Success ? Failure : Success;
        // The next step begins with the first child again, even after a failure.
        m_current = 0;
        return m_kind == EKind::Repeat ? Running : Success;
    }

    // With child 2 running, child 0 takes over if it has a While and can start: child 2 stops
    // first, then child 0 runs. If child 0 fails at once, the search goes on from child 1 in the
    // same step.
    EStatus RunSelector(Time p_time) {
        for (size_t i = 0; i < m_current; ++i) {
            if (m_children[i].m_while.empty() || !m_children[i].CanStart(p_time)) continue;
            m_children[m_current].Interrupt(p_time);
            m_current = i;
            if (const EStatus status = m_children[i].Run(p_time); status != Failure) return status;
            ++m_current;
            break;
        }
        return RunWhile(Failure, p_time);
    }

    EStatus RunWhile(EStatus p_result, Time p_time) {
        for (; m_current < m_children.size(); ++m_current)
            if (const EStatus status = m_children[m_current].Step(p_time); status != p_result) return status;
        return p_result;
    }

    NodeDesign::EKind m_kind;
    bool m_isRunning = false;
    float m_cooldown;
    // With a cooldown of 2, a node that ended at 5 can start again from 7.
    double m_restsUntil = 0;
    size_t m_current = 0;
    std::unique_ptr<Task> m_task;
    std::vector<Node> m_children, m_if, m_while;
};

TreeOwner::TreeOwner(const TreeDesign& p_design, const Blackboard* p_board, Object& p_agent)
    : m_board(p_design.Defaults) {
    if (p_board)
        for (auto& [name, value] : m_board.Variables)
            if (const auto given = p_board->Variables.find(name);
                given != p_board->Variables.end() && given->second.type() == value.type())
                value = given->second;
    // Tasks may keep pointers to values on this board, so the given values must be in place
    // before.
    m_root = std::make_unique<Node>(p_design.Root, m_board, p_agent);
}

TreeOwner::~TreeOwner() = default;

void TreeOwner::Step(float p_seconds) {
    m_root->Step({m_now, p_seconds});
    m_now += p_seconds;
}

void TreeOwner::Stop() { m_root->Interrupt({m_now, 0}); }

}
