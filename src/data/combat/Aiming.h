// Range weapons in focus: aiming, shoot modes, recoil, and the help that phones give their players.
#pragma once
#include <cstdint>
#include <optional>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Combat::Weapon {

/// What pulls the trigger while the player aims.
enum class ERangeWeaponShootMode : uint8_t {
    Auto = 0,     ///< the auto-attack, once it holds a target
    Release = 1,  ///< the end of aiming
    Hold = 2      ///< every tick, after a delay
};
VALUES(ERangeWeaponShootMode, Auto, Release, Hold)

struct WeaponRange {
    float Range = 0;
    float StartDistance = 0;    ///< from the eyes to where a shot starts
    float IronSightHeight = 0;  ///< of the aim on the screen, 0 bottom to 1 top
};
FIELDS(WeaponRange, Range, StartDistance, IronSightHeight)

/// On an entity whose WeaponRange replaces that of the owner's weapon.
struct WeaponRangeModifier {
    uint32_t WeaponOwnerId = 0;
};
FIELDS(WeaponRangeModifier, WeaponOwnerId)

struct WeaponRangeInFocus {
    uint32_t StartTick = 0;
};
FIELDS(WeaponRangeInFocus, StartTick)

/// In focus and not reloading.
struct WeaponAiming {};
FIELDS(WeaponAiming)

struct WeaponRangeShootMode {
    ERangeWeaponShootMode ShootMode = ERangeWeaponShootMode::Auto;
};
FIELDS(WeaponRangeShootMode, ShootMode)

/// Fires when focus ends.
struct WeaponRangeWaitingRelease {};
FIELDS(WeaponRangeWaitingRelease)

struct WeaponRecoil {
    std::optional<Drovix::Curve> Curve;  ///< factor of MaxAngle over the recoil, 0 to 1
    float MaxAngle = 0;                  ///< degrees
    Times::Duration Duration;
    float FoV = 0;
    Times::Duration FoVDuration;
};
FIELDS(WeaponRecoil, Curve, MaxAngle, Duration, FoV, FoVDuration)

struct ActiveRecoil {
    uint32_t StartTick = 0;
    Times::Duration Duration;
};
FIELDS(ActiveRecoil, StartTick, Duration)

struct WeaponAimingSwipeThreshold {
    float Threshold = 0;
};
FIELDS(WeaponAimingSwipeThreshold, Threshold)

struct SwipeThresholdModifier {
    float Threshold = 0;
    uint8_t Priority = 0;
};
FIELDS(SwipeThresholdModifier, Threshold, Priority)

struct AimAssistEnabled {};
FIELDS(AimAssistEnabled)

/// Until then the player isn't turned towards the target.
struct AimAssistStart {
    uint32_t StartTick = 0;
};
FIELDS(AimAssistStart, StartTick)

IN_BACKUP(WeaponRange, WeaponRangeModifier, WeaponRangeInFocus, WeaponAiming, WeaponRangeShootMode)
IN_BACKUP(WeaponRangeWaitingRelease, WeaponRecoil, ActiveRecoil, WeaponAimingSwipeThreshold, SwipeThresholdModifier)
IN_BACKUP(AimAssistEnabled, AimAssistStart)

}

namespace Drovix::Combat::Weapon::Input {

struct SwitchShootMode {
    ERangeWeaponShootMode ShootMode = ERangeWeaponShootMode::Auto;
};
FIELDS(SwitchShootMode, ShootMode)

/// Aims a weapon that fires on release.
struct WeaponRangeCharging {};
FIELDS(WeaponRangeCharging)

/// Gives that aim up without a shot.
struct CancelWeaponRangeCharging {};
FIELDS(CancelWeaponRangeCharging)

struct ToggleAimAssist {};
FIELDS(ToggleAimAssist)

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

/// On the weapon, on its owner's client only.
struct AutoAttackTarget {
    uint32_t TargetId = 0;
    float TargetViewportDistance = 0;
    uint32_t StartShootingTick = 0;  ///< the largest tick: never
};
FIELDS(AutoAttackTarget, TargetId, TargetViewportDistance, StartShootingTick)

IN_BACKUP(AutoAttackSettings, AutoAttackTarget)

}
