// A UDP socket with its connections, and the thread that serves them. Only this class uses the reliable UDP library.
#pragma once
#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <queue>
#include <span>
#include <thread>
#include <vector>

#include "net/transport/AddressProof.h"
#include "net/transport/UdpPeer.h"

namespace Drovix::Networking::Udp {

/// An event for the main thread.
struct UdpEvent {
    enum class EKind : uint8_t { Connected, Disconnected, SocketError };
    EKind Kind;
    std::shared_ptr<UdpPeer> Peer = {};
    EDisconnectReason Reason = EDisconnectReason::Timeout;
    int32_t SocketError = 0;
};

class UdpHost;

/// One thread for many hosts. Each host has its turn every few milliseconds. It is for programs that simulate hundreds
/// of players: with a thread for each of them, waking the threads would cost more than their work.
class SharedThread {
public:
    SharedThread();
    ~SharedThread();  ///< after its hosts have stopped

    void Add(UdpHost& p_host);
    void Remove(const UdpHost& p_host);

private:
    void Run();

    std::mutex m_lock;
    std::vector<UdpHost*> m_hosts;
    std::atomic<bool> m_isEnding = false;
    std::thread m_thread;
};

/// Runs from its construction until `Stop`. Main thread only.
class UdpHost {
public:
    static constexpr size_t MAX_CONNECTIONS = 1024;

    /// Called on the transport's thread for each request to connect. A refused caller gets no answer.
    using Admission = std::function<bool(EClientType p_type, const Endpoint& p_from)>;
    /// Called on the transport's thread.
    using Receiver = std::function<void(UdpPeer& p_peer, Packet p_packet)>;

    /// Listens, and tells p_players who has logged in. Throws std::system_error when the port is taken.
    UdpHost(uint16_t p_port, Admission p_admission, uint16_t p_maxPerAddress, std::shared_ptr<KnownPlayers> p_players,
            Receiver p_receiver);
    /// Connects to a server, as the given type. Without a shared thread the host has its own. A machine with several
    /// addresses may call from any of them.
    UdpHost(const Endpoint& p_server, EClientType p_clientType, Receiver p_receiver,
            SharedThread* p_sharedThread = nullptr, uint32_t p_ownAddress = INADDR_ANY);
    ~UdpHost() { Stop(); }

    /// Tells the other sides, and ends the thread. Waiting events are dropped.
    void Stop();

    /// The events in the order in which they happened. A connection's datagrams wait until its peer's `Open` is called,
    /// so that the main thread knows the connection before the first datagram comes.
    std::optional<UdpEvent> NextEvent();

    /// For a caller: true once when its server has answered. The server may still have no place for it.
    bool TakeAnswer() { return m_isAnswered.exchange(false); }

    void ResetStats();
    int64_t BytesSent() const { return m_bytesSent; }
    int64_t BytesReceived() const { return m_bytesReceived; }

private:
    friend SharedThread;

    struct HostDeleter {
        void operator()(ENetHost* p_host) const { enet_host_destroy(p_host); }
    };
    struct Connection {
        std::shared_ptr<UdpPeer> Peer = {};  ///< none: the slot is free
        bool IsOpen = false;
        bool IsDisconnecting = false;
        double CalledAt = 0;  ///< for a listener
        std::vector<ENetPacketPointer> Waiting = {};
        size_t WaitingBytes = 0;
        Flow Datagrams = {};                          ///< of a listener's client
        std::deque<ENetPacketPointer> Outgoing = {};  ///< reliable datagrams that wait for room in the library
        size_t OutgoingBytes = 0;

        bool IsPlayer() const { return Peer && Networking::IsPlayer(Peer->ClientType()); }
    };

    UdpHost(const Endpoint& p_own, size_t p_maxConnections, Receiver p_receiver);

    // The functions below run on the transport's thread.
    void Run();
    void WaitForWork();
    /// Does all work that is due now.
    void TakeTurn();
    void CarryOutRequests();
    void CarryOut(TransportRequests::Request& p_request);
    void Send(ENetPeer& p_peer, ENetPacketPointer p_packet);
    void HandToLibrary(ENetPeer& p_peer, ENetPacketPointer p_packet);
    void SendOutgoing();
    void Serve();
    void KeepResending();
    void Handle(ENetEvent& p_event);
    void Connected(ENetPeer& p_peer, EClientType p_type);
    void Disconnected(const ENetPeer& p_peer, EDisconnectReason p_reason);
    void Received(ENetPeer& p_peer, ENetPacketPointer p_packet);
    void Disconnect(ENetPeer& p_peer, uint32_t p_farewell);
    void PutOut(ENetPeer& p_peer);
    void HandOver(const Connection& p_connection, const ENetPacket& p_packet);
    void ReportSocketError(int32_t p_error);
    void CountBytes();
    void SayGoodbye();
    /// Decides about every received datagram before the library reads it.
    bool IsWelcome(std::span<const uint8_t> p_datagram, const Endpoint& p_from);
    bool IsWelcomeFrom(ENetPeer& p_peer, std::span<const uint8_t> p_datagram);
    bool MayConnect(std::span<const uint8_t> p_request, const Endpoint& p_from);
    bool MakeRoomFor(const Endpoint& p_caller);
    void Call();
    static int Intercept(ENetHost* p_host, ENetEvent* p_event);

    std::shared_ptr<UdpPeer> MakePeer(const ENetPeer& p_peer, EClientType p_type);
    size_t SlotOf(const ENetPeer& p_peer) const { return &p_peer - m_host->peers; }
    Connection& ConnectionOf(const ENetPeer& p_peer) { return m_connections[SlotOf(p_peer)]; }
    void Report(UdpEvent p_event);

    /// The bytes of the packets that the library holds, for each of its slots. This member stands before the host,
    /// because the host's end still changes the counts.
    std::vector<size_t> m_undeliveredBytes;
    std::unique_ptr<ENetHost, HostDeleter> m_host;
    // These belong to a listener.
    Admission m_admission;
    const Cookies m_cookies;
    std::optional<AddressLimit> m_limit;
    std::shared_ptr<KnownPlayers> m_players;
    // These belong to a caller.
    ENetAddress m_server{};
    EClientType m_clientType = EClientType::Unknown;
    uint32_t m_cookie = 0;
    bool m_hasNewCookie = false;
    std::atomic<bool> m_isAnswered = false;

    Receiver m_receiver;
    std::shared_ptr<TransportRequests> m_requests = std::make_shared<TransportRequests>();
    std::vector<TransportRequests::Request> m_takenRequests;
    std::vector<Connection> m_connections;  ///< by the library's slot
    std::vector<size_t> m_slotsWithOutgoing;
    int32_t m_lastPeerId = -1;
    bool m_hasMoreToServe = false;
    int m_strangersHeard = 0;  ///< datagrams that were not welcome since the thread last slept
    uint32_t m_lastResendCheck = 0;

    std::mutex m_eventsLock;
    std::queue<UdpEvent> m_events;
    bool m_hasSocketError = false;  ///< an error is among the events already: a dead network makes thousands

    std::atomic<int64_t> m_bytesSent = 0;
    std::atomic<int64_t> m_bytesReceived = 0;
    std::thread m_thread;
    SharedThread* m_sharedThread = nullptr;
};

}
