#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "ecs/ComponentTable.h"
#include "ecs/Fwd.h"
#include "ecs/Listeners.h"
#include "engine/Equality.h"

namespace Drovix {

/// Hears of the end of one entity, after its components are gone.
class IDestroyListener {
public:
    virtual ~IDestroyListener() = default;
    virtual void OnEntityDestroyed(Entity& p_entity) = 0;
};

/// An entity that is used by component numbers. Rules of the game use `EntityOf`, which knows types. Main thread only.
/// Errors of use throw `EntityError`. It takes four cache lines.
class alignas(64) Entity {
public:
    Entity(Context& p_context, uint32_t p_slot) : m_context(p_context), m_slot(p_slot) {}
    virtual ~Entity();
    Entity(const Entity&) = delete;
    Entity& operator=(const Entity&) = delete;

    bool Has(ComponentNumber p_number) const { return m_components.Has(p_number); }
    AnyComponent Get(ComponentNumber p_number) const;
    /// Adds the component, or replaces it.
    void Put(ComponentNumber p_number, AnyComponent p_component);
    void Remove(ComponentNumber p_number);

    /// Adds or replaces a component, but no listener and no group hears of it. Returns the old instance. Groups notice
    /// the change at their next test of this entity.
    AnyComponent PutSilently(ComponentNumber p_number, AnyComponent p_component);

    /// The numbers of its components, ascending.
    Engine::PooledVector<ComponentNumber> Numbers() const;
    size_t ComponentCount() const { return m_components.Count(); }

    /// False once it was destroyed.
    bool IsEnabled() const { return m_enabled; }
    /// Counts the entities of the context, from 0 again after its reset.
    uint32_t CreationIndex() const { return m_creationIndex; }
    uint32_t Deaths() const { return m_deaths; }  ///< how many entities have died in its slot so far
    uint32_t Slot() const { return m_slot; }      ///< its place in the context's store, reused after its death
    Context& Owner() const { return m_context; }

    void AddDestroyListener(IDestroyListener& p_listener);
    /// Does nothing when it doesn't listen. May be called after the destruction.
    void RemoveDestroyListener(IDestroyListener& p_listener);

    /// While somebody retains a destroyed entity, its memory isn't reused for a new one.
    void Retain() { ++m_retains; }
    void Release();

    /// A text such as "Game_12(Position, Alive)". It never contains values.
    std::string ToText() const;

protected:
    ComponentInstance* const* Find(ComponentNumber p_number) const { return m_components.Find(p_number); }
    void Add(ComponentNumber p_number, AnyComponent p_component);
    [[noreturn]] void RaiseMissing(ComponentNumber p_number) const;

private:
    friend class Context;
    /// The component's name replaces the % in p_what.
    [[noreturn]] void Raise(std::string p_what, ComponentNumber p_number, const char* p_hint) const;
    void CheckEnabled(const char* p_what, ComponentNumber p_number) const {
        if (!m_enabled) RaiseDestroyed(p_what, p_number);
    }
    [[noreturn]] void RaiseDestroyed(const char* p_what, ComponentNumber p_number) const;

    Context& m_context;
    const uint32_t m_slot;
    uint32_t m_creationIndex = 0;
    uint32_t m_retains = 0;
    uint32_t m_deaths = 0;
    bool m_enabled = false;
    std::unique_ptr<Listeners<IDestroyListener>> m_destroyListeners;
    ComponentTable m_components;
};

namespace Detail {

/// The value that is read when a component is absent.
template <class T>
inline const T DEFAULT{};

}

/// An entity of one context that is used by component types.
template <class TContext>
class EntityOf : public Entity {
public:
    using Entity::Entity;
    using Entity::Get;
    using Entity::Has;
    using Entity::Put;
    using Entity::Remove;
    using Context = TContext;

    template <ComponentIn<TContext> T>
    bool Has() const {
        return Entity::Has(NUMBER<TContext, T>);
    }

    /// The reference is valid until this component changes. If you need the value longer, copy it or use Share().
    template <ComponentIn<TContext> T>
    const T& Get() const {
        if (const T* value = TryGet<T>()) return *value;
        RaiseMissing(NUMBER<TContext, T>);
    }
    /// Null when absent.
    template <ComponentIn<TContext> T>
    const T* TryGet() const {
        ComponentInstance* const* found = Find(NUMBER<TContext, T>);
        return found ? &static_cast<const Detail::InstanceOf<T>*>(*found)->Value : nullptr;
    }
    /// A value with the defaults of its fields when absent.
    template <ComponentIn<TContext> T>
    const T& GetOrDefault() const {
        const T* value = TryGet<T>();
        return value ? *value : Detail::DEFAULT<T>;
    }

    /// The instance itself, to put it on another entity or to keep it.
    template <ComponentIn<TContext> T>
    Shared<T> Share() const {
        return Shared<T>(Entity::Get(NUMBER<TContext, T>));
    }
    /// Null when absent.
    template <ComponentIn<TContext> T>
    Shared<T> TryShare() const {
        return Has<T>() ? Share<T>() : Shared<T>();
    }
    template <ComponentIn<TContext> T>
    void Put(Shared<T> p_component) {
        Entity::Put(NUMBER<TContext, T>, std::move(p_component));
    }

    template <ComponentIn<TContext> T>
    void Add(T p_value) {
        Entity::Add(NUMBER<TContext, T>, MakeComponent<T>(std::move(p_value)));
    }
    /// Adds it when absent.
    template <ComponentIn<TContext> T>
    void Replace(T p_value) {
        Entity::Put(NUMBER<TContext, T>, MakeComponent<T>(std::move(p_value)));
    }
    /// Adds it when absent. An equal value (engine/Equality.h) stays, and nobody hears of a change.
    template <ComponentIn<TContext> T>
    void ReplaceIfDifferent(T p_value) {
        const T* known = TryGet<T>();
        if (!known || !AreEqual(*known, p_value)) Replace<T>(std::move(p_value));
    }
    template <ComponentIn<TContext> T>
    void Remove() {
        Entity::Remove(NUMBER<TContext, T>);
    }
    /// Nothing happens when it is absent.
    template <ComponentIn<TContext> T>
    void TryRemove() {
        if (Has<T>()) Remove<T>();
    }
    /// Replaces it by a copy that p_edit has changed.
    template <ComponentIn<TContext> T, class TEdit>
    void Change(TEdit&& p_edit) {
        T value = Get<T>();
        p_edit(value);
        Replace<T>(std::move(value));
    }

    /// For flags: components without fields.
    template <ComponentIn<TContext> T>
    requires std::is_empty_v<T>
    bool Is() const { return Has<T>(); }
    template <ComponentIn<TContext> T>
    requires std::is_empty_v<T>
    void Set(bool p_value) {
        if (p_value == Has<T>()) return;
        if (p_value)
            Add<T>({});
        else
            Remove<T>();
    }
};

/// Refers to an entity without retaining it. It reads as empty once the entity was destroyed, even when its place was
/// reused.
template <class TEntity>
class EntityHandle {
public:
    EntityHandle() = default;
    EntityHandle(TEntity& p_entity) : m_entity(&p_entity), m_deaths(p_entity.Deaths()) {}

    TEntity* Get() const { return m_entity && m_entity->Deaths() == m_deaths ? m_entity : nullptr; }
    explicit operator bool() const { return Get() != nullptr; }
    friend bool operator==(const EntityHandle&, const EntityHandle&) = default;

private:
    TEntity* m_entity = nullptr;
    uint32_t m_deaths = 0;
};

}
