// What the network of a role is made with. `app/` hands in what lies above `net/`; tests bring wires and a clock.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "core/systems/Contexts.h"
#include "data/net/Connections.h"

namespace Drovix {
class TypeTable;
}

namespace Drovix::Networking {

class INetworkProvider;
class Plugin;

/// The server of a world instance, or why there is none.
struct RoutingAnswer {
    ServerInfos Server;
    std::optional<std::string> Failure;
};

/// `Contexts::NetworkSetup`. It may be changed until the first tick.
struct NetworkSetup {
    // From the start options.
    ETarget RolesOfProcess = ETarget::Client;
    Text Address;
    std::optional<int32_t> Port;
    std::optional<int32_t> PortRelay;
    bool IsBot = false;

    /// A server listens once its realm is loaded, and a client calls once it has signed in. False: both at once.
    bool WaitsUntilReady = true;
    /// A player's connection that has no user after so many seconds is closed.
    double LoginSeconds = 60;

    std::function<std::unique_ptr<INetworkProvider>()> MakeProvider;
    std::function<double()> Now;  ///< real seconds since the start; any thread

    /// The last plugin of each connection to a server, a client's or a relay's. Snapshots go the other way through
    /// `NetworkPeerResolver::TryResolveClient(clientId)->Send`.
    std::function<std::shared_ptr<Plugin>(Contexts&)> MakeSnapshotReceiver;
    /// Asks the backend and returns at once. The answer comes once, on the main thread, within the call's deadline.
    std::function<void(Contexts&, const std::string& p_worldInstance, std::function<void(RoutingAnswer)>)> GetServer;
    /// Whether that user may play on this server.
    std::function<bool(Contexts&, const std::string& p_userId)> HasAuthority;
};

/// Gives a new role its setup, input service, injector, routing table, id generator and client filters.
void CreateInputService(Contexts& p_role);

/// An endpoint closes with its `NetworkHolder`.
void AddNetworkReleases(TypeTable& p_types);

}
