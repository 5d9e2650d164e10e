// The game's connections over UDP. It decides who may connect, and reports the events.
#pragma once
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/Text.h"
#include "net/transport/NetworkProvider.h"
#include "net/transport/UdpHost.h"
#include "net/transport/UdpNetWrapper.h"

namespace Drovix::Networking::Udp {

class UdpNetworkProvider final : public INetworkProvider {
public:
    /// The local port of a caller's TCP bridge.
    static constexpr uint16_t CLIENT_TCP_BRIDGE_PORT = 54345;

    /// A relay gets the whole state of the game, and sends inputs for players. So relays may connect to a listener only
    /// from this machine, and from the hosts in p_relayHosts, which are separated by commas.
    explicit UdpNetworkProvider(Text p_relayHosts = {}, uint16_t p_maxPerAddress = AddressLimit::DEFAULT)
        : m_relayHosts(std::move(p_relayHosts)), m_maxPerAddress(p_maxPerAddress) {}
    /// For a caller that shares its thread with others.
    explicit UdpNetworkProvider(SharedThread& p_thread, uint32_t p_ownAddress = INADDR_ANY)
        : m_sharedThread(&p_thread), m_ownAddress(p_ownAddress) {}

    bool IsServer() const override { return m_isServer; }
    const std::string& Address() const override { return m_address; }
    int32_t Port() const override { return m_port; }
    bool IsConnected() const override { return m_host && (m_isServer || !m_udpPeers.empty()); }
    EProtocol Protocol() const override { return m_protocol; }
    EClientType ClientType() const override { return m_clientType; }
    std::vector<std::shared_ptr<IPeer>> PeerList() const override;

    void StartServer(int32_t p_port, EClientType p_clientType, EProtocol p_protocol) override;
    void StopServer() override { Stop(); }
    void StartClient(const std::string& p_address, int32_t p_port, EClientType p_clientType,
                     EProtocol p_protocol) override;
    void StopClient() override { Stop(); }

    void Register(INetworkReceiver& p_receiver) override { m_receiver = &p_receiver; }
    void Update() override;

    void ResetStats() override;
    int64_t GetBytesSent() const override { return m_host ? m_host->BytesSent() : 0; }
    int64_t GetBytesReceived() const override { return m_host ? m_host->BytesReceived() : 0; }

private:
    void Stop();
    UdpHost::Admission MakeAdmission() const;
    UdpHost::Receiver MakeReceiver() const;
    void ConnectOnceFound();
    bool MayTurnToTcp() const;
    void TurnToTcpIfUdpIsBlocked();
    Endpoint StartBridgeTo(const Endpoint& p_server);

    void Deliver(const UdpEvent& p_event);
    void OnPeerConnected(const std::shared_ptr<UdpPeer>& p_peer);
    void OnPeerDisconnected(UdpPeer& p_peer, EDisconnectReason p_reason);

    Text m_relayHosts;
    uint16_t m_maxPerAddress = AddressLimit::DEFAULT;
    SharedThread* m_sharedThread = nullptr;  ///< none: each connection has its own
    uint32_t m_ownAddress = INADDR_ANY;
    INetworkReceiver* m_receiver = nullptr;
    bool m_isServer = false;
    std::string m_address;
    int32_t m_port = 0;
    EClientType m_clientType = EClientType::Unknown;
    EProtocol m_protocol = EProtocol::Udp;
    std::future<std::optional<Endpoint>> m_lookup;  ///< while a caller waits for the address
    Endpoint m_server{};                            ///< of a caller
    Socket m_knock;                                 ///< asks the server over TCP
    double m_nextKnock = 0;
    std::unordered_map<int32_t, std::shared_ptr<UdpPeer>> m_udpPeers;  ///< by connection id
    std::unique_ptr<UdpNetWrapper> m_udpNetWrapper;                    ///< the TCP bridge, while one runs
    std::shared_ptr<UdpHost> m_host;                                   ///< none: stopped
};

}
