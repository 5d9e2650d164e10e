// From the press of a button to the tick in which a weapon attacks: requests, what refuses them, ammunition.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Weapon {

/// Requested in this tick. Settled in the same tick.
struct WeaponTryAttack {};
FIELDS(WeaponTryAttack)

/// Something refuses this tick's request.
struct WeaponCannotAttack {};
FIELDS(WeaponCannotAttack)

/// The weapon attacks in this tick.
struct WeaponAttack {};
FIELDS(WeaponAttack)

struct WeaponInCooldown {};
FIELDS(WeaponInCooldown)

/// The tick of the last attack.
struct WeaponLastShoot {
    uint32_t Value = 0;
};
FIELDS(WeaponLastShoot, Value)

/// A period despite its name: the seconds from one attack to the next.
struct WeaponAttackFrequency {
    float Value = 0;
};
FIELDS(WeaponAttackFrequency, Value)

struct WeaponAttackDelay {
    float Value = 0;
};
FIELDS(WeaponAttackDelay, Value)

/// How long a range weapon must be in focus before holding the trigger fires it.
struct HoldAttackSettings {
    Times::Duration Delay;
};
FIELDS(HoldAttackSettings, Delay)

struct WeaponCannotDamage {};
FIELDS(WeaponCannotDamage)

/// Shots left.
struct WeaponMagazine {
    uint8_t Current = 0;
};
FIELDS(WeaponMagazine, Current)

struct WeaponMagazineCapacity {
    uint8_t Value = 0;
};
FIELDS(WeaponMagazineCapacity, Value)

/// Spare magazines, not shots.
struct WeaponAmmoStorage {
    uint8_t Current = 0;
};
FIELDS(WeaponAmmoStorage, Current)

/// The spare magazines after a refill.
struct WeaponMaxAmmoStorage {
    uint8_t Value = 0;
};
FIELDS(WeaponMaxAmmoStorage, Value)

struct WeaponReloadDuration {
    Times::Duration Value;
};
FIELDS(WeaponReloadDuration, Value)

struct WeaponReloading {
    uint32_t EndTick = 0;
};
FIELDS(WeaponReloading, EndTick)

IN_BACKUP(WeaponTryAttack, WeaponCannotAttack, WeaponAttack, WeaponInCooldown, WeaponLastShoot, WeaponAttackFrequency)
IN_BACKUP(WeaponAttackDelay, HoldAttackSettings, WeaponCannotDamage, WeaponMagazine, WeaponMagazineCapacity)
IN_BACKUP(WeaponAmmoStorage, WeaponMaxAmmoStorage, WeaponReloadDuration, WeaponReloading)

}

namespace Drovix::Combat::Weapon::Input {

struct Attack {};
FIELDS(Attack)

struct Charging {};
FIELDS(Charging)

struct Reload {};
FIELDS(Reload)

struct RefillAmmos {};
FIELDS(RefillAmmos)

}
