// The routing table of a role: which connection carries which client id, and for whom a connection may speak.
#pragma once
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "net/transport/Peer.h"

namespace Drovix::Networking {

/// Both ends included; zeros for none.
struct ClientIdRange {
    uint16_t Min = 0;
    uint16_t Max = 0;

    bool Contains(uint16_t p_id) const { return p_id != 0 && p_id >= Min && p_id <= Max; }
    friend bool operator==(ClientIdRange, ClientIdRange) = default;
};

/// Who made an input: not the relay that brought it.
struct InputOrigin {
    uint16_t ClientId;
    EClientType Type;
};

/// `Contexts::NetworkPeerResolver`. Any thread.
class NetworkPeerResolver {
public:
    /// With the id of the peer itself. A server is up, everybody else is down.
    void AddPeer(std::shared_ptr<Peer> p_peer, uint16_t p_clientId);
    /// With all clients behind it. Nothing happens for an unknown one.
    void RemovePeer(const Peer& p_peer);
    /// From now on that relay may speak for these ids.
    void Lend(uint16_t p_relayId, ClientIdRange p_range);

    /// A client behind a relay. False when that is nothing new, and when either has left.
    bool AddOrUpdateClient(uint16_t p_clientId, const Peer& p_relay);
    /// Inputs in that name are ignored until then: those still under way must not bring the leaver back.
    void RemoveClient(uint16_t p_clientId, double p_ignoredUntil);
    void ForgetLeavers(double p_now);

    /// The client's own connection or that of its relay; null when there is none.
    std::shared_ptr<Peer> TryResolveClient(uint16_t p_clientId) const;
    /// Whether that id has ever led to somebody. Who has left is still sent answers: his last inputs come after him.
    bool HasKnownClient(uint16_t p_clientId) const;
    /// A role's own inputs go up, or down where nobody is up; forwarded ones go to the side that they didn't come from.
    void GetPeersForMulticast(uint16_t p_source, std::vector<std::shared_ptr<Peer>>& p_peers) const;
    /// What a header claims counts only from a relay, and only for the ids lent to it. None: drop the input.
    std::optional<InputOrigin> OriginOf(const Peer& p_peer, const PacketInfos& p_header) const;

    /// A relay's `MyClientId`, for the transport's thread.
    std::atomic<uint16_t> OwnClientId = 0;

private:
    struct Link {
        std::shared_ptr<Peer> Connection;
        uint16_t ClientId;
        ClientIdRange Lent = {};
    };

    mutable std::mutex m_lock;
    std::unordered_map<const Peer*, Link> m_links;
    std::map<uint16_t, Link*> m_byClient;
    std::map<uint16_t, double> m_leavers;
    std::set<uint16_t> m_known;  ///< with all who have left
};

}
