/*
 * Plays whole sessions of servers, relays and clients over simulated wires, and checks who gets
 * which client id, who is put out and who finds a place when it is tight. The roles of a TestMatch
 * are joined in the order of its list: a client after a relay goes through that relay, one before
 * it calls the server directly. Most tests then disturb the wires, forge messages or add callers,
 * and count the connections that remain. Closed clients call again after three seconds, or 90
 * ticks, so several checks must come before that. The last two tests use the id generator alone.
 */
#include <list>

#include "core/math/Random.h"
#include "core/types/WireNumber.h"
#include "data/backend/Whitelist.h"
#include "data/body/PlayerController.h"
#include "data/meta/Loots.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "net/sessions/NetworkSetup.h"
#include "net/sessions/UniqueClientIdGenerator.h"
#include "net/transport/NetworkManager.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking {
namespace {

using enum ETarget;

// Counts the other ends that a role knows. The server doesn't count itself, but on a relay the
// server is one of them, so a relay without clients has 1.
size_t ClientsOf(Contexts& p_role) { return p_role.network.GetGroup(AllOf<NetworkClient>()).size(); }
// Needs a live connection to the server, since the result is used without a check.
void CutFromServer(Contexts& p_role) { p_role.State<NetworkPeerResolver>().TryResolveClient(SERVER_ID)->Disconnect(); }

TEST(Sessions, GiveEverybodyAnIdOfTheirOwnAlsoOverBadWires) {
    TestMatch match({Server, Client, Relay, Client, Client, Relay, Client});
    match.Client(2).State<NetworkSetup>().IsBot = true;
    match.Wires.Delay = match.Wires.Jitter = 0.03;
    match.Wires.Loss = match.Wires.Doubling = 0.2;
    match.Connect();

    EXPECT_EQ(match.ClientId(0), 2);
    EXPECT_EQ(match.Relay(0).network.Unique<MyClientId>().Value, 3u);
    EXPECT_EQ(match.ClientId(2), match.ClientId(1) + 1);
    // Each relay borrows 20 ids, so the ranges start at 101 and 121. Over bad wires either relay
    // may ask first, so the test accepts both orders.
    EXPECT_EQ((std::set{match.ClientId(1), match.ClientId(3)}), (std::set<uint16_t>{101, 121}));
    EXPECT_EQ(ClientsOf(match.Server()), 6u);
    for (int client = 0; client < 4; ++client) {
        EXPECT_TRUE(match.Connection(client)->Is<ClientTypeClient>());
        EXPECT_EQ(match.Connection(client)->Is<ClientTypeBot>(), client == 2);
        EXPECT_EQ(match.Connection(client)->Is<IndirectConnection>(), client > 0);
        EXPECT_TRUE(match.Client(client).network.Find<Indices::NetworkClientId>(SERVER_ID)->Is<ClientTypeServer>());
    }
    EXPECT_EQ(match.Errors(), "");
}

TEST(Sessions, ForgetWhoLeavesAndLetThemComeBackAfterThreeSecondsAsSomebodyNew) {
    TestMatch match({Server, Client, Relay, Client});
    match.Connect();
    match.Wires.Loss = 1;
    match.Disconnect(0);
    match.Disconnect(1);
    // One tick short of the three-second pause, so neither client can be back yet and only the
    // relay is counted.
    match.RunTicks(89);
    EXPECT_EQ(ClientsOf(match.Server()), 1u) << "the relay's report is not lost";
    EXPECT_TRUE(match.Log.Contains("Client connection error (address:localhost, port:7000"));

    match.Wires.Loss = 0;
    match.Connect();
    // The freed ids 2 and 101 go to the end of the queue. The relay has 3, so the newcomers get 4
    // and 102, and nothing late can be mistaken for theirs.
    EXPECT_EQ(match.ClientId(0), 4);
    EXPECT_EQ(match.ClientId(1), 102);
    EXPECT_FALSE(match.Log.Contains("Server changed"));
}

TEST(Sessions, DoNotLetALateInputBringALeaverBack) {
    TestMatch match({Server, Relay, Client});
    match.Connect();
    // Delays of up to a second let inputs sent before the leave arrive after it. The 80 ticks
    // below outlast them, but end before the client calls again.
    match.Wires.Jitter = 1;
    match.RunTicks(30);
    match.Disconnect();
    match.RunTicks(80);
    EXPECT_EQ(ClientsOf(match.Server()), 1u);
}

TEST(Sessions, StartARelayOverAsOftenAsItLosesItsServer) {
    TestMatch match({Server, Relay, Client});
    for (int round = 0; round < 120; ++round) {
        ASSERT_TRUE(match.RunUntil([&] { return match.Relay().State<UniqueClientIdGenerator>().GeneratorReady(); }))
            << round;
        // The range must be given back at each cut: if one leaked, the next round would already
        // start at 121.
        EXPECT_EQ(match.Relay().network.Unique<RelayClientIdAllocate>().Start, 101);
        CutFromServer(match.Relay());
        match.RunTicks(1);
        // No entity of the old session may survive on the relay, or the next round would begin
        // with stale state.
        EXPECT_EQ(match.Relay().network.Count(), 0u);
    }
    match.Connect();
    EXPECT_EQ(ClientsOf(match.Server()), 2u);
}

TEST(Sessions, TakeTheirOwnMessagesOnlyFromWhoMaySayThem) {
    TestMatch match({Server, Client, Relay, Client, Relay, Client});
    match.Connect();
    // The victim sits behind the first relay, whose id is 3. None of the liars is that relay.
    const uint16_t victim = match.ClientId(1);
    for (Contexts* liar : {&match.Client(0), &match.Client(2), &match.Relay(1)}) {
        // Claims to be relay 3 and reports its client as gone, first through UserData and then
        // through SourceId, since either field could be taken for the sender.
        Forge<ClientDisconnected>(*liar, SERVER_ID, {.UserData = 3}, {victim});
        Forge<ClientDisconnected>(*liar, SERVER_ID, {.SourceId = 3}, {victim});
        Forge<ForceClientDisconnection>(*liar, SERVER_ID, {.SourceId = SERVER_ID}, {match.ClientId(2)});
        Forge<RelayClientIdRange>(*liar, SERVER_ID, {.UserData = 3}, {60000, WIRE_NUMBER});
        Forge<Inputs::MyClientIdInput>(*liar, SERVER_ID, {.SourceId = SERVER_ID}, {77});
    }
    match.RunTicks(10);
    EXPECT_EQ(ClientsOf(match.Server()), 5u);
    EXPECT_EQ(match.Relay(1).network.Unique<MyClientId>().Value, 4u);
    // Two honest ranges of 20 fill 101 to 140. If the forged request for 60000 ids had been
    // granted, the next free id would not be 141.
    EXPECT_EQ(match.Server().State<UniqueClientIdGenerator>().TryGetAvailableRange(99, 1).Min, 141);
}

TEST(Sessions, RefuseARelayBehindARelay) {
    TestMatch match({Server, Relay, Relay});
    // Points the second relay at the port where the first one takes clients.
    match.Relay(1).State<NetworkSetup>().Port = match.Relay(0).State<NetworkSetup>().PortRelay;
    match.RunTicks(30);
    EXPECT_TRUE(match.Log.Contains("A relay cannot stand behind a relay"));
    EXPECT_EQ(ClientsOf(match.Relay(0)), 1u);
}

TEST(Sessions, CloseTheConnectionOfARelayOfAnotherVersion) {
    TestMatch match({Server, Relay});
    ASSERT_TRUE(match.RunUntil([&] { return match.Relay().State<UniqueClientIdGenerator>().GeneratorReady(); }));
    // The relay is already accepted at this point; a range request with a different wire number
    // has to end its connection all the same.
    Forge<RelayClientIdRange>(match.Relay(), SERVER_ID, {}, {20, WIRE_NUMBER + 1});
    EXPECT_TRUE(match.RunUntil([&] { return ClientsOf(match.Server()) == 0; }));
    EXPECT_TRUE(match.Log.Contains("A relay of another version calls"));
}

TEST(Sessions, CloseTheConnectionsOfUsersWhoLeaveTheWhitelist) {
    TestMatch match({Server, Client, Relay, Client, Client});
    for (const int client : {0, 1, 2}) match.LogIn(client, "user" + std::to_string(client));
    match.RunTicks(5);
    *match.Server().dB.Unique<DB::WhitelistUsers>().UserIds = {"user2"};
    match.Wires.Loss = 0.5;
    match.RunTicks(30);
    // What remains is the relay and user2. The direct client is cut off by the server itself,
    // while the one behind the relay needs a message to that relay, which must get through
    // although half of the packets are lost.
    EXPECT_EQ(ClientsOf(match.Server()), 2u);
    EXPECT_TRUE(match.Connection(2));
    EXPECT_TRUE(match.Log.Contains("User not found in whitelist, Disconnect peer (UserID=user0, ClientID=2, PeerID="));
    EXPECT_TRUE(match.Log.Contains("ForceClientDisconnection to a relay (UserID=user1, ClientID=101, RelayID=3)"));
}

TEST(Sessions, CloseConnectionsThatNeverLogIn) {
    TestMatch match({Server, Client, Client, Relay, Client});
    match.Server().State<NetworkSetup>().LoginSeconds = 4;
    match.Connect();
    match.LogIn(0, "ada");
    match.RunTicks(30);
    EXPECT_EQ(ClientsOf(match.Server()), 4u);
    // The limit of 4 seconds is 120 ticks, and 30 + 100 reach past it. Left over are ada and the
    // relay, which doesn't have to log in.
    ASSERT_TRUE(match.RunUntil([&] { return ClientsOf(match.Server()) == 2; }, 100));
    EXPECT_TRUE(match.Connection(0));
}

TEST(Sessions, CloseASilentConnectionThatOnlyARelayKnowsOf) {
    TestMatch match({Server, Relay, Client});
    match.Relay().State<NetworkSetup>().LoginSeconds = 4;
    match.LogIn(0, "ada");
    NetworkManager silent(match.Client().State<NetworkSetup>().MakeProvider(), false,
                          match.Client().State<NetworkSetup>().Now);
    silent.StartClient("localhost", *match.Relay().State<NetworkSetup>().PortRelay, EClientType::Client);
    match.RunTicks(10);
    // A single update makes the connection and then nothing more is sent, so the relay has no
    // reason to tell the server about it.
    silent.Update();
    match.RunTicks(90);
    // Here the relay knows the server, ada and the silent one, while the server knows only the
    // relay and ada. The relay has to apply the limit itself, somewhere between tick 100 and tick
    // 200.
    EXPECT_EQ(ClientsOf(match.Relay()), 3u);
    EXPECT_EQ(ClientsOf(match.Server()), 2u);
    match.RunTicks(100);
    EXPECT_EQ(ClientsOf(match.Relay()), 2u);
    EXPECT_EQ(match.ClientId(0), 101);
}

TEST(Sessions, OnAFullServerTheOldestWithoutAUserMakesRoomAndLeavesNothingBehind) {
    TestMatch match({Server, Client, Client, Client});
    match.Server().State<UniqueClientIdGenerator>().SetIdRange({2, 4});
    Heard<Controls::Jump> jumps(match.Server());
    match.Connect();
    match.LogIn(0, "ada");
    // Dated far ahead, so that it is still waiting when its sender is put out. The next holder of
    // id 3 must not inherit it.
    Forge<Controls::Jump>(match.Client(1), SERVER_ID, {.Tick = TickOf(match.Server()) + 200});
    match.Add(Client);
    match.RunTicks(60);
    EXPECT_NE(match.ClientId(1), 0) << "it may just be slow";
    // The three places are 2, 3 and 4, and ada holds 2. Client 1 is the oldest without a user, so
    // the newcomer gets exactly its id.
    ASSERT_TRUE(match.RunUntil([&] { return match.ClientId(3) == 3; }));
    EXPECT_EQ(match.ClientId(1), 0);
    match.RunTicks(60);
    EXPECT_TRUE(jumps.Lines.empty());

    match.LogIn(2, "bob");
    match.LogIn(3, "cy");
    // Now all three places have users, so nobody makes room, and client 1 is refused with Full
    // each time it calls.
    match.RunTicks(100);
    EXPECT_EQ(match.ClientId(1), 0);
    EXPECT_TRUE(match.Log.Contains("ClientIdGenerator TryGetUniqueClientID Error with : Client"));
    EXPECT_TRUE(match.Log.Contains(" has 3. A relay adds more"));
    EXPECT_EQ(match.Client(1).network.Unique<LastConnectionError>().ErrorType, EConnectionErrorType::Full);
}

/// Calls a port, and calls again whenever it is put out. It never logs in.
struct StubbornStranger {
    StubbornStranger(TestMatch& p_match, int32_t p_port)
        : Port(p_port), Manager(p_match.Wires.MakeProvider(), false, [&p_match] { return p_match.Wires.Now(); }) {}
    void Update() {
        if (!Manager.IsConnected()) Manager.StartClient("localhost", Port, EClientType::Client);
        Manager.Update();
    }
    const int32_t Port;
    NetworkManager Manager;
};

TEST(Sessions, StrangersNeverKeepOthersOut) {
    struct Case {
        const char* Name;
        std::vector<ETarget> Roles;
        int Addresses, CallersOfEach;
    };
    // The cases make 32, 128 and 200 callers. The first presses on one address, the last on the
    // sum of many addresses that are each modest.
    for (const auto& [name, roles, addresses, callers] :
         {Case{"one address calls a relay", {Server, Relay, Client}, 1, 32},
          Case{"some addresses call a server", {Server, Client}, 4, 32},
          Case{"a hundred addresses call it, with a place and a caller each", {Server, Client}, 100, 2}}) {
        TestMatch match(roles);
        match.LogIn(0, "ada");
        const bool isRelay = roles.size() == 3;
        const int32_t port =
            isRelay ? *match.Relay().State<NetworkSetup>().PortRelay : *match.Server().State<NetworkSetup>().Port;
        std::list<StubbornStranger> strangers;
        const auto flood = [&](int p_ticks) {
            for (int tick = 0; tick < p_ticks; ++tick) {
                int i = 0;
                for (StubbornStranger& stranger : strangers) {
                    // The address is set before each update, because the update may place a call.
                    // Since i starts at 0 on every tick, a stranger keeps its address: with 4
                    // addresses, the sixth always has 1 + 5 % 4 = 2.
                    match.Wires.AddressOfCallers = 1 + i++ % addresses;
                    stranger.Update();
                }
                // Honest clients call during the match's own ticks, so they need an address that
                // no stranger has.
                match.Wires.AddressOfCallers = 1000;
                match.RunTicks(1);
            }
        };
        // A list builds the strangers in place and never moves them.
        for (int i = 0; i < addresses * callers; ++i) strangers.emplace_back(match, port);
        flood(60);
        match.Add(Client);
        for (int second = 0; second < 8 && match.ClientId(1) == 0; ++second) flood(30);
        EXPECT_NE(match.ClientId(1), 0) << name;
        EXPECT_NE(match.ClientId(0), 0) << name;
    }
}

TEST(Sessions, ASilentClassmateDoesNotBlockTheLastPlace) {
    TestMatch match({Server, Client, Client});
    match.Server().State<UniqueClientIdGenerator>().SetIdRange({2, 5});
    match.LogIn(0, "ada");
    match.LogIn(1, "bob");
    // The address stays set, so the silent caller and the client added later share it. With ada
    // and bob they want all four places, 2 to 5.
    match.Wires.AddressOfCallers = 1;
    StubbornStranger silent(match, *match.Server().State<NetworkSetup>().Port);
    for (int tick = 0; tick < 10; ++tick, match.RunTicks(1)) silent.Update();
    match.Add(Client);
    EXPECT_TRUE(match.RunUntil([&] { return match.ClientId(2) != 0; }, 300));
}

TEST(Sessions, APersonWithManyAccountsLeavesAPlaceForOthers) {
    constexpr int PLACES = 10;
    TestMatch match({Server});
    match.Server().State<UniqueClientIdGenerator>().SetIdRange({2, 1 + PLACES});
    match.Wires.AddressOfCallers = 1;
    for (int account = 0; account < PLACES; ++account) {
        match.Add(Client);
        if (account < PLACES - 1) match.LogIn(account, "account" + std::to_string(account));
    }
    match.RunTicks(200);
    // Nine accounts of one address are in and one place is free, but the tenth doesn't get it,
    // because it is kept for another address.
    EXPECT_EQ(match.ClientId(PLACES - 1), 0);
    match.Wires.AddressOfCallers = 2;
    match.Add(Client);
    EXPECT_TRUE(match.RunUntil([&] { return match.ClientId(PLACES) != 0; }, 30));
    match.LogIn(PLACES, "ada");
    match.Wires.AddressOfCallers = 3;
    match.Add(Client);
    match.RunTicks(200);
    // The 9 are the logged-in accounts of address 1; the tenth place belongs to ada.
    EXPECT_TRUE(match.Log.Contains("0 are free, and this machine has 9")) << "not the address of the caller";
}

TEST(Sessions, ASchoolBehindOneAddressFillsARelay) {
    constexpr size_t PUPILS = 18;
    TestMatch match({Server, Relay});
    match.RunTicks(10);
    match.Wires.AddressOfCallers = 1;
    std::list<StubbornStranger> pupils;
    for (size_t i = 0; i < PUPILS; ++i) pupils.emplace_back(match, *match.Relay().State<NetworkSetup>().PortRelay);
    for (int tick = 0; tick < 10; ++tick, match.RunTicks(1))
        for (StubbornStranger& pupil : pupils) pupil.Update();
    // All 18 come from one address and none has logged in, yet none may be refused while the relay
    // has ids left. The extra 1 is the server.
    EXPECT_EQ(ClientsOf(match.Relay()), 1 + PUPILS);
    EXPECT_EQ(match.Errors(), "");
}

TEST(Sessions, AFullServerStillTakesARelay) {
    constexpr size_t PLAYERS = 32;
    TestMatch match({Server});
    match.Server().State<UniqueClientIdGenerator>().SetIdRange({2, 2 + PLAYERS});
    std::list<StubbornStranger> players;
    for (size_t i = 0; i <= 2 * PLAYERS; ++i) players.emplace_back(match, *match.Server().State<NetworkSetup>().Port);
    for (int tick = 0; tick < 10; ++tick, match.RunTicks(1))
        for (StubbornStranger& player : players) player.Update();
    // The range has 33 places and 65 callers want them, but strangers get only 32: the last is
    // kept for a relay and isn't reported as free. A tiny range such as {2, 4} above has no such
    // reserve.
    EXPECT_EQ(ClientsOf(match.Server()), PLAYERS);
    EXPECT_TRUE(match.Log.Contains("of 33 places, 0 are free"));
    match.Add(Relay);
    EXPECT_TRUE(match.RunUntil([&] { return match.Relay().State<UniqueClientIdGenerator>().GeneratorReady(); }, 30));
    EXPECT_EQ(ClientsOf(match.Server()), PLAYERS + 1);
}

TEST(Sessions, ARelayThatIsRefusedCallsAgainAfterThreeSeconds) {
    TestMatch match({Server});
    match.Server().State<UniqueClientIdGenerator>().SetIdRange({2, 2});
    match.Add(Relay);
    match.Add(Relay);
    // The only place goes to one relay. The other is refused once by tick 85, and by tick 115
    // exactly once more, so it neither gives up nor calls on every tick.
    match.RunTicks(85);
    const auto refusals = [&] {
        return std::ranges::count_if(match.Log.Lines(), [](const Engine::LogLine& p_line) {
            return p_line.Text.ends_with("TryGetUniqueClientID Error with : Relay");
        });
    };
    EXPECT_EQ(refusals(), 1);
    match.RunTicks(30);
    EXPECT_EQ(refusals(), 2);
}

/// Everybody must be back soon after any disorder, and no tap may run twice or for another player.
TEST(Sessions, EveryPlayerIsBackInPlaceAfterAnyDisorder) {
    using Loots::Inputs::PickLoot;
    constexpr int CLIENTS = 5, ROUNDS = 4, EVENTS = 8;
    // With three ids each, the first relay is exactly full with its three clients, so a leaver can
    // return only after an id has been freed.
    const Replaced options(CLIOptions::Current, {.MaxClientsRelay = 3});
    TestMatch match({Server, Client, Relay, Client, Client, Client, Relay, Client});
    Heard<PickLoot> taps(match.Server());
    uint32_t tapCount = 0;
    // The loot id carries the order and the sender: tap 7 of client 3 is 73, which % 10 and / 10
    // take apart again. This works for up to ten clients.
    const auto tap = [&](int p_client) { CreateInput<PickLoot>(match.Client(p_client), {++tapCount * 10 + p_client}); };
    const auto userOf = [](uint32_t p_client) { return "user" + std::to_string(p_client); };
    // Not a pure check: it also logs the client in when it has a connection without a user. It
    // waits while an old connection still holds the name, and it is true only once a snapshot has
    // been applied.
    const auto isInPlace = [&](int p_client) {
        const NetworkEntity* connection = match.Connection(p_client);
        const bool isTaken = match.Server().network.Find<Indices::UniqueUserRef>(userOf(p_client));
        if (connection && !connection->Has<Users::UniqueUserRef>() && !isTaken) match.LogIn(p_client, userOf(p_client));
        return connection && isTaken && match.Client(p_client).game.HasUnique<Snapshots::LastSnapshotAppliedTick>();
    };
    for (int round = 0; round < ROUNDS; ++round) {
        for (int event = 0; event < EVENTS; ++event) {
            const int client = Random::Integer(0, CLIENTS);
            match.Wires.Delay = match.Wires.Jitter = Random::Float(0, 0.1f);
            match.Wires.Loss = match.Wires.Doubling = Random::Float(0, 0.4f);
            if (match.ClientId(client) != 0) match.Disconnect(client);
            // Once a round the first relay loses its server, which takes all its clients along.
            // The check comes first because the relay may already be cut off.
            if (event == EVENTS / 2 && match.Relay().State<NetworkPeerResolver>().TryResolveClient(SERVER_ID))
                CutFromServer(match.Relay());
            tap(Random::Integer(0, CLIENTS));
            match.RunTicks(Random::Integer(1, 40));
        }
        match.Wires.Delay = match.Wires.Jitter = match.Wires.Loss = match.Wires.Doubling = 0;
        match.RunTicks(10);
        for (int client = 0; client < CLIENTS; ++client)
            ASSERT_TRUE(match.RunUntil([&] { return isInPlace(client); })) << client << "\n" << match.Errors();
        // A last tap from everybody, over good wires and with all in place, has to reach the
        // server.
        for (int client = 0; client < CLIENTS; ++client) tap(client);
        // A client that has had a long way runs far ahead for some seconds.
        match.RunTicks(60);
    }
    std::set<uint32_t> heard;
    // A doubled or resent tap that ran twice would fail to insert here.
    for (const auto& [pick, source, tick] : taps.Lines) EXPECT_TRUE(heard.insert(pick.LootId).second) << pick.LootId;
    for (int client = 0; client < CLIENTS; ++client) {
        const auto last = std::ranges::find_if(taps.Lines.rbegin(), taps.Lines.rend(), [&](const auto& p_line) {
            return p_line.Value.LootId % 10 == static_cast<uint32_t>(client);
        });
        ASSERT_NE(last, taps.Lines.rend());
        // The source must be the id that the client has now, not one from before it came back.
        EXPECT_EQ(last->Source, match.ClientId(client));
        // Four rounds of 8 + 5 taps make 52, and the last five are 48 to 52. Each client's last
        // heard tap must be above 47, so its final one was not lost.
        EXPECT_GT(last->Value.LootId / 10, tapCount - CLIENTS);
    }
}

TEST(UniqueClientIdGenerator, HandsOutEachIdOnceAndAFreedOneLast) {
    const Engine::LogCapture log;
    UniqueClientIdGenerator ids;
    EXPECT_FALSE(ids.TryGetUniqueClientID());
    ids.SetIdRange({2, 4});
    EXPECT_EQ(ids.TryGetUniqueClientID(), 2);
    // Only the first 2 is taken back. The second is a duplicate, 0, 1 and 101 lie outside the
    // range, and 3 has not been handed out yet, so the queue becomes 3, 4, 2.
    for (const uint16_t id : {2, 2, 0, 1, 3, 101}) ids.AddUniqueClientID(id);
    EXPECT_EQ(ids.TryGetUniqueClientID(), 3);
    EXPECT_EQ(ids.TryGetUniqueClientID(), 4);
    EXPECT_EQ(ids.TryGetUniqueClientID(), 2);
    EXPECT_FALSE(ids.TryGetUniqueClientID());
}

TEST(UniqueClientIdGenerator, LendsTheFirstRunThatIsLongEnough) {
    const Engine::LogCapture log;
    UniqueClientIdGenerator ids;
    EXPECT_EQ(ids.TryGetAvailableRange(2, 10), (ClientIdRange{101, 110}));
    EXPECT_EQ(ids.TryGetAvailableRange(3, 39), (ClientIdRange{111, 149}));
    // A relay that already has a range gets the same one again, whatever size it asks for.
    EXPECT_EQ(ids.TryGetAvailableRange(3, 5), (ClientIdRange{111, 149}));
    ids.RemoveRelayAllocatedRange(2);
    // The gap of ten that relay 2 left is too short for 20, so the search goes on behind 149. The
    // next request for 10 fits the gap exactly.
    EXPECT_EQ(ids.TryGetAvailableRange(2, 20), (ClientIdRange{150, 169}));
    EXPECT_EQ(ids.TryGetAvailableRange(4, 10), (ClientIdRange{101, 110}));
    EXPECT_EQ(ids.TryGetAvailableRange(5, 0), ClientIdRange());
    // From 170 on, 65365 ids would end at 65534, one past the last id that may be lent. One id
    // fewer ends at 65533 and fits.
    EXPECT_EQ(ids.TryGetAvailableRange(5, 65365), ClientIdRange());
    EXPECT_EQ(ids.TryGetAvailableRange(5, 65364), (ClientIdRange{170, 65533}));
}

}
}
