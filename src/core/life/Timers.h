#pragma once
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/DrovSystem.h"

namespace Drovix::Times {

/// Also removes the mark TimerFinished: nothing else would remove it from an entity without a timer.
template <class TEntity>
void RemoveTimer(TEntity& p_entity) {
    p_entity.template TryRemove<Timer>();
    p_entity.template Set<TimerFinished>(false);
}

/// Marks the timers of a context that have reached their end, and only those: a timer that is replaced by a later one
/// runs again.
template <class TEntity>
struct TimerSystem : DrovSystem {
    static constexpr auto Whom = AllOf<Timer>();

    void Update(TEntity& p_entity) {
        const auto& timer = p_entity.template Get<Timer>();
        // In 64 bits: a timer that ends beyond the last tick number never finishes.
        const int64_t end = int64_t{timer.StartTick} + timer.Duration.Ticks;
        p_entity.template Set<TimerFinished>(TimeHelpers::Now(Role()) >= end);
    }
};

}
