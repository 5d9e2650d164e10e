// Tasks for fighting, and for the time after a fight.
#include "data/ai/AIState.h"
#include "data/avatars/Animation.h"
#include "data/body/TransformCommands.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/combat/Revive.h"
#include "data/world/Spawning.h"
#include "gameplay/ai/bots/PlayerBotUtility.h"
#include "gameplay/ai/tasks/TaskBases.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::AI::Tasks {
namespace {

namespace Weapon = Combat::Weapon;
using Combat::Damages::DamageTaken;
using Combat::Damages::KnockedOut;
using Holdables::Inputs::ToggleHoldableFocus;

// Lets behaviour trees act through the agent by sending commands and by passing values on in
// parameters. Tasks that take time send their command in OnExecute and then watch the agent's or
// weapon's components in OnUpdate until EndAction reports success or failure. Instant tasks do
// their work in Act and return the result at once. Targets, ranges and positions that one task
// stores in a bound parameter can be read by a later one. AddCombatTasks puts all of them into the
// table.
struct Charge : CommandTask<Weapon::Input::Charging> {};
FIELDS(Charge)
struct UnequipWeapon : CommandTask<Holdables::Inputs::DropHoldable> {};
FIELDS(UnequipWeapon)
struct EnterFear : CommandTask<Fear, Fear{true}> {};
FIELDS(EnterFear)
struct ExitFear : CommandTask<Fear, Fear{false}> {};
FIELDS(ExitFear)
struct Respawn : CommandTask<Episodes::Spawning::Inputs::Respawn> {};
FIELDS(Respawn)

struct Attack : DelayedActionTaskEntity {
    Parameter<float> MinOffsetAngle, MaxOffsetAngle;
    EntityParameter TargetEntity;
    Parameter<float> LateralMovementMissChance;  ///< percent
    Parameter<float> LateralMovementThreshold;

    uint32_t DelayDuration() const override { return 1; }
    void Execute() override {
        // The scatter needs both bounds; with one of them unbound the agent's aim stays as it is.
        if (MinOffsetAngle.IsBound() && MaxOffsetAngle.IsBound())
            Send<Transforms::Rotate>({RandomScatter(*MinOffsetAngle, *MaxOffsetAngle)});
        // DoesTargetDodge must come first, because it checks that the miss chance is bound before
        // it is read here. A chance of 30 becomes 0.3, so about three in ten attacks on a dodging
        // target are turned by 10 to one side or the other.
        if (DoesTargetDodge() && Random::Fraction() < *LateralMovementMissChance * 0.01f)
            Send<Transforms::Rotate>({Quaternion::FromEuler({0, Random::Fraction() > 0.5f ? 10.f : -10.f, 0})});
        Send<Weapon::Input::Attack>();
    }

private:
    bool DoesTargetDodge() {
        const auto* motion = *TargetEntity ? TargetEntity->Get()->TryGet<Animations::Motion>() : nullptr;
        // The absolute value makes a move to the left count like one to the right. Without a
        // target, or without Motion on it, motion is null and the target doesn't count as dodging.
        return LateralMovementMissChance.IsBound() && LateralMovementThreshold.IsBound() && motion &&
               std::abs(motion->Value.X) > *LateralMovementThreshold;
    }
};
FIELDS(Attack, MinOffsetAngle, MaxOffsetAngle, TargetEntity, LateralMovementMissChance, LateralMovementThreshold)

struct Block : ActionTaskEntity {
    float Time = 1;
    void OnExecute() override { Send<Weapon::Input::Blocking>({true}); }
    void OnUpdate() override {
        if (ElapsedTime() > Time) EndAction();
    }
    // Takes back the block that OnExecute raised. OnUpdate merely ends the action when the time is
    // over.
    void OnStop() override { Send<Weapon::Input::Blocking>({false}); }
};
FIELDS(Block, Time)

struct SetBlock : InstantTask {
    bool Blocking = true;
    bool Act() override {
        // Unlike Block, this has no time limit and doesn't take the block back. A tree that sets
        // it must send false later.
        Send<Weapon::Input::Blocking>({Blocking});
        return true;
    }
};
FIELDS(SetBlock, Blocking)

struct EquipWeapon : ActionTaskEntity {
    Parameter<Weapon::EWeaponType> weaponType = Weapon::EWeaponType::Any;
    void OnExecute() override {
        if (!Holds(*weaponType)) Send<Weapon::Input::EquipWeapon>({*weaponType});
    }
    void OnUpdate() override {
        // The action goes on until the weapon is in hand, with no time limit of its own. If it was
        // there from the start, no command is sent and the first update ends the action.
        if (Holds(*weaponType)) EndAction();
    }
};
FIELDS(EquipWeapon, weaponType)

class Reload : public ActionTaskEntity {
    void OnExecute() override {
        Send<Weapon::Input::Reload>();
        // The same task can run again, so the mark of an earlier reload must not count for this
        // one.
        m_hasBegun = false;
    }
    // Succeeds when WeaponReloading has been seen and is gone again. Losing the weapon on the way
    // is a failure.
    void OnUpdate() override {
        const GameEntity* weapon = HeldWeapon();
        if (!weapon)
            EndAction(false);
        else if (weapon->Has<Weapon::WeaponReloading>())
            m_hasBegun = true;
        else if (m_hasBegun)
            EndAction();
    }

    // Tells "not yet reloading" from "done reloading", since the weapon lacks WeaponReloading in
    // both cases. Without it, an update before the reload starts would end the action as a
    // success.
    bool m_hasBegun = false;
};
FIELDS(Reload)

struct SetAiming : ActionTaskEntity {
    bool Aim = false;
    void OnExecute() override {
        // The command toggles, so sending it when the aim is already right would undo it.
        if (IsWrong()) Send<ToggleHoldableFocus>();
    }
    void OnUpdate() override {
        // Without a weapon nothing is wrong, so the action ends here too: as a failure if the
        // agent should aim, as a success if it should not.
        if (!IsWrong()) EndAction(HeldWeapon() || !Aim);
    }
    bool IsWrong() const { return HeldWeapon() && HeldWeapon()->Is<Weapon::WeaponAiming>() != Aim; }
};
FIELDS(SetAiming, Aim)

struct ToggleAiming : InstantTask {
    bool Act() override {
        if (!Holdables::HoldableUtil::GetHeldItem(Game(), Entity())) return false;
        Send<ToggleHoldableFocus>();
        return true;
    }
};
FIELDS(ToggleAiming)

struct SaveWeaponRange : InstantTask {
    float Ratio = 1;
    Parameter<float> WeaponRange;
    bool Act() override {
        // A reach of 20 with a Ratio of 0.8 stores 16. Without a weapon the parameter keeps its
        // old value and the task fails.
        if (HeldWeapon()) *WeaponRange = ReachOf(*HeldWeapon()) * Ratio;
        return HeldWeapon();
    }
};
FIELDS(SaveWeaponRange, Ratio, WeaponRange)

/// Waits until the agent has a weapon.
struct SetWeaponRange : ActionTaskEntity {
    Parameter<float> ShootingRange;
    void OnUpdate() override {
        // Returning without EndAction keeps the task running. Once CurrentWeapon is there, a
        // missing weapon, range or parameter is a failure and not a reason to wait.
        if (!Entity().Has<Weapon::CurrentWeapon>()) return;
        GameEntity* weapon = HeldWeapon();
        if (!weapon || !weapon->Has<Weapon::WeaponRange>() || !ShootingRange.IsBound()) return EndAction(false);
        weapon->Change<Weapon::WeaponRange>([&](auto& p_range) { p_range.Range = *ShootingRange; });
        EndAction();
    }
};
FIELDS(SetWeaponRange, ShootingRange)

struct GetTargetInCombatRange : InstantTask {
    Parameter<Combat::ETargetSearchPriority> TargetPriority;
    Parameter<float> Range;
    EntityParameter Result;
    bool Act() override {
        *Result = HandleOf(PlayerBotUtility::GetClosestEntityInRange(Role(), Entity(), *TargetPriority, *Range));
        // Succeeds whatever the search gives, so the tree has to test Result.
        // SearchTargetInCombatRange makes the same search but fails when nothing is found.
        return true;
    }
};
FIELDS(GetTargetInCombatRange, TargetPriority, Range, Result)

struct GetTargetAndSaveIt : InstantTask {
    EntityParameter Target;
    bool Act() override {
        // Without an aggro target the task fails and Target keeps what it held before.
        if (AggroTarget()) *Target = *AggroTarget();
        return AggroTarget();
    }
};
FIELDS(GetTargetAndSaveIt, Target)

/// A tree begins again when its server has restarted. Then the agent keeps its home, however far away it is.
struct SaveSpawnPosition : InstantTask {
    Parameter<Vector3> SpawnPosition;
    bool Act() override {
        // The stored home must be read before the next line writes. On the first run there is
        // none, and the parameter's own value becomes the home; later runs write the same home
        // back.
        if (const auto* home = Entity().TryGet<AI::SpawnPosition>()) *SpawnPosition = home->Value;
        Entity().Replace<AI::SpawnPosition>({*SpawnPosition});
        return true;
    }
};
FIELDS(SaveSpawnPosition, SpawnPosition)

/// Stores the direction from which the damage came.
struct SaveCurrentDamageDirection : InstantTask {
    Parameter<Vector3> DamageDirection;
    bool Act() override {
        const auto* hit = Entity().TryGet<DamageTaken>();
        if (hit) *DamageDirection = -hit->Direction;
        return hit;
    }
};
FIELDS(SaveCurrentDamageDirection, DamageDirection)

struct SaveCurrentDamageInstigator : InstantTask {
    EntityParameter Instigator;
    bool Act() override {
        const auto* hit = Entity().TryGet<DamageTaken>();
        // The instigator may be gone by now. The parameter is then overwritten with an empty
        // handle and the task fails.
        if (hit) *Instigator = HandleOf(Game().Find<Indices::Id>(hit->InstigatorRef));
        return hit && *Instigator;
    }
};
FIELDS(SaveCurrentDamageInstigator, Instigator)

struct Revive : ActionTaskEntity {
    EntityParameter TargetAlly;
    void OnExecute() override {
        const GameEntity* ally = TargetAlly->Get();
        if (!ally || !ally->Has<KnockedOut>() || !MayRevive(*ally)) EndAction(false);
    }
    void OnUpdate() override {
        const GameEntity* ally = TargetAlly->Get();
        if (!ally) return EndAction(false);
        if (!ally->Has<KnockedOut>()) EndAction();
        Send<Combat::Revive::Inputs::Revive>({ally->Get<Id>().Value});
        // Reviving may take a moment to appear on the agent, so its absence counts as a failure
        // only after the first second.
        if (ElapsedTime() > 1 && !Entity().Has<Combat::Revive::Reviving>()) EndAction(false);
    }
};
FIELDS(Revive, TargetAlly)

/// Waits for a random time from Seconds to MaxSeconds, or for Seconds if MaxSeconds is less. 0.01 waits until the next
/// tick.
struct Wait : ActionTaskEntity {
    Parameter<float> Seconds, MaxSeconds;
    // Drawn once per run, so that the updates compare with a fixed length. With 2 and 5 it lies
    // between them; with 2 and 0 it is 2.
    void OnExecute() override { m_length = *MaxSeconds > *Seconds ? Random::Float(*Seconds, *MaxSeconds) : *Seconds; }
    void OnUpdate() override {
        if (ElapsedTime() >= m_length) EndAction();
    }

private:
    float m_length = 0;
};
FIELDS(Wait, Seconds, MaxSeconds)

struct Chance : ConditionTaskEntity {
    Parameter<float> Percent;
    // Rolls anew at each check. With 25, a fraction of 0.2 gives 20 and passes, while 0.25 gives
    // 25 and doesn't.
    bool OnCheck() override { return Random::Fraction() * 100 < *Percent; }
};
FIELDS(Chance, Percent)

/// Gives the agent itself, for tasks that need a target.
struct GetSelf : InstantTask {
    EntityParameter Result;
    bool Act() override {
        *Result = Entity();
        return true;
    }
};
FIELDS(GetSelf, Result)

}

void AddCombatTasks(TaskTable& p_table) {
    // A task that isn't listed here doesn't get into the table, even if it has its FIELDS line.
    p_table.Add<Attack, Block, Charge, EnterFear, EquipWeapon, ExitFear, GetTargetAndSaveIt, GetTargetInCombatRange,
                Reload, Respawn, Revive, SaveCurrentDamageDirection, SaveCurrentDamageInstigator, SaveSpawnPosition,
                SaveWeaponRange, SetAiming, SetBlock, SetWeaponRange, ToggleAiming, UnequipWeapon, Wait, Chance,
                GetSelf>();
}

}
