// Shots in the magazine, and whole magazines in store. A weapon without a store reloads without limit.
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Controls.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/weapons/WeaponHandler.h"

namespace Drovix::Combat::Weapon {

using Holdables::HoldableOwner;
using Networking::Snapshots::Authority;

// Stops at 0, because an unsigned count would wrap round to 255.
static uint8_t OneLess(uint8_t p_count) { return p_count > 0 ? p_count - 1 : 0; }

// Asked twice for each reload: when it starts, and again when the new magazine goes in.
static bool HasSpareMagazine(const GameEntity& p_weapon) {
    return !p_weapon.Has<WeaponAmmoStorage>() || p_weapon.Get<WeaponAmmoStorage>().Current > 0;
}

// The weapon must have WeaponReloading. The applier and the cleanup share this test, so that they
// agree on the tick in which a reload ends.
static bool IsReloadOver(Contexts& p_role, const GameEntity& p_weapon) {
    return TimeHelpers::Now(p_role) >= p_weapon.Get<WeaponReloading>().EndTick;
}

namespace Input {

struct ReloadHandler : AWeaponHandler<Reload> {
    void Handle(const Reload& p_reload, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        // Only logs. The base class drops the input of an unarmed player anyway, and a frozen
        // player is no reason for a message.
        if (!player.Is<Controls::Frozen>() && !player.Has<CurrentWeapon>())
            JDebug::Log(Format("Player [%u] reload without having a Current Weapon", player.Get<Id>().Value));
        // The qualified name calls the base version, which finds the weapon and passes it to
        // HandleFor. Without it, this method would call itself endlessly.
        AWeaponHandler::Handle(p_reload, p_command);
    }

    void HandleFor(GameEntity& p_weapon, const Reload&) override {
        const auto* magazine = p_weapon.TryGet<WeaponMagazine>();
        const auto* capacity = p_weapon.TryGet<WeaponMagazineCapacity>();
        if (!magazine || !capacity || magazine->Current == capacity->Value) return;
        // A repeated input during a reload must not move its end further away.
        if (p_weapon.Has<WeaponReloading>() || !HasSpareMagazine(p_weapon)) return;
        const auto* duration = p_weapon.TryGet<WeaponReloadDuration>();
        // Without a configured duration the reload takes one tick. At tick 100 it ends at 101, or
        // at 140 with a duration of 40 ticks.
        p_weapon.Add<WeaponReloading>({TimeHelpers::Now(Role()) + (duration ? duration->Value.Ticks : 1)});
    }
};

/// Only the server itself creates this command: no client may send it.
struct RefillAmmosHandler : AWeaponHandler<RefillAmmos> {
    // Fills the store to its maximum and leaves the magazine alone. With a maximum of 5, a weapon
    // starts with 4 in store but has 5 after a refill.
    void HandleFor(GameEntity& p_weapon, const RefillAmmos&) override {
        if (p_weapon.Has<WeaponMaxAmmoStorage>() && p_weapon.Has<WeaponAmmoStorage>())
            p_weapon.Replace<WeaponAmmoStorage>({p_weapon.Get<WeaponMaxAmmoStorage>().Value});
    }
};

}

// Matches only while there is no magazine, so a count that already exists is never overwritten.
struct MagazineInitializer : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponMagazineCapacity>().NoneOf<WeaponMagazine>();
    void Update(GameEntity& p_weapon) { p_weapon.Add<WeaponMagazine>({p_weapon.Get<WeaponMagazineCapacity>().Value}); }
};

/// At the start, the magazine in the weapon counts as one of the stored ones.
struct WeaponAmmoStorageInitializer : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponMaxAmmoStorage, HoldableOwner, Authority>().NoneOf<WeaponAmmoStorage>();
    void Update(GameEntity& p_weapon) {
        p_weapon.Add<WeaponAmmoStorage>({OneLess(p_weapon.Get<WeaponMaxAmmoStorage>().Value)});
    }
};

struct MagazineReloadApplier : DrovSystem {
    static constexpr auto Whom =
        AllOf<WeaponReloading, WeaponMagazine, WeaponMagazineCapacity, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        // OneLess stops at 0, so without the second test an empty store would still give a full
        // magazine.
        if (!IsReloadOver(Role(), p_weapon) || !HasSpareMagazine(p_weapon)) return;
        // Shots left in the old magazine are lost: 7 of 30 with 2 magazines in store become 30 of
        // 30 with 1 in store.
        p_weapon.Replace<WeaponMagazine>({p_weapon.Get<WeaponMagazineCapacity>().Value});
        if (const auto* store = p_weapon.TryGet<WeaponAmmoStorage>())
            p_weapon.Replace<WeaponAmmoStorage>({OneLess(store->Current)});
    }
};

// If the mark stayed after the end of the reload, MagazineReloadApplier would take another
// magazine at its next update. This matcher doesn't ask for HoldableOwner, so a reload also ends
// on a weapon without an owner, but then brings no new magazine.
struct MagazineReloadCleanup : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponReloading, Authority>();
    void Cleanup(GameEntity& p_weapon) {
        if (IsReloadOver(Role(), p_weapon)) p_weapon.Remove<WeaponReloading>();
    }
};

// Takes one shot per update while WeaponAttack is present, however many hits the attack makes.
struct MagazineConsumer : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponMagazine, WeaponAttack, Authority>();
    void Update(GameEntity& p_weapon) {
        p_weapon.Replace<WeaponMagazine>({OneLess(p_weapon.Get<WeaponMagazine>().Current)});
    }
};

// A cancelled reload costs nothing, because the store is reduced only when the reload is complete.
struct WeaponReloadingCanceller : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponReloading, HoldableOwner>();

    void Update(GameEntity& p_weapon) {
        using namespace Damages;
        const GameEntity* holder = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        // A holder without Health isn't judged by Alive, and goes on reloading.
        if (holder && holder->Has<Health>() && (holder->Has<KnockedOut>() || !holder->Is<Alive>()))
            p_weapon.Remove<WeaponReloading>();
    }
};

}

SCHEDULED(Combat::Weapon::Input::ReloadHandler)
SCHEDULED(Combat::Weapon::Input::RefillAmmosHandler)
SCHEDULED(Combat::Weapon::MagazineInitializer)
SCHEDULED(Combat::Weapon::WeaponAmmoStorageInitializer)
SCHEDULED(Combat::Weapon::MagazineReloadApplier)
SCHEDULED(Combat::Weapon::MagazineReloadCleanup)
SCHEDULED(Combat::Weapon::MagazineConsumer)
SCHEDULED(Combat::Weapon::WeaponReloadingCanceller)
