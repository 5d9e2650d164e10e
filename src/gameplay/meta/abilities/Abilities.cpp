// Runs abilities on the server. An ability is ready, then runs until it was used once, and then cools down.
#include "data/meta/Abilities.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/meta/CardEffects.h"
#include "data/replication/Snapshots.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Abilities {

using Combat::Weapon::WeaponInventory;
using Episodes::EPhase;
using Modifiers::Modifier;

/// Null when the owner is gone.
static GameEntity* OwnerOf(GameContext& p_game, const GameEntity& p_ability) {
    return p_game.Find<Indices::Id>(p_ability.Get<PlayerAbility>().PlayerId);
}

/// Null unless the command's player has an ability with that id.
static GameEntity* OwnAbility(GameContext& p_game, uint32_t p_id, const Command& p_command) {
    GameEntity* ability = p_game.Find<Indices::Id>(p_id);
    return ability && ability->Has<PlayerAbility>() && OwnerOf(p_game, *ability) == &p_command.Target() ? ability
                                                                                                        : nullptr;
}

struct AbilityDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerAbility>();
    bool IsReady() { return EpisodeUtil::PhaseOf(Game()) == EPhase::None; }

    void Update(GameEntity& p_ability) {
        // Cancel a running ability before its end, so that its activator can undo the effects. Otherwise the player
        // would keep the grenade, or the stronger shots.
        p_ability.Set<AbilityCanceled>(p_ability.Is<AbilityActivated>());
        p_ability.Set<Destroyed>(true);
    }
};

struct AbilityCreator : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerAbilities>();
    bool IsReady() { return EpisodeUtil::PhaseOf(Game()) == EPhase::Exploration; }

    void Update(GameEntity& p_player) {
        const uint32_t id = p_player.Get<Id>().Value;
        if (!Game().Find<Indices::PlayerAbility>(id).empty()) return;
        for (const ObjectReference& kind : p_player.Get<PlayerAbilities>().Templates) {
            GameEntity& ability = AddEntityTemplateInstance(Game().CreateEntity(), kind);
            ability.Add<CascadeDestroyed>({id});
            ability.Add<Networking::Snapshots::PrivateToPlayer>({id});
            ability.Add<PlayerAbility>({id});
        }
    }
};

struct ActivateAbilityHandler : CommandHandler<ActivateAbility, {.NeedCommandTarget = true}> {
    void Handle(const ActivateAbility& p_activate, const Command& p_command) override {
        GameEntity* ability = OwnAbility(Game(), p_activate.AbilityId, p_command);
        if (ability && !ability->Has<AbilityInCooldown>()) ability->Set<AbilityActivated>(true);
    }
};

struct CancelAbilityHandler : CommandHandler<CancelAbility, {.NeedCommandTarget = true}> {
    void Handle(const CancelAbility& p_cancel, const Command& p_command) override {
        GameEntity* ability = OwnAbility(Game(), p_cancel.AbilityId, p_command);
        if (ability && ability->GetOrDefault<Ability>().CanBeCanceled && ability->Is<AbilityActivated>())
            ability->Set<AbilityCanceled>(true);
    }
};

/// Runs the abilities of one kind.
template <class TKind>
struct AAbilityActivator : DrovSystem {
    static constexpr auto Whom = AllOf<Ability, AbilityActivated, PlayerAbility, TKind>();
    virtual ~AAbilityActivator() = default;

    void Update(GameEntity& p_ability) {
        GameEntity* owner = OwnerOf(Game(), p_ability);
        const GameEntity* weapon = owner ? WeaponOf(p_ability, *owner) : nullptr;
        const bool isUsed = weapon && HasJustShot(*weapon);
        if (owner && !isUsed && !p_ability.Is<AbilityCanceled>() && Activate(p_ability, *owner)) return;
        // It is too late to cancel when the attack has happened, or will happen at the end of this tick.
        if (isUsed || (weapon && weapon->Has<Combat::Weapon::WeaponAttack>())) p_ability.Set<AbilityCanceled>(false);
        Deactivate(p_ability, owner);
        p_ability.Set<AbilityActivated>(false);
        if (p_ability.Is<AbilityCanceled>()) return p_ability.Set<AbilityCanceled>(false);
        p_ability.Replace<AbilityInCooldown>({TimeHelpers::Now(Role()) + p_ability.Get<Ability>().Cooldown.Ticks});
    }

protected:
    /// The weapon whose next attack uses up the ability. The player needn't hold it. Null while there is none.
    virtual const GameEntity* WeaponOf(const GameEntity& p_ability, const GameEntity& p_owner) const = 0;
    /// Called in each tick while the ability runs. Return false to end it.
    virtual bool Activate(GameEntity& p_ability, GameEntity& p_owner) = 0;
    /// Undoes the ability's effects. The owner may be gone.
    virtual void Deactivate(GameEntity& p_ability, GameEntity* p_owner) = 0;

    template <class TEffect>
    void Modify(const GameEntity& p_ability, const GameEntity& p_target, TEffect p_effect) {
        ModifiersEntity& modifier = Modifiers().CreateEntity();
        modifier.Add<Modifier>(
            {Modifiers::EModifierOrigin::Ability, p_target.Get<Id>().Value, p_ability.Get<Id>().Value});
        modifier.Add<TEffect>(std::move(p_effect));
    }
    void EndModifiersOf(const GameEntity& p_ability) {
        for (ModifiersEntity& modifier : Modifiers().Find<Indices::ModifierCreatorId>(p_ability.Get<Id>().Value))
            modifier.Set<Destroyed>(true);
    }

private:
    /// True when the weapon has attacked in the last tick.
    bool HasJustShot(const GameEntity& p_weapon) const {
        const auto* shot = p_weapon.TryGet<Combat::Weapon::WeaponLastShoot>();
        return shot && shot->Value + 1 == TimeHelpers::Now(Role());
    }
};

/// The grenade is a modifier of the weapons, so that it and a card that changes the same weapon can end in any order.
struct GrenadeActivator : AAbilityActivator<Grenade> {
    bool Activate(GameEntity& p_ability, GameEntity& p_owner) override {
        if (!p_owner.Has<WeaponInventory>()) return false;
        const Grenade grenade = p_ability.Get<Grenade>();
        const auto& weapons = p_owner.Get<WeaponInventory>().Weapons;
        const auto slot = weapons.find(grenade.WeaponType);
        if (slot == weapons.end()) {
            p_ability.Set<AbilityCanceled>(true);
            return false;
        }
        if (slot->second == grenade.WeaponRef) return true;
        p_ability.Replace<Grenade>({grenade.WeaponType, grenade.WeaponRef, slot->second});
        // A card or a station may have changed the slot since. The grenade must be the last modifier then.
        EndModifiersOf(p_ability);
        Modify(p_ability, p_owner, Cards::Effects::WeaponInventoryModifier{grenade.WeaponType, grenade.WeaponRef});
        Modifiers::ModifierHelpers::Reapply<WeaponInventory>(Role(), p_owner);
        return true;
    }

    void Deactivate(GameEntity& p_ability, GameEntity* p_owner) override {
        const Grenade grenade = p_ability.Get<Grenade>();
        if (!grenade.WeaponBackupRef) return;
        EndModifiersOf(p_ability);
        if (p_owner && p_owner->Has<WeaponInventory>())
            Modifiers::ModifierHelpers::Reapply<WeaponInventory>(Role(), *p_owner);
        p_ability.Replace<Grenade>({grenade.WeaponType, grenade.WeaponRef, {}});
    }

    const GameEntity* WeaponOf(const GameEntity& p_ability, const GameEntity& p_owner) const override {
        const std::string key(View(p_ability.Get<Grenade>().WeaponRef.RuntimeKey()));
        return Game().Find<Indices::HoldableToolOfOwner>({p_owner.Get<Id>().Value, key});
    }
};

struct SupershootActivator : AAbilityActivator<Supershoot> {
    bool Activate(GameEntity& p_ability, GameEntity& p_owner) override {
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Game(), p_owner);
        if (!weapon) return true;
        const uint32_t weaponId = weapon->Get<Id>().Value, id = p_ability.Get<Id>().Value;
        for (ModifiersEntity& modifier : Modifiers().Find<Indices::ModifierCreatorId>(id)) {
            if (modifier.Get<Modifier>().TargetId == weaponId) return true;
            modifier.Set<Destroyed>(true);
        }
        // A new modifier can't change the shot of this tick any more, but that shot would use up the ability. So wait.
        if (weapon->Has<Combat::Weapon::WeaponAttack>()) return true;
        const auto [operation, value] = p_ability.Get<Supershoot>();
        Modify(p_ability, *weapon, Cards::Effects::WeaponDamageModifier{operation, value});
        return true;
    }

    void Deactivate(GameEntity& p_ability, GameEntity*) override { EndModifiersOf(p_ability); }

    const GameEntity* WeaponOf(const GameEntity& p_ability, const GameEntity&) const override {
        const auto* modifier = Modifiers().Find<Indices::ModifierCreatorId>(p_ability.Get<Id>().Value).First();
        return modifier ? Game().Find<Indices::Id>(modifier->Get<Modifier>().TargetId) : nullptr;
    }
};

struct AbilityInCooldownRemover : DrovSystem {
    static constexpr auto Whom = AllOf<AbilityInCooldown>();
    void Update(GameEntity& p_ability) {
        if (p_ability.Get<AbilityInCooldown>().EndTick <= TimeHelpers::Now(Role()))
            p_ability.Remove<AbilityInCooldown>();
    }
};

struct AbilityResetOnKnockedOut : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, Combat::Damages::KnockedOut, PlayerAbilities>();
    void Update(GameEntity& p_player) {
        for (GameEntity& ability : Game().Find<Indices::PlayerAbility>(p_player.Get<Id>().Value))
            ability.TryRemove<AbilityInCooldown>();
    }
};

}

SCHEDULED(Abilities::AbilityDestroyer)
SCHEDULED(Abilities::AbilityCreator)
SCHEDULED(Abilities::ActivateAbilityHandler)
SCHEDULED(Abilities::CancelAbilityHandler)
SCHEDULED(Abilities::GrenadeActivator)
SCHEDULED(Abilities::SupershootActivator)
SCHEDULED(Abilities::AbilityInCooldownRemover)
SCHEDULED(Abilities::AbilityResetOnKnockedOut)
