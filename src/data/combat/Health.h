// Health, its regeneration, and the steps from a knock-out to death.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Damages {

/// The most that CurrentHealth can be. Modifiers change it.
struct Health {
    float Value = 0;
};
FIELDS(Health, Value)
COMPONENT(Health, .Game = {.Number = 233, .Changed = 582}, .Key = 229, .InBackup = true)

/// Never below 0. Written by the server only.
struct CurrentHealth {
    float Value = 0;
};
FIELDS(CurrentHealth, Value)
COMPONENT(CurrentHealth, .Game = {.Number = 229, .Changed = 65}, .Key = 226, .InBackup = true)

/// An entity without it is dead. A knocked-out entity still has it.
struct Alive {};
FIELDS(Alive)
COMPONENT(Alive, .Game = {.Number = 228, .Changed = 24, .Removed = 25}, .Key = 225, .InBackup = true)

struct KnockedOut {
    uint32_t AttackerId = 0;  ///< 0: nobody known
    uint32_t StartTick = 0;
};
FIELDS(KnockedOut, AttackerId, StartTick)
COMPONENT(KnockedOut, .Game = {.Number = 239, .Changed = 606, .Removed = 607}, .Key = 233, .InBackup = true)

/// How long others can revive a knocked-out entity before it dies. An entity without this component dies at once.
struct KnockOutDuration {
    Times::Duration Value;
};
FIELDS(KnockOutDuration, Value)
COMPONENT(KnockOutDuration, .Game = {240}, .InBackup = true)

struct Immortal {
    uint32_t EndTick = 0;  ///< 0: for good
};
FIELDS(Immortal, EndTick)
COMPONENT(Immortal, .Game = {.Number = 237, .Changed = 595, .Removed = 596}, .Key = 231, .InBackup = true)

/// The players that this player has knocked out since it entered the exploration.
struct Victims {
    uint8_t Count = 0;
};
FIELDS(Victims, Count)
COMPONENT(Victims, .Game = {.Number = 245, .Changed = 672, .Removed = 673}, .Key = 238, .InBackup = true)

struct HealthRegeneration {
    float HealthPerSecond = 0;
    Times::Duration Delay;  ///< from the start of a regeneration to the first gain
};
FIELDS(HealthRegeneration, HealthPerSecond, Delay)
COMPONENT(HealthRegeneration, .Game = {234}, .InBackup = true)

/// An area around the entity in which players regain health.
struct HealthRegenerationArea {
    float Radius = 0;
};
FIELDS(HealthRegenerationArea, Radius)
COMPONENT(HealthRegenerationArea, .Game = {.Number = 235, .Changed = 583, .Removed = 584}, .Key = 230, .InBackup = true)

struct InHealthRegenerationArea {};
FIELDS(InHealthRegenerationArea)
COMPONENT(InHealthRegenerationArea, .Game = {.Number = 238, .Changed = 599, .Removed = 600}, .Key = 232,
          .InBackup = true)

struct RegeneratingHealth {
    uint32_t StartTick = 0;
};
FIELDS(RegeneratingHealth, StartTick)
COMPONENT(RegeneratingHealth, .Game = {.Number = 244, .Changed = 640, .Removed = 641}, .Key = 237, .InBackup = true)

/// Keeps a regeneration from starting.
struct HealthRegenerationIsBlock {};
FIELDS(HealthRegenerationIsBlock)
COMPONENT(HealthRegenerationIsBlock, .Game = {236}, .InBackup = true)

}
