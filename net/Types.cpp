/*
 * Adds the networking types to the type table in one function, without helpers. Each Add call
 * holds one group, from connections and client ids through clocks and statistics to the fleet and
 * commands, and all of them fill the same table.
 */
#include "net/Types.h"

#include "core/types/TypeTable.h"
#include "net/ClientIds.h"
#include "net/Clocks.h"
#include "net/Commands.h"
#include "net/Connections.h"
#include "net/Fleet.h"
#include "net/NetworkConfig.h"
#include "net/Statistics.h"

namespace Drovix {

void AddNetTypes(TypeTable& p_types) {
    using namespace Networking;
    p_types.Add<NetworkOptions, NetworkHolder, ServerInfos, LastConnectionError, LastServerEndpoint, NetworkPeer,
                NetworkClient, ClientTypeClient, ClientTypeBot, ClientTypeRelay, ClientTypeServer, IndirectConnection,
                ClientDisconnected, ForceClientDisconnection, NetworkClientRef, NetworkAreaOfInterest, Networked>();
    p_types.Add<MyClientId, MyClientIdReceived, RelayClientIdRange, RelayClientIdAllocate>();
    // The directive above opens Networking itself but not the namespaces nested in it, so prefixes
    // such as Inputs stay.
    p_types.Add<Inputs::NetworkPeerSourceRef, Inputs::NetworkPeerTargetRef, Inputs::MyClientIdInput>();
    p_types.Add<NetworkInfo, PredictionFailed, Time::PingRequest, Time::PingResponse, Time::LastPingResponse, Time::Rtt,
                Time::RttBuffer, Time::ServerTick, Time::PredictionDuration, Time::ClientPrediction>();
    p_types.Add<NetworkStats, NetworkStatsHistoric, NetworkProviderStats, SystemInfo, ClientSystemInfo,
                Network::SnapshotServerStats>();
    p_types.Add<Infra::FleetSettings, Infra::FleetSdk, Infra::FleetConnected, Infra::FleetReady, Infra::FleetAllocated,
                Infra::FleetPlayersCapacity>();
    // Joystick position and swipe are added here as inputs, while the MovedByJoystick and
    // MovedBySwipe components are added with the body types.
    p_types.Add<Commands::CommandTarget, Commands::NetworkCommandSource, Controls::JoystickPosition, Controls::Swipe,
                PlayerMovements, NetworkConfigComponent>();
}

}
