// Each role asks for its endpoints when it is ready for them: an entity with `NetworkOptions` for each.
#include <algorithm>

#include "core/base/JDebug.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Scheduled.h"
#include "data/ai/Pathfinding.h"
#include "data/backend/Channels.h"
#include "data/backend/Clients.h"
#include "data/net/NetworkConfig.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Realms.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "net/inputs/InputService.h"
#include "net/sessions/NetworkSetup.h"
#include "net/sessions/Readiness.h"
#include "net/sessions/WaysToVillage.h"

namespace Drovix::Networking {

static constexpr const char* LOCALHOST = "localhost";

bool IsReadyForPlayers(Contexts& p_server) {
    // A server that doesn't lead the world must first hear from the server that leads it.
    constexpr uint32_t FIRST_TICK_OF_FOLLOWER = 90;
    GameContext& game = p_server.game;
    const auto* tick = game.TryUnique<Times::Tick>();
    const bool knowsTheWorld =
        p_server.dB.Is<Worlds::WorldLeader>() || (tick && tick->Current >= FIRST_TICK_OF_FOLLOWER);
    const GameEntity* realm = game.UniqueEntity<Realms::CurrentRealm>();
    return knowsTheWorld && realm && realm->Is<Realms::GD::GameDesignDataLoaded>() &&
           game.Is<AI::Pathfinding::NavmeshLoaded>();
}

class AOptionsCreator : public DrovSystem {
protected:
    const NetworkSetup& Setup() const { return Role().State<NetworkSetup>(); }
    bool ProcessHas(ETarget p_roles) const { return Overlaps(Setup().RolesOfProcess, p_roles); }

    bool HasEndpoint(bool p_isServer) const {
        for (const NetworkEntity& entity : Network().GetGroup(AllOf<NetworkOptions>()))
            if (entity.Get<NetworkOptions>().IsServer == p_isServer) return true;
        return false;
    }
    void Request(NetworkOptions p_options) { Network().CreateEntity().Add<NetworkOptions>(std::move(p_options)); }

    /// Logs a problem only once, although it lasts for many ticks.
    void Complain(std::string_view p_text) {
        if (std::exchange(m_complaint, p_text) != p_text) JDebug::LogError(p_text);
    }
    void ForgetComplaint() { m_complaint.clear(); }

private:
    std::string m_complaint;
};

struct ServerNetworkOptionsCreator : AOptionsCreator {
    void Execute() {
        if (HasEndpoint(true) || (Setup().WaitsUntilReady && !IsReadyForPlayers(Role()))) return;
        if (!Setup().Port) return Complain("A server needs the option --port");
        Request({true, "", *Setup().Port, EClientType::Server});
    }
};

struct RelayNetworkOptionsCreator : AOptionsCreator {
    void Execute() {
        if (!Config().HasUnique<NetworkConfigComponent>()) return;
        const Text server = ProcessHas(ETarget::Server) ? LOCALHOST : Setup().Address;
        if (!IsEmpty(server) && Setup().Port && !HasEndpoint(false))
            Request({false, server, *Setup().Port, EClientType::Relay});
        if (Setup().PortRelay && !HasEndpoint(true)) Request({true, "", *Setup().PortRelay, EClientType::Relay});
        if (IsEmpty(server) || !Setup().Port || !Setup().PortRelay)
            Complain("A relay needs the options --address, --port and --port_relay");
    }
};

struct ClientNetworkOptionsCreator : AOptionsCreator {
    static constexpr double COOLDOWN_SECONDS = 3, LONGEST_COOLDOWN_SECONDS = 30;
    static constexpr int MAX_RETRIES = 2;
    /// With this address, the client calls the two servers of a world on this machine in turn.
    static constexpr const char* LOCAL_ROUTING = "multi";
    static constexpr int32_t LOCAL_ROUTING_HQ_PORT = 2000, LOCAL_ROUTING_EXPLO_PORT = 2001;

    void Execute() {
        const auto* error = Network().TryUnique<LastConnectionError>();
        if (error && !m_answer && Setup().Now() - error->Time < m_cooldown && !HasNewToken()) return;
        if (HasEndpoint(false) || !Config().HasUnique<NetworkConfigComponent>()) return;
        if (Setup().WaitsUntilReady && (!DBIO().HasUnique<DB::AuthToken>() || UI().HasUnique<Users::UI::Onboarding>()))
            return ForgetError();
        const std::optional<ServerInfos> server = ChooseServer();
        if (!server) return;
        // The error must stay until there is a server: the loading screen covers the game for as long.
        ForgetError();
        if (server->Port == 0) return Complain("No port specified");
        ForgetOtherServerThan(*server);
        Request({false, server->Address, server->Port, Setup().IsBot ? EClientType::Bot : EClientType::Client});
    }

private:
    void ForgetError() { Network().TryDestroyUnique<LastConnectionError>(); }
    Text Token() const { return DBIO().UniqueOrDefault<DB::AuthToken>().Token; }
    /// True when the client was refused and has signed in again since then.
    bool HasNewToken() const { return m_refusedToken && *m_refusedToken != Token(); }

    std::optional<ServerInfos> ChooseServer() {
        const std::string address = ProcessHas(ETarget::ServerRelay) ? LOCALHOST : Setup().Address.value_or("");
        if (address == LOCAL_ROUTING) {
            m_localPort = m_localPort == LOCAL_ROUTING_HQ_PORT ? LOCAL_ROUTING_EXPLO_PORT : LOCAL_ROUTING_HQ_PORT;
            return ServerInfos{LOCALHOST, m_localPort};
        }
        const std::string instance = DB().UniqueOrDefault<Worlds::WorldInfos>().WorldInstance.value_or("");
        if (!ProcessHas(ETarget::ServerRelay) && DBIO().HasUnique<DB::Clients::RoutingClient>() && !instance.empty())
            return AskRouting(instance, address);
        if (!ProcessHas(ETarget::Relay)) return ServerInfos{address, Setup().Port.value_or(0)};
        if (Setup().PortRelay) return ServerInfos{address, *Setup().PortRelay};
        Complain("PortRelay value is missing");
        return std::nullopt;
    }

    /// Asks the backend for the server. Returns none until the answer has come, some ticks later. If the start options
    /// name an address, the client calls that one instead of the hub's server, because it may be one of the hub's
    /// relays. It does so even when the backend doesn't answer, but not when the backend refuses the user.
    std::optional<ServerInfos> AskRouting(const std::string& p_instance, const std::string& p_hub) {
        if (!m_answer) {
            m_answer = std::make_shared<std::optional<RoutingAnswer>>();
            m_refusedToken.reset();
            m_askedAt = Setup().Now();
            Setup().GetServer(Role(), p_instance, [slot = m_answer](RoutingAnswer p_answer) { *slot = p_answer; });
        }
        if (!*m_answer) {
            BlameSlowServices();
            return std::nullopt;
        }
        const RoutingAnswer answer = **std::exchange(m_answer, nullptr);
        if (!p_hub.empty() && !answer.IsElsewhere && !answer.IsRefused)
            return ServerInfos{p_hub, Setup().Port.value_or(0)};
        if (!answer.Failure && answer.Server.Port != 0) {
            m_failures = 0;
            m_cooldown = COOLDOWN_SECONDS;
            ForgetComplaint();
            Role().State<WaysToVillage>().Note(answer.Server, !answer.IsElsewhere);
            return answer.Server;
        }
        Complain("Routing failed: " + answer.Failure.value_or("No port specified"));
        if (answer.IsRefused) m_refusedToken = Token();
        if (++m_failures % MAX_RETRIES != 0) return std::nullopt;
        const bool isRefusedAgain = answer.IsRefused && m_failures > MAX_RETRIES;
        m_cooldown = isRefusedAgain ? std::min(2 * m_cooldown, LONGEST_COOLDOWN_SECONDS) : COOLDOWN_SECONDS;
        Network().ReplaceUnique<LastConnectionError>(
            {answer.IsUnasked ? EConnectionErrorType::Services : EConnectionErrorType::Routing, Setup().Now()});
        return std::nullopt;
    }

    /// The last error is often that of a server which has only sent the player elsewhere. The player must not read that
    /// this server can't be reached, and look for a closed port.
    void BlameSlowServices() {
        constexpr double PATIENCE_SECONDS = 2;
        const auto* error = Network().TryUnique<LastConnectionError>();
        const bool isKnown = error && error->ErrorType == EConnectionErrorType::Services;
        if (!isKnown && Setup().Now() > m_askedAt + PATIENCE_SECONDS)
            Network().ReplaceUnique<LastConnectionError>({EConnectionErrorType::Services, Setup().Now()});
    }

    void ForgetOtherServerThan(const ServerInfos& p_server) {
        const auto* last = Network().TryUnique<LastServerEndpoint>();
        if (!last || Role().State<WaysToVillage>().LeadToSameServer(*last, p_server)) return;
        JDebug::Log("Server changed, clear server inputs.");
        Commands().Reset();
        Role().State<InputService>().Clear();
    }

    int32_t m_localPort = 0;
    int m_failures = 0;
    double m_cooldown = COOLDOWN_SECONDS;
    double m_askedAt = 0;
    std::optional<Text> m_refusedToken;                      ///< none: the last answer was no refusal
    std::shared_ptr<std::optional<RoutingAnswer>> m_answer;  // shared with the call, which may outlive this system
};

}

SCHEDULED(Networking::ServerNetworkOptionsCreator)
SCHEDULED(Networking::RelayNetworkOptionsCreator)
SCHEDULED(Networking::ClientNetworkOptionsCreator)
