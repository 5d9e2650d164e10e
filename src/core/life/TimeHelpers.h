// Timers read against the current tick of a role, and seconds turned into ticks of this process.
#pragma once
#include "core/components/TimeComponents.h"
#include "core/systems/Contexts.h"

namespace Drovix::TimeHelpers {

/// Uses the tick rate of this process, which is higher in a relay.
float TicksToSeconds(uint32_t p_ticks);
uint32_t SecondsToTicks(float p_seconds);

uint32_t Now(Contexts& p_contexts);
/// The ticks that this role has run. The game's clock may jump to that of the world, and then a wait by that clock
/// would last for days or end at once.
uint32_t RunTicks(Contexts& p_contexts);

/// A timer that starts after the delay. Its length counts in ticks of the game, 30 a second, and the delay in ticks of
/// this process.
Times::Timer TimerFromNow(Contexts& p_contexts, float p_durationSeconds, float p_delaySeconds = 0);

template <class TEntity>
void AddTimer(TEntity& p_entity, Contexts& p_contexts, float p_durationSeconds, float p_delaySeconds = 0) {
    p_entity.template Add<Times::Timer>(TimerFromNow(p_contexts, p_durationSeconds, p_delaySeconds));
}
template <class TEntity>
void ReplaceTimer(TEntity& p_entity, Contexts& p_contexts, float p_durationSeconds, float p_delaySeconds = 0) {
    p_entity.template Replace<Times::Timer>(TimerFromNow(p_contexts, p_durationSeconds, p_delaySeconds));
}

/// Negative after the end.
Times::Duration GetRemaining(const Times::Timer& p_timer, Contexts& p_contexts);
/// Negative before a delayed start.
Times::Duration GetElapsed(const Times::Timer& p_timer, Contexts& p_contexts);
/// 0 at the start, 1 at the end, not clamped. 1 for a timer without length.
float GetNormalizedTime(const Times::Timer& p_timer, Contexts& p_contexts);
uint32_t GetEndTick(const Times::Timer& p_timer);

}
