// What cards change, and when. An effect entity has one of each. The modifier that an enabled effect makes carries the
// same effect component.
#pragma once
#include <cstdint>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "data/body/Controls.h"
#include "data/combat/Damage.h"
#include "data/combat/Weapons.h"
#include "data/meta/Loots.h"
#include "data/meta/Modifiers.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Cards::Conditions {

struct Always {};
FIELDS(Always)

/// The player is hit in this tick.
struct DamageTaken {};
FIELDS(DamageTaken)

/// As a share of the match's day: 0.5 is noon.
struct DayTimeCheck {
    FloatRange Range;
};
FIELDS(DayTimeCheck, Range)

struct HealthCheck {
    float ThresholdPercentage = 0;  ///< of the full health; holds up to it
};
FIELDS(HealthCheck, ThresholdPercentage)

struct Revived {};
FIELDS(Revived)

/// The player hits somebody in this tick.
struct SuccessfulHit {};
FIELDS(SuccessfulHit)

struct TeamSize {
    uint8_t MinPlayers = 0;
};
FIELDS(TeamSize, MinPlayers)

}

namespace Drovix::Cards::Effects {

using Combat::Damages::EHitPart;
using Modifiers::EModifierOperation;

struct AdditionalLootModifier {
    Loots::ELootTier LootTier = Loots::ELootTier::Mediocre;
    float AdditionalPercentage = 0;
};
FIELDS(AdditionalLootModifier, LootTier, AdditionalPercentage)

/// Heals once. The only effect that makes no modifier.
struct CurrentHealthModifier {
    float AdditionalAmount = 0;
};
FIELDS(CurrentHealthModifier, AdditionalAmount)

struct HeadshotDamageDisableModifier {};
FIELDS(HeadshotDamageDisableModifier)

struct HealthModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(HealthModifier, Operation, Value)

struct HealthRegenerationDelayModifier {
    Times::Duration DelayReduction;
};
FIELDS(HealthRegenerationDelayModifier, DelayReduction)

struct HealthRegenerationDisableModifier {};
FIELDS(HealthRegenerationDisableModifier)

struct HealthRegenerationSpeedModifier {
    float RegenerationSpeedBonus = 0;
};
FIELDS(HealthRegenerationSpeedModifier, RegenerationSpeedBonus)

struct InstantReviveRateModifier {
    uint8_t RateAdditionalBonus = 0;
};
FIELDS(InstantReviveRateModifier, RateAdditionalBonus)

struct LootMultiplierModifier {
    float AdditonalPercentage = 0;
};
FIELDS(LootMultiplierModifier, AdditonalPercentage)

struct MoveSpeedModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
    Controls::EMoveDirection Direction = Controls::EMoveDirection::All;
};
FIELDS(MoveSpeedModifier, Operation, Value, Direction)

struct ReceivedDamageModifier {
    float AdditionalPercentage = 0;
};
FIELDS(ReceivedDamageModifier, AdditionalPercentage)

struct ReceivedDamagePartModifier {
    EHitPart Part = EHitPart::Head;
    float AdditionalPercentage = 0;
};
FIELDS(ReceivedDamagePartModifier, Part, AdditionalPercentage)

struct ReloadSpeedModifier {
    float AdditionalPercentage = 0;
};
FIELDS(ReloadSpeedModifier, AdditionalPercentage)

/// What the player gets back when others revive it.
struct RevivedHealthRestorationModifier {
    float HealthPercentage = 0;
};
FIELDS(RevivedHealthRestorationModifier, HealthPercentage)

/// What others get back when the player revives them.
struct ReviveHealthRestorationModifier {
    float HealthPercentage = 0;
};
FIELDS(ReviveHealthRestorationModifier, HealthPercentage)

struct ReviveSpeedModifier {
    float ReviveSpeedBonus = 0;
};
FIELDS(ReviveSpeedModifier, ReviveSpeedBonus)

struct RotationSpeedModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(RotationSpeedModifier, Operation, Value)

struct WeaponAimingSpeedModifier {
    float Percentage = 0;
};
FIELDS(WeaponAimingSpeedModifier, Percentage)

struct WeaponAimingZoomModifier {
    float Multiplier = 0;
};
FIELDS(WeaponAimingZoomModifier, Multiplier)

struct WeaponAttackFrequencyModifier {
    float Multiplier = 0;
};
FIELDS(WeaponAttackFrequencyModifier, Multiplier)

struct WeaponDamageCriticalRateModifier {
    float AdditionalRate = 0;
};
FIELDS(WeaponDamageCriticalRateModifier, AdditionalRate)

struct WeaponDamageModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(WeaponDamageModifier, Operation, Value)

struct WeaponDamagePartModifier {
    EHitPart Part = EHitPart::Head;
    float AdditionalPercentage = 0;
};
FIELDS(WeaponDamagePartModifier, Part, AdditionalPercentage)

struct WeaponInventoryModifier {
    Combat::Weapon::EWeaponType WeaponType{};
    ObjectReference WeaponRef;
};
FIELDS(WeaponInventoryModifier, WeaponType, WeaponRef)

struct WeaponMagazineCapacityModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(WeaponMagazineCapacityModifier, Operation, Value)

}
