/*
 * Tells a TypeTable which combat types exist, by handing them over as template arguments, so no
 * object of them is made here. Each namespace has its own file-local AddTypes that lists types by
 * their short names, and AddCombatTypes, the one function seen from outside, runs these five on
 * the same table. The lists hold components and inputs alike, also those of nested namespaces such
 * as UI and Inputs. A list is written by hand: a struct added to one of the headers reaches the
 * table through here only once its name is put in.
 */
#include "data/combat/Types.h"

#include "core/types/TypeTable.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/Blocking.h"
#include "data/combat/CombatConfig.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/combat/ModifierBackups.h"
#include "data/combat/Revive.h"
#include "data/combat/Weapons.h"

namespace Drovix {

namespace Combat::Damages {
// The short names resolve from inside this namespace. DamageTaken therefore means the event of
// combat, not the card condition of the same name in Cards::Conditions.
static void AddTypes(TypeTable& p_types) {
    p_types.Add<Damage, DamageValidated, DamageTaken, DamageRegistered, LastDamageReceived, LastTargetKnockedOut,
                ReceivedDamageMultiplier, FilteredCurrentDamageModifier, Health, CurrentHealth, Alive, KnockedOut,
                KnockOutDuration, Immortal, Victims, HealthRegeneration, HealthRegenerationArea,
                InHealthRegenerationArea, RegeneratingHealth, HealthRegenerationIsBlock, HealthBackup,
                HealthRegenerationBackup, ReceivedDamageMultiplierBackup>();
    p_types.Add<UI::DamageDealt, UI::DamageTooltip, UI::PlayKOFeedback, UI::KnockedOutOverlay, UI::KOFeedbackOverlay>();
}
}

namespace Combat::Revive {
static void AddTypes(TypeTable& p_types) {
    // ReviveTimer is the component here. The index of the same name lives in Indices and does not
    // belong in this list, nor does ReviveTimerKey, which has no COMPONENT entry.
    p_types.Add<ReviveHealthRestorationBackup, ReviverInfoBackup, BeingRevived, Reviving, ReviveTimer, RevivedCount,
                ReviverInfo, ReviveDuration, ReviveHealthRestoration>();
    p_types.Add<Inputs::Revive>();
}
}

namespace Combat::Weapon {
static void AddTypes(TypeTable& p_types) {
    // Storage does not decide who is listed: WeaponConfigComponent has its place in .Config, while
    // CurrentWeapon and WeaponInventory have theirs in .Game.
    p_types.Add<
        WeaponRange, WeaponRangeModifier, WeaponRangeInFocus, WeaponAiming, WeaponRangeShootMode,
        WeaponRangeWaitingRelease, WeaponRecoil, ActiveRecoil, WeaponAimingSwipeThreshold, SwipeThresholdModifier,
        AimAssistEnabled, AimAssistStart, WeaponTryAttack, WeaponCannotAttack, WeaponAttack, WeaponInCooldown,
        WeaponLastShoot, WeaponAttackFrequency, WeaponAttackDelay, HoldAttackSettings, WeaponCannotDamage,
        WeaponMagazine, WeaponMagazineCapacity, WeaponAmmoStorage, WeaponMaxAmmoStorage, WeaponReloadDuration,
        WeaponReloading, WeaponMelee, WeaponCharge, WeaponCharging, WeaponHitscan, HitscanShoot, HitscanShootTrail,
        WeaponBallistic, BallisticProjectile, BallisticProjectileTrajectory, SeenAtLaunch, WeaponPhysics,
        PhysicsProjectile, PhysicsProjectileCollision, WeaponAoe, Explosion, Blocking, BlockUsable, BlockActivation,
        BlockConsumption, BlockRegeneration, BlockRegenerationCooldown, BlockCoolingDown, BlockRegenerationTimer,
        BlockRegenerating, BlockedDamage, WeaponAttacked, WeaponAttackFrequencyBackup, WeaponDamageBackup,
        WeaponInventoryBackup, WeaponMagazineCapacityBackup, WeaponReloadDurationBackup, CurrentWeapon, WeaponInventory,
        WeaponDamage, WeaponFeedback, WeaponCustomOverlay, UIEntitySpawned, WeaponConfigComponent>();
    p_types.Add<AutoAttack::AutoAttackSettings, AutoAttack::AutoAttackTarget>();
    // WeaponSwapper shares the namespace of the inputs but is a .Game component without an INPUT
    // contract: it stands in the realm, and WeaponSwap is what the player sends.
    p_types.Add<Input::SwitchShootMode, Input::WeaponRangeCharging, Input::CancelWeaponRangeCharging,
                Input::ToggleAimAssist, Input::Attack, Input::Charging, Input::Reload, Input::RefillAmmos,
                Input::Blocking, Input::EquipWeapon, Input::WeaponSwap, Input::WeaponSwapper>();
}
}

namespace Combat {
static void AddTypes(TypeTable& p_types) {
    // CombatConfigComponent is declared outside the Weapon namespace, so it is listed here and not
    // beside WeaponConfigComponent.
    p_types.Add<CombatConfigComponent>();
    p_types.Add<Explosion::SpawnExplosion>();
    p_types.Add<UI::WeaponOverlay>();
}
}

namespace Holdables {
static void AddTypes(TypeTable& p_types) {
    p_types.Add<Holdable, HoldableOwner, HoldableInFocus, HoldableDropped, HoldableUnusable, HoldableTool,
                HoldableToolOwner, HoldableToolFeedback, WalkieTalkie, Polaroid, PolaroidInReverse,
                PolaroidReverseRotationApplied>();
    p_types.Add<Inputs::GrabHoldable, Inputs::GrabHoldableTool, Inputs::DropHoldable, Inputs::ToggleHoldableFocus,
                Inputs::PolaroidReverse>();
    p_types.Add<Pickables::Pickable>();
    p_types.Add<UI::HoldableOverlay, UI::HideHoldableOverlay, UI::PolaroidMenu>();
    p_types.Add<UI::Inputs::OpenPolaroidMenu>();
}
}

// The calls name their namespace in full because all five functions are called AddTypes. A new
// group needs its own call here.
void AddCombatTypes(TypeTable& p_types) {
    Combat::Damages::AddTypes(p_types);
    Combat::Revive::AddTypes(p_types);
    Combat::Weapon::AddTypes(p_types);
    Combat::AddTypes(p_types);
    Holdables::AddTypes(p_types);
}

}
