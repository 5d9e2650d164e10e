/*
 * Keeps the set of entities that match one matcher. The context calls Test after a component has
 * come or gone, and uses the returned move to decide whom to tell.
 */
#include "ecs/Group.h"

#include "ecs/Context.h"

namespace Drovix {

Entity* Group::Single() const {
    if (m_entities.size() > 1) {
        std::string names;
        for (const ComponentNumber number : m_matcher.All())
            names.append(names.empty() ? "" : ", ").append(m_context.Info().ComponentNames[number]);
        throw EntityError(m_context.ToText() + " has " + std::to_string(m_entities.size()) + " entities with " + names +
                              " where one is expected",
                          "Walk the group, or find out who creates the second.");
    }
    return m_entities.First();
}

void Group::AddListener(IGroupListener& p_listener) {
    // Has to be asked before the listener is added, since the list isn't empty afterwards and the
    // context would never learn that the group is heard.
    if (m_listeners.empty()) m_context.OnHeard(*this);
    m_listeners.Add(p_listener);
}

// Adding a member again or removing a stranger gives None, so listeners hear only of real moves.
Group::EMove Group::Test(Entity& p_entity) {
    if (m_matcher.Matches(p_entity)) return m_entities.Add(p_entity) ? EMove::Entered : EMove::None;
    return m_entities.Remove(p_entity) ? EMove::Left : EMove::None;
}

}
