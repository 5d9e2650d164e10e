// Range weapons in focus: aiming, shoot modes, recoil, and the help that phones give their players.
#pragma once
#include <cstdint>
#include <optional>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Combat::Weapon {

/// The thing that pulls the trigger while the player aims.
enum class ERangeWeaponShootMode : uint8_t {
    Auto = 0,     ///< the auto-attack, once it holds a target
    Release = 1,  ///< the end of aiming
    Hold = 2      ///< every tick, after a delay
};
VALUES(ERangeWeaponShootMode, Auto, Release, Hold)

struct WeaponRange {
    float Range = 0;
    float StartDistance = 0;    ///< from the eyes to where a shot starts
    float IronSightHeight = 0;  ///< of the aim on the screen, 0 bottom to 1 top. Only 0.5 suits each field of view
};
FIELDS(WeaponRange, Range, StartDistance, IronSightHeight)
COMPONENT(WeaponRange, .Game = {.Number = 301, .Changed = 692}, .Key = 278, .InBackup = true)

/// Stands on an entity whose WeaponRange replaces that of the owner's weapon.
struct WeaponRangeModifier {
    uint32_t WeaponOwnerId = 0;
};
FIELDS(WeaponRangeModifier, WeaponOwnerId)
COMPONENT(WeaponRangeModifier, .Game = {303}, .Key = 280, .InBackup = true)

struct WeaponRangeInFocus {
    uint32_t StartTick = 0;
};
FIELDS(WeaponRangeInFocus, StartTick)
COMPONENT(WeaponRangeInFocus, .Game = {302}, .Key = 279, .InBackup = true)

/// The weapon is in focus and not reloading.
struct WeaponAiming {};
FIELDS(WeaponAiming)
COMPONENT(WeaponAiming, .Game = {.Number = 277, .Changed = 681, .Removed = 682}, .Key = 258, .InBackup = true)

struct WeaponRangeShootMode {
    ERangeWeaponShootMode ShootMode = ERangeWeaponShootMode::Auto;
};
FIELDS(WeaponRangeShootMode, ShootMode)
COMPONENT(WeaponRangeShootMode, .Game = {.Number = 304, .Changed = 693}, .Key = 281, .InBackup = true)

/// The weapon fires when its focus ends.
struct WeaponRangeWaitingRelease {};
FIELDS(WeaponRangeWaitingRelease)
COMPONENT(WeaponRangeWaitingRelease, .Game = {.Number = 305, .Changed = 694, .Removed = 695}, .Key = 282,
          .InBackup = true)

struct WeaponRecoil {
    std::optional<Drovix::Curve> Curve;  ///< factor of MaxAngle over the recoil, 0 to 1
    float MaxAngle = 0;                  ///< degrees
    Times::Duration Duration;
    float FoV = 0;
    Times::Duration FoVDuration;
};
FIELDS(WeaponRecoil, Curve, MaxAngle, Duration, FoV, FoVDuration)
COMPONENT(WeaponRecoil, .Game = {306}, .Key = 283, .InBackup = true)

struct ActiveRecoil {
    uint32_t StartTick = 0;
    Times::Duration Duration;
};
FIELDS(ActiveRecoil, StartTick, Duration)
COMPONENT(ActiveRecoil, .Game = {253}, .Key = 245, .ForPredictor = true, .InBackup = true)

struct WeaponAimingSwipeThreshold {
    float Threshold = 0;
};
FIELDS(WeaponAimingSwipeThreshold, Threshold)
COMPONENT(WeaponAimingSwipeThreshold, .Game = {278}, .Key = 368, .InBackup = true)

struct SwipeThresholdModifier {
    float Threshold = 0;
    uint8_t Priority = 0;
};
FIELDS(SwipeThresholdModifier, Threshold, Priority)
COMPONENT(SwipeThresholdModifier, .Game = {275}, .Key = 367, .InBackup = true)

struct AimAssistEnabled {};
FIELDS(AimAssistEnabled)
COMPONENT(AimAssistEnabled, .Game = {.Number = 254, .Changed = 17, .Removed = 18}, .Key = 246, .InBackup = true)

/// Until this tick, the player isn't turned towards the target.
struct AimAssistStart {
    uint32_t StartTick = 0;
};
FIELDS(AimAssistStart, StartTick)
COMPONENT(AimAssistStart, .Game = {.Number = 255, .Changed = 19, .Removed = 20}, .Key = 247, .InBackup = true)

}

namespace Drovix::Combat::Weapon::Input {

struct SwitchShootMode {
    ERangeWeaponShootMode ShootMode = ERangeWeaponShootMode::Auto;
};
FIELDS(SwitchShootMode, ShootMode)
COMPONENT(SwitchShootMode, .Commands = {61}, .Key = 353)
INPUT(SwitchShootMode, .From = Player, .PerTick = 4, .Bytes = 16)

/// Aims a weapon that fires on release.
struct WeaponRangeCharging {};
FIELDS(WeaponRangeCharging)
COMPONENT(WeaponRangeCharging, .Commands = {63}, .Key = 355)
INPUT(WeaponRangeCharging, .From = Player, .PerTick = 8, .Bytes = 16)

/// Stops aiming without a shot.
struct CancelWeaponRangeCharging {};
FIELDS(CancelWeaponRangeCharging)
COMPONENT(CancelWeaponRangeCharging, .Commands = {56}, .Key = 348)
INPUT(CancelWeaponRangeCharging, .From = Player, .PerTick = 4, .Bytes = 16)

struct ToggleAimAssist {};
FIELDS(ToggleAimAssist)
COMPONENT(ToggleAimAssist, .Commands = {62}, .Key = 354)
INPUT(ToggleAimAssist, .From = Player, .PerTick = 4, .Bytes = 16)

}

namespace Drovix::Combat::Weapon::AutoAttack {

/// Distances from the screen's centre, where the screen is 1 wide and 1 high.
struct AutoAttackSettings {
    float StartTargetingDistance = 0;
    float StartShootingDistance = 0;
    float StopTargetingDistance = 0;
    Times::Duration Delay;            ///< before the first shot at a target
    float AimAssistAngularSpeed = 0;  ///< degrees a tick
    Times::Duration AimAssistDuration;
    Times::Duration AimAssistDelay;
};
FIELDS(AutoAttackSettings, StartTargetingDistance, StartShootingDistance, StopTargetingDistance, Delay,
       AimAssistAngularSpeed, AimAssistDuration, AimAssistDelay)
COMPONENT(AutoAttackSettings, .Game = {256}, .InBackup = true)

/// Stands on the weapon, on its owner's client only.
struct AutoAttackTarget {
    uint32_t TargetId = 0;
    float TargetViewportDistance = 0;
    uint32_t StartShootingTick = 0;  ///< the largest tick: never
};
FIELDS(AutoAttackTarget, TargetId, TargetViewportDistance, StartShootingTick)
COMPONENT(AutoAttackTarget, .Game = {.Number = 257, .Changed = 35, .Removed = 36}, .InBackup = true)

}

namespace Drovix::Indices {

struct WeaponRangeModifier : Many<&Combat::Weapon::WeaponRangeModifier::WeaponOwnerId, In::Game> {};

}
