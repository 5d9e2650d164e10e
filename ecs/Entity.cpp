/*
 * Changes the components of one entity and reports each change to its context. The table is always
 * altered before the context is told, so groups and listeners find the new state on the entity.
 * Holds on instances pass from AnyComponent into the table by Detach and back out by Adopt. A
 * retain count decides when the context may use the entity again.
 */
#include "ecs/Entity.h"

#include "ecs/Context.h"
#include "ecs/Errors.h"

namespace Drovix {

Entity::~Entity() {
    // Each adopted instance is a temporary that gives up the table's hold at once. Groups and
    // listeners hear nothing of it.
    for (ComponentNumber number; (number = m_components.First()) != NO_NUMBER;)
        AnyComponent::Adopt(m_components.Erase(number));
}

AnyComponent Entity::Get(ComponentNumber p_number) const {
    ComponentInstance* const* found = m_components.Find(p_number);
    if (!found) RaiseMissing(p_number);
    // Takes a hold of its own, so the result stays readable after the component is removed or
    // replaced.
    return AnyComponent::Hold(*found);
}

void Entity::Add(ComponentNumber p_number, AnyComponent p_component) {
    CheckEnabled();
    if (m_components.Has(p_number))
        throw EntityError(ToText() + " already has " + std::string(m_context.Info().ComponentNames[p_number]),
                          "Test with Has first, or use Replace.");
    ComponentInstance* now = p_component.Detach();
    m_components.Insert(p_number, now);
    m_context.OnAdded(*this, p_number, now);
}

// Adds when the component is missing and replaces otherwise, so groups are tested again only in
// the first case.
void Entity::Put(ComponentNumber p_number, AnyComponent p_component) {
    CheckEnabled();
    ComponentInstance** found = m_components.Find(p_number);
    if (!found) return Add(p_number, std::move(p_component));
    ComponentInstance* now = p_component.Detach();
    // The new instance is in the table before OnReplaced runs; the old one travels along as the
    // argument.
    m_context.OnReplaced(*this, p_number, AnyComponent::Adopt(std::exchange(*found, now)), now);
}

void Entity::Remove(ComponentNumber p_number) {
    CheckEnabled();
    if (!m_components.Has(p_number)) RaiseMissing(p_number);
    // Erase runs while the arguments are made, so the entity no longer has the component when
    // groups are tested.
    m_context.OnRemoved(*this, p_number, AnyComponent::Adopt(m_components.Erase(p_number)));
}

// Skips groups and listeners. A component that wasn't there is inserted without any group being
// tested, and the result is then empty.
AnyComponent Entity::PutSilently(ComponentNumber p_number, AnyComponent p_component) {
    CheckEnabled();
    if (ComponentInstance** found = m_components.Find(p_number)) {
        AnyComponent previous = AnyComponent::Adopt(std::exchange(*found, p_component.Detach()));
        // A change in progress may still be showing the old instance, even if the caller drops the
        // returned one.
        m_context.KeepForListeners(previous);
        return previous;
    }
    m_components.Insert(p_number, p_component.Detach());
    return {};
}

std::vector<ComponentNumber> Entity::Numbers() const {
    std::vector<ComponentNumber> numbers;
    numbers.reserve(m_components.Count());
    for (ComponentNumber number = m_components.First(); number != NO_NUMBER;
         number = m_components.Next(static_cast<ComponentNumber>(number + 1)))
        numbers.push_back(number);
    return numbers;
}

void Entity::AddDestroyListener(IDestroyListener& p_listener) {
    CheckEnabled();
    if (!m_destroyListeners) m_destroyListeners = std::make_unique<Listeners<IDestroyListener>>();
    m_destroyListeners->Add(p_listener);
}

void Entity::RemoveDestroyListener(IDestroyListener& p_listener) {
    if (m_destroyListeners) m_destroyListeners->Remove(p_listener);
}

// Pairs with Retain. An entity that its context and one other holder retain goes from 2 to 1 on
// Destroy, and to Reuse when the other lets go.
void Entity::Release() {
    if (m_retains == 0) throw EntityError(ToText() + " is released more often than retained", "Pair the calls.");
    if (--m_retains == 0) m_context.Reuse(*this);
}

std::string Entity::ToText() const {
    std::string text = m_context.ToText() + "_" + std::to_string(m_creationIndex) + "(";
    const char* separator = "";
    for (const ComponentNumber number : Numbers()) {
        text.append(separator).append(m_context.Info().ComponentNames[number]);
        separator = ", ";
    }
    return text + ")";
}

void Entity::RaiseMissing(ComponentNumber p_number) const {
    throw EntityError(ToText() + " has no " + std::string(m_context.Info().ComponentNames[p_number]),
                      "Test with Has first.");
}

void Entity::CheckEnabled() const {
    if (!m_enabled)
        throw EntityError(ToText() + " is destroyed and can't be changed",
                          "Keep an id or an EntityHandle across ticks, not a reference.");
}

}
