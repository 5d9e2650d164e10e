// The conditions and the effects of cards. An effect entity has one of each. An enabled effect makes a modifier, which
// has the same effect component.
#pragma once
#include <cstdint>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "data/body/Controls.h"
#include "data/combat/Damage.h"
#include "data/combat/Weapons.h"
#include "data/meta/Loots.h"
#include "data/meta/Modifiers.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Cards::Conditions {

// An effect that waits for nothing carries this, so that it still has a condition like the others.
// The struct is empty: being on the entity is all it says.
struct Always {};
FIELDS(Always)
COMPONENT(Always, .Cards = {23})

/// The player is hit in this tick.
struct DamageTaken {};
// A type of its own, apart from Combat::Damages::DamageTaken. Inside this namespace the plain name
// means the condition.
FIELDS(DamageTaken)
COMPONENT(DamageTaken, .Cards = {24})

/// The condition is true at some times of the day in the match. Times are shares of that day: 0.5 is noon.
struct DayTimeCheck {
    // With noon at 0.5, a range from 0.25 to 0.5 is the quarter of the day that ends at noon.
    FloatRange Range;
};
FIELDS(DayTimeCheck, Range)
COMPONENT(DayTimeCheck, .Cards = {25})

struct HealthCheck {
    // A share in spite of its name: with 0.25 and a full health of 200, the condition holds at 50
    // and below. A value of 25 would hold at any health up to the full one.
    float ThresholdPercentage = 0;  ///< a share of the full health: the condition holds at that health and below
};
FIELDS(HealthCheck, ThresholdPercentage)
COMPONENT(HealthCheck, .Cards = {26})

struct Revived {};
FIELDS(Revived)
COMPONENT(Revived, .Cards = {27})

/// The player hits somebody in this tick.
struct SuccessfulHit {};
// The condition is over after one tick, so an effect that should outlast the hit depends on the
// CardEffectDuration of its entity.
FIELDS(SuccessfulHit)
COMPONENT(SuccessfulHit, .Cards = {28})

struct TeamSize {
    uint8_t MinPlayers = 0;
};
FIELDS(TeamSize, MinPlayers)
COMPONENT(TeamSize, .Cards = {29})

}

namespace Drovix::Cards::Effects {

using Combat::Damages::EHitPart;
using Modifiers::EModifierOperation;

// COMPONENT gives the effect a place among the .Cards and one among the .Modifiers, because the
// modifier it makes carries the same component. A new effect that makes a modifier needs both.
struct AdditionalLootModifier {
    // One component names one tier. A card that raises two tiers needs two effects in its
    // CardEffects.
    Loots::ELootTier LootTier = Loots::ELootTier::Mediocre;
    float AdditionalPercentage = 0;
};
FIELDS(AdditionalLootModifier, LootTier, AdditionalPercentage)
COMPONENT(AdditionalLootModifier, .Cards = {30}, .Modifiers = {1})

/// Heals once. The only effect that makes no modifier.
struct CurrentHealthModifier {
    float AdditionalAmount = 0;
};
// There is no .Modifiers entry, since health given once leaves no lasting modifier behind.
FIELDS(CurrentHealthModifier, AdditionalAmount)
COMPONENT(CurrentHealthModifier, .Cards = {31})

struct HeadshotDamageDisableModifier {};
FIELDS(HeadshotDamageDisableModifier)
COMPONENT(HeadshotDamageDisableModifier, .Cards = {32}, .Modifiers = {2})

struct HealthModifier {
    // Says how Value is to be read, so the two are set together. The default pair, Add and 0,
    // changes nothing.
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(HealthModifier, Operation, Value)
COMPONENT(HealthModifier, .Cards = {33}, .Modifiers = {3})

struct HealthRegenerationDelayModifier {
    // An amount to take off the delay, not the new delay: a larger value lets regeneration start
    // sooner.
    Times::Duration DelayReduction;
};
FIELDS(HealthRegenerationDelayModifier, DelayReduction)
COMPONENT(HealthRegenerationDelayModifier, .Cards = {34}, .Modifiers = {4})

struct HealthRegenerationDisableModifier {};
FIELDS(HealthRegenerationDisableModifier)
COMPONENT(HealthRegenerationDisableModifier, .Cards = {35}, .Modifiers = {5})

struct HealthRegenerationSpeedModifier {
    float RegenerationSpeedBonus = 0;
};
FIELDS(HealthRegenerationSpeedModifier, RegenerationSpeedBonus)
COMPONENT(HealthRegenerationSpeedModifier, .Cards = {36}, .Modifiers = {6})

struct InstantReviveRateModifier {
    // Unsigned, so it can't express a lower chance. ReviverInfo::InstantReviveChance is a uint8_t
    // too, in percent, and a sum stored in that type wraps above 255: 200 and 100 would give 44.
    uint8_t RateAdditionalBonus = 0;
};
FIELDS(InstantReviveRateModifier, RateAdditionalBonus)
COMPONENT(InstantReviveRateModifier, .Cards = {37}, .Modifiers = {7})

struct LootMultiplierModifier {
    float AdditonalPercentage = 0;
};
FIELDS(LootMultiplierModifier, AdditonalPercentage)
COMPONENT(LootMultiplierModifier, .Cards = {38}, .Modifiers = {8})

struct MoveSpeedModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
    // All is the default; a card that changes the speed in one direction alone has to name it.
    Controls::EMoveDirection Direction = Controls::EMoveDirection::All;
};
FIELDS(MoveSpeedModifier, Operation, Value, Direction)
COMPONENT(MoveSpeedModifier, .Cards = {39}, .Modifiers = {9})

struct ReceivedDamageModifier {
    float AdditionalPercentage = 0;
};
FIELDS(ReceivedDamageModifier, AdditionalPercentage)
COMPONENT(ReceivedDamageModifier, .Cards = {40}, .Modifiers = {10})

struct ReceivedDamagePartModifier {
    // Head is also what an effect gets when its part is left unset. Each component covers one
    // part, so two parts take two effects.
    EHitPart Part = EHitPart::Head;
    float AdditionalPercentage = 0;
};
FIELDS(ReceivedDamagePartModifier, Part, AdditionalPercentage)
COMPONENT(ReceivedDamagePartModifier, .Cards = {41}, .Modifiers = {11})

struct ReloadSpeedModifier {
    float AdditionalPercentage = 0;
};
FIELDS(ReloadSpeedModifier, AdditionalPercentage)
COMPONENT(ReloadSpeedModifier, .Cards = {42}, .Modifiers = {12})

/// The health that the player gets when others revive it.
struct RevivedHealthRestorationModifier {
    // The player's own side of a revival, where ReviveHealthRestoration has the HealthFactor, 0.1
    // by default.
    float HealthPercentage = 0;
};
FIELDS(RevivedHealthRestorationModifier, HealthPercentage)
COMPONENT(RevivedHealthRestorationModifier, .Cards = {43}, .Modifiers = {13})

/// The health that others get when the player revives them.
struct ReviveHealthRestorationModifier {
    // The reviver's side, where ReviverInfo has HealthRestorationOverride. That one replaces only
    // a lower factor: 0.5 wins over a target's 0.1, but a target with 0.6 keeps its own.
    float HealthPercentage = 0;
};
FIELDS(ReviveHealthRestorationModifier, HealthPercentage)
COMPONENT(ReviveHealthRestorationModifier, .Cards = {44}, .Modifiers = {14})

struct ReviveSpeedModifier {
    float ReviveSpeedBonus = 0;
};
FIELDS(ReviveSpeedModifier, ReviveSpeedBonus)
COMPONENT(ReviveSpeedModifier, .Cards = {45}, .Modifiers = {15})

struct RotationSpeedModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(RotationSpeedModifier, Operation, Value)
COMPONENT(RotationSpeedModifier, .Cards = {46}, .Modifiers = {16})

struct WeaponAimingSpeedModifier {
    float Percentage = 0;
};
FIELDS(WeaponAimingSpeedModifier, Percentage)
COMPONENT(WeaponAimingSpeedModifier, .Cards = {47}, .Modifiers = {17})

struct WeaponAimingZoomModifier {
    float Multiplier = 0;
};
FIELDS(WeaponAimingZoomModifier, Multiplier)
COMPONENT(WeaponAimingZoomModifier, .Cards = {48}, .Modifiers = {18})

struct WeaponAttackFrequencyModifier {
    float Multiplier = 0;
};
FIELDS(WeaponAttackFrequencyModifier, Multiplier)
COMPONENT(WeaponAttackFrequencyModifier, .Cards = {49}, .Modifiers = {19})

struct WeaponDamageCriticalRateModifier {
    // Goes with CriticalRate in WeaponDamage and is in the same scale: 0.1 on top of the default
    // 0.5 makes 0.6.
    float AdditionalRate = 0;
};
FIELDS(WeaponDamageCriticalRateModifier, AdditionalRate)
COMPONENT(WeaponDamageCriticalRateModifier, .Cards = {50}, .Modifiers = {20})

struct WeaponDamageModifier {
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(WeaponDamageModifier, Operation, Value)
COMPONENT(WeaponDamageModifier, .Cards = {51}, .Modifiers = {21})

struct WeaponDamagePartModifier {
    // Concerns hits on this part alone, while WeaponDamageModifier above has no part to choose.
    EHitPart Part = EHitPart::Head;
    float AdditionalPercentage = 0;
};
FIELDS(WeaponDamagePartModifier, Part, AdditionalPercentage)
COMPONENT(WeaponDamagePartModifier, .Cards = {52}, .Modifiers = {22})

struct WeaponInventoryModifier {
    // The empty braces give 0, which is none of the enumerators: Melee is 1, Range 2 and Any 255.
    // An unset type thus differs from each real one.
    Combat::Weapon::EWeaponType WeaponType{};
    // WeaponInventory maps each type to a single template, so a weapon put in under WeaponType
    // takes the place of the one that was there.
    ObjectReference WeaponRef;
};
FIELDS(WeaponInventoryModifier, WeaponType, WeaponRef)
COMPONENT(WeaponInventoryModifier, .Cards = {53}, .Modifiers = {23})

struct WeaponMagazineCapacityModifier {
    // As in HealthModifier, the content picks the operation. Effects with a bare percentage or
    // multiplier leave the arithmetic to the code that reads them.
    EModifierOperation Operation = EModifierOperation::Add;
    float Value = 0;
};
FIELDS(WeaponMagazineCapacityModifier, Operation, Value)
COMPONENT(WeaponMagazineCapacityModifier, .Cards = {54}, .Modifiers = {24})

}
