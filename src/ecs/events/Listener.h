// Objects that hear when a component of one entity changes: views, mostly.
//
//     class HealthBar : public AView, public ChangedListener<GameEntity, CurrentHealth> {
//         void OnChanged(GameEntity& p_entity, const CurrentHealth& p_health) override;
//     };
//     AddListener<CurrentHealth>(player, healthBar);
//
// Listeners are called after the simulation of the tick, with the state of that moment, so several changes in one tick
// give one call. Main thread only.
#pragma once
#include <concepts>
#include <vector>

#include "ecs/Entity.h"
#include "engine/Ref.h"

namespace Drovix {

class AnyListener {
public:
    virtual ~AnyListener() = default;
    /// The anchor is cleared when the listener is destroyed. From then on the listener is not called.
    virtual const Engine::RefAnchor& Anchor() const = 0;

private:
    friend class EventSystem;
    /// p_component is empty when the component was removed.
    virtual void Hear(Entity& p_entity, const AnyComponent& p_component) = 0;
};

/// Hears when the component is added, or replaced, even by an equal value.
template <class TEntity, class T>
class ChangedListener : public AnyListener {
public:
    using List = ChangeListeners<typename TEntity::Context, T>;

protected:
    /// The component is valid during the call. To keep it, take `p_entity.Share<T>()`.
    virtual void OnChanged(TEntity& p_entity, const T& p_component) = 0;

private:
    void Hear(Entity& p_entity, const AnyComponent& p_component) final {
        OnChanged(static_cast<TEntity&>(p_entity), p_component.As<T>());
    }
};

/// A parameter that tells the removals of several components apart.
template <class T>
struct Removed {};

template <class TEntity, class T>
class RemovedListener : public AnyListener {
public:
    using List = RemovalListeners<typename TEntity::Context, T>;

protected:
    virtual void OnRemoved(TEntity& p_entity, Removed<T>) = 0;

private:
    void Hear(Entity& p_entity, const AnyComponent&) final { OnRemoved(static_cast<TEntity&>(p_entity), Removed<T>()); }
};

/// Hears of changes and of removals.
template <class TEntity, class T>
class Listener : public ChangedListener<TEntity, T>, public RemovedListener<TEntity, T> {};

/// The listeners in a component such as ChangeListeners, in the order of registration. A listener may be there twice.
struct ListenerList {
    std::vector<Engine::Ref<AnyListener>> Value;
};

namespace Detail {
void AddListener(Entity& p_entity, ComponentNumber p_list, AnyListener& p_listener);
void RemoveListener(Entity& p_entity, ComponentNumber p_list, AnyListener& p_listener, bool p_removeComponentWhenEmpty);

/// Calls p_call(number of the list, listener) for each event of the component that the listener hears.
template <class T, class TEntity, class TListener>
void ForEachEvent(TListener& p_listener, auto&& p_call) {
    using Changed = ChangedListener<TEntity, T>;
    using Removed = RemovedListener<TEntity, T>;
    static_assert(std::derived_from<TListener, Changed> || std::derived_from<TListener, Removed>);
    const auto visit = [&]<class TEvent>(TEvent& p_event) {
        constexpr ComponentNumber LIST = NUMBER<typename TEntity::Context, typename TEvent::List>;
        static_assert(LIST != NO_NUMBER, "this component has no such change event");
        p_call(LIST, p_event);
    };
    if constexpr (std::derived_from<TListener, Changed>) visit(static_cast<Changed&>(p_listener));
    if constexpr (std::derived_from<TListener, Removed>) visit(static_cast<Removed&>(p_listener));
}
}

/// From now on the listener hears of this component of this entity.
template <class T, class TEntity, class TListener>
void AddListener(TEntity& p_entity, TListener& p_listener) {
    Detail::ForEachEvent<T, TEntity>(p_listener, [&](ComponentNumber p_list, AnyListener& p_event) {
        Detail::AddListener(p_entity, p_list, p_event);
    });
}

/// Removes one registration. It is an error when the entity has no listener for that event at all.
template <class T, class TEntity, class TListener>
void RemoveListener(TEntity& p_entity, TListener& p_listener, bool p_removeComponentWhenEmpty = true) {
    Detail::ForEachEvent<T, TEntity>(p_listener, [&](ComponentNumber p_list, AnyListener& p_event) {
        Detail::RemoveListener(p_entity, p_list, p_event, p_removeComponentWhenEmpty);
    });
}

}
