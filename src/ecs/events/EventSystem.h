#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ecs/Collector.h"
#include "ecs/Context.h"
#include "ecs/Systems.h"

namespace Drovix {

class AnyListener;

/// Calls the listeners of the entities whose component changed since its last run.
class EventSystem final : public ISystem {
public:
    /// p_mark becomes true when there is something to deliver.
    EventSystem(Context& p_context, const EventRow& p_event, bool* p_mark = nullptr);
    ~EventSystem() override { ForgetWaiting(); }

    std::string_view Name() const override;  ///< named after the listeners that it calls: "GameParentRemovedListener"
    bool Cleans() const override { return false; }
    void Execute() override {
        if (!m_collector.Entities().empty() || !m_waiting.empty()) Deliver();
    }
    /// Tells the new changes, except those of entities that can wait: the next Execute tells these.
    void ExecuteUnless(const std::function<bool(const Entity&)>& p_canWait);
    void SetActive(bool p_active) override {
        m_collector.SetActive(p_active);
        if (!p_active) ForgetWaiting();
    }

    /// Calls the listeners of one entity now, for a change that was made silently.
    void DeliverTo(Entity& p_entity) const;

private:
    void Deliver(const std::function<bool(const Entity&)>& p_canWait = {});
    void ForgetWaiting();
    bool Concerns(const Entity& p_entity) const;
    void Call(Entity& p_entity, FirstError& p_error) const;
    static void Tell(AnyListener& p_listener, Entity& p_entity, const AnyComponent& p_component);

    const EventRow m_event;
    const Context& m_context;
    Collector m_collector;
    Engine::PooledVector<Entity*> m_entities;
    EntitySet m_waiting;  // retained
};

/// The systems for all events of a context, in order. Events that have nothing to deliver cost nothing.
class ChangeEvents final : public Systems {
public:
    explicit ChangeEvents(Context& p_context);

    void Execute() override;
    /// The system of one event, for code that needs its calls earlier in a tick. It tells each change once, whoever
    /// executes it.
    template <class T, class TContext>
    EventSystem& Of() const {
        return Of(NUMBER<TContext, ChangeListeners<TContext, T>>);
    }
    /// The same for the removal of the component.
    template <class T, class TContext>
    EventSystem& OfRemoval() const {
        return Of(NUMBER<TContext, RemovalListeners<TContext, T>>);
    }

private:
    EventSystem& Of(ComponentNumber p_listeners) const;
    size_t NextMarked(size_t p_from) const;

    const std::span<const EventRow> m_events;
    const std::unique_ptr<bool[]> m_marks;  // of events that may have something to deliver
};

/// Makes an extra system, which tells the changes once more: `MakeEventSystem<Parent>(game)`.
template <class T, class TContext>
std::unique_ptr<EventSystem> MakeEventSystem(ContextOf<TContext>& p_context) {
    constexpr ComponentNumber LISTENERS = NUMBER<TContext, ChangeListeners<TContext, T>>;
    static_assert(LISTENERS != NO_NUMBER, "this component has no change event");
    return std::make_unique<EventSystem>(p_context, EventRow{NUMBER<TContext, T>, LISTENERS, false});
}

}
