// Chooses the clients to which a server sends. The ids can be passed to `InputService::Create`.
#pragma once
#include <cstdint>
#include <vector>

#include "core/systems/Contexts.h"
#include "data/net/Connections.h"
#include "engine/Math.h"

namespace Drovix::Networking {

using ClientIds = Engine::PooledVector<uint16_t>;

/// State of a role. Players without a client are left out. Main thread only.
class ClientFilters {
public:
    explicit ClientFilters(Contexts& p_role) : m_game(p_role.game) {}

    ClientIds GetClientsInHq() const;
    ClientIds GetClientsInExploration() const;
    ClientIds GetClientsInTeam(uint32_t p_teamId) const;
    ClientIds GetClientsInFaction(uint32_t p_factionId) const;
    /// Empty, with an error in the log, for an entity without an area or a position.
    ClientIds GetClientsInAreaOfInterest(uint32_t p_entityId) const;

private:
    GameContext& m_game;
};

namespace NetworkUtils {

/// The clients of the players in a group, or in the result of an index.
ClientIds GetClientIds(const auto& p_players) {
    ClientIds ids;
    for (const GameEntity& player : p_players)
        if (const auto* client = player.TryGet<NetworkClientRef>()) ids.push_back(client->Id);
    return ids;
}

/// False for a player on the border, and for one without a position.
bool IsInArea(const GameEntity& p_player, Vector3 p_centre, const NetworkAreaOfInterest& p_area);

}

}
