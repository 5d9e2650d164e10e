// Clocks, timers and lifetimes on entities.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Times {

/// The simulation tick of this role; every timer is read against it.
struct Tick {
    uint32_t Current = 0;
};
FIELDS(Tick, Current)
COMPONENT(Tick, .Game = {514}, .IsUnique = true, .InBackup = true)

/// Counts the ticks that this role's loop has run. Nobody ever corrects it.
struct LocalTick {
    uint32_t Current = 0;
};
FIELDS(LocalTick, Current)
COMPONENT(LocalTick, .Game = {508}, .IsUnique = true, .InBackup = true)

/// All values are in seconds.
struct Time {
    float Frametime = 0;  ///< real time since start-up
    float Dt = 0;         ///< the fixed length of a tick
    float RealDt = 0;     ///< real time since the previous tick
};
FIELDS(Time, Frametime, Dt, RealDt)
COMPONENT(Time, .Game = {515}, .IsUnique = true, .InBackup = true)

struct CreationTick {
    uint32_t Tick = 0;
};
FIELDS(CreationTick, Tick)
COMPONENT(CreationTick, .Game = {506}, .InBackup = true)

/// A start and a length. It is no countdown: nothing changes it while it runs.
struct Timer {
    uint32_t StartTick = 0;
    Times::Duration Duration;
};
FIELDS(Timer, StartTick, Duration)
COMPONENT(Timer, .Analytics = {.Number = 112, .Changed = 0, .Removed = 1},
          .Cards = {.Number = 65, .Changed = 5, .Removed = 6}, .Commands = {.Number = 162, .Changed = 1, .Removed = 2},
          .Config = {.Number = 46, .Changed = 0, .Removed = 1}, .DB = {.Number = 19, .Changed = 0, .Removed = 1},
          .DBIO = {.Number = 67, .Changed = 0, .Removed = 1}, .Game = {.Number = 516, .Changed = 577, .Removed = 578},
          .Modifiers = {.Number = 44, .Changed = 47, .Removed = 48},
          .Network = {.Number = 55, .Changed = 63, .Removed = 64},
          .UI = {.Number = 143, .Changed = 270, .Removed = 271}, .World = {.Number = 19, .Changed = 31, .Removed = 32},
          .Key = 19, .InBackup = true, .IsShared = true)

struct TimerFinished {};
FIELDS(TimerFinished)
COMPONENT(TimerFinished, .Analytics = {113}, .Cards = {66}, .Commands = {163}, .Config = {47}, .DB = {20}, .DBIO = {68},
          .Game = {517}, .Modifiers = {45}, .Network = {56}, .UI = {144}, .World = {20}, .InBackup = true,
          .IsShared = true)

struct PausedTimer {};
FIELDS(PausedTimer)
COMPONENT(PausedTimer, .Analytics = {111}, .Cards = {64}, .Commands = {161}, .Config = {45}, .DB = {18}, .DBIO = {66},
          .Game = {509}, .Modifiers = {43}, .Network = {54}, .UI = {142}, .World = {18}, .Key = 18, .InBackup = true,
          .IsShared = true)

/// The entity is destroyed this long after its lifetime starts.
struct Lifetime {
    Times::Duration Duration;
};
FIELDS(Lifetime, Duration)
COMPONENT(Lifetime, .Game = {507}, .InBackup = true)

}

/// Marks on an entity. Each says that more than its time has passed since the CreationTick.
namespace Drovix::Times::Steps {

struct OneMinute {};
FIELDS(OneMinute)
COMPONENT(OneMinute, .Game = {511}, .InBackup = true)
struct FiveMinutes {};
FIELDS(FiveMinutes)
COMPONENT(FiveMinutes, .Game = {510}, .InBackup = true)
struct TenMinutes {};
FIELDS(TenMinutes)
COMPONENT(TenMinutes, .Game = {512}, .InBackup = true)
struct ThirtyMinutes {};
FIELDS(ThirtyMinutes)
COMPONENT(ThirtyMinutes, .Game = {513}, .InBackup = true)

}
