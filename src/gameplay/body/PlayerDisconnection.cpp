// A player stays for a while after its connection was lost, so that the user finds it unchanged.
#include "backend/users/Whitelist.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/backend/Whitelist.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"

namespace Drovix::Players {

using Networking::NetworkClientRef;
using Networking::Snapshots::Authority;

struct PlayerNetworkClientRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Player, NetworkClientRef>();
    void Update(GameEntity& p_player) {
        const NetworkEntity* client = Network().Find<Indices::NetworkClientId>(p_player.Get<NetworkClientRef>().Id);
        // A client that leaves in this tick counts as gone, because nothing can be sent to it any more.
        const auto* connected = client && !client->Is<Destroyed>() ? client->TryGet<Users::UniqueUserRef>() : nullptr;
        const auto* own = p_player.TryGet<Users::UserRef>();
        if (!connected || !own || connected->UserID != own->UserID) p_player.Remove<NetworkClientRef>();
    }
};

/// Waits until the server has reached the backend, because after a restart nobody can come back before that.
struct PlayerDisconnectedSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Player>().NoneOf<NetworkClientRef, PlayerDisconnected, AI::PlayerBot>();
    bool IsReady() const { return DB().HasUnique<DB::WhitelistUsers>(); }
    void Update(GameEntity& p_player) { p_player.Add<PlayerDisconnected>({TimeHelpers::Now(Role())}); }
};

struct PlayerDisconnectedUnsetter : AComponentRemover<GameEntity, PlayerDisconnected> {
    static constexpr auto Whom = AllOf<Player, NetworkClientRef, PlayerDisconnected>();
};

/// Only the server that simulates a player waits until the player comes back. Other servers destroy theirs at once.
struct PlayerDisconnectedDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Player, PlayerDisconnected>().NoneOf<Authority>();
    void Update(GameEntity& p_player) { p_player.Set<Destroyed>(true); }
};

struct PlayerDespawnerTimerStarter : DrovSystem {
    static constexpr auto DESPAWN_DURATION = Times::Duration::FromSeconds(120);
    static constexpr auto FTUE_DESPAWN_DURATION = Times::Duration::FromSeconds(10);
    static constexpr auto Whom = AllOf<Player, PlayerDisconnected, Authority>().NoneOf<PlayerDespawnTimer>();

    void Update(GameEntity& p_player) {
        GameEntity& timer = Game().CreateEntity();
        // The timer doesn't start at the tick in PlayerDisconnected. Another server may have written that tick, and its
        // clock can be hours behind. A player who comes from there would be despawned before its client has connected
        // here, and would lose its team.
        timer.Add<Times::Timer>(
            {TimeHelpers::Now(Role()), p_player.Has<InFTUe>() ? FTUE_DESPAWN_DURATION : DESPAWN_DURATION});
        timer.Add<CascadeDestroyed>({p_player.Get<Id>().Value});
        p_player.Add<PlayerDespawnTimer>({timer.Get<Id>().Value});
    }
};

struct PlayerDespawnerTimerCanceler : DrovSystem {
    static constexpr auto Whom = AllOf<Player, PlayerDespawnTimer>().NoneOf<PlayerDisconnected>();
    void Update(GameEntity& p_player) {
        if (GameEntity* timer = Game().Find<Indices::Id>(p_player.Get<PlayerDespawnTimer>().TimerId))
            timer->Set<Destroyed>(true);
        p_player.Remove<PlayerDespawnTimer>();
    }
};

struct PlayerDespawnerTimerEnder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, PlayerDespawnTimer, Authority>();

    void Update(GameEntity& p_player) {
        GameEntity* timer = Game().Find<Indices::Id>(p_player.Get<PlayerDespawnTimer>().TimerId);
        if (!timer) return p_player.Remove<PlayerDespawnTimer>();  // another system creates a new timer
        if (!timer->Is<Times::TimerFinished>()) return;
        // Without the services nobody can come back, so the player gets the whole time again.
        if (!Role().State<DB::WhitelistFailure>().Reason.empty()) {
            timer->Set<Destroyed>(true);
            return p_player.Remove<PlayerDespawnTimer>();
        }
        if (const auto* id = p_player.TryGet<Worlds::WorldId>()) {
            WorldEntity* shared = World().Find<Indices::WorldId>(id->Value);
            // After a restart, the server gets the state of the world a moment later. The player must leave that, too.
            if (!shared) return;
            shared->Set<Destroyed>(true);
        }
        p_player.Set<Destroyed>(true);
    }
};

}

SCHEDULED(Players::PlayerNetworkClientRemover)
SCHEDULED(Players::PlayerDisconnectedSetter)
SCHEDULED(Players::PlayerDisconnectedUnsetter)
SCHEDULED(Players::PlayerDisconnectedDestroyer)
SCHEDULED(Players::PlayerDespawnerTimerStarter)
SCHEDULED(Players::PlayerDespawnerTimerCanceler)
SCHEDULED(Players::PlayerDespawnerTimerEnder)
