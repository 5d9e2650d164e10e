// Decides which role simulates an entity. A server simulates all, a client only its own and those that it predicts for
// its player.
#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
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

}

SCHEDULED(Networking::Snapshots::ServerAuthoritySetter)
SCHEDULED(Networking::Snapshots::ClientAuthorityRemover)
SCHEDULED(Networking::Snapshots::ClientPredictedAuthoritySetter)
SCHEDULED(Networking::Snapshots::ClientOffsyncAuthoritySetter)
SCHEDULED(Networking::Snapshots::PlayerPredictionFilter)
