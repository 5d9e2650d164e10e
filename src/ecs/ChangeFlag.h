#pragma once
#include <utility>
#include <vector>

#include "ecs/Group.h"

namespace Drovix {

/// For a system that compares many entities with something, which is needed only after a change. It costs nothing in
/// ticks in which nobody comes, goes or gets another value. Must end before the contexts that it watches.
class ChangeFlag final : IGroupListener {
public:
    ChangeFlag() = default;
    ~ChangeFlag() {
        for (Group* group : m_groups) group->RemoveListener(*this);
    }
    ChangeFlag(const ChangeFlag&) = delete;
    ChangeFlag& operator=(const ChangeFlag&) = delete;

    /// A change is an entity that enters or leaves the group, or a replaced component that the group's matcher names.
    template <class TContext>
    void Watch(GroupOf<TContext> p_group) {
        m_groups.push_back(&p_group.Untyped());
        m_groups.back()->AddListener(*this);
    }
    /// True after a change since the last call, and the first time.
    bool Take() { return std::exchange(m_isSet, false); }

private:
    void OnEntered(Entity&, ComponentNumber, const AnyComponent&) override { m_isSet = true; }
    void OnLeft(Entity&, ComponentNumber, const AnyComponent&) override { m_isSet = true; }

    std::vector<Group*> m_groups;
    bool m_isSet = true;
};

}
