#include "net/transport/NetworkManager.h"

#include <gtest/gtest.h>

#include "engine/Log.h"
#include "tests/net/transport/TestPeer.h"

namespace Drovix::Networking {
namespace {

/// A transport without a network: the test says what happens.
class TestProvider final : public INetworkProvider {
public:
    bool IsServer() const override { return m_isServer; }
    const std::string& Address() const override { return m_address; }
    int32_t Port() const override { return m_port; }
    bool IsConnected() const override { return false; }
    EProtocol Protocol() const override { return EProtocol::Udp; }
    EClientType ClientType() const override { return m_clientType; }
    std::vector<std::shared_ptr<IPeer>> PeerList() const override { return {}; }
    void StartServer(int32_t p_port, EClientType, EProtocol) override {
        m_isServer = true;
        m_port = p_port;
    }
    void StopServer() override {}
    void StartClient(const std::string& p_address, int32_t p_port, EClientType p_type, EProtocol) override {
        m_address = p_address;
        m_port = p_port;
        m_clientType = p_type;
    }
    void StopClient() override { IsStopped = true; }
    void Register(INetworkReceiver& p_receiver) override { Receiver = &p_receiver; }
    void Update() override {}
    void ResetStats() override {}
    int64_t GetBytesSent() const override { return 0; }
    int64_t GetBytesReceived() const override { return 0; }

    INetworkReceiver* Receiver = nullptr;
    bool IsStopped = false;

private:
    bool m_isServer = false;
    std::string m_address;
    int32_t m_port = 0;
    EClientType m_clientType = EClientType::Unknown;
};

class Recorder final : public Plugin {
public:
    void MessageReceived(Peer&, const Packet& p_packet) override {
        if (p_packet.Tag() == 13) throw std::runtime_error("unlucky");
        Calls += "message" + std::to_string(p_packet.Tag()) + " ";
    }
    void NewConnection(const std::shared_ptr<Peer>&) override { Calls += "new "; }
    void ConnectionClosed(Peer&) override { Calls += "closed "; }
    void Stop() override { Calls += "stop "; }
    std::string Calls;
};

class NetworkManagerTest : public testing::Test {
protected:
    struct Endpoint {
        explicit Endpoint(const double& p_now) : Manager(MakeProvider(), true, [&p_now] { return p_now; }) {
            Manager.AddPlugin(Plugin);
        }
        std::unique_ptr<TestProvider> MakeProvider() {
            auto provider = std::make_unique<TestProvider>();
            Provider = provider.get();
            return provider;
        }
        TestProvider* Provider;
        std::shared_ptr<Recorder> Plugin = std::make_shared<Recorder>();
        NetworkManager Manager;
    };

    double Now = 100;
    Engine::LogCapture Log;
};

TEST_F(NetworkManagerTest, GivesUpAnAttemptAfterTenSeconds) {
    Endpoint endpoint(Now);
    endpoint.Manager.StartClient("game.example", 7000, EClientType::Client);
    Now += 10;
    endpoint.Manager.Update();
    EXPECT_FALSE(endpoint.Manager.ConnectionFailed());
    Now += 0.1;
    endpoint.Manager.Update();
    ASSERT_TRUE(endpoint.Manager.ConnectionFailed());
    EXPECT_EQ(endpoint.Manager.GetClientConnectionError()->ToString(),
              "address:game.example, port:7000, protocol:Udp, reason:Timeout");
}

TEST_F(NetworkManagerTest, StopsACallerWhenItsConnectionCloses) {
    Endpoint endpoint(Now);
    endpoint.Manager.StartClient("a", 7000, EClientType::Client);
    const auto peer = std::make_shared<TestPeer>(3);
    endpoint.Provider->Receiver->NewConnection(peer);
    endpoint.Provider->Receiver->NewConnection(peer);
    EXPECT_TRUE(Log.Contains("NewConnection: Peer seems already connected (Id=3, ClientType=Server)"));
    endpoint.Provider->Receiver->ConnectionClosed(*peer, EDisconnectReason::RemoteConnectionClose);
    EXPECT_EQ(endpoint.Plugin->Calls, "new closed stop ");
    EXPECT_TRUE(endpoint.Provider->IsStopped);
    EXPECT_EQ(endpoint.Manager.GetClientConnectionError()->Reason, EDisconnectReason::RemoteConnectionClose);

    endpoint.Provider->Receiver->ConnectionClosed(*peer, EDisconnectReason::Timeout);
    EXPECT_TRUE(Log.Contains("Data not found for this peer in NetworkManager (Id=3, ClientType=Server)"));
}

TEST_F(NetworkManagerTest, MayStartAgain) {
    Endpoint endpoint(Now);
    for (int attempt = 0; attempt < 2; ++attempt) {
        endpoint.Manager.StartClient("a", 7000, EClientType::Client);
        EXPECT_FALSE(endpoint.Manager.ConnectionFailed());
        // A new transport numbers its connections from the start.
        endpoint.Provider->Receiver->NewConnection(std::make_shared<TestPeer>(0));
        endpoint.Manager.StopClient();
        Now += 20;
    }
    EXPECT_EQ(endpoint.Plugin->Calls, "new stop new stop ");
}

TEST_F(NetworkManagerTest, KeepsAListenerRunningWithoutConnections) {
    Endpoint endpoint(Now);
    ASSERT_TRUE(endpoint.Manager.StartServer(7000, EClientType::Server, EProtocol::Udp));
    const auto peer = std::make_shared<TestPeer>(3);
    endpoint.Provider->Receiver->NewConnection(peer);
    endpoint.Provider->Receiver->ConnectionClosed(*peer, EDisconnectReason::Timeout);
    Now += 100;
    endpoint.Manager.Update();
    EXPECT_EQ(endpoint.Plugin->Calls, "new closed ");
    EXPECT_FALSE(endpoint.Manager.ConnectionFailed());
}

TEST_F(NetworkManagerTest, GoesOnAfterADatagramThatNobodyUnderstands) {
    Endpoint endpoint(Now);
    TestPeer stranger(9);
    INetworkReceiver& receiver = *endpoint.Provider->Receiver;
    receiver.MessageReceived(stranger, MakePacket({7}));
    EXPECT_TRUE(Log.Contains("Peer not found 9"));

    const auto peer = std::make_shared<TestPeer>(3);
    receiver.NewConnection(peer);
    for (int i = 0; i < 1000; ++i) receiver.MessageReceived(*peer, MakePacket({13}));
    receiver.MessageReceived(*peer, MakePacket({7}));
    EXPECT_EQ(endpoint.Plugin->Calls, "new message7 ");
    EXPECT_EQ(Log.Lines().size(), 2u) << "a peer must not fill the log";
    Now += 2;
    receiver.MessageReceived(*peer, MakePacket({13}));
    EXPECT_TRUE(Log.Contains("Datagram dropped: unlucky (and 999 before it)"));
}

TEST_F(NetworkManagerTest, CountsEachPieceOnceAndJoinedDatagramsNotAtAll) {
    Endpoint endpoint(Now);
    const auto peer = std::make_shared<TestPeer>(3);
    endpoint.Provider->Receiver->NewConnection(peer);
    for (const uint8_t index : {0, 1})
        endpoint.Provider->Receiver->MessageReceived(*peer, MakePacket({255, 0, 0, 0, 1, 0, index, 0, 2, 42}));
    EXPECT_EQ(endpoint.Plugin->Calls, "new message42 ");
    const NetworkStatsCounters& counters = *endpoint.Manager.Statistics();
    EXPECT_EQ(counters.NbBytesReceived(), 20);
    EXPECT_EQ(counters.NbPacketsReceived(), 2);
    EXPECT_EQ(counters.NbFragmentReceived(), 2);
    endpoint.Manager.ResetStats();
    EXPECT_EQ(counters.NbBytesReceived() + counters.NbPacketsReceived() + counters.NbFragmentReceived(), 0);
}

TEST(PluginInput, TakesTheInputsOfItsTypes) {
    struct Taker : PluginInput {
        void InputReceived(Peer&, const Packet&) override { ++Count; }
        int Count = 0;
    };
    const auto taken = [](std::optional<std::set<uint16_t>> p_include, std::optional<std::set<uint16_t>> p_exclude,
                          uint8_t p_tag = 254) {
        Taker plugin;
        plugin.IncludeDataType = std::move(p_include);
        plugin.ExcludeDataType = std::move(p_exclude);
        Peer peer(std::make_shared<TestPeer>(1));
        BytesBuffer buffer(16);
        buffer.WriteByte(p_tag);
        PacketInfos{.DataKey = 317}.Serialize(buffer);
        static_cast<Plugin&>(plugin).MessageReceived(peer, Packet(std::move(buffer)));
        return plugin.Count;
    };
    using Keys = std::set<uint16_t>;
    EXPECT_EQ(taken({}, {}), 1);
    EXPECT_EQ(taken(Keys{317}, {}), 1);
    EXPECT_EQ(taken(Keys{20}, {}), 0);
    EXPECT_EQ(taken(Keys{317}, Keys{317}), 0);
    EXPECT_EQ(taken({}, Keys{20}), 1);
    EXPECT_EQ(taken({}, {}, 7), 0) << "another tag";
}

}
}
