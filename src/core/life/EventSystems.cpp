// Each context has its own place in the schedule, where its change events are delivered.
#include "core/systems/Scheduled.h"
#include "ecs/events/EventSystem.h"

namespace Drovix {

template <class TTag>
struct EventSystemsOf : Systems {
    explicit EventSystemsOf(Contexts& p_role) { Add(MakeEventSystems(p_role.Of<TTag>())); }
};

// clang-format off
struct AnalyticsEventSystems : EventSystemsOf<In::Analytics> { using EventSystemsOf::EventSystemsOf; };
struct CardsEventSystems : EventSystemsOf<In::Cards> { using EventSystemsOf::EventSystemsOf; };
struct CommandsEventSystems : EventSystemsOf<In::Commands> { using EventSystemsOf::EventSystemsOf; };
struct ConfigEventSystems : EventSystemsOf<In::Config> { using EventSystemsOf::EventSystemsOf; };
struct DBEventSystems : EventSystemsOf<In::DB> { using EventSystemsOf::EventSystemsOf; };
struct DBIOEventSystems : EventSystemsOf<In::DBIO> { using EventSystemsOf::EventSystemsOf; };
struct GameEventSystems : EventSystemsOf<In::Game> { using EventSystemsOf::EventSystemsOf; };
struct ModifiersEventSystems : EventSystemsOf<In::Modifiers> { using EventSystemsOf::EventSystemsOf; };
struct NetworkEventSystems : EventSystemsOf<In::Network> { using EventSystemsOf::EventSystemsOf; };
struct UIEventSystems : EventSystemsOf<In::UI> { using EventSystemsOf::EventSystemsOf; };
struct WorldEventSystems : EventSystemsOf<In::World> { using EventSystemsOf::EventSystemsOf; };
// clang-format on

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
