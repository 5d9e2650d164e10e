// One live connection, as the game sees it.
#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "core/base/Flow.h"
#include "net/transport/Fragments.h"
#include "net/transport/NetworkStatsCounters.h"
#include "net/transport/Packet.h"

namespace Drovix::Networking {

/// True for the program of a player, who may have changed it. Relays and servers are our own.
constexpr bool IsPlayer(EClientType p_type) { return p_type == EClientType::Client || p_type == EClientType::Bot; }

/// A connection of the transport.
class IPeer {
public:
    virtual ~IPeer() = default;

    /// Unique among the live connections of one provider.
    virtual int32_t Id() const = 0;
    /// Seconds since the connection was made.
    virtual float Lifetime() const = 0;
    /// The role of the remote process.
    virtual EClientType ClientType() const = 0;
    /// Stands for the address of the remote machine. Callers of one address share limits. 0: this machine, which has
    /// none.
    virtual uint32_t Address() const { return 0; }
    /// For the log.
    virtual std::string AddressText() const { return "this machine"; }
    /// Seconds to the remote side and back, with the usual jitter, as the transport measures it; 0 while unknown.
    virtual float RoundTrip() const { return 0; }
    /// The largest datagram that is sent in one piece.
    virtual int32_t GetMaxPayloadSize(PacketMode p_mode) const = 0;
    /// Copies the bytes before it returns. Any thread. Does nothing after the connection has ended.
    virtual void Send(PacketMode p_mode, const Packet& p_packet) = 0;
    virtual void Disconnect() = 0;
    /// Disconnects, and tells the other side that all places are taken.
    virtual void Refuse() { Disconnect(); }
    /// A player has logged in here. So from now on the connection doesn't count among the strangers of its address.
    virtual void LoggedIn() {}
};

/// A connection that sends datagrams of any size, large ones in pieces.
class Peer {
public:
    /// p_ownType is the role of this process. A relay takes larger datagrams than a phone.
    explicit Peer(std::shared_ptr<IPeer> p_peerImplementation, std::shared_ptr<NetworkStatsCounters> p_statistics = {},
                  EClientType p_ownType = EClientType::Unknown);

    int32_t Id() const { return m_peerImplementation->Id(); }
    EClientType ClientType() const { return m_peerImplementation->ClientType(); }
    uint32_t Address() const { return m_peerImplementation->Address(); }
    std::string AddressText() const { return m_peerImplementation->AddressText(); }
    float RoundTrip() const { return m_peerImplementation->RoundTrip(); }
    void Disconnect() { m_peerImplementation->Disconnect(); }
    void Refuse() { m_peerImplementation->Refuse(); }
    void LoggedIn() { m_peerImplementation->LoggedIn(); }
    Flow Inputs;  ///< counts the inputs that the peer has sent. The transport's thread only

    /// Any thread, several at once.
    void Send(PacketMode p_mode, const Packet& p_packet);
    /// Takes a datagram from the transport. Returns it if it is whole, or the datagram that it completes. The
    /// transport's thread only.
    std::optional<Packet> MessageReceived(Packet p_packet);
    /// Drops incomplete datagrams whose pieces have stopped coming. Any thread.
    void ForgetOldFragments();

private:
    void SendPiece(PacketMode p_mode, const Packet& p_packet);
    void SendInFragments(PacketMode p_mode, const Packet& p_packet, int32_t p_maxSize);

    std::shared_ptr<IPeer> m_peerImplementation;
    std::shared_ptr<NetworkStatsCounters> m_statistics;
    std::atomic<uint32_t> m_packetIdToSend = 0;  ///< the last one used
    std::mutex m_fragmentsLock;
    FragmentedPacketsList m_fragmentedPacketsList;  // guarded
};

}
