// A hub full of players, for benchmarks.
#pragma once
#include <algorithm>
#include <random>

#include "bench/Sink.h"
#include "data/body/Controls.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "tests/TestEpisode.h"
#include "tests/backend/TestUser.h"

namespace Drovix::Networking {

// Fills a match's server with players who have no real network behind them, and makes them move.
// The constructor ticks the match until the server is ready, joins the players one by one, then
// ticks on until all have arrived with the grounded controller. After that, a call of Stroll
// before a tick acknowledges snapshots for all clients and gives the walkers their commands. Every
// endpoint made here shares one Sink, so its count covers the whole crowd.
class Hub {
public:
    /// Nobody makes snapshots for these players when p_areSent is false.
    explicit Hub(int p_players, std::vector<ETarget> p_roles = {ETarget::Server}, bool p_areSent = true)
        : Match(std::move(p_roles), TestMatch::ConfigsWithRealm()), m_areSent(p_areSent) {
        while (!IsReadyForPlayers(Server())) Match.RunTicks();
        const uint32_t holder = Server().network.GetGroup(AllOf<NetworkHolder>()).Single()->Get<Id>().Value;
        for (int i = 0; i < p_players; ++i) Join(holder, i);
        const auto isIn = [](const GameEntity* p_player) {
            return p_player && p_player->Is<Episodes::InHQ>() && p_player->Is<Controls::PlayerControllerGrounded>();
        };
        const auto areIn = [&] {
            return std::ranges::all_of(m_connections,
                                       [&](const NetworkEntity* p_client) { return isIn(PlayerOf(*p_client)); });
        };
        // The limit keeps a failed arrival from ticking forever: the throw comes after 3001 ticks
        // and carries the match's errors.
        for (int i = 0; !areIn(); ++i) {
            if (i > 3000) throw std::runtime_error("They don't arrive\n" + Match.Errors());
            Match.RunTicks();
        }
    }

    Contexts& Server() { return Match.Server(); }
    GameEntity* PlayerOf(const NetworkEntity& p_client) {
        return Server().game.Find<Indices::PlayerByClient>(p_client.Get<NetworkClient>().Id);
    }

    /// The players walk ahead in bends that change every second, which also lead them away from a wall.
    void Stroll(size_t p_walkers) {
        const uint32_t tick = Server().game.Unique<Times::Tick>().Current;
        // Whole-number division rounds down to a multiple of three: at tick 100 each client
        // acknowledges 98 / 3 * 3 = 96.
        for (NetworkEntity* client : m_connections)  // two ticks on the way
            client->Replace<Snapshots::SnapshotReceived>({(tick - 2) / 3 * 3});
        for (size_t i = 0; i < p_walkers; ++i) {
            const uint32_t player = PlayerOf(*m_connections[i])->Get<Id>().Value;
            // The index shifts each walker's turn, so the crowd doesn't change course all at once:
            // at tick 60 it is walkers 0, 30, 60 and so on.
            if ((tick + i) % 30 == 0) {
                m_turns[i] = std::uniform_real_distribution(-0.03f, 0.03f)(m_random);
                if (m_random() % 8 == 0) CreateCommand<Controls::Jump>(Server(), {}, player);
            }
            CreateCommand<Controls::JoystickPosition>(Server(), {{0, 1}}, player);
            CreateCommand<Controls::Swipe>(Server(), {{m_turns[i], 0}, true}, player);
        }
    }

    std::shared_ptr<Sink> Sent = std::make_shared<Sink>();  ///< of all clients

private:
    void Join(uint32_t p_holder, int p_number) {
        const auto id = static_cast<uint16_t>(100 + p_number);
        // The holder's id fills the upper 32 bits and the client's the lower ones. It must be
        // widened before the shift, which a 32-bit number has no room for.
        const uint64_t peer = uint64_t{p_holder} << 32 | id;
        NetworkEntity& endpoint = Server().network.CreateEntity();
        endpoint.Add<NetworkPeer>({peer, std::make_shared<Peer>(Sent), p_holder, id});
        endpoint.Set<ClientTypeClient>(true);
        NetworkEntity& client = Server().network.CreateEntity();
        client.Add<NetworkClient>({id, peer});
        client.Set<ClientTypeClient>(true);
        client.Set<IndirectConnection>(!m_areSent);
        BindWithoutBackend(Server(), client, TestUser("user" + std::to_string(p_number)));
        m_connections.push_back(&client);
        m_turns.push_back(0);
    }

    // Members are built in the order of declaration, so this must stay above Match to be in place
    // before it.
    const Replaced m_options{CLIOptions::Current, LocalWorld()};

public:
    TestMatch Match;

private:
    const bool m_areSent;
    std::minstd_rand m_random;
    std::vector<NetworkEntity*> m_connections;
    std::vector<float> m_turns;
};

}
