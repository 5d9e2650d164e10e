// Each effect of a card is an entity. Three steps enable it: the condition holds, the effect may be enabled, the effect
// is enabled. All three happen in the cleanup of one tick, when the hits and revivals of that tick are known. None of
// this is sent or replayed.
#include "core/assets/AssetsExtensions.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "data/meta/Cards.h"
#include "data/meta/Modifiers.h"
#include "data/meta/RestoredModifier.h"
#include "ecs/ChangeFlag.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/meta/cards/EffectHelpers.h"

namespace Drovix::Cards {

using Times::Timer;
using Times::TimerFinished;

namespace {

class AEffectSystem : public DrovSystem {
protected:
    CardsEntity* CardOf(const CardsEntity& p_effect) const {
        return Cards().Find<Indices::Id>(p_effect.Get<CardEffect>().CardId);
    }
    GameEntity* OwnerOf(const CardsEntity* p_card) const {
        const auto* owner = p_card ? p_card->TryGet<CardOwner>() : nullptr;
        return owner ? Game().Find<Indices::PlayerByUser>(View(owner->UserId)) : nullptr;
    }
    /// Null when the effect can't change anybody on this role now.
    GameEntity* TargetOf(const CardsEntity& p_effect) const {
        GameEntity* player = OwnerOf(CardOf(p_effect));
        const EffectHelper* helper = EffectHelpers::GetHelper(p_effect);
        if (!player || !helper || !player->Is<Networking::Snapshots::Authority>()) return nullptr;
        return helper->GetTargetEntity(Game(), *player);
    }
    void Enable(CardsEntity& p_effect) const {
        GameEntity* target = TargetOf(p_effect);
        if (target) EffectHelpers::GetHelper(p_effect)->Enable(Role(), *target, p_effect);
        p_effect.Set<CardEffectEnabled>(target != nullptr);
    }
    void Disable(CardsEntity& p_effect) const {
        for (ModifiersEntity& modifier : ModifiersOf(p_effect)) modifier.Set<Destroyed>(true);
        p_effect.Set<CardEffectEnabled>(false);
    }
    EntitiesOf<In::Modifiers> ModifiersOf(const CardsEntity& p_effect) const {
        return Modifiers().Find<Indices::ModifierCreatorId>(p_effect.Get<Id>().Value);
    }
};

}

struct CardEffectsCreator : DrovSystem {
    static constexpr auto Whom = AllOf<CardEffects>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(CardsEntity& p_card) {
        for (const ObjectReference& effect : p_card.Get<CardEffects>().EffectTemplates)
            AddEntityTemplateInstance(Cards().CreateEntity(), effect).Add<CardEffect>({p_card.Get<Id>().Value});
    }
};

/// Also ends the effect's modifiers.
struct EffectDestroyer : AEffectSystem {
    static constexpr auto Whom = AllOf<CardEffect>();

    void Initialize() {
        m_news.Watch(Cards().GetGroup(AllOf<Card>()));
        m_news.Watch(Cards().GetGroup(Whom));
    }
    bool IsReady() { return m_news.Take(); }
    void Update(CardsEntity& p_effect) {
        if (!CardOf(p_effect)) p_effect.Set<Destroyed>(true);
    }

private:
    ChangeFlag m_news;
};

/// Only equipped cards count. Somebody who has played for a year owns thousands of others, so these are not visited.
struct EffectConditionChecker : AEffectSystem {
    void Cleanup() {
        for (CardsEntity& effect : Cards().GetGroup(AllOf<CardEffect, CardEffectConditionOK>())) {
            const CardsEntity* card = CardOf(effect);
            if (card && !card->Is<CardEquipped>()) effect.Set<CardEffectConditionOK>(false);
        }
        for (const CardsEntity& card : Cards().GetGroup(AllOf<CardEquipped>()))
            for (CardsEntity& effect : Cards().Find<Indices::CardEffect>(card.Get<Id>().Value)) Check(card, effect);
    }

private:
    void Check(const CardsEntity& p_card, CardsEntity& p_effect) const {
        const bool counts = p_card.Is<CardUpgrade>() == p_effect.Is<CardUpgradeEffect>();
        const GameEntity* player = counts ? OwnerOf(&p_card) : nullptr;
        const EffectConditionHelper* condition = player ? EffectConditionHelpers::GetHelper(p_effect) : nullptr;
        p_effect.Set<CardEffectConditionOK>(condition && condition->IsOK(Role(), *player, p_effect));
    }
};

struct EffectCanBeEnabledUpdater : AEffectSystem {
    static constexpr auto Whom = AllOf<CardEffect>().AnyOf<CardEffectConditionOK, CardEffectCanBeEnabled>();
    void Cleanup(CardsEntity& p_effect) {
        p_effect.Set<CardEffectCanBeEnabled>(p_effect.Is<CardEffectConditionOK>() &&
                                             (TargetOf(p_effect) || IsInForce(p_effect)));
    }

private:
    /// True when something that the effect has changed still exists, such as a weapon that the player has put away.
    bool IsInForce(const CardsEntity& p_effect) const {
        for (const ModifiersEntity& modifier : ModifiersOf(p_effect))
            if (Game().Find<Indices::Id>(modifier.Get<Modifiers::Modifier>().TargetId)) return true;
        return false;
    }
};

struct EffectEnabler : AEffectSystem {
    static constexpr auto Whom = AllOf<CardEffect, CardEffectCanBeEnabled>().NoneOf<CardEffectEnabled>();
    void Cleanup(CardsEntity& p_effect) { Enable(p_effect); }
};

/// An effect on a weapon stays there while another thing is in the player's hands: a magazine that shrank for a moment
/// would count as full, and come back full. Each further weapon that the player takes gets the effect too.
struct EffectUpdater : AEffectSystem {
    static constexpr auto Whom = AllOf<CardEffect, CardEffectCanBeEnabled, CardEffectEnabled>();

    void Cleanup(CardsEntity& p_effect) {
        const auto modifiers = ModifiersOf(p_effect);
        if (modifiers.empty()) return;
        const GameEntity* target = TargetOf(p_effect);
        bool hasTarget = !target;
        for (ModifiersEntity& modifier : modifiers) {
            const GameEntity* modified = Game().Find<Indices::Id>(modifier.Get<Modifiers::Modifier>().TargetId);
            if (!modified) modifier.Set<Destroyed>(true);
            hasTarget |= modified == target;
        }
        if (!hasTarget) Enable(p_effect);
    }
};

struct EffectDisabler : AEffectSystem {
    static constexpr auto Whom = AllOf<CardEffect, CardEffectEnabled>().NoneOf<CardEffectCanBeEnabled>();

    void Cleanup(CardsEntity& p_effect) {
        if (p_effect.Has<Timer>() && !p_effect.Is<TimerFinished>()) return;
        Times::RemoveTimer(p_effect);
        Disable(p_effect);
    }
};

/// Ends the restored modifiers of a card when the card's own effects have come. This runs after the systems that enable
/// effects. The effects on a weapon come only when its player takes the weapon.
struct RestoredModifierEnder : AEffectSystem {
    static constexpr auto Whom = AllOf<Modifiers::Modifier, Modifiers::RestoredModifier>();

    bool IsReady() const { return DB().HasUnique<DB::Cards::CardTemplatesList>(); }
    void Cleanup(ModifiersEntity& p_modifier) {
        const GameEntity* target = Game().Find<Indices::Id>(p_modifier.Get<Modifiers::Modifier>().TargetId);
        const auto* tool = target ? target->TryGet<Holdables::HoldableToolOwner>() : nullptr;
        const GameEntity* player = tool ? Game().Find<Indices::Id>(tool->OwnerId) : target;
        if (!player) return;  // the modifier ends with its target
        const bool isInBag = tool && Combat::WeaponUtil::GetCurrentWeapon(Game(), *player) != target;
        if (isInBag) return;
        const Text& id = p_modifier.Get<Modifiers::RestoredModifier>().CardInstanceId;
        const CardsEntity* card = Cards().Find<Indices::CardOwnerInstanceId>(View(id));
        // There is no such entity if the backend no longer knows the card.
        if (!card || AreEffectsLoaded(*card)) p_modifier.Set<Destroyed>(true);
    }

private:
    bool AreEffectsLoaded(const CardsEntity& p_card) const {
        if (!p_card.Has<CardEffects>()) return false;
        size_t loaded = 0;
        for (const CardsEntity& effect : Cards().Find<Indices::CardEffect>(p_card.Get<Id>().Value))
            loaded += EffectHelpers::GetHelper(effect) != nullptr;
        return loaded == p_card.Get<CardEffects>().EffectTemplates.size();
    }
};

/// The time of an effect with a duration starts again in each tick in which the effect is allowed.
struct EffectTimerUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<CardEffectCanBeEnabled, CardEffectEnabled, CardEffectDuration>();

    void Update(CardsEntity& p_effect) {
        p_effect.Replace<Timer>({TimeHelpers::Now(Role()), p_effect.Get<CardEffectDuration>().Duration});
        p_effect.Set<TimerFinished>(false);
    }
};

}

SCHEDULED(Cards::CardEffectsCreator)
SCHEDULED(Cards::EffectDestroyer)
SCHEDULED(Cards::EffectConditionChecker)
SCHEDULED(Cards::EffectCanBeEnabledUpdater)
SCHEDULED(Cards::EffectEnabler)
SCHEDULED(Cards::EffectUpdater)
SCHEDULED(Cards::EffectDisabler)
SCHEDULED(Cards::RestoredModifierEnder)
SCHEDULED(Cards::EffectTimerUpdater)
SCHEDULED_FOR(Times::TimerSystem, CardsEntity)
