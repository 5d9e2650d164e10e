// Tells systemd that the process is alive, and the state of a server or a relay in one line, which `systemctl status`
// shows.
#include "backend/calls/Connection.h"
#include "backend/calls/Endpoints.h"
#include "backend/users/Whitelist.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "engine/Loop.h"
#include "engine/ServiceManager.h"
#include "gameplay/common/EpisodeUtil.h"
#include "net/transport/NetworkManager.h"

namespace Drovix::Debugging {

// Works out the state every 2 seconds, but tells systemd only when the text differs from the last
// one.
struct StateLine : DrovSystem {
    static constexpr double SECONDS_TO_NEXT = 2, SECONDS_TO_WARNING = 60;

    void Execute() {
        const double now = Engine::GameTime();
        if (now < m_next) return;
        m_next = now + SECONDS_TO_NEXT;
        // Only a server can miss its sign-in, and only when *DB::BackendOfProcess is set.
        const bool isMissing = IsServer() && *DB::BackendOfProcess && !IsSignedIn();
        // While nothing is missing, this moves the warning ahead, so a short gap stays silent. If
        // the sign-in was last seen at 100 s, the first warning comes at about 160 s, and then one
        // follows about every 60 s.
        if (!isMissing) m_nextWarning = now + SECONDS_TO_WARNING;
        if (now >= m_nextWarning) {
            m_nextWarning = now + SECONDS_TO_WARNING;
            JDebug::LogWarning(
                "This server isn't signed in to the services, so nobody can play here. Lines above say why");
        }
        const std::string state = IsServer() ? OfServer(isMissing) : OfRelay();
        // The exchange stores the new text and compares the old one with it in one step.
        if (std::exchange(m_last, state) != state) Engine::TellServiceManager("STATUS=" + state);
    }

private:
    // Having a token isn't enough: if a single channel has refused this very token, the server
    // doesn't count as signed in.
    bool IsSignedIn() const {
        const auto* token = DBIO().TryUnique<DB::AuthToken>();
        if (!token || IsEmpty(token->Token)) return false;
        for (const DBIOEntity& channel : DBIO().GetGroup(AllOf<DB::GrpcChannel>()))
            if (channel.Get<DB::GrpcChannel>().Channel->HasRefused(*token->Token)) return false;
        return true;
    }

    // The checks go from the most basic trouble to the least, and the first that applies hides the
    // rest. Only an open server shows its players.
    std::string OfServer(bool p_isMissing) const {
        if (p_isMissing) return "NOT SIGNED IN to the services: see its log";
        if (Network().GetGroup(AllOf<Networking::NetworkHolder>()).empty())
            return "NOT OPEN to players yet: see its log";
        // Player bots are left out, so the number is that of the other players.
        const auto players = Game().GetGroup(AllOf<Players::Player>().NoneOf<AI::PlayerBot>()).size();
        const bool isPlaying = EpisodeUtil::PhaseOf(Game()) != Episodes::EPhase::None;
        const std::string state = Format("players: %zu, %s", players, isPlaying ? "a match" : "no match");
        // An empty Reason means no failure. Otherwise it follows the normal state, as in "players:
        // 3, no match; NO NEW PLAYERS: " and the reason.
        const std::string& failure = Role().State<DB::WhitelistFailure>().Reason;
        return failure.empty() ? state : state + "; NO NEW PLAYERS: " + failure;
    }

    std::string OfRelay() const {
        using namespace Networking;
        // One connected client manager is enough. Holders without a manager, and managers that
        // aren't clients, say nothing about the link to the server.
        bool hasServer = false;
        for (const NetworkEntity& holder : Network().GetGroup(AllOf<NetworkHolder>()))
            if (const auto& manager = holder.Get<NetworkHolder>().NetworkManager; manager && manager->IsClient())
                hasServer |= manager->IsConnected();
        if (!hasServer) return "NO CONNECTION to its server";
        const auto clients = Network().GetGroup(AllOf<NetworkClient, ClientTypeClient>()).size();
        return Format("players: %zu of %d", clients, CLIOptions::MaxClientsRelay());
    }

    // m_nextWarning starts at 60 rather than 0, which gives a new server a minute to sign in
    // before the first warning.
    double m_next = 0, m_nextWarning = SECONDS_TO_WARNING;
    std::string m_last;
};

/// Runs at the end of each tick. When a tick never ends, or all of them end with an error, systemd waits for as long as
/// `WatchdogSec` says, and starts the process again (tools/hosting/).
struct LifeSignGiver : DrovSystem {
    // WatchdogSec must be clearly longer than this, or systemd restarts a process that is well.
    static constexpr double SECONDS_TO_NEXT = 5;

    void Execute() {
        const double now = Engine::GameTime();
        if (now < m_next) return;
        m_next = now + SECONDS_TO_NEXT;
        Engine::GiveLifeSign();
    }

private:
    double m_next = 0;
};

}

SCHEDULED(Debugging::StateLine)
SCHEDULED(Debugging::LifeSignGiver)
