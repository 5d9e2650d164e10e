// The parts from which a role's network is made. `app/` provides those that belong to folders above `net/`. Tests
// provide wires and a clock.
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

/// The server of a world instance on which the user plays, or the reason why there is none.
struct RoutingAnswer {
    ServerInfos Server;
    std::optional<std::string> Failure;
    bool IsRefused = false;    ///< the user is banned or must sign in again, so asking again soon helps little
    bool IsUnasked = false;    ///< the services could not be reached
    bool IsElsewhere = false;  ///< not the hub, where everybody begins
};

/// State of a role, which may be changed until its first tick.
struct NetworkSetup {
    /// The roles in the start options.
    NetworkSetup();

    ETarget RolesOfProcess;
    Text Address;
    std::optional<int32_t> Port;
    std::optional<int32_t> PortRelay;
    bool IsBot;

    /// When true, a server listens only after its realm is loaded, and a client connects only after it has signed in.
    /// When false, both do so at once.
    bool WaitsUntilReady = true;
    /// A player's connection that has no user after so many seconds is closed.
    double LoginSeconds = 60;

    std::function<std::unique_ptr<INetworkProvider>()> MakeProvider;
    std::function<double()> Now;  ///< real seconds since the start; any thread

    /// Makes the last plugin of each connection to a server, for clients and relays. Servers and relays send their
    /// snapshots through `NetworkPeerResolver::TryResolveClient(clientId)->Send`.
    std::function<std::shared_ptr<Plugin>(Contexts&)> MakeSnapshotReceiver;
    /// Asks the backend and returns at once. The answer comes once, on the main thread, within the call's deadline.
    std::function<void(Contexts&, const std::string& p_worldInstance, std::function<void(RoutingAnswer)>)> GetServer;
    /// True when the user may play on this server.
    std::function<bool(Contexts&, const std::string& p_userId)> HasAuthority;
};

/// An endpoint closes with its `NetworkHolder`.
void AddNetworkReleases(TypeTable& p_types);

}
