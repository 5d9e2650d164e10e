// Types that describe the connections between processes of the game.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Networking {

/// The role of a process in a connection. The caller gives its type with the request.
enum class EClientType : uint8_t { Unknown = 0, Client = 1, Bot = 2, Relay = 3, Server = 4 };
VALUES(EClientType, Unknown, Client, Bot, Relay, Server)

enum class EProtocol : uint8_t {
    Udp = 1,
    Tcp = 2,  ///< a caller that goes through the TCP bridge
    Any = 3,  ///< a listener that takes both, on the same port number
};
VALUES(EProtocol, Udp, Tcp, Any)

enum class EDisconnectReason : uint8_t {
    ConnectionFailed = 0,
    Timeout = 1,
    HostUnreachable = 2,
    NetworkUnreachable = 3,
    RemoteConnectionClose = 4,
    DisconnectPeerCalled = 5,
    ConnectionRejected = 6,
    InvalidProtocol = 7,
    UnknownHost = 8,
    Reconnect = 9,
    PeerToPeerConnection = 10,
};
VALUES(EDisconnectReason, ConnectionFailed, Timeout, HostUnreachable, NetworkUnreachable, RemoteConnectionClose,
       DisconnectPeerCalled, ConnectionRejected, InvalidProtocol, UnknownHost, Reconnect, PeerToPeerConnection)

enum class PacketMode : uint8_t {
    Reliable = 0,    ///< arrives once, in the order of sending
    Unreliable = 1,  ///< may be lost or overtaken, is never sent again
};
VALUES(PacketMode, Reliable, Unreliable)

}
