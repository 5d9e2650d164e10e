// Each context has its own place in the schedule, where its change events are delivered.
#include "core/life/EventSystems.h"

#include "core/systems/Scheduled.h"

namespace Drovix {

// Builds one ChangeEvents for the context that the tag names and gives it to the base class, which
// owns it from then on. The structs below only give each context a type name of its own for the
// schedule, and inherit this constructor.
template <class TTag>
struct EventSystemsOf : Systems {
    explicit EventSystemsOf(Contexts& p_role) { Add(std::make_unique<ChangeEvents>(p_role.Of<TTag>())); }
};

// clang-format off
struct AnalyticsEventSystems : EventSystemsOf<In::Analytics> { using EventSystemsOf::EventSystemsOf; };
struct CardsEventSystems : EventSystemsOf<In::Cards> { using EventSystemsOf::EventSystemsOf; };
struct CommandsEventSystems : EventSystemsOf<In::Commands> { using EventSystemsOf::EventSystemsOf; };
struct ConfigEventSystems : EventSystemsOf<In::Config> { using EventSystemsOf::EventSystemsOf; };
struct DBEventSystems : EventSystemsOf<In::DB> { using EventSystemsOf::EventSystemsOf; };
struct DBIOEventSystems : EventSystemsOf<In::DBIO> { using EventSystemsOf::EventSystemsOf; };
struct ModifiersEventSystems : EventSystemsOf<In::Modifiers> { using EventSystemsOf::EventSystemsOf; };
struct NetworkEventSystems : EventSystemsOf<In::Network> { using EventSystemsOf::EventSystemsOf; };
struct UIEventSystems : EventSystemsOf<In::UI> { using EventSystemsOf::EventSystemsOf; };
struct WorldEventSystems : EventSystemsOf<In::World> { using EventSystemsOf::EventSystemsOf; };
// clang-format on

/// The physics tells some of these events earlier in the tick.
struct GameEventSystems : Systems {
    // Takes the ChangeEvents from the role's state instead of making one. Other code that delivers
    // from the same state thus works on the same object, where a second one would have its own
    // view of the changes.
    explicit GameEventSystems(Contexts& p_role) : m_events(p_role.State<MatchEvents>().All) {}
    // Nothing was added to the base class here, so both calls must be forwarded by hand. Without
    // the override of SetActive, switching this system on or off would not reach the shared
    // events.
    void Execute() override { m_events.Execute(); }
    void SetActive(bool p_active) override { m_events.SetActive(p_active); }

private:
    // Belongs to the role's state, which must outlive this system.
    ChangeEvents& m_events;
};

}

SCHEDULED(AnalyticsEventSystems)
SCHEDULED(CardsEventSystems)
SCHEDULED(CommandsEventSystems)
SCHEDULED(ConfigEventSystems)
SCHEDULED(DBEventSystems)
SCHEDULED(DBIOEventSystems)
SCHEDULED(GameEventSystems)
SCHEDULED(ModifiersEventSystems)
SCHEDULED(NetworkEventSystems)
SCHEDULED(UIEventSystems)
SCHEDULED(WorldEventSystems)
