// Rigid bodies that explode where they first touch something. They fly on the server only.
#include <algorithm>

#include "core/assets/AssetsExtensions.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/Listed.h"
#include "data/body/Following.h"
#include "data/body/Physics.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "engine/Part.h"
#include "engine/physics/Contact.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Combat::Weapon {

// Starts the path of a thrown body. The server creates it here, PhysicsProjectileView releases it
// once its view is ready and reports its first contact, and PhysicsProjectileCollisionHandler
// makes the explosion there.
struct PhysicsRangeAttackHandler : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponAttack, WeaponRange, WeaponPhysics, WeaponDamage, WeaponAoe,
                                       Holdables::HoldableOwner, Networking::Snapshots::Authority>();

    void Update(GameEntity& p_weapon) {
        const GameEntity* shooter = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (!shooter) return JDebug::LogError("Cannot find shooter for this weapon");
        // A client predicts only the cool-down.
        p_weapon.Replace<WeaponLastShoot>({TimeHelpers::Now(Role())});
        if (IsServer()) Throw(p_weapon, *shooter);
    }

private:
    void Throw(const GameEntity& p_weapon, const GameEntity& p_shooter) const {
        const auto& [body, speed, elevation] = p_weapon.Get<WeaponPhysics>();
        const auto [eyes, look] = CombatUtility::GetEyesWorldTransform(Role(), p_shooter);
        // The tilt is multiplied on the right, so it turns about the thrower's own right axis,
        // wherever they look. An elevation of 0 throws straight along the look.
        const Quaternion launch = look * Quaternion::FromAxisAngle(RIGHT, -elevation);
        // The start lies along the look, not along the tilted launch, so elevation changes the
        // flight but not the point where it begins.
        const Vector3 start = eyes + look * FORWARD * WeaponUtil::GetWeaponRange(p_weapon, Game())->StartDistance;

        GameEntity& projectile = AddEntityTemplateInstance(Game().CreateEntity(), body);
        projectile.Add<PhysicsProjectile>({p_shooter.Get<Id>().Value, p_weapon.Get<Id>().Value});
        // The collision handler reads damage and blast from the projectile and ignores one that
        // lacks either.
        projectile.Put(p_weapon.Share<WeaponDamage>());
        projectile.Put(p_weapon.Share<WeaponAoe>());
        // This bounds the life of a projectile that never touches anything.
        projectile.Add<Times::Lifetime>({Config().Unique<WeaponConfigComponent>().MaxProjectileLifetime});
        projectile.Add<Transforms::Position>({start});
        // The projectile's body takes some ticks to load. It must follow the thrower until then, or a running thrower
        // would overtake it.
        projectile.Add<Transforms::FollowPosition>(
            {p_shooter.Get<Id>().Value, start - WorldTransformComputer::GetWorldPosition(&p_shooter)});
        projectile.Add<Transforms::Rotation>({launch});
        // The launch rotation gives the velocity its direction, and its length stays the weapon's
        // speed at any elevation.
        projectile.Add<Physics::Rigidbody>({false, launch * FORWARD * speed.MPS, {}, {}});
    }
};

}

namespace Drovix::Combat::Weapon::Views {

class PhysicsProjectileView final : public Drovix::Views::ObjectView<GameEntity> {
    void Initialize() override {
        // Initialize removes FollowPosition below, so a view that is loaded again finds none and
        // doesn't move a projectile in mid-flight.
        if (!Role().IsServer() || !Entity().Has<Transforms::FollowPosition>()) return;
        // The thrower must be looked up before the component with their id is removed.
        const GameEntity* thrower =
            Role().game.Find<Indices::Id>(Entity().Get<Transforms::FollowPosition>().IdToFollow);
        Entity().Remove<Transforms::FollowPosition>();
        // If the thrower is gone, the projectile is still released, but there are no eyes from
        // which to look for a wall.
        if (thrower) StayBeforeWalls(CombatUtility::GetEyesWorldPosition(Role(), *thrower));
    }

    /// Until now the projectile had no body, so the thrower could hold it into a wall or through it.
    void StayBeforeWalls(Vector3 p_eyes) {
        // Without a sphere collider the projectile is treated as a point.
        const float radius = m_ball ? m_ball->Get().Radius : 0;
        const Vector3 way = WorldTransformComputer::GetWorldPosition(&Entity()) - p_eyes;
        const LayerMask obstacles = Role().config.Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        // The ray goes one radius further than the centre, to find walls that the ball's surface
        // would touch. With the centre 1 unit away and a radius of 0.2, a wall at 1.1 is found.
        const auto wall = DrovPhysics(Role()).Raycast(p_eyes, way, way.Length() + radius,
                                                      {obstacles, Engine::EQueryTriggers::Ignore});
        if (!wall) return;
        // The centre is put one radius before the wall: 1.1 - 0.2 = 0.9. If the wall is nearer
        // than the radius, the result would be negative, so the ball starts at the eyes and not
        // behind them.
        const Vector3 start = p_eyes + way.Normalized() * std::max(wall->Distance - radius, 0.f);
        // Position is relative to the parent, while the start was computed in the world.
        Entity().Replace<Transforms::Position>({WorldTransformComputer::ParentWorldToLocal(&Entity()).Point(start)});
    }

    void OnContact(const Engine::Contact& p_contact) override {
        // A contact can come while the view has no entity, and one without points gives no place
        // for the blast.
        if (!IsLinked() || p_contact.Points.empty()) return;
        // The view changes no game state on contact. It sends the place as an input, and the
        // handler below does the rest.
        CreateInput<PhysicsProjectileCollision>(Role(), {Entity().Get<Id>().Value, p_contact.Points[0].Point});
    }

    OptionalPart<Engine::SphereCollider> m_ball{*this};
};

}

namespace Drovix::Combat {

struct PhysicsProjectileCollisionHandler : CommandHandler<Weapon::PhysicsProjectileCollision> {
    void Handle(const Weapon::PhysicsProjectileCollision& p_collision, const Command&) override {
        using namespace Weapon;
        GameEntity* projectile = Game().Find<Indices::Id>(p_collision.ProjectileId);
        // The command carries just an id, and by now the projectile may be gone. An id of some
        // other kind of entity is ignored too.
        if (!projectile || !projectile->Has<PhysicsProjectile>()) return;
        if (!projectile->Has<WeaponDamage>() || !projectile->Has<WeaponAoe>()) return;
        // The blast is centred on the point of contact, not on the projectile's own position,
        // which may differ by the time this runs.
        CombatUtility::AoeExplosion(Role(), projectile->Get<PhysicsProjectile>().ShooterId,
                                    projectile->Get<WeaponDamage>().BaseDamage, projectile->Get<WeaponAoe>(),
                                    p_collision.CollisionPoint);
        // This comes last, after the explosion has taken what it needs from the projectile.
        projectile->Set<Destroyed>(true);
    }
};

}

LISTED(Combat::Weapon::Views::PhysicsProjectileView)
SCHEDULED(Combat::Weapon::PhysicsRangeAttackHandler)
SCHEDULED(Combat::PhysicsProjectileCollisionHandler)
