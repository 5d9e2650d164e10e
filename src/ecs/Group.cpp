/*
 * Keeps a group's set in step with component changes and passes them on to its listeners. The set
 * changes before the listeners are called, so they already find the entity in or out of it. Their
 * errors gather in the caller's FirstError, which the caller must raise.
 */
#include "ecs/Group.h"

#include "ecs/Context.h"

namespace Drovix {

Entity* Group::Single() const {
    if (m_entities.size() > 1) {
        std::string names;
        // Names only the components that every member must have; the matcher's other two lists
        // don't show up in the message.
        for (const ComponentNumber number : m_matcher.All())
            names.append(names.empty() ? "" : ", ").append(m_context.Info().ComponentNames[number]);
        throw EntityError(m_context.ToText() + " has " + std::to_string(m_entities.size()) + " entities with " + names +
                              " where one is expected",
                          "Walk the group, or find out who creates the second.");
    }
    return m_entities.First();
}

void Group::AddListener(IGroupListener& p_listener) {
    // Also runs again when a listener comes after the last one was removed.
    if (m_listeners.empty()) m_context.OnHeard(*this);
    m_listeners.push_back(&p_listener);
}

void Group::Test(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component, FirstError& p_error) {
    // Add and Remove return true only when membership changes. If the group wants 1 and 2, an
    // entity with 1 enters on getting 2, and getting 3 later calls nobody.
    if (m_matcher.Matches(p_entity)) {
        // An entity that is being destroyed loses its components one by one. It may match for a moment, when it has
        // lost the component that kept it out, and must not enter.
        if (!p_entity.IsEnabled() || !m_entities.Add(p_entity)) return;
        for (IGroupListener* listener : m_listeners)
            p_error.Try([&] { listener->OnEntered(p_entity, p_number, p_component); });
    } else if (m_entities.Remove(p_entity)) {
        for (IGroupListener* listener : m_listeners)
            p_error.Try([&] { listener->OnLeft(p_entity, p_number, p_component); });
    }
}

void Group::Update(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous,
                   const AnyComponent& p_now, FirstError& p_error) {
    if (!m_entities.Contains(p_entity)) return;
    for (IGroupListener* listener : m_listeners)
        p_error.Try([&] { listener->OnUpdated(p_entity, p_number, p_previous, p_now); });
}

}
