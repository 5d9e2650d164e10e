// Clocks, timers and lifetimes on entities.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"

namespace Drovix::Times {

/// The simulation tick of this role; every timer is read against it.
struct Tick {
    uint32_t Current = 0;
};
FIELDS(Tick, Current)

/// Ticks that this role's loop has run, never corrected.
struct LocalTick {
    uint32_t Current = 0;
};
FIELDS(LocalTick, Current)

/// In seconds.
struct Time {
    float Frametime = 0;  ///< real time since start-up
    float Dt = 0;         ///< the fixed length of a tick
    float RealDt = 0;     ///< real time since the previous tick
};
FIELDS(Time, Frametime, Dt, RealDt)

struct CreationTick {
    uint32_t Tick = 0;
};
FIELDS(CreationTick, Tick)

/// A span, not a countdown: nothing decrements it.
struct Timer {
    uint32_t StartTick = 0;
    Times::Duration Duration;
};
FIELDS(Timer, StartTick, Duration)

struct TimerFinished {};
FIELDS(TimerFinished)

struct PausedTimer {};
FIELDS(PausedTimer)

/// The entity is destroyed this long after its lifetime starts.
struct Lifetime {
    Times::Duration Duration;
};
FIELDS(Lifetime, Duration)

IN_BACKUP(Tick, LocalTick, Time, CreationTick, Timer, TimerFinished, PausedTimer, Lifetime)
IN_SHARED_STATE(Timer, TimerFinished, PausedTimer)

}

/// More than so many minutes have passed since the entity's CreationTick.
namespace Drovix::Times::Steps {

struct OneMinute {};
FIELDS(OneMinute)
struct FiveMinutes {};
FIELDS(FiveMinutes)
struct TenMinutes {};
FIELDS(TenMinutes)
struct ThirtyMinutes {};
FIELDS(ThirtyMinutes)

IN_BACKUP(OneMinute, FiveMinutes, TenMinutes, ThirtyMinutes)

}
