// Turns the entities of the Analytics context into requests: "track" for an event, "identify" for a trait.
#include <nlohmann/json.hpp>

#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/device/KeyStore.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/net/Statistics.h"
#include "data/replication/Snapshots.h"
#include "data/telemetry/AdventureEvents.h"
#include "data/telemetry/Analytics.h"
#include "data/telemetry/CombatEvents.h"
#include "data/telemetry/SessionEvents.h"
#include "data/telemetry/SocialEvents.h"
#include "net/sessions/NetworkSetup.h"
#include "telemetry/analytics/AnalyticsUtil.h"
#include "telemetry/analytics/CollectionService.h"

namespace Drovix::Analytics {

using Json = nlohmann::ordered_json;
using Networking::ClientSystemInfo;
using Networking::SystemInfo;
using Users::UserRef;

bool AnalyticsUtil::IsFreshInstall() {
    static const bool IS_FRESH = [] {
        constexpr const char* APP_INSTALL_KEY = "AppInstall";
        if (SettingsStore::GetInt(APP_INSTALL_KEY) != 0) return false;
        SettingsStore::SetInt(APP_INSTALL_KEY, 1);
        return true;
    }();
    return IS_FRESH;
}

bool AnalyticsUtil::IsBotClient(Contexts& p_server, const Text& p_userId) {
    const NetworkEntity* connection = p_server.network.Find<Indices::UniqueUserRef>(View(p_userId));
    return connection && connection->Is<Networking::ClientTypeBot>();
}

std::optional<AnalyticsUtil::Traffic> AnalyticsUtil::RecentTraffic(Contexts& p_role) {
    const auto* history = p_role.network.TryUnique<Networking::NetworkStatsHistoric>();
    if (!history) return std::nullopt;
    Traffic bytes;
    for (const int64_t received : *history->NbBytesReceived) bytes.Received += received;
    for (const int64_t sent : *history->NbBytesSent) bytes.Sent += sent;
    return Traffic{bytes.Received / 1000, bytes.Sent / 1000};
}

namespace {

/// The kind of a report: `&ComponentRow::Event` or `&ComponentRow::Trait`.
using ReportKind = const char* ComponentRow::*;

Json FieldsOf(const AnalyticsEntity& p_entity, ComponentNumber p_number) {
    const TypeRecord& type = *AllTypes().Of("Analytics")[p_number];
    std::string text;
    int zeroed = 0;
    WriteJson(type.Info, type.ValueOf(p_entity.Get(p_number)), text, {.ZeroedNumbers = &zeroed});
    Json fields = Json::parse(text, nullptr, false);
    if (!fields.is_object()) return Json::object();
    // For the service, 45.0 and 45 are different.
    for (const auto& [name, offset, info] : type.Info.Members().Fields)
        if (info->Kind == TypeInfo::EKind::Float)
            fields[std::string(name)] = fields.at(std::string(name)).get<double>();
    return fields;
}

/// Makes an object. Absent members are left out.
Json ObjectOf(std::initializer_list<std::pair<const char*, Text>> p_members) {
    Json object = Json::object();
    for (const auto& [name, value] : p_members)
        if (value) object[name] = *value;
    return object;
}

std::optional<int64_t> TryGetSessionId(Contexts& p_role, const Text& p_userId) {
    const GameEntity* player = p_role.game.Find<Indices::PlayerByUser>(View(p_userId));
    if (player && player->Has<SessionId>()) return player->Get<SessionId>().Value;
    const WorldEntity* shared = p_role.world.Find<Indices::WorldPlayerByUser>(View(p_userId));
    return shared && shared->Has<SessionId>() ? std::optional(shared->Get<SessionId>().Value) : std::nullopt;
}

const ClientSystemInfo* TryGetSystemInfo(Contexts& p_server, const Text& p_userId) {
    const NetworkEntity* connection = p_server.network.Find<Indices::UniqueUserRef>(View(p_userId));
    return connection ? connection->TryGet<ClientSystemInfo>() : nullptr;
}

/// The data about the user and the place that every request has. Unknown values are left out.
template <class TSystemInfo>
Json UserPayload(const Text& p_userId, std::optional<int64_t> p_sessionId, const TSystemInfo* p_device) {
    Json payload = ObjectOf({{"session_id", p_sessionId ? Text(std::to_string(*p_sessionId)) : Text()},
                             {"userId", p_userId},
                             {"anonymousId", p_device ? p_device->DeviceId : Text()}});
    if (!p_device) return payload;
    constexpr int TRACKING_DENIED = 2, TRACKING_ALLOWED = 3;
    Json& context = payload["context"] = ObjectOf({{"locale", p_device->Language}});
    context["app"] = ObjectOf({{"name", "Marrowvale"}, {"version", p_device->AppVersion}});
    context["os"] = ObjectOf({{"name", p_device->OS}, {"version", p_device->OSVersion}});
    context["device"] = ObjectOf({{"id", p_device->DeviceId},
                                  {"model", p_device->DeviceModel},
                                  {"type", p_device->DeviceType},
                                  {"advertisingId", p_device->AdvertisingId}});
    context["device"]["attTrackingStatus"] = p_device->TrackingEnabled ? TRACKING_ALLOWED : TRACKING_DENIED;
    return payload;
}

class ASender : public DrovSystem {
public:
    void Initialize() {
        m_service = CollectionService::OfProcess(
            Overlaps(Role().State<Networking::NetworkSetup>().RolesOfProcess, ETarget::Server));
    }

protected:
    void Post(const char* p_route, const Json& p_payload) const {
        // A peer's texts need not be UTF-8.
        if (m_service) m_service->Send(p_route, p_payload.dump(-1, ' ', false, Json::error_handler_t::replace));
    }

    /// p_about gives an entity's UserPayload, null to drop it, or none to let it wait.
    template <class TAbout>
    void SendAll(ReportKind p_kind, const TAbout& p_about) const {
        const ContextTypes& types = AllTypes().Of("Analytics");
        for (Entity* any : Analytics().Context::Entities()) {
            auto& entity = static_cast<AnalyticsEntity&>(*any);
            Engine::PooledVector<ComponentNumber> reports = entity.Numbers();
            std::erase_if(reports,
                          [&](ComponentNumber p_one) { return !types[p_one] || !(types[p_one]->Row.*p_kind); });
            if (reports.empty()) continue;
            const std::optional<Json> payload = m_service ? p_about(entity) : std::optional<Json>(std::in_place);
            if (!payload) continue;
            for (const ComponentNumber one : reports)
                if (!payload->is_null() && entity.Has(one)) Send(*payload, types[one]->Row, FieldsOf(entity, one));
            entity.Set<Destroyed>(true);
        }
    }

    const SystemInfo* OwnDevice() const { return Network().TryUnique<SystemInfo>(); }
    Text LocalUserId() const {
        const auto* user = DB::UserDBUtil::Local(DB());
        return user ? Text(user->Id) : Text();
    }

private:
    void Send(Json p_payload, const ComponentRow& p_what, Json p_fields) const {
        if (p_what.Trait) {
            p_payload["context"]["traits"][p_what.Trait] = p_fields["Value"];
            return Post("identify", p_payload);
        }
        p_payload["properties"] = std::move(p_fields);
        p_payload["event"] = p_what.Event;
        Post("track", p_payload);
    }

    std::shared_ptr<CollectionService> m_service;
};

}

struct ClientEventSender : ASender {
    void Execute() {
        SendAll(&ComponentRow::Event, [this](AnalyticsEntity&) -> std::optional<Json> {
            if (!OwnDevice()) return std::nullopt;
            return UserPayload(LocalUserId(), TryGetSessionId(Role(), LocalUserId()), OwnDevice());
        });
    }
};

struct ClientTraitSender : ASender {
    void Execute() {
        SendAll(&ComponentRow::Trait, [this](AnalyticsEntity&) -> std::optional<Json> {
            if (!OwnDevice() || !LocalUserId()) return std::nullopt;
            return UserPayload(LocalUserId(), std::nullopt, OwnDevice());
        });
    }
};

/// Tells the service once which device belongs to the user.
struct IdentifySender : ASender {
    void Execute() {
        if (m_hasSent || !OwnDevice() || !LocalUserId()) return;
        Post("identify", UserPayload(LocalUserId(), std::nullopt, OwnDevice()));
        m_hasSent = true;
    }

private:
    bool m_hasSent = false;
};

struct ServerEventSender : ASender {
    void Execute() {
        SendAll(&ComponentRow::Event, [this](AnalyticsEntity& p_event) -> std::optional<Json> {
            const Text& user = p_event.Get<UserRef>().UserID;
            if (IsBotAccount(user) || AnalyticsUtil::IsBotClient(Role(), user)) return Json();
            const std::optional<int64_t> session = TryGetSessionId(Role(), user);
            const ClientSystemInfo* device = TryGetSystemInfo(Role(), user);
            if (!(session && device) && MayWait(p_event)) return std::nullopt;
            return UserPayload(user, session, device);
        });
    }

private:
    bool IsBotAccount(const Text& p_userId) const {
        const auto* bots = Config().TryUnique<AI::PlayerBotConfigComponent>();
        return bots &&
               std::ranges::count(bots->FixersAccounts, p_userId) + std::ranges::count(bots->OccultAccounts, p_userId) >
                   0;
    }

    /// Don't wait for a user who has left or plays on another server: this server will never know the device.
    bool MayWait(AnalyticsEntity& p_event) const {
        constexpr float PATIENCE_SECONDS = 10;
        if (!p_event.Has<Times::Timer>()) TimeHelpers::AddTimer(p_event, Role(), PATIENCE_SECONDS);
        return TimeHelpers::GetRemaining(p_event.Get<Times::Timer>(), Role()).Ticks > 0;
    }
};

struct ServerTraitSender : ASender {
    void Execute() {
        SendAll(&ComponentRow::Trait, [this](AnalyticsEntity& p_trait) -> std::optional<Json> {
            const Text& user = p_trait.Get<UserRef>().UserID;
            if (AnalyticsUtil::IsBotClient(Role(), user)) return Json();
            return UserPayload(user, TryGetSessionId(Role(), user), TryGetSystemInfo(Role(), user));
        });
    }
};

struct SessionIdGenerator : DrovSystem {
    static constexpr auto Whom =
        AllOf<Players::Player, UserRef, Networking::Snapshots::Authority>().NoneOf<SessionId>();
    void UpdateAll(GameEntities p_players) {
        using namespace std::chrono;
        const int64_t now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
        for (GameEntity* player : p_players) player->Add<SessionId>({now});
    }
};

}

SCHEDULED(Analytics::ClientEventSender)
SCHEDULED(Analytics::ClientTraitSender)
SCHEDULED(Analytics::IdentifySender)
SCHEDULED(Analytics::ServerEventSender)
SCHEDULED(Analytics::ServerTraitSender)
SCHEDULED(Analytics::SessionIdGenerator)
