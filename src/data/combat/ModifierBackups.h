// On a modifier: the component that it changes, as it was just before. Values on entities never change, so the instance
// itself is kept.
#pragma once
#include "data/combat/AttackGate.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/combat/Weapons.h"
#include "ecs/Component.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Damages {

struct HealthBackup {
    Shared<Health> Backup;
};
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
