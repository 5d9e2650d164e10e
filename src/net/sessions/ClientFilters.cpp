/*
 * Turns questions about the game's state into lists of client ids. Headquarters and exploration
 * are groups of components, team and faction are lookups in an index, and an area is a distance
 * test on each player with a client. The system at the end gives a client's own player such an id,
 * too.
 */
#include "net/sessions/ClientFilters.h"

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/ClientIds.h"
#include "data/world/Episodes.h"

namespace Drovix::Networking {

using NetworkUtils::GetClientIds;
using Players::Player;
using Transforms::Position;

ClientIds ClientFilters::GetClientsInHq() const {
    return GetClientIds(m_game.GetGroup(AllOf<Player, NetworkClientRef, Episodes::InHQ>()));
}

ClientIds ClientFilters::GetClientsInExploration() const {
    return GetClientIds(m_game.GetGroup(AllOf<Player, NetworkClientRef, Episodes::InExploration>()));
}

// The index isn't limited to players with a client, as the groups above are, so GetClientIds has
// to skip the others.
ClientIds ClientFilters::GetClientsInTeam(uint32_t p_teamId) const {
    return GetClientIds(m_game.Find<Indices::PlayersByTeam>(p_teamId));
}

ClientIds ClientFilters::GetClientsInFaction(uint32_t p_factionId) const {
    return GetClientIds(m_game.Find<Indices::PlayersByFaction>(p_factionId));
}

ClientIds ClientFilters::GetClientsInAreaOfInterest(uint32_t p_entityId) const {
    const GameEntity* entity = m_game.Find<Indices::Id>(p_entityId);
    const auto* area = entity ? entity->TryGet<NetworkAreaOfInterest>() : nullptr;
    const auto* position = entity ? entity->TryGet<Position>() : nullptr;
    if (!area || !position) {
        JDebug::LogError("Entity was missing or no AreaOfInterest with this id " + std::to_string(p_entityId));
        return {};
    }
    ClientIds ids;
    // If the entity is itself a player with a client, it is at distance 0 and gets into its own
    // list, unless the radius is 0.
    for (const GameEntity& player : m_game.GetGroup(AllOf<Player, NetworkClientRef>()))
        if (NetworkUtils::IsInArea(player, position->Value, *area)) ids.push_back(player.Get<NetworkClientRef>().Id);
    return ids;
}

bool NetworkUtils::IsInArea(const GameEntity& p_player, Vector3 p_centre, const NetworkAreaOfInterest& p_area) {
    const auto* position = p_player.TryGet<Position>();
    if (!position) return false;
    const auto [x, y, z] = p_centre - position->Value;
    // Compares squares, which saves the root. With a radius of 10 and a difference of (6, 5, 7), a
    // 2D area gives 85 < 100, inside; with the height it is 110, outside.
    return x * x + z * z + (p_area.Is2D ? 0 : y * y) < p_area.Value * p_area.Value;
}

/// Gives a client's own player a client id. So the client's own inputs find their player by the client id, as on the
/// server.
struct FakeClientRefLocal : DrovSystem {
    void Execute() {
        GameEntity* local = LocalPlayerOf(Game());
        GameEntity* holder = Game().Find<Indices::PlayerByClient>(FAKE_LOCAL_ID);
        if (holder == local) return;
        // The old holder loses the id first, so that two players never share it. If the new player
        // has no Authority yet, nobody holds the id, and a later call tries again.
        if (holder) holder->Remove<NetworkClientRef>();
        if (local && local->Is<Snapshots::Authority>()) local->Replace<NetworkClientRef>({FAKE_LOCAL_ID});
    }
};

}

SCHEDULED(Networking::FakeClientRefLocal)
