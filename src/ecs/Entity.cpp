/*
 * Changes an entity's components by number and tells its context about each change, except in the
 * silent path. Each change first checks the thread and that the entity is enabled, then updates
 * the component table, and only then calls the context, so whoever hears of it finds the table in
 * its new state. The table holds raw instance pointers that own a reference, which Adopt and
 * Detach move in and out. A retain count decides when the context may reuse the entity's memory.
 */
#include "ecs/Entity.h"

#include "ecs/Context.h"
#include "ecs/Errors.h"
#include "engine/MainThread.h"

namespace Drovix {

static_assert(sizeof(Entity) == 4 * 64);

// The table doesn't release its pointers when they are erased, so each one is adopted by a
// temporary that drops the reference at once. First is asked anew each time because Erase changes
// the table.
Entity::~Entity() {
    for (ComponentNumber number; (number = m_components.First()) != NO_NUMBER;)
        AnyComponent::Adopt(m_components.Erase(number));
}

AnyComponent Entity::Get(ComponentNumber p_number) const {
    ComponentInstance* const* found = m_components.Find(p_number);
    if (!found) RaiseMissing(p_number);
    // Hold, not Adopt: the table keeps its own reference beside the one returned.
    return AnyComponent::Hold(*found);
}

void Entity::Add(ComponentNumber p_number, AnyComponent p_component) {
    Engine::AssertMainThread();
    CheckEnabled("Cannot add component '%' to ", p_number);
    if (m_components.Has(p_number))
        Raise("Cannot add component '%' to ", p_number, "You should check Has before adding it or use Replace.");
    m_context.OnAdded(*this, p_number, m_components.Insert(p_number, std::move(p_component)));
}

void Entity::Put(ComponentNumber p_number, AnyComponent p_component) {
    Engine::AssertMainThread();
    CheckEnabled("Cannot replace component '%' on ", p_number);
    ComponentInstance** found = m_components.Find(p_number);
    if (!found) return Add(p_number, std::move(p_component));
    assert(p_component);
    ComponentInstance* now = p_component.Detach();
    // The exchange moves the old instance's reference out of the table and into the argument, so
    // the old value outlives the swap while the context reports both.
    m_context.OnReplaced(*this, p_number, AnyComponent::Adopt(std::exchange(*found, now)), now);
}

void Entity::Remove(ComponentNumber p_number) {
    Engine::AssertMainThread();
    CheckEnabled("Cannot remove component '%' from ", p_number);
    if (!m_components.Has(p_number))
        Raise("Cannot remove component '%' from ", p_number,
              "You should check if an entity has the component before removing it.");
    m_context.OnRemoved(*this, p_number, AnyComponent::Adopt(m_components.Erase(p_number)));
}

AnyComponent Entity::PutSilently(ComponentNumber p_number, AnyComponent p_component) {
    Engine::AssertMainThread();
    CheckEnabled("Cannot replace component '%' on ", p_number);
    if (ComponentInstance** found = m_components.Find(p_number)) {
        AnyComponent previous = AnyComponent::Adopt(std::exchange(*found, p_component.Detach()));
        // Passes a copy, which the context keeps only while listeners are being called; references
        // they got to the old value then stay valid even if the caller drops the result.
        m_context.LetGoLater(previous);
        return previous;
    }
    m_components.Insert(p_number, std::move(p_component));
    return {};
}

Engine::PooledVector<ComponentNumber> Entity::Numbers() const {
    Engine::PooledVector<ComponentNumber> numbers;
    numbers.reserve(m_components.Count());
    // Next includes the number it is given, hence the + 1: with components 2 and 5, Next(3) gives
    // 5 and Next(6) ends the loop.
    for (ComponentNumber number = m_components.First(); number != NO_NUMBER;
         number = m_components.Next(static_cast<ComponentNumber>(number + 1)))
        numbers.push_back(number);
    return numbers;
}

void Entity::AddDestroyListener(IDestroyListener& p_listener) {
    if (!m_enabled) throw EntityError("Cannot follow " + ToText() + "!", "It is destroyed already.");
    if (!m_destroyListeners) m_destroyListeners = std::make_unique<Listeners<IDestroyListener>>();
    m_destroyListeners->Add(p_listener);
}

void Entity::RemoveDestroyListener(IDestroyListener& p_listener) {
    if (m_destroyListeners) m_destroyListeners->Remove(p_listener);
}

void Entity::Release() {
    // The context retains a living entity too.
    if (m_retains == (m_enabled ? 1 : 0))
        throw EntityError(ToText() + " is released more often than retained", "Pair the calls.");
    if (--m_retains == 0) m_context.Reuse(*this);
}

std::string Entity::ToText() const {
    std::string text = m_context.ToText() + "_" + std::to_string(m_creationIndex) + "(";
    const char* separator = "";
    for (const ComponentNumber number : Numbers()) {
        text.append(separator).append(m_context.Info().NameOf(number));
        separator = ", ";
    }
    return text + ")";
}

void Entity::RaiseMissing(ComponentNumber p_number) const {
    Raise("Cannot get component '%' from ", p_number,
          "You should check if an entity has the component before getting it.");
}

void Entity::RaiseDestroyed(const char* p_what, ComponentNumber p_number) const {
    Raise(p_what, p_number, "The entity is destroyed: keep its id or an EntityHandle across ticks, not a reference.");
}

void Entity::Raise(std::string p_what, ComponentNumber p_number, const char* p_hint) const {
    // p_what must contain a %, otherwise replace throws std::out_of_range instead of the
    // EntityError.
    p_what.replace(p_what.find('%'), 1, m_context.Info().NameOf(p_number));
    throw EntityError(p_what + ToText() + "!", p_hint);
}

}
