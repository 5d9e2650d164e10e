#include "net/transport/UdpNetworkProvider.h"

#include <arpa/inet.h>
#include <sys/socket.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <ranges>
#include <sstream>
#include <system_error>
#include <utility>

#include "core/base/JDebug.h"
#include "core/base/VersionOptions.h"
#include "engine/Clock.h"
#include "engine/Detached.h"
#include "engine/Log.h"

namespace Drovix::Networking::Udp {

namespace {

uint16_t CheckedPort(int32_t p_port) {
    if (p_port >= 1 && p_port <= 65535) return static_cast<uint16_t>(p_port);
    throw NetworkStartError(EDisconnectReason::ConnectionFailed,
                            "The port is " + std::to_string(p_port) + ", must be 1 to 65535");
}

/// A host may mean "no limit" with 0, but then nobody from outside could come in.
void CheckLimit(uint16_t p_maxPerAddress) {
    if (p_maxPerAddress >= 1) return;
    throw NetworkStartError(EDisconnectReason::ConnectionFailed,
                            "NetworkConfig: MaxConnectionsPerAddress is 0, must be 1 to 65535");
}

/// When the system refuses anything, such as a port or a file handle, the start has failed.
template <class T, class... TArguments>
std::unique_ptr<T> Open(TArguments&&... p_arguments) {
    try {
        return std::make_unique<T>(std::forward<TArguments>(p_arguments)...);
    } catch (const std::system_error& error) {
        throw NetworkStartError(EDisconnectReason::ConnectionFailed, error.what());
    }
}

bool HasReachedOther(const Socket& p_socket) {
    sockaddr_storage remote{};
    socklen_t size = sizeof remote;
    return p_socket && getpeername(p_socket.Handle(), reinterpret_cast<sockaddr*>(&remote), &size) == 0;
}

std::string Describe(const UdpPeer& p_peer) {
    return "PeerId:" + std::to_string(p_peer.Id()) + ", EndPoint:" + ToString(p_peer.Remote());
}

/// The other machines from which relays may connect. When a relay calls from an unknown address, the names are looked
/// up again: a machine that has just started may not reach its name servers yet, and a relay's machine may have moved.
class RelayHosts {
public:
    /// The hosts are separated by commas.
    explicit RelayHosts(const std::string& p_hosts) {
        std::istringstream hosts(p_hosts);
        for (std::string host; std::getline(hosts >> std::ws, host, ',');) {
            if (in_addr address{}; inet_pton(AF_INET, host.c_str(), &address) == 1)
                m_addresses[host] = ntohl(address.s_addr);
            else
                m_names.push_back(host);
        }
        LookUp();
    }

    bool Have(uint32_t p_address) {
        if (m_lookup.valid() && m_lookup.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
            for (const auto& [name, address] : m_lookup.get()) m_addresses[name] = address;
        const bool isKnown = std::ranges::count(std::views::values(m_addresses), p_address) > 0;
        if (!isKnown && !m_lookup.valid() && Engine::SecondsSinceStart() >= m_nextLookup) LookUp();
        return isKnown;
    }

private:
    using Addresses = std::map<std::string, uint32_t>;

    void LookUp() {
        constexpr double PAUSE_SECONDS = 10;
        if (m_names.empty()) return;
        m_nextLookup = Engine::SecondsSinceStart() + PAUSE_SECONDS;
        m_lookup = Engine::StartDetached([names = m_names] {
            Addresses found;
            for (const std::string& name : names) {
                if (const auto endpoint = Resolve(name, 0))
                    found[name] = AddressOf(*endpoint);
                else
                    JDebug::LogError("No IPv4 address for the relay \"" + name + "\": it cannot connect");
            }
            return found;
        });
    }

    std::vector<std::string> m_names;
    Addresses m_addresses;  ///< by name
    std::future<Addresses> m_lookup;
    double m_nextLookup = 0;
};

}

std::vector<std::shared_ptr<IPeer>> UdpNetworkProvider::PeerList() const {
    std::vector<std::shared_ptr<IPeer>> peers;
    for (const auto& [id, peer] : m_udpPeers) peers.push_back(peer);
    return peers;
}

void UdpNetworkProvider::StartServer(int32_t p_port, EClientType p_clientType, EProtocol p_protocol) {
    Stop();
    if (p_protocol == EProtocol::Tcp) {
        JDebug::LogError("Can't start a server only working with TCP. Fallback to ANY");
        p_protocol = EProtocol::Any;
    }
    m_isServer = true;
    m_port = p_port;
    m_clientType = p_clientType;
    m_protocol = p_protocol;
    JDebug::Log("Start server (port:" + std::to_string(p_port) + ", protocol:" + std::string(NameOf(p_protocol)) + ")");

    const uint16_t port = CheckedPort(p_port);
    CheckLimit(m_maxPerAddress);
    const auto players = std::make_shared<KnownPlayers>();
    std::unique_ptr<UdpNetWrapper> bridge;
    if (p_protocol == EProtocol::Any) {
        try {
            bridge = std::make_unique<UdpNetWrapper>(port, port, m_maxPerAddress, players);
            JDebug::Log("Start tcp bridge (tcp:" + std::to_string(port) + " <> udp:" + std::to_string(port) + ")");
        } catch (const std::system_error& error) {
            // Most players don't need the bridge.
            JDebug::LogError("Players can't come in over TCP: " + std::string(error.what()));
        }
    }
    m_host = Open<UdpHost>(port, MakeAdmission(), m_maxPerAddress, players, MakeReceiver());
    m_udpNetWrapper = std::move(bridge);
}

void UdpNetworkProvider::StartClient(const std::string& p_address, int32_t p_port, EClientType p_clientType,
                                     EProtocol p_protocol) {
    Stop();
    if (p_protocol == EProtocol::Any) {
        JDebug::LogError("Can't start a client with ANY protocol, choose one. Fallback to UDP.");
        p_protocol = EProtocol::Udp;
    }
    m_address = p_address;
    m_isServer = false;
    m_port = p_port;
    m_clientType = p_clientType;
    JDebug::Log("Start client (address:" + p_address + ", port:" + std::to_string(p_port) +
                ", protocol:" + std::string(NameOf(p_protocol)) + ")");

    m_protocol = p_protocol;
    // The look-up runs on a thread of its own, because name servers that don't answer take many seconds.
    m_lookup = Engine::StartDetached([p_address, port = CheckedPort(p_port)] { return Resolve(p_address, port); });
}

void UdpNetworkProvider::ConnectOnceFound() {
    if (!m_lookup.valid() || m_lookup.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    const std::optional<Endpoint> server = m_lookup.get();
    if (!server) throw NetworkStartError(EDisconnectReason::UnknownHost, "No IPv4 address for \"" + m_address + "\"");
    m_server = *server;
    const Endpoint target = m_protocol == EProtocol::Tcp ? StartBridgeTo(*server) : *server;
    m_host = Open<UdpHost>(target, m_clientType, MakeReceiver(), m_sharedThread, m_ownAddress);
    constexpr double PATIENCE_SECONDS = 2;  // even a poor mobile network answers sooner
    m_nextKnock = Engine::SecondsSinceStart() + PATIENCE_SECONDS;
}

/// Clients that share a thread are simulated, and each bridge would have a thread of its own.
bool UdpNetworkProvider::MayTurnToTcp() const {
    return m_host && m_protocol == EProtocol::Udp && m_udpPeers.empty() && IsPlayer(m_clientType) && !m_sharedThread &&
           VersionOptions::IsTcpAvailable;
}

/// Some networks let no UDP through. So a client that gets no answer opens a TCP connection to its server. If that
/// works, the server is there. It may have just started, so UDP has another moment before the client uses the TCP
/// bridge.
void UdpNetworkProvider::TurnToTcpIfUdpIsBlocked() {
    constexpr double LAST_CHANCE_SECONDS = 1.5, SECONDS_TO_GET_A_PLACE = 4;
    const double now = Engine::SecondsSinceStart();
    if (!MayTurnToTcp() || now < m_nextKnock) return;
    // UDP works, but the server has no place yet. That happens when many players call from one address.
    if (m_host->TakeAnswer()) {
        m_nextKnock = now + SECONDS_TO_GET_A_PLACE;
        return;
    }
    const bool isOpen = HasReachedOther(std::exchange(m_knock, {}));
    if (!isOpen) {
        m_nextKnock = now + LAST_CHANCE_SECONDS;
        m_knock = Socket(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
        connect(m_knock.Handle(), reinterpret_cast<const sockaddr*>(&m_server), sizeof m_server);
        return;
    }
    JDebug::Log("The server answers over TCP, but not over UDP");
    m_protocol = EProtocol::Tcp;
    m_host->Stop();
    m_host = Open<UdpHost>(StartBridgeTo(m_server), m_clientType, MakeReceiver());
}

Endpoint UdpNetworkProvider::StartBridgeTo(const Endpoint& p_server) {
    try {
        m_udpNetWrapper = std::make_unique<UdpNetWrapper>(CLIENT_TCP_BRIDGE_PORT, p_server);
    } catch (const std::system_error&) {
        // Another program has that port, perhaps a second client.
        m_udpNetWrapper = Open<UdpNetWrapper>(uint16_t{0}, p_server);
    }
    const Endpoint& local = m_udpNetWrapper->LocalEndpoint();
    JDebug::Log("Start TCP Bridge (tcp:" + std::to_string(PortOf(local)) + " <> endpoint:" + ToString(p_server) + ")");
    return local;
}

void UdpNetworkProvider::Stop() {
    m_lookup = {};
    m_knock = {};
    if (m_host) {
        JDebug::Log("Stop network");
        m_host->Stop();
        m_host.reset();
    }
    m_udpNetWrapper.reset();
    m_udpPeers.clear();
}

UdpHost::Admission UdpNetworkProvider::MakeAdmission() const {
    return
        [hosts = std::make_shared<RelayHosts>(m_relayHosts.value_or(""))](EClientType p_type, const Endpoint& p_from) {
            // Players of the TCP bridge come from this machine too, but from other addresses.
            if (p_type == EClientType::Relay) return AddressOf(p_from) == LOOPBACK || hosts->Have(AddressOf(p_from));
            return IsPlayer(p_type);
        };
}

UdpHost::Receiver UdpNetworkProvider::MakeReceiver() const {
    return [receiver = m_receiver](UdpPeer& p_peer, Packet p_packet) {
        receiver->MessageReceived(p_peer, std::move(p_packet));
    };
}

void UdpNetworkProvider::Update() {
    ConnectOnceFound();
    TurnToTcpIfUdpIsBlocked();
    // Listeners of an event may stop or restart this provider. Then the other events don't matter any more.
    const std::shared_ptr<UdpHost> host = m_host;
    while (host && host == m_host) {
        const std::optional<UdpEvent> event = host->NextEvent();
        if (!event) return;
        try {
            Deliver(*event);
        } catch (...) {
            JDebug::LogError("Error polling events: " + Engine::TextOf(std::current_exception()));
        }
        // Open the peer even when a listener has thrown: its datagrams must not pile up.
        if (event->Kind == UdpEvent::EKind::Connected) event->Peer->Open();
    }
}

void UdpNetworkProvider::Deliver(const UdpEvent& p_event) {
    switch (p_event.Kind) {
        case UdpEvent::EKind::Connected:
            OnPeerConnected(p_event.Peer);
            break;
        case UdpEvent::EKind::Disconnected:
            OnPeerDisconnected(*p_event.Peer, p_event.Reason);
            break;
        case UdpEvent::EKind::SocketError:
            m_receiver->NetworkError(p_event.SocketError);
            break;
    }
}

void UdpNetworkProvider::OnPeerConnected(const std::shared_ptr<UdpPeer>& p_peer) {
    JDebug::Log("Peer connected (" + Describe(*p_peer) + ")");
    m_knock = {};
    m_udpPeers.emplace(p_peer->Id(), p_peer);
    m_receiver->NewConnection(p_peer);
}

void UdpNetworkProvider::OnPeerDisconnected(UdpPeer& p_peer, EDisconnectReason p_reason) {
    if (m_udpPeers.erase(p_peer.Id()) == 0) {
        JDebug::LogError("OnPeerDisconnected: Peer not found (PeerId:" + std::to_string(p_peer.Id()) + ")");
        return;
    }
    JDebug::Log("Peer disconnected (" + Describe(p_peer) + ", Reason:" + std::string(NameOf(p_reason)) + ")");
    m_receiver->ConnectionClosed(p_peer, p_reason);
}

void UdpNetworkProvider::ResetStats() {
    if (m_host) m_host->ResetStats();
}

}
