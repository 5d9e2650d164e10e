// A range weapon in focus aims. These systems decide when it shoots, and apply its recoil.
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/weapons/WeaponHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Combat::Weapon {

using Holdables::HoldableInFocus;
using Holdables::HoldableOwner;
using Networking::Snapshots::Authority;

/// For a short time, the aim turns towards a target near the centre.
static void StartAimAssist(Contexts& p_role, GameEntity& p_weapon) {
    // The stored tick lies in the future: at tick 100 with a delay of 5 it is 105, and
    // AutoAttackAimAssist waits for it. A second call starts the wait again. Weapons without these
    // settings get no assist.
    if (const auto* settings = p_weapon.TryGet<AutoAttack::AutoAttackSettings>())
        p_weapon.Replace<AimAssistStart>({TimeHelpers::Now(p_role) + settings->AimAssistDelay.Ticks});
}

namespace Input {

/// This is a setting, so a frozen player may change it too.
struct SwitchShootModeHandler : CommandHandler<SwitchShootMode, {.NeedCommandTarget = true}> {
    void Handle(const SwitchShootMode& p_switch, const Command& p_command) override {
        GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), p_command.Target());
        // The mode comes with the command, so a number above Hold is possible. It is ignored, and
        // the weapon keeps its mode.
        if (weapon && p_switch.ShootMode <= ERangeWeaponShootMode::Hold)
            weapon->Replace<WeaponRangeShootMode>({p_switch.ShootMode});
    }
};

struct WeaponRangeChargingHandler : AWeaponHandler<WeaponRangeCharging> {
    void HandleFor(GameEntity& p_weapon, const WeaponRangeCharging&) override {
        // Marks the weapon as drawn. WeaponRangeShootModeHandler stops asking for a draw once it
        // sees this, and Input::AttackHandler clears it.
        p_weapon.Set<WeaponRangeWaitingRelease>(true);
        StartAimAssist(Role(), p_weapon);
    }
};

struct CancelWeaponRangeChargingHandler : AWeaponHandler<CancelWeaponRangeCharging> {
    void HandleFor(GameEntity& p_weapon, const CancelWeaponRangeCharging&) override {
        // This must be cleared along with the focus. If the aim ended while the weapon still
        // counted as drawn, Release mode would take that for letting go and request the attack
        // that was just cancelled.
        p_weapon.Set<WeaponRangeWaitingRelease>(false);
        p_weapon.Set<HoldableInFocus>(false);
        p_weapon.TryRemove<WeaponCharging>();
    }
};

}

struct WeaponRangeInFocusUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponRange, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        // Nothing is done unless the focus has changed, so the start tick stays that of the first
        // moment in focus. HasHeldLongEnough measures from it.
        if (p_weapon.Is<HoldableInFocus>() == p_weapon.Has<WeaponRangeInFocus>()) return;
        if (!Holdables::HoldableUtil::GetHolder(Game(), p_weapon)) return;
        if (p_weapon.Is<HoldableInFocus>()) {
            p_weapon.Add<WeaponRangeInFocus>({TimeHelpers::Now(Role())});
            StartAimAssist(Role(), p_weapon);
        } else {
            p_weapon.Remove<WeaponRangeInFocus>();
        }
    }
};

struct WeaponRangeAimingUpdater : DrovSystem {
    // HoldableOwner isn't asked for here, because Update must also reach a weapon that has just
    // lost its owner.
    static constexpr auto Whom = AllOf<WeaponRange, Authority>();

    void Update(GameEntity& p_weapon) {
        // A reload ends the aim though the focus remains, and the aim comes back by itself once
        // WeaponReloading is gone.
        p_weapon.Set<WeaponAiming>(p_weapon.Is<HoldableInFocus>() && !p_weapon.Has<WeaponReloading>());
        // If a drawn weapon is put away, it must not wait for its shot any longer: the request would fire the next
        // weapon in the hand.
        if (!p_weapon.Has<HoldableOwner>()) p_weapon.Set<WeaponRangeWaitingRelease>(false);
    }
};

/// Runs on the owner's client. It requests an attack in each tick, and the attack gate decides how often there is one.
struct WeaponRangeShootModeHandler : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponRange, WeaponRangeShootMode, Authority>();

    void Update(GameEntity& p_weapon) {
        const ERangeWeaponShootMode mode = p_weapon.Get<WeaponRangeShootMode>().ShootMode;
        const bool isAiming = p_weapon.Is<WeaponAiming>(), isDrawn = p_weapon.Is<WeaponRangeWaitingRelease>();
        if (mode == ERangeWeaponShootMode::Release) {
            // In Release mode, gaining the aim draws the weapon and losing it shoots. The draw is
            // requested in each tick until the handler has set the flag; the attack likewise,
            // until AttackHandler has cleared it.
            if (isAiming && !isDrawn) CreateInput<Input::WeaponRangeCharging>(Role());
            if (!isAiming && isDrawn) CreateInput<Input::Attack>(Role());
        } else if (mode == ERangeWeaponShootMode::Hold && isAiming && HasHeldLongEnough(p_weapon)) {
            CreateInput<Input::Attack>(Role());
        }
    }

private:
    bool HasHeldLongEnough(const GameEntity& p_weapon) const {
        const auto* focus = p_weapon.TryGet<WeaponRangeInFocus>();
        const auto* hold = p_weapon.TryGet<HoldAttackSettings>();
        // The sum is made in 64 bits, so it can't wrap round. The comparison is strict: with focus
        // since tick 100 and a delay of 10, the first request comes at tick 111.
        return focus && hold && !p_weapon.Is<WeaponCannotAttack>() &&
               int64_t{focus->StartTick} + hold->Delay.Ticks < TimeHelpers::Now(Role());
    }
};

struct WeaponRecoilSpawner : DrovSystem {
    // An attack during a running recoil doesn't restart it, since a weapon with ActiveRecoil is
    // left out.
    static constexpr auto Whom = AllOf<WeaponAttack, WeaponRecoil, Authority>().NoneOf<ActiveRecoil>();
    void Update(GameEntity& p_weapon) {
        p_weapon.Add<ActiveRecoil>({TimeHelpers::Now(Role()), p_weapon.Get<WeaponRecoil>().Duration});
    }
};

/// The curve gives the step of each tick, and its end counts twice. A recoil whose steps add up to 0 leaves the aim
/// where it was.
struct WeaponRecoilApplier : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableOwner, WeaponRecoil, ActiveRecoil, Authority>();

    void Update(GameEntity& p_weapon) {
        const WeaponRecoil& recoil = p_weapon.Get<WeaponRecoil>();
        const auto [start, duration] = p_weapon.Get<ActiveRecoil>();
        if (!recoil.Curve) return;
        const auto elapsed = static_cast<float>(Times::Duration::Between(start, TimeHelpers::Now(Role())).Ticks);
        // A duration of 0 counts as one tick, which avoids a division by zero. With start 100 and
        // duration 10, tick 105 reads the curve at 0.5, and later ticks than 110 stay at 1.
        const float time = Clamp(elapsed / static_cast<float>(std::max(duration.Ticks, 1)), 0, 1);
        const float angle = recoil.Curve->Evaluate(time) * recoil.MaxAngle;
        if (angle == 0) return;
        const uint32_t owner = p_weapon.Get<HoldableOwner>().OwnerId;
        // The recoil tilts the head if the owner has one, or else the owner itself. The rotation
        // is relative to the present one, so the player can go on aiming meanwhile.
        const GameEntity* head = Game().Find<Indices::PlayerHead>(owner);
        CreateCommand<Transforms::Rotate>(Role(), {Quaternion::FromEuler({angle, 0, 0}), ESpace::Self},
                                          head ? head->Get<Id>().Value : owner);
    }
};

struct WeaponRecoilDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<ActiveRecoil, Authority>();

    void Update(GameEntity& p_weapon) {
        const auto [start, duration] = p_weapon.Get<ActiveRecoil>();
        // With start 100 and duration 10 the recoil goes at tick 111, not at 110.
        // WeaponRecoilApplier therefore has to run first in a tick to read the end of the curve at
        // both.
        if (int64_t{start} + duration.Ticks < TimeHelpers::Now(Role())) p_weapon.Remove<ActiveRecoil>();
    }
};

}

SCHEDULED(Combat::Weapon::Input::SwitchShootModeHandler)
SCHEDULED(Combat::Weapon::Input::WeaponRangeChargingHandler)
SCHEDULED(Combat::Weapon::Input::CancelWeaponRangeChargingHandler)
SCHEDULED(Combat::Weapon::WeaponRangeInFocusUpdater)
SCHEDULED(Combat::Weapon::WeaponRangeAimingUpdater)
SCHEDULED(Combat::Weapon::WeaponRangeShootModeHandler)
SCHEDULED(Combat::Weapon::WeaponRecoilSpawner)
SCHEDULED(Combat::Weapon::WeaponRecoilApplier)
SCHEDULED(Combat::Weapon::WeaponRecoilDestroyer)
