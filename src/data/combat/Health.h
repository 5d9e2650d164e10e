// Health, what restores it, and the way from a knock-out to death.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Damages {

/// The most that CurrentHealth can be. Modifiers change it.
struct Health {
    float Value = 0;
};
FIELDS(Health, Value)

/// Never below 0. Written by the server only.
struct CurrentHealth {
    float Value = 0;
};
FIELDS(CurrentHealth, Value)

/// Dead without it. Whoever is knocked out still has it.
struct Alive {};
FIELDS(Alive)

struct KnockedOut {
    uint32_t AttackerId = 0;  ///< 0: nobody known
    uint32_t StartTick = 0;
};
FIELDS(KnockedOut, AttackerId, StartTick)

/// How long others can revive a knocked-out entity before it dies. Without it, it dies at once.
struct KnockOutDuration {
    Times::Duration Value;
};
FIELDS(KnockOutDuration, Value)

struct Immortal {
    uint32_t EndTick = 0;  ///< 0: for good
};
FIELDS(Immortal, EndTick)

/// Players that this one knocked out since it entered the exploration.
struct Victims {
    uint8_t Count = 0;
};
FIELDS(Victims, Count)

struct HealthRegeneration {
    float HealthPerSecond = 0;
    Times::Duration Delay;  ///< from the start of a regeneration to the first gain
};
FIELDS(HealthRegeneration, HealthPerSecond, Delay)

/// Centred on the position of its entity.
struct HealthRegenerationArea {
    float Radius = 0;
};
FIELDS(HealthRegenerationArea, Radius)

struct InHealthRegenerationArea {};
FIELDS(InHealthRegenerationArea)

struct RegeneratingHealth {
    uint32_t StartTick = 0;
};
FIELDS(RegeneratingHealth, StartTick)

/// Keeps a regeneration from starting.
struct HealthRegenerationIsBlock {};
FIELDS(HealthRegenerationIsBlock)

IN_BACKUP(Health, CurrentHealth, Alive, KnockedOut, KnockOutDuration, Immortal, Victims)
IN_BACKUP(HealthRegeneration, HealthRegenerationArea, InHealthRegenerationArea, RegeneratingHealth)
IN_BACKUP(HealthRegenerationIsBlock)

}
