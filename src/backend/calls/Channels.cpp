// The two channels of a role, and the clients of the services on them.
#include "backend/calls/Call.h"
#include "backend/calls/Endpoints.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"

namespace Drovix::DB {

using enum EBackendEnpointType;

namespace {

// Opens a role's channels as entities with a GrpcChannel, then puts the service clients on those
// entities. The server opens both channels in Initialize and throws when nothing names a regional
// address. The client opens Global at once, but Regional only when the preferred region is known,
// so its Execute tries again until that entity exists. The creator finds each entity by its type
// and adds clients only where there are none, so a channel that opens late gets its clients in a
// later Execute.
class AChannelsOpener : public DrovSystem {
public:
    // Shutdown cancels the running calls and waits for their end. Clients may still hold the
    // connection afterwards; it then refuses new calls as Cancelled.
    void TearDown() {
        for (const DBIOEntity& entity : DBIO().GetGroup(AllOf<GrpcChannel>()))
            entity.Get<GrpcChannel>().Channel->Shutdown();
    }

protected:
    const BackendConfigComponent& Settings() const { return Config().Unique<BackendConfigComponent>(); }
    // Settings() is read only after this has returned true.
    bool HasBackend() const { return *BackendOfProcess && Config().HasUnique<BackendConfigComponent>(); }

    // Both, when set, replaces the endpoint of either type. Nothing is sent yet: the connection
    // creates its gRPC channel when the first call starts.
    void Open(EBackendEnpointType p_type, const BackendEndpoint& p_endpoint) const {
        const auto channel = std::make_shared<Connection>(BackendOfProcess->Both.value_or(p_endpoint));
        DBIO().CreateEntity().Add<GrpcChannel>({p_type, channel});
    }
};

}

struct ServerGrpcChannelsOpener : AChannelsOpener {
    void Initialize() {
        if (!HasBackend()) return;
        const auto& regions = Settings().RegionEnpoints;
        if (regions.empty() && IsEmpty(CLIOptions::BackendRegionalAddress()) && !BackendOfProcess->Both)
            throw std::runtime_error(
                "BackendConfig: RegionEnpoints is empty: name one, or start with --backend-regional=");
        Open(Global, OptionOr(CLIOptions::BackendGlobalAddress(), Settings().GlobalEnpoint));
        // Only the first region counts here. The empty endpoint is reached only when Both is set,
        // and Open then replaces it.
        Open(Regional,
             OptionOr(CLIOptions::BackendRegionalAddress(), regions.empty() ? BackendEndpoint() : regions[0]));
    }

    static BackendEndpoint OptionOr(const Text& p_address, const BackendEndpoint& p_configured) {
        return IsEmpty(p_address) ? p_configured : BackendEndpoint{.Address = p_address, .Port = 443, .SSL = true};
    }
};

struct ClientGrpcChannelsOpener : AChannelsOpener {
    void Initialize() {
        if (!HasBackend()) return;
        Open(Global, Settings().GlobalEnpoint);
        Execute();
    }

    void Execute() {
        // Once Regional is open, a change of the preferred region has no effect.
        if (!HasBackend() || DBIO().Find<Indices::GrpcChannel>(Regional)) return;
        if (const auto& both = BackendOfProcess->Both) return Open(Regional, *both);
        const std::string region = DBUtil::PreferedRegion();
        // A region that was not found is not looked up or logged again until the preference
        // changes.
        if (region.empty() || region == m_unknownRegion) return;
        const auto& regions = Settings().RegionEnpoints;
        const auto found = std::ranges::find(regions, region, &BackendEndpoint::Name);
        // An entry without an address counts as not found.
        if (found != regions.end() && !IsEmpty(found->Address)) return Open(Regional, *found);
        JDebug::LogError("Endpoint not found for region " + region);
        m_unknownRegion = region;
    }

private:
    std::string m_unknownRegion;
};

/// Adds the clients to a channel's entity as soon as it exists.
struct BackendClientsCreator : DrovSystem {
    void Initialize() { Execute(); }
    void Execute() {
        using namespace Clients;
        Create<AuthenticationClient, LoginPasswordConnectionClient, QuickSigninConnectionClient, OAuthConnectionClient,
               UsersClient, DiscordClient, FactionPickerClient, AssetsClient, AvatarsClient, BansClient, MutesClient,
               NamesClient, ReportsClient, BadwordsClient, WorldsClient, OpenHoursClient, PlayersClient,
               WaitingLineClient, RoutingClient, WhitelistsClient, SessionsClient, SharedStateClient>(Regional);
        Create<CardShopClient, AdventurePassClient, UserProgressionsClient, BankClient, ShopClient, TemplatesClient,
               CollectionsClient, DecksClient, BoostersClient>(Global);
    }

private:
    template <class... TClients>
    void Create(EBackendEnpointType p_type) const {
        DBIOEntity* entity = DBIO().Find<Indices::GrpcChannel>(p_type);
        // The clients of a channel are added together, so one of them shows that all are there.
        if (!entity || (entity->Has<TClients>() || ...)) return;
        const std::shared_ptr<Connection> channel = entity->Get<GrpcChannel>().Channel;
        (entity->Add<TClients>({std::make_shared<typename decltype(TClients::Client)::element_type>(channel)}), ...);
    }
};

}

SCHEDULED(DB::ServerGrpcChannelsOpener)
SCHEDULED(DB::ClientGrpcChannelsOpener)
SCHEDULED(DB::BackendClientsCreator)
