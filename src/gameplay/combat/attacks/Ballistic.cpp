// Projectiles whose place is computed from the tick. Only a server can create entities that others see. So it keeps one
// projectile ready for each weapon, and only the holder's client gets it. That client can then launch it in the same
// tick as the server.
#include "core/assets/AssetsExtensions.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "gameplay/body/Rewind.h"
#include "gameplay/body/Rigidbodies.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::Combat::Weapon {

using Holdables::HoldableOwner;
using Networking::Snapshots::Authority;
using Networking::Snapshots::Predicted;
using Networking::Snapshots::PrivateToPlayer;

// Keeps a spare projectile waiting for each owned ballistic weapon. BallisticRangeAttackHandler
// looks it up by weapon id and gives it a trajectory. From then on BallisticProjectileUpdater
// moves it and tests it for hits.
struct BallisticProjectileCreator : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponRange, WeaponBallistic, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        const uint32_t weapon = p_weapon.Get<Id>().Value, owner = p_weapon.Get<HoldableOwner>().OwnerId;
        // A weapon whose idle projectile is found gets no second one, so repeated updates don't
        // pile up entities.
        if (Game().Find<Indices::BallisticProjectileIdle>(weapon)) return;
        GameEntity& projectile = Game().CreateEntity();
        AddEntityTemplateInstance(projectile, p_weapon.Get<WeaponBallistic>().ProjectileTemplate);
        // This mark and the next belong to the waiting time. On the server, Launch takes both off
        // again.
        projectile.Add<PrivateToPlayer>({owner});
        projectile.Add<CascadeDestroyed>({weapon});
        // The owner's id is stored here because the updater and the prediction filter later work
        // from the projectile alone, without the weapon.
        projectile.Add<BallisticProjectile>({owner, weapon});
    }
};

// Turns an attack into a flight. It has no server check in Whom, so a predicting client runs the
// same launch on its own idle projectile.
struct BallisticRangeAttackHandler : DrovSystem {
    static constexpr auto Whom =
        AllOf<WeaponAttack, WeaponRange, WeaponBallistic, WeaponDamage, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        const GameEntity* shooter = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (!shooter) return JDebug::LogError("Cannot find shooter for this weapon");
        // The shot is recorded before the projectile is looked up, so the time of the last shot is
        // set even if none is ready.
        p_weapon.Replace<WeaponLastShoot>({TimeHelpers::Now(Role())});
        if (GameEntity* projectile = Game().Find<Indices::BallisticProjectileIdle>(p_weapon.Get<Id>().Value))
            Launch(*projectile, p_weapon, *shooter);
        else if (IsServer())  // on a client, the projectile may still be on its way
            JDebug::LogError("Cannot find idle projectile for this weapon");
    }

private:
    void Launch(GameEntity& p_projectile, const GameEntity& p_weapon, const GameEntity& p_shooter) const {
        const WeaponRange range = *WeaponUtil::GetWeaponRange(p_weapon, Game());
        const auto [origin, direction] = CombatUtility::GetShootInfo(Role(), p_shooter, p_weapon, range);
        const Physics::Rigidbody* ride = Physics::BodyAbove(Game(), p_shooter);
        // A moving body under the shooter adds the part of its velocity that lies along the shot.
        // With a weapon speed of 40 and a ride at 10, a shot straight ahead flies at 50, one
        // straight back at 30, and one to the side at 40.
        const Speed speed = p_weapon.Get<WeaponBallistic>().Speed + Speed{ride ? Dot(ride->Velocity, direction) : 0.f};
        // The trajectory holds all that is needed to compute the place at a given tick. Adding it
        // also lets the updater match this projectile.
        p_projectile.Add<BallisticProjectileTrajectory>(
            {TimeHelpers::Now(Role()), origin, direction, speed, range.Range});
        p_projectile.Replace<Transforms::Position>({origin});
        // The updater reads damage and blast from the projectile, not from the weapon, so both
        // must travel with it.
        p_projectile.Put(p_weapon.Share<WeaponDamage>());
        if (p_weapon.Has<WeaponAoe>()) p_projectile.Put(p_weapon.Share<WeaponAoe>());
        if (!IsServer()) return;
        // The age is measured once, at launch, and kept for the whole flight, because each later
        // step passes it to Shoot.
        p_projectile.Add<SeenAtLaunch>({Transforms::AgeSeenBy(Role(), p_shooter, Transforms::EAim::InFlight)});
        // A limit that doesn't depend on distance: a very slow projectile might neither hit
        // anything nor pass its range.
        p_projectile.Replace<Times::Lifetime>({Config().Unique<WeaponConfigComponent>().MaxProjectileLifetime});
        p_projectile.Replace<Networking::NetworkAreaOfInterest>({2 * range.Range, false});
        // Until this is removed, the projectile is the holder's alone. Now other clients may get
        // it too.
        p_projectile.Remove<PrivateToPlayer>();
        // A projectile in flight must no longer share the fate of its weapon.
        p_projectile.Remove<CascadeDestroyed>();
    }
};

// Advances launched projectiles by one tick. It computes the step from the trajectory, so an error
// in the stored Position can't add up.
struct BallisticProjectileUpdater : DrovSystem {
    static constexpr auto Whom =
        AllOf<BallisticProjectile, BallisticProjectileTrajectory, WeaponDamage, Views::ShouldLoadView, Authority>();

    void Update(GameEntity& p_projectile) {
        const auto& flight = p_projectile.Get<BallisticProjectileTrajectory>();
        const uint32_t now = TimeHelpers::Now(Role());
        // The shot covers the whole way since the last tick. If the projectile moves 2 units per
        // tick, the ray is 2 units long, and a thin target between the two places isn't skipped.
        const Vector3 from = CombatUtility::GetBallisticProjectilePosition(flight, now - 1);
        const Vector3 to = CombatUtility::GetBallisticProjectilePosition(flight, now);
        // Squares are compared to save a root: at 51 units with a limit of 50, 2601 is more than
        // 2500. The test looks at the end of the step and comes before the shot, so a step that
        // ends past the limit does no damage.
        if ((to - flight.StartPosition).SqrLength() > flight.MaxDistance * flight.MaxDistance)
            return HideOrDestroy(p_projectile);
        const GameEntity* shooter = Game().Find<Indices::Id>(p_projectile.Get<BallisticProjectile>().ShooterId);
        // Without a shooter there is nobody to shoot for, so the hit test is left out. The range
        // test above still ends the flight.
        if (!shooter) return;
        const auto result = CombatUtility::Shoot(Role(), *shooter, p_projectile.GetOrDefault<SeenAtLaunch>().TicksAgo,
                                                 p_projectile.Get<WeaponDamage>(), p_projectile.TryGet<WeaponAoe>(),
                                                 {from, (to - from).Normalized()}, Distance(from, to));
        if (result.Hit)
            HideOrDestroy(p_projectile);
        else
            p_projectile.Replace<Transforms::Position>({to});
    }

private:
    /// The entity belongs to the server, so a client can only hide it.
    void HideOrDestroy(GameEntity& p_projectile) const {
        // Whom asks for ShouldLoadView, so hiding the projectile also stops this system from
        // moving it or hitting with it again.
        if (IsClient())
            p_projectile.Set<Views::ShouldLoadView>(false);
        else
            p_projectile.Set<Destroyed>(true);
    }
};

/// The shooter's client moves the projectile in the same ticks as the server.
struct BallisticProjectilePredictionFilter : DrovSystem {
    // Leaving out marked projectiles means that the mark is added once. Idle ones match as well,
    // so they can be marked before they are launched.
    static constexpr auto Whom = AllOf<BallisticProjectile>().NoneOf<Predicted>();
    void Update(GameEntity& p_projectile) {
        p_projectile.Add<Predicted>({p_projectile.Get<BallisticProjectile>().ShooterId});
    }
};

}

SCHEDULED(Combat::Weapon::BallisticProjectileCreator)
SCHEDULED(Combat::Weapon::BallisticRangeAttackHandler)
SCHEDULED(Combat::Weapon::BallisticProjectileUpdater)
SCHEDULED(Combat::Weapon::BallisticProjectilePredictionFilter)
