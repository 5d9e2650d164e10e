// The kinds of attack: strikes, rays, projectiles, explosions.
#pragma once
#include <cstdint>
#include <optional>

#include "core/math/Speed.h"
#include "core/math/Times.h"
#include "core/math/Vectors.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Combat::Weapon {

struct WeaponMelee {
    float Range = 0;
};
FIELDS(WeaponMelee, Range)
COMPONENT(WeaponMelee, .Game = {299}, .Key = 276, .InBackup = true)

/// A strike that grows stronger the longer the button is held. Times in seconds.
struct WeaponCharge {
    float MinChargeTime = 0;
    float MaxChargeTime = 0;
    float MaxDamageModifier = 0;              ///< the factor at full charge
    std::optional<Curve> DamageByChargeTime;  ///< share of the bonus over the charge, both 0 to 1
};
FIELDS(WeaponCharge, MinChargeTime, MaxChargeTime, MaxDamageModifier, DamageByChargeTime)
COMPONENT(WeaponCharge, .Game = {.Number = 287, .Changed = 686, .Removed = 687}, .Key = 265, .InBackup = true)

/// Stands on a weapon while the button is held.
struct WeaponCharging {
    uint32_t StartTick = 0;
};
FIELDS(WeaponCharging, StartTick)
COMPONENT(WeaponCharging, .Game = {.Number = 288, .Changed = 688, .Removed = 689}, .Key = 266, .InBackup = true)

struct WeaponHitscan {
    Times::Duration TrailLifetime;
};
FIELDS(WeaponHitscan, TrailLifetime)
COMPONENT(WeaponHitscan, .Game = {292}, .Key = 269, .InBackup = true)

/// A shot whose hit is tested in this tick. It is never sent.
struct HitscanShoot {
    Vector3 Origin;
    Vector3 Direction;
    float Range = 0;
};
FIELDS(HitscanShoot, Origin, Direction, Range)
COMPONENT(HitscanShoot, .Commands = {53})

/// Stands on a weapon and describes its last shot.
struct HitscanShootTrail {
    Vector3 StartPosition;
    Vector3 EndPosition;
    bool Collided = false;
    uint32_t EndTick = 0;
};
FIELDS(HitscanShootTrail, StartPosition, EndPosition, Collided, EndTick)
COMPONENT(HitscanShootTrail, .Game = {.Number = 271, .Changed = 585}, .Key = 256, .InBackup = true)
/// The trail begins at the muzzle, whose place each client knows itself.
inline HitscanShootTrail ForWatchers(const HitscanShootTrail& p_trail) {
    const Vector3 end = VectorExtension::Rounded(p_trail.EndPosition, p_trail.Collided ? 16 : 1);
    return {end, end, p_trail.Collided, p_trail.EndTick};
}

/// Fires projectiles that fly straight on at constant speed.
struct WeaponBallistic {
    ObjectReference ProjectileTemplate;
    Drovix::Speed Speed;
};
FIELDS(WeaponBallistic, ProjectileTemplate, Speed)
COMPONENT(WeaponBallistic, .Game = {284}, .Key = 263, .InBackup = true)

/// A projectile. It waits for the next shot until it gets a trajectory.
struct BallisticProjectile {
    uint32_t ShooterId = 0;
    uint32_t WeaponId = 0;
};
FIELDS(BallisticProjectile, ShooterId, WeaponId)
COMPONENT(BallisticProjectile, .Game = {258}, .Key = 248, .InBackup = true)

struct BallisticProjectileTrajectory {
    uint32_t StartTick = 0;
    Vector3 StartPosition;
    Vector3 Direction;
    Drovix::Speed Speed;
    float MaxDistance = 0;
};
FIELDS(BallisticProjectileTrajectory, StartTick, StartPosition, Direction, Speed, MaxDistance)
COMPONENT(BallisticProjectileTrajectory, .Game = {259}, .Key = 249, .InBackup = true)

/// Stands on a server's projectile that flies. It says how many ticks ago its shooter saw the others when it was
/// launched, and stays as it is, so that no client can make it longer during the flight.
struct SeenAtLaunch {
    int32_t TicksAgo = 0;
};
FIELDS(SeenAtLaunch, TicksAgo)
COMPONENT(SeenAtLaunch, .Game = {709})

/// Throws a rigid body that explodes when it first touches something.
struct WeaponPhysics {
    ObjectReference ProjectileTemplate;
    Drovix::Speed InitialSpeed;
    float InitialAngle = 0;  ///< degrees above the eyes' direction
};
FIELDS(WeaponPhysics, ProjectileTemplate, InitialSpeed, InitialAngle)
COMPONENT(WeaponPhysics, .Game = {300}, .Key = 277, .InBackup = true)

struct PhysicsProjectile {
    uint32_t ShooterId = 0;
    uint32_t WeaponId = 0;
};
FIELDS(PhysicsProjectile, ShooterId, WeaponId)
COMPONENT(PhysicsProjectile, .Game = {.Number = 274, .Changed = 623}, .Key = 257, .InBackup = true)

/// The projectile's view reports what it has hit. It is never sent.
struct PhysicsProjectileCollision {
    uint32_t ProjectileId = 0;
    Vector3 CollisionPoint;
};
FIELDS(PhysicsProjectileCollision, ProjectileId, CollisionPoint)
COMPONENT(PhysicsProjectileCollision, .Commands = {65})

/// A weapon whose shots explode. Its projectiles have the same component.
struct WeaponAoe {
    float Range = 0;
    Times::Duration ExplosionDelay;                   ///< from the hit to the blast
    std::optional<Curve> ExplosionDamageAttenuation;  ///< factor over the distance, 0 the centre to 1 the edge
    bool DamageOnImpact = false;                      ///< the hit itself hurts too
};
FIELDS(WeaponAoe, Range, ExplosionDelay, ExplosionDamageAttenuation, DamageOnImpact)
COMPONENT(WeaponAoe, .Game = {280}, .Key = 260, .InBackup = true)

struct Explosion {
    uint32_t ShooterId = 0;
    Vector3 Position;
    uint32_t ExplosionTick = 0;
    float Range = 0;
    float Damage = 0;
    std::optional<Curve> AttenuationCurve;
};
FIELDS(Explosion, ShooterId, Position, ExplosionTick, Range, Damage, AttenuationCurve)
COMPONENT(Explosion, .Game = {.Number = 270, .Changed = 85}, .InBackup = true)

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
COMPONENT(SpawnExplosion, .Commands = {50}, .Key = 239)
INPUT(SpawnExplosion, .From = Server)

/// The key by which a command is found.
struct SpawnExplosionKey {
    uint32_t ShooterId = 0;
    uint32_t ExplosionTick = 0;
    friend bool operator==(const SpawnExplosionKey&, const SpawnExplosionKey&) = default;
};
FIELDS(SpawnExplosionKey, ShooterId, ExplosionTick)

}

namespace Drovix::Indices {

struct SpawnExplosionKey {
    uint32_t ShooterId = 0, ExplosionTick = 0;
    friend bool operator==(const SpawnExplosionKey&, const SpawnExplosionKey&) = default;
};
FIELDS(SpawnExplosionKey, ShooterId, ExplosionTick)

struct SpawnExplosion : OneByRule<SpawnExplosionKey, In::Commands> {};
struct BallisticProjectileIdle : OneByRule<uint32_t, In::Game> {};

}
