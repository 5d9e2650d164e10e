#pragma once
#include "ecs/Component.h"
#include "ecs/Entity.h"
#include "ecs/EntitySet.h"
#include "ecs/Errors.h"
#include "ecs/Matcher.h"

namespace Drovix {

/// For collectors and indices, which keep track of the entities in a group. It is called at the moment of a change with
/// the instance that was added or removed; the entity already has its new state. Other listeners of this kind may not
/// have heard of the change yet, so it must not change any entity, group or listener. Use an `IContextListener` for
/// that.
class IGroupListener {
public:
    virtual ~IGroupListener() = default;
    virtual void OnEntered(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component) = 0;
    virtual void OnLeft(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component) = 0;
    /// A replace, also by an equal value. Unless overridden, it counts as leaving with the previous instance and
    /// entering with the new one.
    virtual void OnUpdated(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous,
                           const AnyComponent& p_now) {
        OnLeft(p_entity, p_number, p_previous);
        OnEntered(p_entity, p_number, p_now);
    }
};

/// The entities of a context that match, kept up to date at the moment of each change. Lives as long as its context.
class Group {
public:
    Group(Context& p_context, Matcher p_matcher) : m_context(p_context), m_matcher(std::move(p_matcher)) {}

    const Matcher& Whom() const { return m_matcher; }
    const EntitySet& Entities() const { return m_entities; }
    Context& Owner() const { return m_context; }

    /// The group's only entity, or null when it is empty. Several are an error.
    Entity* Single() const;

    void AddListener(IGroupListener& p_listener);
    void RemoveListener(IGroupListener& p_listener) { std::erase(m_listeners, &p_listener); }

private:
    friend class Context;

    /// Called after a component was added or removed. All listeners are called, even if one of them throws.
    void Test(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component, FirstError& p_error);
    /// Called after a component was replaced. That can't change which entities match.
    void Update(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous, const AnyComponent& p_now,
                FirstError& p_error);

    Context& m_context;
    const Matcher m_matcher;
    EntitySet m_entities;
    std::vector<IGroupListener*> m_listeners;
};

/// Walks a set of entities with their type known.
template <class TContext>
class WalkOf {
public:
    explicit WalkOf(const EntitySet& p_set) : m_walk(p_set) {}
    EntityOf<TContext>& operator*() const { return static_cast<EntityOf<TContext>&>(*m_walk); }
    void operator++() { ++m_walk; }
    bool operator!=(EntitySet::End p_end) const { return m_walk != p_end; }

private:
    EntitySet::Iterator m_walk;
};

/// The entities that an index has for a key. It follows later changes as long as you hold it.
template <class TContext>
class EntitiesOf {
public:
    explicit EntitiesOf(EntitySet::Pin p_set) : m_set(p_set) {}
    size_t size() const { return (*m_set).size(); }
    bool empty() const { return (*m_set).empty(); }
    bool Contains(const EntityOf<TContext>& p_entity) const { return (*m_set).Contains(p_entity); }
    /// The entity that came first, or null.
    EntityOf<TContext>* First() const { return static_cast<EntityOf<TContext>*>((*m_set).First()); }
    WalkOf<TContext> begin() const { return WalkOf<TContext>(*m_set); }
    EntitySet::End end() const { return {}; }

private:
    EntitySet::Pin m_set;
};

/// A group with the type of its entities known. A light value: copy it freely.
template <class TContext>
class GroupOf {
public:
    using TEntity = EntityOf<TContext>;

    GroupOf() = default;
    explicit GroupOf(Group& p_group) : m_group(&p_group) {}

    size_t size() const { return m_group->Entities().size(); }
    bool empty() const { return m_group->Entities().empty(); }
    bool Contains(const TEntity& p_entity) const { return m_group->Entities().Contains(p_entity); }
    TEntity* Single() const { return static_cast<TEntity*>(m_group->Single()); }
    Group& Untyped() const { return *m_group; }

    WalkOf<TContext> begin() const { return WalkOf<TContext>(m_group->Entities()); }
    EntitySet::End end() const { return {}; }

    /// Fills the list with the present entities. Its old contents are dropped.
    void CopyTo(std::vector<TEntity*>& p_entities) const {
        p_entities.clear();
        for (TEntity& entity : *this) p_entities.push_back(&entity);
    }

private:
    Group* m_group = nullptr;
};

}
