#include "net/transport/UdpNetworkProvider.h"

#include <enet/enet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/resource.h>

#include <random>

#include "engine/Log.h"
#include "engine/Provided.h"
#include "net/transport/UdpDatagrams.h"
#include "tests/net/transport/TestEndpoint.h"

namespace Drovix::Networking {
namespace {

/// A foreign program that uses the same library.
class Stranger {
public:
    Stranger(uint16_t p_port, EClientType p_type, uint32_t p_from = LOOPBACK, int p_patienceMs = 60'000)
        : m_server(MakeEndpoint(LOOPBACK, p_port)) {
        const ENetAddress from = {htonl(p_from), 0}, target = {htonl(LOOPBACK), p_port};
        m_host = enet_host_create(&from, 1, 1, 0, 0);
        Udp::UseConnectionNumbers(*m_host);
        Connection = enet_host_connect(m_host, &target, 1, Udp::RequestData(p_type, 0));
        enet_host_flush(m_host);
        pollfd socket{m_host->socket, POLLIN, 0};
        uint8_t answer[12] = {};
        if (poll(&socket, 1, p_patienceMs) > 0) recv(m_host->socket, answer, sizeof answer, 0);
        enet_peer_reset(Connection);
        const uint32_t cookie = Udp::Challenge::Read(answer).value_or(Udp::Challenge()).Cookie;
        Connection = enet_host_connect(m_host, &target, 1, Udp::RequestData(p_type, cookie));
    }
    ~Stranger() { enet_host_destroy(m_host); }

    bool IsConnected() const {
        ENetEvent event{};
        for (; enet_host_service(m_host, &event, 0) > 0; event = {}) {
            if (!event.packet) continue;
            Received += event.packet->dataLength;
            enet_packet_destroy(event.packet);
        }
        return Connection->state == ENET_PEER_STATE_CONNECTED;
    }
    void Send(const BytesBuffer& p_datagram) const {
        const std::span<const uint8_t> bytes = p_datagram.OutputAsSpan();
        sendto(m_host->socket, bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&m_server),
               sizeof(m_server));
    }
    /// The bytes with which its datagrams begin.
    BytesBuffer Header(uint32_t p_connectionNumber, bool p_hasTime = false) const {
        BytesBuffer bytes(200);
        bytes.WriteUshort(Connection->outgoingPeerID |
                          Connection->outgoingSessionID << ENET_PROTOCOL_HEADER_SESSION_SHIFT |
                          p_hasTime * ENET_PROTOCOL_HEADER_FLAG_SENT_TIME);
        if (p_hasTime) bytes.WriteUshort(7);
        bytes.WriteBlock({reinterpret_cast<const uint8_t*>(&p_connectionNumber), sizeof p_connectionNumber});
        return bytes;
    }

    ENetPeer* Connection;
    mutable size_t Received = 0;  ///< in bytes

private:
    const Endpoint m_server;
    ENetHost* m_host;
};

class UdpNetworkProviderTest : public testing::Test {
protected:
    void Connect(TestEndpoint& p_caller, EClientType p_type = EClientType::Client) {
        p_caller.Call(Port, p_type);
        // The number of peers alone doesn't tell, since another one may leave meanwhile.
        const auto before = Server.Plugin->Peers;
        const auto isNew = [&](const auto& p_peer) { return std::ranges::find(before, p_peer) == before.end(); };
        ASSERT_TRUE(Until({&Server, &p_caller}, [&] { return !p_caller.Plugin->Peers.empty(); }));
        ASSERT_TRUE(Until({&Server, &p_caller}, [&] { return std::ranges::any_of(Server.Plugin->Peers, isNew); }));
    }
    void LetIn(const Stranger& p_stranger) {
        const size_t before = Server.Plugin->Peers.size();
        ASSERT_TRUE(Until({&Server}, [&] { return p_stranger.IsConnected(); }));
        ASSERT_TRUE(Until({&Server}, [&] {
            (void)p_stranger.IsConnected();  // the stranger answers during this call
            return Server.Plugin->Peers.size() > before;
        }));
    }

    Engine::LogCapture Log;
    TestEndpoint Server;
    uint16_t Port = Server.Listen();
};

TEST_F(UdpNetworkProviderTest, CarriesMessagesOfAnySizeBothWays) {
    TestEndpoint caller;
    Connect(caller, EClientType::Relay);
    EXPECT_EQ(Server.Plugin->Peers[0]->ClientType(), EClientType::Relay);
    EXPECT_EQ(caller.Plugin->Peers[0]->ClientType(), EClientType::Server);

    std::vector<std::vector<uint8_t>> sent;
    for (const int32_t size : {5, 1200, 1201, 100'000, 6}) {
        const Packet packet = MakePacket(1, size, size);
        sent.push_back(BytesOf(packet));
        Server.Plugin->Peers[0]->Send(PacketMode::Reliable, packet);
        caller.Plugin->Peers[0]->Send(PacketMode::Reliable, packet);
    }
    for (const TestEndpoint* receiver : {&Server, &caller})
        EXPECT_TRUE(Until({}, [&] { return receiver->Plugin->Messages().size() == sent.size(); }));
    EXPECT_EQ(Server.Plugin->Messages(), sent);
    EXPECT_EQ(caller.Plugin->Messages(), sent);
    EXPECT_TRUE(Until({}, [&] { return Server.Manager.GetBytesReceived() > 100'000; })) << "counted a little later";
}

TEST_F(UdpNetworkProviderTest, FindsAServerThatAnswersFromAnotherAddress) {
    TestEndpoint caller;
    caller.Manager.StartClient("127.0.0.2", Port, EClientType::Client);
    const auto hasEnded = [&] { return !caller.Plugin->Peers.empty() || caller.Manager.ConnectionFailed(); };
    EXPECT_TRUE(Until({&Server, &caller}, hasEnded));
    EXPECT_EQ(caller.Plugin->Peers.size(), 1u);
}

TEST_F(UdpNetworkProviderTest, ManyCallersShareAThread) {
    Udp::SharedThread thread;
    TestEndpoint first(thread), second(thread);
    Connect(first);
    Connect(second);
    second.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket({2}));
    EXPECT_TRUE(Until({}, [&] { return Server.Plugin->Messages().size() == 1; }));

    first.Manager.StopClient();
    EXPECT_TRUE(Until({&Server}, [&] { return Server.Plugin->Closed == 1; }));
    second.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket({3}));
    EXPECT_TRUE(Until({}, [&] { return Server.Plugin->Messages().size() == 2; })) << "goes on without the first";
}

TEST_F(UdpNetworkProviderTest, PutsOutWhoSendsMoreThanAPlayerCan) {
    TestEndpoint neighbour;
    Connect(neighbour);
    const Stranger flooder(Port, EClientType::Client);
    ASSERT_NO_FATAL_FAILURE(LetIn(flooder));
    // The datagrams are empty, so that even a server with little time reads more of them than a player may send.
    const BytesBuffer datagram = flooder.Header(flooder.Connection->connectID);
    const double start = Engine::SecondsSinceStart();
    EXPECT_TRUE(Until({&Server, &neighbour}, [&] {
        for (int i = 0; i < 200; ++i) flooder.Send(datagram);
        return !flooder.IsConnected();
    }));
    EXPECT_TRUE(Until({&Server, &neighbour}, [&] { return Server.Plugin->Closed == 1; }));
    EXPECT_TRUE(Log.Contains("Reason:DisconnectPeerCalled") || Engine::SecondsSinceStart() > start + 5)
        << "only a machine that hardly runs may take it for silent";
    const size_t heard = Server.Plugin->Messages().size();
    neighbour.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket({2}));
    EXPECT_TRUE(Until({&Server}, [&] { return Server.Plugin->Messages().size() > heard; }));
}

TEST_F(UdpNetworkProviderTest, KeepsWhatComesBeforeTheMainThreadHasHeardOfTheConnection) {
    constexpr int32_t SIZE = 10'000;  // more than it takes to connect
    TestEndpoint caller;
    caller.Plugin->OnConnection = [&] { caller.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket(1, 1, SIZE)); };
    caller.Call(Port);
    ASSERT_TRUE(Until({&caller}, [&] { return Server.Manager.GetBytesReceived() > SIZE; }));
    EXPECT_TRUE(Server.Plugin->Messages().empty());
    EXPECT_TRUE(Until({&Server}, [&] { return !Server.Plugin->Messages().empty(); }));
}

TEST_F(UdpNetworkProviderTest, TakesSendsFromSeveralThreadsAtOnce) {
    TestEndpoint caller;
    Connect(caller);
    constexpr int THREADS = 4, MESSAGES = 200;
    std::vector<std::thread> senders;
    for (int thread = 0; thread < THREADS; ++thread)
        senders.emplace_back([&, thread, peer = Server.Plugin->Peers[0]] {
            for (int i = 0; i < MESSAGES; ++i)
                peer->Send(PacketMode::Reliable, MakePacket(static_cast<uint8_t>(thread), i, 5 + i * 10));
        });
    for (std::thread& sender : senders) sender.join();
    ASSERT_TRUE(Until({}, [&] { return caller.Plugin->Messages().size() == THREADS * MESSAGES; }));
    // A message in several pieces arrives with its last piece, so small messages may overtake it, but not those of the
    // same thread.
    std::map<uint8_t, uint8_t> next;
    for (const auto& message : caller.Plugin->Messages()) EXPECT_EQ(message[4], next[message[0]]++);
}

TEST_F(UdpNetworkProviderTest, LetsNobodyInWhoSaysHeIsSomethingElse) {
    const struct {
        EClientType Type;
        bool IsLetIn;
    } CASES[] = {{EClientType::Client, true},   {EClientType::Bot, true},     {EClientType::Relay, true},
                 {EClientType::Unknown, false}, {EClientType::Server, false}, {static_cast<EClientType>(77), false}};
    std::vector<std::unique_ptr<TestEndpoint>> callers;
    for (const auto& row : CASES) callers.emplace_back(std::make_unique<TestEndpoint>())->Call(Port, row.Type);
    EXPECT_TRUE(Until({&Server}, [&] {
        for (const auto& caller : callers) caller->Manager.Update();
        return Server.Plugin->Peers.size() == 3;
    }));
    EXPECT_FALSE(Until(
        {&Server}, [&] { return Server.Plugin->Peers.size() > 3; }, 0.3));
    for (size_t i = 0; i < callers.size(); ++i) {
        callers[i]->Manager.Update();
        EXPECT_EQ(callers[i]->Manager.IsConnected(), CASES[i].IsLetIn) << "case " << i;
    }
}

TEST_F(UdpNetworkProviderTest, LetsRelaysInFromKnownMachinesOnly) {
    constexpr uint32_t OTHER_MACHINE = LOOPBACK + 6;
    const struct {
        Text Hosts;
        bool IsLetIn;
    } CASES[] = {{{}, false}, {"127.0.0.9", false}, {"no such host, 127.0.0.9, 127.0.0.7", true}};
    for (const auto& row : CASES) {
        TestEndpoint server(row.Hosts);
        const Stranger relay(server.Listen(), EClientType::Relay, OTHER_MACHINE, row.IsLetIn ? 60'000 : 200);
        EXPECT_EQ(Until(
                      {&server}, [&] { return relay.IsConnected(); }, row.IsLetIn ? 180 : 0.2),
                  row.IsLetIn);
    }
}

TEST_F(UdpNetworkProviderTest, TellsBothSidesThatAConnectionHasEnded) {
    TestEndpoint leaver, thrownOut;
    Connect(leaver);
    Connect(thrownOut);
    leaver.Manager.StopClient();
    EXPECT_TRUE(Until({&Server}, [&] { return Server.Plugin->Closed == 1; }));
    EXPECT_TRUE(Log.Contains("Reason:RemoteConnectionClose"));

    const std::shared_ptr<Peer> gone = Server.Plugin->Peers[0];
    gone->Disconnect();
    EXPECT_TRUE(Until({&Server, &thrownOut}, [&] { return Server.Plugin->Closed == 2; }));
    ASSERT_TRUE(Until({&Server, &thrownOut}, [&] { return thrownOut.Manager.ConnectionFailed(); }));
    EXPECT_TRUE(Log.Contains("Reason:DisconnectPeerCalled"));
    EXPECT_EQ(thrownOut.Manager.GetClientConnectionError()->Reason, EDisconnectReason::RemoteConnectionClose);
    gone->Send(PacketMode::Reliable, MakePacket({1}));
    EXPECT_TRUE(Server.Manager.IsConnected());
}

TEST_F(UdpNetworkProviderTest, MayBeStoppedInsideAnEvent) {
    TestEndpoint caller;
    caller.Plugin->OnConnection = [&] { caller.Manager.StopClient(); };
    caller.Call(Port);
    EXPECT_TRUE(Until({&Server, &caller}, [&] { return Server.Plugin->Closed == 1; }));
    EXPECT_FALSE(caller.Manager.IsConnected());
}

TEST_F(UdpNetworkProviderTest, MayBeDroppedInsideAnEvent) {
    const auto plugin = std::make_shared<Listening>();
    auto manager = std::make_shared<NetworkManager>(std::make_unique<Udp::UdpNetworkProvider>());
    manager->AddPlugin(plugin);
    plugin->OnConnection = [&] { manager.reset(); };
    manager->StartClient("localhost", Port, EClientType::Client);
    EXPECT_TRUE(Until({&Server}, [&] {
        if (manager) manager->Update();
        return Server.Plugin->Closed == 1;
    }));
}

// A player who acknowledges too little would otherwise cost the server more and more memory.
TEST_F(UdpNetworkProviderTest, ThrowsOutWhoCannotFollow) {
    const Stranger slow(Port, EClientType::Client);
    ASSERT_NO_FATAL_FAILURE(LetIn(slow));
    const std::shared_ptr<Peer> peer = Server.Plugin->Peers[0];
    constexpr int32_t SIZE = 1'000'000;
    const Packet message = MakePacket(1, 1, SIZE);
    for (int i = 0; i < 3; ++i) peer->Send(PacketMode::Reliable, message);
    bool isConnected = true;
    EXPECT_TRUE(Until({&Server}, [&] {
        isConnected = slow.IsConnected();  // the player receives during this call
        return slow.Received > SIZE;
    }));
    EXPECT_TRUE(isConnected) << "so much may wait";
    for (int i = 0; i < 5; ++i) peer->Send(PacketMode::Reliable, message);
    EXPECT_TRUE(Until({&Server}, [&] { return !slow.IsConnected(); }));
    EXPECT_TRUE(Until({&Server}, [&] { return Server.Plugin->Closed == 1; }));
    EXPECT_TRUE(Log.Contains("Reason:DisconnectPeerCalled"));
}

TEST_F(UdpNetworkProviderTest, SaysWhyAnEndpointCannotBeOpened) {
    TestEndpoint second;
    EXPECT_FALSE(second.Manager.StartServer(Port, EClientType::Server, EProtocol::Udp));
    EXPECT_TRUE(Log.Contains("port " + std::to_string(Port)));
    EXPECT_FALSE(second.Manager.StartServer(0, EClientType::Server, EProtocol::Udp));
    TestEndpoint closed({}, 0);
    EXPECT_FALSE(closed.Manager.StartServer(FreePort(), EClientType::Server, EProtocol::Udp));
    EXPECT_TRUE(Log.Contains("MaxConnectionsPerAddress is 0"));

    {
        rlimit files;
        getrlimit(RLIMIT_NOFILE, &files);
        const Replaced none([](const rlimit& p_limit) { setrlimit(RLIMIT_NOFILE, &p_limit); }, files,
                            {0, files.rlim_max});
        EXPECT_FALSE(second.Manager.StartServer(Port + 1, EClientType::Server, EProtocol::Any));
    }

    TestEndpoint caller;
    caller.Manager.StartClient("no such host", Port, EClientType::Client);
    EXPECT_FALSE(caller.Manager.ConnectionFailed()) << "nobody waits for name servers";
    ASSERT_TRUE(Until({&caller}, [&] { return caller.Manager.ConnectionFailed(); }));
    EXPECT_EQ(caller.Manager.GetClientConnectionError()->Reason, EDisconnectReason::UnknownHost);
}

TEST_F(UdpNetworkProviderTest, CorrectsProtocolsThatASideCannotServe) {
    TestEndpoint server, caller;
    server.Listen(EProtocol::Tcp);
    EXPECT_TRUE(Log.Contains("Can't start a server only working with TCP. Fallback to ANY"));
    EXPECT_TRUE(Log.Contains("Start tcp bridge"));
    Udp::UdpNetworkProvider provider;
    provider.StartClient("localhost", Port, EClientType::Client, EProtocol::Any);
    EXPECT_TRUE(Log.Contains("Can't start a client with ANY protocol, choose one. Fallback to UDP."));
    EXPECT_FALSE(provider.IsConnected());
}

// Over TCP, each lost datagram would hold up all later ones.
TEST_F(UdpNetworkProviderTest, APlayerWhoWaitsForAPlaceStaysOnUdp) {
    const Endpoint fullServer = MakeEndpoint(LOOPBACK, FreePort());
    const Socket udp = OpenSocket(SOCK_DGRAM), tcp = OpenSocket(SOCK_STREAM);
    Bind(udp, fullServer);
    Bind(tcp, fullServer);
    ASSERT_EQ(listen(tcp.Handle(), 10), 0);
    TestEndpoint player;
    player.Call(PortOf(fullServer));
    bool isAnswered = false;
    const auto isOverTcp = [&] {
        std::array<uint8_t, 200> bytes;
        Endpoint caller{};
        socklen_t size = sizeof caller;
        const ssize_t count =
            recvfrom(udp.Handle(), bytes.data(), bytes.size(), 0, reinterpret_cast<sockaddr*>(&caller), &size);
        if (count > 0 && !std::exchange(isAnswered, true)) {
            const auto request = Udp::ReadConnectRequest(std::span(bytes).first(count));
            const auto answer = Udp::Challenge{request.value().ConnectId, 1}.Bytes();
            sendto(udp.Handle(), answer.data(), answer.size(), 0, reinterpret_cast<const sockaddr*>(&caller), size);
        }
        return player.Manager.Protocol() == EProtocol::Tcp;
    };
    EXPECT_FALSE(Until({&player}, isOverTcp, 4));
    EXPECT_TRUE(isAnswered);
}

// Messages of a stranger must cost nothing that lasts, and no player may notice.
TEST_F(UdpNetworkProviderTest, SurvivesStrangers) {
    TestEndpoint caller;
    Connect(caller);
    std::mt19937 random(1);
    const Socket stranger = OpenSocket(SOCK_DGRAM);
    const Endpoint target = MakeEndpoint(LOOPBACK, Port);
    for (int i = 0; i < 20'000; ++i) {
        std::vector<uint8_t> bytes(i % 100 == 0 ? 5000 : random() % 80);
        for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random());
        // Half of them begin like a request to connect.
        const uint8_t request[] = {0x8F, 0xFF, 0, 0, 0, 0, 0, 0, 0x82, 0xFF, 0, 1};
        if (i % 2 == 0) std::copy_n(request, std::min(std::size(request), bytes.size()), bytes.begin());
        sendto(stranger.Handle(), bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&target),
               sizeof(target));
    }
    for (int i = 0; i < 100; ++i) caller.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket({42}));
    EXPECT_TRUE(Until({&Server, &caller}, [&] { return Server.Plugin->Messages().size() == 100; }));
    EXPECT_EQ(Server.Plugin->Peers.size(), 1u);
    EXPECT_EQ(Server.Plugin->Closed, 0);
}

// Anybody can write the address of a player on a datagram.
TEST_F(UdpNetworkProviderTest, BelievesNobodyWhoOnlyKnowsThePlayersAddress) {
    const Stranger player(Port, EClientType::Client);
    ASSERT_NO_FATAL_FAILURE(LetIn(player));
    const auto sayGoodbye = [&](uint32_t p_connectionNumber) {
        BytesBuffer bytes = player.Header(p_connectionNumber);
        bytes.WriteBlock(std::vector<uint8_t>{ENET_PROTOCOL_COMMAND_DISCONNECT, 0xFF, 0, 0, 0, 0, 0, 1});
        player.Send(bytes);
    };
    const uint32_t number = player.Connection->connectID;
    // These datagrams are also more than a player may send.
    for (uint32_t wrong = 0; wrong < 10'000; ++wrong) {
        sayGoodbye(wrong == number ? 0 : wrong);
        if (wrong % 100 == 0) (void)player.IsConnected();  // otherwise a slow server would take the player for silent
    }
    EXPECT_FALSE(Until(
        {&Server}, [&] { return Server.Plugin->Closed > 0; }, 0.5));
    sayGoodbye(number);
    EXPECT_TRUE(Until({&Server}, [&] { return Server.Plugin->Closed == 1; }));
}

// A player who was let in may send what our program never sends, and must not harm the others.
TEST_F(UdpNetworkProviderTest, SurvivesItsPlayers) {
    const Stranger cheater(Port, EClientType::Client);
    ASSERT_NO_FATAL_FAILURE(LetIn(cheater));

    std::mt19937 random(1);
    for (int i = 0; i < 20'000; ++i) {
        BytesBuffer bytes = cheater.Header(cheater.Connection->connectID, i % 2);
        // Commands of all kinds, apart from the one that ends the connection.
        for (uint8_t kind = random() % 13; bytes.BytesWritten() < 120; kind = random() % 13) {
            bytes.WriteByte(kind == ENET_PROTOCOL_COMMAND_DISCONNECT ? 0 : kind | (random() & 0xC0));
            for (uint32_t rest = random() % 24; rest > 0; --rest) bytes.WriteByte(random() % 8 ? 0 : random());
        }
        cheater.Send(bytes);
    }
    TestEndpoint honest;
    Connect(honest);
    honest.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket({42}));
    EXPECT_TRUE(
        Until({&Server}, [&] { return std::ranges::count(Server.Plugin->Messages(), std::vector<uint8_t>{42}) == 1; }));
}

}
}
