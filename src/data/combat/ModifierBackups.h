// Components that stand on a modifier, and have the component that it changes, as it was just before. Values on
// entities never change, so the instance itself is kept.
#pragma once
#include "data/combat/AttackGate.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/combat/Weapons.h"
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Damages {

// Pairs each changeable combat component with a holder for its earlier instance, kept whole and
// not as a difference. With Health at 100, raised to 120 by one modifier and then to 150 by a
// second, the first keeps 100 and the second 120. Putting back the 100 while the second still
// stands would wipe out its change too.
struct HealthBackup {
    Shared<Health> Backup;
};
FIELDS(HealthBackup, Backup)
COMPONENT(HealthBackup, .Modifiers = {26})

struct HealthRegenerationBackup {
    // Rate and delay are kept together, so putting this back resets both, even if only one was
    // changed.
    Shared<HealthRegeneration> Backup;
};
FIELDS(HealthRegenerationBackup, Backup)
COMPONENT(HealthRegenerationBackup, .Modifiers = {27})

struct ReceivedDamageMultiplierBackup {
    // Holds all seven factors at once, not only the one that was changed.
    Shared<ReceivedDamageMultiplier> Backup;
};
FIELDS(ReceivedDamageMultiplierBackup, Backup)
COMPONENT(ReceivedDamageMultiplierBackup, .Modifiers = {28})

}

namespace Drovix::Combat::Revive {

struct ReviveHealthRestorationBackup {
    Shared<ReviveHealthRestoration> Backup;
};
FIELDS(ReviveHealthRestorationBackup, Backup)
COMPONENT(ReviveHealthRestorationBackup, .Modifiers = {29})

struct ReviverInfoBackup {
    Shared<ReviverInfo> Backup;
};
FIELDS(ReviverInfoBackup, Backup)
COMPONENT(ReviverInfoBackup, .Modifiers = {30})

}

namespace Drovix::Combat::Weapon {

struct WeaponAttackFrequencyBackup {
    // The kept value is in seconds between attacks, so a larger one means slower attacks.
    Shared<WeaponAttackFrequency> Backup;
};
FIELDS(WeaponAttackFrequencyBackup, Backup)
COMPONENT(WeaponAttackFrequencyBackup, .Modifiers = {31})

struct WeaponDamageBackup {
    Shared<WeaponDamage> Backup;
};
FIELDS(WeaponDamageBackup, Backup)
COMPONENT(WeaponDamageBackup, .Modifiers = {32})

struct WeaponInventoryBackup {
    Shared<WeaponInventory> Backup;
};
FIELDS(WeaponInventoryBackup, Backup)
COMPONENT(WeaponInventoryBackup, .Modifiers = {33})

struct WeaponMagazineCapacityBackup {
    // Covers the capacity only. The shots left are in WeaponMagazine, which has no backup here.
    Shared<WeaponMagazineCapacity> Backup;
};
FIELDS(WeaponMagazineCapacityBackup, Backup)
COMPONENT(WeaponMagazineCapacityBackup, .Modifiers = {34})

struct WeaponReloadDurationBackup {
    Shared<WeaponReloadDuration> Backup;
};
FIELDS(WeaponReloadDurationBackup, Backup)
COMPONENT(WeaponReloadDurationBackup, .Modifiers = {35})

}
