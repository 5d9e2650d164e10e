/*
 * Owns the entities of one context and spreads the news of their changes. A change is already in
 * the entity's table when OnAdded, OnReplaced or OnRemoved runs; these pass it to the groups
 * concerned and then to the context's listeners. Errors are gathered on the way and raised last,
 * so the bookkeeping is complete before a caller sees one. Old components and destroyed entities
 * that a running listener may still use wait in two late lists until the outermost Tell ends.
 */
#include "ecs/Context.h"

#include <algorithm>
#include <atomic>

#include "ecs/Errors.h"
#include "ecs/Index.h"
#include "engine/MainThread.h"

namespace Drovix {

Context::Context(const ContextInfo& p_info) : m_info(p_info), m_concerned(p_info.ComponentNames.size()) {
    if (ComponentPlaces() > ComponentTable::MAX_NUMBERS)
        throw EntityError(ToText() + " has " + std::to_string(ComponentPlaces()) + " component places",
                          "Raise ComponentTable::MAX_NUMBERS.");
}

Context::~Context() {
    // MakeEntity constructs entities in place in memory from m_memory, so they need an explicit
    // destructor call and no delete.
    for (Entity* entity : m_entities) entity->~Entity();
}

Entity* Context::MakeEntity(void* p_memory, uint32_t p_slot) { return new (p_memory) Entity(*this, p_slot); }

Entity& Context::CreateEntity() {
    Engine::AssertMainThread();
    Entity* entity = nullptr;
    if (m_free.empty()) {
        void* memory = m_memory.allocate(sizeof(Entity), alignof(Entity));
        // The slot is the entity's index in m_entities, because the size is read before the entity
        // is appended. A reused entity keeps its slot.
        entity = m_entities.emplace_back(MakeEntity(memory, static_cast<uint32_t>(m_entities.size())));
    } else {
        entity = m_free.back();
        m_free.pop_back();
    }
    entity->m_creationIndex = m_nextCreationIndex++;
    entity->m_enabled = true;
    // This is the context's own hold on a living entity. Destroy gives it up, at once or through
    // m_lateEntities.
    entity->Retain();
    ++m_living;
    FirstError error;
    Tell(error, [&](IContextListener& p_listener) { p_listener.OnCreated(*entity); });
    error.Raise();
    return *entity;
}

void Context::Destroy(Entity& p_entity) {
    Engine::AssertMainThread();
    if (&p_entity.Owner() != this)
        throw EntityError(p_entity.ToText() + " doesn't belong to " + ToText(), "Destroy it in its own context.");
    if (!p_entity.IsEnabled())
        throw EntityError("Cannot destroy " + p_entity.ToText() + "!", "It is destroyed already.");
    FirstError error;
    // Listeners hear of the end while the entity is still enabled and has all its components. The
    // destroy listeners further down are called when the components are gone.
    Tell(error, [&](IContextListener& p_listener) { p_listener.OnDestroying(p_entity); });
    // A listener may have destroyed the entity already.
    if (p_entity.IsEnabled()) {
        p_entity.m_enabled = false;
        ++p_entity.m_deaths;
        --m_living;
        RemoveAll(p_entity, error);
        if (auto& listeners = p_entity.m_destroyListeners) {
            error.Try([&] {
                listeners->Call([&](IDestroyListener& p_listener) { p_listener.OnEntityDestroyed(p_entity); });
            });
            listeners.reset();
        }
        // During a Tell, a listener further up the stack may still be working with this entity, so
        // the release waits for LetGo.
        if (m_telling > 0)
            m_lateEntities.push_back(&p_entity);
        else
            p_entity.Release();
    }
    error.Raise();
}

// Removes the components in ascending order. An index relies on that when its key ends with one component and starts
// with one of a lower number.
void Context::RemoveAll(Entity& p_entity, FirstError& p_error) {
    // The table is searched afresh after each removal, because listeners may change it. A
    // component that one of them adds at this number or above is removed too. Each removal has its
    // own Try, so an error doesn't keep the remaining components on the entity.
    for (ComponentNumber number = 0; (number = p_entity.m_components.Next(number)) != NO_NUMBER;)
        p_error.Try([&] { OnRemoved(p_entity, number, AnyComponent::Adopt(p_entity.m_components.Erase(number))); });
}

void Context::Reset() {
    FirstError error;
    // Entities returns a copy, so the loop doesn't depend on lists that Destroy changes. The test
    // is needed because a listener may have destroyed a later entity of the copy, and Destroy
    // throws for such a one.
    for (Entity* entity : Entities())
        if (entity->IsEnabled()) error.Try([&] { Destroy(*entity); });
    // Listeners may have created entities during the reset. Starting again at 0 beside them would
    // give new entities a lower index than older ones.
    if (m_living == 0) m_nextCreationIndex = 0;
    error.Raise();
}

std::vector<Entity*> Context::Entities() const {
    std::vector<Entity*> entities;
    entities.reserve(m_living);
    std::copy_if(m_entities.begin(), m_entities.end(), std::back_inserter(entities),
                 [](const Entity* p_entity) { return p_entity->IsEnabled(); });
    // Reuse breaks the order of m_entities. If the entities 0 and 1 exist, and the first is
    // destroyed and reused with index 2, the slots give 2, 1 and the sort gives 1, 2.
    std::sort(entities.begin(), entities.end(), [](const Entity* p_left, const Entity* p_right) {
        return p_left->CreationIndex() < p_right->CreationIndex();
    });
    return entities;
}

Group& Context::GetGroup(const Matcher& p_matcher) {
    Engine::AssertMainThread();
    // Such a group would hold entities without any of its components, and no change would tell when they come or go.
    if (p_matcher.All().empty() && p_matcher.Any().empty())
        throw EntityError("A group of " + ToText() + " doesn't say what its entities have", "Add an AllOf or AnyOf.");
    // If an unknown number raises an error below, an empty pointer stays in the map. The next call
    // with this matcher finds it empty and checks the numbers again.
    std::unique_ptr<Group>& group = m_groups[p_matcher];
    if (group) return *group;
    for (const ComponentNumber number : p_matcher.Mentioned())
        if (number >= ComponentPlaces() || m_info.ComponentNames[number].empty()) RaiseUnknown(number);
    group = std::make_unique<Group>(*this, p_matcher);
    for (Entity* entity : Entities())
        if (p_matcher.Matches(*entity)) group->m_entities.Add(*entity);
    // From here on, OnAdded and OnRemoved reach the group for each number that its matcher
    // mentions. Entities that matched before were put in directly above.
    for (const ComponentNumber number : p_matcher.Mentioned()) m_concerned[number].Groups.push_back(group.get());
    return *group;
}

size_t Context::NewMatcherNumber() {
    // One counter serves all contexts, so a number is unique in the whole process.
    static std::atomic<size_t> s_next = 0;
    return s_next++;
}

Group& Context::Carriers(ComponentNumber p_number) {
    // The group is remembered by component number, which saves later calls the search by matcher.
    if (Group* known = ConcernedBy(p_number).Carriers) return *known;
    return *(m_concerned[p_number].Carriers = &GetGroup(Matcher({p_number}, {}, {})));
}

AEntityIndex& Context::AddIndex(std::unique_ptr<AEntityIndex> p_index) {
    if (FindIndex(p_index->Name()))
        throw EntityError(ToText() + " already has an index " + p_index->Name(), "Names are unique in a context.");
    return *m_indices.emplace_back(std::move(p_index));
}

AEntityIndex* Context::FindIndex(std::string_view p_name) const {
    for (const auto& index : m_indices)
        if (index->Name() == p_name) return index.get();
    return nullptr;
}

void Context::RaiseNotUnique(ComponentNumber p_number) const {
    const std::string name(m_info.ComponentNames[p_number]);
    throw EntityError(
        "Could not set " + name + "!\n" + ToText() + " already has an entity with " +
            std::string(m_info.ComponentTypes[p_number]) + "!",
        "You should check HasUnique<" + name + ">() before setting it or use ReplaceUnique<" + name + ">().");
}

void Context::RaiseNoCarrier(ComponentNumber p_number) const {
    throw EntityError("No entity of " + ToText() + " has " + std::string(m_info.ComponentTypes[p_number]),
                      "Test with HasUnique first.");
}

void Context::RaiseNoIndex() const {
    throw EntityError(ToText() + " has no such index", "Name it in MakeIndices of app/Indices.cpp.");
}

void Context::RaiseUnknown(ComponentNumber p_number) const {
    throw EntityError(ToText() + " has no component with the number " + std::to_string(p_number),
                      "Name its type in Types.cpp of its folder.");
}

void Context::OnHeard(Group& p_group) {
    for (const ComponentNumber number : p_group.Whom().Mentioned()) {
        std::vector<Group*>& heard = m_concerned[number].Heard;
        // OnReplaced goes through Heard and not through Groups, so a group learns of replaced
        // values only after this call. The search keeps it from being entered twice and updated
        // twice for one change.
        if (std::find(heard.begin(), heard.end(), &p_group) == heard.end()) heard.push_back(&p_group);
    }
}

namespace {
/// Shows listeners an instance that belongs to an entity, without counting one more holder.
class Lent {
public:
    explicit Lent(ComponentInstance* p_instance) : m_component(AnyComponent::Adopt(p_instance)) {}
    // The hold belongs to the entity's table. Without Detach, the member's destructor would drop
    // it, and the table could be left with a pointer to freed memory. A listener that copies the
    // component gets a hold of its own.
    ~Lent() { m_component.Detach(); }
    Lent(const Lent&) = delete;
    Lent& operator=(const Lent&) = delete;
    const AnyComponent& operator*() const { return m_component; }

private:
    AnyComponent m_component;
};
}

void Context::Tell(FirstError& p_error, auto&& p_call) {
    if (m_listeners.empty()) return;
    ++m_telling;
    p_error.Try([&] { m_listeners.Call(p_call); });
    // Only the outermost call lets go. If a listener of OnCreated destroys the new entity, the
    // Tell inside Destroy brings m_telling from 2 back to 1, and the entity joins the late list.
    // The outer Tell then reaches 0 and releases it.
    if (--m_telling == 0 && !(m_lateComponents.empty() && m_lateEntities.empty())) LetGo();
}

void Context::LetGo() {
    // The lists are emptied first: releasing a component may change entities.
    const Engine::PooledVector<Entity*> entities = std::exchange(m_lateEntities, {});
    // A release can lead to another Tell, which may call LetGo again. It finds the lists already
    // emptied, so nothing is released twice.
    std::exchange(m_lateComponents, {}).clear();
    for (Entity* entity : entities) entity->Release();
}

void Context::OnAdded(Entity& p_entity, ComponentNumber p_number, ComponentInstance* p_now) {
    if (p_number >= m_concerned.size()) [[unlikely]] {
        // If the entity kept it, the entity's end would crash the program before anybody reads the error.
        AnyComponent::Adopt(p_entity.m_components.Erase(p_number));
        RaiseUnknown(p_number);
    }
    const Lent now(p_now);
    FirstError error;
    for (Group* group : m_concerned[p_number].Groups) group->Test(p_entity, p_number, *now, error);
    Tell(error, [&](IContextListener& p_listener) { p_listener.OnAdded(p_entity, p_number, *now); });
    error.Raise();
}

void Context::OnReplaced(Entity& p_entity, ComponentNumber p_number, AnyComponent p_previous,
                         ComponentInstance* p_now) {
    const Lent now(p_now);
    FirstError error;
    for (Group* group : m_concerned[p_number].Heard) group->Update(p_entity, p_number, p_previous, *now, error);
    Tell(error, [&](IContextListener& p_listener) { p_listener.OnReplaced(p_entity, p_number, p_previous, *now); });
    // This comes before Raise, because a throw would end the hold on the old value at once, even
    // while listeners of an outer Tell may still be reading it.
    LetGoLater(std::move(p_previous));
    error.Raise();
}

void Context::OnRemoved(Entity& p_entity, ComponentNumber p_number, AnyComponent p_previous) {
    FirstError error;
    // A removal can change who belongs to a group, so it goes to all groups that mention the
    // number, and not only to those in Heard.
    for (Group* group : m_concerned[p_number].Groups) group->Test(p_entity, p_number, p_previous, error);
    Tell(error, [&](IContextListener& p_listener) { p_listener.OnRemoved(p_entity, p_number, p_previous); });
    LetGoLater(std::move(p_previous));
    error.Raise();
}

}
