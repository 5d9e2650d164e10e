// The rules that every attack shares, the same on a server and on a client that predicts: where eyes and body are, what
// a ray hits, what that costs the target. Main thread only.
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

/// From the entity's feet, never turned.
Vector3 GetEyesOffset(Contexts& p_role, const GameEntity& p_entity);
Vector3 GetEyesWorldPosition(Contexts& p_role, const GameEntity& p_entity);
/// With the pitch of the head, if it has one.
Quaternion GetEyesWorldRotation(Contexts& p_role, const GameEntity& p_entity);
WorldTransformComputer::WorldTransform GetEyesWorldTransform(Contexts& p_role, const GameEntity& p_entity);
/// Where others aim.
Vector3 GetBodyWorldPosition(Contexts& p_role, const GameEntity& p_entity);

// Who can be hit.

/// The entity whose view is on the collider's own object, or null.
GameEntity* TryGetTargetEntity(const Engine::Collider& p_collider);
/// It exists, has health and is on its feet.
bool CanBeDamaged(const GameEntity* p_target);
/// False when one of the two has none.
bool AreOfOneFaction(const GameEntity& p_left, const GameEntity& p_right);
/// Shots pass through the shooter, its team and its faction.
bool IgnoreCollision(const GameEntity& p_shooter, const GameEntity& p_target);

// Shots.

struct ShootInfo {
    Vector3 Origin;
    Vector3 Direction;  ///< of length 1
};
ShootInfo GetShootInfo(Contexts& p_role, const GameEntity& p_shooter, const GameEntity& p_weapon,
                       const Weapon::WeaponRange& p_range);

struct ShotResult {
    std::optional<Engine::Hit> Hit;  ///< what stopped it
    GameEntity* Target = nullptr;    ///< whose collider that was; null for a wall
    bool Collided = false;           ///< it met something, if only what it passed through
};
/// Changes nothing.
ShotResult CheckCollision(Contexts& p_role, const GameEntity& p_shooter, ShootInfo p_ray, float p_range);
/// The same, and where it stops it explodes if there is an area, and hurts.
ShotResult Shoot(Contexts& p_role, const GameEntity& p_shooter, const Weapon::WeaponDamage& p_damage,
                 const Weapon::WeaponAoe* p_area, ShootInfo p_ray, float p_range);
/// False, and nothing happens, when that shooter has an explosion in the same tick already.
bool AoeExplosion(Contexts& p_role, uint32_t p_shooterId, float p_damage, const Weapon::WeaponAoe& p_area,
                  Vector3 p_position);
/// The start for every tick before it.
Vector3 GetBallisticProjectilePosition(const Weapon::BallisticProjectileTrajectory& p_flight, uint32_t p_tick);

// Damage.

inline constexpr std::array ALL_HIT_PARTS = {Damages::EHitPart::Head,     Damages::EHitPart::Body,
                                             Damages::EHitPart::Legs,     Damages::EHitPart::Back,
                                             Damages::EHitPart::Critical, Damages::EHitPart::Front};

constexpr Damages::EHitPartMask Add(Damages::EHitPartMask p_mask, Damages::EHitPart p_part) {
    return static_cast<Damages::EHitPartMask>(static_cast<int32_t>(p_mask) | 1 << static_cast<int32_t>(p_part));
}
constexpr bool Contains(Damages::EHitPartMask p_mask, Damages::EHitPart p_part) {
    return Add(p_mask, p_part) == p_mask;
}

/// Head, body or legs. Who has no pose is all body.
Damages::EHitPart GetHitPart(const GameEntity& p_target, Vector3 p_point);
bool IsFromTheBack(const GameEntity& p_target, Vector3 p_point);
/// Throws the dice.
bool IsCritical(const Weapon::WeaponDamage& p_damage);
float GetMultiplier(const Weapon::WeaponDamage& p_damage, Damages::EHitPart p_part);
float GetMultiplier(const Damages::ReceivedDamageMultiplier& p_reductions, Damages::EHitPart p_part);

struct HitDamage {
    float Value = 0;  ///< a whole number
    Damages::EHitPartMask HitParts = Damages::EHitPartMask::None;
};
HitDamage CalculateDamage(const Weapon::WeaponDamage& p_damage, const GameEntity& p_target, Vector3 p_point);
/// What the target's reductions leave of it.
float GetReceivedDamage(const GameEntity& p_target, HitDamage p_hit);

/// Makes the `Damage` command of this tick, unless that attacker has one for that target. A server also tells the
/// clients around the target, which needs a `NetworkAreaOfInterest` for that.
void ApplyDamage(Contexts& p_role, uint32_t p_attackerId, uint32_t p_targetId, HitDamage p_hit, Vector3 p_position,
                 Vector3 p_direction);

}

namespace Drovix::Combat::WeaponUtil {

/// Null when it has none, and for the rest of a tick in which its weapon was destroyed.
GameEntity* GetCurrentWeapon(GameContext& p_game, const GameEntity& p_holder);
/// The weapon that obeys an input of that player: null for a frozen or unarmed one.
GameEntity* GetCommandedWeapon(GameContext& p_game, const GameEntity& p_holder);
bool IsBlocking(const GameEntity* p_weapon);
/// That of a modifier of its holder, else its own. Null for a weapon without range.
const Weapon::WeaponRange* GetWeaponRange(const GameEntity& p_weapon, GameContext& p_game);
/// Periods and charge times are cut off, not rounded: 0.25 seconds are 7 ticks.
uint32_t TicksOf(float p_seconds);

}

namespace Drovix::Holdables::HoldableUtil {

/// Null when its hands are empty.
GameEntity* GetHeldItem(GameContext& p_game, const GameEntity& p_holder);
/// Null when nobody holds it, or this role doesn't know the one who does.
GameEntity* GetHolder(GameContext& p_game, const GameEntity& p_item);

}

/// Input validators: a client drops the server's report of what it has predicted.
namespace Drovix::Combat {
bool DamageNotAlreadyExist(Contexts& p_role, const Damages::Damage& p_damage);
bool ExplosionNotAlreadyExist(Contexts& p_role, const Explosion::SpawnExplosion& p_explosion);
}
