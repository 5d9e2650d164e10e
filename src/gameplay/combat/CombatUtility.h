// Rules that all attacks share: the places of eyes and body, the target that a ray hits, and its damage. They are the
// same on a server and on a client that predicts. Main thread only.
#pragma once
#include <array>
#include <optional>

#include "core/systems/Contexts.h"
#include "core/views/WorldTransformComputer.h"
#include "data/combat/Aiming.h"
#include "data/combat/Attacks.h"
#include "data/combat/Damage.h"
#include "data/combat/Weapons.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Combat::CombatUtility {

// Eyes and body.

/// The offset from the entity's feet, without its rotation.
Vector3 GetEyesOffset(Contexts& p_role, const GameEntity& p_entity);
Vector3 GetEyesWorldPosition(Contexts& p_role, const GameEntity& p_entity);
/// Includes the pitch of the head, if the entity has a head.
Quaternion GetEyesWorldRotation(Contexts& p_role, const GameEntity& p_entity);
WorldTransformComputer::WorldTransform GetEyesWorldTransform(Contexts& p_role, const GameEntity& p_entity);
/// The point at which others aim.
Vector3 GetBodyWorldPosition(Contexts& p_role, const GameEntity& p_entity);

// Targets.

/// The entity whose view is on the collider's own object, or null.
GameEntity* TryGetTargetEntity(const Engine::Collider& p_collider);
/// True when the target exists, has health and is not knocked out.
bool CanBeDamaged(const GameEntity* p_target);
/// False when one of the two has no faction.
bool AreOfOneFaction(const GameEntity& p_left, const GameEntity& p_right);
/// Shots pass through the shooter, its team and its faction.
bool IgnoreCollision(const GameEntity& p_shooter, const GameEntity& p_target);

/// True when no wall keeps a blow or a blast at p_from from all parts of the target. p_body is the target's collider.
bool Reaches(Contexts& p_role, Vector3 p_from, const GameEntity& p_target, const Engine::Collider& p_body);

// Shots.

struct ShootInfo {
    Vector3 Origin;
    Vector3 Direction;  ///< of length 1
};
ShootInfo GetShootInfo(Contexts& p_role, const GameEntity& p_shooter, const GameEntity& p_weapon,
                       const Weapon::WeaponRange& p_range);

struct ShotResult {
    std::optional<Engine::Hit> Hit;  ///< the hit that stopped the shot
    GameEntity* Target = nullptr;    ///< the entity that was hit; null for a wall
    bool Collided = false;           ///< true also when it only met things that it passed through
};
/// Finds out what a shot would hit, and does nothing else.
ShotResult CheckCollision(Contexts& p_role, const GameEntity& p_shooter, ShootInfo p_ray, float p_range);
/// Finds out what a shot would have hit p_age ticks ago, and damages that target. A weapon with an area also makes an
/// explosion where the shot stops.
ShotResult Shoot(Contexts& p_role, const GameEntity& p_shooter, int32_t p_age, const Weapon::WeaponDamage& p_damage,
                 const Weapon::WeaponAoe* p_area, ShootInfo p_ray, float p_range);
/// Makes an explosion. Does nothing and returns false when this shooter has one in the same tick already, and in a
/// replay.
bool AoeExplosion(Contexts& p_role, uint32_t p_shooterId, float p_damage, const Weapon::WeaponAoe& p_area,
                  Vector3 p_position);
/// For ticks before the start, this is the start position.
Vector3 GetBallisticProjectilePosition(const Weapon::BallisticProjectileTrajectory& p_flight, uint32_t p_tick);

// Damage.

inline constexpr std::array ALL_HIT_PARTS = {Damages::EHitPart::Head,     Damages::EHitPart::Body,
                                             Damages::EHitPart::Legs,     Damages::EHitPart::Back,
                                             Damages::EHitPart::Critical, Damages::EHitPart::Front};

constexpr Damages::EHitPartMask Add(Damages::EHitPartMask p_mask, Damages::EHitPart p_part) {
    return static_cast<Damages::EHitPartMask>(static_cast<int32_t>(p_mask) | 1 << static_cast<int32_t>(p_part));
}
constexpr Damages::EHitPartMask Without(Damages::EHitPartMask p_mask, Damages::EHitPart p_part) {
    return static_cast<Damages::EHitPartMask>(static_cast<int32_t>(p_mask) & ~static_cast<int32_t>(Add({}, p_part)));
}
constexpr bool Contains(Damages::EHitPartMask p_mask, Damages::EHitPart p_part) {
    return Add(p_mask, p_part) == p_mask;
}
/// True when the server has confirmed the hit, and counts it as a critical one of that attacker.
inline bool IsCriticalHitOf(uint32_t p_attacker, const Damages::DamageRegistered& p_hit) {
    return p_hit.AttackerId == p_attacker && Contains(p_hit.HitParts, Damages::EHitPart::Critical);
}

/// Head, body or legs. An entity without a pose has only a body.
Damages::EHitPart GetHitPart(const GameEntity& p_target, Vector3 p_point);
bool IsFromTheBack(const GameEntity& p_target, Vector3 p_point);
/// Decides at random.
bool IsCritical(const Weapon::WeaponDamage& p_damage);
float GetMultiplier(const Weapon::WeaponDamage& p_damage, Damages::EHitPart p_part);
float GetMultiplier(const Damages::ReceivedDamageMultiplier& p_reductions, Damages::EHitPart p_part);

struct HitDamage {
    float Value = 0;  ///< a whole number
    Damages::EHitPartMask HitParts = Damages::EHitPartMask::None;
};
HitDamage CalculateDamage(const Weapon::WeaponDamage& p_damage, const GameEntity& p_target, Vector3 p_point);
/// The damage after the target's reductions.
float GetReceivedDamage(const GameEntity& p_target, HitDamage p_hit);

/// Makes the `Damage` command of this tick. If this attacker has already made one for this target, the greater damage
/// counts. A server also tells the clients around the target, which needs a `NetworkAreaOfInterest` for that. Does
/// nothing in a replay.
void ApplyDamage(Contexts& p_role, uint32_t p_attackerId, uint32_t p_targetId, HitDamage p_hit, Vector3 p_position,
                 Vector3 p_direction);

}

namespace Drovix::Combat::WeaponUtil {

/// The holder's weapon. Null when there is none, also for the rest of a tick in which it was destroyed.
GameEntity* GetCurrentWeapon(GameContext& p_game, const GameEntity& p_holder);
/// The weapon that an input of this player controls. Null when the player is frozen or has no weapon.
GameEntity* GetCommandedWeapon(GameContext& p_game, const GameEntity& p_holder);
bool IsBlocking(const GameEntity* p_weapon);
/// True for a weapon that fires when its button is let go, while nobody has drawn it.
bool MustBeDrawn(const GameEntity& p_weapon);
/// The range from a modifier of the holder, or else the weapon's own. Null for a weapon without a range.
const Weapon::WeaponRange* GetWeaponRange(const GameEntity& p_weapon, GameContext& p_game);
/// Periods and charge times are cut off, not rounded: 0.25 seconds are 7 ticks.
uint32_t TicksOf(float p_seconds);
/// True when the time from one attack to the next is not over yet. Over many attacks this time is exact, also when it
/// isn't a whole number of ticks. Otherwise a rifle, which needs four ticks, couldn't become a little faster.
bool IsCoolingDown(const GameEntity& p_weapon, uint32_t p_now);

}

namespace Drovix::Holdables::HoldableUtil {

/// Null when the holder's hands are empty.
GameEntity* GetHeldItem(GameContext& p_game, const GameEntity& p_holder);
/// Null when nobody holds the item, or when this role doesn't know the holder.
GameEntity* GetHolder(GameContext& p_game, const GameEntity& p_item);

}

/// Input validators: a client drops the server's report of what it has predicted.
namespace Drovix::Combat {
bool DamageNotAlreadyExist(Contexts& p_role, const Damages::Damage& p_damage);
bool ExplosionNotAlreadyExist(Contexts& p_role, const Explosion::SpawnExplosion& p_explosion);
}
