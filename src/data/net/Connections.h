// Endpoints, the peers connected to them, and the clients reached through the peers.
#pragma once
#include <cstdint>
#include <memory>

#include "core/components/Components.h"
#include "core/types/InputContract.h"
#include "data/net/EndpointTypes.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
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
COMPONENT(NetworkOptions, .Network = {37})

/// The endpoint that was opened for the options.
struct NetworkHolder {
    std::shared_ptr<Networking::NetworkManager> NetworkManager;
};
FIELDS(NetworkHolder, NetworkManager)
COMPONENT(NetworkHolder, .Network = {35})

struct ServerInfos {
    Text Address;
    int32_t Port = 0;
};
FIELDS(ServerInfos, Address, Port)

enum class EConnectionErrorType : int32_t { Routing = 0, NetworkManager = 1, Full = 2, Services = 3 };
VALUES(EConnectionErrorType, Routing, NetworkManager, Full, Services)

struct LastConnectionError {
    EConnectionErrorType ErrorType = EConnectionErrorType::Routing;
    double Time = 0;  ///< seconds since start-up
};
FIELDS(LastConnectionError, ErrorType, Time)
COMPONENT(LastConnectionError, .Network = {30}, .IsUnique = true)

struct LastServerEndpoint {
    Text Address;
    int32_t Port = 0;
};
FIELDS(LastServerEndpoint, Address, Port)
COMPONENT(LastServerEndpoint, .Network = {31}, .IsUnique = true)

/// A direct connection.
struct NetworkPeer {
    uint64_t Id = 0;  ///< the entity that holds the endpoint in the upper half, the endpoint's own number below
    std::shared_ptr<Networking::Peer> Peer;
    uint32_t NetworkHolderEntityId = 0;
    uint16_t DefaultNetworkClientId = 0;  ///< the client that the peer itself is
};
FIELDS(NetworkPeer, Id, Peer, NetworkHolderEntityId, DefaultNetworkClientId)
COMPONENT(NetworkPeer, .Network = {38})

struct NetworkClient {
    uint16_t Id = 0;
    uint64_t NetworkPeerId = 0;  ///< the client's own connection, or its relay's
};
FIELDS(NetworkClient, Id, NetworkPeerId)
COMPONENT(NetworkClient, .Network = {34})

struct ClientTypeClient {};
FIELDS(ClientTypeClient)
COMPONENT(ClientTypeClient, .Network = {18})
/// A bot counts as a client too.
struct ClientTypeBot {};
FIELDS(ClientTypeBot)
COMPONENT(ClientTypeBot, .Network = {17})
struct ClientTypeRelay {};
FIELDS(ClientTypeRelay)
COMPONENT(ClientTypeRelay, .Network = {19})
struct ClientTypeServer {};
FIELDS(ClientTypeServer)
COMPONENT(ClientTypeServer, .Network = {20})

/// A client without a user loses its connection at this time.
struct LoginDeadline {
    double Time = 0;  ///< real seconds since start-up
};
FIELDS(LoginDeadline, Time)
COMPONENT(LoginDeadline, .Network = {65})

/// The client is connected through a relay.
struct IndirectConnection {};
FIELDS(IndirectConnection)
COMPONENT(IndirectConnection, .Network = {21})

/// A relay reports that a client of its own has left. If the server missed that, the next client with this id would get
/// the user of the one that has left.
struct ClientDisconnected {
    uint16_t ClientId = 0;
};
FIELDS(ClientDisconnected, ClientId)
COMPONENT(ClientDisconnected, .Commands = {124}, .Key = 22)
INPUT(ClientDisconnected, .From = Relay | Server, .MustArrive = true)

/// A relay tells how long a message takes from there to one of its clients and back.
struct ClientRoundTrip {
    uint16_t ClientId = 0;
    float Seconds = 0;
};
FIELDS(ClientRoundTrip, ClientId, Seconds)
COMPONENT(ClientRoundTrip, .Commands = {185}, .Key = 396)
INPUT(ClientRoundTrip, .From = Relay)

/// A server tells a relay to drop one of the relay's clients.
struct ForceClientDisconnection {
    uint16_t ClientId = 0;
};
FIELDS(ForceClientDisconnection, ClientId)
COMPONENT(ForceClientDisconnection, .Commands = {125}, .Key = 153)
INPUT(ForceClientDisconnection, .From = Server)

/// The client that plays this player.
struct NetworkClientRef {
    uint16_t Id = 0;
};
FIELDS(NetworkClientRef, Id)
COMPONENT(NetworkClientRef, .Game = {392}, .Key = 23, .ForRelays = true, .InBackup = true)

/// An entity with this component is sent only to clients whose players are near.
struct NetworkAreaOfInterest {
    float Value = 0;    ///< radius
    bool Is2D = false;  ///< height doesn't count
};
FIELDS(NetworkAreaOfInterest, Value, Is2D)
COMPONENT(NetworkAreaOfInterest, .Game = {391}, .Key = 21, .ForRelays = true, .InBackup = true)

/// A client created the entity from a snapshot.
struct Networked {};
FIELDS(Networked)
COMPONENT(Networked, .Game = {393}, .InBackup = true)

}

namespace Drovix::Networking::Inputs {

struct NetworkPeerSourceRef {
    uint64_t Id = 0;
};
FIELDS(NetworkPeerSourceRef, Id)
COMPONENT(NetworkPeerSourceRef, .Network = {28})

struct NetworkPeerTargetRef {
    uint64_t Id = 0;
};
FIELDS(NetworkPeerTargetRef, Id)
COMPONENT(NetworkPeerTargetRef, .Network = {29})

}

namespace Drovix::Indices {

struct NetworkClientRef : Many<&Networking::NetworkClientRef::Id, In::Game> {};
struct NetworkClientId : One<&Networking::NetworkClient::Id, In::Network> {};
struct NetworkClientNetworkPeerId : Many<&Networking::NetworkClient::NetworkPeerId, In::Network> {};
struct NetworkPeer : One<&Networking::NetworkPeer::Id, In::Network> {};

}
