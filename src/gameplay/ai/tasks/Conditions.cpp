// The conditions that behaviour trees can use.
#include "core/views/DrovPhysics.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Revive.h"
#include "data/meta/Loots.h"
#include "data/realm/Realms.h"
#include "data/world/Factions.h"
#include "gameplay/ai/aggro/AIMemory.h"
#include "gameplay/ai/arena/ArenaUtil.h"
#include "gameplay/ai/bots/PlayerBotUtility.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/ai/tasks/TaskBases.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::AI::Tasks {
namespace {

using namespace Combat::Damages;
using namespace Combat::Weapon;
using namespace Combat::CombatUtility;
using Engine::ECompare;
using Factions::FactionRef;
using Pathfinding::AgentDestination;

// Answers the yes-or-no questions of behaviour trees about the agent, its weapon, its target and
// its surroundings. Each condition computes its answer in OnCheck from the components of the
// moment; the small templates AgentHas, TargetHas and AnyNear cover the tests that differ in a
// component or a group. The Search conditions and a few others also write the entity they found
// into a parameter for later tasks. Conditions that look through many entities make their group at
// the first check and keep it. AddConditionTasks puts them all into the table.
template <class T>
class AgentHas : public ConditionTaskEntity {
    bool OnCheck() final { return Entity().Has<T>(); }
};

struct HasDestination : AgentHas<AgentDestination> {};
FIELDS(HasDestination)
struct IsBeingRevived : AgentHas<Combat::Revive::BeingRevived> {};
FIELDS(IsBeingRevived)
struct IsRegenerating : AgentHas<RegeneratingHealth> {};
FIELDS(IsRegenerating)
struct ReceiveDamage : AgentHas<DamageTaken> {};
FIELDS(ReceiveDamage)

/// Tests the target, or the agent itself if no target is bound.
template <class T>
struct TargetHas : ConditionTaskEntity {
    EntityParameter Target;
    bool OnCheck() final {
        // A target that is bound but gone gives false. The test doesn't fall back to the agent
        // then.
        const GameEntity* whom = Target.IsBound() ? Target->Get() : &Entity();
        return whom && whom->Has<T>();
    }
};

struct EntityIsFrozen : TargetHas<Controls::Frozen> {};
FIELDS(EntityIsFrozen, Target)
struct IsKnockedOut : TargetHas<KnockedOut> {};
FIELDS(IsKnockedOut, Target)

/// Tests the kind of an entity that a search has found, because a search takes another kind when the preferred one
/// isn't there.
struct IsOfKind : ConditionTaskEntity {
    EntityParameter Target;
    Combat::ETargetSearchPriority Kind{};
    bool OnCheck() override {
        using EKind = Combat::ETargetSearchPriority;
        const GameEntity* target = Target->Get();
        // Any accepts whatever the search has found, so here the answer is just whether there is a
        // target.
        if (!target || Kind == EKind::Any) return target;
        if (Kind == EKind::ArenaElements) return Arena::IsBuilding(*target);
        // What is left after Any, ArenaElements and Players is tested as a Soldier.
        return Kind == EKind::Players ? target->Is<Players::Player>() : target->Is<Soldier>();
    }
};
FIELDS(IsOfKind, Target, Kind)

struct EntityIsAlive : ConditionTaskEntity {
    EntityParameter Target;
    bool OnCheck() override { return *Target && Target->Get()->Is<Alive>(); }
};
FIELDS(EntityIsAlive, Target)

enum class Unit : uint8_t { Pourcent = 0, Absolute = 1 };
VALUES(Unit, Pourcent, Absolute)

struct HpTester : ConditionTaskEntity {
    ECompare Comparison = ECompare::Equal;
    Parameter<float> Value;
    Unit ValueUnit = Unit::Pourcent;
    bool OnCheck() override {
        // An agent without health fails with any comparison, even Less.
        if (!Entity().Has<CurrentHealth>()) return false;
        const float health = Entity().Get<CurrentHealth>().Value;
        // With 30 of 120 health, percent mode compares 25 and absolute mode compares 30. Health,
        // the maximum, is read in percent mode alone.
        return Compare(ValueUnit == Unit::Absolute ? health : health / Entity().Get<Health>().Value * 100, Comparison,
                       *Value);
    }
};
FIELDS(HpTester, Comparison, Value, ValueUnit)

/// True when the target has less health than the agent.
struct IsWeaker : ConditionTaskEntity {
    EntityParameter Target;
    bool OnCheck() override {
        const auto* theirs = *Target ? Target->Get()->TryGet<CurrentHealth>() : nullptr;
        const auto* own = Entity().TryGet<CurrentHealth>();
        // Equal health isn't weaker, and if either side has no CurrentHealth the answer is false.
        return theirs && own && theirs->Value < own->Value;
    }
};
FIELDS(IsWeaker, Target)

struct IsAvatarPose : ConditionTaskEntity {
    Parameter<Avatars::Animation::EPose> Pose;
    bool OnCheck() override {
        const auto* pose = Entity().TryGet<Avatars::Animation::AvatarPose>();
        return pose && pose->Current == *Pose;
    }
};
FIELDS(IsAvatarPose, Pose)

struct InExploration : ConditionTaskEntity {
    bool OnCheck() override {
        return EpisodeUtil::PhaseOf(Game()) == Episodes::EPhase::Exploration &&
               Entity().Is<Episodes::InExploration>() && Entity().Is<Realms::InRealm>();
    }
};
FIELDS(InExploration)

// Weapons.

struct HasCurrentWeapon : ConditionTaskEntity {
    Parameter<EWeaponType> weaponType = EWeaponType::Any;
    bool OnCheck() override { return Holds(*weaponType); }
};
FIELDS(HasCurrentWeapon, weaponType)

/// True when an attack would hit the target, or an enemy who stands in the same place.
struct CanAttack : ConditionTaskEntity {
    static constexpr float SAME_PLACE = 1;

    EntityParameter Target;
    bool OnCheck() override {
        const GameEntity *target = Target->Get(), *weapon = HeldWeapon();
        const WeaponRange* range = weapon ? Combat::WeaponUtil::GetWeaponRange(*weapon, Game()) : nullptr;
        if (!target || !range) return false;
        const Vector3 eyes = GetEyesWorldPosition(Role(), Entity());
        // The shot is aimed from the eyes at the target's body, whatever way the agent faces now.
        // So the answer is about range and obstruction, not about turning.
        const Vector3 direction = (GetBodyWorldPosition(Role(), *target) - eyes).Normalized();
        // The shot starts StartDistance in front of the eyes, as the weapon's range data say, and
        // not at the eyes themselves.
        const ShootInfo shot{eyes + direction * range->StartDistance, direction};
        const GameEntity* hit = CheckCollision(Role(), Entity(), shot, range->Range).Target;
        // If somebody else is hit, it counts when that one is less than SAME_PLACE from the target
        // and not of the agent's faction. An ally in the line of fire therefore gives false.
        return hit && (hit == target ||
                       (Distance(PlaceOf(hit), PlaceOf(target)) < SAME_PLACE && !AreOfOneFaction(*hit, Entity())));
    }
};
FIELDS(CanAttack, Target)

struct IsBlocking : ConditionTaskEntity {
    bool OnCheck() override { return Combat::WeaponUtil::IsBlocking(HeldWeapon()); }
};
FIELDS(IsBlocking)

struct IsCharging : ConditionTaskEntity {
    bool OnCheck() override { return HeldWeapon() && HeldWeapon()->Has<WeaponCharging>(); }
};
FIELDS(IsCharging)

struct IsInAttackCooldown : ConditionTaskEntity {
    bool OnCheck() override {
        const GameEntity* weapon = HeldWeapon();
        return weapon && Combat::WeaponUtil::IsCoolingDown(*weapon, TimeHelpers::Now(Role()));
    }
};
FIELDS(IsInAttackCooldown)

/// Also true during a reload, which fills the magazine only at its end.
struct IsMagazineLow : ConditionTaskEntity {
    float MostLeft = 0;  ///< the share of the magazine that may be left
    bool OnCheck() override {
        const GameEntity* weapon = HeldWeapon();
        // With MostLeft 0.25 and a capacity of 30 the limit is 7.5, so 7 rounds are low and 8
        // aren't. The default 0 accepts an empty magazine alone.
        return weapon && weapon->Has<WeaponMagazine>() && weapon->Has<WeaponMagazineCapacity>() &&
               weapon->Get<WeaponMagazine>().Current <= MostLeft * weapon->Get<WeaponMagazineCapacity>().Value;
    }
};
FIELDS(IsMagazineLow, MostLeft)

struct IsReloading : ConditionTaskEntity {
    bool OnCheck() override { return HeldWeapon() && HeldWeapon()->Has<WeaponReloading>(); }
};
FIELDS(IsReloading)

struct ShouldReload : ConditionTaskEntity {
    bool OnCheck() override {
        const GameEntity* weapon = HeldWeapon();
        // False while a reload runs, unlike IsMagazineLow, so a tree doesn't order a second reload
        // during the first.
        return weapon && weapon->Has<WeaponMagazine>() && weapon->Has<WeaponMagazineCapacity>() &&
               weapon->Get<WeaponMagazine>().Current == 0 && !weapon->Has<WeaponReloading>();
    }
};
FIELDS(ShouldReload)

struct TargetIsInWeaponRange : ConditionTaskEntity {
    EntityParameter Target;
    float RangeRatio = 1;
    bool OnCheck() override {
        const GameEntity *target = Target->Get(), *weapon = HeldWeapon();
        // A reach of 20 with a RangeRatio of 0.5 accepts targets up to and including 10 away.
        // Walls don't matter here; CanAttack tests those.
        return weapon && target && target->Has<Position>() &&
               Distance(Place(), PlaceOf(target)) <= ReachOf(*weapon) * RangeRatio;
    }
};
FIELDS(TargetIsInWeaponRange, Target, RangeRatio)

// Aggro.

struct CheckAIState : ConditionTaskEntity {
    Parameter<EAIState> State;
    bool OnCheck() override { return Entity().Has<AIState>() && Entity().Get<AIState>().State == *State; }
};
FIELDS(CheckAIState, State)

struct HasTarget : ConditionTaskEntity {
    bool StoreTarget = false;
    EntityParameter Target;
    bool OnCheck() override {
        GameEntity* target = AggroTarget();
        // Target is written only when asked for and found. Otherwise it keeps its old value, so a
        // false answer doesn't clear it.
        if (target && StoreTarget) *Target = *target;
        return target;
    }
};
FIELDS(HasTarget, StoreTarget, Target)

struct TargetAlive : ConditionTaskEntity {
    bool OnCheck() override { return AggroTarget() && AggroTarget()->Is<Alive>(); }
};
FIELDS(TargetAlive)

struct SeePlayer : ConditionTaskEntity {
    EntityParameter Player;
    bool OnCheck() override {
        // A sighting has a direction: the entry must name the agent as the one who sees and the
        // player as the one seen.
        return *Player && std::ranges::any_of(Role().State<Aggro::AIMemory>().Sightings, [&](Aggro::VisibleBy p_seen) {
            return p_seen.EntityRef == Entity().Get<Id>().Value && p_seen.TargetRef == Player->Get()->Get<Id>().Value;
        });
    }
};
FIELDS(SeePlayer, Player)

// Surroundings.

struct DistanceBetween : ConditionTaskEntity {
    EntityParameter Target;
    Parameter<float> Distance;
    ECompare comparison = ECompare::Less;
    // Inside this struct the field Distance hides the function of the same name, so the length is
    // taken from the difference.
    bool OnCheck() override { return Compare((Place() - PlaceOf(Target->Get())).Length(), comparison, *Distance); }
};
FIELDS(DistanceBetween, Target, Distance, comparison)

/// Tests the distance to the target, or to the place if no target is bound.
struct InRange : ConditionTaskEntity {
    EntityParameter Target;
    Parameter<Vector3> TargetPosition;
    Parameter<float> Range;
    bool OnCheck() override {
        const GameEntity* target = Target->Get();
        // A bound target that is gone, or has no position, gives false. Without this the distance
        // would be measured from nothing, since TargetPosition serves only when no target is
        // bound.
        if (!Entity().Has<Position>() || (Target.IsBound() && (!target || !target->Has<Position>()))) return false;
        return Distance(Place(), Target.IsBound() ? PlaceOf(target) : *TargetPosition) <= *Range;
    }
};
FIELDS(InRange, Target, TargetPosition, Range)

template <auto WHOM>
class AnyNear : public ConditionTaskEntity {
protected:
    bool IsAnyWithin(float p_range) {
        // Position is added to the caller's filter because the loop below reads the place of each
        // member.
        if (!m_group) m_group = Game().GetGroup(WHOM.template AllOf<Position>());
        const Vector3 place = Place();
        for (const GameEntity& one : *m_group)
            if (Distance(place, PlaceOf(&one)) < p_range) return true;
        return false;
    }

private:
    std::optional<GroupOf<In::Game>> m_group;
};

struct HasPlayerInRange : AnyNear<AllOf<Players::Player>()> {
    Parameter<float> Range;
    bool OnCheck() override { return IsAnyWithin(*Range); }
};
FIELDS(HasPlayerInRange, Range)

struct HasPersonInRange : AnyNear<AllOf<Players::Player>().NoneOf<PlayerBot>()> {
    Parameter<float> Range;
    bool OnCheck() override { return IsAnyWithin(*Range); }
};
FIELDS(HasPersonInRange, Range)

struct CheckNearLoots : AnyNear<AllOf<Loots::Loot>()> {
    Parameter<float> Range;
    // A range of 0 or less means no limit: any loot with a position is then near enough.
    bool OnCheck() override { return IsAnyWithin(*Range > 0 ? *Range : INFINITY); }
};
FIELDS(CheckNearLoots, Range)

struct CheckKOAllies : ConditionTaskEntity {
    EntityParameter TargetAlly;
    Parameter<float> Range;  ///< 0 is any
    bool OnCheck() override {
        // The group holds the knocked out players of both sides; the loop picks out those whom the
        // agent may revive.
        if (!m_allies) m_allies = Game().GetGroup(AllOf<Players::Player, Position, FactionRef, KnockedOut>());
        *TargetAlly = {};
        for (GameEntity& ally : *m_allies) {
            if (!MayRevive(ally) || !AreOfOneFaction(ally, Entity())) continue;
            // Strict again: with a Range of 10, an ally exactly 10 away is passed over. With 0 the
            // distance isn't tested at all.
            if (*Range > 0 && Distance(Place(), PlaceOf(&ally)) >= *Range) continue;
            *TargetAlly = ally;
            // Takes the first ally that fits in the order of the group, which need not be the
            // nearest. When none fits, TargetAlly stays empty, because it was cleared before the
            // loop.
            return true;
        }
        return false;
    }

private:
    std::optional<GroupOf<In::Game>> m_allies;
};
FIELDS(CheckKOAllies, TargetAlly, Range)

struct IsDestinationReached : ConditionTaskEntity {
    bool OnCheck() override {
        // Without a destination there is nothing left to reach, so a tree that waits for arrival
        // goes on.
        if (!Entity().Has<AgentDestination>()) return true;
        // The agent's view knows best whether its path is completed. If there is no view, or it
        // has no IAgentView, a distance of less than 1 to the destination decides.
        if (const auto* view = Entity().TryGet<Views::ViewPrefabInstance>(); view && view->Instance)
            if (const auto* agent = view->Instance->Find<Pathfinding::IAgentView>()) return agent->IsPathCompleted();
        return Distance(Place(), Entity().Get<AgentDestination>().Position) < 1;
    }
};
FIELDS(IsDestinationReached)

struct IsTargetVisible : ConditionTaskEntity {
    EntityParameter Target;
    bool OnCheck() override {
        const GameEntity* target = Target->Get();
        if (!target || !target->Has<Position>()) return false;
        const Vector3 eyes = GetEyesWorldPosition(Role(), Entity());
        // Aims one unit above the target's position rather than at the position itself.
        const Vector3 way = target->Get<Position>().Value + UP - eyes;
        // The obstacles must be in the mask too. With the attack layers alone, the ray would pass
        // through a wall and report a target behind it as visible.
        const LayerMask layers{Layers().AttackMask.Value | Layers().ObstacleLayers.Value};
        const auto hit = DrovPhysics(Role()).Raycast(eyes, way, way.Length(), {layers});
        // The first thing hit must belong to the target. A ray that hits nothing gives false as
        // well.
        return hit && TryGetTargetEntity(*hit->Collider) == target;
    }
};
FIELDS(IsTargetVisible, Target)

struct SearchTargetInCombatRange : ConditionTaskEntity {
    Parameter<Combat::ETargetSearchPriority> TargetPriority;
    Parameter<float> Range;
    EntityParameter Result;
    bool OnCheck() override {
        *Result = HandleOf(PlayerBotUtility::GetClosestEntityInRange(Role(), Entity(), *TargetPriority, *Range));
        // Result is written in any case, so a failed search replaces the target of an earlier one.
        return Result->Get();
    }
};
FIELDS(SearchTargetInCombatRange, TargetPriority, Range, Result)

/// True when the target is a person, and so many bots near it aim at it already. Only bots with a lower id count:
/// otherwise each bot would leave the target to the others.
struct IsPersonUnderFire : ConditionTaskEntity {
    EntityParameter Target;
    int32_t Shooters = 1;
    bool OnCheck() override {
        constexpr float NEAR = 25;
        if (!m_bots) m_bots = Game().GetGroup(AllOf<PlayerBot, AIFacingTarget, Position>().NoneOf<KnockedOut>());
        const GameEntity* target = Target->Get();
        // Bots as targets are never spared: the limit on shooters is meant for people, and other
        // entities give false too.
        if (!target || !target->Is<Players::Player>() || target->Is<PlayerBot>()) return false;
        int32_t shooters = 0;
        for (const GameEntity& bot : *m_bots)
            shooters += bot.Get<AIFacingTarget>().EntityRef == target->Get<Id>().Value &&
                        bot.Get<Id>().Value < Entity().Get<Id>().Value &&
                        Distance(PlaceOf(&bot), PlaceOf(target)) < NEAR;
        // Say bots 3, 5 and 8 aim at one person nearby and Shooters is 1. Bot 3 counts nobody and
        // gets false, bot 5 counts one and bot 8 counts two, so both get true. One bot goes on
        // shooting while the others can turn away.
        return shooters >= Shooters;
    }

private:
    std::optional<GroupOf<In::Game>> m_bots;
};
FIELDS(IsPersonUnderFire, Target, Shooters)

/// True when every lane has players of the agent's side, its own lane has more than another, and the agent is the last
/// bot on it.
struct IsSpareInLane : ConditionTaskEntity {
    bool OnCheck() override {
        if (!m_players) m_players = Game().GetGroup(AllOf<Players::Player, FactionRef, Arena::TargetLane>());
        const auto* own = Entity().TryGet<Arena::TargetLane>();
        std::array<int32_t, Arena::LANES_COUNT> players{};
        // The index is tested before it is used for the array below. The loop does the same for
        // the lanes of the other players.
        if (!own || own->LaneIndex >= players.size()) return false;
        uint32_t last = 0;
        for (const GameEntity& player : *m_players) {
            const uint8_t lane = player.Get<Arena::TargetLane>().LaneIndex;
            if (lane >= players.size() || !AreOfOneFaction(player, Entity())) continue;
            ++players[lane];
            // People count as players of the lane, but the last one is sought among bots. The
            // highest id wins, so at most one bot per lane is spare at a time.
            if (lane == own->LaneIndex && player.Is<PlayerBot>()) last = std::max(last, player.Get<Id>().Value);
        }
        const int32_t fewest = std::ranges::min(players);
        // If the lanes had 3, 1 and 1 players, the bot with the highest id in the first would be
        // spare. With 3, 2 and 0 nobody is, because one lane is empty and fewest is 0.
        return fewest > 0 && players[own->LaneIndex] > fewest && last == Entity().Get<Id>().Value;
    }

private:
    std::optional<GroupOf<In::Game>> m_players;
};
FIELDS(IsSpareInLane)

/// Finds the attacker that has last hit a building in danger of the agent's side. If there are several such buildings,
/// the nearest one counts.
struct SearchAttackerOfBuilding : ConditionTaskEntity {
    Parameter<float> Range;  ///< from the agent to the building
    EntityParameter Result;
    bool OnCheck() override {
        if (!m_buildings)
            m_buildings = Game().GetGroup(AllOf<Arena::BuildingInDanger, LastDamageReceived, Position, FactionRef>());
        *Result = {};
        // Squared like the distances below, which saves the roots. It starts at the limit of the
        // search and shrinks to the nearest building accepted so far.
        float nearest = *Range * *Range;
        for (const GameEntity& building : *m_buildings) {
            const float distance = SqrDistance(Place(), PlaceOf(&building));
            if (distance > nearest || !AreOfOneFaction(building, Entity())) continue;
            GameEntity* attacker = Game().Find<Indices::Id>(building.Get<LastDamageReceived>().AttackerId);
            // Skips the building before nearest shrinks, so one whose attacker can't fight doesn't
            // hide a building farther away.
            if (!Aggro::CanFight(attacker)) continue;
            nearest = distance;
            *Result = *attacker;
        }
        return Result->Get();
    }

private:
    std::optional<GroupOf<In::Game>> m_buildings;
};
FIELDS(SearchAttackerOfBuilding, Range, Result)

/// The sides take turns in attacking together. True while it is the turn of the agent's side.
struct IsTurnToAttack : ConditionTaskEntity {
    float FirstTurn = 0;  ///< seconds since the match has begun
    float Length = 60;    ///< of the first turn, in seconds
    float Growth = 0;     ///< each turn is so many seconds longer than the one before
    float Longest = INFINITY;
    bool OnCheck() override {
        const auto exploring = EpisodeUtil::TryGetTimeInExploration(Role());
        const auto* faction = Entity().TryGet<Factions::FactionNameRef>();
        if (!exploring || !faction || exploring->Seconds() < FirstTurn) return false;
        // A turn lasts at least one second, even with a negative Growth. The loop below needs that
        // to get past the present time.
        const auto lengthOf = [this](uint32_t p_turn) { return Clamp(Length + Growth * p_turn, 1, Longest); };
        uint32_t turn = 0;
        // Finds the number of the present turn. With FirstTurn 30, Length 60 and Growth 10 the
        // turns end at 90, 160 and 240, so at 100 seconds turn is 1. A time exactly at an end
        // belongs to the next turn.
        for (float end = FirstTurn + lengthOf(0); exploring->Seconds() >= end; end += lengthOf(turn)) ++turn;
        const bool areFixersFirst = Game().UniqueEntity<Episodes::Episode>()->Is<Arena::FixersAttackFirst>();
        // True when both sides of the comparison agree: for FACTION_B if the fixers begin, and for
        // the other faction if they don't.
        const bool isFirst = areFixersFirst == (View(faction->FactionName) == Arena::FACTION_B);
        // The side that begins has the even turns, 0, 2 and so on; the other has the odd ones.
        return isFirst == (turn % 2 == 0);
    }
};
FIELDS(IsTurnToAttack, FirstTurn, Length, Growth, Longest)

/// True for a core while a turret of its side stands.
struct IsGuardedCore : ConditionTaskEntity {
    EntityParameter Target;
    bool OnCheck() override {
        const GameEntity* core = Target->Get();
        // Anything but a core is unguarded by this test, even if turrets of its side stand.
        if (!core || !core->Is<Arena::Core>()) return false;
        // Knocked out turrets are left out of the group, so the core is open as soon as the last
        // one has fallen.
        if (!m_turrets) m_turrets = Game().GetGroup(AllOf<Arena::Turret, FactionRef>().NoneOf<KnockedOut>());
        for (const GameEntity& turret : *m_turrets)
            if (AreOfOneFaction(turret, *core)) return true;
        return false;
    }

private:
    std::optional<GroupOf<In::Game>> m_turrets;
};
FIELDS(IsGuardedCore, Target)

/// Finds the enemy's turret with the least health, or the core when no turret stands. So all agents of a side find the
/// same building. When turrets have the same health, it is the one farthest from its core. The realm is the same for
/// both sides when it is turned, but the numbers of its lanes aren't.
struct SearchWeakestBuilding : ConditionTaskEntity {
    EntityParameter Result;
    bool OnCheck() override {
        if (!m_buildings)
            m_buildings = Game().GetGroup(
                AllOf<CurrentHealth, Position, FactionRef>().AnyOf<Arena::Turret, Arena::Core>().NoneOf<KnockedOut>());
        GameEntity *core = nullptr, *weakest = nullptr;
        // The core has to be found in a pass of its own, because rankOf measures from it and the
        // group's order may put turrets first.
        for (GameEntity& building : *m_buildings)
            if (building.Is<Arena::Core>() && !AreOfOneFaction(building, Entity())) core = &building;
        // Pairs compare by health first and by the second value when health is equal. Of two
        // turrets with 100 health at 40 and 60 from the core, the ranks are (100, -40) and (100,
        // -60), so the farther one is lower and wins. Without a core, health alone decides.
        const auto rankOf = [&](const GameEntity& p_turret) {
            return std::pair(p_turret.Get<CurrentHealth>().Value,
                             core ? -Distance(PlaceOf(&p_turret), PlaceOf(core)) : 0);
        };
        for (GameEntity& building : *m_buildings) {
            // The core is in the same group but must not compete with the turrets, however little
            // health it has.
            if (!building.Has<Arena::Turret>() || AreOfOneFaction(building, Entity())) continue;
            if (!weakest || rankOf(building) < rankOf(*weakest)) weakest = &building;
        }
        *Result = HandleOf(weakest ? weakest : core);
        // False when the enemy has neither a turret nor a core standing; Result is then empty.
        return Result->Get();
    }

private:
    std::optional<GroupOf<In::Game>> m_buildings;
};
FIELDS(SearchWeakestBuilding, Result)

}

void AddConditionTasks(TaskTable& p_table) {
    // A new condition must be added to this list as well, or the table doesn't get it.
    p_table.Add<CanAttack, CheckAIState, CheckKOAllies, CheckNearLoots, DistanceBetween, EntityIsAlive, EntityIsFrozen,
                HasCurrentWeapon, HasDestination, HasPersonInRange, HasPlayerInRange, HasTarget, HpTester,
                InExploration, InRange, IsAvatarPose, IsBeingRevived, IsBlocking, IsCharging, IsDestinationReached,
                IsGuardedCore, IsInAttackCooldown, IsKnockedOut, IsMagazineLow, IsOfKind, IsPersonUnderFire,
                IsRegenerating, IsReloading, IsSpareInLane, IsTargetVisible, IsTurnToAttack, IsWeaker, ReceiveDamage,
                SearchAttackerOfBuilding, SearchTargetInCombatRange, SearchWeakestBuilding, SeePlayer, ShouldReload,
                TargetAlive, TargetIsInWeaponRange>();
}

}
