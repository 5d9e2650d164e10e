// Every role makes its own explosion from the same command. The server's explosion does damage, and the clients' ones
// are visible.
#include <cmath>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/Arena.h"
#include "data/body/Physics.h"
#include "data/replication/Snapshots.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Combat::Explosion {

using Transforms::Position;

/// A command stays for a while, so that neither a replay nor the server's report makes its explosion again.
struct SpawnExplosionHandler : ActiveCommandHandler<SpawnExplosion, 20> {
    void Handle(const SpawnExplosion& p_spawn, const Command&) override {
        const auto& [shooter, position, tick, range, damage, attenuation] = p_spawn;
        GameEntity& explosion = Game().CreateEntity();
        AddEntityTemplateInstance(explosion, Config().Unique<Weapon::WeaponConfigComponent>().ExplosionTemplate);
        explosion.Add<Position>({position});
        explosion.Add<Weapon::Explosion>({shooter, position, tick, range, damage, attenuation});
        // Without this flag, clients would get a second explosion in a snapshot.
        explosion.Set<Networking::Snapshots::PrivateToServer>(IsServer());
    }
};

struct ServerWeaponExplosionApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Position, Weapon::Explosion>();

    void Update(GameEntity& p_explosion) {
        const Weapon::Explosion& blast = p_explosion.Get<Weapon::Explosion>();
        if (blast.ExplosionTick > TimeHelpers::Now(Role())) return;
        p_explosion.Set<Destroyed>(true);
        const GameEntity* shooter = Game().Find<Indices::Id>(blast.ShooterId);
        if (!shooter) return;
        const Vector3 center = p_explosion.Get<Position>().Value;
        const LayerMask layers = Config().Unique<Physics::LayersConfigComponent>().AttackMask;
        for (const Engine::Collider* collider :
             DrovPhysics(Role()).OverlapBox(center, ONE * (2 * blast.Range), Quaternion::IDENTITY, {layers})) {
            const GameEntity* target = CombatUtility::TryGetTargetEntity(*collider);
            if (CombatUtility::CanBeDamaged(target) && !CombatUtility::IgnoreCollision(*shooter, *target) &&
                CombatUtility::Reaches(Role(), center, *target, *collider))
                Hurt(blast, *target, PlaceOf(*collider, *target, center) - center);
        }
    }

private:
    /// Returns the place of the target's feet. For a building, it returns the height that is nearest to the blast: a
    /// turret is higher than a grenade reaches.
    Vector3 PlaceOf(const Engine::Collider& p_collider, const GameEntity& p_target, Vector3 p_center) const {
        Vector3 place = p_collider.Owner().WorldPosition();
        if (!m_buildings.Matches(p_target)) return place;
        const auto [middle, half] = p_collider.WorldBounds();
        place.Y = Clamp(p_center.Y, place.Y, middle.Y + half.Y);
        return place;
    }

    void Hurt(const Weapon::Explosion& p_blast, const GameEntity& p_target, Vector3 p_offset) const {
        const float distance = p_offset.Length();
        if (distance > p_blast.Range || p_blast.Range <= 0) return;
        const float share = p_blast.AttenuationCurve ? p_blast.AttenuationCurve->Evaluate(distance / p_blast.Range) : 1;
        CombatUtility::ApplyDamage(Role(), p_blast.ShooterId, p_target.Get<Id>().Value,
                                   {std::floor(p_blast.Damage * share), Damages::EHitPartMask::Body},
                                   CombatUtility::GetBodyWorldPosition(Role(), p_target), p_offset.Normalized());
    }

    const MatcherOf<In::Game> m_buildings = AnyOf<Arena::Core, Arena::Turret>();
};

struct ClientWeaponExplosionApplier : DrovSystem {
    /// The time for which the entity stays after the blast, so that its views can play to their end.
    static constexpr Times::Duration AFTERGLOW{30};
    static constexpr auto Whom = AllOf<Weapon::Explosion>().NoneOf<Times::Lifetime>();

    void Update(GameEntity& p_explosion) {
        const uint32_t blast = p_explosion.Get<Weapon::Explosion>().ExplosionTick;
        p_explosion.Add<Times::Lifetime>({Times::Duration::Between(TimeHelpers::Now(Role()), blast) + AFTERGLOW});
    }
};

}

SCHEDULED(Combat::Explosion::SpawnExplosionHandler)
SCHEDULED(Combat::Explosion::ServerWeaponExplosionApplier)
SCHEDULED(Combat::Explosion::ClientWeaponExplosionApplier)
