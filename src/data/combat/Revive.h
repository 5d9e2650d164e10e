// Bringing knocked-out players back.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Revive {

/// On the one who is down, while somebody revives it.
struct BeingRevived {
    uint32_t TimerId = 0;
    uint32_t LastInputTick = 0;
};
FIELDS(BeingRevived, TimerId, LastInputTick)

/// On the one who revives.
struct Reviving {
    uint32_t TimerId = 0;
    uint32_t LastInputTick = 0;  ///< a reviver who lets go for a few ticks gives up
};
FIELDS(Reviving, TimerId, LastInputTick)

/// On an entity of its own, beside the timer that runs.
struct ReviveTimer {
    uint32_t ReviverId = 0;
    uint32_t TargetId = 0;
};
FIELDS(ReviveTimer, ReviverId, TargetId)

/// Players that this one brought back during the exploration.
struct RevivedCount {
    uint8_t Value = 0;
};
FIELDS(RevivedCount, Value)

/// What a player is worth as a reviver.
struct ReviverInfo {
    float ReviveSpeed = 1;
    uint8_t InstantReviveChance = 0;       ///< percent
    float HealthRestorationOverride = -1;  ///< above 0: replaces the target's HealthFactor

    static ReviverInfo Cleared() { return {0, 0, 0}; }
};
FIELDS(ReviverInfo, ReviveSpeed, InstantReviveChance, HealthRestorationOverride)

/// How long it takes to revive this player.
struct ReviveDuration {
    Times::Duration Value;
};
FIELDS(ReviveDuration, Value)

struct ReviveHealthRestoration {
    float HealthFactor = 0.1f;  ///< of the player's Health

    static ReviveHealthRestoration Cleared() { return {0}; }
};
FIELDS(ReviveHealthRestoration, HealthFactor)

IN_BACKUP(BeingRevived, Reviving, ReviveTimer, RevivedCount, ReviverInfo, ReviveDuration, ReviveHealthRestoration)

}

namespace Drovix::Combat::Revive::Inputs {

/// Sent in every frame in which the player holds on.
struct Revive {
    uint32_t TargetId = 0;
};
FIELDS(Revive, TargetId)

}
