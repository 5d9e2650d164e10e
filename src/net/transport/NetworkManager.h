// One endpoint of one role: its connections and the plugins that listen to them.
//
//     NetworkManager manager(std::make_unique<Udp::UdpNetworkProvider>());
//     manager.AddPlugin(std::make_shared<InputReceiver>()).AddPlugin(...);
//     manager.StartClient("example.org", 7000, EClientType::Client);
//     manager.Update();  // each tick
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <shared_mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/Clock.h"
#include "net/transport/NetworkProvider.h"
#include "net/transport/Plugin.h"

namespace Drovix::Networking {

/// The reason why a caller has no connection, or has lost it.
struct ClientConnectionError {
    std::string ServerAddress;
    int32_t ServerPort = 0;
    EProtocol Protocol = EProtocol::Udp;
    EDisconnectReason Reason = EDisconnectReason::ConnectionFailed;

    bool EndPointIs(const std::string& p_address, int32_t p_port, EProtocol p_protocol) const {
        return ServerAddress == p_address && ServerPort == p_port && Protocol == p_protocol;
    }
    std::string ToString() const;
};

/// Main thread only, apart from `MessageReceived`.
class NetworkManager final : public INetworkReceiver, public std::enable_shared_from_this<NetworkManager> {
public:
    static constexpr double CONNECTION_DELAY = 10.0;  ///< seconds that a caller may try to connect

    /// The clock tells seconds; tests bring their own.
    explicit NetworkManager(std::unique_ptr<INetworkProvider> p_provider, bool p_debugStatistics = false,
                            std::function<double()> p_clock = Engine::SecondsSinceStart);

    /// Plugins are called in the order in which they were added. Add all of them before the start.
    NetworkManager& AddPlugin(std::shared_ptr<Plugin> p_plugin);
    NetworkManager& RemovePlugin(const std::shared_ptr<Plugin>& p_plugin);

    /// False when the port cannot be opened: that is logged, and a later try may succeed.
    [[nodiscard]] bool StartServer(int32_t p_port, EClientType p_clientType, EProtocol p_protocol);
    /// Calls the server over UDP, and over TCP if it doesn't answer. A failure that comes at once is a
    /// ClientConnectionError too.
    void StartClient(const std::string& p_address, int32_t p_port, EClientType p_clientType);
    void StopServer() { Stop(); }
    void StopClient() { Stop(); }
    void Dispose() { Stop(); }

    /// Once a tick: delivers the events of the connections, then updates the plugins. They may stop this manager. If a
    /// std::shared_ptr holds it, they may also release it.
    void Update();

    bool IsServer() const { return m_provider->IsServer(); }
    bool IsClient() const { return !IsServer(); }
    const std::string& Address() const { return m_provider->Address(); }
    int32_t Port() const { return m_provider->Port(); }
    bool IsConnected() const { return m_provider->IsConnected(); }
    EProtocol Protocol() const { return m_provider->Protocol(); }
    EClientType ClientType() const { return m_provider->ClientType(); }

    /// Stays true after the connection was lost.
    bool WasConnected() const { return m_wasConnected; }
    bool ConnectionFailed() const { return m_clientConnectionError.has_value(); }
    const std::optional<ClientConnectionError>& GetClientConnectionError() const { return m_clientConnectionError; }

    /// Null without debug statistics.
    NetworkStatsCounters* Statistics() const { return m_statistics.get(); }
    void ResetStats();
    int64_t GetBytesSent() const { return m_provider->GetBytesSent(); }
    int64_t GetBytesReceived() const { return m_provider->GetBytesReceived(); }

private:
    void NewConnection(const std::shared_ptr<IPeer>& p_peer) override;
    void ConnectionClosed(IPeer& p_peer, EDisconnectReason p_reason) override;
    void MessageReceived(IPeer& p_peer, Packet p_packet) override;
    void NetworkError(int32_t p_socketError) override;

    void Stop();
    bool HasWaitedTooLong() const;
    void SetClientConnectionError(EDisconnectReason p_reason);
    void Count(const Packet& p_packet);
    std::shared_ptr<Peer> FindPeer(int32_t p_id) const;
    void HandToPlugins(Peer& p_peer, Packet p_packet);
    void LogDroppedDatagram(const std::string& p_failure);

    std::function<double()> m_clock;
    bool m_wasConnected = false;
    std::optional<ClientConnectionError> m_clientConnectionError;
    std::vector<std::shared_ptr<Plugin>> m_plugins;
    std::optional<double> m_startTime;  ///< none while it doesn't run
    double m_nextFragmentsCheck = 0;
    std::shared_ptr<NetworkStatsCounters> m_statistics;

    mutable std::shared_mutex m_peersLock;
    std::unordered_map<int32_t, std::shared_ptr<Peer>> m_peers;  ///< by connection id

    double m_nextFailureLine = 0;       ///< the transport's thread only
    int32_t m_failuresWithoutLine = 0;  ///< the transport's thread only

    // The last member, so that its thread ends before what it calls.
    std::unique_ptr<INetworkProvider> m_provider;
};

}
