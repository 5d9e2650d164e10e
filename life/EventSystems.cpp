// Change events of each context are delivered at its own place of the schedule.
#include "core/DrovFeature.h"
#include "core/Scheduled.h"
#include "ecs/events/EventSystem.h"

namespace Drovix {

// The tag alone decides which context is meant, so the features below need no body of their own.
template <class TTag>
struct EventSystemsOf : DrovFeature {
    // The role is asked when the systems are added, not when the feature is made, so it has to be
    // known by then.
    void AddSystems() override { Add(MakeEventSystems(Role().Of<TTag>())); }
};

// Each context gets a named type because SCHEDULED below takes one name for each place in the
// schedule.
struct AnalyticsEventSystems : EventSystemsOf<In::Analytics> {};
struct CardsEventSystems : EventSystemsOf<In::Cards> {};
struct CommandsEventSystems : EventSystemsOf<In::Commands> {};
struct ConfigEventSystems : EventSystemsOf<In::Config> {};
struct DBEventSystems : EventSystemsOf<In::DB> {};
struct DBIOEventSystems : EventSystemsOf<In::DBIO> {};
struct GameEventSystems : EventSystemsOf<In::Game> {};
struct ModifiersEventSystems : EventSystemsOf<In::Modifiers> {};
struct NetworkEventSystems : EventSystemsOf<In::Network> {};
struct UIEventSystems : EventSystemsOf<In::UI> {};
struct WorldEventSystems : EventSystemsOf<In::World> {};

}

// A new context needs both a struct above and a line here.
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
