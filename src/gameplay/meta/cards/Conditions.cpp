/*
 * Decides whether the condition of a card effect holds for a player, and words that condition for
 * the user interface. Overloads of Holds, Fill and TermFor supply the parts for each condition
 * type, and ConditionRow binds them into one row of the table. GetHelper picks the row by the
 * condition component that the effect entity carries. Nothing is remembered between calls: each
 * check reads the current game state.
 */
#include <algorithm>
#include <cmath>

#include "core/base/Format.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/NumberText.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/meta/CardEffects.h"
#include "data/net/Commands.h"
#include "data/world/Episodes.h"
#include "engine/TypeName.h"
#include "gameplay/meta/cards/EffectHelpers.h"
#include "gameplay/world/teams/TeamsUtil.h"

namespace Drovix::Cards {

using namespace Conditions;
using Localization::LocalizedTextProvider;
using Times::Timer;

namespace {

bool Holds(const Always&, Contexts&, const GameEntity&) { return true; }

// The parameter is the condition, which carries nothing that is read here. The component of the
// same name on the player is what counts.
bool Holds(const DamageTaken&, Contexts&, const GameEntity& p_player) {
    return p_player.Has<Combat::Damages::DamageTaken>();
}

bool Holds(const DayTimeCheck& p_check, Contexts& p_role, const GameEntity&) {
    const GameEntity* episode = p_role.game.UniqueEntity<Episodes::Episode>();
    // Without a running episode timer even a range from 0 to 1 does not hold.
    if (!episode || !episode->Has<Timer>()) return false;
    const float time = TimeHelpers::GetNormalizedTime(episode->Get<Timer>(), p_role);
    // Both ends count. Min must not exceed Max, or no time fits.
    return time >= p_check.Range.Min && time <= p_check.Range.Max;
}

bool Holds(const HealthCheck& p_check, Contexts&, const GameEntity& p_player) {
    const auto* full = p_player.TryGet<Combat::Damages::Health>();
    const auto* current = p_player.TryGet<Combat::Damages::CurrentHealth>();
    // The zero check keeps the division valid. With 30 of 120 health the share is 25, which still
    // meets a threshold of 25.
    return full && current && full->Value != 0 && current->Value * 100 / full->Value <= p_check.ThresholdPercentage;
}

bool Holds(const Revived&, Contexts& p_role, const GameEntity& p_player) {
    for (const GameEntity& revive : p_role.game.Find<Indices::ReviveTimer>(p_player.Get<Id>().Value))
        if (revive.Is<Times::TimerFinished>()) return true;
    return false;
}

/// Commands of handled hits stay for a while, and have a timer then. Only new ones count.
bool Holds(const SuccessfulHit&, Contexts& p_role, const GameEntity& p_player) {
    // A hit that became inactive with a timer started at tick 500 still counts during tick 500,
    // but not at 501.
    for (const CommandsEntity& hit : p_role.commands.Find<Indices::DamageAttackerId>(p_player.Get<Id>().Value))
        if (!hit.Is<Inactive>() || (hit.Has<Timer>() && hit.Get<Timer>().StartTick == TimeHelpers::Now(p_role)))
            return true;
    return false;
}

// A player without a team fails even when MinPlayers is 0.
bool Holds(const TeamSize& p_size, Contexts& p_role, const GameEntity& p_player) {
    const GameEntity* team = Teams::TeamOf(p_role.game, p_player);
    const auto* members = team ? team->TryGet<Teams::TeamPlayers>() : nullptr;
    return members && members->PlayersData.size() >= p_size.MinPlayers;
}

// Rounds to whole minutes before splitting, so the minutes never show 60. A share of 0.75 gives
// 1080 minutes and "18:00"; 1 gives 1440, which wraps to "00:00".
std::string TimeOfDay(float p_share) {
    const auto minutes = std::lround(Clamp(p_share, 0, 1) * 1440);
    return Format("%02ld:%02ld", minutes / 60 % 24, minutes % 60);
}

// Fallback for texts without variables. An overload for a new condition must stand above
// ConditionRow, or this one is silently chosen instead.
void Fill(LocalizedTextProvider&, const auto&) {}
void Fill(LocalizedTextProvider& p_text, const HealthCheck& p_check) {
    p_text.WithLocalVariable("CONDITION_VALUE",
                             Localization::NumberText(Format("%.0f%%", std::round(p_check.ThresholdPercentage))));
}
void Fill(LocalizedTextProvider& p_text, const TeamSize& p_size) {
    p_text.WithLocalVariable("CONDITION_VALUE", std::to_string(p_size.MinPlayers));
}
void Fill(LocalizedTextProvider& p_text, const DayTimeCheck& p_check) {
    p_text.WithLocalVariable("START_TIME", TimeOfDay(p_check.Range.Min))
        .WithLocalVariable("END_TIME", TimeOfDay(p_check.Range.Max));
}

template <class T>
std::string TermFor(const T&) {
    return TermOf("Cards/CONDITION/", SimpleTypeName<T>());
}
/// Players see no clock of the match's day, so the text names hours only when there is no simpler word.
std::string TermFor(const DayTimeCheck& p_check) {
    // 0 to 0.5 gives the early term and 0.5 to 1 the late one. 0.25 to 0.75 touches neither end
    // and 0 to 1 touches both, so they use the general term. The explicit template argument there
    // avoids calling this overload again.
    const bool fromStart = p_check.Range.Min <= 0, toEnd = p_check.Range.Max >= 1;
    return fromStart == toEnd ? TermFor<DayTimeCheck>(p_check) : fromStart ? "Cards.Early" : "Cards.Late";
}

template <class T>
constexpr EffectConditionHelper ConditionRow() {
    return {NUMBER<In::Cards, T>,
            [](Contexts& p_role, const GameEntity& p_player, const CardsEntity& p_effect) {
                return Holds(p_effect.Get<T>(), p_role, p_player);
            },
            [](const CardsEntity& p_effect) {
                auto text = LocalizedTextProvider::WithTerm({TermFor(p_effect.Get<T>())});
                Fill(text, p_effect.Get<T>());
                return std::is_same_v<T, Always> ? "" : text.GetText();
            }};
}

// The order matters when an effect has several conditions, because GetHelper takes the first
// match.
constexpr EffectConditionHelper CONDITIONS[] = {
    ConditionRow<Always>(),  ConditionRow<DamageTaken>(),   ConditionRow<DayTimeCheck>(), ConditionRow<HealthCheck>(),
    ConditionRow<Revived>(), ConditionRow<SuccessfulHit>(), ConditionRow<TeamSize>()};

}

std::span<const EffectConditionHelper> EffectConditionHelpers::All() { return CONDITIONS; }

// Null when the effect has none of the listed conditions, so callers must check.
const EffectConditionHelper* EffectConditionHelpers::GetHelper(const CardsEntity& p_effect) {
    const auto found =
        std::ranges::find_if(CONDITIONS, [&](const auto& p_row) { return p_effect.Has(p_row.Condition); });
    return found == std::end(CONDITIONS) ? nullptr : found;
}

}
