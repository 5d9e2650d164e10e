// To whom a server sends: the client ids of some of its players, as `InputService::Create` takes them.
#pragma once
#include <cstdint>
#include <vector>

#include "core/systems/Contexts.h"
#include "data/net/Connections.h"
#include "engine/Math.h"

namespace Drovix::Networking {

using ClientIds = Engine::PooledVector<uint16_t>;

/// `Contexts::ClientFilters`. Players without a client are left out. Main thread only.
class ClientFilters {
public:
    explicit ClientFilters(GameContext& p_game) : m_game(p_game) {}

    ClientIds GetClientsInHq() const;
    ClientIds GetClientsInExploration() const;
    ClientIds GetClientsInTeam(uint32_t p_teamId) const;
    ClientIds GetClientsInFaction(uint32_t p_factionId) const;
    /// Nobody, and an error in the log, for an entity without area or position.
    ClientIds GetClientsInAreaOfInterest(uint32_t p_entityId) const;

private:
    GameContext& m_game;
};

namespace NetworkUtils {

/// Of a group, or of what an index has found.
ClientIds GetClientIds(const auto& p_players) {
    ClientIds ids;
    for (const GameEntity& player : p_players)
        if (const auto* client = player.TryGet<NetworkClientRef>()) ids.push_back(client->Id);
    return ids;
}

/// On the border is outside, and so is who has no position.
bool IsInArea(const GameEntity& p_player, Vector3 p_centre, const NetworkAreaOfInterest& p_area);

}

}
