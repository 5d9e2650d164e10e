#pragma once
#include <map>
#include <memory>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ecs/Entity.h"
#include "ecs/Group.h"
#include "ecs/Listeners.h"
#include "ecs/Matcher.h"

namespace Drovix {

class AEntityIndex;

/// A change event: a component was added or replaced, or it was removed.
struct EventRow {
    ComponentNumber Component;
    ComponentNumber Listeners;  ///< the component that lists the listeners
    bool IsRemoval;
};

/// A context's knowledge of its components. The index in the lists is the component's number.
struct ContextInfo {
    std::string_view Name;
    std::span<const std::string_view> ComponentNames;  ///< "Position"; a list of listeners is "PositionListener"
    std::span<const std::string_view> ComponentTypes;  ///< "Drovix.Transforms.Position"
    std::span<const EventRow> Events = {};             ///< in the order of delivery

    /// Also gives a text for a number that no component has.
    std::string_view NameOf(ComponentNumber p_number) const {
        return p_number < ComponentNames.size() ? ComponentNames[p_number] : "(unknown)";
    }
};

/// Hears of every change in a context, after the groups and indices, and may change anything itself. Until the last
/// listener of a change has been called, the component that it gets stays readable, and the entity's memory is not
/// reused.
class IContextListener {
public:
    virtual ~IContextListener() = default;
    virtual void OnCreated(Entity&) {}     ///< inside the creation, while the entity is still empty
    virtual void OnDestroying(Entity&) {}  ///< while its components are still there
    virtual void OnAdded(Entity&, ComponentNumber, const AnyComponent& /*now*/) {}
    virtual void OnReplaced(Entity&, ComponentNumber, const AnyComponent& /*previous*/, const AnyComponent& /*now*/) {}
    virtual void OnRemoved(Entity&, ComponentNumber, const AnyComponent& /*previous*/) {}
};

/// The entities of one kind of state, their groups and indices. Main thread only. The rules of the game use
/// `ContextOf`.
class Context {
public:
    explicit Context(const ContextInfo& p_info);
    virtual ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    const ContextInfo& Info() const { return m_info; }
    size_t ComponentPlaces() const { return m_info.ComponentNames.size(); }
    std::string ToText() const { return std::string(m_info.Name); }

    Entity& CreateEntity();
    void Destroy(Entity& p_entity);
    /// Destroys all entities and numbers new ones from 0. Groups, indices and listeners stay.
    void Reset();
    /// All living entities, in order of creation.
    std::vector<Entity*> Entities() const;
    size_t Count() const { return m_living; }
    size_t ReusableCount() const { return m_free.size(); }
    size_t RetainedCount() const {
        return m_entities.size() - m_living - m_free.size();
    }  ///< destroyed, but still held

    /// The group for this matcher. There is only one, and it follows all changes.
    Group& GetGroup(const Matcher& p_matcher);
    /// The group of all entities with this component.
    Group& Carriers(ComponentNumber p_number);

    /// Names are unique in a context.
    AEntityIndex& AddIndex(std::unique_ptr<AEntityIndex> p_index);
    /// Null when no index has that name.
    AEntityIndex* FindIndex(std::string_view p_name) const;
    std::span<const std::unique_ptr<AEntityIndex>> AllIndices() const { return m_indices; }

    void AddListener(IContextListener& p_listener) { m_listeners.Add(p_listener); }
    void RemoveListener(IContextListener& p_listener) { m_listeners.Remove(p_listener); }

protected:
    /// Each matcher that is written as types has a number, which is the same in every context.
    static size_t NewMatcherNumber();
    /// The place for the group of such a matcher: null until somebody has asked for it.
    Group*& WrittenGroup(size_t p_number) {
        if (p_number >= m_written.size()) m_written.resize(p_number + 1);
        return m_written[p_number];
    }

    /// Makes the entity class of the context.
    virtual Entity* MakeEntity(void* p_memory, uint32_t p_slot);

    const AEntityIndex& IndexAt(size_t p_place) const {
        if (p_place >= m_indices.size()) [[unlikely]]
            RaiseNoIndex();
        return *m_indices[p_place];
    }
    [[noreturn]] void RaiseNoIndex() const;
    [[noreturn]] void RaiseNotUnique(ComponentNumber p_number) const;
    [[noreturn]] void RaiseNoCarrier(ComponentNumber p_number) const;

private:
    friend class Entity;
    friend class Group;

    /// The groups that must hear of a change of one component.
    struct Concerned {
        std::vector<Group*> Groups;  ///< all groups whose matcher mentions the component
        std::vector<Group*> Heard;   ///< those of them that have listeners: a replace concerns only these
        Group* Carriers = nullptr;   ///< the group of all entities with the component, once somebody has asked for it
    };

    const Concerned& ConcernedBy(ComponentNumber p_number) const {
        if (p_number >= m_concerned.size()) [[unlikely]]
            RaiseUnknown(p_number);
        return m_concerned[p_number];
    }
    [[noreturn]] void RaiseUnknown(ComponentNumber p_number) const;

    void OnAdded(Entity& p_entity, ComponentNumber p_number, ComponentInstance* p_now);
    void OnReplaced(Entity& p_entity, ComponentNumber p_number, AnyComponent p_previous, ComponentInstance* p_now);
    void OnRemoved(Entity& p_entity, ComponentNumber p_number, AnyComponent p_previous);
    void RemoveAll(Entity& p_entity, FirstError& p_error);
    void OnHeard(Group& p_group);

    void Tell(FirstError& p_error, auto&& p_call);
    void LetGo();
    void LetGoLater(AnyComponent p_previous) {
        if (m_telling > 0) m_lateComponents.push_back(std::move(p_previous));
    }
    void Reuse(Entity& p_entity) { m_free.push_back(&p_entity); }

    const ContextInfo m_info;
    std::pmr::monotonic_buffer_resource m_memory;  ///< of the entities: side by side, a walk is twice as fast
    std::vector<Entity*> m_entities;               ///< by slot
    std::vector<Entity*> m_free;
    size_t m_living = 0;
    uint32_t m_nextCreationIndex = 0;

    std::map<Matcher, std::unique_ptr<Group>> m_groups;
    std::vector<Group*> m_written;       ///< the groups of matchers that are written as types, by their numbers
    std::vector<Concerned> m_concerned;  ///< by number
    std::vector<std::unique_ptr<AEntityIndex>> m_indices;
    Listeners<IContextListener> m_listeners;

    // Components and entities that were removed while listeners were being called. They are kept, because other
    // listeners must still hear of them.
    uint32_t m_telling = 0;  ///< calls in progress, one inside the other
    Engine::PooledVector<AnyComponent> m_lateComponents;
    Engine::PooledVector<Entity*> m_lateEntities;  ///< still retained
};

}
