// Turns a request into `WeaponAttack`, the flag that starts every kind of attack. The flag stays until the next tick
// begins, so that snapshots and views see it.
#include "data/combat/AttackGate.h"

#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/weapons/WeaponHandler.h"

namespace Drovix::Combat::Weapon {

using Holdables::HoldableUnusable;
using Networking::Snapshots::Authority;

// CheckerValidator visits just the weapons with a request, so without this removal the flag of one
// attack would stay set and count as further attacks.
struct AttackCleanup : AComponentRemover<GameEntity, WeaponAttack> {
    static constexpr auto Whom = AllOf<WeaponAttack, Authority>();
};

struct FilteredCurrentDamageCleanup : DrovSystem {
    static constexpr auto Whom = AllOf<Damages::FilteredCurrentDamageModifier, Authority>();
    void Cleanup(GameEntity& p_weapon) { p_weapon.Remove<Damages::FilteredCurrentDamageModifier>(); }
};

struct WeaponInCooldownUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponAttackFrequency, Authority>();

    void Update(GameEntity& p_weapon) {
        // The flag is worked out anew in each update, so no other step has to end a cool-down.
        // CooldownChecker and the setter for the button both rely on it.
        p_weapon.Set<WeaponInCooldown>(WeaponUtil::IsCoolingDown(p_weapon, TimeHelpers::Now(Role())));
    }
};

namespace Input {

struct ChargingHandler : AWeaponHandler<Charging> {
    void HandleFor(GameEntity& p_weapon, const Charging&) override {
        // Repeated inputs keep the first start tick, so a charge isn't set back while the button
        // is held.
        if (!p_weapon.Has<WeaponCharging>() && !p_weapon.Is<WeaponAttack>() && !p_weapon.Is<WeaponCannotAttack>())
            p_weapon.Add<WeaponCharging>({TimeHelpers::Now(Role())});
    }
};

struct AttackHandler : AWeaponHandler<Attack> {
    /// A player's client may still hold the previous weapon for a moment. Its trigger must not throw a grenade that
    /// nobody has aimed.
    void Handle(const Attack& p_attack, const Command& p_command) override {
        const GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), p_command.Target());
        // Only a command with a Source is refused. One without it goes on to the base class even
        // if the weapon must be drawn.
        if (p_command.Source && weapon && WeaponUtil::MustBeDrawn(*weapon)) return;
        AWeaponHandler::Handle(p_attack, p_command);
    }
    void HandleFor(GameEntity& p_weapon, const Attack&) override {
        // Several requests before the next check merge into this one flag, and so into one attack
        // at most.
        p_weapon.Set<WeaponTryAttack>(true);
        // Without this, a weapon in Release mode would still count as drawn after its shot, and
        // the client would request another in each tick.
        p_weapon.Set<WeaponRangeWaitingRelease>(false);
    }
};

}

struct MagazineChecker : DrovSystem {
    // Leaving out weapons that are already refused is essential: Update also writes false, and
    // would wipe out the refusal of another checker.
    static constexpr auto Whom = AllOf<WeaponTryAttack, WeaponMagazine, Authority>().NoneOf<WeaponCannotAttack>();
    void Update(GameEntity& p_weapon) { p_weapon.Set<WeaponCannotAttack>(p_weapon.Get<WeaponMagazine>().Current == 0); }
};

struct CooldownChecker : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponTryAttack, WeaponInCooldown>().NoneOf<WeaponCannotAttack>();
    void Update(GameEntity& p_weapon) { p_weapon.Set<WeaponCannotAttack>(true); }
};

struct WeaponReloadingChecker : DrovSystem {
    // A reload blocks the attack even if there are rounds left in the magazine.
    static constexpr auto Whom = AllOf<WeaponTryAttack, WeaponReloading, Authority>().NoneOf<WeaponCannotAttack>();
    void Update(GameEntity& p_weapon) { p_weapon.Set<WeaponCannotAttack>(true); }
};

struct CheckerValidator : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponTryAttack, Authority>();

    void Update(GameEntity& p_weapon) {
        // All checkers must have run by now. A refused request is dropped, not kept for later. The
        // refusal is cleared as well, because a leftover one would block ChargingHandler and the
        // Hold mode.
        p_weapon.Set<WeaponAttack>(!p_weapon.Is<WeaponCannotAttack>());
        p_weapon.Set<WeaponTryAttack>(false);
        p_weapon.Set<WeaponCannotAttack>(false);
    }
};

struct WeaponUnusableDuringCooldownSetter : DrovSystem {
    /// In seconds. Shorter cool-downs are not shown, because the button would flicker.
    static constexpr float LONGEST_UNSHOWN_COOLDOWN = 0.2f;
    static constexpr auto Whom = AllOf<WeaponInCooldown, WeaponAttackFrequency, Authority>().NoneOf<HoldableUnusable>();

    void Update(GameEntity& p_weapon) {
        // A value of 0.1 leaves the button usable, while CooldownChecker still refuses attacks;
        // 0.5 disables it. Exactly 0.2 isn't shown either.
        p_weapon.Set<HoldableUnusable>(p_weapon.Get<WeaponAttackFrequency>().Value > LONGEST_UNSHOWN_COOLDOWN);
    }
};

struct WeaponUnusableDuringReloadSetter : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponReloading, Authority>().NoneOf<HoldableUnusable>();
    void Update(GameEntity& p_weapon) { p_weapon.Set<HoldableUnusable>(true); }
};

struct WeaponRangeUnusableRemover : AComponentRemover<GameEntity, HoldableUnusable> {
    // Both reasons must be gone: a reload that ends during a cool-down doesn't free the weapon
    // yet.
    static constexpr auto Whom =
        AllOf<WeaponRange, HoldableUnusable, Authority>().NoneOf<WeaponInCooldown, WeaponReloading>();
};

}

// The checkers have to run after AttackHandler, which sets WeaponTryAttack, and before
// CheckerValidator, which clears it.
SCHEDULED(Combat::Weapon::AttackCleanup)
SCHEDULED(Combat::Weapon::FilteredCurrentDamageCleanup)
SCHEDULED(Combat::Weapon::WeaponInCooldownUpdater)
SCHEDULED(Combat::Weapon::Input::ChargingHandler)
SCHEDULED(Combat::Weapon::Input::AttackHandler)
SCHEDULED(Combat::Weapon::MagazineChecker)
SCHEDULED(Combat::Weapon::CooldownChecker)
SCHEDULED(Combat::Weapon::WeaponReloadingChecker)
SCHEDULED(Combat::Weapon::CheckerValidator)
SCHEDULED(Combat::Weapon::WeaponUnusableDuringCooldownSetter)
SCHEDULED(Combat::Weapon::WeaponUnusableDuringReloadSetter)
SCHEDULED(Combat::Weapon::WeaponRangeUnusableRemover)
