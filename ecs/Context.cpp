/*
 * Owns the entities of one kind of state, with the groups and indices over them, and tells
 * listeners of each change. An entity changes its own table first and then calls OnAdded,
 * OnRemoved or OnReplaced here; these bring the groups up to date, then tell group listeners, then
 * context listeners. Listeners may change entities in turn, so changes nest: m_changes counts the
 * depth, m_late keeps removed components alive, and m_moves serves as a stack shared by all
 * levels.
 */
#include "ecs/Context.h"

#include <algorithm>

#include "ecs/Errors.h"
#include "ecs/Index.h"

namespace Drovix {

Context::Context(const ContextInfo& p_info)
    : m_info(p_info),
      m_groupsOf(p_info.ComponentNames.size()),
      m_heardGroupsOf(p_info.ComponentNames.size()),
      m_carriers(p_info.ComponentNames.size()) {
    if (ComponentPlaces() > ComponentTable::MAX_NUMBERS)
        throw EntityError(ToText() + " has " + std::to_string(ComponentPlaces()) + " component places",
                          "Raise ComponentTable::MAX_NUMBERS.");
}

// The entities were built in place in memory from m_memory, so their destructors have to be called
// by hand. No listener is told.
Context::~Context() {
    for (Entity* entity : m_entities) entity->~Entity();
}

Entity* Context::MakeEntity(void* p_memory, uint32_t p_slot) { return new (p_memory) Entity(*this, p_slot); }

// Takes a freed entity if there is one, the last freed first, and builds a new one otherwise. Its
// slot and address stay the same over its lives; only the creation index tells one life from the
// next.
Entity& Context::CreateEntity() {
    Entity* entity = nullptr;
    if (m_free.empty()) {
        void* memory = m_memory.allocate(sizeof(Entity), alignof(Entity));
        entity = m_entities.emplace_back(MakeEntity(memory, static_cast<uint32_t>(m_entities.size())));
    } else {
        entity = m_free.back();
        m_free.pop_back();
    }
    entity->m_creationIndex = m_nextCreationIndex++;
    entity->m_enabled = true;
    // The context's own hold, which Destroy gives up. Without it the first Release by someone else
    // would hand a living entity back for reuse.
    entity->Retain();
    ++m_living;
    m_listeners.Call([&](IContextListener& p_listener) { p_listener.OnCreated(*entity); });
    return *entity;
}

// Listeners see the entity whole first, then it is disabled, loses its components one by one, and
// its destroy listeners are called. Errors are raised last, when the entity has already been
// released.
void Context::Destroy(Entity& p_entity) {
    if (&p_entity.Owner() != this)
        throw EntityError(p_entity.ToText() + " doesn't belong to " + ToText(), "Destroy it in its own context.");
    p_entity.CheckEnabled();
    FirstError error;
    error.Try([&] { m_listeners.Call([&](IContextListener& p_listener) { p_listener.OnDestroying(p_entity); }); });
    // A listener may have destroyed it already.
    if (p_entity.IsEnabled()) {
        // From here on Add, Put and Remove throw for this entity, so no listener can give it a new
        // component while RemoveAll empties it.
        p_entity.m_enabled = false;
        --m_living;
        RemoveAll(p_entity, error);
        if (auto& listeners = p_entity.m_destroyListeners) {
            error.Try([&] {
                listeners->Call([&](IDestroyListener& p_listener) { p_listener.OnEntityDestroyed(p_entity); });
            });
            listeners.reset();
        }
        // If nobody else retains the entity it is up for reuse at once, otherwise only after the
        // last Release.
        p_entity.Release();
    }
    error.Raise();
}

// In ascending number: an index whose key ends with one component and starts with a lower one relies on it.
void Context::RemoveAll(Entity& p_entity, FirstError& p_error) {
    // Asks for the lowest number anew each round, as Erase shifts the table. It erases directly
    // because Entity::Remove would refuse a disabled entity.
    for (ComponentNumber number; (number = p_entity.m_components.First()) != NO_NUMBER;) {
        AnyComponent previous = AnyComponent::Adopt(p_entity.m_components.Erase(number));
        p_error.Try([&] { OnRemoved(p_entity, number, std::move(previous)); });
    }
}

// Walks a copy of the list, since destroying calls listeners that may destroy others; hence the
// second look at IsEnabled.
void Context::Reset() {
    for (Entity* entity : Entities())
        if (entity->IsEnabled()) Destroy(*entity);
}

std::vector<Entity*> Context::Entities() const {
    std::vector<Entity*> entities;
    entities.reserve(m_living);
    std::copy_if(m_entities.begin(), m_entities.end(), std::back_inserter(entities),
                 [](const Entity* p_entity) { return p_entity->IsEnabled(); });
    // Slots are reused, so their order isn't that of creation: if slots 0 and 1 hold indices 5 and
    // 6, and slot 0 is reused for 7, the result is 6, 7.
    std::sort(entities.begin(), entities.end(), [](const Entity* p_left, const Entity* p_right) {
        return p_left->CreationIndex() < p_right->CreationIndex();
    });
    return entities;
}

// One group exists per matcher, made on first request. It is filled from the living entities
// before anyone can listen to it, so they cause no OnEntered; later it is tested only when a
// component that its matcher mentions comes or goes.
Group& Context::GetGroup(const Matcher& p_matcher) {
    std::unique_ptr<Group>& group = m_groups[p_matcher];
    if (group) return *group;
    group = std::make_unique<Group>(*this, p_matcher);
    for (Entity* entity : Entities()) group->Test(*entity);
    for (const ComponentNumber number : p_matcher.Mentioned()) m_groupsOf[number].push_back(group.get());
    return *group;
}

// Remembers the group by number, which spares building and looking up a matcher on each call.
Group& Context::Carriers(ComponentNumber p_number) {
    Group*& group = m_carriers[p_number];
    if (!group) group = &GetGroup(Matcher({p_number}, {}, {}));
    return *group;
}

AEntityIndex& Context::AddIndex(std::unique_ptr<AEntityIndex> p_index) {
    if (FindIndex(p_index->Name()))
        throw EntityError(ToText() + " already has an index " + p_index->Name(), "Names are unique in a context.");
    // The index lives behind a pointer, so the returned reference survives growth of m_indices.
    return *m_indices.emplace_back(std::move(p_index));
}

AEntityIndex* Context::FindIndex(std::string_view p_name) const {
    for (const auto& index : m_indices)
        if (index->Name() == p_name) return index.get();
    return nullptr;
}

void Context::RaiseNotUnique(ComponentNumber p_number) const {
    const std::string name(m_info.ComponentNames[p_number]);
    std::string member = name;
    // The hint spells the member with a small first letter: Tick gives tickEntity, next to
    // context.ReplaceTick(). The cast is needed because tolower is undefined for negative values.
    member[0] = static_cast<char>(std::tolower(static_cast<unsigned char>(member[0])));
    throw EntityError("Could not set " + name + "!\n" + ToText() + " already has an entity with " +
                          std::string(m_info.ComponentTypes[p_number]) + "!",
                      "You should check if the context already has a " + member +
                          "Entity before setting it or use context.Replace" + name + "().");
}

void Context::RaiseNoCarrier(ComponentNumber p_number) const {
    throw EntityError("No entity of " + ToText() + " has " + std::string(m_info.ComponentTypes[p_number]),
                      "Test with HasUnique first.");
}

// A group reports here whenever its listener list goes from empty to filled, which can happen more
// than once; the search keeps it from being entered twice and told twice.
void Context::OnHeard(Group& p_group) {
    for (const ComponentNumber number : p_group.Whom().Mentioned()) {
        std::vector<Group*>& heard = m_heardGroupsOf[number];
        if (std::find(heard.begin(), heard.end(), &p_group) == heard.end()) heard.push_back(&p_group);
    }
}

namespace {
/// Shows an instance that sits on an entity to listeners without counting one more holder.
class Lent {
public:
    explicit Lent(ComponentInstance* p_instance) : m_component(AnyComponent::Adopt(p_instance)) {}
    // Gives the pointer up without releasing it: the hold belongs to the entity's table, and
    // dropping it here could free a component still in use.
    ~Lent() { m_component.Detach(); }
    Lent(const Lent&) = delete;
    Lent& operator=(const Lent&) = delete;
    const AnyComponent& operator*() const { return m_component; }

private:
    AnyComponent m_component;
};
}

/// A change in progress. What leaves an entity inside of it stays readable until the outermost change ends, since
/// listeners further down the list are still to be shown it.
class Context::Change {
public:
    Change(Context& p_context, AnyComponent& p_previous) : m_context(p_context), m_previous(p_previous) {
        ++m_context.m_changes;
    }
    // Only the change that brings the count to zero clears m_late. A nested one moves its
    // component there instead, because an outer loop may still be showing that same instance to
    // its listeners.
    ~Change() {
        if (--m_context.m_changes > 0)
            m_context.m_late.push_back(std::move(m_previous));
        else if (!m_context.m_late.empty())
            m_context.m_late.clear();
    }
    Change(const Change&) = delete;
    Change& operator=(const Change&) = delete;

private:
    Context& m_context;
    AnyComponent& m_previous;
};

void Context::OnAdded(Entity& p_entity, ComponentNumber p_number, ComponentInstance* p_now) {
    AnyComponent none;
    // Declared before the lent component, so it is destroyed after it: the late components go only
    // when nothing here points at them any more.
    const Change change(*this, none);
    const Lent now(p_now);
    FirstError error;
    TestGroups(p_entity, p_number, *now, error);
    error.Try(
        [&] { m_listeners.Call([&](IContextListener& p_listener) { p_listener.OnAdded(p_entity, p_number, *now); }); });
    error.Raise();
}

// The component has already left the entity's table; p_previous holds it while listeners look at
// it.
void Context::OnRemoved(Entity& p_entity, ComponentNumber p_number, AnyComponent p_previous) {
    const Change change(*this, p_previous);
    FirstError error;
    TestGroups(p_entity, p_number, p_previous, error);
    error.Try([&] {
        m_listeners.Call([&](IContextListener& p_listener) { p_listener.OnRemoved(p_entity, p_number, p_previous); });
    });
    error.Raise();
}

void Context::OnReplaced(Entity& p_entity, ComponentNumber p_number, AnyComponent p_previous,
                         ComponentInstance* p_now) {
    const Change change(*this, p_previous);
    const Lent now(p_now);
    FirstError error;
    // A replace can't change who matches: only listeners want to know. One of them may make another group heard.
    for (size_t i = 0; i < m_heardGroupsOf[p_number].size(); ++i) {
        Group& group = *m_heardGroupsOf[p_number][i];
        // Asked just before telling, as a listener of an earlier group may have moved the entity
        // out of this one.
        if (!group.m_entities.Contains(p_entity)) continue;
        // Group listeners get a replace as left, entered and updated, in this order, each step in
        // its own Try. Those that know only coming and going, such as an index, thus drop the old
        // value before they take the new one.
        const auto tell = [&](auto&& p_call) { error.Try([&] { group.m_listeners.Call(p_call); }); };
        tell([&](IGroupListener& p_listener) { p_listener.OnLeft(p_entity, p_number, p_previous); });
        tell([&](IGroupListener& p_listener) { p_listener.OnEntered(p_entity, p_number, *now); });
        tell([&](IGroupListener& p_listener) { p_listener.OnUpdated(p_entity, p_number, p_previous, *now); });
    }
    error.Try([&] {
        m_listeners.Call(
            [&](IContextListener& p_listener) { p_listener.OnReplaced(p_entity, p_number, p_previous, *now); });
    });
    error.Raise();
}

// All groups first, then their listeners: whoever is told of the change finds every group up to date.
void Context::TestGroups(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component,
                         FirstError& p_error) {
    // Moves of outer changes lie below this mark. If an outer change has put 2 there, this one
    // starts at 2 and cuts the list back to 2 when done.
    const size_t first = m_moves.size();
    for (Group* group : m_groupsOf[p_number]) {
        const Group::EMove move = group->Test(p_entity);
        if (move != Group::EMove::None && group->IsHeard()) m_moves.push_back({group, move == Group::EMove::Entered});
    }
    for (size_t i = first, end = m_moves.size(); i < end; ++i) {
        // A copy, not a reference: a nested change may push to m_moves and move its storage.
        const Move move = m_moves[i];
        p_error.Try([&] {
            move.Where->m_listeners.Call([&](IGroupListener& p_listener) {
                if (move.Entered)
                    p_listener.OnEntered(p_entity, p_number, p_component);
                else
                    p_listener.OnLeft(p_entity, p_number, p_component);
            });
        });
    }
    m_moves.resize(first);
}

}
