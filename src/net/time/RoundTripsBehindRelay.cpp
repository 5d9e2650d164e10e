// A server's transport measures the round trip to each of its own clients. A relay tells it the round trips of the
// clients behind the relay, so that none of them can pretend to be farther away (net/time/ShownPast.h).
#include "core/loop/GameUpdate.h"
#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix::Networking::Time {

struct ClientRoundTripSender : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkPeer>().NoneOf<Destroyed>();

    void UpdateAll(NetworkEntities p_connections) {
        constexpr double SECONDS_BETWEEN_REPORTS = 1;
        const auto& setup = Role().State<NetworkSetup>();
        if (setup.Now() < m_next) return;
        m_next = setup.Now() + SECONDS_BETWEEN_REPORTS;
        // A relay passes on in its next tick what it has received, in both directions.
        const float ownDelay = 2 * GameUpdate::Instance()->TickDurationSeconds;
        for (const NetworkEntity* connection : p_connections) {
            const NetworkPeer& client = connection->Get<NetworkPeer>();
            const float roundTrip = client.Peer->RoundTrip();
            if (IsPlayer(client.Peer->ClientType()) && roundTrip > 0)
                CreateInput<ClientRoundTrip>(Role(), {client.DefaultNetworkClientId, roundTrip + ownDelay});
        }
    }

private:
    double m_next = 0;
};

struct ClientRoundTripHandler : CommandHandler<ClientRoundTrip> {
    void Handle(const ClientRoundTrip& p_report, const Command& p_command) override {
        if (p_command.Source)
            Role().State<NetworkPeerResolver>().SetRoundTrip(p_report.ClientId, *p_command.Source, p_report.Seconds);
    }
};

}

SCHEDULED(Networking::Time::ClientRoundTripSender)
SCHEDULED(Networking::Time::ClientRoundTripHandler)
