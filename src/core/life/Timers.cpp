#include "core/life/Timers.h"

#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"

namespace Drovix::Times {

/// A paused timer starts later with every tick, so its end never comes closer.
struct PausedTimerSystem : DrovSystem {
    static constexpr auto Whom = AllOf<Timer, PausedTimer, Networking::Snapshots::Authority>();

    /// The repeated ticks of a replay were counted when they first ran.
    bool IsReady() const { return !Role().IsReplaying; }
    void Update(GameEntity& p_entity) {
        p_entity.Change<Timer>([](Timer& p_timer) { ++p_timer.StartTick; });
    }
};

struct LifetimeStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Lifetime>().NoneOf<Timer>();
    void Update(GameEntity& p_entity) {
        p_entity.Add<Timer>({TimeHelpers::Now(Role()), p_entity.Get<Lifetime>().Duration});
    }
};

struct LifetimeEnder : DrovSystem {
    static constexpr auto Whom = AllOf<Lifetime, TimerFinished>();
    void Update(GameEntity& p_entity) { p_entity.Set<Destroyed>(true); }
};

}

SCHEDULED(Times::PausedTimerSystem)
SCHEDULED(Times::LifetimeStarter)
SCHEDULED(Times::LifetimeEnder)
SCHEDULED_FOR(Times::TimerSystem, GameEntity, UIEntity, DBIOEntity, NetworkEntity, CommandsEntity)
