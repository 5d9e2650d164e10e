// The kinds of attack: strikes, rays, projectiles, explosions.
#pragma once
#include <cstdint>
#include <optional>

#include "core/math/Speed.h"
#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Combat::Weapon {

struct WeaponMelee {
    float Range = 0;
};
FIELDS(WeaponMelee, Range)

/// A strike that grows stronger the longer the button is held. Times in seconds.
struct WeaponCharge {
    float MinChargeTime = 0;
    float MaxChargeTime = 0;
    float MaxDamageModifier = 0;              ///< the factor at full charge
    std::optional<Curve> DamageByChargeTime;  ///< share of the bonus over the charge, both 0 to 1
};
FIELDS(WeaponCharge, MinChargeTime, MaxChargeTime, MaxDamageModifier, DamageByChargeTime)

/// While the button is held.
struct WeaponCharging {
    uint32_t StartTick = 0;
};
FIELDS(WeaponCharging, StartTick)

struct WeaponHitscan {
    Times::Duration TrailLifetime;
};
FIELDS(WeaponHitscan, TrailLifetime)

/// A shot to test in this tick. Never leaves the process.
struct HitscanShoot {
    Vector3 Origin;
    Vector3 Direction;
    float Range = 0;
};
FIELDS(HitscanShoot, Origin, Direction, Range)

/// On the weapon: its last shot.
struct HitscanShootTrail {
    Vector3 StartPosition;
    Vector3 EndPosition;
    bool Collided = false;
    uint32_t EndTick = 0;
};
FIELDS(HitscanShootTrail, StartPosition, EndPosition, Collided, EndTick)

/// Fires projectiles that fly straight on at constant speed.
struct WeaponBallistic {
    ObjectReference ProjectileTemplate;
    Drovix::Speed Speed;
};
FIELDS(WeaponBallistic, ProjectileTemplate, Speed)

/// Idle, ready for the next shot, until it has a trajectory.
struct BallisticProjectile {
    uint32_t ShooterId = 0;
    uint32_t WeaponId = 0;
};
FIELDS(BallisticProjectile, ShooterId, WeaponId)

struct BallisticProjectileTrajectory {
    uint32_t StartTick = 0;
    Vector3 StartPosition;
    Vector3 Direction;
    Drovix::Speed Speed;
    float MaxDistance = 0;
};
FIELDS(BallisticProjectileTrajectory, StartTick, StartPosition, Direction, Speed, MaxDistance)

/// Throws a rigid body that explodes when it first touches something.
struct WeaponPhysics {
    ObjectReference ProjectileTemplate;
    Drovix::Speed InitialSpeed;
    float InitialAngle = 0;  ///< degrees above the eyes' direction
};
FIELDS(WeaponPhysics, ProjectileTemplate, InitialSpeed, InitialAngle)

struct PhysicsProjectile {
    uint32_t ShooterId = 0;
    uint32_t WeaponId = 0;
};
FIELDS(PhysicsProjectile, ShooterId, WeaponId)

/// Told by the projectile's view. Never leaves the process.
struct PhysicsProjectileCollision {
    uint32_t ProjectileId = 0;
    Vector3 CollisionPoint;
};
FIELDS(PhysicsProjectileCollision, ProjectileId, CollisionPoint)

/// A weapon whose shots explode. Projectiles carry that of their weapon.
struct WeaponAoe {
    float Range = 0;
    Times::Duration ExplosionDelay;                   ///< from the hit to the blast
    std::optional<Curve> ExplosionDamageAttenuation;  ///< factor over the distance, 0 the centre to 1 the edge
    bool DamageOnImpact = false;                      ///< the hit itself hurts too
};
FIELDS(WeaponAoe, Range, ExplosionDelay, ExplosionDamageAttenuation, DamageOnImpact)

struct Explosion {
    uint32_t ShooterId = 0;
    Vector3 Position;
    uint32_t ExplosionTick = 0;
    float Range = 0;
    float Damage = 0;
    std::optional<Curve> AttenuationCurve;
};
FIELDS(Explosion, ShooterId, Position, ExplosionTick, Range, Damage, AttenuationCurve)

IN_BACKUP(WeaponMelee, WeaponCharge, WeaponCharging, WeaponHitscan, HitscanShootTrail, WeaponBallistic)
IN_BACKUP(BallisticProjectile, BallisticProjectileTrajectory, WeaponPhysics, PhysicsProjectile, WeaponAoe, Explosion)

}

namespace Drovix::Combat::Explosion {

/// Asks every role for an explosion: one for each shooter and tick.
struct SpawnExplosion {
    uint32_t ShooterId = 0;
    Vector3 Position;
    uint32_t ExplosionTick = 0;
    float Range = 0;
    float Damage = 0;
    std::optional<Curve> AttenuationCurve;
};
FIELDS(SpawnExplosion, ShooterId, Position, ExplosionTick, Range, Damage, AttenuationCurve)

/// What a command is found by.
struct SpawnExplosionKey {
    uint32_t ShooterId = 0;
    uint32_t ExplosionTick = 0;
    friend bool operator==(const SpawnExplosionKey&, const SpawnExplosionKey&) = default;
};
FIELDS(SpawnExplosionKey, ShooterId, ExplosionTick)

}
