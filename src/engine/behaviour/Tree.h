// Behaviour trees: their parts, and a running tree. docs/behaviour.md says how to write them.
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
        Selector,  ///< one after the other, until one succeeds. An earlier one interrupts when its While becomes true
        Parallel,  ///< all in each step; ends with the first one that ends, and with its result
        Repeat,    ///< a sequence that is repeated for ever, at most once in a step
        Optional,  ///< a sequence that succeeds in any case
        Not        ///< a sequence with the opposite result
    };

    EKind Kind = EKind::Sequence;
    std::function<std::unique_ptr<Task>(Blackboard&)> MakeTask;
    std::vector<NodeDesign> Children;

    // If one of these conditions is false, the node fails instead of starting.
    std::vector<NodeDesign> If;
    std::vector<NodeDesign> While;  ///< checked in each step: if one is false, the node is interrupted and fails
    float Cooldown = 0;             ///< seconds since it last ended
};
VALUES(NodeDesign::EKind, Task, Sequence, Selector, Parallel, Repeat, Optional, Not)

/// A tree's description. It never changes, and all agents share it.
struct TreeDesign {
    Blackboard Defaults;
    NodeDesign Root;
};

/// The tree of one agent. It starts again whenever it has ended.
class TreeOwner {
public:
    /// Values on the board replace the defaults of the tree's variables, if name and type are the same.
    TreeOwner(const TreeDesign& p_design, const Blackboard* p_board, Object& p_agent);
    ~TreeOwner();

    void Step(float p_seconds);
    /// Interrupts the running tasks. The destructor doesn't do that, because the agent may already be gone, and tasks
    /// may need it.
    void Stop();

private:
    class Node;
    Blackboard m_board;
    std::unique_ptr<Node> m_root;
    double m_now = 0;
};

}
