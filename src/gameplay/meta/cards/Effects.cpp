/*
 * Gives each kind of card effect one row in a constant table, with a function that picks the
 * player or the held weapon, one that applies the effect and one that writes its text. Applying an
 * effect creates a modifier entity that links the target and the effect; healing is the exception
 * and changes the player at once. For the text, an amount function reads a number from each effect
 * of the kind, these are combined, formatted and coloured, and then put into a localized term
 * named after the component type. The functions share no state beyond the table.
 */
#include <algorithm>
#include <cmath>

#include "core/base/Format.h"
#include "core/components/Components.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/NumberText.h"
#include "core/localization/TermTable.h"
#include "data/body/SpeedModifiers.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/meta/CardEffects.h"
#include "engine/TypeName.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/meta/cards/EffectHelpers.h"

namespace Drovix::Cards {

using namespace Effects;
using namespace Combat::Damages;
using namespace Combat::Revive;
using namespace Combat::Weapon;
using enum EModifierOperation;
using Localization::LocalizedTextProvider;
using Localization::NumberText;

// Only a to z change, whatever the locale is. Digits, capitals and the bytes of other letters pass
// as they are, so term keys must be written that way too.
std::string TermOf(std::string_view p_prefix, std::string_view p_name) {
    std::string term(p_prefix);
    for (const char letter : p_name) term += letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 32) : letter;
    return term;
}

namespace {

// With an empty list the fold is true, so PlayerWith<> accepts any player.
template <class... TNeeded>
GameEntity* PlayerWith(GameContext&, GameEntity& p_player) {
    return (p_player.Has<TNeeded>() && ...) ? &p_player : nullptr;
}

// Asks for the weapon in hand at each call, so the answer changes when the player switches. Null
// with no weapon, or with one that lacks the component.
template <class TNeeded>
GameEntity* WeaponWith(GameContext& p_game, GameEntity& p_player) {
    GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(p_game, p_player);
    return weapon && weapon->Has<TNeeded>() ? weapon : nullptr;
}

// The modifier carries both ids because the lifecycle systems need them: by the effect's id they
// find the modifiers to end, and by the target's id they see whether a weapon already has the
// effect. One effect may own several modifiers, one for each weapon taken.
template <class T>
void Enable(Contexts& p_role, GameEntity& p_target, const CardsEntity& p_effect) {
    ModifiersEntity& modifier = p_role.modifiers.CreateEntity();
    modifier.Add<Modifiers::Modifier>(
        {Modifiers::EModifierOrigin::Cards, p_target.Get<Id>().Value, p_effect.Get<Id>().Value});
    modifier.Put(p_effect.Share<T>());
}

// Creates no modifier, so disabling the effect finds nothing to end and the health stays. While
// the effect remains enabled it isn't applied again; once disabled and enabled anew, it is.
template <>
void Enable<CurrentHealthModifier>(Contexts&, GameEntity& p_player, const CardsEntity& p_effect) {
    // A knocked-out player may still hit with a thrown weapon. That must not heal it: only a friend can revive it.
    if (p_player.Get<CurrentHealth>().Value <= 0) return;
    // With 90 of 100 health, an amount of 25 gives 115, which is cut to 100. A negative amount
    // stops at 0.
    const float healed = p_player.Get<CurrentHealth>().Value + p_effect.Get<CurrentHealthModifier>().AdditionalAmount;
    p_player.Replace<CurrentHealth>({Clamp(healed, 0, p_player.Get<Health>().Value)});
}

/// The number that a card shows for an effect.
struct Amount {
    EModifierOperation Operation;
    float Value;
    const char* Unit = "";     ///< of a sum
    bool OnlyHighest = false;  ///< of several, only the highest has an effect
};

// For effects without a number to show. The variable MODIFIER then becomes empty, and the term has
// to say everything.
constexpr auto UNTOLD = [](const auto&) { return std::optional<Amount>(); };
constexpr auto AS_OPERATED = [](const auto& p_effect) { return Amount{p_effect.Operation, p_effect.Value}; };
// The cast allows fields that aren't floats. The default operation makes several effects compound:
// 10 and 20 give 32.
template <auto FIELD, EModifierOperation OPERATION = AddPercentage>
constexpr auto SHOWS = [](const auto& p_effect) {
    return Amount{OPERATION, static_cast<float>(p_effect.*FIELD)};
};
/// For percentages that the effects add to each other. Percentages of SHOWS are applied one after the other.
template <auto FIELD>
constexpr auto SUMS = [](const auto& p_effect) {
    // Add with a percent sign as its unit, not AddPercentage, makes Combine use a plain sum: 10
    // and 20 give 30.
    return Amount{Add, static_cast<float>(p_effect.*FIELD), "%"};
};
template <auto FIELD>
constexpr auto HIGHEST = [](const auto& p_effect) {
    return Amount{Add, p_effect.*FIELD, "%", true};
};
// The component stores a reduction as a positive number. A reduction of 2 seconds is shown as -2s,
// and its row uses LESS so that this is green.
constexpr auto DELAY = [](const HealthRegenerationDelayModifier& p_effect) {
    return Amount{Add, -p_effect.DelayReduction.Seconds(), "s"};
};
// Negated before combining, so two effects of 20 give -20 - 20 + 4 = -36 percent.
constexpr auto SLOWDOWN = [](const WeaponAimingSpeedModifier& p_effect) {
    return Amount{AddPercentage, -p_effect.Percentage};
};

/// None when there are no amounts, and when they have different operations.
std::optional<Amount> Combine(const std::vector<std::optional<Amount>>& p_amounts) {
    // Looks only at the first amount, and the loop reads the others unchecked. So an amount
    // function must return a number for every effect of its kind or for none.
    if (p_amounts.empty() || !p_amounts.front()) return std::nullopt;
    Amount all = *p_amounts.front();
    for (const auto& amount : std::span(p_amounts).subspan(1)) {
        if (amount->Operation != all.Operation) return std::nullopt;
        // OnlyHighest is tested first, since such amounts also have the operation Add and would be
        // summed. Percentages multiply as factors: 10 and 20 give 10 + 20 + 2 = 32, like 1.1 * 1.2
        // = 1.32.
        if (all.OnlyHighest)
            all.Value = std::max(all.Value, amount->Value);
        else if (all.Operation == Add)
            all.Value += amount->Value;
        else if (all.Operation == AddPercentage)
            all.Value += amount->Value + all.Value * amount->Value * 0.01f;
        else
            all.Value *= amount->Value;
    }
    return all;
}

std::string TextOf(const Amount& p_amount) {
    // Factors keep one decimal, and %g drops a zero after the point: 1.25 gives x1.3, and 2 gives
    // x2.
    if (p_amount.Operation == Multiply || p_amount.Operation == Divide)
        return NumberText(
            Format("%c%g", p_amount.Operation == Multiply ? 'x' : '/', std::round(p_amount.Value * 10) / 10));
    // The highest of several values counts for itself. It is no addition.
    const char* const sign = p_amount.Value < 0 ? "-" : p_amount.OnlyHighest ? "" : "+";
    // Rounds before formatting, because %.0f alone may turn 12.5 into 12 and not 13. The sign is
    // written separately, hence the absolute value. Only Add uses the unit of the amount.
    return NumberText(Format("%s%.0f%s", sign, std::round(std::abs(p_amount.Value)),
                             p_amount.Operation == Add ? p_amount.Unit : "%"));
}

enum EGood : bool { LESS, MORE };

// The colour follows the sign of the new sum alone, not its difference from the current one. Zero
// is green either way. With LESS, -15 is green and 15 is red.
std::string ChangeText(const std::optional<Amount>& p_current, const Amount& p_new, EGood p_good) {
    const bool isGood = p_good == MORE ? p_new.Value >= 0 : p_new.Value <= 0;
    return (p_current ? "<color=grey>" + TextOf(*p_current) + "</color> <b>→</b> " : "") +
           Format("<b><color=%s>%s</color></b>", isGood ? "green" : "red", TextOf(p_new).c_str());
}

// The fields are tested at compile time, so a component without one of them leaves that variable
// unset.
void FillTextVariables(LocalizedTextProvider& p_text, const auto& p_effect) {
    const auto fill = [&](const char* p_variable, auto p_value) {
        // The variable's name is also a part of the term: a loot tier named Rare looks up
        // Cards/LOOT_TIER/RARE. Each value of these enums needs such a term.
        const std::string term = TermOf("Cards/" + std::string(p_variable) + "/", NameOf(p_value));
        p_text.WithLocalVariable(p_variable, Localization::TermTable::Translate({term}));
    };
    if constexpr (requires { p_effect.LootTier; }) fill("LOOT_TIER", p_effect.LootTier);
    if constexpr (requires { p_effect.Part; }) fill("HIT_PART", p_effect.Part);
    if constexpr (requires { p_effect.Direction; }) {
        // All directions need no word in the text, so the variable is emptied and no term is
        // looked up.
        if (p_effect.Direction == Controls::EMoveDirection::All)
            p_text.WithLocalVariable("DIRECTION", "");
        else
            fill("DIRECTION", p_effect.Direction);
    }
}

template <class T, const auto& AMOUNT_OF, EGood GOOD>
std::string GetEffectText(EffectEntities p_current, EffectEntities p_new) {
    // Stays null when neither list has an effect of this kind.
    const T* last = nullptr;
    const auto sum = [&](EffectEntities p_effects) {
        std::vector<std::optional<Amount>> amounts;
        for (const CardsEntity* effect : p_effects)
            if (effect->Has<T>()) amounts.push_back(AMOUNT_OF(*(last = &effect->Get<T>())));
        return Combine(amounts);
    };
    // The current effects are read before the new ones, so last ends on a new effect if there is
    // one, and the other variables describe that effect.
    const std::optional<Amount> current = sum(p_current), future = sum(p_new);
    // The term comes from the type's name, so renaming a component also changes the key of its
    // text.
    auto text = LocalizedTextProvider::WithTerm({TermOf("Cards/EFFECT/", SimpleTypeName<T>())});
    text.WithLocalVariable("MODIFIER", future ? ChangeText(current, *future, GOOD) : "");
    if (last) FillTextVariables(text, *last);
    return text.GetText();
}

// AMOUNT_OF is a reference parameter, so it must name a constant with static storage, like those
// above. GOOD tells which direction helps the player: LESS fits received damage.
template <class T, const auto& AMOUNT_OF, EGood GOOD = MORE>
constexpr EffectHelper EffectRow(decltype(EffectHelper::GetTargetEntity) p_target) {
    return {NUMBER<In::Cards, T>, p_target, Enable<T>, GetEffectText<T, AMOUNT_OF, GOOD>};
}

/// For an effect whose only number is a percentage. Several of them add up.
template <class T, auto FIELD, EGood GOOD = MORE>
constexpr EffectHelper Percent(decltype(EffectHelper::GetTargetEntity) p_target) {
    return EffectRow<T, SUMS<FIELD>, GOOD>(p_target);
}

// clang-format off
constexpr EffectHelper EFFECTS[] = {
    Percent<AdditionalLootModifier, &AdditionalLootModifier::AdditionalPercentage>(PlayerWith<Loots::LootInfos>),
    EffectRow<CurrentHealthModifier, SHOWS<&CurrentHealthModifier::AdditionalAmount, Add>>(PlayerWith<CurrentHealth, Health>),
    EffectRow<HeadshotDamageDisableModifier, UNTOLD>(WeaponWith<WeaponDamage>),
    EffectRow<HealthModifier, AS_OPERATED>(PlayerWith<CurrentHealth>),
    EffectRow<HealthRegenerationDelayModifier, DELAY, LESS>(PlayerWith<HealthRegeneration>),
    EffectRow<HealthRegenerationDisableModifier, UNTOLD>(PlayerWith<HealthRegeneration>),
    EffectRow<HealthRegenerationSpeedModifier, SHOWS<&HealthRegenerationSpeedModifier::RegenerationSpeedBonus>>(
        PlayerWith<HealthRegeneration>),
    Percent<InstantReviveRateModifier, &InstantReviveRateModifier::RateAdditionalBonus>(PlayerWith<ReviverInfo>),
    Percent<LootMultiplierModifier, &LootMultiplierModifier::AdditonalPercentage>(PlayerWith<Loots::LootInfos>),
    EffectRow<MoveSpeedModifier, AS_OPERATED>(PlayerWith<Controls::MovedByJoystick>),
    Percent<ReceivedDamageModifier, &ReceivedDamageModifier::AdditionalPercentage, LESS>(
        PlayerWith<ReceivedDamageMultiplier>),
    Percent<ReceivedDamagePartModifier, &ReceivedDamagePartModifier::AdditionalPercentage, LESS>(
        PlayerWith<ReceivedDamageMultiplier>),
    EffectRow<ReloadSpeedModifier, SHOWS<&ReloadSpeedModifier::AdditionalPercentage>>(WeaponWith<WeaponReloadDuration>),
    EffectRow<RevivedHealthRestorationModifier, HIGHEST<&RevivedHealthRestorationModifier::HealthPercentage>>(
        PlayerWith<ReviveHealthRestoration>),
    EffectRow<ReviveHealthRestorationModifier, HIGHEST<&ReviveHealthRestorationModifier::HealthPercentage>>(
        PlayerWith<ReviverInfo>),
    Percent<ReviveSpeedModifier, &ReviveSpeedModifier::ReviveSpeedBonus>(PlayerWith<ReviverInfo>),
    EffectRow<RotationSpeedModifier, AS_OPERATED>(PlayerWith<Controls::MovedBySwipe>),
    EffectRow<WeaponAimingSpeedModifier, SLOWDOWN, LESS>(WeaponWith<Transforms::HoldableInFocusSpeedModifier>),
    EffectRow<WeaponAimingZoomModifier, SHOWS<&WeaponAimingZoomModifier::Multiplier, Multiply>>(WeaponWith<WeaponDamage>),
    EffectRow<WeaponAttackFrequencyModifier, SHOWS<&WeaponAttackFrequencyModifier::Multiplier, Multiply>>(
        WeaponWith<WeaponAttackFrequency>),
    Percent<WeaponDamageCriticalRateModifier, &WeaponDamageCriticalRateModifier::AdditionalRate>(
        WeaponWith<WeaponDamage>),
    EffectRow<WeaponDamageModifier, AS_OPERATED>(WeaponWith<WeaponDamage>),
    Percent<WeaponDamagePartModifier, &WeaponDamagePartModifier::AdditionalPercentage>(WeaponWith<WeaponDamage>),
    EffectRow<WeaponInventoryModifier, UNTOLD>(PlayerWith<>),
    EffectRow<WeaponMagazineCapacityModifier, AS_OPERATED>(WeaponWith<WeaponMagazineCapacity>),
};
// clang-format on

}

std::span<const EffectHelper> EffectHelpers::All() { return EFFECTS; }

// Takes the first matching row, so an effect entity should carry one kind only. The pointer leads
// into the constant table and stays valid.
const EffectHelper* EffectHelpers::GetHelper(const CardsEntity& p_effect) {
    const auto found = std::ranges::find_if(EFFECTS, [&](const auto& p_row) { return p_effect.Has(p_row.Effect); });
    return found == std::end(EFFECTS) ? nullptr : found;
}

}
