/*
 * Builds players in a bare server or client role and checks which client ids the filters name for
 * a team, the HQ and an area, and which player holds FAKE_LOCAL_ID. The first test queries the
 * filters directly. The second runs one system by hand and reads its effect through the
 * PlayerByClient index.
 */
#include "net/sessions/ClientFilters.h"

#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Schedule.h"
#include "data/body/Players.h"
#include "data/net/ClientIds.h"
#include "data/world/Episodes.h"
#include "data/world/Teams.h"
#include "ecs/Systems.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking {

struct FakeClientRefLocal;

namespace {

// Client 0 stands for no client: such a player gets no NetworkClientRef, so the filters have no id
// to name for it.
GameEntity& AddPlayer(GameContext& p_game, uint16_t p_client, Vector3 p_position = {}) {
    GameEntity& player = p_game.CreateEntity();
    player.Set<Players::Player>(true);
    player.Add<Transforms::Position>({p_position});
    if (p_client != 0) player.Add<NetworkClientRef>({p_client});
    return player;
}

TEST(ClientFilters, NameThePlayersThatHaveAClient) {
    const Engine::LogCapture log;
    const BareRole server(ETarget::Server);
    GameContext& game = server.State->game;
    const ClientFilters& filters = server.State->State<ClientFilters>();
    AddPlayer(game, 0).Add<Teams::TeamRef>({9});
    // Its distance from the origin is the root of 9 + 15.21, about 4.92, just within the radius of
    // 5 used below.
    AddPlayer(game, 2, {3, 0, 3.9f}).Add<Teams::TeamRef>({9});
    AddPlayer(game, 3, {3, 0, 4}).Set<Episodes::InHQ>(true);
    AddPlayer(game, 4, {0, 9, 0});
    EXPECT_EQ(filters.GetClientsInTeam(9), ClientIds{2});
    EXPECT_EQ(filters.GetClientsInHq(), ClientIds{3});

    GameEntity& area = game.CreateEntity();
    area.Add<Id>({50});
    area.Add<Transforms::Position>({});
    EXPECT_EQ(filters.GetClientsInAreaOfInterest(50), ClientIds());
    EXPECT_TRUE(log.Contains("Entity was missing or no AreaOfInterest with this id 50"));
    area.Add<NetworkAreaOfInterest>({5, false});
    EXPECT_EQ(filters.GetClientsInAreaOfInterest(50), ClientIds{2});
    // With true, the offset of 9 along y no longer keeps client 4 out.
    area.Replace<NetworkAreaOfInterest>({5, true});
    EXPECT_EQ(filters.GetClientsInAreaOfInterest(50), (ClientIds{2, 4}));
}

TEST(FakeClientRefLocal, GivesTheIdToTheLocalPlayerOnceTheClientSimulatesIt) {
    const BareRole client(ETarget::Client);
    GameContext& game = client.State->game;
    const auto system = NeedsSCHEDULED<FakeClientRefLocal>::InItsSourceFile(*client.State);
    AddPlayer(game, FAKE_LOCAL_ID);
    GameEntity& local = AddPlayer(game, 0);
    local.Set<Players::LocalPlayer>(true);
    system->Execute();
    // The other player began with this id, so a null result means that the system took it away.
    EXPECT_EQ(game.Find<Indices::PlayerByClient>(FAKE_LOCAL_ID), nullptr);
    for (const bool simulates : {true, false}) {
        // The second pass clears Authority again, and the id must stay.
        local.Set<Snapshots::Authority>(simulates);
        system->Execute();
        EXPECT_EQ(game.Find<Indices::PlayerByClient>(FAKE_LOCAL_ID), &local);
    }
}

}
}
