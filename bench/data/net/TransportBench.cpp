// The transport beside plain sockets that carry the same datagrams in the same pattern. `ratio` is its time divided by
// theirs, measured in the same run.
#include <benchmark/benchmark.h>
#include <enet/enet.h>
#include <poll.h>
#include <sys/socket.h>

#include <atomic>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "engine/Clock.h"
#include "engine/Log.h"
#include "net/transport/NetworkManager.h"
#include "net/transport/UdpDatagrams.h"
#include "net/transport/UdpNetworkProvider.h"

namespace Drovix::Networking {
namespace {

constexpr int BURST = 50;
constexpr int PLAYERS = 200;
// Bytes of each packet in TickWith200Players, in both directions.
constexpr int32_t INPUT_SIZE = 60;

Packet MakePacket(int32_t p_size) {
    BytesBuffer buffer(p_size);
    buffer.WriteBlock(std::vector<uint8_t>(p_size, 1));
    return Packet(std::move(buffer));
}

// Spins instead of sleeping, so that no wake-up is added to the measured time. Yielding lets the
// thread that counts run, even on the same core.
void WaitFor(const std::atomic<int>& p_count, int p_expected) {
    while (p_count < p_expected) std::this_thread::yield();
}

// Counts the messages of one end and, as an echo, sends each back to where it came from. Count is
// atomic because the benchmark waits for it while another thread raises it.
class Counter final : public Plugin {
public:
    explicit Counter(bool p_isEcho = false) : m_isEcho(p_isEcho) {}
    void NewConnection(const std::shared_ptr<Peer>& p_peer) override { Peers.push_back(p_peer); }
    void MessageReceived(Peer& p_peer, const Packet& p_packet) override {
        if (m_isEcho) p_peer.Send(PacketMode::Unreliable, p_packet);
        ++Count;
    }
    std::vector<std::shared_ptr<Peer>> Peers;
    std::atomic<int> Count = 0;

private:
    bool m_isEcho;
};

struct End {
    explicit End(bool p_isEcho = false) : Plugin(std::make_shared<Counter>(p_isEcho)) { Manager.AddPlugin(Plugin); }
    // Tries the ports from 20,000 upwards and returns the first on which the server starts: 20,002
    // if the two before it are taken.
    uint16_t Listen() {
        for (uint16_t port = 20'000;; ++port)
            if (Manager.StartServer(port, EClientType::Server, EProtocol::Udp)) return port;
    }
    // Declared before the manager, so it exists first and is destroyed last.
    std::shared_ptr<Counter> Plugin;
    NetworkManager Manager{std::make_unique<Udp::UdpNetworkProvider>()};
};

/// A caller and a listener, connected.
struct Transport {
    explicit Transport(bool p_isEcho) : Listener(p_isEcho) {
        Caller.Manager.StartClient("127.0.0.1", Listener.Listen(), EClientType::Client);
        // Both ends are updated in turn until each knows the other. Send relies on this, as it
        // takes the caller's first peer without looking.
        while (Caller.Plugin->Peers.empty() || Listener.Plugin->Peers.empty()) {
            Caller.Manager.Update();
            Listener.Manager.Update();
        }
    }
    void Send(const Packet& p_packet) { Caller.Plugin->Peers[0]->Send(PacketMode::Unreliable, p_packet); }

    // Declared first, so it catches what the two ends log from their making to their destruction.
    Engine::LogCapture Log;
    End Listener, Caller;
};

/// The same without a transport: a thread waits for datagrams, counts them and perhaps sends them back.
class Plain {
public:
    explicit Plain(bool p_isEcho) : m_isEcho(p_isEcho) {
        for (Socket* socket : {&Listener, &Caller}) {
            *socket = OpenSocket(SOCK_DGRAM);
            // Port 0 lets the system choose a free one, which LocalEndpoint then tells the sender.
            Bind(*socket, MakeEndpoint(LOOPBACK, 0));
        }
        // Started last, because Run uses the listener's handle at once.
        m_thread = std::thread([this] { Run(); });
    }
    ~Plain() {
        // Wakes the thread from its poll. It must have ended before the sockets are destroyed,
        // which happens after this body.
        m_stop.Set();
        m_thread.join();
    }
    void Send(const Socket& p_from, const Endpoint& p_to, const Packet& p_packet) {
        sendto(p_from.Handle(), p_packet.AsArray().data(), p_packet.Size(), 0, reinterpret_cast<const sockaddr*>(&p_to),
               sizeof(p_to));
    }
    // Takes one datagram. It tries to receive first and polls only after a failure, so an answer
    // that is already there costs no extra call.
    static void Wait(const Socket& p_socket) {
        pollfd handle = {p_socket.Handle(), POLLIN, 0};
        char bytes[2000];
        while (recv(p_socket.Handle(), bytes, sizeof(bytes), 0) < 0) poll(&handle, 1, 1000);
    }

    Socket Listener, Caller;
    std::atomic<int> Count = 0;

private:
    void Run() {
        pollfd handles[] = {{Listener.Handle(), POLLIN, 0}, {m_stop.Handle(), POLLIN, 0}};
        char bytes[2000];
        // Polls first, then looks only at the stop signal. A poll that runs out after a second
        // just leads to another round.
        while (poll(handles, 2, 1000), !handles[1].revents) {
            Endpoint from{};
            socklen_t size = sizeof(from);
            auto* const address = reinterpret_cast<sockaddr*>(&from);
            // Takes all datagrams that are waiting before the next poll, so a burst doesn't cost a
            // poll for each one.
            for (ssize_t count; (count = recvfrom(Listener.Handle(), bytes, sizeof(bytes), 0, address, &size)) >= 0;) {
                if (m_isEcho) sendto(Listener.Handle(), bytes, count, 0, address, size);
                ++Count;
            }
        }
    }

    bool m_isEcho;
    WakeSignal m_stop;
    std::thread m_thread;
};

/// Runs the transport as the benchmark, then the plain sockets as often. Returns the seconds that the transport took
/// each time.
double Compare(benchmark::State& p_state, const std::function<void()>& p_transport,
               const std::function<void()>& p_plain) {
    double start = Engine::SecondsSinceStart();
    for (auto _ : p_state) p_transport();
    const double transport = Engine::SecondsSinceStart() - start;
    start = Engine::SecondsSinceStart();
    // iterations() is now the number of rounds the transport has run, so the sockets do as many. 2
    // seconds against 0.5 give a ratio of 4.
    for (benchmark::IterationCount i = 0; i < p_state.iterations(); ++i) p_plain();
    p_state.counters["ratio"] = transport / (Engine::SecondsSinceStart() - start);
    return transport / static_cast<double>(p_state.iterations());
}

/// The time that a player's input waits for its answer, without the network.
void RoundTrip(benchmark::State& p_state) {
    const Packet packet = MakePacket(static_cast<int32_t>(p_state.range(0)));
    Transport transport(true);
    Plain plain(true);
    // A total over all rounds, since Count isn't reset: the third round waits for 3.
    int sent = 0;
    Compare(
        p_state,
        [&] {
            transport.Send(packet);
            WaitFor(transport.Caller.Plugin->Count, ++sent);
        },
        [&] {
            plain.Send(plain.Caller, plain.Listener.LocalEndpoint(), packet);
            Plain::Wait(plain.Caller);
        });
}
// Real time, because other threads do part of the work and the waiting is part of the result.
BENCHMARK(RoundTrip)->Arg(20)->Arg(200)->Arg(1200)->UseRealTime();

/// Bursts of datagrams one way.
void Stream(benchmark::State& p_state) {
    const Packet packet = MakePacket(static_cast<int32_t>(p_state.range(0)));
    Transport transport(false);
    Plain plain(false);
    int sent = 0, sentPlain = 0;
    Compare(
        p_state,
        [&] {
            for (int i = 0; i < BURST; ++i) transport.Send(packet);
            // Waits for the whole burst at the listener, as nothing is sent back: for 50 after the
            // first round, for 100 after the second.
            WaitFor(transport.Listener.Plugin->Count, sent += BURST);
        },
        [&] {
            for (int i = 0; i < BURST; ++i) plain.Send(plain.Caller, plain.Listener.LocalEndpoint(), packet);
            WaitFor(plain.Count, sentPlain += BURST);
        });
    // Makes the reported rate one of datagrams, not of bursts.
    p_state.SetItemsProcessed(p_state.iterations() * BURST);
}
BENCHMARK(Stream)->Arg(20)->Arg(200)->Arg(1200)->UseRealTime();

/// All players of a full server as connections of one caller, which the benchmark's own thread serves.
class Players {
public:
    // One ENet host with room for 200 peers, one channel and no limit on bandwidth. Without an
    // address it accepts no connections and only makes them.
    explicit Players(End& p_server) : m_host(enet_host_create(nullptr, PLAYERS, 1, 0, 0)) {
        Udp::UseConnectionNumbers(*m_host);
        // ENet wants the host in network byte order but the port in the machine's own. Listen
        // starts the server here, before the first connect.
        const ENetAddress address = {htonl(LOOPBACK), p_server.Listen()};
        // The last argument travels with the connection request and tells the server the type of
        // client.
        for (int i = 0; i < PLAYERS; ++i) enet_host_connect(m_host, &address, 1, static_cast<int>(EClientType::Client));
        while (p_server.Plugin->Peers.size() < PLAYERS) {
            Serve();
            p_server.Manager.Update();
        }
    }
    ~Players() { enet_host_destroy(m_host); }

    // Only queues the packets. They leave at the next Serve.
    void Send(const Packet& p_packet) {
        const auto bytes = p_packet.AsArray();
        for (int i = 0; i < PLAYERS; ++i)
            enet_peer_send(&m_host->peers[i], 0,
                           enet_packet_create(bytes.data(), bytes.size(), ENET_PACKET_FLAG_UNSEQUENCED));
    }
    void Serve() {
        // A timeout of 0 sends what is queued and takes what has arrived, without waiting.
        for (ENetEvent event; enet_host_service(m_host, &event, 0) > 0;) {
            if (event.type != ENET_EVENT_TYPE_RECEIVE) continue;
            // Whoever takes a receive event from ENet owns its packet and has to free it.
            enet_packet_destroy(event.packet);
            ++Received;
        }
    }
    int Received = 0;

private:
    ENetHost* m_host;
};

/// One of 30 ticks a second: 200 players send their input, and the server sends something to each of them.
void TickWith200Players(benchmark::State& p_state) {
    const Engine::LogCapture log;
    const Packet packet = MakePacket(INPUT_SIZE);
    End server;
    // Declared after the server, so the connections go before the server does.
    Players players(server);
    Plain plain(false);
    // One socket for each player, where the transport's side has one host for all of them.
    std::vector<Socket> sockets(PLAYERS);
    for (Socket& socket : sockets) {
        socket = OpenSocket(SOCK_DGRAM);
        Bind(socket, MakeEndpoint(LOOPBACK, 0));
    }
    int sent = 0, sentPlain = 0;
    const double seconds = Compare(
        p_state,
        [&] {
            // Each player sends one packet and gets one, so the same total tells when both
            // directions are done. Serve is repeated meanwhile, because the players' packets leave
            // and arrive only through it.
            sent += PLAYERS;
            players.Send(packet);
            for (const auto& peer : server.Plugin->Peers) peer->Send(PacketMode::Unreliable, packet);
            while (players.Received < sent || server.Plugin->Count < sent) players.Serve();
        },
        [&] {
            for (const Socket& socket : sockets) plain.Send(socket, plain.Listener.LocalEndpoint(), packet);
            for (const Socket& socket : sockets) plain.Send(plain.Listener, socket.LocalEndpoint(), packet);
            // Each socket has one datagram coming, so one Wait for each empties them for the next
            // round.
            for (const Socket& socket : sockets) Plain::Wait(socket);
            WaitFor(plain.Count, sentPlain += PLAYERS);
        });
    // A tick lasts a thirtieth of a second, so the time multiplied by 30 is the part of it that is
    // used: 1 ms gives 0.03.
    p_state.counters["ShareOfTick"] = seconds * 30;
}
BENCHMARK(TickWith200Players)->UseRealTime()->Unit(benchmark::kMicrosecond);

}
}
