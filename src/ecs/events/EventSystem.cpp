#include "ecs/events/EventSystem.h"

#include <algorithm>
#include <cstring>

#include "ecs/Retained.h"
#include "ecs/events/Listener.h"
#include "engine/Failure.h"

namespace Drovix {

void Detail::AddListener(Entity& p_entity, ComponentNumber p_list, AnyListener& p_listener) {
    ListenerList list;
    if (p_entity.Has(p_list)) list = p_entity.Get(p_list).As<ListenerList>();
    list.Value.emplace_back(p_listener);
    p_entity.Put(p_list, MakeComponent(std::move(list)));
}

void Detail::RemoveListener(Entity& p_entity, ComponentNumber p_list, AnyListener& p_listener,
                            bool p_removeComponentWhenEmpty) {
    ListenerList list = p_entity.Get(p_list).As<ListenerList>();
    // Only addresses are compared, because a listener that is being destroyed also removes its registrations.
    const auto found = std::ranges::find_if(
        list.Value, [&](const Engine::Ref<AnyListener>& p_handle) { return p_handle.IsTo(p_listener); });
    if (found != list.Value.end()) list.Value.erase(found);
    if (list.Value.empty() && p_removeComponentWhenEmpty)
        p_entity.Remove(p_list);
    else
        p_entity.Put(p_list, MakeComponent(std::move(list)));
}

EventSystem::EventSystem(Context& p_context, const EventRow& p_event, bool* p_mark)
    : m_event(p_event),
      m_context(p_context),
      m_collector(p_context.Carriers(p_event.Component), p_event.IsRemoval ? ETrigger::Removed : ETrigger::Added,
                  p_mark) {}

std::string_view EventSystem::Name() const { return m_context.Info().ComponentNames[m_event.Listeners]; }

bool EventSystem::Concerns(const Entity& p_entity) const {
    return p_entity.Has(m_event.Component) != m_event.IsRemoval && p_entity.Has(m_event.Listeners);
}

void EventSystem::ExecuteUnless(const std::function<bool(const Entity&)>& p_canWait) {
    if (!m_collector.Entities().empty()) Deliver(p_canWait);
}

void EventSystem::ForgetWaiting() {
    for (Entity& entity : m_waiting) entity.Release();
    m_waiting.Clear();
}

void EventSystem::Deliver(const std::function<bool(const Entity&)>& p_canWait) {
    Retained<Entity> kept(m_entities);
    if (!p_canWait) {
        for (Entity& entity : m_waiting)
            if (!m_collector.Entities().Contains(entity) && Concerns(entity)) kept.Add(entity);
        ForgetWaiting();
    }
    for (Entity& entity : m_collector.Entities()) {
        if (!Concerns(entity)) continue;
        if (!p_canWait || !p_canWait(entity))
            kept.Add(entity);
        else if (m_waiting.Add(entity))
            entity.Retain();
    }
    m_collector.Clear();
    // All listeners are called, even if one throws: a broken view must not leave others with an old state for good.
    FirstError error;
    for (Entity* entity : m_entities) {
        // The listeners of an earlier entity may have removed the component that the event is about, or the list of
        // listeners.
        const bool canTell = m_event.IsRemoval || entity->Has(m_event.Component);
        if (canTell && entity->Has(m_event.Listeners)) Call(*entity, error);
    }
    error.Raise();
}

void EventSystem::DeliverTo(Entity& p_entity) const {
    FirstError error;
    if (Concerns(p_entity)) Call(p_entity, error);
    error.Raise();
}

void EventSystem::Tell(AnyListener& p_listener, Entity& p_entity, const AnyComponent& p_component) {
    const std::type_info& type = typeid(p_listener);  // the listener may be destroyed during the call
    try {
        p_listener.Hear(p_entity, p_component);
    } catch (...) {
        const std::string name = Engine::NameOfType(type);
        const Engine::Place place(name);
        Engine::Place::Note();
        throw;
    }
}

void EventSystem::Call(Entity& p_entity, FirstError& p_error) const {
    // The component and the list are held here, because a listener may replace them. All listeners must hear of the
    // same change.
    const AnyComponent component = m_event.IsRemoval ? AnyComponent() : p_entity.Get(m_event.Component);
    const AnyComponent list = p_entity.Get(m_event.Listeners);
    for (const Engine::Ref<AnyListener>& listener : list.As<ListenerList>().Value)
        if (listener) p_error.Try([&] { Tell(*listener, p_entity, component); });
}

// An event sets its mark when it has something to deliver. So the others needn't be asked, and these are most events in
// most ticks.
ChangeEvents::ChangeEvents(Context& p_context)
    : Systems("EventSystems"), m_events(p_context.Info().Events), m_marks(std::make_unique<bool[]>(m_events.size())) {
    for (const EventRow& event : m_events)
        Add(std::make_unique<EventSystem>(p_context, event, &m_marks[m_systems.size()]));
}

void ChangeEvents::Execute() {
    // When a listener causes another event, that one is delivered in this run if its place comes later in the order,
    // else in the next run.
    for (size_t i = 0; (i = NextMarked(i)) < m_systems.size(); ++i) {
        m_marks[i] = false;
        m_systems[i]->Execute();
    }
}

size_t ChangeEvents::NextMarked(size_t p_from) const {
    const void* found = std::memchr(&m_marks[p_from], true, m_systems.size() - p_from);
    return found ? static_cast<size_t>(static_cast<const bool*>(found) - m_marks.get()) : m_systems.size();
}

EventSystem& ChangeEvents::Of(ComponentNumber p_listeners) const {
    const auto event = std::ranges::find(m_events, p_listeners, &EventRow::Listeners);
    return static_cast<EventSystem&>(*m_systems.at(event - m_events.begin()));
}

}
