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
    return uint64_t{p_holderId} << 32 | static_cast<uint32_t>(p_peer.Id());
}

static void SetClientType(NetworkEntity& p_entity, EClientType p_type) {
    p_entity.Set<ClientTypeBot>(p_type == EClientType::Bot);
    p_entity.Set<ClientTypeClient>(IsPlayer(p_type));
    p_entity.Set<ClientTypeRelay>(p_type == EClientType::Relay);
    p_entity.Set<ClientTypeServer>(p_type == EClientType::Server);
}

bool HasUser(Contexts& p_role, uint16_t p_clientId) {
    if (p_role.IsRelay()) return p_role.game.Find<Indices::PlayerByClient>(p_clientId);
    const NetworkEntity* client = p_role.network.Find<Indices::NetworkClientId>(p_clientId);
    return client && client->Has<Users::UniqueUserRef>();
}

EntityConnection::EntityConnection(Contexts& p_role, uint32_t p_holderId)
    : m_role(p_role), m_ids(p_role.State<UniqueClientIdGenerator>()), m_holderId(p_holderId) {}

void EntityConnection::NewConnection(const std::shared_ptr<Peer>& p_peer) {
    const uint64_t peerId = GetUniquePeerId(m_holderId, *p_peer);
    if (m_role.network.Find<Indices::NetworkPeer>(peerId))
        return JDebug::Log("Peer id:[" + std::to_string(peerId) + "] already exists");
    if (p_peer->ClientType() == EClientType::Server) return Accept(p_peer, SERVER_ID);
    if (p_peer->ClientType() == EClientType::Relay && m_role.IsRelay()) {
        JDebug::LogError("A relay cannot stand behind a relay: give it the address and port of the server");
        return p_peer->Disconnect();
    }
    m_waiting.push_back(p_peer);
    Update();
}

void EntityConnection::Update() {
    const double now = m_role.State<NetworkSetup>().Now();
    std::erase_if(m_strangers, [this](const Stranger& p_one) { return HasUser(m_role, p_one.ClientId); });
    while (!m_leftLately.empty() && m_leftLately.front().IdRestsUntil <= now) m_leftLately.pop_front();
    for (size_t i = 0; i < m_waiting.size() && m_ids.HasFreeId(now);) {
        const std::shared_ptr<Peer> peer = m_waiting[i];
        if (!MayTakePlace(*peer, now)) {
            ++i;
            continue;
        }
        m_waiting.erase(m_waiting.begin() + static_cast<ptrdiff_t>(i));
        const uint16_t clientId = *m_ids.TryGetUniqueClientID(now);
        Accept(peer, clientId);
        if (IsPlayer(peer->ClientType())) m_strangers.push_back({peer, clientId, now});
    }
    MakeRoom(now);
}

void EntityConnection::Accept(const std::shared_ptr<Peer>& p_peer, uint16_t p_clientId) {
    // After a stall an id may already be reused in the tick in which its owner left.
    if (NetworkEntity* leaver = m_role.network.Find<Indices::NetworkClientId>(p_clientId))
        m_role.network.Destroy(*leaver);
    const uint64_t peerId = GetUniquePeerId(m_holderId, *p_peer);
    NetworkEntity& peerEntity = m_role.network.CreateEntity();
    peerEntity.Add<NetworkPeer>({peerId, p_peer, m_holderId, p_clientId});
    SetClientType(peerEntity, p_peer->ClientType());
    m_role.network.CreateEntity().Add<NetworkClient>({p_clientId, peerId});
    m_role.State<InputService>().ForgetInputsOf(p_clientId);
    m_role.State<NetworkPeerResolver>().AddPeer(p_peer, p_clientId);
}

/// A full server needs relays most of all, so three of its 99 places are theirs.
size_t EntityConnection::PlacesKeptForRelays() const {
    const size_t all = m_role.IsRelay() ? 0 : m_ids.Places() / 33;
    return all - std::min(all, m_role.network.GetGroup(AllOf<NetworkPeer, ClientTypeRelay>()).size());
}

/// The last tenth of the places is shared out among the addresses. When the strangers of an address have as many places
/// as are still free, the next caller from there waits until they have logged in. So the strangers of one address can't
/// keep everybody else out, not even by calling again and again: the ids that still rest after them count too.
bool EntityConnection::MayTakePlace(const Peer& p_peer, double p_now) const {
    if (!IsPlayer(p_peer.ClientType())) return true;
    const size_t ofRelays = PlacesKeptForRelays(), freeIds = m_ids.FreeIds(p_now);
    if (freeIds <= ofRelays) return false;
    const size_t sharedPlaces = std::max<size_t>(m_ids.Places() / 10, 1), freePlaces = freeIds - ofRelays;
    const uint32_t address = p_peer.Address();
    if (address == 0 || freePlaces > sharedPlaces) return true;
    const auto isNeighbour = [&](const Stranger& p_one) { return p_one.Connection->Address() == address; };
    const auto taken = std::ranges::count_if(m_strangers, isNeighbour) +
                       std::ranges::count(m_leftLately, address, &LateStranger::Address);
    return static_cast<size_t>(taken) < freePlaces;
}

/// A client usually logs in within a second. When places are short, a client that takes much longer makes room: first
/// the oldest one of the address that has most such clients. That happens before somebody needs the place, because an
/// id rests before its next owner gets it.
void EntityConnection::MakeRoom(double p_now) {
    constexpr double SECONDS_TO_LOG_IN = 5;
    if (!m_ids.GeneratorReady()) return;
    const size_t ofRelays = PlacesKeptForRelays(), unused = m_ids.UnusedIds(), free = m_ids.FreeIds(p_now);
    // Nobody has to leave if the ids that still rest are enough: for those who wait, and for one more caller when no
    // place is free now.
    const size_t resting = unused - free, wanted = m_waiting.size() + (free <= ofRelays ? 1 : 0);
    if (wanted <= resting) return;
    std::vector<std::shared_ptr<Peer>> slow;
    for (const Stranger& stranger : m_strangers)
        if (p_now >= stranger.Since + SECONDS_TO_LOG_IN) slow.push_back(stranger.Connection);
    const auto addressOf = [](const std::shared_ptr<Peer>& p_peer) { return p_peer->Address(); };
    if (const auto leaver = FirstOfBusiest(slow, addressOf); leaver != slow.end()) {
        JDebug::LogWarning("A client without a user makes room for another");
        (*leaver)->Disconnect();
        ConnectionClosed(**leaver);
    } else if (!m_waiting.empty() && m_waiting.size() + ofRelays > unused + m_strangers.size()) {
        // Not even all strangers together could make room for so many. An address that has a place already counts as
        // busier. Otherwise, with a hundred such addresses, the newest caller would always be refused.
        std::vector<std::shared_ptr<Peer>> callers(m_waiting.rbegin(), m_waiting.rend());
        for (const Stranger& stranger : m_strangers)
            if (const uint32_t address = stranger.Connection->Address();
                address != 0 && std::ranges::count(m_waiting, address, addressOf) > 0)
                callers.push_back(stranger.Connection);
        Refuse(*FirstOfBusiest(callers, addressOf));
    }
}

void EntityConnection::Refuse(const std::shared_ptr<Peer>& p_caller) {
    JDebug::LogError("ClientIdGenerator TryGetUniqueClientID Error with : " +
                     std::string(NameOf(p_caller->ClientType())));
    JDebug::LogWarning(
        Format("All %zu places are taken. A relay adds more: docs/hosting.md", m_ids.Places() - PlacesKeptForRelays()));
    std::erase(m_waiting, p_caller);
    p_caller->Refuse();
}

void EntityConnection::ConnectionClosed(Peer& p_peer) {
    std::erase_if(m_waiting, [&](const auto& p_waiting) { return p_waiting.get() == &p_peer; });
    const bool isStranger =
        std::erase_if(m_strangers, [&](const Stranger& p_one) { return p_one.Connection.get() == &p_peer; });
    NetworkEntity* peerEntity = m_role.network.Find<Indices::NetworkPeer>(GetUniquePeerId(m_holderId, p_peer));
    if (!peerEntity || peerEntity->Is<Destroyed>()) return;
    const uint16_t clientId = peerEntity->Get<NetworkPeer>().DefaultNetworkClientId;
    const double freeFrom =
        m_role.State<NetworkSetup>().Now() + (m_role.IsRelay() ? m_ids.REST_ON_RELAY : m_ids.REST_ON_SERVER);
    if (p_peer.Address() != 0 && isStranger) m_leftLately.push_back({p_peer.Address(), freeFrom});
    Forget(*peerEntity);
    m_ids.AddUniqueClientID(clientId, freeFrom);
    m_ids.RemoveRelayAllocatedRange(clientId);
    if (!m_role.IsRelay()) return;
    if (clientId == SERVER_ID) return StartOver();
    CreateInput<ClientDisconnected>(m_role, {clientId});
}

void EntityConnection::Forget(NetworkEntity& p_peerEntity) {
    const NetworkPeer& peer = p_peerEntity.Get<NetworkPeer>();
    m_role.State<NetworkPeerResolver>().RemovePeer(*peer.Peer);
    for (NetworkEntity& client : m_role.network.Find<Indices::NetworkClientNetworkPeerId>(peer.Id))
        client.Set<Destroyed>(true);
    p_peerEntity.Set<Destroyed>(true);
}

/// A relay that has lost its server has no ids to give. Both its endpoints end with the tick, and it starts again. A
/// server that is full, or has another version, would refuse it again at once, so then there is a pause.
void EntityConnection::StartOver() {
    const bool isRefused = !m_ids.GeneratorReady();
    m_leftLately.clear();
    m_strangers.clear();
    m_ids.Reset();
    m_role.State<NetworkPeerResolver>().OwnClientId = 0;
    m_role.State<InputService>().Clear();
    for (Entity* entity : m_role.network.Entities()) static_cast<NetworkEntity*>(entity)->Set<Destroyed>(true);
    if (!isRefused) return;
    JDebug::LogError("The server doesn't take this relay, and its log says why. The relay calls again in 3 seconds");
    m_role.network.ReplaceUnique<LastConnectionError>(
        {EConnectionErrorType::NetworkManager, m_role.State<NetworkSetup>().Now()});
    m_role.network.UniqueEntity<LastConnectionError>()->Set<Destroyed>(false);
}

void EntityConnection::Stop() {
    m_waiting.clear();
    m_strangers.clear();
    for (NetworkEntity& entity : m_role.network.GetGroup(AllOf<NetworkPeer>())) {
        if (entity.Get<NetworkPeer>().NetworkHolderEntityId != m_holderId) continue;
        entity.Get<NetworkPeer>().Peer->Disconnect();
        Forget(entity);
    }
}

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
    const std::map<uint16_t, NetworkPeerLink> links = std::exchange(m_newLinks, {});
    lock.unlock();
    for (const auto& [clientId, link] : links) {
        // The client or its relay may have left meanwhile.
        if (!m_peers->TryResolveClient(clientId)) continue;
        NetworkEntity* known = m_role.network.Find<Indices::NetworkClientId>(clientId);
        NetworkEntity& client = known ? *known : m_role.network.CreateEntity();
        client.Replace<NetworkClient>({clientId, link.PeerID});
        client.Set<IndirectConnection>(true);
        SetClientType(client, link.ClientType);
    }
}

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
