// Weapons: those that a player owns, the one in the player's hands, and the effect of a hit.
#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Animations {

/// How a body holds a weapon. The animator knows the numbers.
enum class EWeaponPose : int32_t { None = 0, Slingshot = 1, Blunt = 2, Rifle = 3, Throw = 4 };
VALUES(EWeaponPose, None, Slingshot, Blunt, Rifle, Throw)

}

namespace Drovix::Combat::Weapon {

enum class EWeaponType : uint8_t { Melee = 1, Range = 2, Any = 255 };
VALUES(EWeaponType, Melee, Range, Any)

/// Stands on a player and names the weapon in hand.
struct CurrentWeapon {
    uint32_t WeaponId = 0;
    Animations::EWeaponPose Pose = Animations::EWeaponPose::None;
};
FIELDS(CurrentWeapon, WeaponId, Pose)
COMPONENT(CurrentWeapon, .Game = {.Number = 269, .Changed = 68, .Removed = 69}, .Key = 255, .InBackup = true)

/// Stands on a player, and has the template of the player's weapon of each type.
struct WeaponInventory {
    std::map<EWeaponType, ObjectReference> Weapons;
};
FIELDS(WeaponInventory, Weapons)
COMPONENT(WeaponInventory, .Game = {294}, .Key = 271, .InBackup = true)

/// The damage of a hit, before the target's reductions. Projectiles have the same values as their weapon.
struct WeaponDamage {
    float BaseDamage = 0;
    float HeadshotMultiplier = 1.5f;
    float BodyMultiplier = 1;
    float LegshotMultiplier = 1;
    float BackshotMultiplier = 1;
    float FrontshotMultiplier = 1;
    float CriticalMultiplier = 2;
    float CriticalRate = 0.5f;
    bool HeadshotDisabled = false;

    static WeaponDamage Cleared() { return {0, 0, 0, 0, 0, 0, 0, 0, false}; }
};
FIELDS(WeaponDamage, BaseDamage, HeadshotMultiplier, BodyMultiplier, LegshotMultiplier, BackshotMultiplier,
       FrontshotMultiplier, CriticalMultiplier, CriticalRate, HeadshotDisabled)
COMPONENT(WeaponDamage, .Game = {290}, .Key = 267, .InBackup = true)

struct WeaponFeedback {
    AssetReference HitSound;  ///< played by the target
};
FIELDS(WeaponFeedback, HitSound)
COMPONENT(WeaponFeedback, .Game = {291}, .Key = 268, .InBackup = true)

/// The HUD of this weapon, shown while it is held.
struct WeaponCustomOverlay {
    AssetReference Overlay;
};
FIELDS(WeaponCustomOverlay, Overlay)
COMPONENT(WeaponCustomOverlay, .Game = {289}, .InBackup = true)

struct UIEntitySpawned {};
FIELDS(UIEntitySpawned)
COMPONENT(UIEntitySpawned, .Game = {276}, .InBackup = true)

struct WeaponConfigComponent {
    ObjectReference HitEffectPrefab;
    ObjectReference CriticalHitEffectPrefab;
    ObjectReference KnockedOutPrefab;
    ObjectReference DeadFXPrefab;
    AssetReference WeaponShotMissImpact;
    Times::Duration MaxProjectileLifetime;
    ObjectReference ExplosionTemplate;
    std::vector<ObjectReference> ToolTemplates;  ///< the tools that players may take in hand besides their weapons
};
FIELDS(WeaponConfigComponent, HitEffectPrefab, CriticalHitEffectPrefab, KnockedOutPrefab, DeadFXPrefab,
       WeaponShotMissImpact, MaxProjectileLifetime, ExplosionTemplate, ToolTemplates)
COMPONENT(WeaponConfigComponent, .Config = {19}, .IsUnique = true)

}

namespace Drovix::Combat::Weapon::Input {

/// Takes the player's weapon of that type in hand.
struct EquipWeapon {
    EWeaponType WeaponType{};
};
FIELDS(EquipWeapon, WeaponType)
COMPONENT(EquipWeapon, .Commands = {58}, .Key = 350)
INPUT(EquipWeapon, .From = Player, .PerTick = 4, .Bytes = 16)

/// Puts that weapon into the inventory in place of the one of its type.
struct WeaponSwap {
    ObjectReference WeaponRef;
};
FIELDS(WeaponSwap, WeaponRef)
COMPONENT(WeaponSwap, .Commands = {64}, .Key = 356)
// The button is held for the time of the pause.
INPUT(WeaponSwap, .From = Player, .PerTick = 1, .Bytes = 128, .PauseTicks = 15, .MustArrive = true)

/// A station in the realm where players swap their weapon.
struct WeaponSwapper {
    ObjectReference WeaponRef;
    ObjectReference WeaponModelRef;  ///< shown above it
};
FIELDS(WeaponSwapper, WeaponRef, WeaponModelRef)
COMPONENT(WeaponSwapper, .Game = {273}, .Key = 357, .InBackup = true)

}
