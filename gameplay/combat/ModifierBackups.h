// On a modifier: the component that it changes, as it was just before. Values on entities never change, so the instance
// itself is kept.
#pragma once
#include "ecs/Component.h"
#include "engine/Fields.h"
#include "gameplay/combat/AttackGate.h"
#include "gameplay/combat/Damage.h"
#include "gameplay/combat/Health.h"
#include "gameplay/combat/Revive.h"
#include "gameplay/combat/Weapons.h"

namespace Drovix::Combat::Damages {

// Each component that can be backed up has a backup type of its own, so one modifier can carry,
// say, a HealthBackup and a WeaponDamageBackup side by side.
struct HealthBackup {
    // Shared, so the old instance stays alive here after the entity has been given another one.
    Shared<Health> Backup;
};
// FIELDS names the member a second time: whoever renames or adds one has to change both places.
FIELDS(HealthBackup, Backup)

struct HealthRegenerationBackup {
    Shared<HealthRegeneration> Backup;
};
FIELDS(HealthRegenerationBackup, Backup)

struct ReceivedDamageMultiplierBackup {
    Shared<ReceivedDamageMultiplier> Backup;
};
FIELDS(ReceivedDamageMultiplierBackup, Backup)

}

namespace Drovix::Combat::Revive {

struct ReviveHealthRestorationBackup {
    Shared<ReviveHealthRestoration> Backup;
};
FIELDS(ReviveHealthRestorationBackup, Backup)

struct ReviverInfoBackup {
    Shared<ReviverInfo> Backup;
};
FIELDS(ReviverInfoBackup, Backup)

}

namespace Drovix::Combat::Weapon {

// The values of a weapon are kept one by one, so undoing a change of damage need not touch the
// reload duration.
struct WeaponAttackFrequencyBackup {
    Shared<WeaponAttackFrequency> Backup;
};
FIELDS(WeaponAttackFrequencyBackup, Backup)

struct WeaponDamageBackup {
    Shared<WeaponDamage> Backup;
};
FIELDS(WeaponDamageBackup, Backup)

struct WeaponInventoryBackup {
    Shared<WeaponInventory> Backup;
};
FIELDS(WeaponInventoryBackup, Backup)

struct WeaponMagazineCapacityBackup {
    Shared<WeaponMagazineCapacity> Backup;
};
FIELDS(WeaponMagazineCapacityBackup, Backup)

struct WeaponReloadDurationBackup {
    Shared<WeaponReloadDuration> Backup;
};
FIELDS(WeaponReloadDurationBackup, Backup)

}
