/*
 * Keeps the components of game entities in step with the modifiers that point at them. The applier
 * collects added and ended modifiers, gathers those of one component in a Stack, takes back what
 * was applied and applies the remaining ones again. Every applied modifier carries its place in
 * the order and a backup of the component from just before it, and undoing relies on both. An
 * ended modifier must therefore exist until the applier has run, so ending one marks it first and
 * destroys it later. For backups, modifiers are noted as JSON on their targets and made anew from
 * these notes.
 */
#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <set>

#include "core/assets/Catalogues.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/life/Destruction.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "data/meta/CardEffects.h"
#include "data/meta/Cards.h"
#include "data/meta/RestoredModifier.h"
#include "engine/MemoryPool.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "gameplay/modifiers/Stats.h"

namespace Drovix::Modifiers {

float ModifierHelpers::Apply(float p_value, EModifierOperation p_operation, float p_operand) {
    switch (p_operation) {
        case EModifierOperation::Add:
            return p_value + p_operand;
        case EModifierOperation::AddPercentage:
            // The operand is a change in percent: 25 turns 200 into 250, and -100 gives 0.
            return p_value * (p_operand * 0.01f + 1);
        case EModifierOperation::Multiply:
            return p_value * p_operand;
        case EModifierOperation::Divide:
            return p_value / p_operand;
    }
    // All four operations return above, so just a number outside them arrives here.
    JDebug::LogError("Unknown operation: " + std::to_string(static_cast<int32_t>(p_operation)));
    return p_value;
}

int32_t ModifierHelpers::Apply(int32_t p_value, EModifierOperation p_operation, float p_operand) {
    // The calculation runs in float, so 7 times 0.5 is 3.5 and becomes 3. Integers beyond 2^24 may
    // lose their last digits on the way.
    return ToInteger<int32_t>(Apply(static_cast<float>(p_value), p_operation, p_operand));
}

uint8_t ModifierHelpers::Apply(uint8_t p_value, EModifierOperation p_operation, float p_operand) {
    const float result = Apply(static_cast<float>(p_value), p_operation, p_operand);
    // A division by 0 gives infinity or NaN, and both become 0 here, while a finite 400 is clamped
    // to 255.
    return std::isfinite(result) ? ToInteger<uint8_t>(result) : 0;
}

namespace {

/// New modifiers come last.
int OrderOf(const ModifiersEntity* p_modifier) {
    // Stored orders end at 255, so 256 sorts behind every applied modifier.
    return p_modifier->Has<ModifierOrder>() ? p_modifier->Get<ModifierOrder>().Order : 256;
}

/// The modifiers of one component of one entity, also those that will be destroyed: first the applied ones in their
/// order, then the new ones.
class Stack {
public:
    // Inserting at the upper bound puts a modifier behind those of equal order, so new ones keep
    // the sequence in which the index gives them. Orders 1, none, 0 become 0, 1, none. The stat is
    // held by reference and must outlive the stack, as the static table does.
    Stack(Contexts& p_role, const GameEntity& p_target, const Stat& p_stat) : m_stat(p_stat) {
        // Sorted from the start, because std::stable_sort takes memory from the heap.
        for (ModifiersEntity& modifier : p_role.modifiers.Find<Indices::ModifierTargetId>(p_target.Get<Id>().Value))
            if (std::ranges::any_of(p_stat.Effects, [&](ComponentNumber p_effect) { return modifier.Has(p_effect); }))
                m_modifiers.insert(std::ranges::upper_bound(m_modifiers, OrderOf(&modifier), {}, OrderOf), &modifier);
    }

    // Modifiers with a ModifierOrder form the front of the list, and just these have changed the
    // component. Ended ones that still have their order belong to them, because their change is
    // still in the value. Without any, the present component is already the unmodified one.
    AnyComponent Unmodified(const GameEntity& p_target) const {
        const auto end = std::ranges::find_if_not(m_modifiers, &ModifiersEntity::Has<ModifierOrder>);
        if (end == m_modifiers.begin()) return p_target.Get(m_stat.Component);
        return m_stat.Undo(p_target, {m_modifiers.begin(), end});
    }

    void ApplyTo(GameEntity& p_target, AnyComponent p_unmodified) const {
        // Taken before anything is put back, because Settle compares the old modified maximum with
        // the new one to see whether a value was full.
        const AnyComponent before = p_target.Get(m_stat.Component);
        // When nothing had been applied, Unmodified returned the component itself, and there is
        // nothing to put back.
        if (p_unmodified != before) p_target.Put(m_stat.Component, std::move(p_unmodified));
        ApplyTo(p_target);
        m_stat.Settle(p_target, before);
    }
    /// The target's component must be without modifiers. If it is a maximum, the value that it limits stays.
    void ApplyTo(GameEntity& p_target) const {
        // Counts the remaining modifiers alone, so the gaps of ended ones close.
        int order = 0;
        for (ModifiersEntity* modifier : m_modifiers) {
            if (!modifier->Is<Destroyed>()) {
                // Each call saves the component as the modifiers before it left it. With a base of
                // 100, adding 50 and then doubling stores the backups 100 and 150 and ends at 300.
                m_stat.Apply(p_target, *modifier);
                // A modifier has one order for all stats, which works because it carries exactly
                // one effect. Without the limit, the 257th would wrap to 0 and move to the front.
                modifier->Replace<ModifierOrder>({static_cast<uint8_t>(std::min(order++, 255))});
            } else {
                // The modifier is no longer applied, so its backup must not be restored while it waits for its end.
                modifier->TryRemove<ModifierOrder>();
            }
        }
    }

private:
    const Stat& m_stat;
    Engine::PooledVector<ModifiersEntity*> m_modifiers;
};

// Gives null when the component can't be modified, when the entity lacks it, or when the entity
// has no id by which modifiers could point at it. The callers then treat the component as a plain
// one.
const Stat* StatOf(const GameEntity& p_target, ComponentNumber p_number) {
    const auto stat = std::ranges::find(AllStats(), p_number, &Stat::Component);
    return stat != AllStats().end() && p_target.Has<Id>() && p_target.Has(p_number) ? &*stat : nullptr;
}

}

AnyComponent ModifierHelpers::GetUnmodified(Contexts& p_role, const GameEntity& p_target, ComponentNumber p_number) {
    const Stat* stat = StatOf(p_target, p_number);
    return stat ? Stack(p_role, p_target, *stat).Unmodified(p_target) : p_target.Get(p_number);
}

void ModifierHelpers::SetUnmodified(Contexts& p_role, GameEntity& p_target, ComponentNumber p_number,
                                    AnyComponent p_component) {
    // The stack also holds modifiers that are new or ended, so this call applies the former and
    // drops the latter. If the value is set to 120 while a modifier doubles it, the component
    // becomes 240.
    if (const Stat* stat = StatOf(p_target, p_number))
        Stack(p_role, p_target, *stat).ApplyTo(p_target, std::move(p_component));
    else
        p_target.Put(p_number, std::move(p_component));
}

/// The backend's id of the card from which the modifier comes.
static Text CardOf(Contexts& p_role, const ModifiersEntity& p_modifier) {
    // A restored modifier has its target as creator, so the way through the card effect would find
    // no card. It keeps the id from the backup instead.
    if (const auto* restored = p_modifier.TryGet<RestoredModifier>()) return restored->CardInstanceId;
    // The creator is the entity of a card effect, which names its card, which holds the id. If a
    // link is gone, the text is empty.
    const CardsEntity* effect = p_role.cards.Find<Indices::Id>(p_modifier.Get<Modifier>().CreatorId);
    const CardsEntity* card =
        effect ? p_role.cards.Find<Indices::Id>(effect->GetOrDefault<Cards::CardEffect>().CardId) : nullptr;
    return card ? card->GetOrDefault<Cards::CardOwner>().InstanceId : Text();
}

void ModifierHelpers::NoteModifiers(Contexts& p_role) {
    // New modifiers are noted too, because the next tick applies them. Destroyed ones are left out: a card's own
    // modifier may have replaced a restored one just now.
    std::vector<const ModifiersEntity*> all;
    for (const ModifiersEntity& modifier : p_role.modifiers.GetGroup(AllOf<Modifier>().NoneOf<Destroyed>()))
        all.push_back(&modifier);
    // Orders count separately for each component, so those of different targets are mixed here.
    // That is enough, because the notes are split by target and just the sequence within one
    // component matters.
    std::ranges::stable_sort(all, {}, OrderOf);

    std::map<uint32_t, ModifiersWhenSaved> saved;
    const auto note = [&](const ModifiersEntity& p_modifier, ComponentNumber p_effect) {
        const auto [origin, target, creator] = p_modifier.Get<Modifier>();
        const TypeRecord& effect = *AllTypes().Of("Modifiers")[p_effect];
        // A card's modifier is noted with the backend's id of the card and a creator of 0; others
        // keep the entity id of their creator.
        const bool isOfCard = origin == EModifierOrigin::Cards;
        saved[target].Modifiers.push_back({origin, isOfCard ? 0 : creator,
                                           isOfCard ? CardOf(p_role, p_modifier) : Text(), std::string(effect.Name),
                                           effect.ToJson(p_modifier.Get(p_effect))});
    };
    for (const ModifiersEntity* modifier : all)
        for (const Stat& stat : AllStats())
            for (const ComponentNumber effect : stat.Effects)
                if (modifier->Has(effect)) note(*modifier, effect);

    // A note from an earlier save would otherwise bring back modifiers that have ended since.
    for (GameEntity& target : p_role.game.GetGroup(AllOf<Id, ModifiersWhenSaved>()))
        if (!saved.contains(target.Get<Id>().Value)) target.Remove<ModifiersWhenSaved>();
    // Modifiers whose target no longer exists are dropped here.
    for (auto& [id, modifiers] : saved)
        if (GameEntity* target = p_role.game.Find<Indices::Id>(id)) target->ReplaceIfDifferent(std::move(modifiers));
}

/// Throws a JsonError when the modifier doesn't fit this version of the program.
static void Restore(ModifiersContext& p_modifiers, uint32_t p_targetId, const SavedModifier& p_saved) {
    const TypeRecord* effect = AllTypes().FindNamed(View(p_saved.Effect), "Modifiers");
    const ComponentNumber number = effect ? AllTypes().Of("Modifiers").NumberOf(effect->Name) : NO_NUMBER;
    // A missing name ends here too, with an empty name in the message.
    if (number == NO_NUMBER) throw JsonError(p_saved.Effect.value_or("") + ": is no modifier any more");
    const AnyComponent values = effect->FromJson(View(p_saved.Values));
    using Cards::Effects::WeaponInventoryModifier;
    const Text weapon =
        values.Is<WeaponInventoryModifier>() ? values.As<WeaponInventoryModifier>().WeaponRef.RuntimeKey() : Text();
    if (weapon && !Assets::AllCatalogues().Find(*weapon)) return;  // the content has lost it
    const bool isOfCard = p_saved.Origin == EModifierOrigin::Cards;
    // The entity is made after the checks and the reading of the values, so a note that doesn't
    // fit leaves no half-made modifier behind.
    ModifiersEntity& modifier = p_modifiers.CreateEntity();
    // The card effect that made it doesn't exist yet. With the target as creator,
    // AbandonedModifiersDestroyer keeps the modifier for as long as the target exists.
    modifier.Add<Modifier>({p_saved.Origin, p_targetId, isOfCard ? p_targetId : p_saved.CreatorId});
    modifier.Put(number, values);
    // CardOf reads this id when the world is saved again before the card is back.
    if (isOfCard) modifier.Add<RestoredModifier>({p_saved.CardInstanceId});
}

void ModifierHelpers::RestoreModifiers(Contexts& p_server) {
    // A set, so that the same message from many entities is logged once.
    std::set<std::string> misfits;
    for (GameEntity& target : p_server.game.GetGroup(AllOf<Id, ModifiersWhenSaved>())) {
        for (const SavedModifier& saved : target.Get<ModifiersWhenSaved>().Modifiers) {
            // Caught for each modifier, so that one that doesn't fit leaves the others of its
            // target alone.
            try {
                Restore(p_server.modifiers, target.Get<Id>().Value, saved);
            } catch (const JsonError& error) {
                misfits.insert(error.what());
            }
        }
        target.Remove<ModifiersWhenSaved>();
        // The saved values are unmodified and the new modifiers have no order yet, so nothing is
        // undone. This ApplyTo doesn't settle: with a saved maximum of 100, a modifier of +50 and
        // a current health of 150, the health stays 150.
        for (const Stat& stat : AllStats())
            if (target.Has(stat.Component)) Stack(p_server, target, stat).ApplyTo(target);
    }
    for (const std::string& misfit : misfits) JDebug::LogWarning("Not restored from the backup: " + misfit);
}

struct AbandonedModifiersDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Modifier>();
    void Update(ModifiersEntity& p_modifier) {
        const uint32_t creator = p_modifier.Get<Modifier>().CreatorId;
        // A creator may be a card or a game entity, so both contexts are asked. The modifier is
        // just marked here, which tells the applier to take its change back.
        if (!Cards().Find<Indices::Id>(creator) && !Game().Find<Indices::Id>(creator)) p_modifier.Set<Destroyed>(true);
    }
};

/// Applies the modifiers of a component again when one was added or removed.
struct ModifiersApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Id, Templates::EntityTemplateInstanceSetup>();
    static constexpr ETrigger When = ETrigger::Added;

    void Initialize() {
        for (const Stat& stat : AllStats()) {
            // Setting Destroyed takes a modifier out of this group, so ending one counts as a
            // removal and is noticed while its backup still exists.
            const MatcherOf<In::Modifiers> whom(
                Matcher({NUMBER<In::Modifiers, Modifier>}, stat.Effects, {NUMBER<In::Modifiers, Destroyed>}));
            // The collectors stand in the order of AllStats, and Execute pairs the two by index.
            m_changed.emplace_back(Modifiers().GetGroup(whom).Untyped(), ETrigger::AddedOrRemoved).SetActive(true);
        }
    }

    void Execute() {
        for (size_t i = 0; i < m_changed.size(); ++i) {
            if (m_changed[i].Entities().empty()) continue;
            TakeTargets(m_changed[i]);
            // The target may be gone by now, which Reapply checks.
            for (const uint32_t id : m_targets) Reapply(Game().Find<Indices::Id>(id), AllStats()[i]);
        }
    }

    /// After a lost connection, a client makes its entities anew, but their modifiers have stayed. The components that
    /// are sent arrive modified; the others come from the template.
    void Update(GameEntity& p_target) {
        if (Modifiers().Find<Indices::ModifierTargetId>(p_target.Get<Id>().Value).empty()) return;
        // The modifiers that stayed still have their order and backup from the earlier entity, so
        // the stack treats them as applied and starts from what they saved.
        for (const Stat& stat : AllStats())
            if (!AllTypes().Of("Game").IsPublicSync(stat.Component)) Reapply(&p_target, stat);
    }

private:
    void TakeTargets(Collector& p_changed) {
        m_targets.clear();
        for (Entity& entity : p_changed.Entities()) {
            const auto* modifier = static_cast<ModifiersEntity&>(entity).TryGet<Modifier>();
            // Several changed modifiers of one target lead to a single new application, since the
            // stack handles them together.
            if (modifier && std::ranges::find(m_targets, modifier->TargetId) == m_targets.end())
                m_targets.push_back(modifier->TargetId);
        }
        p_changed.Clear();
    }

    void Reapply(GameEntity* p_target, const Stat& p_stat) {
        if (!p_target || !p_target->Has(p_stat.Component)) return;
        const Stack stack(Role(), *p_target, p_stat);
        // One stack serves both steps, so the modifiers that are undone are the same ones that are
        // then applied or dropped.
        stack.ApplyTo(*p_target, stack.Unmodified(*p_target));
    }

    std::deque<Collector> m_changed;  // one for each stat
    // A member, so that its memory is used again in the next run.
    std::vector<uint32_t> m_targets;
};

/// This doesn't run in the cleanup, because a modifier that ends later in the phase must wait until the applier has
/// undone it.
struct ModifiersDestroySystem : DestroySystem<ModifiersEntity> {
    ModifiersDestroySystem() : DestroySystem(EStep::Execute) {}
};

}

SCHEDULED(Modifiers::AbandonedModifiersDestroyer)
SCHEDULED(Modifiers::ModifiersApplier)
SCHEDULED(Modifiers::ModifiersDestroySystem)
