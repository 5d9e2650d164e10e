/*
 * Gives direct connections their client ids and keeps the entities that stand for them. A new peer
 * is checked, queued, and accepted as soon as an id is free for it. When it closes, its entities
 * are marked Destroyed, and its id rests in its place until Update hands it back to the generator.
 * While room is short, players without a user are put out, or the last caller in the queue is
 * refused. Clients behind a relay go another way: their first input is noted under a lock, and a
 * later Update makes their entities.
 */
#include "net/sessions/EntityConnection.h"

#include <algorithm>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/ClientIds.h"
#include "data/net/Connections.h"
#include "data/world/Users.h"
#include "net/sessions/NetworkSetup.h"
#include "net/sessions/UniqueClientIdGenerator.h"
#include "net/transport/BusiestAddress.h"

namespace Drovix::Networking {

/// A relay has two managers, and each numbers its peers by itself.
static uint64_t GetUniquePeerId(uint32_t p_holderId, const Peer& p_peer) {
    // The holder fills the upper 32 bits, the peer's number the lower ones: holder 3 and peer 5
    // give 3 * 2^32 + 5 = 12884901893. The cast keeps the sign of a negative number out of the
    // holder's half.
    return uint64_t{p_holderId} << 32 | static_cast<uint32_t>(p_peer.Id());
}

// Sets all four flags each time, so that no flag of an earlier type remains. ClientTypeClient
// follows IsPlayer, not one single type.
static void SetClientType(NetworkEntity& p_entity, EClientType p_type) {
    p_entity.Set<ClientTypeBot>(p_type == EClientType::Bot);
    p_entity.Set<ClientTypeClient>(IsPlayer(p_type));
    p_entity.Set<ClientTypeRelay>(p_type == EClientType::Relay);
    p_entity.Set<ClientTypeServer>(p_type == EClientType::Server);
}

bool HasUser(Contexts& p_role, uint16_t p_clientId) {
    if (p_role.IsRelay()) return p_role.game.Find<Indices::PlayerByClient>(p_clientId);
    const NetworkEntity* client = p_role.network.Find<Indices::NetworkClientId>(p_clientId);
    // An id without an entity counts as one without a user.
    return client && client->Has<Users::UniqueUserRef>();
}

EntityConnection::EntityConnection(Contexts& p_role, uint32_t p_holderId)
    : m_role(p_role), m_ids(p_role.State<UniqueClientIdGenerator>()), m_holderId(p_holderId) {}

// A server gets the fixed SERVER_ID and needs no place. Everybody else goes through the queue,
// even when ids are free, and the call of Update at the end then serves them at once.
void EntityConnection::NewConnection(const std::shared_ptr<Peer>& p_peer) {
    const uint64_t peerId = GetUniquePeerId(m_holderId, *p_peer);
    if (m_role.network.Find<Indices::NetworkPeer>(peerId))
        return JDebug::Log("Peer id:[" + std::to_string(peerId) + "] already exists");
    if (p_peer->ClientType() == EClientType::Server) return Accept(p_peer, SERVER_ID);
    if (p_peer->ClientType() == EClientType::Relay && m_role.IsRelay()) {
        JDebug::LogError("A relay cannot stand behind a relay: give it the address and port of the server");
        return p_peer->Disconnect();
    }
    // This must come before the caller is queued: MayHavePlace turns away an address that already
    // waits, and would otherwise count the caller itself.
    if (!MayHavePlace(*p_peer)) return Refuse(p_peer);
    m_waiting.push_back(p_peer);
    Update();
}

// The order matters. Rested ids go back first, so that waiting callers can get them in the same
// run, and MakeRoom then judges only those who still wait.
void EntityConnection::Update() {
    const double now = m_role.State<NetworkSetup>().Now();
    // FreeFrom is infinite while the connection lasts, so only closed ones end here. A client that
    // left a server at 100 frees its id in the first run from 100.5 on.
    std::erase_if(m_places, [&](const Place& p_place) {
        if (p_place.FreeFrom > now) return false;
        m_ids.AddUniqueClientID(p_place.ClientId);
        return true;
    });
    // Callers are served from the front, but one who must wait doesn't hold up the others: when
    // only the ids kept for relays are left, a player stays in the queue and a relay behind it
    // gets in.
    std::erase_if(m_waiting, [&](const std::shared_ptr<Peer>& p_peer) {
        if (IsPlayer(p_peer->ClientType()) ? FreePlaces() == 0 : m_ids.FreeIds() == 0) return false;
        // The id is there, because FreePlaces is never more than FreeIds, and one of them was just
        // found above zero.
        const uint16_t clientId = *m_ids.TryGetUniqueClientID();
        // Appending keeps the oldest place first, and MakeRoom relies on that order.
        m_places.push_back({p_peer, clientId, now});
        Accept(p_peer, clientId);
        return true;
    });
    MakeRoom();
}

void EntityConnection::Accept(const std::shared_ptr<Peer>& p_peer, uint16_t p_clientId) {
    // After a stall an id may already be reused in the tick in which its owner left.
    if (NetworkEntity* leaver = m_role.network.Find<Indices::NetworkClientId>(p_clientId))
        m_role.network.Destroy(*leaver);
    const uint64_t peerId = GetUniquePeerId(m_holderId, *p_peer);
    NetworkEntity& peerEntity = m_role.network.CreateEntity();
    peerEntity.Add<NetworkPeer>({peerId, p_peer, m_holderId, p_clientId});
    SetClientType(peerEntity, p_peer->ClientType());
    // Client and peer are separate entities joined by the peer id, because one relay connection
    // can carry many clients. The type flags of this one come later, from NetworkClientTypeSetter.
    m_role.network.CreateEntity().Add<NetworkClient>({p_clientId, peerId});
    // Ids are reused, and inputs of an earlier owner must not pass for those of the new one.
    m_role.State<InputService>().ForgetInputsOf(p_clientId);
    m_role.State<NetworkPeerResolver>().AddPeer(p_peer, p_clientId);
}

/// For players. A full server needs relays most of all, so three of its 99 places are theirs.
size_t EntityConnection::FreePlaces() const {
    const auto isRelay = [](const Place& p_place) { return !IsPlayer(p_place.Connection->ClientType()); };
    // With 99 places, 99 / 33 = 3 are for relays. If one relay is connected, 2 stay kept, so 10
    // free ids mean 8 for players. A relay keeps none, since it accepts no relays.
    const size_t ofRelays = m_role.IsRelay() ? 0 : m_ids.Places() / 33;
    const size_t kept = ofRelays - std::min<size_t>(ofRelays, std::ranges::count_if(m_places, isRelay));
    // Both minimums keep the unsigned differences from wrapping: with 2 places kept and 1 id free,
    // the result is 0.
    return m_ids.FreeIds() - std::min(m_ids.FreeIds(), kept);
}

// A resting place counts without a look at HasUser, because its client has gone. MayHavePlace
// needs that to turn away an address whose last connection has only just closed.
bool EntityConnection::IsWithoutUser(const Place& p_place) const {
    return IsPlayer(p_place.Connection->ClientType()) && (p_place.IsResting() || !HasUser(m_role, p_place.ClientId));
}

/// A client usually logs in within a second.
bool EntityConnection::IsSlow(const Place& p_place) const {
    // Since is the time of acceptance, so a client accepted at 100 is slow from 105 on. Resting
    // places are left out, as they have nothing left to close.
    constexpr double SECONDS_TO_LOG_IN = 5;
    return IsWithoutUser(p_place) && !p_place.IsResting() &&
           m_role.State<NetworkSetup>().Now() >= p_place.Since + SECONDS_TO_LOG_IN;
}

/// An address gets none of the last tenth of the places while it has a client without a login, an id that rests, or as
/// many places as are free. Otherwise, one person could keep everybody else out: with silent connections, by calling
/// again and again, or with a hundred accounts.
bool EntityConnection::MayHavePlace(const Peer& p_caller) const {
    const uint32_t address = p_caller.Address();
    const size_t free = FreePlaces();
    // With 99 places, the limits start when 9 or fewer are free for players. The lower bound of 1
    // keeps them working where there are fewer than 10 places.
    const bool isLastTenth = free <= std::max<size_t>(m_ids.Places() / 10, 1);
    if (!isLastTenth || address == 0 || !IsPlayer(p_caller.ClientType())) return true;
    size_t taken = 0;
    for (const Place& place : m_places) {
        if (place.Connection->Address() != address) continue;
        if (IsWithoutUser(place)) return false;
        ++taken;
    }
    // With 5 places free, an address that has 4 may get another, but one that has 5 may not. An
    // address without any may queue even when nothing is free, so that MakeRoom can find it a
    // place.
    return std::ranges::count(m_waiting, address, &Peer::Address) == 0 && (taken == 0 || taken < free);
}

/// When no place is free, slow clients leave: first the oldest one of the address that has most of them. That happens
/// before somebody needs the place, because an id rests before its next owner gets it.
void EntityConnection::MakeRoom() {
    const size_t resting = std::ranges::count_if(m_places, &Place::IsResting);
    // Resting ids count as room to come, and the aim is one more than there are callers. With
    // nobody waiting and nothing free or resting, 0 > 0 fails and a slow client leaves in advance.
    // Without a ready generator, putting somebody out would gain nothing.
    if (!m_ids.GeneratorReady() || FreePlaces() + resting > m_waiting.size()) return;
    std::vector<Place*> slow;
    size_t withoutUser = 0;
    for (Place& place : m_places) {
        withoutUser += IsWithoutUser(place);
        if (IsSlow(place)) slow.push_back(&place);
    }
    // If nobody is slow, the last caller is refused, but only when more are waiting than there are
    // places without a user, since those may still come free: 3 callers and 2 such places mean one
    // refusal, 2 and 2 none.
    const auto leaver = FirstOfBusiest(slow, [](const Place* p_place) { return p_place->Connection->Address(); });
    if (leaver != slow.end())
        PutOut(**leaver);
    else if (m_waiting.size() > withoutUser)
        Refuse(m_waiting.back());
}

// Calls ConnectionClosed itself, so that the id starts to rest at once. That changes the place but
// removes none, so loops over m_places and pointers into it stay valid.
void EntityConnection::PutOut(Place& p_place) {
    JDebug::LogWarning("A client without a user makes room for another");
    p_place.Connection->Disconnect();
    ConnectionClosed(*p_place.Connection);
}

// Takes the pointer by value, because MakeRoom passes an element of m_waiting, which is erased
// here before the last use.
void EntityConnection::Refuse(std::shared_ptr<Peer> p_caller) {
    const size_t free = FreePlaces();
    if (free == 0)
        JDebug::LogError("ClientIdGenerator TryGetUniqueClientID Error with : " +
                         std::string(NameOf(p_caller->ClientType())));
    const auto addressOf = [](const Place& p_place) { return p_place.Connection->Address(); };
    for (Place& place : m_places)  // so the next caller of this address may come in
        if (addressOf(place) == p_caller->Address() && IsSlow(place)) PutOut(place);
    std::string most;
    if (const auto busiest = FirstOfBusiest(m_places, addressOf); busiest != m_places.end())
        most = Format(", and %s has %d", busiest->Connection->AddressText().c_str(),
                      static_cast<int>(std::ranges::count(m_places, addressOf(*busiest), addressOf)));
    JDebug::LogWarning(
        Format("No place for a caller from %s: of %zu places, %zu are free%s. A relay adds more: "
               "docs/hosting.md",
               p_caller->AddressText().c_str(), m_ids.Places(), free, most.c_str()));
    // Finds nothing when NewConnection refuses, because that caller was never queued.
    std::erase(m_waiting, p_caller);
    p_caller->Refuse();
}

void EntityConnection::ConnectionClosed(Peer& p_peer) {
    // A caller who still waits has neither entity nor place, so leaving the queue is all there is
    // to do.
    std::erase_if(m_waiting, [&](const auto& p_waiting) { return p_waiting.get() == &p_peer; });
    NetworkEntity* peerEntity = m_role.network.Find<Indices::NetworkPeer>(GetUniquePeerId(m_holderId, p_peer));
    // Destroyed means that the peer has been dealt with, for example by PutOut. A second pass
    // would start its rest anew and report the client twice.
    if (!peerEntity || peerEntity->Is<Destroyed>()) return;
    const uint16_t clientId = peerEntity->Get<NetworkPeer>().DefaultNetworkClientId;
    for (Place& place : m_places)
        if (place.Connection.get() == &p_peer)
            place.FreeFrom = m_role.State<NetworkSetup>().Now() + (m_role.IsRelay() ? REST_ON_RELAY : REST_ON_SERVER);
    Forget(*peerEntity);
    m_ids.RemoveRelayAllocatedRange(clientId);
    if (!m_role.IsRelay()) return;
    // Without its server, a relay ends as a whole. The loss of a client is only reported, and
    // ClientBehindRelayDisconnected handles that on the server.
    if (clientId == SERVER_ID) return StartOver();
    CreateInput<ClientDisconnected>(m_role, {clientId});
}

void EntityConnection::Forget(NetworkEntity& p_peerEntity) {
    const NetworkPeer& peer = p_peerEntity.Get<NetworkPeer>();
    m_role.State<NetworkPeerResolver>().RemovePeer(*peer.Peer);
    // Behind a relay's connection there can be many clients, and they all go with it.
    for (NetworkEntity& client : m_role.network.Find<Indices::NetworkClientNetworkPeerId>(peer.Id))
        client.Set<Destroyed>(true);
    p_peerEntity.Set<Destroyed>(true);
}

/// A relay that has lost its server has no ids to give. Both its endpoints end with the tick, and it starts again. A
/// server that is full, or has another version, would refuse it again at once, so then there is a pause.
void EntityConnection::StartOver() {
    // Must be read before Reset. A relay that has no ids when the connection ends counts as
    // refused, while one that had them may call again without a pause.
    const bool isRefused = !m_ids.GeneratorReady();
    m_ids.Reset();
    m_role.State<NetworkPeerResolver>().OwnClientId = 0;
    m_role.State<InputService>().Clear();
    for (Entity* entity : m_role.network.Entities()) static_cast<NetworkEntity*>(entity)->Set<Destroyed>(true);
    if (!isRefused) return;
    JDebug::LogError("The server doesn't take this relay, and its log says why. The relay calls again in 3 seconds");
    m_role.network.ReplaceUnique<LastConnectionError>(
        {EConnectionErrorType::NetworkManager, m_role.State<NetworkSetup>().Now()});
    // The loop above has marked all entities, perhaps also the one that holds this error. It must
    // outlast the tick, because NetworkManagerCreator measures the pause by it.
    m_role.network.UniqueEntity<LastConnectionError>()->Set<Destroyed>(false);
}

void EntityConnection::Stop() {
    m_waiting.clear();
    m_places.clear();
    // A relay's two managers share one network context, so each ends only the peers of its own
    // holder.
    for (NetworkEntity& entity : m_role.network.GetGroup(AllOf<NetworkPeer>())) {
        if (entity.Get<NetworkPeer>().NetworkHolderEntityId != m_holderId) continue;
        entity.Get<NetworkPeer>().Peer->Disconnect();
        Forget(entity);
    }
}

// Only what a relay passes on for somebody else introduces a client. The entity is not made here:
// the link is noted under the lock, and a later one for the same id replaces it.
void IndirectEntityConnection::Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos, std::span<const uint8_t>) {
    if (p_peer.ClientType() != EClientType::Relay || p_origin.Type == EClientType::Relay) return;
    if (!m_peers->AddOrUpdateClient(p_origin.ClientId, p_peer)) return;
    m_inputs->ForgetInputsOf(p_origin.ClientId);
    const std::lock_guard lock(m_lock);
    m_newLinks[p_origin.ClientId] = {GetUniquePeerId(m_holderId, p_peer), p_origin.Type};
}

void IndirectEntityConnection::Update() {
    m_peers->ForgetLeavers(m_role.State<NetworkSetup>().Now());
    std::unique_lock lock(m_lock);
    // Takes the whole map and leaves an empty one, so that the lock is free again before the
    // slower work on entities starts.
    const std::map<uint16_t, NetworkPeerLink> links = std::exchange(m_newLinks, {});
    lock.unlock();
    for (const auto& [clientId, link] : links) {
        // The client or its relay may have left meanwhile.
        if (!m_peers->TryResolveClient(clientId)) continue;
        // A known id keeps its entity and only gets the new peer, for instance when the client now
        // comes through another relay.
        NetworkEntity* known = m_role.network.Find<Indices::NetworkClientId>(clientId);
        NetworkEntity& client = known ? *known : m_role.network.CreateEntity();
        client.Replace<NetworkClient>({clientId, link.PeerID});
        client.Set<IndirectConnection>(true);
        SetClientType(client, link.ClientType);
    }
}

// Completes the clients that Accept made without a type. A flag takes the entity out of the
// filter, and one whose peer isn't found is tried again in a later run.
struct NetworkClientTypeSetter : DrovSystem {
    static constexpr auto Whom =
        AllOf<NetworkClient>().NoneOf<ClientTypeClient, ClientTypeBot, ClientTypeRelay, ClientTypeServer>();

    void Update(NetworkEntity& p_client) {
        if (p_client.Is<IndirectConnection>()) return p_client.Set<ClientTypeClient>(true);
        if (const auto* peer = Network().Find<Indices::NetworkPeer>(p_client.Get<NetworkClient>().NetworkPeerId))
            SetClientType(p_client, peer->Get<NetworkPeer>().Peer->ClientType());
    }
};

}

SCHEDULED(Networking::NetworkClientTypeSetter)
