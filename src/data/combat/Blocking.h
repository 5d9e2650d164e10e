// Blocking with a weapon. The weapon's own CurrentHealth takes the damage as long as it lasts.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Weapon {

struct Blocking {
    bool IsBlocking = false;
};
FIELDS(Blocking, IsBlocking)

/// The weapon has the health to start a block.
struct BlockUsable {};
FIELDS(BlockUsable)

struct BlockActivation {
    float RequiredHealth = 25;

    static BlockActivation Cleared() { return {0}; }
};
FIELDS(BlockActivation, RequiredHealth)

/// What a block costs the weapon.
struct BlockConsumption {
    float HealthPerSecond = 10;

    static BlockConsumption Cleared() { return {0}; }
};
FIELDS(BlockConsumption, HealthPerSecond)

struct BlockRegeneration {
    float HealthPerSecond = 10;

    static BlockRegeneration Cleared() { return {0}; }
};
FIELDS(BlockRegeneration, HealthPerSecond)

/// From the end of a block to the start of the regeneration.
struct BlockRegenerationCooldown {
    Times::Duration Value;
};
FIELDS(BlockRegenerationCooldown, Value)

struct BlockCoolingDown {
    uint32_t TimerId = 0;
};
FIELDS(BlockCoolingDown, TimerId)

/// On the timer of a cool-down.
struct BlockRegenerationTimer {
    uint32_t EntityId = 0;  ///< the weapon
};
FIELDS(BlockRegenerationTimer, EntityId)

struct BlockRegenerating {};
FIELDS(BlockRegenerating)

/// On a damage command: the part that the target's weapon took.
struct BlockedDamage {
    float Value = 0;
};
FIELDS(BlockedDamage, Value)

IN_BACKUP(Blocking, BlockUsable, BlockActivation, BlockConsumption, BlockRegeneration, BlockRegenerationCooldown)
IN_BACKUP(BlockCoolingDown, BlockRegenerationTimer, BlockRegenerating)

}

namespace Drovix::Combat::Weapon::Input {

/// The player starts or stops blocking.
struct Blocking {
    bool IsBlocking = false;
};
FIELDS(Blocking, IsBlocking)

}
