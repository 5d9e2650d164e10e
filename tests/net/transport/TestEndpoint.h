// Real endpoints on loopback, each with what it has heard.
#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "engine/Clock.h"
#include "net/transport/NetworkManager.h"
#include "net/transport/UdpNetworkProvider.h"
#include "tests/net/transport/TestPackets.h"
#include "tests/support/FreePort.h"

namespace Drovix::Networking {

// Keeps the peers and messages that a manager reports to its plugins. Messages can arrive while
// nobody calls Update, so they are behind a lock; the peers and the count of closed connections
// are not.
class Listening final : public Plugin {
public:
    void NewConnection(const std::shared_ptr<Peer>& p_peer) override {
        Peers.push_back(p_peer);
        // The peer is already in the list, so the callback can use it.
        if (OnConnection) OnConnection();
    }
    void ConnectionClosed(Peer& p_peer) override {
        std::erase_if(Peers, [&](const auto& p_known) { return p_known.get() == &p_peer; });
        ++Closed;
    }
    void MessageReceived(Peer&, const Packet& p_packet) override {
        const std::lock_guard lock(m_lock);
        m_messages.push_back(BytesOf(p_packet));
    }

    // Returns a copy, so that a test can go through it while more messages come in.
    std::vector<std::vector<uint8_t>> Messages() const {
        const std::lock_guard lock(m_lock);
        return m_messages;
    }

    std::vector<std::shared_ptr<Peer>> Peers;
    int Closed = 0;
    std::function<void()> OnConnection;

private:
    mutable std::mutex m_lock;
    std::vector<std::vector<uint8_t>> m_messages;
};

// A manager with its own Listening plugin. Start it with Listen or Call, then let Until update it.
struct TestEndpoint {
    explicit TestEndpoint(Text p_relayHosts = {}, uint16_t p_maxPerAddress = Udp::AddressLimit::DEFAULT)
        : Manager(std::make_unique<Udp::UdpNetworkProvider>(std::move(p_relayHosts), p_maxPerAddress), true) {
        Manager.AddPlugin(Plugin);
    }
    explicit TestEndpoint(Udp::SharedThread& p_thread, uint32_t p_ownAddress = INADDR_ANY)
        : Manager(std::make_unique<Udp::UdpNetworkProvider>(p_thread, p_ownAddress), true) {
        Manager.AddPlugin(Plugin);
    }

    /// Returns the port.
    uint16_t Listen(EProtocol p_protocol = EProtocol::Udp) {
        const uint16_t port = FreePort();
        // Throws, so that a test ends here and does not wait for callers on a port where nobody
        // listens.
        if (!Manager.StartServer(port, EClientType::Server, p_protocol)) throw std::runtime_error("The port is taken");
        return port;
    }
    void Call(uint16_t p_port, EClientType p_type = EClientType::Client) {
        Manager.StartClient("localhost", p_port, p_type);
    }

    // Declared before the manager, so it is built first and destroyed last: the plugin is there
    // for as long as the manager can report to it.
    std::shared_ptr<Listening> Plugin = std::make_shared<Listening>();
    NetworkManager Manager;
};

/// Updates the endpoints until the condition holds. The limit only ends a test that is stuck: on a busy machine the
/// test must not fail.
inline bool Until(std::initializer_list<TestEndpoint*> p_endpoints, const std::function<bool()>& p_isSo,
                  double p_seconds = 180) {
    const double end = Engine::SecondsSinceStart() + p_seconds;
    // The condition is checked before the clock, so one that already holds succeeds without an
    // update. With an empty list of endpoints this just waits, for things that come about without
    // Update.
    while (!p_isSo()) {
        if (Engine::SecondsSinceStart() > end) return false;
        for (TestEndpoint* endpoint : p_endpoints) endpoint->Manager.Update();
        Engine::SleepFor(std::chrono::milliseconds(1));
    }
    return true;
}

}
