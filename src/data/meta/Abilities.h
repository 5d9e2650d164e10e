// What players trigger from the HUD during a match. Each ability is an entity of its own.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "data/combat/Weapons.h"
#include "data/meta/Modifiers.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Abilities {

/// On the player: the templates of its abilities.
struct PlayerAbilities {
    std::vector<ObjectReference> Templates;
};
FIELDS(PlayerAbilities, Templates)

/// On the ability: whose it is.
struct PlayerAbility {
    uint32_t PlayerId = 0;
};
FIELDS(PlayerAbility, PlayerId)

struct Ability {
    Times::Duration Cooldown;
    SpriteReference Icon;
    AssetReference ActivationSound;
    bool CanBeCanceled = false;
};
FIELDS(Ability, Cooldown, Icon, ActivationSound, CanBeCanceled)

struct AbilityActivated {};
FIELDS(AbilityActivated)

/// The player asked to stop it.
struct AbilityCanceled {};
FIELDS(AbilityCanceled)

struct AbilityInCooldown {
    uint32_t EndTick = 0;
};
FIELDS(AbilityInCooldown, EndTick)

/// Swaps a weapon for one throw.
struct Grenade {
    Combat::Weapon::EWeaponType WeaponType{};
    ObjectReference WeaponRef;
    ObjectReference WeaponBackupRef;  ///< what the throw gives back; none while nothing is swapped
};
FIELDS(Grenade, WeaponType, WeaponRef, WeaponBackupRef)

/// Strengthens the weapon for one shot.
struct Supershoot {
    Modifiers::EModifierOperation DamageModifierOperation = Modifiers::EModifierOperation::Add;
    float DamageModifierValue = 0;
};
FIELDS(Supershoot, DamageModifierOperation, DamageModifierValue)

struct ActivateAbility {
    uint32_t AbilityId = 0;
};
FIELDS(ActivateAbility, AbilityId)

struct CancelAbility {
    uint32_t AbilityId = 0;
};
FIELDS(CancelAbility, AbilityId)

IN_BACKUP(PlayerAbilities, PlayerAbility, Ability, AbilityActivated, AbilityCanceled, AbilityInCooldown)
IN_BACKUP(Grenade, Supershoot)

}

namespace Drovix::Abilities::UI {

struct AbilitiesOverlay {};
FIELDS(AbilitiesOverlay)

}
