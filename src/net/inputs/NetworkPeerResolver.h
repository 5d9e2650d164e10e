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

#include "core/types/InputContract.h"
#include "engine/InputSeal.h"
#include "net/transport/Peer.h"

namespace Drovix::Networking {

/// Both ends included; zeros for none.
struct ClientIdRange {
    uint16_t Min = 0;
    uint16_t Max = 0;

    bool Contains(uint16_t p_id) const { return p_id != 0 && p_id >= Min && p_id <= Max; }
    friend bool operator==(ClientIdRange, ClientIdRange) = default;
};

/// The client that made an input, not the relay that passed it on.
struct InputOrigin {
    uint16_t ClientId;
    EClientType Type;
    ESender Rights;                            ///< may send what is taken from any of these
    std::optional<Engine::SealKey> Seal = {};  ///< the client's inputs must have it
    float RoundTrip = 0;  ///< seconds to the client and back, as the transports measure it; 0: unknown

    bool IsClient() const { return Overlap(Rights, ESender::AnyClient); }
};

/// State of a role. Any thread.
class NetworkPeerResolver {
public:
    /// p_clientId is the peer's own id. A server is "up", all others are "down".
    void AddPeer(std::shared_ptr<Peer> p_peer, uint16_t p_clientId);
    /// Removes the peer and all clients behind it. Does nothing for an unknown peer.
    void RemovePeer(const Peer& p_peer);
    /// From now on that relay may speak for these ids.
    void Lend(uint16_t p_relayId, ClientIdRange p_range);

    /// Adds a client behind a relay. False when it is known already, and when the client or the relay has left.
    bool AddOrUpdateClient(uint16_t p_clientId, const Peer& p_relay);
    /// Inputs of that client are ignored until p_ignoredUntil: inputs that are still on their way must not add the
    /// client again.
    void RemoveClient(uint16_t p_clientId, double p_ignoredUntil);
    void ForgetLeavers(double p_now);
    /// The client has these rights until it leaves. Each client is a `Stranger` at first. An unknown one is ignored.
    void SetRights(uint16_t p_clientId, ESender p_rights);
    /// From now on that client must seal its inputs.
    void SetSeal(uint16_t p_clientId, const Engine::SealKey& p_key);
    /// That relay says how many seconds a message takes to its client and back. Ignored for clients of others.
    void SetRoundTrip(uint16_t p_clientId, uint16_t p_relayId, float p_seconds);
    /// From now on a client seals its own inputs. None: it doesn't.
    void SealOwnInputs(std::optional<Engine::SealKey> p_key);
    std::optional<Engine::SealKey> OwnSeal() const;

    /// The client's own connection or that of its relay; null when there is none.
    std::shared_ptr<Peer> TryResolveClient(uint16_t p_clientId) const;
    /// True when a client ever had this id. A client that has left still gets answers, because its last inputs arrive
    /// after it has gone.
    bool HasKnownClient(uint16_t p_clientId) const;
    /// A role's own inputs go up, or down if nobody is up. Forwarded inputs go to the side from which they didn't come.
    void GetPeersForMulticast(uint16_t p_source, std::vector<std::shared_ptr<Peer>>& p_peers) const;
    /// Believes the source in the header only when it comes from a relay, and only for ids that were lent to that
    /// relay. None when the input must be dropped.
    std::optional<InputOrigin> OriginOf(const Peer& p_peer, const PacketInfos& p_header) const;

    /// A relay's `MyClientId`, for the transport's thread.
    std::atomic<uint16_t> OwnClientId = 0;

private:
    struct Link {
        std::shared_ptr<Peer> Connection;
        uint16_t ClientId;
        ClientIdRange Lent = {};
    };

    struct Route {
        Link* Way = nullptr;
        ESender Rights = ESender::Stranger;
        std::optional<Engine::SealKey> Seal = {};
        float FromRelay = 0;  ///< seconds from its relay to the client and back; 0: unknown
    };
    InputOrigin Describe(uint16_t p_clientId, EClientType p_type) const;

    mutable std::mutex m_lock;
    std::unordered_map<const Peer*, Link> m_links;
    std::unordered_map<uint16_t, Route> m_byClient;
    std::map<uint16_t, double> m_leavers;
    std::set<uint16_t> m_known;  ///< client ids, also of clients that have left
    std::optional<Engine::SealKey> m_ownSeal;
};

}
