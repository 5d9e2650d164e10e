#include "net/transport/UdpNetWrapper.h"

#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <system_error>
#include <utility>

#include "core/base/JDebug.h"
#include "engine/Clock.h"
#include "net/transport/UdpPeer.h"

namespace Drovix::Networking::Udp {

namespace {

constexpr int BACKLOG = 1000;
/// Each client needs two of the process's file handles.
constexpr size_t MAX_CLIENTS = 256;
/// The UDP library is never silent for so long, so the caller has gone, or has never been a player.
constexpr double MAX_SILENT_SECONDS = 15;
constexpr double HANDSHAKE_SECONDS = 5;
constexpr double ACCEPT_PAUSE_SECONDS = 1;
/// After so many reads of one connection, the next connection has its turn.
constexpr int READS_IN_A_ROW = 32;

const sockaddr* Raw(const Endpoint& p_endpoint) { return reinterpret_cast<const sockaddr*>(&p_endpoint); }

void SetOption(const Socket& p_socket, int p_level, int p_option) {
    const int on = 1;
    setsockopt(p_socket.Handle(), p_level, p_option, &on, sizeof(on));
}

std::string LastError() { return std::generic_category().message(errno); }

/// Call it after a socket call has failed. True when there is just nothing to do at the moment. Other errors are
/// logged.
bool IsOnlyBusy(const char* p_what) {
    if (errno == EAGAIN || errno == EINTR) return true;
    if (errno != ECONNRESET && errno != EPIPE && errno != ECONNREFUSED)
        JDebug::LogError(std::string("TCP bridge, ") + p_what + ": " + LastError());
    return false;
}

}

UdpNetWrapper::UdpNetWrapper(uint16_t p_tcpPort, uint16_t p_udpPort, uint16_t p_maxPerAddress,
                             std::shared_ptr<const KnownPlayers> p_players)
    : m_target(MakeEndpoint(LOOPBACK, p_udpPort)), m_limit(p_maxPerAddress), m_players(std::move(p_players)) {
    m_listener = OpenSocket(SOCK_STREAM);
    // Without this option, the connections of a server that has just ended would keep its port busy for a minute.
    SetOption(m_listener, SOL_SOCKET, SO_REUSEADDR);
    Bind(m_listener, MakeEndpoint(INADDR_ANY, p_tcpPort));
    if (listen(m_listener.Handle(), BACKLOG) != 0)
        throw std::system_error(errno, std::generic_category(), "No listening on port " + std::to_string(p_tcpPort));
    m_thread = std::thread([this] { Run(); });
}

UdpNetWrapper::UdpNetWrapper(uint16_t p_localPort, const Endpoint& p_server) : m_target(p_server) {
    ClientData& client = m_clients.emplace_back();
    client.Tcp = OpenSocket(SOCK_STREAM);
    SetOption(client.Tcp, IPPROTO_TCP, TCP_NODELAY);
    client.Udp = OpenSocket(SOCK_DGRAM);
    Bind(client.Udp, MakeEndpoint(LOOPBACK, p_localPort));
    m_local = client.Udp.LocalEndpoint();
    m_thread = std::thread([this] { Run(); });
}

void UdpNetWrapper::Close() {
    m_stop.Set();
    if (m_thread.joinable()) m_thread.join();
    m_clients.clear();
    m_listener = {};
}

void UdpNetWrapper::Run() {
    std::vector<pollfd> handles;
    while (true) {
        Wait(handles);
        if (handles[0].revents) break;
        auto client = m_clients.begin();
        for (size_t i = 2; i < handles.size(); i += 2)
            client = Serve(*client, handles[i], handles[i + 1]) || TryAgain(*client) ? std::next(client)
                                                                                     : m_clients.erase(client);
        if (handles[1].revents) Accept();
    }
    // Passes on the UDP library's last message, which ends the connection. If we closed the stream with unread bytes,
    // the other side would lose that message.
    for (ClientData& client : m_clients)
        if (ReadUdp(client) && client.IsStarted) ReadTcp(client);
}

/// Fills in the handles: of the stop, of the listener, then two for each client. Handles below 0 are passed over.
void UdpNetWrapper::Wait(std::vector<pollfd>& p_handles) {
    constexpr int WAIT_MS = 1000;
    const bool isAccepting = Engine::SecondsSinceStart() >= m_nextAccept;
    p_handles.assign({{m_stop.Handle(), POLLIN, 0}, {isAccepting ? m_listener.Handle() : -1, POLLIN, 0}});
    for (const ClientData& client : m_clients) {
        const short tcpEvents = client.IsSending() ? POLLIN | POLLOUT : POLLIN;
        p_handles.push_back({client.IsStarted ? client.Tcp.Handle() : -1, tcpEvents, 0});
        p_handles.push_back({client.IsSending() ? -1 : client.Udp.Handle(), POLLIN, 0});
    }
    poll(p_handles.data(), p_handles.size(), WAIT_MS);
}

void UdpNetWrapper::Accept() {
    try {
        Endpoint caller{};
        socklen_t size = sizeof(caller);
        Socket tcp(
            accept4(m_listener.Handle(), reinterpret_cast<sockaddr*>(&caller), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (!tcp && (errno == EAGAIN || errno == EINTR || errno == ECONNABORTED)) return;
        if (!tcp) throw std::system_error(errno, std::generic_category(), "No connection taken");
        if (!MakeRoomFor(caller)) return;
        m_clients.push_back(MakeBridgeFor(std::move(tcp), AddressOf(caller)));
        // The game's log knows the caller only by this name.
        JDebug::Log("TCP bridge: " + ToString(caller) + " comes in as " +
                    ToString(m_clients.back().Udp.LocalEndpoint()));
    } catch (const std::system_error& error) {
        // Usually the process has no free file handle at the moment.
        JDebug::LogError(std::string("TCP bridge: ") + error.what());
        m_nextAccept = Engine::SecondsSinceStart() + ACCEPT_PAUSE_SECONDS;
    }
}

/// False when the caller gets no place now. Its own bridge asks again.
bool UdpNetWrapper::MakeRoomFor(const Endpoint& p_caller) {
    if (!m_limit.MayAsk(p_caller)) return false;
    std::vector<std::list<ClientData>::iterator> strangers;
    for (auto client = m_clients.begin(); client != m_clients.end(); ++client)
        if (!m_players->Contains(client->Udp.LocalEndpoint())) strangers.push_back(client);
    const auto leaver = m_limit.FindPlace(
        p_caller, strangers, [](const auto& p_client) { return CallerAt(p_client->Address); },
        [](const auto& p_client) { return p_client->CalledAt; }, m_clients.size() >= MAX_CLIENTS);
    if (leaver && *leaver != strangers.end()) m_clients.erase(**leaver);
    return leaver.has_value();
}

UdpNetWrapper::ClientData UdpNetWrapper::MakeBridgeFor(Socket p_tcp, uint32_t p_address) const {
    ClientData client{.Tcp = std::move(p_tcp), .Udp = OpenSocket(SOCK_DGRAM), .IsStarted = true, .Address = p_address};
    SetOption(client.Tcp, IPPROTO_TCP, TCP_NODELAY);
    Bind(client.Udp, MakeEndpoint(StandInFor(p_address), 0));
    // The socket is connected, so that only the game can put datagrams into the player's stream.
    if (connect(client.Udp.Handle(), Raw(m_target), sizeof(m_target)) != 0)
        throw std::system_error(errno, std::generic_category(), "No way to " + ToString(m_target));
    client.CalledAt = client.LastTcpBytes = Engine::SecondsSinceStart();
    client.Deadline = client.CalledAt + HANDSHAKE_SECONDS;
    return client;
}

bool UdpNetWrapper::Serve(ClientData& p_client, const pollfd& p_tcp, const pollfd& p_udp) const {
    if ((p_tcp.revents & POLLOUT) && !SendFrame(p_client)) return false;
    if ((p_tcp.revents & ~POLLOUT) && !ReadTcp(p_client)) return false;
    if (p_udp.revents && !ReadUdp(p_client)) return false;
    const bool isCaller = !m_listener;
    return isCaller ||
           Engine::SecondsSinceStart() < std::min(p_client.Deadline, p_client.LastTcpBytes + MAX_SILENT_SECONDS);
}

/// A server without a free place closes the stream at once. The next datagram of the library then opens another one, so
/// that the caller asks again, as it would over UDP.
bool UdpNetWrapper::TryAgain(ClientData& p_client) const try {
    const bool isCaller = !m_listener, wasHeard = p_client.LastTcpBytes > 0;
    if (!isCaller || wasHeard) return false;
    p_client.Tcp = OpenSocket(SOCK_STREAM);
    SetOption(p_client.Tcp, IPPROTO_TCP, TCP_NODELAY);
    p_client.IsStarted = false;
    p_client.FrameSize = p_client.FrameSent = 0;
    return true;
} catch (const std::system_error& error) {
    JDebug::LogError(std::string("TCP bridge: ") + error.what());  // usually, the process has no free file handle
    return false;
}

bool UdpNetWrapper::ReadTcp(ClientData& p_client) const {
    for (int i = 0; i < READS_IN_A_ROW; ++i) {
        const std::span<uint8_t> room = p_client.FromTcp.FreeRoom();
        const ssize_t count = recv(p_client.Tcp.Handle(), room.data(), room.size(), 0);
        if (count == 0) return false;
        if (count < 0) return IsOnlyBusy("receiving from TCP");
        p_client.LastTcpBytes = Engine::SecondsSinceStart();
        p_client.FromTcp.Advance(count);
        while (const auto datagram = p_client.FromTcp.Next()) {
            if (m_listener && !p_client.Datagrams.TryAdd(1, UdpPeer::DATAGRAMS_OF_PLAYER, p_client.LastTcpBytes))
                return false;
            // A datagram that the system doesn't take is lost, like any other. The UDP library sends no empty ones.
            if (!datagram->empty()) send(p_client.Udp.Handle(), datagram->data(), datagram->size(), 0);
        }
        if (!p_client.FromTcp.Compact()) return false;
    }
    return true;
}

bool UdpNetWrapper::ReadUdp(ClientData& p_client) const {
    constexpr size_t LENGTH_SIZE = FrameReader::LENGTH_SIZE;
    const size_t room = p_client.FromUdp.size() - LENGTH_SIZE;
    for (int i = 0; i < READS_IN_A_ROW && !p_client.IsSending(); ++i) {
        Endpoint sender{};
        socklen_t senderSize = sizeof(sender);
        const ssize_t count = recvfrom(p_client.Udp.Handle(), p_client.FromUdp.data() + LENGTH_SIZE, room, MSG_TRUNC,
                                       reinterpret_cast<sockaddr*>(&sender), &senderSize);
        // ECONNREFUSED means that nobody listens on the game's port at the moment.
        if (count < 0) return errno == ECONNREFUSED || IsOnlyBusy("receiving from UDP");
        if (count == 0 || static_cast<size_t>(count) > room) continue;
        if (!p_client.IsStarted && !MeetLibrary(p_client, sender)) return false;
        if (!Challenge::Read(std::span(p_client.FromUdp).subspan(LENGTH_SIZE, count)))
            p_client.Deadline = Engine::SecondsSinceStart() + MAX_SILENT_SECONDS;
        p_client.FromUdp[0] = static_cast<uint8_t>(count);
        p_client.FromUdp[1] = static_cast<uint8_t>(count >> 8);
        p_client.FrameSize = LENGTH_SIZE + count;
        p_client.FrameSent = 0;
        if (!SendFrame(p_client)) return false;
    }
    return true;
}

bool UdpNetWrapper::MeetLibrary(ClientData& p_client, const Endpoint& p_library) const {
    p_client.IsStarted = true;
    if (connect(p_client.Udp.Handle(), Raw(p_library), sizeof(p_library)) != 0)
        return IsOnlyBusy("finding the library");
    const bool isConnecting = connect(p_client.Tcp.Handle(), Raw(m_target), sizeof(m_target)) == 0;
    return isConnecting || errno == EINPROGRESS || IsOnlyBusy("connecting");
}

bool UdpNetWrapper::SendFrame(ClientData& p_client) {
    while (p_client.IsSending()) {
        const ssize_t count = send(p_client.Tcp.Handle(), p_client.FromUdp.data() + p_client.FrameSent,
                                   p_client.FrameSize - p_client.FrameSent, MSG_NOSIGNAL);
        if (count < 0) return IsOnlyBusy("sending to TCP");
        p_client.FrameSent += count;
    }
    return true;
}

}
