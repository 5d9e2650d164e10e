// Abilities, which players trigger from the HUD during a match. Each of them is an entity of its own.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "data/combat/Weapons.h"
#include "data/meta/Modifiers.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Abilities {

/// Stands on a player, and has the templates of the player's abilities.
struct PlayerAbilities {
    std::vector<ObjectReference> Templates;
};
FIELDS(PlayerAbilities, Templates)
COMPONENT(PlayerAbilities, .Game = {.Number = 99, .Changed = 624, .Removed = 625}, .Key = 67, .InBackup = true)

/// Stands on an ability and names the player who has it.
struct PlayerAbility {
    uint32_t PlayerId = 0;
};
FIELDS(PlayerAbility, PlayerId)
COMPONENT(PlayerAbility, .Game = {100}, .Key = 68, .InBackup = true)

struct Ability {
    Times::Duration Cooldown;
    SpriteReference Icon;
    AssetReference ActivationSound;
    bool CanBeCanceled = false;
};
FIELDS(Ability, Cooldown, Icon, ActivationSound, CanBeCanceled)
COMPONENT(Ability, .Game = {.Number = 94, .Changed = 6}, .Key = 15, .InBackup = true)

struct AbilityActivated {};
FIELDS(AbilityActivated)
COMPONENT(AbilityActivated, .Game = {.Number = 95, .Changed = 0, .Removed = 1}, .Key = 63, .InBackup = true)

/// The player wants to stop the ability.
struct AbilityCanceled {};
FIELDS(AbilityCanceled)
COMPONENT(AbilityCanceled, .Game = {.Number = 96, .Changed = 2, .Removed = 3}, .Key = 370, .InBackup = true)

struct AbilityInCooldown {
    uint32_t EndTick = 0;
};
FIELDS(AbilityInCooldown, EndTick)
COMPONENT(AbilityInCooldown, .Game = {.Number = 97, .Changed = 4, .Removed = 5}, .Key = 64, .InBackup = true)

/// Replaces the player's weapon for one throw.
struct Grenade {
    Combat::Weapon::EWeaponType WeaponType{};
    ObjectReference WeaponRef;
    ObjectReference WeaponBackupRef;  ///< the player's own weapon, which comes back after the throw
};
FIELDS(Grenade, WeaponType, WeaponRef, WeaponBackupRef)
COMPONENT(Grenade, .Game = {98}, .Key = 66, .InBackup = true)

/// Strengthens the weapon for one shot.
struct Supershoot {
    Modifiers::EModifierOperation DamageModifierOperation = Modifiers::EModifierOperation::Add;
    float DamageModifierValue = 0;
};
FIELDS(Supershoot, DamageModifierOperation, DamageModifierValue)
COMPONENT(Supershoot, .Game = {101}, .Key = 69, .InBackup = true)

struct ActivateAbility {
    uint32_t AbilityId = 0;
};
FIELDS(ActivateAbility, AbilityId)
COMPONENT(ActivateAbility, .Commands = {3}, .Key = 65)
INPUT(ActivateAbility, .From = Player, .PerTick = 4, .Bytes = 16)

struct CancelAbility {
    uint32_t AbilityId = 0;
};
FIELDS(CancelAbility, AbilityId)
COMPONENT(CancelAbility, .Commands = {4}, .Key = 371)
INPUT(CancelAbility, .From = Player, .PerTick = 4, .Bytes = 16)

}

namespace Drovix::Abilities::UI {

struct AbilitiesOverlay {};
FIELDS(AbilitiesOverlay)
COMPONENT(AbilitiesOverlay, .UI = {31}, .IsUnique = true)

}

namespace Drovix::Indices {

struct PlayerAbility : Many<&Abilities::PlayerAbility::PlayerId, In::Game> {};

}
