// A strike hits the nearest enemy in a box ahead. The longer it was charged, the more damage it does. As with shots
// (Hitscan.cpp), a server tests the strikes of players in the past, and those of NPCs and bots in the present.
#include "core/collections/Historic.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/AIState.h"
#include "data/body/Physics.h"
#include "data/body/Transforms.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::Combat::Damages {

using Networking::Snapshots::Authority;

struct ChargedDamageHandler : DrovSystem {
    static constexpr auto Whom = AllOf<Weapon::WeaponAttack, Weapon::WeaponCharging, Weapon::WeaponCharge, Authority>()
                                     .NoneOf<FilteredCurrentDamageModifier>();

    void Update(GameEntity& p_weapon) {
        const auto& [minSeconds, maxSeconds, fullFactor, curve] = p_weapon.Get<Weapon::WeaponCharge>();
        const int64_t least = WeaponUtil::TicksOf(minSeconds), most = WeaponUtil::TicksOf(maxSeconds);
        const int64_t held = int64_t{TimeHelpers::Now(Role())} - p_weapon.Get<Weapon::WeaponCharging>().StartTick;
        if (held >= least) {
            const float charge =
                static_cast<float>(held - least) / static_cast<float>(std::max<int64_t>(most - least, 1));
            const float bonus = Clamp(curve ? curve->Evaluate(charge) : charge, 0, 1);
            p_weapon.Add<FilteredCurrentDamageModifier>({(fullFactor - 1) * bonus + 1});
        }
        p_weapon.Remove<Weapon::WeaponCharging>();
    }
};

}

namespace Drovix::Combat::Weapon {

using namespace WorldTransformComputer;
using Networking::Snapshots::Authority;

struct AMeleeAttackHandler : DrovSystem {
    static constexpr auto Whom = AllOf<Holdables::HoldableOwner, WeaponAttack, WeaponMelee, WeaponDamage, Authority>();

    bool IsReady() { return Config().HasUnique<WeaponConfigComponent>(); }

protected:
    void Strike(GameEntity& p_weapon, const GameEntity& p_attacker, Vector3 p_feet) const {
        p_weapon.Replace<WeaponLastShoot>({TimeHelpers::Now(Role())});
        const Quaternion rotation = GetWorldRotation(&p_attacker);
        const float range = p_weapon.Get<WeaponMelee>().Range;
        const auto hits = DrovPhysics(Role()).BoxCastAll(
            p_feet + CombatUtility::GetEyesOffset(Role(), p_attacker), {range, range, 0.1f}, rotation * FORWARD,
            rotation, range, {Config().Unique<Physics::LayersConfigComponent>().AttackMask});
        for (const Engine::Hit& hit : hits) {
            const GameEntity* target = CombatUtility::TryGetTargetEntity(*hit.Collider);
            if (target == &p_attacker || !CombatUtility::CanBeDamaged(target)) continue;
            if (CombatUtility::AreOfOneFaction(p_attacker, *target)) continue;
            return CombatUtility::ApplyDamage(Role(), p_attacker.Get<Id>().Value, target->Get<Id>().Value,
                                              DamageOf(p_weapon, *target, hit.Point), hit.Point,
                                              GetWorldPosition(target) - p_feet);
        }
    }

private:
    static CombatUtility::HitDamage DamageOf(const GameEntity& p_weapon, const GameEntity& p_target, Vector3 p_point) {
        auto damage = CombatUtility::CalculateDamage(p_weapon.Get<WeaponDamage>(), p_target, p_point);
        if (const auto* charge = p_weapon.TryGet<Damages::FilteredCurrentDamageModifier>())
            damage.Value *= charge->Value;
        return damage;
    }
};

struct NpcMeleeAttackHandler : AMeleeAttackHandler {
    void Update(GameEntity& p_weapon) {
        const GameEntity* attacker = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (attacker && attacker->Has<AI::BehaviourTree>()) Strike(p_weapon, *attacker, GetWorldPosition(attacker));
    }
};

struct MeleeAttackHandler : AMeleeAttackHandler {
    void Update(GameEntity& p_weapon) {
        const GameEntity* attacker = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (attacker && !attacker->Has<AI::BehaviourTree>()) Strike(p_weapon, *attacker, PresentPositionOf(*attacker));
    }

private:
    /// At this moment the server has moved all entities back in time, also the attacker. But the attacker's client saw
    /// only the others there.
    Vector3 PresentPositionOf(const GameEntity& p_attacker) const {
        const auto* history = p_attacker.TryGet<Transforms::PositionBuffer>();
        if (!history || p_attacker.Is<Inactive>()) return GetWorldPosition(&p_attacker);
        const auto* parent = p_attacker.TryGet<Parent>();
        return LocalToWorld(parent ? Game().Find<Indices::Id>(parent->Id) : nullptr).Point(history->Buffer->Get(0));
    }
};

}

SCHEDULED(Combat::Damages::ChargedDamageHandler)
SCHEDULED(Combat::Weapon::NpcMeleeAttackHandler)
SCHEDULED(Combat::Weapon::MeleeAttackHandler)
