// Decides which role simulates an entity. A server simulates all, a client only its own and those that it predicts for
// its player.
#include "core/systems/Scheduled.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Attacks.h"
#include "data/combat/Holdables.h"
#include "data/net/Connections.h"
#include "data/realm/Zones.h"
#include "data/replication/Snapshots.h"
#include "ecs/ContextListener.h"
#include "replication/authority/LocalPlayer.h"

namespace Drovix::Networking::Snapshots {

/// Adds the flag without telling any listener. So it must be the first listener of a new entity: groups then see the
/// flag when the id is added.
struct ServerAuthoritySetter : DrovSystem, AContextListener {
    void Initialize() { Listen(Game()); }

private:
    void OnCreated(Entity& p_entity) override { p_entity.PutSilently(NUMBER<In::Game, Authority>, m_flag); }

    const AnyComponent m_flag = MakeComponent<Authority>({});
};

static bool IsPredictedBy(const GameEntity& p_entity, uint32_t p_player) {
    const auto* predicted = p_entity.TryGet<Predicted>();
    return predicted && predicted->PlayerId == p_player;
}

struct ClientAuthorityRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Authority, Networked>();
    void Update(GameEntity& p_entity) { p_entity.Set<Authority>(IsPredictedBy(p_entity, LocalPlayerId(Game()))); }
};

struct ClientPredictedAuthoritySetter : DrovSystem {
    static constexpr auto Whom = AllOf<Predicted>().NoneOf<Authority>();
    void UpdateAll(GameEntities p_entities) {
        const uint32_t player = LocalPlayerId(Game());
        for (GameEntity* entity : p_entities)
            if (IsPredictedBy(*entity, player)) entity->Set<Authority>(true);
    }
};

struct ClientOffsyncAuthoritySetter : DrovSystem {
    static constexpr auto Whom = AllOf<Id>().NoneOf<Networked, Authority>();
    void Update(GameEntity& p_entity) { p_entity.Set<Authority>(true); }
};

struct PlayerPredictionFilter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player>().NoneOf<Predicted>();
    void Update(GameEntity& p_player) { p_player.Add<Predicted>({p_player.Get<Id>().Value}); }
};

/// This filter must check its entities in every tick, because items get new owners.
struct HoldablesPredictionFilter : DrovSystem {
    static constexpr auto Whom = AllOf<Holdables::Holdable>();

    void Update(GameEntity& p_item) {
        const auto* tool = p_item.TryGet<Holdables::HoldableToolOwner>();
        const auto* held = p_item.TryGet<Holdables::HoldableOwner>();
        const uint32_t owner = tool ? tool->OwnerId : held ? held->OwnerId : 0;
        if (owner != 0 && !IsPredictedBy(p_item, owner)) p_item.Replace<Predicted>({owner});
        if (owner == 0) p_item.TryRemove<Predicted>();
    }
};

struct BallisticProjectilePredictionFilter : DrovSystem {
    using Projectile = Combat::Weapon::BallisticProjectile;
    static constexpr auto Whom = AllOf<Projectile>().NoneOf<Predicted>();
    void Update(GameEntity& p_projectile) { p_projectile.Add<Predicted>({p_projectile.Get<Projectile>().ShooterId}); }
};

struct PlayerInZonePredictionFilter : DrovSystem {
    static constexpr auto Whom = AllOf<Zones::EntityInZone>().NoneOf<Predicted>();
    void Update(GameEntity& p_stay) { p_stay.Add<Predicted>({p_stay.Get<Zones::EntityInZone>().EntityId}); }
};

struct CinematicPredictionFilter : DrovSystem {
    static constexpr auto Whom = AllOf<Cinematics::Cinematic, PrivateToPlayer>().NoneOf<Predicted>();
    void Update(GameEntity& p_cinematic) { p_cinematic.Add<Predicted>({p_cinematic.Get<PrivateToPlayer>().PlayerId}); }
};

}

SCHEDULED(Networking::Snapshots::ServerAuthoritySetter)
SCHEDULED(Networking::Snapshots::ClientAuthorityRemover)
SCHEDULED(Networking::Snapshots::ClientPredictedAuthoritySetter)
SCHEDULED(Networking::Snapshots::ClientOffsyncAuthoritySetter)
SCHEDULED(Networking::Snapshots::PlayerPredictionFilter)
SCHEDULED(Networking::Snapshots::HoldablesPredictionFilter)
SCHEDULED(Networking::Snapshots::BallisticProjectilePredictionFilter)
SCHEDULED(Networking::Snapshots::PlayerInZonePredictionFilter)
SCHEDULED(Networking::Snapshots::CinematicPredictionFilter)
