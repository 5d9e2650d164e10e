// The steps from the press of a button to the tick in which a weapon attacks: requests, reasons to refuse them,
// ammunition.
#pragma once
#include <algorithm>
#include <cstdint>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Weapon {

/// Somebody wants the weapon to attack in this tick. The same tick decides about it.
struct WeaponTryAttack {};
FIELDS(WeaponTryAttack)
COMPONENT(WeaponTryAttack, .Game = {309}, .InBackup = true)

/// This tick's request is refused.
struct WeaponCannotAttack {};
FIELDS(WeaponCannotAttack)
COMPONENT(WeaponCannotAttack, .Game = {285}, .Key = 264, .InBackup = true)

/// The weapon attacks in this tick.
struct WeaponAttack {};
FIELDS(WeaponAttack)
COMPONENT(WeaponAttack, .Game = {.Number = 281, .Changed = 684, .Removed = 685}, .Key = 261, .ForPredictor = true,
          .InBackup = true)

struct WeaponInCooldown {};
FIELDS(WeaponInCooldown)
COMPONENT(WeaponInCooldown, .Game = {293}, .Key = 270, .ForPredictor = true, .InBackup = true)

/// The tick of the last attack.
struct WeaponLastShoot {
    uint32_t Value = 0;
};
FIELDS(WeaponLastShoot, Value)
COMPONENT(WeaponLastShoot, .Game = {295}, .Key = 272, .InBackup = true)

/// A period despite its name: the seconds from one attack to the next.
struct WeaponAttackFrequency {
    float Value = 0;
};
FIELDS(WeaponAttackFrequency, Value)
COMPONENT(WeaponAttackFrequency, .Game = {283}, .Key = 262, .InBackup = true)

struct WeaponAttackDelay {
    float Value = 0;
};
FIELDS(WeaponAttackDelay, Value)
COMPONENT(WeaponAttackDelay, .Game = {282}, .InBackup = true)

/// How long a range weapon must be in focus before holding the trigger fires it.
struct HoldAttackSettings {
    Times::Duration Delay;
};
FIELDS(HoldAttackSettings, Delay)
COMPONENT(HoldAttackSettings, .Game = {272}, .InBackup = true)

struct WeaponCannotDamage {};
FIELDS(WeaponCannotDamage)
COMPONENT(WeaponCannotDamage, .Game = {286}, .InBackup = true)

/// The shots that are left before the next reload.
struct WeaponMagazine {
    uint8_t Current = 0;
};
FIELDS(WeaponMagazine, Current)
COMPONENT(WeaponMagazine, .Game = {.Number = 296, .Changed = 691}, .Key = 273, .InBackup = true)
/// Watchers only see whether the magazine is empty.
inline WeaponMagazine ForWatchers(const WeaponMagazine& p_magazine) {
    return {std::min<uint8_t>(p_magazine.Current, 1)};
}

struct WeaponMagazineCapacity {
    uint8_t Value = 0;
};
FIELDS(WeaponMagazineCapacity, Value)
COMPONENT(WeaponMagazineCapacity, .Game = {.Number = 297, .Changed = 690}, .Key = 274, .InBackup = true)

/// Spare magazines, not shots.
struct WeaponAmmoStorage {
    uint8_t Current = 0;
};
FIELDS(WeaponAmmoStorage, Current)
COMPONENT(WeaponAmmoStorage, .Game = {.Number = 279, .Changed = 683}, .Key = 259, .InBackup = true)

/// The spare magazines after a refill.
struct WeaponMaxAmmoStorage {
    uint8_t Value = 0;
};
FIELDS(WeaponMaxAmmoStorage, Value)
COMPONENT(WeaponMaxAmmoStorage, .Game = {298}, .Key = 275, .InBackup = true)

struct WeaponReloadDuration {
    Times::Duration Value;
};
FIELDS(WeaponReloadDuration, Value)
COMPONENT(WeaponReloadDuration, .Game = {307}, .Key = 284, .InBackup = true)

struct WeaponReloading {
    uint32_t EndTick = 0;
};
FIELDS(WeaponReloading, EndTick)
COMPONENT(WeaponReloading, .Game = {.Number = 308, .Changed = 696, .Removed = 697}, .Key = 285, .InBackup = true)

}

namespace Drovix::Combat::Weapon::Input {

struct Attack {};
FIELDS(Attack)
COMPONENT(Attack, .Commands = {54}, .Key = 346)
INPUT(Attack, .From = Player, .PerTick = 8, .Bytes = 16)

struct Charging {};
FIELDS(Charging)
COMPONENT(Charging, .Commands = {57}, .Key = 349)
INPUT(Charging, .From = Player, .PerTick = 8, .Bytes = 16)

struct Reload {};
FIELDS(Reload)
COMPONENT(Reload, .Commands = {60}, .Key = 352)
INPUT(Reload, .From = Player, .PerTick = 4, .Bytes = 16)

struct RefillAmmos {};
FIELDS(RefillAmmos)
COMPONENT(RefillAmmos, .Commands = {59}, .Key = 351)

}
