/*
 * Keeps two tables under one lock: links by connection, and routes by client id. The clients
 * behind a relay have routes that point at the relay's link, and the link's own id tells which
 * client sits directly at the connection. Rights, seal and round trip belong to the route, so they
 * go when the client is removed. OriginOf reads both tables to decide in whose name a received
 * input counts.
 */
#include "net/inputs/NetworkPeerResolver.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "data/net/ClientIds.h"

namespace Drovix::Networking {

void NetworkPeerResolver::AddPeer(std::shared_ptr<Peer> p_peer, uint16_t p_clientId) {
    JDebug::Log(Format("Add link (ClientID=%d)", p_clientId));
    const std::lock_guard lock(m_lock);
    m_known.insert(p_clientId);
    // The route points into m_links, which works because an unordered_map doesn't move its
    // elements when it grows. The whole Route is replaced, so an id that is used again starts as a
    // Stranger without a seal.
    m_byClient[p_clientId] = {&m_links.emplace(p_peer.get(), Link{p_peer, p_clientId}).first->second};
}

void NetworkPeerResolver::RemovePeer(const Peer& p_peer) {
    const std::lock_guard lock(m_lock);
    // Routes go before the link: this test reads the link through Way, and a route left behind
    // would point at freed memory.
    std::erase_if(m_byClient, [&](const auto& p_entry) { return p_entry.second.Way->Connection.get() == &p_peer; });
    m_links.erase(&p_peer);
}

void NetworkPeerResolver::Lend(uint16_t p_relayId, ClientIdRange p_range) {
    const std::lock_guard lock(m_lock);
    if (const auto relay = m_byClient.find(p_relayId); relay != m_byClient.end()) relay->second.Way->Lent = p_range;
}

bool NetworkPeerResolver::AddOrUpdateClient(uint16_t p_clientId, const Peer& p_relay) {
    const std::lock_guard lock(m_lock);
    const auto relay = m_links.find(&p_relay);
    if (relay == m_links.end() || m_leavers.contains(p_clientId)) return false;
    m_known.insert(p_clientId);
    // A client that moves to another relay only gets a new Way, keeps its rights and seal, and
    // counts as added.
    const Link* previous = std::exchange(m_byClient[p_clientId].Way, &relay->second);
    if (previous == &relay->second) return false;
    if (previous) JDebug::Log(Format("Update link for client already registered (ClientID=%d)", p_clientId));
    JDebug::Log(Format("Add link (ClientID=%d)", p_clientId));
    return true;
}

void NetworkPeerResolver::RemoveClient(uint16_t p_clientId, double p_ignoredUntil) {
    const std::lock_guard lock(m_lock);
    m_byClient.erase(p_clientId);
    m_leavers[p_clientId] = p_ignoredUntil;
}

void NetworkPeerResolver::ForgetLeavers(double p_now) {
    const std::lock_guard lock(m_lock);
    // The other methods only ask whether an id is in m_leavers, not for its time, so a leaver
    // stays ignored until this call removes it.
    std::erase_if(m_leavers, [&](const auto& p_leaver) { return p_leaver.second <= p_now; });
}

std::shared_ptr<Peer> NetworkPeerResolver::TryResolveClient(uint16_t p_clientId) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_byClient.find(p_clientId);
    return found == m_byClient.end() ? nullptr : found->second.Way->Connection;
}

bool NetworkPeerResolver::HasKnownClient(uint16_t p_clientId) const {
    const std::lock_guard lock(m_lock);
    return m_known.contains(p_clientId);
}

void NetworkPeerResolver::GetPeersForMulticast(uint16_t p_source, std::vector<std::shared_ptr<Peer>>& p_peers) const {
    p_peers.clear();
    const std::lock_guard lock(m_lock);
    const bool isOwn = p_source == PacketInfos::SOURCE_DIRECT;
    if (!isOwn && !m_byClient.contains(p_source)) return;
    const bool goesUp = isOwn ? m_byClient.contains(SERVER_ID) : p_source != SERVER_ID;
    // Clients behind a relay are skipped, because their id isn't that of the link. So a relay with
    // clients 100 and 101 behind it gets the input once, not three times.
    for (const auto& [id, route] : m_byClient)
        if (id == route.Way->ClientId && (id == SERVER_ID) == goesUp) p_peers.push_back(route.Way->Connection);
}

void NetworkPeerResolver::SetRights(uint16_t p_clientId, ESender p_rights) {
    const std::lock_guard lock(m_lock);
    const auto client = m_byClient.find(p_clientId);
    if (client == m_byClient.end()) return;
    Route& route = client->second;
    // Behind a relay the connection is the relay's, so a client's login must not count for it.
    // LoggedIn runs under m_lock and must not call back into this class.
    if (std::exchange(route.Rights, p_rights) == ESender::Stranger && route.Way->ClientId == p_clientId)
        route.Way->Connection->LoggedIn();
}

void NetworkPeerResolver::SetSeal(uint16_t p_clientId, const Engine::SealKey& p_key) {
    const std::lock_guard lock(m_lock);
    if (const auto client = m_byClient.find(p_clientId); client != m_byClient.end()) client->second.Seal = p_key;
}

void NetworkPeerResolver::SetRoundTrip(uint16_t p_clientId, uint16_t p_relayId, float p_seconds) {
    const std::lock_guard lock(m_lock);
    const auto client = m_byClient.find(p_clientId);
    if (client != m_byClient.end() && client->second.Way->ClientId == p_relayId) client->second.FromRelay = p_seconds;
}

void NetworkPeerResolver::SealOwnInputs(std::optional<Engine::SealKey> p_key) {
    const std::lock_guard lock(m_lock);
    m_ownSeal = p_key;
}

std::optional<Engine::SealKey> NetworkPeerResolver::OwnSeal() const {
    const std::lock_guard lock(m_lock);
    return m_ownSeal;
}

// The caller must hold m_lock, which can't be locked twice.
InputOrigin NetworkPeerResolver::Describe(uint16_t p_clientId, EClientType p_type) const {
    if (p_type == EClientType::Server) return {p_clientId, p_type, ESender::Server};
    if (p_type == EClientType::Relay) return {p_clientId, p_type, ESender::Relay};
    const auto client = m_byClient.find(p_clientId);
    if (client == m_byClient.end()) return {p_clientId, p_type, ESender::Stranger};
    const Route& route = client->second;
    const float toPeer = route.Way->Connection->RoundTrip();
    const bool isDirect = route.Way->ClientId == p_clientId;
    // With 0.03 s to the relay and 0.05 s from there to the client, this gives 0.08. While the
    // relay's part is unknown, the sum would be too short, so the result is 0.
    const float roundTrip = isDirect ? toPeer : route.FromRelay > 0 ? toPeer + route.FromRelay : 0;
    return {p_clientId, p_type, route.Rights, route.Seal, roundTrip};
}

std::optional<InputOrigin> NetworkPeerResolver::OriginOf(const Peer& p_peer, const PacketInfos& p_header) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_links.find(&p_peer);
    if (found == m_links.end()) return std::nullopt;
    const Link& link = found->second;
    const EClientType type = p_peer.ClientType();
    const uint16_t claimed = p_header.SourceId;
    if (IsPlayer(type) || claimed == PacketInfos::SOURCE_DIRECT || claimed == link.ClientId)
        return Describe(link.ClientId, type);
    // With 100 to 199 lent, a relay that names 250 gets none. A lent id without a route passes,
    // but as a Stranger.
    if (!link.Lent.Contains(claimed) || m_leavers.contains(claimed)) return std::nullopt;
    // Any value other than Bot means Client, so a header can't gain the rights of a server or
    // relay.
    const bool isBot = p_header.UserData == static_cast<uint8_t>(EClientType::Bot);
    return Describe(claimed, isBot ? EClientType::Bot : EClientType::Client);
}

}
