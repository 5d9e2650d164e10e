// The change that each effect makes to its component. To add an effect, write a Modify here, and add its name to the
// table at the end.
#include "gameplay/modifiers/Stats.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "data/body/Cameras.h"
#include "data/body/SpeedModifiers.h"
#include "data/combat/ModifierBackups.h"
#include "data/meta/CardEffects.h"
#include "gameplay/modifiers/ModifierHelpers.h"

namespace Drovix::Modifiers {

using namespace Cards::Effects;
using namespace Combat::Damages;
using namespace Combat::Revive;
using namespace Combat::Weapon;
using Cameras::CustomFoV;
using Controls::EMoveDirection;
using Controls::MovedByJoystick;
using Controls::MovedBySwipe;
using Loots::LootInfos;
using Transforms::HoldableInFocusSpeedModifier;

namespace {

// Turns a percentage into a fraction: 25 becomes 0.25.
constexpr float Share(float p_percent) { return p_percent * 0.01f; }

// Works for effects that have an Operation and a Value. The type of the field picks the overload
// of Apply, so integer fields also get its rounding and limits.
void Operate(auto& p_value, const auto& p_effect) {
    p_value = ModifierHelpers::Apply(p_value, p_effect.Operation, p_effect.Value);
}

/// The multipliers stand in the order of EHitPart.
void AddToPart(const auto& p_effect, std::initializer_list<float*> p_multipliers) {
    const auto part = static_cast<size_t>(p_effect.Part);
    // The percentage is added to the multiplier and doesn't scale it: 1.5 with 20 percent becomes
    // 1.7. A part beyond the list changes nothing.
    if (part < p_multipliers.size()) *p_multipliers.begin()[part] += Share(p_effect.AdditionalPercentage);
}

void Modify(LootInfos& p_loot, const AdditionalLootModifier& p_effect) {
    auto& tiers = p_loot.AdditionalLootTiers;
    const auto tier = std::ranges::find(tiers, p_effect.LootTier, &Loots::AdditionalLootTier::LootTier);
    // The chance stays in percent here, unlike the loot multiplier. Two modifiers of the same tier
    // with 10 and 5 add up to one entry with 15.
    if (tier != tiers.end())
        tier->ExtraChance += p_effect.AdditionalPercentage;
    else
        tiers.push_back({p_effect.LootTier, p_effect.AdditionalPercentage});
}
void Modify(LootInfos& p_loot, const LootMultiplierModifier& p_effect) {
    // Percentages add up, so two modifiers of 50 raise a multiplier of 1 to 2 and not to 2.25.
    p_loot.Multiplier += Share(p_effect.AdditonalPercentage);
}

void Modify(WeaponDamage& p_damage, const HeadshotDamageDisableModifier&) { p_damage.HeadshotDisabled = true; }
void Modify(WeaponDamage& p_damage, const WeaponDamageCriticalRateModifier& p_effect) {
    p_damage.CriticalRate += Share(p_effect.AdditionalRate);
}
void Modify(WeaponDamage& p_damage, const WeaponDamageModifier& p_effect) { Operate(p_damage.BaseDamage, p_effect); }
void Modify(WeaponDamage& p_damage, const WeaponDamagePartModifier& p_effect) {
    AddToPart(p_effect, {&p_damage.HeadshotMultiplier, &p_damage.BodyMultiplier, &p_damage.LegshotMultiplier,
                         &p_damage.BackshotMultiplier, &p_damage.CriticalMultiplier, &p_damage.FrontshotMultiplier});
}

// This is the maximum. The current health follows in Settle, after all modifiers have run.
void Modify(Health& p_health, const HealthModifier& p_effect) { Operate(p_health.Value, p_effect); }

void Modify(HealthRegeneration& p_regeneration, const HealthRegenerationDelayModifier& p_effect) {
    // The delay ends at zero: 5 seconds less 8 give 0.
    p_regeneration.Delay = std::max(p_regeneration.Delay - p_effect.DelayReduction, Times::Duration{0});
}
void Modify(HealthRegeneration& p_regeneration, const HealthRegenerationDisableModifier&) {
    // The component stays, with a delay of an hour. A delay reduction applied after this takes its
    // seconds off the hour, while one applied before it has no effect.
    p_regeneration.Delay = Times::Duration::FromHours(1);
}
void Modify(HealthRegeneration& p_regeneration, const HealthRegenerationSpeedModifier& p_effect) {
    // Bonuses closer to zero than 0.001 percent are passed over. The others multiply, so two of 50
    // percent give 2.25 times the speed.
    if (std::abs(p_effect.RegenerationSpeedBonus) >= 0.001f)
        p_regeneration.HealthPerSecond *= Share(p_effect.RegenerationSpeedBonus) + 1;
}

void Modify(ReviverInfo& p_reviver, const InstantReviveRateModifier& p_effect) {
    // The sum is an int and is limited before the cast: 90 plus 20 gives 110 and is stored as 100.
    // Cast first, sums above 255 would wrap around.
    p_reviver.InstantReviveChance =
        static_cast<uint8_t>(std::min(p_reviver.InstantReviveChance + p_effect.RateAdditionalBonus, 100));
}
void Modify(ReviverInfo& p_reviver, const ReviveHealthRestorationModifier& p_effect) {
    // The highest value wins and nothing is added: 30 and 50 percent give 0.5 in either order.
    p_reviver.HealthRestorationOverride =
        std::max(p_reviver.HealthRestorationOverride, Share(p_effect.HealthPercentage));
}
void Modify(ReviverInfo& p_reviver, const ReviveSpeedModifier& p_effect) {
    p_reviver.ReviveSpeed += Share(p_effect.ReviveSpeedBonus);
}
void Modify(ReviveHealthRestoration& p_restoration, const RevivedHealthRestorationModifier& p_effect) {
    // Here too the highest value wins, so a modifier below the component's own factor changes
    // nothing.
    p_restoration.HealthFactor = std::max(p_restoration.HealthFactor, Share(p_effect.HealthPercentage));
}

void Modify(MovedByJoystick& p_moved, const MoveSpeedModifier& p_effect) {
    // All changes the three speeds alike; any other direction changes the one that it names.
    const auto concerns = [&](EMoveDirection p_direction) {
        return p_effect.Direction == EMoveDirection::All || p_effect.Direction == p_direction;
    };
    if (concerns(EMoveDirection::Forward)) Operate(p_moved.ForwardSpeed, p_effect);
    if (concerns(EMoveDirection::Backward)) Operate(p_moved.BackwardSpeed, p_effect);
    if (concerns(EMoveDirection::Sideways)) Operate(p_moved.SideSpeed, p_effect);
}
void Modify(MovedBySwipe& p_moved, const RotationSpeedModifier& p_effect) {
    Operate(p_moved.RotationSpeeds.X, p_effect);
    Operate(p_moved.RotationSpeeds.Y, p_effect);
}

void Modify(ReceivedDamageMultiplier& p_received, const ReceivedDamageModifier& p_effect) {
    p_received.BaseDamageReduction += Share(p_effect.AdditionalPercentage);
}
void Modify(ReceivedDamageMultiplier& p_received, const ReceivedDamagePartModifier& p_effect) {
    AddToPart(p_effect, {&p_received.HeadshotReductionMultiplier, &p_received.BodyReductionMultiplier,
                         &p_received.LegshotReductionMultiplier, &p_received.BackshotReductionMultiplier,
                         &p_received.CriticalReductionMultiplier, &p_received.FrontshotReductionMultiplier});
}

void Modify(WeaponReloadDuration& p_reload, const ReloadSpeedModifier& p_effect) {
    // The percentage raises the speed, so the duration is divided: 2 seconds with 25 percent
    // become 1.6.
    p_reload.Value =
        Times::Duration::FromSeconds(p_reload.Value.Seconds() / (Share(p_effect.AdditionalPercentage) + 1));
}
void Modify(HoldableInFocusSpeedModifier& p_focus, const WeaponAimingSpeedModifier& p_effect) {
    // Scales the distance of the factor from 1, which is the slowdown. With 50 percent, 0.6
    // becomes 1 - 0.4 * 0.5 = 0.8; 100 percent leaves it at 0.6, and 300 percent would give -0.2
    // and is clamped to 0.
    p_focus.Modifier.Translation = Clamp(1 - (1 - p_focus.Modifier.Translation) * p_effect.Percentage * 0.01f, 0, 1);
}
// More zoom is a narrower field of view: 60 with a multiplier of 2 becomes 30.
void Modify(CustomFoV& p_fov, const WeaponAimingZoomModifier& p_effect) { p_fov.Value /= p_effect.Multiplier; }
void Modify(WeaponAttackFrequency& p_frequency, const WeaponAttackFrequencyModifier& p_effect) {
    p_frequency.Value /= p_effect.Multiplier;
}
void Modify(WeaponInventory& p_inventory, const WeaponInventoryModifier& p_effect) {
    // Fills the slot even when the inventory didn't have it, so undoing this may have to erase the
    // slot.
    p_inventory.Weapons[p_effect.WeaponType] = p_effect.WeaponRef;
}
void Modify(WeaponMagazineCapacity& p_capacity, const WeaponMagazineCapacityModifier& p_effect) {
    // The rounds in the magazine follow in Settle.
    Operate(p_capacity.Value, p_effect);
}

template <class TBackup>
AnyComponent Undo(const GameEntity&, ModifierList p_applied) {
    // The first applied modifier saved the component before any of them changed it; later backups
    // already contain earlier changes. The list must not be empty.
    return p_applied.front()->Get<TBackup>().Backup;
}

/// Each slot is restored separately, because abilities and swap stations change the inventory too, and their changes
/// must stay.
template <>
AnyComponent Undo<WeaponInventoryBackup>(const GameEntity& p_target, ModifierList p_applied) {
    auto weapons = p_target.Get<WeaponInventory>().Weapons;
    // Backwards, because several modifiers may fill the same slot. If A put a rifle over a pistol
    // and B a shotgun over the rifle, undoing B gives the rifle and undoing A the pistol.
    // Forwards, A would not find its rifle and would be skipped, and the rifle would remain.
    for (size_t i = p_applied.size(); i-- > 0;) {
        const auto& [type, weapon] = p_applied[i]->Get<WeaponInventoryModifier>();
        const auto slot = weapons.find(type);
        // The slot no longer holds this modifier's weapon, so something else has changed it since,
        // and that change stays.
        if (slot == weapons.end() || slot->second != weapon) continue;
        const auto& before = p_applied[i]->Get<WeaponInventoryBackup>().Backup->Weapons;
        // A slot that is missing in the backup was added by the modifier, so it is erased.
        if (before.contains(type))
            slot->second = before.at(type);
        else
            weapons.erase(slot);
    }
    return MakeComponent(WeaponInventory{std::move(weapons)});
}

// For components that limit no other value.
template <class T>
void Settle(GameEntity&, const AnyComponent&) {}

/// Adjusts a value when its maximum has changed. A full value stays full; others keep as much as fits. This happens
/// once after all modifiers, because the values between them mean nothing.
template <class TMaximum, class TLevel, class TValue>
void FollowMaximum(GameEntity& p_target, const AnyComponent& p_before, TValue TLevel::*p_field) {
    // An entity can have the maximum without the value that it limits.
    if (!p_target.Has<TLevel>()) return;
    const TValue level = p_target.Get<TLevel>().*p_field, maximum = p_target.Get<TMaximum>().Value;
    const TValue before = p_before.As<TMaximum>().Value;
    const bool wasFull = std::abs(static_cast<float>(level - before)) < 0.001f;
    // When the maximum goes from 100 to 150, a level of 100 becomes 150 and one of 80 stays. When
    // it goes from 100 to 50, a level of 80 becomes 50 and one of 30 stays.
    if (wasFull || level > maximum) p_target.ReplaceIfDifferent<TLevel>({maximum});
}
template <>
void Settle<Health>(GameEntity& p_target, const AnyComponent& p_before) {
    FollowMaximum<Health>(p_target, p_before, &CurrentHealth::Value);
}
template <>
void Settle<WeaponMagazineCapacity>(GameEntity& p_target, const AnyComponent& p_before) {
    FollowMaximum<WeaponMagazineCapacity>(p_target, p_before, &WeaponMagazine::Current);
}

// Ties a component to its backup type and its effects, and hides the types behind numbers and
// function pointers. Each listed effect needs a Modify for T, or this doesn't compile. The lambda
// captures nothing, because it has to convert to a plain function pointer.
template <class T, class TBackup, class... TEffects>
Stat MakeStat() {
    const auto apply = [](GameEntity& p_target, ModifiersEntity& p_modifier) {
        // The backup has to be taken before the change, since Undo relies on it. Replace also
        // covers a modifier that still has a backup from an earlier application.
        p_modifier.Replace<TBackup>({p_target.Share<T>()});
        // The fold stops at the first effect that the modifier has, so of two effects of this
        // component just the one listed first would count.
        p_target.Change<T>([&](T& p_value) {
            (void)((p_modifier.Has<TEffects>() && (Modify(p_value, p_modifier.Get<TEffects>()), true)) || ...);
        });
    };
    // Undo and Settle take their specializations here, which must therefore be declared above.
    return {NUMBER<In::Game, T>, {NUMBER<In::Modifiers, TEffects>...}, apply, Undo<TBackup>, Settle<T>};
}

}

std::span<const Stat> AllStats() {
    // Built at the first call and kept until the program ends, so pointers and references to a
    // stat stay valid. A component may stand here once, because the search by number takes the
    // first match.
    static const Stat STATS[] = {
        MakeStat<LootInfos, Loots::LootInfosBackup, AdditionalLootModifier, LootMultiplierModifier>(),
        MakeStat<WeaponDamage, WeaponDamageBackup, HeadshotDamageDisableModifier, WeaponDamageCriticalRateModifier,
                 WeaponDamageModifier, WeaponDamagePartModifier>(),
        MakeStat<Health, HealthBackup, HealthModifier>(),
        MakeStat<HealthRegeneration, HealthRegenerationBackup, HealthRegenerationDelayModifier,
                 HealthRegenerationDisableModifier, HealthRegenerationSpeedModifier>(),
        MakeStat<ReviverInfo, ReviverInfoBackup, InstantReviveRateModifier, ReviveHealthRestorationModifier,
                 ReviveSpeedModifier>(),
        MakeStat<MovedByJoystick, Controls::MovedByJoystickBackup, MoveSpeedModifier>(),
        MakeStat<ReceivedDamageMultiplier, ReceivedDamageMultiplierBackup, ReceivedDamageModifier,
                 ReceivedDamagePartModifier>(),
        MakeStat<WeaponReloadDuration, WeaponReloadDurationBackup, ReloadSpeedModifier>(),
        MakeStat<ReviveHealthRestoration, ReviveHealthRestorationBackup, RevivedHealthRestorationModifier>(),
        MakeStat<MovedBySwipe, Controls::MovedBySwipeBackup, RotationSpeedModifier>(),
        MakeStat<HoldableInFocusSpeedModifier, Transforms::HoldableInFocusSpeedModifierBackup,
                 WeaponAimingSpeedModifier>(),
        MakeStat<CustomFoV, Cameras::CustomFoVBackup, WeaponAimingZoomModifier>(),
        MakeStat<WeaponAttackFrequency, WeaponAttackFrequencyBackup, WeaponAttackFrequencyModifier>(),
        MakeStat<WeaponInventory, WeaponInventoryBackup, WeaponInventoryModifier>(),
        MakeStat<WeaponMagazineCapacity, WeaponMagazineCapacityBackup, WeaponMagazineCapacityModifier>(),
    };
    return STATS;
}

}
