// A server, relays and clients that run the replication and nothing else, so that a test may put any component on
// any entity without a rule of the game answering. They are joined by links that may lose, double and reorder.
#pragma once
#include <deque>
#include <mutex>
#include <random>
#include <thread>

#include "app/Program.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/systems/DrovFeature.h"
#include "core/threads/IOThreadPool.h"
#include "core/types/TypeTable.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/net/NetworkConfig.h"
#include "data/replication/Snapshots.h"
#include "engine/Log.h"
#include "engine/Provided.h"
#include "net/commands/CommandHandler.h"
#include "replication/snapshots/SnapshotReceiver.h"
#include "tests/net/transport/TestPackets.h"
#include "tests/net/transport/TestPeer.h"

namespace Drovix::Networking::Snapshots {

// The defaults make a perfect network. Holding also strikes reliable messages, which are neither
// lost nor doubled.
struct Faults {
    double Loss = 0;  ///< of unreliable datagrams
    double Doubling = 0;
    double Holding = 0;  ///< the chance to wait for one more tick, and so to be overtaken
};

/// One direction of a connection. Any thread.
template <class T>
class Lane {
public:
    explicit Lane(uint32_t p_seed) : m_random(p_seed) {}
    void Push(T p_message, bool p_isReliable) {
        const std::lock_guard lock(m_mutex);
        m_waiting.emplace_back(std::move(p_message), p_isReliable);
    }
    // Gives out what arrives in this tick and keeps the rest for the next call.
    std::vector<T> Take(const Faults& p_faults) {
        const std::lock_guard lock(m_mutex);
        const auto chance = [this](double p_chance) {
            // A chance of 0 doesn't draw a number, so a fault that is switched off leaves the
            // random sequence alone.
            return p_chance > 0 && std::bernoulli_distribution(p_chance)(m_random);
        };
        std::vector<T> arrived;
        // Once a reliable message is held, the reliable ones behind it are held too, so they can't
        // overtake each other. Unreliable ones may.
        bool isReliableHeld = false;
        // Empties the queue before the loop, because the loop puts held and doubled messages back
        // into it.
        for (auto& [message, isReliable] : std::exchange(m_waiting, {})) {
            const bool isHeld = chance(p_faults.Holding) || (isReliable && isReliableHeld);
            isReliableHeld |= isHeld && isReliable;
            // The copy waits for the next call and meets all chances again, so it can arrive
            // although the first one is lost. It must be made before the next line moves the
            // message away.
            if (isHeld || (!isReliable && chance(p_faults.Doubling))) m_waiting.emplace_back(message, isReliable);
            if (!isHeld && (isReliable || !chance(p_faults.Loss))) arrived.push_back(std::move(message));
        }
        return arrived;
    }

private:
    std::mutex m_mutex;
    std::vector<std::pair<T, bool>> m_waiting;
    std::minstd_rand m_random;
};

// Stands in for the connection of a node at its upstream: Down carries datagrams to the node, Up
// the ticks that it acknowledges.
struct Link final : IPeer {
    explicit Link(uint32_t p_seed) : Down(p_seed), Up(p_seed) {}

    int32_t Id() const override { return 1; }
    float Lifetime() const override { return 0; }
    EClientType ClientType() const override { return EClientType::Client; }
    // No packet is too large for the link, so its size doesn't limit what is sent.
    int32_t GetMaxPayloadSize(PacketMode) const override { return INT32_MAX; }
    void Send(PacketMode p_mode, const Packet& p_packet) override {
        Last = BytesOf(p_packet);
        LastMode = p_mode;
        Down.Push(Last, p_mode == PacketMode::Reliable);
    }
    void Disconnect() override {}

    Lane<std::vector<uint8_t>> Down;
    Lane<uint32_t> Up;
    std::vector<uint8_t> Last;  ///< with its tag
    PacketMode LastMode = PacketMode::Reliable;
};

// The nodes form a tree with the server at its root. A node can only be joined to one that exists
// already, so the order in m_nodes, in which they run, has each upstream before its clients.
class SnapshotRig {
public:
    struct Node {
        std::unique_ptr<Contexts> Role;
        // Declared after Role, so that the systems are gone before the contexts they work on.
        Systems Running;
        uint16_t ClientId = 0;
        // Null for the server only.
        Node* Upstream = nullptr;
        NetworkEntity* Connection = nullptr;  ///< stands for this node at its upstream
        std::shared_ptr<Link> Wire;
        std::shared_ptr<SnapshotReceiver> Receiver;

        GameContext& Game() const { return Role->game; }
        GameEntity* Find(uint32_t p_id) const { return Role->game.Find<Indices::Id>(p_id); }
        /// The tick of the last snapshot that was applied; 0 when there is none.
        uint32_t AppliedTick() const { return Game().UniqueOrDefault<LastSnapshotAppliedTick>().Value; }
    };

    /// With threads, snapshots are made by workers and received by another thread, while the roles run.
    explicit SnapshotRig(bool p_hasThreads = false)
        : m_hasThreads(p_hasThreads), m_threads(AIOThreadPool::ThreadingDisabled, !p_hasThreads) {
        AddNode(ETarget::Server);
    }
    ~SnapshotRig() {
        // All nodes are torn down before the first of them is destroyed.
        for (Node& node : m_nodes) node.Running.TearDown();
    }

    Node& Server() { return m_nodes.front(); }
    Node& AddRelay() { return Connect(AddNode(ETarget::Relay), Server()); }
    /// Adds a client that has no player.
    Node& AddClient(Node* p_relay = nullptr) {
        return Connect(AddNode(ETarget::Client), p_relay ? *p_relay : Server());
    }
    GameEntity& AddPlayer(const Node& p_client) {
        GameEntity& player = Server().Game().CreateEntity();
        player.Set<Players::Player>(true);
        player.Add<NetworkClientRef>({p_client.ClientId});
        return player;
    }

    void RunTicks(int p_ticks = 1) {
        for (int i = 0; i < p_ticks; ++i) {
            ++Tick;
            // The thread lives for one tick: it is joined at the end of the loop's body, so
            // deliveries of two ticks don't overlap. Without threads this is an empty one that has
            // nothing to join.
            const std::jthread transport = m_hasThreads ? std::jthread([this] { DeliverAll(); }) : std::jthread();
            for (Node& node : m_nodes) {
                // Delivered right before the node runs. As its upstream has already run, what was
                // sent in this tick can arrive in the same tick.
                if (!m_hasThreads) Deliver(node);
                Run(node);
            }
        }
    }
    /// Runs ticks up to and including the next one in which the server makes snapshots.
    void RunCycle() { RunTicks(static_cast<int>(3 - Tick % 3)); }

    void Run(Node& p_node) {
        // The rig sets the clock of the server and the clients, but not that of a relay.
        if (!p_node.Role->IsRelay()) p_node.Game().ReplaceUnique<Times::Tick>({Tick});
        // Acknowledgements are handed over before the systems run, so that these can use them in
        // this tick.
        for (Node& node : m_nodes)
            if (node.Upstream == &p_node)
                for (const uint32_t tick : node.Wire->Up.Take(Network)) Acknowledge(node, tick);
        p_node.Running.Execute();
        p_node.Running.Cleanup();
    }
    // Makes the command at the upstream as if the client had sent it, with the client's id as its
    // source.
    static void Acknowledge(const Node& p_node, uint32_t p_tick) {
        CreateCommand<SnapshotReceived>(*p_node.Upstream->Role, {p_tick})
            .Add<Commands::NetworkCommandSource>({p_node.ClientId});
    }
    // Goes past the link and its faults, so a test can also hand a node a datagram of its own.
    void Receive(Node& p_node, std::span<const uint8_t> p_datagram) {
        p_node.Receiver->MessageReceived(Sender, MakePacket(p_datagram));
    }

    Engine::LogCapture Log;
    Faults Network;
    uint32_t Tick = 0;
    Peer Sender{std::make_shared<TestPeer>()};

private:
    Node& AddNode(ETarget p_role) {
        // Nodes are pointed to by Upstream and by the tests. A deque leaves them in place when it
        // grows at its end.
        Node& node = m_nodes.emplace_back();
        node.Wire = std::make_shared<Link>(static_cast<uint32_t>(7919 * m_nodes.size()));  // the same in each run
        node.Role = PartsOfProgram().MakeContexts(p_role);
        NetworkConfigComponent config;
        config.SnapshotFrequency = 3;
        config.MaxSnapshotsAgeRetained = {90};
        config.FullSnapshotRepetitionDelay = {30};
        // The config has to be there before the systems are made and initialized.
        node.Role->config.ReplaceUnique(config);
        // Keeps the order of the program's schedule and leaves out what isn't for this role or not
        // part of replication.
        for (const SystemRow& row : Schedule())
            if (Overlaps(row.Target, p_role) && IsOfReplication(row.System))
                node.Running.Add(MakeSystem(row.System, *node.Role));
        node.Running.Initialize();
        return node;
    }
    // Systems are picked by name, so one that is renamed drops out of the rig without an error
    // here.
    static bool IsOfReplication(const Runnable& p_row) {
        return p_row.Name.ends_with("SnapshotFeature") || p_row.Name.ends_with("GameIdGenerator") ||
               p_row.Name == "NetworkIdGenerator" || p_row.Name == "ServerAuthoritySetter" ||
               p_row.Name == "SnapshotReceivedHandler" ||
               (p_row.Name == "DestroySystem" && p_row.Entity == "CommandsEntity");
    }

    Node& Connect(Node& p_node, Node& p_upstream) {
        // The node is already in the list, so the server counts as 1 and the first one joined to
        // it gets 2.
        p_node.ClientId = static_cast<uint16_t>(m_nodes.size());
        p_node.Upstream = &p_upstream;
        // Acknowledgements go up as unreliable messages and may be lost. The callback shares the
        // wire, so it doesn't depend on the node.
        p_node.Receiver = std::make_shared<SnapshotReceiver>(
            *p_node.Role, [wire = p_node.Wire](uint32_t p_tick) { wire->Up.Push(p_tick, false); });
        p_node.Role->network.CreateEntity().Set<ClientTypeServer>(true);

        NetworkEntity& connection = *(p_node.Connection = &p_upstream.Role->network.CreateEntity());
        connection.Add<NetworkHolder>({});
        connection.Add<NetworkPeer>({p_node.ClientId, std::make_shared<Peer>(p_node.Wire), connection.Get<Id>().Value});
        connection.Add<NetworkClient>({p_node.ClientId, p_node.ClientId});
        // Exactly one of the two flags is set for a relay or a client, so that the upstream can
        // tell them apart.
        connection.Set<ClientTypeRelay>(p_node.Role->IsRelay());
        connection.Set<ClientTypeClient>(p_node.Role->IsClient());
        return p_node;
    }

    void Deliver(Node& p_node) {
        for (const auto& datagram : p_node.Wire->Down.Take(Network)) Receive(p_node, datagram);
    }
    // Runs beside the roles when there are threads, so no node may be added during RunTicks. The
    // server's own lane stays empty, which is why it needs no receiver.
    void DeliverAll() {
        for (Node& node : m_nodes) Deliver(node);
    }

    const bool m_hasThreads;
    // Declared before m_nodes, so that it is in force before the first node is made and until the
    // last one is gone.
    const Replaced m_threads;
    std::deque<Node> m_nodes;
};

inline uint32_t IdOf(const GameEntity& p_entity) { return p_entity.Get<Id>().Value; }

}
