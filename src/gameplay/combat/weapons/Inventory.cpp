// Makes weapons from the templates in a player's inventory, and puts one into the player's hands. As long as the player
// may fight, that is the weapon of the type `Range`.
#include "core/assets/EntityTemplate.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Animation.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/meta/CardEffects.h"
#include "data/meta/Modifiers.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/combat/Fighters.h"
#include "gameplay/common/Reach.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Combat::Weapon {

using Damages::KnockedOut;
using Holdables::HoldableOwner;
using Holdables::Inputs::DropHoldable;
using Networking::Snapshots::Authority;
using Players::Player;

namespace Input {

struct EquipWeaponHandler : CommandHandler<EquipWeapon, {.NeedCommandTarget = true}> {
    void Handle(const EquipWeapon& p_equip, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        if (!player.Has<WeaponInventory>() || !player.Is<Authority>()) return;
        const auto& weapons = player.Get<WeaponInventory>().Weapons;
        const auto chosen = p_equip.WeaponType == EWeaponType::Any
                                ? std::next(weapons.begin(), Random::Integer(0, std::ssize(weapons)))
                                : weapons.find(p_equip.WeaponType);
        if (chosen == weapons.end() || !chosen->second) return;
        CreateCommand<Holdables::Inputs::GrabHoldableTool>(Role(), {chosen->second.RuntimeKey()},
                                                           player.Get<Id>().Value);
    }
};

struct WeaponSwapHandler : CommandHandler<WeaponSwap, {.NeedCommandTarget = true}> {
    void Handle(const WeaponSwap& p_swap, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        if (!player.Has<WeaponInventory>() || (p_command.Source && !IsOffered(p_swap.WeaponRef, p_command))) return;
        // The weapon of a card would replace the new one as soon as modifiers are applied again.
        for (ModifiersEntity& modifier : Modifiers().Find<Indices::ModifierTargetId>(player.Get<Id>().Value))
            if (modifier.Has<Cards::Effects::WeaponInventoryModifier>() &&
                modifier.Get<Modifiers::Modifier>().Origin == Modifiers::EModifierOrigin::Cards)
                modifier.Set<Destroyed>(true);
        player.Change<WeaponInventory>(
            [&](WeaponInventory& p_inventory) { p_inventory.Weapons[EWeaponType::Range] = p_swap.WeaponRef; });
    }

private:
    /// A client may take only weapons that a station near its player offers, not any template whose name it knows.
    bool IsOffered(const ObjectReference& p_weapon, const Command& p_command) const {
        for (const GameEntity& station : Game().GetGroup(AllOf<WeaponSwapper>()))
            if (station.Get<WeaponSwapper>().WeaponRef == p_weapon && MayTouch(p_command, station)) return true;
        return false;
    }
};

}

/// The weapons with which the owner begins.
static WeaponInventory FirstWeaponsOf(const GameEntity& p_owner) {
    if (const auto prefab = p_owner.Get<Templates::EntityTemplatePrefab>().Prefab)
        for (const AnyComponent& component : prefab->Components())
            if (component.Is<WeaponInventory>()) return component.As<WeaponInventory>();
    return {};
}

/// After an update of the game, a restored inventory may lack a weapon that was removed from the content.
struct WeaponInventoryFiller : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponInventory, Templates::EntityTemplatePrefab>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(GameEntity& p_owner) {
        WeaponInventory filled = p_owner.Get<WeaponInventory>();
        filled.Weapons.merge(FirstWeaponsOf(p_owner).Weapons);
        p_owner.ReplaceIfDifferent(std::move(filled));
    }
};

struct CurrentWeaponSetter : DrovSystem {
    static constexpr auto Whom =
        AllOf<HoldableOwner, Holdables::Holdable, Authority>().AnyOf<WeaponMelee, WeaponRange>();

    void Update(GameEntity& p_weapon) {
        GameEntity* holder = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (!holder || holder->Has<CurrentWeapon>() || !holder->Is<Authority>()) return;
        holder->Add<CurrentWeapon>(
            {p_weapon.Get<Id>().Value, p_weapon.GetOrDefault<Animations::CharacterWeaponPose>().Current});
    }
};

struct CurrentWeaponRemover : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentWeapon, Authority>();

    void Update(GameEntity& p_holder) {
        GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), p_holder);
        if (weapon && weapon->Has<HoldableOwner>()) return;
        p_holder.Remove<CurrentWeapon>();
        // Otherwise only a strike would end the charge, and the weapon would come back raised, with the full bonus.
        if (weapon) weapon->TryRemove<WeaponCharging>();
    }
};

struct PlayerWeaponAutoEquipper : DrovSystem {
    static constexpr auto Whom = FIGHTERS.AllOf<Authority>().NoneOf<CurrentWeapon>();

    void Update(GameEntity& p_player) {
        if (!Holdables::HoldableUtil::GetHeldItem(Game(), p_player))
            CreateCommand<Input::EquipWeapon>(Role(), {EWeaponType::Range}, p_player.Get<Id>().Value);
    }
};

struct PlayerWeaponAutoReleaser : DrovSystem {
    static constexpr auto Whom = AllOf<Player, CurrentWeapon>();

    void Update(GameEntity& p_player) {
        if (!m_fighters.Matches(p_player)) CreateCommand<DropHoldable>(Role(), {}, p_player.Get<Id>().Value);
    }

private:
    const MatcherOf<In::Game> m_fighters = FIGHTERS;
};

/// Despite its name, this system only drops the weapon. The player keeps all weapons, and gets them back unchanged.
struct PlayerWeaponDestroyer : DrovSystem {
    static constexpr auto Whom = FIGHTERS.AllOf<CurrentWeapon, WeaponInventory>();

    void Update(GameEntity& p_player) {
        const GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), p_player);
        const auto* held = weapon ? weapon->TryGet<Templates::EntityTemplateInstance>() : nullptr;
        const auto& weapons = p_player.Get<WeaponInventory>().Weapons;
        const auto wanted = weapons.find(EWeaponType::Range);
        if (held && wanted != weapons.end() && held->Id != wanted->second.RuntimeKey())
            CreateCommand<DropHoldable>(Role(), {}, p_player.Get<Id>().Value);
    }
};

/// New weapons start with a full magazine.
struct WeaponResetOnKnockedOut : DrovSystem {
    static constexpr auto Whom = AllOf<Player, KnockedOut>();

    void Update(GameEntity& p_player) {
        for (GameEntity& tool : Game().Find<Indices::HoldableToolOwner>(p_player.Get<Id>().Value))
            if (tool.Has<WeaponRange>()) tool.Set<Destroyed>(true);
    }
};

}

SCHEDULED(Combat::Weapon::Input::EquipWeaponHandler)
SCHEDULED(Combat::Weapon::Input::WeaponSwapHandler)
SCHEDULED(Combat::Weapon::WeaponInventoryFiller)
SCHEDULED(Combat::Weapon::CurrentWeaponSetter)
SCHEDULED(Combat::Weapon::CurrentWeaponRemover)
SCHEDULED(Combat::Weapon::PlayerWeaponAutoEquipper)
SCHEDULED(Combat::Weapon::PlayerWeaponAutoReleaser)
SCHEDULED(Combat::Weapon::PlayerWeaponDestroyer)
SCHEDULED(Combat::Weapon::WeaponResetOnKnockedOut)
