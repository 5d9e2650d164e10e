/*
 * Checks which address a process ends up calling or listening on, and when it tries again. The
 * tests set up NetworkSetup on a role of a TestMatch, run ticks, and read the outcome from
 * NetworkOptions through CallOf, from NetworkHolder or from the log. Where routing matters, a stub
 * in GetServer stands in for the service, and it needs RoutingClient and WorldInfos in place
 * before the ticks run. Thirty ticks make a second, so many tick counts are chosen to end just
 * before or just after the 90 ticks of a three-second wait.
 */
#include "data/ai/Pathfinding.h"
#include "data/backend/Channels.h"
#include "data/backend/Clients.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/meta/CardInputs.h"
#include "data/net/ClientIds.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "net/sessions/NetworkSetup.h"
#include "net/transport/NetworkManager.h"
#include "net/transport/UdpNetworkProvider.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking {
namespace {

using enum ETarget;

/// The address that the client connects to, such as "localhost:7000", or an empty text.
std::string CallOf(Contexts& p_client) {
    // No options means that the role has not chosen a server, which the tests read as "no call
    // yet".
    const auto* options = p_client.network.TryUnique<NetworkOptions>();
    if (!options) return "";
    return *options->Address + ":" + std::to_string(options->Port);
}

TEST(Endpoints, AClientCallsWhereItsOptionsSay) {
    // Roles decide more than the options do: a process that also runs the server calls localhost,
    // and one that runs all roles calls its own relay, so port 2 instead of 1. A port that the
    // chosen way needs and doesn't have is an error, even if the other port is given.
    const struct {
        ETarget Roles;
        Text Address;
        std::optional<int32_t> Port, PortRelay;
        const char *Call, *Errors;
    } CASES[] = {
        {Client, "far", 1, 2, "far:1", ""},
        {ClientServer, "far", 1, 2, "localhost:1", ""},
        {All, "far", 1, 2, "localhost:2", ""},
        {Client, "multi", {}, {}, "localhost:2000", ""},
        {ClientRelay, "far", 1, {}, "", "PortRelay value is missing"},
        {Client, "far", {}, 2, "", "No port specified"},
    };
    for (const auto& row : CASES) {
        TestMatch match({Client});
        NetworkSetup& setup = match.Client().State<NetworkSetup>();
        // Copies four fields at once, so both lists must keep the same order.
        std::tie(setup.RolesOfProcess, setup.Address, setup.Port, setup.PortRelay) =
            std::tie(row.Roles, row.Address, row.Port, row.PortRelay);
        match.RunTicks(3);
        EXPECT_EQ(CallOf(match.Client()), row.Call);
        const std::string errors = match.Errors();
        EXPECT_TRUE(match.Log.Contains(row.Errors));
        // Three ticks have run, but a missing port may be reported once only, not on every tick.
        EXPECT_EQ(std::ranges::count(errors, '\n'), *row.Errors ? 1 : 0) << errors;
    }
}

TEST(Endpoints, ARelayWithoutAServerSaysWhatIsMissing) {
    TestMatch match({Relay});
    match.Relay().State<NetworkSetup>().RolesOfProcess = Relay;
    // This is more than six seconds, enough for two waits of three seconds, and still only one
    // line may appear.
    match.RunTicks(200);
    EXPECT_TRUE(match.Errors().ends_with("A relay needs the options --address, --port and --port_relay\n"));
    EXPECT_EQ(std::ranges::count(match.Errors(), '\n'), 1);
}

TEST(Endpoints, AClientWaitsForItsTokenAndItsOnboarding) {
    TestMatch match({Client});
    // Readiness has to be asked for here; the tests above leave this off and get their call or
    // error within three ticks.
    match.Client().State<NetworkSetup>().WaitsUntilReady = true;
    match.RunTicks(3);
    EXPECT_EQ(CallOf(match.Client()), "");
    match.Client().dBIO.ReplaceUnique<DB::AuthToken>({"token"});
    // The token is there from now on, so the onboarding alone holds the client back in the second
    // check.
    match.Client().uI.SetUnique<Users::UI::Onboarding>({});
    match.RunTicks(3);
    EXPECT_EQ(CallOf(match.Client()), "");
    match.Client().uI.DestroyUnique<Users::UI::Onboarding>();
    match.RunTicks(1);
    EXPECT_EQ(CallOf(match.Client()), "localhost:7000");
}

TEST(Endpoints, RoutingIsAskedTwiceWithoutBlockingAndAgainAfterThreeSeconds) {
    TestMatch match({Client});
    Contexts& client = match.Client();
    std::vector<std::function<void(RoutingAnswer)>> calls;
    client.State<NetworkSetup>().RolesOfProcess = Client;
    // Keeps each callback instead of answering, so the test decides when an answer arrives, and
    // the ticks in between show that a pending request doesn't block.
    client.State<NetworkSetup>().GetServer = [&](Contexts&, const std::string&, auto p_answer) {
        calls.push_back(p_answer);
    };
    client.dBIO.ReplaceUnique<DB::Clients::RoutingClient>({});
    client.dB.ReplaceUnique<Worlds::WorldInfos>({"world", "1"});
    for (const size_t count : {1, 2}) {
        match.RunTicks(10);
        // This must be an ASSERT, because back() on an empty vector is undefined.
        ASSERT_EQ(calls.size(), count);
        calls.back()({.Failure = "no server"});
    }
    // After the second failure the client pauses: 88 + 5 = 93 ticks just pass the 90 of three
    // seconds, and only then may the third request be there.
    match.RunTicks(88);
    EXPECT_TRUE(match.Log.Contains("Routing failed: no server"));
    EXPECT_EQ(client.network.Unique<LastConnectionError>().ErrorType, EConnectionErrorType::Routing);
    match.RunTicks(5);
    ASSERT_EQ(calls.size(), 3u);
    calls.back()({.Server = {"far", 9}});
    match.RunTicks(1);
    EXPECT_EQ(CallOf(client), "far:9");
}

TEST(Endpoints, AClientThatWaitsForTheServicesDoesNotBlameItsLastServer) {
    TestMatch match({Client});
    Contexts& client = match.Client();
    std::function<void(RoutingAnswer)> answer;
    client.State<NetworkSetup>().RolesOfProcess = Client;
    client.State<NetworkSetup>().GetServer = [&](Contexts&, const std::string&, auto p_answer) { answer = p_answer; };
    client.dBIO.ReplaceUnique<DB::Clients::RoutingClient>({});
    client.dB.ReplaceUnique<Worlds::WorldInfos>({"world", "1"});
    const double now = client.State<NetworkSetup>().Now();
    // Plants a fresh error of an earlier connection, which the wait for routing has to replace
    // with Services.
    client.network.ReplaceUnique<LastConnectionError>({EConnectionErrorType::NetworkManager, now});
    match.RunTicks(5 * 30 + 5);
    EXPECT_EQ(client.network.Unique<LastConnectionError>().ErrorType, EConnectionErrorType::Services);
    // The request has stayed open for all 155 ticks. If none had been made, this call of an empty
    // std::function would throw.
    answer({.Server = {"far", 9}});
    match.RunTicks(1);
    EXPECT_EQ(CallOf(client), "far:9");
}

TEST(Endpoints, ABannedClientSaysOnceWhyItHasNoServerAndAsksLessAndLessOften) {
    TestMatch match({Client});
    Contexts& client = match.Client();
    RoutingAnswer answer{.Failure = "banned", .IsRefused = true};
    int calls = 0;
    client.State<NetworkSetup>().RolesOfProcess = Client;
    client.State<NetworkSetup>().GetServer = [&](Contexts&, const std::string&, auto p_answer) {
        // Answers within the call itself, and reads the captured variable each time, so a later
        // change of answer changes the next reply.
        ++calls;
        p_answer(answer);
    };
    client.dBIO.ReplaceUnique<DB::Clients::RoutingClient>({});
    client.dB.ReplaceUnique<Worlds::WorldInfos>({"world", "1"});
    match.RunTicks(120 * 30);
    // The pauses are 3, 6, 12, 24, 30 and 30 seconds: they double up to a limit of 30. Each of the
    // seven rounds asks twice, and the eighth would start at 135 seconds, after the end of this
    // run.
    EXPECT_EQ(calls, 2 * 7) << "after 0, 3, 9, 21, 45, 75 and 105 seconds";
    EXPECT_EQ(std::ranges::count(match.Errors(), '\n'), 1) << match.Errors();

    // A new token ends the long pause, but it is worth a single request, not a pair.
    client.dBIO.ReplaceUnique<DB::AuthToken>({"of a new sign-in"});
    match.RunTicks(90);
    EXPECT_EQ(calls, 2 * 7 + 1) << "at once, and not again with that token";

    answer = {.Server = {"far", 9}};
    // The longest pause is 30 seconds, so 31 are enough to reach the next request whatever pause
    // is running.
    for (int tick = 0; tick < 31 * 30 && CallOf(client).empty(); ++tick) match.RunTicks(1);
    EXPECT_EQ(CallOf(client), "far:9");
}

TEST(Endpoints, TheAddressOfTheOptionsStandsForTheHubOnly) {
    // The configured address replaces the hub's, and also serves when routing merely fails. It
    // must not replace a server elsewhere, nor let a refused client in. A process with its own
    // server ignores both.
    const struct {
        ETarget Roles;
        RoutingAnswer Answer;
        const char* Call;
    } CASES[] = {
        {Client, {.Server = {"hub", 1}}, "relay:7000"},
        {Client, {.Server = {"match", 2}, .IsElsewhere = true}, "match:2"},
        {Client, {.Failure = "the services are down"}, "relay:7000"},
        {Client, {.Failure = "banned", .IsRefused = true}, ""},
        {ClientServer, {.Server = {"match", 2}, .IsElsewhere = true}, "localhost:7000"},
    };
    for (const auto& row : CASES) {
        TestMatch match({Client});
        auto& setup = match.Client().State<NetworkSetup>();
        std::tie(setup.RolesOfProcess, setup.Address) = std::tuple(row.Roles, "relay");
        setup.GetServer = [&](Contexts&, const std::string&, auto p_answer) { p_answer(row.Answer); };
        match.Client().dBIO.ReplaceUnique<DB::Clients::RoutingClient>({});
        match.Client().dB.ReplaceUnique<Worlds::WorldInfos>({"world", "1"});
        match.RunTicks(3);
        EXPECT_EQ(CallOf(match.Client()), row.Call);
    }
}

TEST(Endpoints, TheInputsForOneServerNeverReachTheNext) {
    TestMatch match;
    match.Server().State<NetworkSetup>().Port = 2000;
    match.Client().State<NetworkSetup>().RolesOfProcess = Client;
    match.Client().State<NetworkSetup>().Address = "multi";
    Heard<Controls::Jump> predicted(match.Client());
    match.RunTicks(20);
    match.Disconnect();
    match.RunTicks(80);
    // The second server has a younger clock.
    match.Add(Server).State<NetworkSetup>().Port = 2001;
    // The jump is made while no server is connected, so it still belongs to the first one and has
    // to be dropped on the change.
    CreateInput<Controls::Jump>(match.Client());
    ASSERT_TRUE(match.RunUntil([&] { return CallOf(match.Client()) == "localhost:2001"; }));
    EXPECT_TRUE(match.Log.Contains("Server changed, clear server inputs."));
    match.RunTicks(200);
    EXPECT_TRUE(match.Log.Contains("Rewind tick"));
    // The rewind in the log replays inputs on the client, so a jump that had survived would be
    // heard a second time.
    EXPECT_EQ(predicted.Lines.size(), 1u);
}

TEST(Endpoints, ACardThatIsBoughtWhileARelayFailsReachesTheServerThroughTheNextRelayOnly) {
    for (const bool isElsewhere : {false, true}) {
        TestMatch match({Server, Relay, Relay, Client});
        Contexts& client = match.Client();
        NetworkSetup& setup = client.State<NetworkSetup>();
        setup.RolesOfProcess = Client;
        int relay = 0;
        // Reads relay by reference: once it is 1, the next routing answer leads to the second
        // relay.
        setup.GetServer = [&](Contexts&, const std::string&, auto p_answer) {
            const int32_t port = *match.Relay(relay).State<NetworkSetup>().PortRelay;
            p_answer({.Server = {"relay", port}, .IsElsewhere = relay == 1 && isElsewhere});
        };
        client.dBIO.ReplaceUnique<DB::Clients::RoutingClient>({});
        client.dB.ReplaceUnique<Worlds::WorldInfos>({"world", "1"});
        Heard<Cards::Inputs::CardAcquired> bought(match.Server());
        match.LogIn(0, "ann");
        ASSERT_TRUE(match.RunUntil([&] { return LocalPlayerOf(client.game) != nullptr; }));

        // Set before the cut, so that any request made after the failure already gets the new
        // relay.
        relay = 1;
        match.Relay(0).State<NetworkPeerResolver>().TryResolveClient(SERVER_ID)->Disconnect();
        match.RunTicks(30);
        // The first card is bought without a connection, 30 ticks after the cut. The 100 ticks
        // that follow are enough for the three-second pause and the new connection.
        CreateInput<Cards::Inputs::CardAcquired>(client);
        match.RunTicks(100);
        // The client has its new connection, but the server doesn't know yet who it is.
        CreateInput<Cards::Inputs::CardAcquired>(client);
        match.RunTicks(10);
        match.LogIn(0, "ann");
        match.RunTicks(60);
        // An answer marked as elsewhere means another server, so the first card is dropped and
        // only the one bought on the new connection counts. Otherwise both must arrive, each of
        // them once.
        EXPECT_EQ(bought.Lines.size(), isElsewhere ? 1u : 2u);
    }
}

TEST(Endpoints, AServerListensWhenItsRealmIsLoadedAndAFollowerNotBeforeThreeSeconds) {
    for (const bool leads : {true, false}) {
        TestMatch match({Server}, TestMatch::ConfigsWithRealm());
        Contexts& server = match.Server();
        server.State<NetworkSetup>().WaitsUntilReady = true;
        server.dB.Set<Worlds::WorldLeader>(leads);
        ASSERT_TRUE(match.RunUntil([&] { return server.network.HasUnique<NetworkHolder>(); }));
        // Listening comes after loading: players must not be let in before the navmesh is there.
        EXPECT_TRUE(server.game.Is<AI::Pathfinding::NavmeshLoaded>());
        // One line covers both cases: a leader has to listen before tick 90, a follower at tick 90
        // or later.
        EXPECT_EQ(TickOf(server) < 90, leads);
    }
}

TEST(Endpoints, ARelayWhoseCallIsRefusedAtOnceCallsAgainAfterThreeSeconds) {
    TestMatch match({Relay});
    match.Relay().State<NetworkSetup>().Port = 0;
    // Uses the real UDP provider instead of the simulated wires, so that the call to port 0 fails
    // at once.
    match.Relay().State<NetworkSetup>().MakeProvider = [] { return std::make_unique<Udp::UdpNetworkProvider>(); };
    const auto failures = [&] {
        const std::string errors = match.Errors();
        return std::ranges::count(errors, '\n');
    };
    match.RunTicks(80);
    const auto ofOneCall = failures();
    EXPECT_TRUE(match.Log.Contains("Client connection error"));
    match.RunTicks(20);
    // One failed call may log several lines, so the test compares with the first call instead of a
    // fixed number. Tick 100 lies after the second call and before a third.
    EXPECT_EQ(failures(), 2 * ofOneCall);
}

TEST(Endpoints, APortInUseIsTriedAgainAfterThreeSeconds) {
    TestMatch match({Server});
    auto squatter = match.Wires.MakeProvider();
    squatter->StartServer(7000, EClientType::Server, EProtocol::Udp);
    match.RunTicks(10);
    // The port is free again from tick 10, but the server finds out only with its next try:
    // nothing at tick 89, a holder by tick 94.
    squatter.reset();
    match.RunTicks(79);
    EXPECT_FALSE(match.Server().network.HasUnique<NetworkHolder>());
    match.RunTicks(5);
    EXPECT_TRUE(match.Server().network.HasUnique<NetworkHolder>());
}

}
}
