// A strike hits the nearest enemy in a box ahead. The longer it was charged, the more damage it does.
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Physics.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "gameplay/body/Rewind.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::Combat::Damages {

using Networking::Snapshots::Authority;

// Turns the time a strike was held into a damage factor on the weapon, which MeleeAttackHandler
// multiplies in. Weapons that already carry a factor are left out, so Add never meets an existing
// one.
struct ChargedDamageHandler : DrovSystem {
    static constexpr auto Whom = AllOf<Weapon::WeaponAttack, Weapon::WeaponCharging, Weapon::WeaponCharge, Authority>()
                                     .NoneOf<FilteredCurrentDamageModifier>();

    void Update(GameEntity& p_weapon) {
        const auto& [minSeconds, maxSeconds, fullFactor, curve] = p_weapon.Get<Weapon::WeaponCharge>();
        const int64_t least = WeaponUtil::TicksOf(minSeconds), most = WeaponUtil::TicksOf(maxSeconds);
        // Ticks are unsigned, so the difference is taken in 64 signed bits. A start at 103 seen at
        // tick 100 gives -3, not a huge charge.
        const int64_t held = int64_t{TimeHelpers::Now(Role())} - p_weapon.Get<Weapon::WeaponCharging>().StartTick;
        // A strike held for less than the minimum gets no factor and does its normal damage.
        if (held >= least) {
            // With limits of 10 and 30 ticks, a hold of 20 gives 10 / 20 = 0.5. The lower bound of
            // 1 prevents a division by zero when both limits are equal.
            const float charge =
                static_cast<float>(held - least) / static_cast<float>(std::max<int64_t>(most - least, 1));
            // Holding past the maximum gives a charge above 1, and a curve may leave the range as
            // well, so the result is clamped last.
            const float bonus = Clamp(curve ? curve->Evaluate(charge) : charge, 0, 1);
            // The factor grows from 1 to fullFactor: with a fullFactor of 3 and a bonus of 0.5 it
            // is 2.
            p_weapon.Add<FilteredCurrentDamageModifier>({(fullFactor - 1) * bonus + 1});
        }
        // The charge ends with the attack even if it was too short to count, or the next strike
        // would be measured from the old start.
        p_weapon.Remove<Weapon::WeaponCharging>();
    }
};

}

namespace Drovix::Combat::Weapon {

using namespace WorldTransformComputer;
using Networking::Snapshots::Authority;

// Sweeps a box from the attacker's eyes and damages the first valid target among the hits. A
// strike that meets nothing still sets the time of the last attack.
struct MeleeAttackHandler : DrovSystem {
    static constexpr auto Whom = AllOf<Holdables::HoldableOwner, WeaponAttack, WeaponMelee, WeaponDamage, Authority>();

    bool IsReady() { return Config().HasUnique<WeaponConfigComponent>(); }

    void Update(GameEntity& p_weapon) {
        const GameEntity* attacker = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (!attacker) return;
        p_weapon.Replace<WeaponLastShoot>({TimeHelpers::Now(Role())});
        const Vector3 feet = GetWorldPosition(attacker), eyes = feet + CombatUtility::GetEyesOffset(Role(), *attacker);
        const Quaternion rotation = GetWorldRotation(attacker);
        const float range = p_weapon.Get<WeaponMelee>().Range;
        // This object must keep its name and live until the method ends: the box cast and the
        // Reaches tests below depend on the past it sets up. Its line is twice the range, longer
        // than the sweep.
        const Transforms::SeenByAttacker past(Role(), *attacker,
                                              Transforms::AgeSeenBy(Role(), *attacker, Transforms::EAim::AtPicture),
                                              eyes, eyes + rotation * FORWARD * (2 * range));
        // The box is thin along the view, and its depth comes from the sweep: with a range of 2 it
        // moves 2 units forward.
        const auto hits =
            DrovPhysics(Role()).BoxCastAll(eyes, {range, range, 0.1f}, rotation * FORWARD, rotation, range,
                                           {Config().Unique<Physics::LayersConfigComponent>().AttackMask});
        for (const Engine::Hit& hit : hits) {
            const GameEntity* target = CombatUtility::TryGetTargetEntity(*hit.Collider);
            // CanBeDamaged takes the bare pointer and must come first, because the next call
            // dereferences it. Unfit targets are skipped, so a friend in front doesn't use up the
            // strike.
            if (!CombatUtility::CanBeDamaged(target) || CombatUtility::IgnoreCollision(*attacker, *target)) continue;
            if (!CombatUtility::Reaches(Role(), eyes, *target, *hit.Collider)) continue;
            // Returning here limits a strike to one target, so the order of the hits decides who
            // is struck. The direction runs from feet to feet, so the height of the eyes doesn't
            // tilt it.
            return CombatUtility::ApplyDamage(Role(), attacker->Get<Id>().Value, target->Get<Id>().Value,
                                              DamageOf(p_weapon, *target, hit.Point), hit.Point,
                                              GetWorldPosition(target) - feet);
        }
    }

private:
    static CombatUtility::HitDamage DamageOf(const GameEntity& p_weapon, const GameEntity& p_target, Vector3 p_point) {
        auto damage = CombatUtility::CalculateDamage(p_weapon.Get<WeaponDamage>(), p_target, p_point);
        // The factor is missing for an uncharged strike, which then keeps the calculated damage.
        // With a factor of 2, 40 becomes 80.
        if (const auto* charge = p_weapon.TryGet<Damages::FilteredCurrentDamageModifier>())
            damage.Value *= charge->Value;
        return damage;
    }
};

}

SCHEDULED(Combat::Damages::ChargedDamageHandler)
SCHEDULED(Combat::Weapon::MeleeAttackHandler)
