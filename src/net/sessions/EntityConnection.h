// The rest of the game knows connections as entities of the Network context: one with `NetworkPeer` for each direct
// connection, one with `NetworkClient` for each client id, also for those behind a relay.
#pragma once
#include <cmath>
#include <deque>
#include <limits>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "net/inputs/InputPlugins.h"

namespace Drovix::Networking {

class UniqueClientIdGenerator;

/// True when the client has logged in. A relay doesn't see logins, but it sees the client's player.
bool HasUser(Contexts& p_role, uint16_t p_clientId);

/// Closes a client's connection, or asks its relay to. The entity stays until that has happened.
void Disconnect(Contexts& p_server, const NetworkEntity& p_client, const std::string& p_why, const std::string& p_user);

/// The first plugin of every manager. The holder is the id of the entity that holds the manager.
class EntityConnection final : public Plugin {
public:
    /// For so many seconds, the id of a client that has left is not given to anybody: by then all roles have heard that
    /// its owner has left.
    static constexpr double REST_ON_SERVER = 0.5, REST_ON_RELAY = 5;

    EntityConnection(Contexts& p_role, uint32_t p_holderId);

private:
    /// A client's place on this server or relay, until its id may have another owner.
    struct Place {
        std::shared_ptr<Peer> Connection;
        uint16_t ClientId;
        double Since;
        double FreeFrom = std::numeric_limits<double>::infinity();

        bool IsResting() const { return std::isfinite(FreeFrom); }
    };

    void NewConnection(const std::shared_ptr<Peer>& p_peer) override;
    void ConnectionClosed(Peer& p_peer) override;
    void Update() override;
    void Stop() override;

    size_t FreePlaces() const;
    bool IsWithoutUser(const Place& p_place) const;
    bool IsSlow(const Place& p_place) const;
    bool MayHavePlace(const Peer& p_caller) const;
    void Accept(const std::shared_ptr<Peer>& p_peer, uint16_t p_clientId);
    void MakeRoom();
    void PutOut(Place& p_place);
    void Refuse(std::shared_ptr<Peer> p_caller);
    void Forget(NetworkEntity& p_peerEntity);
    void StartOver();

    Contexts& m_role;
    UniqueClientIdGenerator& m_ids;
    const uint32_t m_holderId;
    std::vector<Place> m_places;                  // the oldest first
    std::deque<std::shared_ptr<Peer>> m_waiting;  // for a place
};

/// A server learns of a client behind a relay from its first input.
class IndirectEntityConnection final : public AInputPlugin {
public:
    IndirectEntityConnection(Contexts& p_role, uint32_t p_holderId)
        : AInputPlugin(p_role), m_role(p_role), m_holderId(p_holderId) {}

private:
    struct NetworkPeerLink {
        uint64_t PeerID;
        EClientType ClientType;
    };

    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
    void Update() override;

    Contexts& m_role;
    const uint32_t m_holderId;
    std::mutex m_lock;
    std::map<uint16_t, NetworkPeerLink> m_newLinks;  // by client id, under the lock
};

}
