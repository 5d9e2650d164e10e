#include "net/transport/UdpHost.h"

#include <enet/time.h>
#include <poll.h>
#include <sodium.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstddef>
#include <cstdlib>
#include <system_error>
#include <utility>

#include "engine/Clock.h"
#include "net/transport/UdpDatagrams.h"

namespace Drovix::Networking::Udp {

namespace {

/// The library subtracts its headers from this size to find out how much it can send in one piece.
constexpr uint32_t MTU = UdpPeer::MAX_PAYLOAD_SIZE + sizeof(ENetProtocolHeader) + sizeof(ENetProtocolSendFragment) +
                         sizeof(enet_uint32);  // the connection's number
/// Limit for one peer's datagrams that the library keeps until earlier ones arrive. It is more than the library reads
/// at once.
constexpr size_t MAX_UNORDERED_BYTES = 1024 * 1024;
/// Limits for the datagrams of a connection that the main thread doesn't know yet, for example because it loads a
/// scene. A server sends snapshots, and large ones to a relay. A client sends hardly anything.
constexpr size_t MAX_WAITING_BYTES = 4 * 1024 * 1024, MAX_WAITING_BYTES_AT_RELAY = 64 * 1024 * 1024,
                 MAX_WAITING_BYTES_OF_PLAYER = 64 * 1024;
/// The number of reliable messages that may overtake a lost one. Only snapshots are reliable and large, and those go to
/// callers.
constexpr int MAX_MESSAGES_AHEAD = 1024, MAX_MESSAGES_AHEAD_AT_LISTENER = 64;
/// Limit for the bytes of one peer that we give to the library. It has at most 64 KB on their way, and each time it
/// sends a datagram, it walks through all that wait. When hundreds of players joined, that took two thirds of its
/// thread.
constexpr size_t MAX_BYTES_IN_LIBRARY = 128 * 1024;
/// Limits for one peer's reliable datagrams that it has not acknowledged. They are more than any snapshot of the game.
/// A relay gets larger ones than a player, who may also refuse to acknowledge them.
constexpr size_t MAX_UNDELIVERED_BYTES = 64 * 1024 * 1024, MAX_UNDELIVERED_BYTES_OF_PLAYER = 4 * 1024 * 1024;
/// The library notices the end of this time up to 1.5 s late.
constexpr uint32_t PATIENCE_MS = 5'500;
/// The thread wakes at least this often, so a lost datagram is sent again at most so much too late.
constexpr int WAIT_MS = 10;
constexpr int EVENTS_IN_A_ROW = 256;
/// One of these numbers is sent when a connection is closed on purpose. For a connection that became silent, the
/// library gives 0.
constexpr uint32_t FAREWELL = 1, ALL_PLACES_ARE_TAKEN = 2;

size_t MemoryOf(const ENetPacket& p_packet) { return sizeof(ENetPacket) + p_packet.dataLength; }

Endpoint EndpointOf(const ENetAddress& p_address) {
    return MakeEndpoint(ENET_NET_TO_HOST_32(p_address.host), p_address.port);
}

/// The library uses the system's date and time as its clock. When somebody changes that, connections would time out.
void KeepLibraryClock() {
    using namespace std::chrono;
    const auto now = static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
    constexpr int32_t TOLERANCE_MS = 100;
    if (std::abs(static_cast<int32_t>(now - enet_time_get())) > TOLERANCE_MS) enet_time_set(now);
}

/// After each loss the library doubles its pause. On the worst mobile network, one message in a hundred (100 KB each)
/// then took 8 s. With the pause of the first loss it takes 2 s. A silent peer gets longer pauses, but not without a
/// limit: the library gives up a connection only at the end of a pause, so a client noticed only after 15 s or more
/// that its server was gone.
void LimitPauses(ENetPeer& p_peer, uint32_t p_now) {
    constexpr uint32_t SILENCE_MS = 3'000;       // longer than the usual gaps of mobile networks
    constexpr uint32_t SHORTEST_LIMIT_MS = 100;  // a near peer may just be busy: don't flood it
    constexpr uint32_t LIMIT_OF_SILENT_MS = 1'000;
    const bool isSilent = ENET_TIME_DIFFERENCE(p_now, p_peer.lastReceiveTime) > SILENCE_MS;
    const uint32_t limit = isSilent
                               ? LIMIT_OF_SILENT_MS
                               : std::max(SHORTEST_LIMIT_MS, p_peer.roundTripTime + 4 * p_peer.roundTripTimeVariance);
    ENetList& sent = p_peer.sentReliableCommands;
    for (ENetListIterator item = enet_list_begin(&sent); item != enet_list_end(&sent); item = enet_list_next(item)) {
        auto& command = *reinterpret_cast<ENetOutgoingCommand*>(item);
        command.roundTripTimeout = std::min(command.roundTripTimeout, limit);
        const uint32_t due = command.sentTime + command.roundTripTimeout;
        if (ENET_TIME_LESS(due, p_peer.nextTimeout)) p_peer.nextTimeout = due;
    }
}

/// The library has two time limits for a silent peer. It gives up at the longer one, or at the shorter one if it has
/// tried often enough. Version 1.3.17 judges that by the length of its pauses, which LimitPauses keeps short,
/// and 1.3.18 by the number of tries. With equal limits, both wait equally long.
void SetPatience(ENetPeer& p_peer, uint32_t p_milliseconds) {
    enet_peer_timeout(&p_peer, ENET_PEER_TIMEOUT_LIMIT, p_milliseconds, p_milliseconds);
}

/// The library's callback gives no way to pass the object.
thread_local UdpHost* t_host = nullptr;

}

SharedThread::SharedThread() : m_thread([this] { Run(); }) {}

SharedThread::~SharedThread() {
    m_isEnding = true;
    m_thread.join();
}

void SharedThread::Add(UdpHost& p_host) {
    const std::lock_guard lock(m_lock);
    m_hosts.push_back(&p_host);
}

void SharedThread::Remove(const UdpHost& p_host) {
    const std::lock_guard lock(m_lock);
    std::erase(m_hosts, &p_host);
}

void SharedThread::Run() {
    constexpr std::chrono::milliseconds PAUSE(4);
    for (; !m_isEnding; std::this_thread::sleep_for(PAUSE)) {
        const std::lock_guard lock(m_lock);
        for (UdpHost* host : m_hosts) host->TakeTurn();
    }
}

UdpHost::UdpHost(const Endpoint& p_own, size_t p_maxConnections, Receiver p_receiver)
    : m_undeliveredBytes(p_maxConnections), m_receiver(std::move(p_receiver)), m_connections(p_maxConnections) {
    static const int LIBRARY_ERROR = enet_initialize();
    const ENetAddress address = {p_own.sin_addr.s_addr, PortOf(p_own)};
    if (LIBRARY_ERROR == 0) m_host.reset(enet_host_create(&address, p_maxConnections, 1, 0, 0));
    if (!m_host)
        throw std::system_error(errno, std::generic_category(),
                                "No UDP socket on port " + std::to_string(address.port));
    m_host->mtu = MTU;
    m_host->maximumPacketSize = UdpPeer::MAX_PAYLOAD_SIZE;
    m_host->maximumWaitingData = MAX_UNORDERED_BYTES;
    m_host->intercept = Intercept;
    UseConnectionNumbers(*m_host);
    DropEmptyDatagrams(m_host->socket);
}

UdpHost::UdpHost(uint16_t p_port, Admission p_admission, uint16_t p_maxPerAddress,
                 std::shared_ptr<KnownPlayers> p_players, Receiver p_receiver)
    : UdpHost(MakeEndpoint(INADDR_ANY, p_port), MAX_CONNECTIONS, std::move(p_receiver)) {
    m_admission = std::move(p_admission);
    m_players = std::move(p_players);
    m_limit.emplace(p_maxPerAddress);
    m_thread = std::thread([this] { Run(); });
}

UdpHost::UdpHost(const Endpoint& p_server, EClientType p_clientType, Receiver p_receiver, SharedThread* p_sharedThread,
                 uint32_t p_ownAddress)
    : UdpHost(MakeEndpoint(p_ownAddress, 0), 1, std::move(p_receiver)) {
    KeepLibraryClock();
    m_server = {p_server.sin_addr.s_addr, PortOf(p_server)};
    m_clientType = p_clientType;
    Call();
    m_connections[0].Peer = MakePeer(m_host->peers[0], EClientType::Server);
    m_sharedThread = p_sharedThread;
    if (m_sharedThread) {
        m_sharedThread->Add(*this);
    } else {
        m_thread = std::thread([this] { Run(); });
    }
}

void UdpHost::Call() {
    enet_peer_reset(&m_host->peers[0]);
    // From this number, the library makes the id of the connection. Its own choice, the time of day, could be guessed.
    m_host->randomSeed = randombytes_random();
    enet_host_connect(m_host.get(), &m_server, 1, RequestData(m_clientType, m_cookie));
    SetPatience(m_host->peers[0], ENET_PEER_TIMEOUT_MAXIMUM);
    m_hasMoreToServe = true;
}

void UdpHost::Stop() {
    m_requests->Close();
    if (m_thread.joinable()) m_thread.join();
    if (SharedThread* thread = std::exchange(m_sharedThread, nullptr)) {
        thread->Remove(*this);
        SayGoodbye();
    }
}

std::optional<UdpEvent> UdpHost::NextEvent() {
    const std::lock_guard lock(m_eventsLock);
    if (m_events.empty()) return std::nullopt;
    UdpEvent event = std::move(m_events.front());
    m_events.pop();
    if (event.Kind == UdpEvent::EKind::SocketError) m_hasSocketError = false;
    return event;
}

void UdpHost::ResetStats() {
    m_bytesSent = 0;
    m_bytesReceived = 0;
}

void UdpHost::Run() {
    while (!m_requests->IsClosed()) {
        WaitForWork();
        TakeTurn();
    }
    SayGoodbye();
}

void UdpHost::TakeTurn() {
    t_host = this;
    KeepLibraryClock();
    CarryOutRequests();
    Serve();
    SendOutgoing();
    if (std::exchange(m_hasNewCookie, false) && m_host->peers[0].state == ENET_PEER_STATE_CONNECTING) Call();
    KeepResending();
    CountBytes();
}

void UdpHost::WaitForWork() {
    // During a flood this thread would wake for each datagram. So it lets them gather for a moment, but not until the
    // socket is full.
    constexpr int FLOOD = 8, MOST_AT_ONCE = 128;
    const int strangers = std::exchange(m_strangersHeard, 0);
    if (m_hasMoreToServe || strangers > MOST_AT_ONCE || !m_requests->MaySleep()) return;
    pollfd handles[] = {{m_requests->WakeHandle(), POLLIN, 0}, {m_host->socket, POLLIN, 0}};
    poll(handles, strangers > FLOOD ? 1 : 2, strangers > FLOOD ? 1 : WAIT_MS);
    if (handles[0].revents == 0) return;
    m_requests->Awoken();
    // A tick sends to many players in a row. If it woke this thread for each of them, that would cost it more than all
    // other work of sending.
    std::this_thread::sleep_for(std::chrono::microseconds(200));
}

void UdpHost::CarryOutRequests() {
    m_requests->Take(m_takenRequests);
    for (TransportRequests::Request& request : m_takenRequests) CarryOut(request);
    m_takenRequests.clear();
}

static ENetPacketPointer PacketFor(const TransportRequests::Request& p_request) {
    // Unreliable datagrams are sent "unsequenced": in its normal unreliable mode, the library drops each datagram that
    // another one has overtaken.
    const bool isReliable = p_request.Mode == PacketMode::Reliable;
    const uint32_t flags = isReliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
    return ENetPacketPointer(enet_packet_create(p_request.Bytes.data(), p_request.Bytes.size(), flags));
}

void UdpHost::CarryOut(TransportRequests::Request& p_request) {
    Connection& connection = m_connections[p_request.Slot];
    if (!connection.Peer || connection.Peer->Id() != p_request.PeerId) return;  // it has ended meanwhile
    ENetPeer& peer = m_host->peers[p_request.Slot];
    using EKind = TransportRequests::EKind;
    switch (p_request.Kind) {
        case EKind::Send:
            Send(peer, PacketFor(p_request));
            break;
        case EKind::Open:
            connection.IsOpen = true;
            for (const ENetPacketPointer& packet : std::exchange(connection.Waiting, {})) HandOver(connection, *packet);
            break;
        case EKind::Disconnect:
            Disconnect(peer, FAREWELL);
            break;
        case EKind::Refuse:
            Disconnect(peer, ALL_PLACES_ARE_TAKEN);
            break;
        case EKind::LoggedIn:
            if (m_players) m_players->Add(connection.Peer->Remote());
            break;
    }
}

void UdpHost::Send(ENetPeer& p_peer, ENetPacketPointer p_packet) {
    const size_t slot = SlotOf(p_peer);
    Connection& connection = m_connections[slot];
    const bool isReliable = p_packet->flags & ENET_PACKET_FLAG_RELIABLE;
    if (isReliable && (!connection.Outgoing.empty() || m_undeliveredBytes[slot] > MAX_BYTES_IN_LIBRARY)) {
        if (connection.Outgoing.empty()) m_slotsWithOutgoing.push_back(slot);
        connection.OutgoingBytes += MemoryOf(*p_packet);
        connection.Outgoing.push_back(std::move(p_packet));
    } else {
        HandToLibrary(p_peer, std::move(p_packet));
    }
    // A peer that receives more slowly than we send would never catch up, and the lists would grow for ever.
    if (m_undeliveredBytes[slot] + connection.OutgoingBytes >
        (connection.IsPlayer() ? MAX_UNDELIVERED_BYTES_OF_PLAYER : MAX_UNDELIVERED_BYTES))
        Disconnect(p_peer, FAREWELL);
}

void UdpHost::HandToLibrary(ENetPeer& p_peer, ENetPacketPointer p_packet) {
    if (enet_peer_send(&p_peer, 0, p_packet.get()) != 0) return;
    ENetPacket& packet = *p_packet.release();  // the library destroys it when it has arrived
    size_t& undelivered = m_undeliveredBytes[SlotOf(p_peer)];
    undelivered += MemoryOf(packet);
    packet.userData = &undelivered;
    packet.freeCallback = [](ENetPacket* p_done) { *static_cast<size_t*>(p_done->userData) -= MemoryOf(*p_done); };
}

void UdpHost::SendOutgoing() {
    std::erase_if(m_slotsWithOutgoing, [this](size_t p_slot) {
        Connection& connection = m_connections[p_slot];
        while (!connection.Outgoing.empty() && m_undeliveredBytes[p_slot] <= MAX_BYTES_IN_LIBRARY) {
            connection.OutgoingBytes -= MemoryOf(*connection.Outgoing.front());
            HandToLibrary(m_host->peers[p_slot], std::move(connection.Outgoing.front()));
            connection.Outgoing.pop_front();
            m_hasMoreToServe = true;
        }
        return connection.Outgoing.empty();
    });
}

void UdpHost::Serve() {
    int result = 1;
    for (int i = 0; i < EVENTS_IN_A_ROW && result != 0; ++i) {
        ENetEvent event{};
        errno = 0;
        result = enet_host_service(m_host.get(), &event, 0);
        if (result > 0) Handle(event);
        // Without an error number, the datagram was just larger than any of ours.
        if (result < 0 && errno != 0) ReportSocketError(errno);
    }
    m_hasMoreToServe = result > 0;
}

void UdpHost::KeepResending() {
    if (ENET_TIME_DIFFERENCE(m_host->serviceTime, m_lastResendCheck) < WAIT_MS) return;
    m_lastResendCheck = m_host->serviceTime;
    for (size_t slot = 0; slot < m_connections.size(); ++slot) {
        ENetPeer& peer = m_host->peers[slot];
        if (!m_connections[slot].Peer) continue;
        m_connections[slot].Peer->NoteRoundTrip(peer.roundTripTime + 4 * peer.roundTripTimeVariance);
        LimitPauses(peer, m_host->serviceTime);
    }
}

void UdpHost::Handle(ENetEvent& p_event) {
    switch (p_event.type) {
        case ENET_EVENT_TYPE_CONNECT:
            Connected(*p_event.peer, TypeIn(p_event.data));
            break;
        case ENET_EVENT_TYPE_DISCONNECT:
            Disconnected(*p_event.peer, p_event.data == 0 ? EDisconnectReason::Timeout
                                        : p_event.data == ALL_PLACES_ARE_TAKEN
                                            ? EDisconnectReason::ConnectionRejected
                                            : EDisconnectReason::RemoteConnectionClose);
            break;
        case ENET_EVENT_TYPE_RECEIVE:
            Received(*p_event.peer, ENetPacketPointer(p_event.packet));
            break;
        case ENET_EVENT_TYPE_NONE:
            break;
    }
}

void UdpHost::Connected(ENetPeer& p_peer, EClientType p_type) {
    // With its default deceleration, the library drops unreliable datagrams whenever the round trip takes longer than
    // usual: up to 5 of 100, even on a network that loses none.
    enet_peer_throttle_configure(&p_peer, ENET_PEER_PACKET_THROTTLE_INTERVAL, ENET_PEER_PACKET_THROTTLE_ACCELERATION,
                                 0);
    SetPatience(p_peer, PATIENCE_MS);
    Connection& connection = ConnectionOf(p_peer);
    const bool isOurCall = connection.Peer != nullptr;
    if (!isOurCall) connection.Peer = MakePeer(p_peer, p_type);
    Report({.Kind = UdpEvent::EKind::Connected, .Peer = connection.Peer});
}

void UdpHost::Disconnected(const ENetPeer& p_peer, EDisconnectReason p_reason) {
    const Connection connection = std::exchange(ConnectionOf(p_peer), {});
    if (m_players) m_players->Remove(connection.Peer->Remote());
    Report({.Kind = UdpEvent::EKind::Disconnected,
            .Peer = connection.Peer,
            .Reason = connection.IsDisconnecting ? EDisconnectReason::DisconnectPeerCalled : p_reason});
}

void UdpHost::Received(ENetPeer& p_peer, ENetPacketPointer p_packet) {
    Connection& connection = ConnectionOf(p_peer);
    if (connection.IsOpen) {
        HandOver(connection, *p_packet);
        return;
    }
    connection.WaitingBytes += MemoryOf(*p_packet);
    connection.Waiting.push_back(std::move(p_packet));
    // Dropping only some datagrams would break the promised order, so the connection ends.
    const size_t limit = connection.IsPlayer()                ? MAX_WAITING_BYTES_OF_PLAYER
                         : m_clientType == EClientType::Relay ? MAX_WAITING_BYTES_AT_RELAY
                                                              : MAX_WAITING_BYTES;
    if (connection.WaitingBytes > limit) Disconnect(p_peer, FAREWELL);
}

void UdpHost::Disconnect(ENetPeer& p_peer, uint32_t p_farewell) {
    ConnectionOf(p_peer).IsDisconnecting = true;
    enet_peer_disconnect(&p_peer, p_farewell);
}

/// Unlike Disconnect, it doesn't wait until the peer agrees.
void UdpHost::PutOut(ENetPeer& p_peer) {
    // A caller who has not answered yet is known to nobody else.
    if (ConnectionOf(p_peer).Peer) Disconnected(p_peer, EDisconnectReason::DisconnectPeerCalled);
    enet_peer_disconnect_now(&p_peer, FAREWELL);
}

void UdpHost::HandOver(const Connection& p_connection, const ENetPacket& p_packet) {
    if (p_packet.dataLength == 0) return;
    BytesBuffer buffer(static_cast<int32_t>(p_packet.dataLength));
    buffer.WriteBlock({p_packet.data, p_packet.dataLength});
    m_receiver(*p_connection.Peer, Packet(std::move(buffer)));
}

void UdpHost::ReportSocketError(int32_t p_error) {
    {
        const std::lock_guard lock(m_eventsLock);
        if (std::exchange(m_hasSocketError, true)) return;
    }
    Report({.Kind = UdpEvent::EKind::SocketError, .SocketError = p_error});
}

void UdpHost::CountBytes() {
    m_bytesSent += std::exchange(m_host->totalSentData, 0);
    m_bytesReceived += std::exchange(m_host->totalReceivedData, 0);
}

void UdpHost::SayGoodbye() {
    CarryOutRequests();
    enet_host_flush(m_host.get());
    for (size_t slot = 0; slot < m_connections.size(); ++slot)
        if (m_connections[slot].Peer) enet_peer_disconnect_now(&m_host->peers[slot], FAREWELL);
}

int UdpHost::Intercept(ENetHost* p_host, ENetEvent*) {
    constexpr int TAKEN = 1, PASSED_ON = 0;
    const std::span<const uint8_t> datagram(p_host->receivedData, p_host->receivedDataLength);
    if (t_host->IsWelcome(datagram, EndpointOf(p_host->receivedAddress))) return PASSED_ON;
    ++t_host->m_strangersHeard;
    return TAKEN;
}

bool UdpHost::IsWelcome(std::span<const uint8_t> p_datagram, const Endpoint& p_from) {
    if (const std::optional<uint16_t> slot = ReadSender(p_datagram)) {
        if (*slot >= m_host->peerCount) return false;
        ENetPeer& peer = m_host->peers[*slot];
        const bool isItsOwn = peer.address.host == p_from.sin_addr.s_addr && peer.address.port == PortOf(p_from) &&
                              peer.connectID == ReadConnectionNumber(p_datagram);
        return isItsOwn && IsWelcomeFrom(peer, p_datagram);
    }
    if (m_admission) return MayConnect(p_datagram, p_from);
    const std::optional<Challenge> challenge = Challenge::Read(p_datagram);
    if (challenge && challenge->ConnectId == m_host->peers[0].connectID) {
        // A machine with several addresses may answer from another one than the one that was called. On Debian, even a
        // machine's own name stands for 127.0.1.1. The next call goes where the answer came from.
        m_server.host = p_from.sin_addr.s_addr;
        m_cookie = challenge->Cookie;
        m_hasNewCookie = m_isAnswered = true;
    }
    return false;
}

bool UdpHost::IsWelcomeFrom(ENetPeer& p_peer, std::span<const uint8_t> p_datagram) {
    Connection& connection = ConnectionOf(p_peer);
    // A connection without channels is ending, and the library accepts only its acknowledgement.
    const std::optional<int> messages =
        p_peer.channels ? CountMessages(p_datagram, p_peer.channels[0].incomingReliableSequenceNumber,
                                        m_admission ? MAX_MESSAGES_AHEAD_AT_LISTENER : MAX_MESSAGES_AHEAD)
                        : 0;
    // This doesn't use the library's clock, which begins again at 0 after 49 days.
    if (connection.IsPlayer() &&
        !connection.Datagrams.TryAdd(std::max(messages.value_or(0), 1), UdpPeer::DATAGRAMS_OF_PLAYER,
                                     Engine::SecondsSinceStart())) {
        PutOut(p_peer);
        return false;
    }
    return messages.has_value();
}

bool UdpHost::MayConnect(std::span<const uint8_t> p_request, const Endpoint& p_from) {
    const std::optional<ConnectRequest> request = ReadConnectRequest(p_request);
    if (!request || !m_admission(request->Type, p_from)) return false;
    const double now = Engine::SecondsSinceStart();
    if (!m_cookies.AreOf(request->Data, p_from, now)) {
        auto bytes = Challenge{request->ConnectId, m_cookies.For(p_from, now)}.Bytes();
        const ENetBuffer buffer{.data = bytes.data(), .dataLength = bytes.size()};
        enet_socket_send(m_host->socket, &m_host->receivedAddress, &buffer, 1);
        return false;
    }
    return MakeRoomFor(p_from);
}

/// False when the caller gets no slot. The library gives the first free one to the next caller.
bool UdpHost::MakeRoomFor(const Endpoint& p_caller) {
    // The walk through all slots takes time, and a caller may repeat a good request without end.
    if (!m_limit->MayAsk(p_caller)) return false;
    ENetPeer* next = nullptr;
    std::vector<ENetPeer*> strangers;
    for (ENetPeer& peer : std::span(m_host->peers, m_host->peerCount)) {
        if (peer.state == ENET_PEER_STATE_DISCONNECTED) {
            if (!next) next = &peer;
            continue;
        }
        const Endpoint known = EndpointOf(peer.address);
        // A cookie is good for only one slot. If the library's answer was lost, the library repeats it by itself.
        if (AddressOf(known) == AddressOf(p_caller) && PortOf(known) == PortOf(p_caller)) return false;
        const Connection& connection = ConnectionOf(peer);
        if (!connection.Peer || (connection.IsPlayer() && !m_players->Contains(known))) strangers.push_back(&peer);
    }
    const auto calledAt = [this](const ENetPeer* p_peer) { return ConnectionOf(*p_peer).CalledAt; };
    const auto addressOf = [](const ENetPeer* p_peer) { return CallerAt(AddressOf(EndpointOf(p_peer->address))); };
    std::ranges::sort(strangers, {}, calledAt);
    const auto leaver = m_limit->FindPlace(p_caller, strangers, addressOf, calledAt, !next);
    if (!leaver) return false;
    if (*leaver != strangers.end()) {
        ENetPeer* stranger = **leaver;
        PutOut(*stranger);
        if (!next || stranger < next) next = stranger;
    }
    ConnectionOf(*next).CalledAt = Engine::SecondsSinceStart();
    return true;
}

std::shared_ptr<UdpPeer> UdpHost::MakePeer(const ENetPeer& p_peer, EClientType p_type) {
    // Peers need an id of their own: the library may give a slot to the next caller before the main thread has heard
    // that the last one left.
    return std::make_shared<UdpPeer>(++m_lastPeerId, p_peer.incomingPeerID, p_type, EndpointOf(p_peer.address),
                                     m_requests);
}

void UdpHost::Report(UdpEvent p_event) {
    const std::lock_guard lock(m_eventsLock);
    m_events.push(std::move(p_event));
}

}
