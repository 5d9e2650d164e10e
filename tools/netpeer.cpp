// Two processes that try out the transport: each sends the other a large reliable message and 30 small datagrams a
// second, checks what comes and prints the counters.
//
//     netpeer listen PORT [udp-blocked]
//     netpeer call ADDRESS PORT SECONDS [relay]
//
// "udp-blocked" is a network that lets only TCP pass: a caller that is no relay turns to TCP by itself. It also sends
// smaller messages, since a listener takes no larger ones from players.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "net/transport/NetworkManager.h"
#include "net/transport/UdpNetworkProvider.h"

using namespace Drovix;
using namespace Drovix::Networking;

namespace {

constexpr uint8_t MESSAGE_TAG = 1;
constexpr uint8_t DATAGRAM_TAG = 2;
constexpr int32_t LARGE_MESSAGE = 100'000;
constexpr int32_t PLAYER_MESSAGE = 50'000;
constexpr int32_t SMALL_DATAGRAM = 40;
constexpr int32_t TICKS_PER_SECOND = 30;

// The cast keeps the sum modulo 256: number 10 at position 5 gives 345, stored as 89. Both ends
// can compute every byte, so no copy of the data has to be kept for the check.
uint8_t ByteAt(uint32_t p_number, size_t p_position) { return static_cast<uint8_t>(p_number * 31 + p_position * 7); }

// p_size counts the tag and the number too; the pattern fills only what is left after them.
Packet MakePacket(uint8_t p_tag, uint32_t p_number, int32_t p_size) {
    BytesBuffer buffer(p_size);
    buffer.WriteByte(p_tag);
    buffer.WriteUint(p_number);
    while (buffer.BytesWritten() < p_size) buffer.WriteByte(ByteAt(p_number, buffer.BytesWritten()));
    return Packet(std::move(buffer));
}

// Both ends run this same plugin: Update() sends to each connected peer, and MessageReceived()
// checks what the other end's Update() made. The layout of MakePacket() is thus shared by sender
// and receiver.
class Exchange final : public Plugin {
public:
    explicit Exchange(int32_t p_messageSize) : m_messageSize(p_messageSize) {}

    void NewConnection(const std::shared_ptr<Peer>& p_peer) override { m_peers[p_peer->Id()] = p_peer; }
    void ConnectionClosed(Peer& p_peer) override { m_peers.erase(p_peer.Id()); }

    void Update() override {
        // Without a peer the tick stands still, so the numbering begins at 0 with the first
        // connection.
        if (m_peers.empty()) return;
        const uint32_t tick = m_ticks++;
        const Packet datagram = MakePacket(DATAGRAM_TAG, tick, SMALL_DATAGRAM);
        for (const auto& [id, peer] : m_peers) peer->Send(PacketMode::Unreliable, datagram);
        // Ticks 0, 30 and 60 carry the messages 0, 1 and 2. The numbers must rise by one, since
        // the receiver counts a gap as wrong.
        if (tick % TICKS_PER_SECOND != 0) return;
        const Packet message = MakePacket(MESSAGE_TAG, tick / TICKS_PER_SECOND, m_messageSize);
        for (const auto& [id, peer] : m_peers) peer->Send(PacketMode::Reliable, message);
    }

    void MessageReceived(Peer& p_peer, const Packet& p_packet) override {
        const uint32_t number = ReadUint(p_packet.Payload());
        // Tag, number and size come from the packet itself, so the comparison tests the pattern
        // between them.
        const Packet expected = MakePacket(p_packet.Tag(), number, p_packet.Size());
        const bool isWhole = std::ranges::equal(expected.AsArray(), p_packet.AsArray());
        // Unreliable datagrams may get lost or overtake each other, so their order isn't checked.
        if (p_packet.Tag() == DATAGRAM_TAG) {
            ++(isWhole ? Datagrams : Wrong);
            return;
        }
        // A peer that connects later gets later messages only.
        const auto [next, isFirst] = m_nextMessage.try_emplace(p_peer.Id(), number);
        // The first message of a peer sets its own expectation. If 7 comes first and then 9, the 9
        // is wrong.
        ++(isWhole && next->second == number ? Messages : Wrong);
        // Set after a mismatch too, so one gap counts once: after that 9, a 10 is right again.
        next->second = number + 1;
    }

    // Atomic because the transport's thread raises them while the thread in Run() prints them.
    std::atomic<int> Datagrams = 0, Messages = 0, Wrong = 0;

private:
    int32_t m_messageSize;
    uint32_t m_ticks = 0;
    std::map<int32_t, std::shared_ptr<Peer>> m_peers;
    std::map<int32_t, uint32_t> m_nextMessage;  ///< the transport's thread only
};

void PrintCounters(NetworkManager& p_manager, const Exchange& p_exchange) {
    const NetworkStatsCounters& counters = *p_manager.Statistics();
    // An idle interval prints nothing.
    if (counters.NbPacketsReceived() + counters.NbPacketsSent() == 0) return;
    std::printf(
        "received %lld bytes, %lld packets, %lld fragments; sent %lld, %lld, %lld; on the wire %lld and %lld; "
        "in all %d messages, %d datagrams, %d wrong\n",
        static_cast<long long>(counters.NbBytesReceived()), static_cast<long long>(counters.NbPacketsReceived()),
        static_cast<long long>(counters.NbFragmentReceived()), static_cast<long long>(counters.NbBytesSent()),
        static_cast<long long>(counters.NbPacketsSent()), static_cast<long long>(counters.NbFragmentSent()),
        static_cast<long long>(p_manager.GetBytesReceived()), static_cast<long long>(p_manager.GetBytesSent()),
        p_exchange.Messages.load(), p_exchange.Datagrams.load(), p_exchange.Wrong.load());
    // Output to a pipe or a file is buffered in blocks, and without this the lines would come
    // late.
    std::fflush(stdout);
    // The next line starts its statistics afresh, while the totals after "in all" belong to the
    // plugin and keep growing.
    p_manager.ResetStats();
}

/// Runs ticks until the connection has held for p_seconds, or has failed.
void Run(NetworkManager& p_manager, const Exchange& p_exchange, int p_seconds) {
    // Only connected ticks count, so waiting for a connection takes nothing from p_seconds.
    for (int tick = 1; tick <= p_seconds * TICKS_PER_SECOND && !p_manager.ConnectionFailed();) {
        p_manager.Update();
        // The division gives 33'333 microseconds. The time of Update() comes on top, so a tick
        // lasts a little longer.
        Engine::SleepFor(std::chrono::microseconds(1'000'000 / TICKS_PER_SECOND));
        if (!p_manager.IsConnected()) continue;
        // Compares before it increments: 10 seconds are the ticks 1 to 300, with a chance to print
        // at 30, 60 and so on up to 300.
        if (tick++ % TICKS_PER_SECOND == 0) PrintCounters(p_manager, p_exchange);
    }
}

int Listen(int p_port, bool p_isUdpBlocked) {
    const auto exchange = std::make_shared<Exchange>(LARGE_MESSAGE);
    NetworkManager manager(std::make_unique<Udp::UdpNetworkProvider>(), true);
    manager.AddPlugin(exchange);
    // Declared outside the condition so that it lives until Run() returns.
    std::optional<Udp::UdpNetWrapper> onlyTcp;
    if (p_isUdpBlocked) onlyTcp.emplace(p_port, p_port + 1);
    // With port 7000 and UDP blocked, the server itself listens on 7001, and the wrapper above
    // gets both numbers.
    const bool isListening = p_isUdpBlocked ? manager.StartServer(p_port + 1, EClientType::Server, EProtocol::Udp)
                                            : manager.StartServer(p_port, EClientType::Server, EProtocol::Any);
    if (!isListening) return 1;
    constexpr int A_DAY = 24 * 60 * 60;
    Run(manager, *exchange, A_DAY);
    return 0;
}

int Call(const std::string& p_address, int p_port, int p_seconds, bool p_isRelay) {
    const auto exchange = std::make_shared<Exchange>(p_isRelay ? LARGE_MESSAGE : PLAYER_MESSAGE);
    NetworkManager manager(std::make_unique<Udp::UdpNetworkProvider>(), true);
    manager.AddPlugin(exchange);
    manager.StartClient(p_address, p_port, p_isRelay ? EClientType::Relay : EClientType::Client);
    Run(manager, *exchange, p_seconds);
    // Success needs at least one intact message and nothing wrong. Lost datagrams don't fail the
    // run.
    if (!manager.ConnectionFailed()) return exchange->Wrong == 0 && exchange->Messages > 0 ? 0 : 1;
    std::printf("%s\n", manager.GetClientConnectionError()->ToString().c_str());
    return 1;
}

}

int main(int p_count, char** p_arguments) {
    // Drops the program's name, so arguments[1] is the same word as p_arguments[2] below.
    const std::vector<std::string> arguments(p_arguments + 1, p_arguments + p_count);
    const auto is = [&](size_t p_place, std::string_view p_word) {
        // The size is tested first, so an optional word that isn't there simply counts as no
        // match.
        return arguments.size() > p_place && arguments[p_place] == p_word;
    };
    if (is(0, "listen") && arguments.size() >= 2) return Listen(std::atoi(p_arguments[2]), is(2, "udp-blocked"));
    if (is(0, "call") && arguments.size() >= 4)
        return Call(arguments[1], std::atoi(p_arguments[3]), std::atoi(p_arguments[4]), is(4, "relay"));
    std::fprintf(stderr, "netpeer listen PORT [udp-blocked]\nnetpeer call ADDRESS PORT SECONDS [relay]\n");
    // Tells wrong usage apart from a run that failed, which returns 1.
    return 2;
}
