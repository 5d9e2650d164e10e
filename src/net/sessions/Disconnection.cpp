// Closes connections that may not stay, and tells a server when a client behind a relay has left.
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
#include "data/world/Users.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/EntityConnection.h"
#include "net/sessions/NetworkSetup.h"
#include "net/sessions/UniqueClientIdGenerator.h"

namespace Drovix::Networking {

// The client's peer id leads to the entity of a direct connection. For a client behind a relay,
// that is the relay's own connection. Closing it would cut off all clients of that relay, so only
// an order goes out.
void Disconnect(Contexts& p_server, const NetworkEntity& p_client, const std::string& p_why,
                const std::string& p_user) {
    const auto [clientId, peerId] = p_client.Get<NetworkClient>();
    const NetworkEntity* peerEntity = p_server.network.Find<Indices::NetworkPeer>(peerId);
    if (!peerEntity) return;
    const NetworkPeer& peer = peerEntity->Get<NetworkPeer>();
    const std::string who = "(UserID=" + p_user + ", ClientID=" + std::to_string(clientId);
    if (p_client.Is<IndirectConnection>()) {
        JDebug::Log(p_why + ", Send ForceClientDisconnection to a relay " + who +
                    ", RelayID=" + std::to_string(peer.DefaultNetworkClientId) + ")");
        // The payload names the client to close. The last argument is the id that the relay itself
        // got in EntityConnection::Accept.
        CreateInput<ForceClientDisconnection>(p_server, {clientId}, peer.DefaultNetworkClientId);
    } else {
        JDebug::Log(p_why + ", Disconnect peer " + who + ", PeerID=" + std::to_string(peerId) + ")");
        // No entity is marked here. EntityConnection::ConnectionClosed does that for the peer and
        // its clients.
        peer.Peer->Disconnect();
    }
}

struct WhitelistUserDisconnector : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkClient, Users::UniqueUserRef>().NoneOf<Destroyed>();

    void Update(NetworkEntity& p_client) {
        // Static, so that both sides of the choice below are lasting strings and a reference can
        // bind to either without a copy.
        static const std::string NOBODY;
        const Text& id = p_client.Get<Users::UniqueUserRef>().UserID;
        const std::string& user = id ? *id : NOBODY;
        if (!Role().State<NetworkSetup>().HasAuthority(Role(), user))
            Disconnect(Role(), p_client, "User not found in whitelist", user);
    }
};

/// Closes connections whose user never logs in. They would fill the server, and could watch the game. A relay does the
/// same for its own clients, because the server doesn't know clients that have never sent anything.
struct AnonymousClientDisconnector : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkClient, ClientTypeClient>().NoneOf<Users::UniqueUserRef, Destroyed>();

    void Update(NetworkEntity& p_client) {
        constexpr double SECONDS_TO_NEXT_TRY = 1;
        // A relay sees no logins, so Whom can't leave out its clients with a user, and HasUser
        // looks for their player instead. Without a deadline, a client that loses its user later
        // gets the full time again.
        if (HasUser(Role(), p_client.Get<NetworkClient>().Id)) return p_client.TryRemove<LoginDeadline>();
        const auto& setup = Role().State<NetworkSetup>();
        const auto* deadline = p_client.TryGet<LoginDeadline>();
        // The first run only sets the deadline. With LoginSeconds = 10 and a first run at 100, the
        // client is closed in the first run from 110 on.
        if (!deadline) return p_client.Add<LoginDeadline>({setup.Now() + setup.LoginSeconds});
        if (setup.Now() < deadline->Time) return;
        // The entity outlives Disconnect, so without a new deadline each run would close and log
        // it again. A try at 110 is repeated at 111 at the earliest.
        p_client.Replace<LoginDeadline>({setup.Now() + SECONDS_TO_NEXT_TRY});
        Disconnect(Role(), p_client, "No login in time", "");
    }
};

// The relay's side of the order from Disconnect. The client id leads to the peer id, and that to
// the connection. If either entity is missing, the order is dropped.
struct ForceClientDisconnectionHandler : CommandHandler<ForceClientDisconnection> {
    void Handle(const ForceClientDisconnection& p_order, const Command&) override {
        const NetworkEntity* client = Network().Find<Indices::NetworkClientId>(p_order.ClientId);
        if (!client) return;
        const uint64_t peerId = client->Get<NetworkClient>().NetworkPeerId;
        const NetworkEntity* peer = Network().Find<Indices::NetworkPeer>(peerId);
        if (!peer) return;
        JDebug::Log("Disconnect peer " + std::to_string(peerId) + " with ClientId=" + std::to_string(p_order.ClientId));
        peer->Get<NetworkPeer>().Peer->Disconnect();
    }
};

struct ClientBehindRelayDisconnected : CommandHandler<ClientDisconnected> {
    /// This must be shorter than the time for which the relay doesn't reuse the id.
    static constexpr double SECONDS_OF_STRAGGLERS = EntityConnection::REST_ON_RELAY / 2;

    void Handle(const ClientDisconnected& p_report, const Command& p_command) override {
        const uint16_t id = p_report.ClientId;
        // A relay may report only ids of its own range, or it could remove clients of another
        // relay. The test for a source comes first, because the range is looked up with it.
        if (!p_command.Source ||
            !Role().State<UniqueClientIdGenerator>().AllocatedRange(*p_command.Source).Contains(id))
            return JDebug::LogWarning(Format("ClientDisconnected is not from that client's relay (ClientID=%d)", id));
        // The relay lets the id rest for 5 seconds, and this span is half of that. A report
        // handled at 100 gives 102.5.
        Role().State<NetworkPeerResolver>().RemoveClient(id,
                                                         Role().State<NetworkSetup>().Now() + SECONDS_OF_STRAGGLERS);
        // The entity may not exist yet: the resolver learns of a client in Receive, its entity
        // comes only with the next Update. That Update then skips an id which no longer resolves.
        if (NetworkEntity* client = Network().Find<Indices::NetworkClientId>(id)) client->Set<Destroyed>(true);
    }
};

}

SCHEDULED(Networking::WhitelistUserDisconnector)
SCHEDULED(Networking::AnonymousClientDisconnector)
SCHEDULED(Networking::ForceClientDisconnectionHandler)
SCHEDULED(Networking::ClientBehindRelayDisconnected)
