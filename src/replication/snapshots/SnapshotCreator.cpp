// Servers and relays send each connection its view of the game. The main thread updates the mirror, and decides which
// connections get a snapshot. Workers filter, compare, compress and send. They read only the mirror.
#include <algorithm>
#include <thread>
#include <unordered_map>

#include "core/base/JDebug.h"
#include "core/base/NetworkOptimizationOptions.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/systems/DrovGroupThreadedSystem.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/net/NetworkConfig.h"
#include "data/net/Statistics.h"
#include "net/transport/Peer.h"
#include "replication/snapshots/SnapshotDiffFilter.h"
#include "replication/snapshots/SnapshotProgress.h"
#include "replication/visibility/SnapshotFilters.h"

namespace Drovix::Networking::Snapshots {

using Drovix::Network::SnapshotServerStats;
using Drovix::Serialization::PlaceSet;

/// The snapshots that a connection was sent.
struct SentSnapshots : SnapshotCollection<PlaceSet> {
    uint64_t PeerId = 0;
    uint32_t ReliableTick = 0;  ///< of the newest reliable one; 0 when it was acknowledged
    uint32_t ReliableBytes = 0;
};

/// The objects behind its pointers don't change until the work is done, because each cycle first waits for the last
/// one.
struct SnapshotCreationInput {
    std::shared_ptr<Networking::Peer> Peer;
    SnapshotData* Data;
    const SnapshotFilters* Filters;
    std::optional<SnapshotFilters::Viewer> Viewer;  ///< none for a relay, which gets everything
    SentSnapshots* Sent;                            ///< only this job uses it
    uint32_t RefTick;                               ///< the newest snapshot that was acknowledged; 0: none
};

struct SnapshotCreator final : DrovGroupThreadedSystem<NetworkEntity, SnapshotCreationInput, EmptyOutput> {
    SnapshotCreator()
        : DrovGroupThreadedSystem({
              .Whom = AllOf<NetworkClient>().AnyOf<ClientTypeClient, ClientTypeRelay>().NoneOf<IndirectConnection>(),
              .Process = &Process,
              .Name = "snapshots",
              .MaxThreads = std::max(2u, std::thread::hardware_concurrency() / 2),
              .WaitTasksBeforeNew = true,
              .MaxSyncWait = {},
          }) {}
    /// The workers must end before the members that they read.
    ~SnapshotCreator() { TearDown(); }

    void Initialize() {
        DrovGroupThreadedSystem::Initialize();
        m_snapshotData.emplace(Game());
        m_snapshotFilters.emplace(Game(), *m_snapshotData);
        NoteChanges();
        Network().ReplaceUnique<SnapshotServerStats>({0, 0, MirrorSize()});
    }

private:
    bool IsReady() override {
        const auto* config = Config().TryUnique<NetworkConfigComponent>();
        if (!config) return false;
        if (Game().Is<SnapshotApplied>()) return true;
        const auto* tick = Game().TryUnique<Times::Tick>();
        if (!tick) return false;
        const uint8_t frequency = config->SnapshotFrequency;
        return frequency == 0 ? tick->Current == 0 : tick->Current % frequency == 0;
    }

    void GetInputs(NetworkEntities p_connections, std::vector<SnapshotCreationInput>& p_inputs) override {
        const uint32_t tick = m_snapshotData->TickOfGame();
        auto& progress = Role().State<SnapshotProgress>();
        if (tick < m_snapshotData->Tick() || std::exchange(progress.HasLostServer, false)) StartAgain(p_connections);
        // Clients can't tell two snapshots of the same tick apart, so the changes between them would never be sent.
        if (tick == progress.MirrorTick && !m_sent.empty()) return;
        m_snapshotData->UpdateSerializableData();
        NoteChanges();
        progress.MirrorTick = tick;
        ForgetOldSnapshots();

        SnapshotServerStats stats{0, 0, MirrorSize()};
        for (const NetworkEntity* connection : p_connections) {
            std::optional<SnapshotCreationInput> input = InputFor(*connection);
            if (!input) continue;
            ++(input->Sent->Get(input->RefTick) ? stats.DeltaSnapshotCount : stats.FullSnapshotCount);
            p_inputs.push_back(std::move(*input));
        }
        Network().ReplaceUnique<SnapshotServerStats>(stats);
    }

    /// The world's clock was set back, or a relay has another server. So all ticks that were noted are useless.
    void StartAgain(NetworkEntities p_connections) {
        m_snapshotData->RecreateFullData();
        m_snapshotFilters.emplace(Game(), *m_snapshotData);
        NoteChanges();
        m_sent.clear();
        for (NetworkEntity* connection : p_connections) connection->TryRemove<SnapshotReceived>();
    }

    void NoteChanges() {
        m_snapshotData->QueueChangesForEncoding();
        m_snapshotFilters->Init();
    }

    void ForgetOldSnapshots() {
        const auto maxAge =
            static_cast<uint32_t>(Config().Unique<NetworkConfigComponent>().MaxSnapshotsAgeRetained.Ticks);
        const uint32_t oldest = m_snapshotData->Tick() - std::min(maxAge, m_snapshotData->Tick());
        uint32_t oldestOfAll = oldest;
        for (auto& [client, sent] : m_sent) {
            const uint32_t oldestHere = IsReliableUnderWay(sent) ? std::min(oldest, sent.ReliableTick) : oldest;
            sent.RemoveSnapshotOlderThan(oldestHere);
            oldestOfAll = std::min(oldestOfAll, oldestHere);
        }
        std::erase_if(m_sent, [](const auto& p_entry) { return p_entry.second.IsEmpty(); });
        m_snapshotData->ReusePlacesDroppedBefore(oldestOfAll);
    }

    /// None when the connection gets no snapshot in this cycle.
    std::optional<SnapshotCreationInput> InputFor(const NetworkEntity& p_connection) {
        const NetworkClient& client = p_connection.Get<NetworkClient>();
        const bool isClient = p_connection.Is<ClientTypeClient>();
        const GameEntity* player = isClient ? Game().Find<Indices::PlayerByClient>(client.Id) : nullptr;
        const NetworkPeer* peer = PeerOf(client);
        if ((isClient && !player) || !peer) return std::nullopt;

        SentSnapshots& sent = m_sent[client.Id];
        // On a full server, an id soon has a new owner. It must not wait for what the last one was sent.
        if (sent.PeerId != client.NetworkPeerId) {
            sent = {};
            sent.PeerId = client.NetworkPeerId;
        }
        const uint32_t refTick = p_connection.GetOrDefault<SnapshotReceived>().Tick;
        // A changed client may name a tick that it was never sent. It must not get full snapshots faster by that.
        if (refTick >= sent.ReliableTick && sent.Get(refTick)) sent.ReliableTick = 0;
        if (IsReliableUnderWay(sent)) return std::nullopt;
        SnapshotCreationInput input{peer->Peer, &*m_snapshotData, &*m_snapshotFilters, {}, &sent, refTick};
        if (player) input.Viewer = m_snapshotFilters->ViewerOf(client.Id, *player);
        return input;
    }

    const NetworkPeer* PeerOf(const NetworkClient& p_client) const {
        const NetworkEntity* entity = Network().Find<Indices::NetworkPeer>(p_client.NetworkPeerId);
        if (!entity) return nullptr;
        const NetworkPeer& peer = entity->Get<NetworkPeer>();
        const NetworkEntity* holder = Network().Find<Indices::Id>(peer.NetworkHolderEntityId);
        return holder && holder->Has<NetworkHolder>() ? &peer : nullptr;
    }

    /// A relay's first snapshot can have 20 MB. If it was repeated before it can have arrived, none would ever arrive
    /// in time.
    bool IsReliableUnderWay(const SentSnapshots& p_sent) const {
        constexpr uint32_t BYTES_PER_TICK = 2048;  // of a slow mobile network
        const auto delay =
            static_cast<uint32_t>(Config().Unique<NetworkConfigComponent>().FullSnapshotRepetitionDelay.Ticks);
        return p_sent.ReliableTick != 0 &&
               m_snapshotData->Tick() - p_sent.ReliableTick < delay + p_sent.ReliableBytes / BYTES_PER_TICK;
    }

    int32_t MirrorSize() const { return static_cast<int32_t>(m_snapshotData->Count()); }

    static EmptyOutput Process(const SnapshotCreationInput& p_input) {
        thread_local SnapshotDiffFilter diff;
        p_input.Data->EncodeChanges();
        // Acknowledgements only move forward.
        p_input.Sent->RemoveSnapshotOlderThan(p_input.RefTick);
        const PlaceSet* reference =
            NetworkOptimizationOptions::DisableSnapDiff ? nullptr : p_input.Sent->Get(p_input.RefTick);
        PlaceSet visible = p_input.Viewer ? p_input.Filters->VisibleTo(*p_input.Viewer) : p_input.Filters->Everything();
        const std::optional<Packet> packet = diff.Write(
            *p_input.Data, {visible, reference, p_input.RefTick, p_input.Viewer ? p_input.Viewer->PlayerId : 0});
        p_input.Sent->Add(p_input.Data->Tick(), std::move(visible));
        if (!packet) {
            JDebug::LogError("Packet is null, failed to create Packet");
            return {};
        }
        const bool isReliable = !reference || packet->Size() > (p_input.Viewer ? LARGE : LARGE_FOR_RELAY);
        if (isReliable) {
            p_input.Sent->ReliableTick = p_input.Data->Tick();
            p_input.Sent->ReliableBytes = static_cast<uint32_t>(packet->Size());
        }
        p_input.Peer->Send(isReliable ? PacketMode::Reliable : PacketMode::Unreliable, *packet);
        return {};
    }

    /// Changes of more bytes are sent reliably. Otherwise all their datagrams must arrive at the first try, and the
    /// cards of a player who owns thousands need 150. In a crowd of 500 players, the usual changes have 8 KB. A relay
    /// gets more, but over a better line.
    static constexpr int32_t LARGE = 32 * 1024, LARGE_FOR_RELAY = 256 * 1024;

    std::optional<SnapshotData> m_snapshotData;
    std::optional<SnapshotFilters> m_snapshotFilters;
    std::unordered_map<uint16_t, SentSnapshots> m_sent;  ///< by client id
};

struct SnapshotServerStatsResetter : DrovSystem {
    void Execute() {
        Network().ReplaceUnique<SnapshotServerStats>(
            {0, 0, Network().UniqueOrDefault<SnapshotServerStats>().SerializableDataCount});
    }
};

}

SCHEDULED(Networking::Snapshots::SnapshotCreator)
SCHEDULED(Networking::Snapshots::SnapshotServerStatsResetter)
