// The parts that all systems share that create events and traits. These systems only read the game.
#pragma once
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/telemetry/AdventureEvents.h"
#include "data/telemetry/CombatEvents.h"
#include "data/telemetry/SessionEvents.h"
#include "data/telemetry/SocialEvents.h"
#include "data/world/Teams.h"
#include "gameplay/common/EpisodeUtil.h"
#include "net/commands/CommandHandler.h"
#include "telemetry/analytics/AnalyticsUtil.h"

namespace Drovix::Analytics {

using Localization::TermTable::Translate;
using Players::Player;
using Users::UserRef;

/// Events contain the names of enumeration values.
template <class TEnum>
std::string TextOf(TEnum p_value) {
    return std::string(NameOf(p_value));
}

template <class TBase = DrovSystem>
class Creator : public TBase {
protected:
    template <class TEvent, class TWhom>
    void Tell(const TWhom& p_whom, TEvent p_event = {}) const {
        ReportOf<TEvent>(this->Role(), p_whom, std::move(p_event));
    }

    GameEntity* WithId(uint32_t p_id) const { return this->Game().template Find<Indices::Id>(p_id); }
    /// Null when the entity is gone, or doesn't have the component.
    template <class T>
    const T* PartOf(uint32_t p_id) const {
        const GameEntity* entity = WithId(p_id);
        return entity ? entity->TryGet<T>() : nullptr;
    }
    const Teams::TeamPlayers* TeamOf(const GameEntity& p_player) const {
        const auto* team = p_player.TryGet<Teams::TeamRef>();
        return team ? PartOf<Teams::TeamPlayers>(team->TeamId) : nullptr;
    }

    /// Whole seconds; none when no match is in its exploration.
    std::optional<float> TimeInSession() const {
        const std::optional<Times::Duration> time = EpisodeUtil::TryGetTimeInExploration(this->Role());
        return time ? std::optional(std::trunc(time->Seconds())) : std::nullopt;
    }
    float SecondsSince(uint32_t p_tick) const {
        return Times::Duration{static_cast<int32_t>(this->Game().template Unique<Times::Tick>().Current - p_tick)}
            .Seconds();
    }
};

/// Its systems get the entities that have just got the last of these components, or a new value of one.
template <class... T>
struct OnAdded : Creator<> {
    static constexpr auto Whom = AllOf<T...>();
    static constexpr ETrigger When = ETrigger::Added;
};

/// Reads commands, but leaves them to their own handler.
template <class T, bool NEEDS_TARGET = true, bool TAKES_DESTROYED = false>
using OnCommand = Creator<CommandHandler<T, HandlerOptions{.NeedCommandTarget = NEEDS_TARGET,
                                                           .IncludeDestroyed = TAKES_DESTROYED,
                                                           .DestroyBehaviour = EDestroyBehaviour::None,
                                                           .AutoConvertInputToCommand = false}>>;

/// An event without properties, about the user who gets these components.
template <class TEvent, class... T>
struct WhenUserGets : OnAdded<UserRef, T...> {
    void Update(GameEntity& p_user) { this->template Tell<TEvent>(&p_user); }
};

}
