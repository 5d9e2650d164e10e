// Blocking with a weapon. The weapon's own CurrentHealth takes the damage as long as it lasts.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Weapon {

struct Blocking {
    bool IsBlocking = false;
};
FIELDS(Blocking, IsBlocking)
COMPONENT(Blocking, .Game = {.Number = 263, .Changed = 48}, .Key = 252, .InBackup = true)

/// The weapon has the health to start a block.
struct BlockUsable {};
FIELDS(BlockUsable)
COMPONENT(BlockUsable, .Game = {268}, .Key = 254, .InBackup = true)

struct BlockActivation {
    float RequiredHealth = 25;

    static BlockActivation Cleared() { return {0}; }
};
FIELDS(BlockActivation, RequiredHealth)
COMPONENT(BlockActivation, .Game = {260}, .InBackup = true)

/// How much health a block costs the weapon.
struct BlockConsumption {
    float HealthPerSecond = 10;

    static BlockConsumption Cleared() { return {0}; }
};
FIELDS(BlockConsumption, HealthPerSecond)
COMPONENT(BlockConsumption, .Game = {261}, .InBackup = true)

struct BlockRegeneration {
    float HealthPerSecond = 10;

    static BlockRegeneration Cleared() { return {0}; }
};
FIELDS(BlockRegeneration, HealthPerSecond)
COMPONENT(BlockRegeneration, .Game = {265}, .InBackup = true)

/// The time from the end of a block until the regeneration starts.
struct BlockRegenerationCooldown {
    Times::Duration Value;
};
FIELDS(BlockRegenerationCooldown, Value)
COMPONENT(BlockRegenerationCooldown, .Game = {266}, .InBackup = true)

struct BlockCoolingDown {
    uint32_t TimerId = 0;
};
FIELDS(BlockCoolingDown, TimerId)
COMPONENT(BlockCoolingDown, .Game = {262}, .Key = 250, .InBackup = true)

/// Stands on the timer of a cool-down.
struct BlockRegenerationTimer {
    uint32_t EntityId = 0;  ///< the weapon
};
FIELDS(BlockRegenerationTimer, EntityId)
COMPONENT(BlockRegenerationTimer, .Game = {267}, .InBackup = true)

struct BlockRegenerating {};
FIELDS(BlockRegenerating)
COMPONENT(BlockRegenerating, .Game = {264}, .Key = 253, .InBackup = true)

/// Stands on a damage command, and has the part that the target's weapon took.
struct BlockedDamage {
    float Value = 0;
};
FIELDS(BlockedDamage, Value)
COMPONENT(BlockedDamage, .Commands = {52}, .Key = 251)
INPUT(BlockedDamage, .From = Server)

}

namespace Drovix::Combat::Weapon::Input {

/// The player starts or stops blocking.
struct Blocking {
    bool IsBlocking = false;
};
FIELDS(Blocking, IsBlocking)
COMPONENT(Blocking, .Commands = {55}, .Key = 347)
INPUT(Blocking, .From = Player, .PerTick = 8, .Bytes = 16)

}
