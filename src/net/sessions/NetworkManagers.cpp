// Opens the endpoints that were asked for, with the plugins of the role, and keeps them going.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/types/TypeTable.h"
#include "data/net/NetworkConfig.h"
#include "data/replication/Snapshots.h"
#include "net/inputs/InputService.h"
#include "net/sessions/EntityConnection.h"
#include "net/sessions/NetworkSetup.h"
#include "net/sessions/UniqueClientIdGenerator.h"
#include "net/sessions/WaysToVillage.h"
#include "net/transport/NetworkManager.h"

namespace Drovix::Networking {

// Ties the manager's life to its component: when the holder leaves its entity, the manager is
// disposed. So it is enough for other code to mark the endpoint as Destroyed.
void AddNetworkReleases(TypeTable& p_types) {
    p_types.OnLeaving<NetworkHolder>([](const NetworkHolder& p_holder, Contexts&, Entity&) {
        if (p_holder.NetworkManager) p_holder.NetworkManager->Dispose();
    });
}

// An entity with NetworkOptions is a request. It stays in the filter until it gets a holder, so a
// request that can't be met yet is simply tried again.
struct NetworkManagerCreator : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkOptions>().NoneOf<NetworkHolder>();
    static constexpr double SECONDS_TO_NEXT_TRY = 3;

    void Update(NetworkEntity& p_endpoint) {
        const NetworkOptions& options = p_endpoint.Get<NetworkOptions>();
        if (options.IsServer ? !CanListen() : !CanCall()) return;
        const bool hasStats = Config().UniqueOrDefault<NetworkConfigComponent>().DebugStats;
        const auto manager = std::make_shared<NetworkManager>(Setup().MakeProvider(), hasStats, Setup().Now);
        const uint32_t holderId = p_endpoint.Get<Id>().Value;
        // Plugins are added before the start in Listen or Connect, so that no connection can come
        // in while one is missing.
        manager->AddPlugin(std::make_shared<EntityConnection>(Role(), holderId));
        if (!options.IsServer) {
            Connect(*manager, options);
        } else if (!Listen(*manager, options, holderId)) {
            // Without a holder the request stays open, and this manager is dropped. After a
            // failure at 100, the next try comes at 103 at the earliest. A failed call shows only
            // later, in NetworkUpdater.
            m_nextTry = Setup().Now() + SECONDS_TO_NEXT_TRY;
            return;
        }
        p_endpoint.Add<NetworkHolder>({manager});
    }

private:
    const NetworkSetup& Setup() const { return Role().State<NetworkSetup>(); }

    // A server sets its id range itself, while a relay must wait until its generator is ready,
    // because without ids it could accept nobody. The last answer is kept, so that the message
    // comes once per loss and not in each run.
    bool CanListen() {
        if (IsServer()) Role().State<UniqueClientIdGenerator>().SetIdRange(UniqueClientIdGenerator::OF_SERVER);
        const bool hasIds = Role().State<UniqueClientIdGenerator>().GeneratorReady();
        if (!hasIds && m_hadIds) JDebug::Log("ClientIdGenerator is not ready on relay");
        m_hadIds = hasIds;
        return hasIds && Setup().Now() >= m_nextTry;
    }

    /// After a failure there must be a pause. An unknown host name fails at once, so without the pause a relay would
    /// call again in each tick.
    bool CanCall() const {
        // EntityConnection::StartOver leaves this error for a relay that was refused, and so makes
        // it wait as well. An error at 100 allows the next call from 103 on.
        const auto* last = Network().TryUnique<LastConnectionError>();
        return !last || Setup().Now() - last->Time >= SECONDS_TO_NEXT_TRY;
    }

    bool Listen(NetworkManager& p_manager, const NetworkOptions& p_options, uint32_t p_holderId) {
        // Made first, because the relay's branch narrows what it takes, but added last, after the
        // plugin of either branch.
        const auto receiver = std::make_shared<InputReceiver>(Role());
        if (IsRelay()) {
            // A relay makes its clients' snapshots itself. But the server must also know when they arrive.
            receiver->IncludeDataType = {{DATA_KEY<Snapshots::SnapshotReceived>}};
            p_manager.AddPlugin(std::make_shared<InputForwarder>(Role()));
        } else {
            // This plugin comes before the receiver, so that a command never exists before its sender's entity.
            p_manager.AddPlugin(std::make_shared<IndirectEntityConnection>(Role(), p_holderId));
        }
        p_manager.AddPlugin(receiver);
        const EProtocol protocol = CLIOptions::EnableTcpBridge() ? EProtocol::Any : EProtocol::Udp;
        return p_manager.StartServer(p_options.Port, p_options.ClientType, protocol);
    }

    void Connect(NetworkManager& p_manager, const NetworkOptions& p_options) {
        if (IsRelay()) {
            p_manager.AddPlugin(std::make_shared<RelayClientInputReceiver>(Role()));
        } else {
            p_manager.AddPlugin(std::make_shared<InputReceiver>(Role()));
        }
        // Optional: a role whose setup has no such function runs without this plugin.
        if (Setup().MakeSnapshotReceiver) p_manager.AddPlugin(Setup().MakeSnapshotReceiver(Role()));
        p_manager.StartClient(p_options.Address.value_or(""), p_options.Port, p_options.ClientType);
    }

    bool m_hadIds = true;
    double m_nextTry = 0;
};

struct NetworkUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkHolder>();

    void Update(NetworkEntity& p_endpoint) {
        // The copy keeps the manager alive during its own Update, even if something called from
        // there removes the holder.
        const std::shared_ptr<NetworkManager> manager = p_endpoint.Get<NetworkHolder>().NetworkManager;
        if (!manager || p_endpoint.Is<Destroyed>()) return;
        // A listening manager is updated in any case, a calling one until its connection has
        // failed. Only after such a failure is there an error to read below.
        if (manager->IsServer() || manager->IsConnected() || !manager->ConnectionFailed()) return manager->Update();
        const ClientConnectionError& error = *manager->GetClientConnectionError();
        std::string text = "Client connection error (" + error.ToString() + ")";
        if (IsRelay() && !manager->WasConnected() && error.Reason == EDisconnectReason::Timeout)
            text += ": the server is not there, or its option --relay-hosts doesn't name this machine";
        // A server closes the connection in this way to send a player to another server, before and after each match.
        const bool isFull = error.Reason == EDisconnectReason::ConnectionRejected;
        const bool isSentOn = IsClient() && error.Reason == EDisconnectReason::RemoteConnectionClose;
        isSentOn || isFull ? JDebug::LogWarning(text) : JDebug::LogError(text);
        // The time in this error starts the pause before the next call, both in CanCall and in
        // ClientNetworkOptionsCreator.
        Network().ReplaceUnique<LastConnectionError>(
            {isFull ? EConnectionErrorType::Full : EConnectionErrorType::NetworkManager,
             Role().State<NetworkSetup>().Now()});
        // Once the endpoint is gone, the creators of NetworkOptions find none of its kind and ask
        // for a new one.
        p_endpoint.Set<Destroyed>(true);
    }
};

// Remembers a server only when the connection stands, not when it is merely called.
// ClientNetworkOptionsCreator compares its next choice with it, to decide whether old inputs must
// be cleared.
struct LastServerEndpointUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkHolder>();

    void Update(NetworkEntity& p_endpoint) {
        const NetworkManager* manager = p_endpoint.Get<NetworkHolder>().NetworkManager.get();
        if (!manager || manager->IsServer() || !manager->IsConnected() || manager->ConnectionFailed()) return;
        const auto* last = Network().TryUnique<LastServerEndpoint>();
        if (last && last->Address == manager->Address() && last->Port == manager->Port()) return;
        // The player may have tapped while the client was already calling this other server.
        const ServerInfos server{manager->Address(), manager->Port()};
        // Another address may still lead to the same server, and then the kept inputs stay. The
        // comparison must come before ReplaceUnique, because last points to the component that is
        // replaced there.
        if (last && !Role().State<WaysToVillage>().LeadToSameServer(*last, server))
            Role().State<InputService>().ForgetKept();
        Network().ReplaceUnique<LastServerEndpoint>({server.Address, server.Port});
    }
};

}

SCHEDULED(Networking::NetworkManagerCreator)
SCHEDULED(Networking::NetworkUpdater)
SCHEDULED(Networking::LastServerEndpointUpdater)
