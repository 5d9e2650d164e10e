/*
 * Converts between seconds and ticks and reads timers against the current tick of the game
 * context. A timer holds a start and a length; its end follows from both, the remaining time from
 * the end, and the elapsed and normalized times from what remains.
 */
#include "core/life/TimeHelpers.h"

#include "core/loop/GameUpdate.h"

namespace Drovix::TimeHelpers {

using Times::Duration;
using Times::Timer;

float TicksToSeconds(uint32_t p_ticks) {
    return static_cast<float>(p_ticks) * GameUpdate::Instance()->TickDurationSeconds;
}

uint32_t SecondsToTicks(float p_seconds) {
    return RoundToInteger<uint32_t>(p_seconds / GameUpdate::Instance()->TickDurationSeconds);
}

uint32_t Now(Contexts& p_contexts) { return p_contexts.game.Unique<Times::Tick>().Current; }

uint32_t RunTicks(Contexts& p_contexts) { return p_contexts.game.Unique<Times::LocalTick>().Current; }

Timer TimerFromNow(Contexts& p_contexts, float p_durationSeconds, float p_delaySeconds) {
    // A negative delay counts as none; it must not reach the conversion to an unsigned number.
    const uint32_t delay = p_delaySeconds > 0 ? SecondsToTicks(p_delaySeconds) : 0;
    return {Now(p_contexts) + delay, Duration::FromSeconds(p_durationSeconds)};
}

Duration GetRemaining(const Timer& p_timer, Contexts& p_contexts) {
    return Duration::Between(Now(p_contexts), GetEndTick(p_timer));
}

Duration GetElapsed(const Timer& p_timer, Contexts& p_contexts) {
    // A timer of 90 ticks that started at 100 has 60 left at tick 130, so 30 have elapsed.
    return p_timer.Duration - GetRemaining(p_timer, p_contexts);
}

float GetNormalizedTime(const Timer& p_timer, Contexts& p_contexts) {
    if (p_timer.Duration.Ticks == 0) return 1;
    return GetElapsed(p_timer, p_contexts).Seconds() / p_timer.Duration.Seconds();
}

uint32_t GetEndTick(const Timer& p_timer) { return p_timer.StartTick + static_cast<uint32_t>(p_timer.Duration.Ticks); }

}
