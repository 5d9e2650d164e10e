/*
 * Replaces the network with queues in memory, so that delay, loss and doubling follow the settings
 * and the clock of TestWires. A client's provider finds its listener by port during Update, and
 * the two then share a connection made of two Ends. Send on one End posts a datagram for the
 * other, and Advance hands it to that End's receiver once it is due. Closing only marks both Ends;
 * each provider reports it in its next Update.
 */
#include "tests/support/TestWires.h"

#include <optional>

namespace Drovix {

using namespace Networking;

/// A connection, as one of its two providers sees it.
class TestWires::End final : public IPeer {
public:
    End(TestWires& p_wires, int32_t p_id, EClientType p_remote, INetworkReceiver& p_receiver)
        : Receiver(p_receiver), m_wires(p_wires), m_id(p_id), m_remote(p_remote), m_start(p_wires.Now()) {}

    int32_t Id() const override { return m_id; }
    float Lifetime() const override { return static_cast<float>(m_wires.Now() - m_start); }
    EClientType ClientType() const override { return m_remote; }
    uint32_t Address() const override { return RemoteAddress; }
    float RoundTrip() const override {
        // Slant is left out because the shares of the two directions, 1 + Slant and 1 - Slant, add
        // up to 2. Jitter counts in full: a delay of 0.05 and a jitter of 0.01 give 0.12, plus
        // HeldBack.
        return static_cast<float>(2 * (m_wires.DelayOf(m_id) + m_wires.Jitter) + m_wires.HeldBack);
    }
    int32_t GetMaxPayloadSize(PacketMode) const override { return 1200; }
    void Send(PacketMode p_mode, const Packet& p_packet) override {
        if (const auto other = Other.lock()) m_wires.Post(other, p_mode, p_packet.AsArray());
    }
    void Disconnect() override { Close(EDisconnectReason::RemoteConnectionClose); }
    void Refuse() override { Close(EDisconnectReason::ConnectionRejected); }

    INetworkReceiver& Receiver;  // not to be used once this end is closed
    std::weak_ptr<End> Other;
    uint32_t RemoteAddress = 0;
    bool IsAnnounced = false;
    std::optional<EDisconnectReason> ClosedBy;

private:
    void Close(EDisconnectReason p_forOther) {
        // Only the first close of an end counts. After Refuse, this end holds DisconnectPeerCalled
        // and the other ConnectionRejected.
        if (ClosedBy) return;
        ClosedBy = EDisconnectReason::DisconnectPeerCalled;
        if (const auto other = Other.lock()) other->ClosedBy = p_forOther;
    }

    TestWires& m_wires;
    const int32_t m_id;
    const EClientType m_remote;
    const double m_start;
};

class TestWires::Provider final : public INetworkProvider {
public:
    explicit Provider(TestWires& p_wires) : m_wires(p_wires) {}
    ~Provider() override { Stop(); }

    bool IsServer() const override { return m_isServer; }
    const std::string& Address() const override { return m_address; }
    int32_t Port() const override { return m_port; }
    bool IsConnected() const override { return m_isServer || !m_ends.empty(); }
    EProtocol Protocol() const override { return m_protocol; }
    EClientType ClientType() const override { return m_type; }
    std::vector<std::shared_ptr<IPeer>> PeerList() const override { return {m_ends.begin(), m_ends.end()}; }

    void StartServer(int32_t p_port, EClientType p_type, EProtocol) override {
        m_isServer = true;
        m_port = p_port;
        m_type = p_type;
        if (!m_wires.m_listeners.emplace(p_port, this).second)
            throw NetworkStartError(EDisconnectReason::ConnectionFailed, "The port is in use");
    }
    void StartClient(const std::string& p_address, int32_t p_port, EClientType p_type, EProtocol p_protocol) override {
        m_protocol = m_wires.BlocksUdp ? EProtocol::Tcp : p_protocol;
        m_address = p_address;
        m_port = p_port;
        m_type = p_type;
        m_isCalling = true;
    }
    void StopServer() override { Stop(); }
    void StopClient() override { Stop(); }
    void Register(INetworkReceiver& p_receiver) override { m_receiver = &p_receiver; }

    void Update() override {
        if (m_isCalling && m_wires.m_listeners.contains(m_port)) Connect(*m_wires.m_listeners[m_port]);
        // The loop runs over a copy because ends are erased on the way and the receiver may stop
        // this provider. An end is announced before its closing is reported, even if it closed in
        // between. If a callback has already removed the end, erase returns 0 and no closing is
        // reported.
        for (const std::shared_ptr<End>& end : std::vector(m_ends)) {
            if (!std::exchange(end->IsAnnounced, true)) m_receiver->NewConnection(end);
            if (end->ClosedBy && std::erase(m_ends, end)) m_receiver->ConnectionClosed(*end, *end->ClosedBy);
        }
    }

    void ResetStats() override {}
    int64_t GetBytesSent() const override { return 0; }
    int64_t GetBytesReceived() const override { return 0; }

private:
    void Connect(Provider& p_listener) {
        m_isCalling = false;
        const int32_t id = ++m_wires.m_nextId;
        // Both providers must have a registered receiver by now, as each End keeps a reference to
        // it. The shared id is what lets TestMatch::ClientId pair the two ends.
        const auto here = m_ends.emplace_back(std::make_shared<End>(m_wires, id, EClientType::Server, *m_receiver));
        const auto there =
            p_listener.m_ends.emplace_back(std::make_shared<End>(m_wires, id, m_type, *p_listener.m_receiver));
        here->Other = there;
        there->Other = here;
        there->RemoteAddress = m_wires.AddressOfCallers;
    }
    void Stop() {
        m_isCalling = false;
        // The listener entry is a plain pointer to this provider, so it must go before the
        // provider does.
        std::erase_if(m_wires.m_listeners, [this](const auto& p_entry) { return p_entry.second == this; });
        for (const std::shared_ptr<End>& end : std::exchange(m_ends, {})) end->Disconnect();
    }

    TestWires& m_wires;
    INetworkReceiver* m_receiver = nullptr;
    bool m_isServer = false, m_isCalling = false;
    std::string m_address;
    int32_t m_port = 0;
    EClientType m_type = EClientType::Unknown;
    EProtocol m_protocol = EProtocol::Udp;
    std::vector<std::shared_ptr<End>> m_ends;
};

double TestWires::DelayOf(int32_t p_connection) const {
    const auto farther = Farther.find(p_connection);
    return Delay + (farther == Farther.end() ? 0 : farther->second);
}

std::unique_ptr<INetworkProvider> TestWires::MakeProvider() { return std::make_unique<Provider>(*this); }

void TestWires::Post(std::shared_ptr<End> p_to, PacketMode p_mode, std::span<const uint8_t> p_bytes) {
    const std::lock_guard lock(m_lock);
    // An end whose remote is a server belongs to the caller. With a delay of 0.1 and a Slant of
    // 0.2, packets to the caller take 0.12 and packets to the listener 0.08.
    const double share = p_to->ClientType() == EClientType::Server ? 1 + Slant : 1 - Slant;
    const double delay = DelayOf(p_to->Id()) * share;
    const Datagram datagram{std::move(p_to), {p_bytes.begin(), p_bytes.end()}};
    if (p_mode == PacketMode::Reliable) {
        // Reliable packets skip loss, doubling and jitter, so a later one is not due before an
        // earlier one while the delays stay unchanged.
        m_underWay.emplace(m_now + delay, datagram);
    } else if (!(Drops && Drops(p_bytes)) && Chance() >= Loss) {
        // Each copy draws its own jitter, so the copies may arrive apart and overtake other
        // packets.
        for (int copies = Chance() < Doubling ? 2 : 1; copies > 0; --copies)
            m_underWay.emplace(m_now + delay + Chance() * Jitter * share, datagram);
    }
}

void TestWires::Advance(double p_seconds) {
    std::vector<Datagram> due;
    {
        const std::lock_guard lock(m_lock);
        m_now += p_seconds;
        for (auto next = m_underWay.begin(); next != m_underWay.end() && next->first <= m_now;) {
            // A packet for an end that its provider has not yet announced stays queued, however
            // late, until an Update announces it. Packets for closed ends leave the queue and are
            // dropped below.
            const bool waits = !next->second.To->IsAnnounced && !next->second.To->ClosedBy;
            if (!waits) due.push_back(std::move(next->second));
            next = waits ? std::next(next) : m_underWay.erase(next);
        }
    }
    // Delivery happens after the lock is released, because a receiver may answer at once and Post
    // takes the same lock. ClosedBy is tested for each packet, as an earlier delivery may have
    // closed the end.
    for (const auto& [to, bytes] : due) {
        if (to->ClosedBy) continue;
        BytesBuffer buffer(static_cast<int32_t>(bytes.size()));
        buffer.WriteBlock(bytes);
        to->Receiver.MessageReceived(*to, Packet(std::move(buffer)));
    }
}

}
