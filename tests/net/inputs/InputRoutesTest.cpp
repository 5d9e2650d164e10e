/*
 * Sends inputs through whole matches of servers, relays and clients, and checks where they come
 * out, in which tick and under whose name. Each test builds a match, attaches listeners that
 * record value, source and tick, makes honest inputs or forges packets, runs ticks and reads the
 * records. The wires of the match can delay, lose, double or drop packets. The ticks at the end of
 * a test matter: without them, inputs still on their way would look lost, and forbidden ones would
 * not have had time to arrive.
 */
#include "data/body/PlayerController.h"
#include "data/meta/Abilities.h"
#include "data/meta/CardInputs.h"
#include "data/net/ClientIds.h"
#include "data/ui/Guidance.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking {
namespace {

using enum ETarget;
using Controls::Jump;
using UI::Hints::ShowHint;

/// A client's input that says in which tick it was made. Its handler does nothing for a client without a player.
using Stamp = Abilities::ActivateAbility;

TEST(InputRoutes, BringAClientsInputsToTheServerInTheirTickOverAMobileNetwork) {
    TestMatch match({Server, Client, Relay, Client});
    // Client 0 is connected directly and client 1 through the relay, so both routes are tested at
    // once.
    Heard<Stamp> heard(match.Server());
    match.Wires.Delay = 0.085;
    match.Wires.Jitter = 0.03;
    match.Wires.Loss = 0.05;
    match.Wires.Doubling = 0.01;
    match.RunTicks(150);
    for (const int client : {0, 1}) Grant(match, client);
    for (int tick = 0; tick < 500; ++tick) {
        // The stamp is the client's own tick at the moment of making, which the server's tick is
        // compared with later.
        for (Contexts* client : {&match.Client(0), &match.Client(1)})
            CreateInput<Stamp>(*client, {client->State<InputService>().Tick()});
        match.RunTicks(1);
    }
    match.RunTicks(40);
    std::map<uint16_t, int> counts;
    for (const auto& [stamp, source, tick] : heard.Lines) {
        // An input made in tick n runs in tick n + 1, on the server as on the client: a stamp of
        // 200 must be heard in 201. It has to hold for every input that arrives, however bad the
        // network is.
        ASSERT_EQ(tick, stamp.AbilityId + 1);
        ++counts[source];
    }
    for (const int client : {0, 1}) {
        // Of 500 inputs ten may get lost, but doubled packets must not push the count above 500.
        EXPECT_GE(counts[match.ClientId(client)], 490) << client;
        EXPECT_LE(counts[match.ClientId(client)], 500) << client;
    }
}

TEST(InputRoutes, LetAPlayerSeeWhereItWillBeWhenTheWayIsLong) {
    TestPlayers players;
    players.Match.Wires.Delay = 0.5;
    players.Match.RunTicks(300);
    std::map<uint32_t, Vector3> seen;
    for (int i = 0; i < 180; ++i) {
        // One axis turns round every 7 steps and the other every 11, so the path keeps bending and
        // a wrong prediction would soon show.
        players.Steer({i / 7 % 2 ? 1.f : -1.f, i / 11 % 2 ? 1.f : -1.f}, 1);
        // The client is ahead of the server, so its place is kept under its tick until the server
        // gets there.
        seen[TickOf(players.Match.Client())] = PlaceOf(players.OnClient());
        const auto then = seen.find(TickOf(players.Match.Server()));
        // The server is still in ticks from before the recording began.
        if (then == seen.end()) continue;
        const float error = Distance(PlaceOf(players.OnServer()), then->second);
        EXPECT_LT(error, 0.05f) << i;
    }
}

TEST(InputRoutes, BringAServersInputsToEverybodyOrToOne) {
    TestMatch match({Server, Client, Relay, Client, Client});
    Heard<ShowHint> direct(match.Client(0)), named(match.Client(1)), other(match.Client(2));
    Heard<ShowHint> server(match.Server()), relay(match.Relay());
    match.Connect();
    CreateInput<ShowHint>(match.Server());
    // Only client 1 is addressed, so it alone hears two hints, the one for everybody and its own.
    CreateInput<ShowHint>(match.Server(), {}, match.ClientId(1));
    match.RunTicks(10);
    EXPECT_EQ(direct.Lines.size(), 1u);
    ASSERT_EQ(named.Lines.size(), 2u);
    EXPECT_EQ(named.Lines[1].Source, SERVER_ID);
    EXPECT_EQ(other.Lines.size(), 1u);
    EXPECT_TRUE(server.Lines.empty());
    // The relay passes hints on but does not handle them itself.
    EXPECT_TRUE(relay.Lines.empty());
}

TEST(InputRoutes, BringWhatHappenedOnceAlsoWhenATenthIsLost) {
    TestMatch match({Server, Client});
    Heard<ShowHint> hints(match.Client());
    match.Connect();
    match.Wires.Loss = 0.1;
    match.Wires.Jitter = 0.05;
    constexpr size_t HINTS = 3000;
    for (size_t i = 0; i < HINTS; ++i) {
        CreateInput<ShowHint>(match.Server());
        match.RunTicks(1);
    }
    match.RunTicks(10);
    // If nothing were sent again, about 2700 of the 3000 hints would arrive. At least 2994 are
    // demanded, and the next line rules out that repetitions are heard twice.
    EXPECT_GE(hints.Lines.size(), HINTS * 0.998);
    EXPECT_LE(hints.Lines.size(), HINTS);
}

TEST(InputRoutes, BringWhatMustArriveThroughAMomentWithoutNetwork) {
    using Cards::Inputs::CardAcquired;
    TestMatch match({Server, Client, Relay, Client});
    Heard<CardAcquired> purchases(match.Server());
    Heard<Jump> jumps(match.Server());
    for (const int client : {0, 1}) match.LogIn(client, "buyer" + std::to_string(client));
    match.RunTicks(10);
    // From here on no packet gets through at all.
    match.Wires.Drops = [](auto) { return true; };
    for (const int client : {0, 1}) {
        CreateInput<CardAcquired>(match.Client(client));
        // The jump goes along for contrast: it is worthless once its tick is over, so it must stay
        // lost while the purchase arrives.
        CreateInput<Jump>(match.Client(client));
    }
    match.RunTicks(10);
    match.Wires.Drops = nullptr;
    match.RunTicks(20);
    std::set<uint16_t> buyers;
    for (const auto& line : purchases.Lines) buyers.insert(line.Source);
    EXPECT_EQ(buyers, (std::set{match.ClientId(0), match.ClientId(1)}));
    // Together with the set of buyers this means that each purchase was heard exactly once.
    EXPECT_EQ(purchases.Lines.size(), 2u);
    EXPECT_TRUE(jumps.Lines.empty());
}

TEST(InputRoutes, LetNobodySpeakInAnothersName) {
    TestMatch match({Server, Client, Relay, Client, Client, Relay});
    Heard<Jump> jumps(match.Server());
    for (const int client : {0, 1, 2}) Grant(match, client);
    const uint16_t victim = match.ClientId(2);
    const auto route = match.Server().State<NetworkPeerResolver>().TryResolveClient(victim);
    // A client beside the server, a client behind a relay and a relay itself all claim to be the
    // victim.
    for (Contexts* liar : {&match.Client(0), &match.Client(1), &match.Relay(1)})
        Forge<Jump>(*liar, SERVER_ID, {.SourceId = victim, .UserData = 3});
    match.RunTicks(10);
    // The claims of the two clients count as their own jumps, because the connection decides about
    // the source. The relay's jump is not heard at all.
    ASSERT_EQ(jumps.Lines.size(), 2u);
    EXPECT_EQ(jumps.Lines[0].Source, match.ClientId(0));
    EXPECT_EQ(jumps.Lines[1].Source, match.ClientId(1));
    // A forged source must not redirect the victim's route to the liar either.
    EXPECT_EQ(match.Server().State<NetworkPeerResolver>().TryResolveClient(victim), route);
    EXPECT_FALSE(match.Connection(1)->Is<ClientTypeRelay>());
}

TEST(InputRoutes, LeadFromNoClientToAnother) {
    TestMatch match({Server, Relay, Client, Client});
    Heard<ShowHint> hints(match.Client(1)), hintsOfServer(match.Server());
    Heard<Jump> jumps(match.Client(1));
    match.Connect();
    // Claims to come from the server and names another client as its target, which would look like
    // a real hint if it were passed on.
    Forge<ShowHint>(match.Client(0), SERVER_ID, {.SourceId = SERVER_ID, .TargetId = match.ClientId(1)});
    Forge<Jump>(match.Client(0), SERVER_ID, {.TargetId = match.ClientId(1)});
    // The server doesn't believe a relay either when it passes on what it should not.
    Forge<ShowHint>(match.Relay(), SERVER_ID, {.SourceId = match.ClientId(0), .UserData = 4});
    match.RunTicks(10);
    EXPECT_TRUE(hints.Lines.empty());
    EXPECT_TRUE(hintsOfServer.Lines.empty());
    EXPECT_TRUE(jumps.Lines.empty());
    // The refusal is logged with the client in whose name the hint came.
    EXPECT_TRUE(match.Log.Contains("ShowHint is not taken from a Client (ClientID=101)"));
}

}
}
