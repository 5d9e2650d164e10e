/*
 * Enters the types of this folder in the type table that the caller passes in. AddNetTypes keeps
 * no state of its own; it hands the table groups of types that roughly follow the headers included
 * here. A type added to one of those headers does not get into the table by itself, it has to be
 * named in a group too.
 */
#include "data/net/Types.h"

#include "core/types/TypeTable.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/net/Commands.h"
#include "data/net/Connections.h"
#include "data/net/Fleet.h"
#include "data/net/NetworkConfig.h"
#include "data/net/Statistics.h"

namespace Drovix {

void AddNetTypes(TypeTable& p_types) {
    using namespace Networking;
    // ServerInfos is listed although it has fields but no COMPONENT row.
    p_types.Add<NetworkOptions, NetworkHolder, ServerInfos, LastConnectionError, LastServerEndpoint, NetworkPeer,
                NetworkClient, ClientTypeClient, ClientTypeBot, ClientTypeRelay, ClientTypeServer, IndirectConnection,
                LoginDeadline, ClientDisconnected, ClientRoundTrip, ForceClientDisconnection, NetworkClientRef,
                NetworkAreaOfInterest, Networked>();
    p_types.Add<MyClientId, MyClientIdReceived, RelayClientIdRange, RelayClientIdAllocate>();
    p_types.Add<Inputs::NetworkPeerSourceRef, Inputs::NetworkPeerTargetRef, Inputs::MyClientIdInput>();
    p_types.Add<NetworkInfo, PredictionFailed, Time::PingRequest, Time::PingResponse, Time::LastPingResponse, Time::Rtt,
                Time::RttBuffer, Time::ClientPrediction>();
    // SnapshotServerStats lies in Drovix::Network, which the using directive for Networking does
    // not open, so it needs its qualifier.
    p_types.Add<NetworkStats, NetworkStatsHistoric, NetworkProviderStats, SystemInfo, ClientSystemInfo,
                Network::SnapshotServerStats>();
    p_types.Add<Infra::FleetSettings, Infra::FleetSdk, Infra::FleetConnected, Infra::FleetReady, Infra::FleetAllocated,
                Infra::FleetPlayersCapacity>();
    p_types.Add<Commands::CommandTarget, Commands::NetworkCommandSource, Controls::JoystickPosition, Controls::Swipe,
                PlayerMovements, NetworkConfigComponent>();
}

}
