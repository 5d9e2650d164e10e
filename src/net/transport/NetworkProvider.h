// The interface between the network manager and a transport.
#pragma once
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "net/transport/Peer.h"

namespace Drovix::Networking {

/// Gets the events of a transport: messages on the transport's thread, one at a time for each connection, everything
/// else on the main thread during `Update`.
class INetworkReceiver {
public:
    virtual ~INetworkReceiver() = default;

    virtual void NewConnection(const std::shared_ptr<IPeer>& p_peer) = 0;
    virtual void ConnectionClosed(IPeer& p_peer, EDisconnectReason p_reason) = 0;
    virtual void MessageReceived(IPeer& p_peer, Packet p_packet) = 0;
    /// The system's error number.
    virtual void NetworkError(int32_t p_socketError) = 0;
};

/// An endpoint could not be opened.
class NetworkStartError : public std::runtime_error {
public:
    NetworkStartError(EDisconnectReason p_reason, const std::string& p_text)
        : std::runtime_error(p_text), Reason(p_reason) {}
    EDisconnectReason Reason;
};

/// Main thread only. Both starts end what ran before, and may throw NetworkStartError.
class INetworkProvider {
public:
    virtual ~INetworkProvider() = default;

    virtual bool IsServer() const = 0;
    virtual const std::string& Address() const = 0;
    virtual int32_t Port() const = 0;
    virtual bool IsConnected() const = 0;
    /// A caller may change from UDP to TCP until it is connected.
    virtual EProtocol Protocol() const = 0;
    virtual EClientType ClientType() const = 0;
    virtual std::vector<std::shared_ptr<IPeer>> PeerList() const = 0;

    virtual void StartServer(int32_t p_port, EClientType p_clientType, EProtocol p_protocol) = 0;
    virtual void StopServer() = 0;
    virtual void StartClient(const std::string& p_address, int32_t p_port, EClientType p_clientType,
                             EProtocol p_protocol) = 0;
    virtual void StopClient() = 0;

    /// Call it before the first start. The receiver must live longer than the provider.
    virtual void Register(INetworkReceiver& p_receiver) = 0;
    /// Delivers the waiting events. They may stop the provider. Throws NetworkStartError when a client's start fails
    /// later: looking up its server takes time.
    virtual void Update() = 0;

    /// The counters have all bytes on the wire since the last reset, also those that the transport adds.
    virtual void ResetStats() = 0;
    virtual int64_t GetBytesSent() const = 0;
    virtual int64_t GetBytesReceived() const = 0;
};

}
