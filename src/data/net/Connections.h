// Endpoints, the peers connected to them, and the clients reached through the peers.
#pragma once
#include <cstdint>
#include <memory>

#include "data/net/EndpointTypes.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Networking {

class NetworkManager;
class Peer;

/// Asks for an endpoint that listens or connects.
struct NetworkOptions {
    bool IsServer = false;
    Text Address;  ///< empty for a listening one
    int32_t Port = 0;
    EClientType ClientType = EClientType::Unknown;  ///< what this endpoint says it is
};
FIELDS(NetworkOptions, IsServer, Address, Port, ClientType)

/// The endpoint that was opened for the options.
struct NetworkHolder {
    std::shared_ptr<Networking::NetworkManager> NetworkManager;
};
FIELDS(NetworkHolder, NetworkManager)

struct ServerInfos {
    Text Address;
    int32_t Port = 0;
};
FIELDS(ServerInfos, Address, Port)

enum class EConnectionErrorType : int32_t { Routing = 0, NetworkManager = 1 };
VALUES(EConnectionErrorType, Routing, NetworkManager)

struct LastConnectionError {
    EConnectionErrorType ErrorType = EConnectionErrorType::Routing;
    float Time = 0;  ///< seconds since start-up
};
FIELDS(LastConnectionError, ErrorType, Time)

struct LastServerEndpoint {
    Text Address;
    int32_t Port = 0;
};
FIELDS(LastServerEndpoint, Address, Port)

/// A direct connection.
struct NetworkPeer {
    uint64_t Id = 0;  ///< the entity that holds the endpoint in the upper half, the endpoint's own number below
    std::shared_ptr<Networking::Peer> Peer;
    uint32_t NetworkHolderEntityId = 0;
    uint16_t DefaultNetworkClientId = 0;  ///< the client that the peer itself is
};
FIELDS(NetworkPeer, Id, Peer, NetworkHolderEntityId, DefaultNetworkClientId)

struct NetworkClient {
    uint16_t Id = 0;
    uint64_t NetworkPeerId = 0;  ///< its own connection, or that of the relay it stands behind
};
FIELDS(NetworkClient, Id, NetworkPeerId)

struct ClientTypeClient {};
FIELDS(ClientTypeClient)
/// Also a client.
struct ClientTypeBot {};
FIELDS(ClientTypeBot)
struct ClientTypeRelay {};
FIELDS(ClientTypeRelay)
struct ClientTypeServer {};
FIELDS(ClientTypeServer)

/// Reached through a relay.
struct IndirectConnection {};
FIELDS(IndirectConnection)

struct ClientDisconnected {
    uint16_t ClientId = 0;
};
FIELDS(ClientDisconnected, ClientId)

/// A server tells a relay to drop one of the relay's clients.
struct ForceClientDisconnection {
    uint16_t ClientId = 0;
};
FIELDS(ForceClientDisconnection, ClientId)

/// The client that plays this player.
struct NetworkClientRef {
    uint16_t Id = 0;
};
FIELDS(NetworkClientRef, Id)

/// Only clients whose players are near hear of the entity.
struct NetworkAreaOfInterest {
    float Value = 0;    ///< radius
    bool Is2D = false;  ///< height doesn't count
};
FIELDS(NetworkAreaOfInterest, Value, Is2D)

/// A client created the entity from a snapshot.
struct Networked {};
FIELDS(Networked)

IN_BACKUP(NetworkClientRef, NetworkAreaOfInterest, Networked)

}

namespace Drovix::Networking::Inputs {

struct NetworkPeerSourceRef {
    uint64_t Id = 0;
};
FIELDS(NetworkPeerSourceRef, Id)

struct NetworkPeerTargetRef {
    uint64_t Id = 0;
};
FIELDS(NetworkPeerTargetRef, Id)

}
