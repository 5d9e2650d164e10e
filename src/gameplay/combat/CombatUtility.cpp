/*
 * Turns an attack into commands for damage and explosions, and answers questions about weapons and
 * held items. A shot starts as a ray from GetShootInfo. Shoot lets CheckCollision find what stops
 * it among the targets of a past tick, then hands the result of CalculateDamage to ApplyDamage,
 * and a weapon with an area also goes through AoeExplosion. The functions keep no state of their
 * own: they read components and look up earlier commands by attacker and tick, so that nothing is
 * made twice. The target's reductions are a separate step in GetReceivedDamage, and the damage
 * that Shoot passes on doesn't include them.
 */
#include "gameplay/combat/CombatUtility.h"

#include <algorithm>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Geometry.h"
#include "core/math/Random.h"
#include "core/math/Vectors.h"
#include "core/views/DrovPhysics.h"
#include "core/views/ObjectView.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "gameplay/body/Rewind.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Combat::CombatUtility {

using namespace Damages;
using namespace WorldTransformComputer;
using Avatars::Animation::AvatarPose;
using Weapon::WeaponAoe;
using Weapon::WeaponDamage;

// Metres above the feet.
static constexpr float HEAD_HEIGHT_STANDING = 1.4f, BODY_HEIGHT_STANDING = 1;
// For every pose but standing. GetHitPart measures against these heights.
static constexpr float HEAD_HEIGHT_OTHER = 0.9f, BODY_HEIGHT_OTHER = 0.6f;
static constexpr float EYES_OF_BUILDINGS = 8.5f, BODY_OF_BUILDINGS = 1.3f;

// The head is an entity of its own, found by the id of the body it belongs to. Null when there is
// none.
static const GameEntity* HeadOf(Contexts& p_role, const GameEntity& p_entity) {
    return p_role.game.Find<Indices::PlayerHead>(p_entity.Get<Id>().Value);
}

Vector3 GetEyesOffset(Contexts& p_role, const GameEntity& p_entity) {
    // The head knows best where the eyes are, so it comes before the table of poses and the fixed
    // heights. Its position is local and thus already an offset from the feet.
    if (const GameEntity* head = HeadOf(p_role, p_entity); head && head->Has<Transforms::Position>())
        return head->Get<Transforms::Position>().Value;
    if (const auto* pose = p_entity.TryGet<AvatarPose>()) {
        const auto& offsets = p_role.config.Unique<Cameras::FPSCameraConfigComponent>().AvatarPoseOffsets;
        const auto eyes = std::ranges::find(offsets, pose->Current, &Cameras::AvatarPoseCameraOffset::Pose);
        // A pose that the config doesn't list has its eyes one metre up, like an entity without a
        // pose.
        return eyes == offsets.end() ? UP : eyes->Offset;
    }
    return Arena::IsBuilding(p_entity) ? UP * EYES_OF_BUILDINGS : UP;
}

Vector3 GetEyesWorldPosition(Contexts& p_role, const GameEntity& p_entity) {
    return GetWorldPosition(&p_entity) + GetEyesOffset(p_role, p_entity);
}

Quaternion GetEyesWorldRotation(Contexts& p_role, const GameEntity& p_entity) {
    const GameEntity* head = HeadOf(p_role, p_entity);
    return GetWorldRotation(head ? head : &p_entity);
}

WorldTransform GetEyesWorldTransform(Contexts& p_role, const GameEntity& p_entity) {
    return {GetEyesWorldPosition(p_role, p_entity), GetEyesWorldRotation(p_role, p_entity)};
}

Vector3 GetBodyWorldPosition(Contexts& p_role, const GameEntity& p_entity) {
    // The body is at 0.6 of the eye height: eyes at 1 metre give 0.6. For a building that would be
    // 5.1 metres up, so it has its own height of 1.3.
    return GetWorldPosition(&p_entity) +
           (Arena::IsBuilding(p_entity) ? UP * BODY_OF_BUILDINGS : GetEyesOffset(p_role, p_entity) * 0.6f);
}

GameEntity* TryGetTargetEntity(const Engine::Collider& p_collider) {
    return Views::EntityBehind<GameEntity>(p_collider.Owner());
}

bool CanBeDamaged(const GameEntity* p_target) {
    return p_target && p_target->Has<CurrentHealth>() && p_target->Is<Alive>() && !p_target->Has<KnockedOut>();
}

bool AreOfOneFaction(const GameEntity& p_left, const GameEntity& p_right) {
    const auto *left = p_left.TryGet<Factions::FactionRef>(), *right = p_right.TryGet<Factions::FactionRef>();
    return left && right && left->FactionId == right->FactionId;
}

bool IgnoreCollision(const GameEntity& p_shooter, const GameEntity& p_target) {
    const auto *own = p_shooter.TryGet<Teams::TeamRef>(), *others = p_target.TryGet<Teams::TeamRef>();
    // Both must have a team. Two entities without one are not allies and can hit each other.
    return &p_shooter == &p_target || (own && others && own->TeamId == others->TeamId) ||
           AreOfOneFaction(p_shooter, p_target);
}

bool Reaches(Contexts& p_role, Vector3 p_from, const GameEntity& p_target, const Engine::Collider& p_body) {
    // A blast begins on the surface of what it has hit.
    constexpr float SURFACE = 0.1f;
    const LayerMask obstacles = p_role.config.Unique<Physics::LayersConfigComponent>().ObstacleLayers;
    // These are half sizes. The factor 0.8 below keeps the outer points inside the body: with a
    // half height of 1 they lie 0.8 above and below the middle.
    const auto [middle, half] = p_body.WorldBounds();
    const Vector3 up = UP * (half.Y * 0.8f);
    // The side points lie across the line of the blow, where a target shows beside a wall. The
    // smaller half size keeps them inside a body that is longer one way than the other.
    const Vector3 side = Cross(UP, middle - p_from).Normalized() * (std::min(half.X, half.Z) * 0.8f);
    // The rays start at the body, because a ray doesn't see a wall that it starts in.
    return std::ranges::any_of(
        std::array{middle, middle + up, middle - up, middle + side, middle - side}, [&](Vector3 p_part) {
            const Vector3 way = p_from - p_part;
            // The ray ends a little before p_from, so that the surface on which the blast sits
            // doesn't count as a wall. From 5 metres away it is 4.9 long.
            const auto hits = DrovPhysics(p_role).RaycastAll(p_part, way, way.Length() - SURFACE,
                                                             {obstacles, Engine::EQueryTriggers::Ignore});
            // No hits at all means a free way. The target's own colliders don't block it, but
            // anything else does, also an object without an entity. One free ray of the five is
            // enough.
            return std::ranges::all_of(
                hits, [&](const Engine::Hit& p_hit) { return TryGetTargetEntity(*p_hit.Collider) == &p_target; });
        });
}

ShootInfo GetShootInfo(Contexts& p_role, const GameEntity& p_shooter, const GameEntity& p_weapon,
                       const Weapon::WeaponRange& p_range) {
    const auto [eyes, rotation] = GetEyesWorldTransform(p_role, p_shooter);
    Vector3 sight = FORWARD;
    const auto* lens = p_weapon.TryGet<Cameras::CustomFoV>();
    // A sight height of 0.5 is the middle of the picture, where the shot goes straight ahead. The
    // same holds for a weapon without a field of view.
    if (lens && !MathExtension::Approximately(p_range.IronSightHeight, 0.5f)) {
        // The shot goes where a camera with the weapon's field of view shows the sight.
        const float height = (2 * p_range.IronSightHeight - 1) * std::tan(lens->Value / 2 * DEGREES_TO_RADIANS);
        // With a field of view of 60 degrees and a sight height of 0.75, the height is 0.5 *
        // tan(30°) = 0.29, which tilts the shot up by about 16 degrees.
        sight = Vector3{0, height, 1}.Normalized();
    }
    const Vector3 direction = rotation * sight;
    return {eyes + direction * p_range.StartDistance, direction};
}

/// The collider of a lying target still stands upright. Nobody sees it, so it must not stop shots.
static bool LiesOnTheGround(const GameEntity& p_target, const Engine::Collider& p_collider) {
    // Only things with health can lie down. Without that condition a trigger of an entity that
    // never had health would let shots through as well.
    return p_collider.IsTrigger() && p_target.Has<CurrentHealth>() && !CanBeDamaged(&p_target);
}

ShotResult CheckCollision(Contexts& p_role, const GameEntity& p_shooter, ShootInfo p_ray, float p_range) {
    const auto& layers = p_role.config.Unique<Physics::LayersConfigComponent>();
    // Both searches below use this same rule. Otherwise a shot could pass an ally at a distance
    // and be stopped by one who stands at the muzzle.
    const auto passes = [&](const GameEntity& p_target, const Engine::Collider& p_body) {
        return IgnoreCollision(p_shooter, p_target) || LiesOnTheGround(p_target, p_body);
    };
    // A ray doesn't hit a body that it starts in, and bots run through a player who stands in their way.
    const Vector3 point = ONE * 0.01f;
    // This search takes only the attack layers, so a wall at the origin isn't reported here. A hit
    // lies at the origin itself, at distance 0 and facing the shooter.
    for (Engine::Collider* body : DrovPhysics(p_role).OverlapBox(p_ray.Origin, point, {}, {layers.AttackMask}))
        if (GameEntity* target = TryGetTargetEntity(*body); target && !passes(*target, *body))
            return {Engine::Hit{body, p_ray.Origin, -p_ray.Direction, 0}, target, true};

    // Walls and targets are searched together, so that a wall in front of a target stops the shot
    // first.
    const LayerMask mask{layers.AttackMask.Value | layers.ObstacleLayers.Value};
    const auto hits = DrovPhysics(p_role).RaycastAll(p_ray.Origin, p_ray.Direction, p_range, {mask});
    // The first hit that isn't passed ends the shot, so this needs the hits in order of distance.
    for (const Engine::Hit& hit : hits) {
        GameEntity* target = TryGetTargetEntity(*hit.Collider);
        if (!target || !passes(*target, *hit.Collider)) return {hit, target, true};
    }
    // The shot has no hit, but it may have gone through allies or lying targets, and Collided
    // tells the caller so.
    return {std::nullopt, nullptr, !hits.empty()};
}

ShotResult Shoot(Contexts& p_role, const GameEntity& p_shooter, int32_t p_age, const WeaponDamage& p_damage,
                 const WeaponAoe* p_area, ShootInfo p_ray, float p_range) {
    // The past lasts as long as this variable, which is until the return. It must outlive the
    // collision check, because the hit part and the side of the hit are measured against where the
    // target stood then.
    const Transforms::SeenByAttacker past(p_role, p_shooter, p_age, p_ray.Origin,
                                          p_ray.Origin + p_ray.Direction * p_range);
    const ShotResult shot = CheckCollision(p_role, p_shooter, p_ray, p_range);
    if (!shot.Hit) return shot;
    const uint32_t shooter = p_shooter.Get<Id>().Value;
    const Vector3 point = shot.Hit->Point;
    if (p_area) AoeExplosion(p_role, shooter, p_damage.BaseDamage, *p_area, point);
    // With an area, the direct hit counts only if DamageOnImpact is set. A wall has no target, and
    // CanBeDamaged returns false for null, so the target is not read then.
    if ((!p_area || p_area->DamageOnImpact) && CanBeDamaged(shot.Target))
        ApplyDamage(p_role, shooter, shot.Target->Get<Id>().Value, CalculateDamage(p_damage, *shot.Target, point),
                    point, p_ray.Direction);
    return shot;
}

bool AoeExplosion(Contexts& p_role, uint32_t p_shooterId, float p_damage, const WeaponAoe& p_area, Vector3 p_position) {
    if (p_role.IsReplaying) return false;
    // The tick of the explosion, not of the shot. It is also part of the key by which a second
    // explosion is recognised: a shot at tick 100 with a delay of 30 takes the place at 130.
    const uint32_t tick = TimeHelpers::Now(p_role) + p_area.ExplosionDelay.Ticks;
    const Explosion::SpawnExplosion explosion{p_shooterId,  p_position, tick,
                                              p_area.Range, p_damage,   p_area.ExplosionDamageAttenuation};
    if (!ExplosionNotAlreadyExist(p_role, explosion)) return false;
    CreateCommand(p_role, explosion);
    // The command works in this role, and the input tells the clients. A client that has predicted
    // the same explosion drops it with ExplosionNotAlreadyExist.
    if (p_role.IsServer()) CreateInput(p_role, explosion);
    return true;
}

Vector3 GetBallisticProjectilePosition(const Weapon::BallisticProjectileTrajectory& p_flight, uint32_t p_tick) {
    const int32_t elapsed = std::max(Times::Duration::Between(p_flight.StartTick, p_tick).Ticks, 0);
    // The path is a straight line at constant speed, without any fall. It depends only on the
    // tick, so it can be asked for any tick in any order.
    return p_flight.StartPosition + p_flight.Direction * (p_flight.Speed.MPT() * static_cast<float>(elapsed));
}

EHitPart GetHitPart(const GameEntity& p_target, Vector3 p_point) {
    const auto* pose = p_target.TryGet<AvatarPose>();
    if (!pose) return EHitPart::Body;
    const bool stands = pose->Current == Avatars::Animation::EPose::Stand;
    const float height = p_point.Y - GetWorldPosition(&p_target).Y;
    // A point 1.2 metres above the feet is the body of a standing target, but the head in any
    // other pose. A point exactly on a limit belongs to the lower part.
    if (height > (stands ? HEAD_HEIGHT_STANDING : HEAD_HEIGHT_OTHER)) return EHitPart::Head;
    return height > (stands ? BODY_HEIGHT_STANDING : BODY_HEIGHT_OTHER) ? EHitPart::Body : EHitPart::Legs;
}

bool IsFromTheBack(const GameEntity& p_target, Vector3 p_point) {
    // The height is dropped, so a shot from above counts by the side on which it lands. What
    // matters is the point of the hit, not the direction of the shot.
    const Vector3 side = VectorExtension::SetY(p_point - GetWorldPosition(&p_target), 0).Normalized();
    return Dot(side, GetWorldRotation(&p_target) * FORWARD) < 0;
}

// Each call draws a new number, so ask once for each hit and keep the answer. A rate of 0.25 makes
// about one hit in four critical.
bool IsCritical(const WeaponDamage& p_damage) { return p_damage.CriticalRate >= Random::Float(0, 1); }

float GetMultiplier(const WeaponDamage& p_damage, EHitPart p_part) {
    switch (p_part) {
        case EHitPart::Head:
            return p_damage.HeadshotDisabled ? 1 : p_damage.HeadshotMultiplier;
        case EHitPart::Body:
            return p_damage.BodyMultiplier;
        case EHitPart::Legs:
            return p_damage.LegshotMultiplier;
        case EHitPart::Back:
            return p_damage.BackshotMultiplier;
        case EHitPart::Critical:
            return p_damage.CriticalMultiplier;
        case EHitPart::Front:
            return p_damage.FrontshotMultiplier;
    }
    // A part without a case leaves the damage as it is.
    return 1;
}

// The target's side of the table above. GetReceivedDamage multiplies by it once for each part in
// the mask.
float GetMultiplier(const ReceivedDamageMultiplier& p_reductions, EHitPart p_part) {
    switch (p_part) {
        case EHitPart::Head:
            return p_reductions.HeadshotReductionMultiplier;
        case EHitPart::Body:
            return p_reductions.BodyReductionMultiplier;
        case EHitPart::Legs:
            return p_reductions.LegshotReductionMultiplier;
        case EHitPart::Back:
            return p_reductions.BackshotReductionMultiplier;
        case EHitPart::Critical:
            return p_reductions.CriticalReductionMultiplier;
        case EHitPart::Front:
            return p_reductions.FrontshotReductionMultiplier;
    }
    return 1;
}

HitDamage CalculateDamage(const WeaponDamage& p_damage, const GameEntity& p_target, Vector3 p_point) {
    // The head is noted in the mask even if HeadshotDisabled keeps its factor at 1, so the
    // target's reduction for the head still applies.
    EHitPartMask parts = Add(EHitPartMask::None, GetHitPart(p_target, p_point));
    float factor = GetMultiplier(p_damage, GetHitPart(p_target, p_point));
    // The factor and the mask must change together, because the target's reductions are later
    // chosen by the mask alone.
    const auto count = [&](EHitPart p_part) {
        factor *= GetMultiplier(p_damage, p_part);
        parts = Add(parts, p_part);
    };
    count(IsFromTheBack(p_target, p_point) ? EHitPart::Back : EHitPart::Front);
    if (IsCritical(p_damage)) count(EHitPart::Critical);
    // Rounded once, after all factors. A base of 25 with 1.5 for the head and 1.1 for the front
    // gives 41.25, so 41.
    return {static_cast<float>(RoundToInteger<int32_t>(factor * p_damage.BaseDamage)), parts};
}

float GetReceivedDamage(const GameEntity& p_target, HitDamage p_hit) {
    const auto* reductions = p_target.TryGet<ReceivedDamageMultiplier>();
    if (!reductions) return p_hit.Value;
    // Despite its name this is a factor and not an amount: 0.8 leaves 80 of 100. If the hit was on
    // the head and that factor is 0.5, 40 are left. The result isn't rounded again.
    float value = p_hit.Value * reductions->BaseDamageReduction;
    for (const EHitPart part : ALL_HIT_PARTS)
        if (Contains(p_hit.HitParts, part)) value *= GetMultiplier(*reductions, part);
    return value;
}

void ApplyDamage(Contexts& p_role, uint32_t p_attackerId, uint32_t p_targetId, HitDamage p_hit, Vector3 p_position,
                 Vector3 p_direction) {
    // In a replay the others stand elsewhere, so a shot that has missed a runner could hit it now. The player has
    // already seen what the shot did.
    if (p_role.IsReplaying) return;
    // Only the server decides which hits are critical. Otherwise the signs would contradict the number.
    if (!p_role.IsServer()) p_hit.HitParts = Without(p_hit.HitParts, EHitPart::Critical);
    const Damage damage{p_attackerId, p_targetId, TimeHelpers::Now(p_role), p_hit.Value, p_hit.HitParts,
                        p_position,   p_direction};
    // There is one damage command for each attacker, target and tick. A second hit doesn't add to
    // it: of 30 and 50 a server keeps 50, and a client keeps the one that came first.
    if (CommandsEntity* other = p_role.commands.Find<Indices::Damage>({p_attackerId, p_targetId, damage.Tick})) {
        // A grenade may explode beside an enemy whom its thrower hits with a shot in the same tick.
        if (p_role.IsServer() && p_hit.Value > other->Get<Damage>().Value) other->Replace<Damage>(damage);
        return;
    }
    CreateCommand(p_role, damage);
    if (p_role.IsServer())
        CreateInput(p_role, damage, p_role.State<Networking::ClientFilters>().GetClientsInAreaOfInterest(p_targetId));
}

}

namespace Drovix::Combat::WeaponUtil {

GameEntity* GetCurrentWeapon(GameContext& p_game, const GameEntity& p_holder) {
    return p_game.Find<Indices::Id>(p_holder.GetOrDefault<Weapon::CurrentWeapon>().WeaponId);
}

GameEntity* GetCommandedWeapon(GameContext& p_game, const GameEntity& p_holder) {
    // Having no weapon is normal and stays silent. Only a CurrentWeapon whose entity is missing
    // gets logged below.
    if (p_holder.Is<Controls::Frozen>() || !p_holder.Has<Weapon::CurrentWeapon>()) return nullptr;
    GameEntity* weapon = GetCurrentWeapon(p_game, p_holder);
    if (!weapon)
        JDebug::LogError(Format("Weapon entity not found (PlayerEntity.id=%u, WeaponEntity.id=%u)",
                                p_holder.Get<Id>().Value, p_holder.Get<Weapon::CurrentWeapon>().WeaponId));
    return weapon;
}

bool IsBlocking(const GameEntity* p_weapon) {
    return p_weapon && p_weapon->GetOrDefault<Weapon::Blocking>().IsBlocking;
}

bool MustBeDrawn(const GameEntity& p_weapon) {
    return p_weapon.GetOrDefault<Weapon::WeaponRangeShootMode>().ShootMode == Weapon::ERangeWeaponShootMode::Release &&
           !p_weapon.Is<Weapon::WeaponRangeWaitingRelease>();
}

const Weapon::WeaponRange* GetWeaponRange(const GameEntity& p_weapon, GameContext& p_game) {
    const auto* own = p_weapon.TryGet<Weapon::WeaponRange>();
    const auto* owner = p_weapon.TryGet<Holdables::HoldableOwner>();
    // A modifier counts only for a weapon that has a range itself and is held, so it can't give a
    // range to one without. The first modifier with a range wins.
    if (own && owner)
        for (const GameEntity& modifier : p_game.Find<Indices::WeaponRangeModifier>(owner->OwnerId))
            if (const auto* range = modifier.TryGet<Weapon::WeaponRange>()) return range;
    return own;
}

uint32_t TicksOf(float p_seconds) { return ToInteger<uint32_t>(p_seconds * Times::Duration::TICKS_PER_SECOND); }

bool IsCoolingDown(const GameEntity& p_weapon, uint32_t p_now) {
    const auto* last = p_weapon.TryGet<Weapon::WeaponLastShoot>();
    const auto* frequency = p_weapon.TryGet<Weapon::WeaponAttackFrequency>();
    // A weapon that hasn't attacked yet, or has no frequency, is always ready.
    if (!last || !frequency) return false;
    // In hundredths of a tick. The clock is divided into periods, and each of them has one attack.
    constexpr int64_t TICK = 100;
    // Despite its name the frequency is the time between two attacks in seconds. A time of 3.5
    // ticks becomes 350.
    const auto period = RoundToInteger<int64_t>(frequency->Value * Times::Duration::TICKS_PER_SECOND * TICK);
    // The 64 bits keep the difference right if the last attack has a later tick than p_now. It is
    // negative then, and the weapon counts as cooling down.
    const int64_t now = p_now * TICK, before = last->Value * TICK;
    if (now - before >= period) return false;
    // Only the last part of a tick can be forgiven, and only when a new period has begun. With a
    // period of 350, attacks come at ticks 0, 4, 7, 11 and 14, which is 3.5 on average. A period
    // of whole ticks is never shortened, and a period of 0 doesn't get as far as the division.
    return now - before + TICK <= period || now / period == before / period;
}

}

namespace Drovix::Holdables::HoldableUtil {

// The item names its holder and not the other way round, so it is found through the index of
// owners.
GameEntity* GetHeldItem(GameContext& p_game, const GameEntity& p_holder) {
    return p_game.Find<Indices::HoldableOwner>(p_holder.Get<Id>().Value);
}

GameEntity* GetHolder(GameContext& p_game, const GameEntity& p_item) {
    return p_game.Find<Indices::Id>(p_item.GetOrDefault<HoldableOwner>().OwnerId);
}

}

namespace Drovix::Combat {

bool DamageNotAlreadyExist(Contexts& p_role, const Damages::Damage& p_damage) {
    // The same key as in ApplyDamage. If one of them changes, a client would count its predicted
    // hit and the server's report of it as two.
    return !p_role.commands.Find<Indices::Damage>({p_damage.AttackerId, p_damage.TargetId, p_damage.Tick});
}

bool ExplosionNotAlreadyExist(Contexts& p_role, const Explosion::SpawnExplosion& p_explosion) {
    // The tick includes the delay, as in AoeExplosion, so both sides compare the moment of the
    // blast.
    return !p_role.commands.Find<Indices::SpawnExplosion>({p_explosion.ShooterId, p_explosion.ExplosionTick});
}

}
