/*
 * Runs one server or client endpoint between an INetworkProvider and a list of plugins. The
 * provider reports connections and datagrams through the INetworkReceiver overrides, and each
 * accepted connection gets a Peer in m_peers that rebuilds large datagrams before the plugins see
 * them. Update drives the main thread: timeout check, fragment cleanup, provider events, then
 * plugins. Messages come on the transport's thread, so m_peersLock guards m_peers, and it is
 * released before plugins are called.
 */
#include "net/transport/NetworkManager.h"

#include <mutex>
#include <system_error>
#include <utility>

#include "core/base/JDebug.h"
#include "engine/Log.h"

namespace Drovix::Networking {

std::string ClientConnectionError::ToString() const {
    return "address:" + ServerAddress + ", port:" + std::to_string(ServerPort) +
           ", protocol:" + std::string(NameOf(Protocol)) + ", reason:" + std::string(NameOf(Reason));
}

namespace {

/// A text such as "NewConnection: ... (Id=3, ClientType=Client)"
std::string Describe(const std::string& p_text, const IPeer& p_peer) {
    return p_text + " (Id=" + std::to_string(p_peer.Id()) + ", ClientType=" + std::string(NameOf(p_peer.ClientType())) +
           ")";
}

}

// Without debug statistics m_statistics stays null, and the null checks here and in Peer skip the
// counting. Registration waits for the body, when all members exist.
NetworkManager::NetworkManager(std::unique_ptr<INetworkProvider> p_provider, bool p_debugStatistics,
                               std::function<double()> p_clock)
    : m_clock(std::move(p_clock)),
      m_statistics(p_debugStatistics ? std::make_shared<NetworkStatsCounters>() : nullptr),
      m_provider(std::move(p_provider)) {
    m_provider->Register(*this);
}

NetworkManager& NetworkManager::AddPlugin(std::shared_ptr<Plugin> p_plugin) {
    m_plugins.push_back(std::move(p_plugin));
    return *this;
}

NetworkManager& NetworkManager::RemovePlugin(const std::shared_ptr<Plugin>& p_plugin) {
    // Compares pointers, so it removes each entry of this very object; an unknown plugin changes
    // nothing.
    std::erase(m_plugins, p_plugin);
    return *this;
}

bool NetworkManager::StartServer(int32_t p_port, EClientType p_clientType, EProtocol p_protocol) {
    try {
        m_provider->StartServer(p_port, p_clientType, p_protocol);
    } catch (const NetworkStartError& error) {
        JDebug::LogError(error.what());
        return false;
    }
    m_startTime = m_clock();
    return true;
}

void NetworkManager::StartClient(const std::string& p_address, int32_t p_port, EClientType p_clientType) {
    // A leftover error would make HasWaitedTooLong ignore the new attempt, which then could never
    // time out.
    m_clientConnectionError.reset();
    try {
        m_provider->StartClient(p_address, p_port, p_clientType, EProtocol::Udp);
        m_startTime = m_clock();
    } catch (const NetworkStartError& error) {
        JDebug::LogError(error.what());
        SetClientConnectionError(error.Reason);
    }
}

void NetworkManager::Stop() {
    if (IsServer()) {
        m_provider->StopServer();
    } else {
        m_provider->StopClient();
    }
    {
        // The next start numbers its connections from the beginning.
        const std::unique_lock lock(m_peersLock);
        // The transport's thread may be in FindPeer, hence the exclusive lock. A message already
        // being handled holds its own shared_ptr, so its Peer outlives the clearing.
        m_peers.clear();
    }
    for (const auto& plugin : m_plugins) plugin->Stop();
    m_startTime.reset();
}

void NetworkManager::Update() {
    // When a relay loses its server, it destroys all its managers during this event. So this one must keep itself
    // alive.
    const std::shared_ptr<NetworkManager> thisOne = weak_from_this().lock();
    if (HasWaitedTooLong()) SetClientConnectionError(EDisconnectReason::Timeout);
    // About once a second. A shared lock is enough, because the map itself doesn't change and each
    // Peer locks its own fragments.
    if (const double now = m_clock(); now >= m_nextFragmentsCheck) {
        m_nextFragmentsCheck = now + 1;
        const std::shared_lock lock(m_peersLock);
        for (const auto& [id, peer] : m_peers) peer->ForgetOldFragments();
    }
    try {
        // Calls back into NewConnection and ConnectionClosed, which lock m_peers exclusively. The
        // shared lock above must therefore have ended, or this thread would block itself.
        m_provider->Update();
    } catch (const NetworkStartError& error) {
        JDebug::LogError(error.what());
        SetClientConnectionError(error.Reason);
    }
    for (const auto& plugin : m_plugins) plugin->Update();
}

bool NetworkManager::HasWaitedTooLong() const {
    // A recorded error ends the waiting, so a timeout is reported once for each start. With a
    // start at 100.0, the first Update after 110.0 reports it.
    const bool isConnecting = m_startTime && IsClient() && !IsConnected() && !ConnectionFailed();
    return isConnecting && m_clock() - *m_startTime > CONNECTION_DELAY;
}

void NetworkManager::SetClientConnectionError(EDisconnectReason p_reason) {
    m_clientConnectionError = {Address(), Port(), Protocol(), p_reason};
}

void NetworkManager::ResetStats() {
    if (m_statistics) m_statistics->ResetStats();
    m_provider->ResetStats();
}

void NetworkManager::NewConnection(const std::shared_ptr<IPeer>& p_peer) {
    m_wasConnected = true;
    const auto peer = std::make_shared<Peer>(p_peer, m_statistics, m_provider->ClientType());
    {
        const std::unique_lock lock(m_peersLock);
        // emplace keeps the existing entry when the id is taken: the first Peer stays in use, and
        // the plugins don't hear of the second.
        if (!m_peers.emplace(p_peer->Id(), peer).second) {
            JDebug::LogError(Describe("NewConnection: Peer seems already connected", *p_peer));
            return;
        }
    }
    for (const auto& plugin : m_plugins) plugin->NewConnection(peer);
}

void NetworkManager::ConnectionClosed(IPeer& p_peer, EDisconnectReason p_reason) {
    std::shared_ptr<Peer> peer;
    bool isLast = false;
    {
        const std::unique_lock lock(m_peersLock);
        // extract takes the Peer out of the map but keeps it alive for the plugins below. Later
        // datagrams with this id no longer find it.
        if (auto node = m_peers.extract(p_peer.Id())) peer = node.mapped();
        isLast = m_peers.empty();
    }
    // An unknown id must end here: with an empty map isLast is true, and a client would otherwise
    // stop itself.
    if (!peer) {
        JDebug::LogError(Describe("ConnectionClosed: Data not found for this peer in NetworkManager", p_peer));
        return;
    }
    for (const auto& plugin : m_plugins) plugin->ConnectionClosed(*peer);
    // A server keeps running without connections. A client ends with its last one, and records the
    // error first, because the error copies the endpoint from the provider.
    if (IsServer() || !isLast) return;
    SetClientConnectionError(p_reason);
    StopClient();
}

void NetworkManager::NetworkError(int32_t p_socketError) {
    JDebug::LogError("Network error: " + std::system_category().message(p_socketError));
}

void NetworkManager::MessageReceived(IPeer& p_peer, Packet p_packet) {
    Count(p_packet);
    // The shared_ptr keeps the Peer alive if the main thread closes the connection meanwhile.
    const std::shared_ptr<Peer> peer = FindPeer(p_peer.Id());
    if (!peer) {
        JDebug::LogError("Peer not found " + std::to_string(p_peer.Id()));
        return;
    }
    try {
        HandToPlugins(*peer, std::move(p_packet));
    } catch (...) {
        LogDroppedDatagram(Engine::TextOf(std::current_exception()));
    }
}

// Counts datagrams as they arrive, before reassembly: one sent in 3 pieces adds 3 packets and 3
// fragments.
void NetworkManager::Count(const Packet& p_packet) {
    if (!m_statistics) return;
    m_statistics->AddPacketReceived();
    m_statistics->AddBytesReceived(p_packet.Size());
    if (p_packet.Tag() == static_cast<uint8_t>(InternalTag::Fragment)) m_statistics->AddFragmentReceived();
}

std::shared_ptr<Peer> NetworkManager::FindPeer(int32_t p_id) const {
    const std::shared_lock lock(m_peersLock);
    const auto found = m_peers.find(p_id);
    return found == m_peers.end() ? nullptr : found->second;
}

void NetworkManager::HandToPlugins(Peer& p_peer, Packet p_packet) {
    const std::optional<Packet> whole = p_peer.MessageReceived(std::move(p_packet));
    // Nothing to deliver yet: pieces are still missing, or the datagram was unusable.
    if (!whole) return;
    for (const auto& plugin : m_plugins) plugin->MessageReceived(p_peer, *whole);
}

/// Logs at most one line a second, because a peer can send thousands of broken datagrams in that time.
void NetworkManager::LogDroppedDatagram(const std::string& p_failure) {
    const double now = m_clock();
    if (now < m_nextFailureLine) {
        ++m_failuresWithoutLine;
        return;
    }
    // Reads and clears the count together. Failures at 5.0, 5.2, 5.7 and 6.1 give a line at 5.0
    // and one at 6.1 that ends with "(and 2 before it)".
    const int32_t others = std::exchange(m_failuresWithoutLine, 0);
    JDebug::LogError("Datagram dropped: " + p_failure +
                     (others > 0 ? " (and " + std::to_string(others) + " before it)" : ""));
    m_nextFailureLine = now + 1;
}

}
