// Behaviour trees: what they are made of, and one that runs. docs/behaviour.md has their text.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "engine/behaviour/Task.h"

namespace Drovix::Engine {

struct NodeDesign {
    enum class EKind : uint8_t {
        Task,
        Sequence,  ///< one after the other, until one fails
        Selector,  ///< one after the other, until one succeeds. An earlier one whose While has come true interrupts
        Parallel,  ///< all in each step; ends as the first that ends
        Repeat,    ///< a sequence without end, whatever its results: once a step at most
        Optional,  ///< a sequence that succeeds in any case
        Not        ///< a sequence with the other result
    };

    EKind Kind = EKind::Sequence;
    std::function<std::unique_ptr<Task>(Blackboard&)> MakeTask;
    std::vector<NodeDesign> Children;

    // Without all these a node fails instead of starting.
    std::vector<NodeDesign> If;
    std::vector<NodeDesign> While;  ///< asked again in each step: the node is interrupted, and fails
    float Cooldown = 0;             ///< seconds since it last ended
};
VALUES(NodeDesign::EKind, Task, Sequence, Selector, Parallel, Repeat, Optional, Not)

/// Constant, and shared by all who run it.
struct TreeDesign {
    Blackboard Defaults;
    NodeDesign Root;
};

/// The tree of one agent. It starts again whenever it has ended.
class TreeOwner {
public:
    /// What the board has of the tree's variables, in their types, replaces their defaults.
    TreeOwner(const TreeDesign& p_design, const Blackboard* p_board, Object& p_agent);
    ~TreeOwner();

    void Step(float p_seconds);
    /// Interrupts what runs. The destructor doesn't: tasks may need an agent that is gone by then.
    void Stop();

private:
    class Node;
    Blackboard m_board;
    std::unique_ptr<Node> m_root;
    double m_now = 0;
};

}
