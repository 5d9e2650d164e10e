// Bringing knocked-out players back.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Revive {

/// Stands on a knocked-out player while somebody revives it.
struct BeingRevived {
    uint32_t TimerId = 0;
    uint32_t LastInputTick = 0;
};
FIELDS(BeingRevived, TimerId, LastInputTick)
COMPONENT(BeingRevived, .Game = {.Number = 246, .Changed = 46, .Removed = 47}, .Key = 240, .InBackup = true)

/// Stands on a player who revives another one.
struct Reviving {
    uint32_t TimerId = 0;
    uint32_t LastInputTick = 0;  ///< the revival ends when no input has come for a few ticks
};
FIELDS(Reviving, TimerId, LastInputTick)
COMPONENT(Reviving, .Game = {.Number = 252, .Changed = 644, .Removed = 645}, .Key = 244, .InBackup = true)

/// Stands on an entity of its own, beside the timer that runs.
struct ReviveTimer {
    uint32_t ReviverId = 0;
    uint32_t TargetId = 0;
};
FIELDS(ReviveTimer, ReviverId, TargetId)
COMPONENT(ReviveTimer, .Game = {251}, .Key = 243, .InBackup = true)

/// How many players this player has revived during the exploration.
struct RevivedCount {
    uint8_t Value = 0;
};
FIELDS(RevivedCount, Value)
COMPONENT(RevivedCount, .Game = {.Number = 247, .Changed = 642, .Removed = 643}, .Key = 241, .InBackup = true)

/// How well a player revives others.
struct ReviverInfo {
    float ReviveSpeed = 1;
    uint8_t InstantReviveChance = 0;       ///< percent
    float HealthRestorationOverride = -1;  ///< replaces a lower HealthFactor of the target

    static ReviverInfo Cleared() { return {0, 0, 0}; }
};
FIELDS(ReviverInfo, ReviveSpeed, InstantReviveChance, HealthRestorationOverride)
COMPONENT(ReviverInfo, .Game = {250}, .Key = 242, .InBackup = true)

/// How long it takes to revive this player.
struct ReviveDuration {
    Times::Duration Value;
};
FIELDS(ReviveDuration, Value)
COMPONENT(ReviveDuration, .Game = {248}, .InBackup = true)

struct ReviveHealthRestoration {
    float HealthFactor = 0.1f;  ///< of the player's Health

    static ReviveHealthRestoration Cleared() { return {0}; }
};
FIELDS(ReviveHealthRestoration, HealthFactor)
COMPONENT(ReviveHealthRestoration, .Game = {249}, .InBackup = true)

}

namespace Drovix::Combat::Revive::Inputs {

/// Sent in every frame in which the player holds the button that revives the target.
struct Revive {
    uint32_t TargetId = 0;
};
FIELDS(Revive, TargetId)
COMPONENT(Revive, .Commands = {51}, .Key = 345)
INPUT(Revive, .From = Player, .PerTick = 8, .Bytes = 16)

}

namespace Drovix::Indices {

struct ReviveTimerKey {
    uint32_t ReviverId = 0, TargetId = 0;
    friend bool operator==(const ReviveTimerKey&, const ReviveTimerKey&) = default;
};
FIELDS(ReviveTimerKey, ReviverId, TargetId)

struct ReviveTimerOfReviver : OneByRule<ReviveTimerKey, In::Game> {};
struct ReviveTimer : Many<&Combat::Revive::ReviveTimer::TargetId, In::Game> {};

}
