// A server finds out which user a connection belongs to. It asks until the client has named a user, and the backend has
// confirmed the signature that came with the name. The client signs a question that this server asks only it.
#include "backend/users/Login.h"

#include <sodium.h>

#include "backend/api/Accounts.h"
#include "backend/calls/Call.h"
#include "backend/users/UserDBUtil.h"
#include "core/base/Format.h"
#include "core/base/RepeatedLines.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/device/Device.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/types/WireNumber.h"
#include "data/net/Connections.h"
#include "data/net/Statistics.h"
#include "data/world/Logins.h"
#include "data/world/Users.h"
#include "engine/InputSeal.h"
#include "engine/LoginProof.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/EntityConnection.h"
#include "net/time/ShownPast.h"

namespace Drovix::Users {

using Api::Authentication::CheckAuthTokenSignature;
using Networking::NetworkClient;
using Networking::SystemInfo;

namespace {

/// The server's data about a connection that has no user yet.
struct Applicant {
    EntityHandle<NetworkEntity> Connection;
    uint64_t Question = 0;
    std::string Signature;
    bool HasWarned = false;
};
using Applicants = std::map<uint16_t, Applicant>;  // by client id

Applicant& ApplicantOf(Contexts& p_server, NetworkEntity& p_connection) {
    Applicant& applicant = p_server.State<Applicants>()[p_connection.Get<NetworkClient>().Id];
    if (applicant.Connection.Get() != &p_connection) {
        applicant = {p_connection};
        randombytes_buf(&applicant.Question, sizeof applicant.Question);
    }
    return applicant;
}

/// Null when the command comes from no client, or from one whose user is known already.
Applicant* ApplicantOf(Contexts& p_server, const Command& p_command) {
    NetworkEntity* connection =
        p_command.Source ? p_server.network.Find<Indices::NetworkClientId>(*p_command.Source) : nullptr;
    if (!connection || !connection->Is<Networking::ClientTypeClient>() || connection->Has<UniqueUserRef>())
        return nullptr;
    return &ApplicantOf(p_server, *connection);
}

}

/// The language into which the server translates what others say. It is that of the game only if the system is set to
/// it too: the game may lack the player's own language.
static std::string OwnLanguage() {
    const std::vector<std::string> chosen = Device::Languages();
    const std::string& shown = Localization::TermTable::CurrentLanguage();
    return std::ranges::count(chosen, shown) ? shown : chosen.front();
}

/// A desktop has no advertising id, so players are not tracked.
struct SystemInfoSetter : DelayedInitSystem {
    bool IsReady() override { return DBIO().HasUnique<DB::GrpcChannel>(); }
    void Setup() override {
        Network().ReplaceUnique<SystemInfo>({.AppVersion = Device::AppVersion(),
                                             .OS = Device::Platform(),
                                             .OSVersion = "",
                                             .DeviceModel = Device::Model(),
                                             .DeviceType = Device::Platform(),
                                             .Language = OwnLanguage(),
                                             .DeviceId = Device::Id(),
                                             .AdvertisingId = ""});
    }
};

/// Requests that come too early are dropped: the server keeps asking.
struct LoginRequestHandler : CommandHandler<LoginRequest> {
    void Handle(const LoginRequest&, const Command&) override {
        // After a stall, the requests of some seconds come at once.
        const uint32_t now = TimeHelpers::RunTicks(Role());
        if (std::exchange(m_askedAt, now) == now) return;
        auto& news = Role().State<LoginNews>();
        // Only the oldest servers never send a question. The others send one before each request, but some get lost.
        constexpr int PATIENCE = 60;
        if (++news.RequestsSinceQuestion > PATIENCE) return news.TellOtherVersion(EWireAge::Older);
        const Api::User* user = DB::UserDBUtil::Local(DB());
        const auto* device = Network().TryUnique<SystemInfo>();
        const auto* token = DBIO().TryUnique<DB::AuthToken>();
        const uint64_t question = news.Question;
        if (!user || !device || !token || question == 0) return;
        if (news.Secret.empty()) news.Secret = View(token->Signature);
        Role().State<Networking::NetworkPeerResolver>().SealOwnInputs(
            Engine::SealKeyFor(news.Secret, news.ServerKey, question));
        CreateInput<LoginSignature>(Role(), {Engine::LoginProof::Sign(question, news.Secret), WIRE_NUMBER});
        CreateInput<Login>(Role(), {user->Id, device->AppVersion, device->OS, device->OSVersion, device->DeviceModel,
                                    device->DeviceType, device->Language, device->DeviceId, device->TrackingEnabled,
                                    device->AdvertisingId});
    }

private:
    std::optional<uint32_t> m_askedAt;
};

struct LoginQuestionHandler : CommandHandler<LoginQuestion> {
    void Handle(const LoginQuestion& p_question, const Command&) override {
        auto& news = Role().State<LoginNews>();
        if (std::exchange(news.Question, p_question.Value) != p_question.Value) news.Secret.clear();
        news.RequestsSinceQuestion = 0;
        news.ServerKey = View(p_question.ServerKey);
        if (const EWireAge age = AgeOf(p_question.Wire); age != EWireAge::Same) news.TellOtherVersion(age);
    }
};

struct PlaysElsewhereHandler : CommandHandler<PlaysElsewhere> {
    void Handle(const PlaysElsewhere&, const Command&) override {
        Role().State<LoginNews>().PlaysElsewhereUntil = Engine::GameTime() + LoginNews::SECONDS_TO_NEXT;
    }
};

struct LoginRequestSender : DrovSystem {
    static constexpr auto Whom =
        AllOf<NetworkClient, Networking::ClientTypeClient>().NoneOf<UniqueUserRef, Destroyed>();
    bool IsReady() const { return DB::CanCall(DBIO(), CheckAuthTokenSignature); }
    void Update(NetworkEntity& p_connection) {
        const uint16_t client = p_connection.Get<NetworkClient>().Id;
        CreateInput<LoginQuestion>(
            Role(),
            {ApplicantOf(Role(), p_connection).Question, Role().State<Engine::ServerSeal>().PublicKey(), WIRE_NUMBER},
            client);
        CreateInput<LoginRequest>(Role(), {}, client);
    }
};

struct LoginSignatureHandler : CommandHandler<LoginSignature> {
    void Handle(const LoginSignature& p_proof, const Command& p_command) override {
        std::erase_if(Role().State<Applicants>(), [](const auto& p_entry) { return !p_entry.second.Connection; });
        Applicant* applicant = ApplicantOf(Role(), p_command);
        if (!applicant) return;
        // This comes first: the oldest clients know of no question, so their signature would be ignored below without a
        // word.
        if (const EWireAge age = AgeOf(p_proof.Wire); age != EWireAge::Same)
            return WarnOfOtherVersion(*applicant, *p_command.Source, age);
        // Only the answer to this server's question counts. A client may still answer the server before this one, and a
        // thief repeats what somebody has answered elsewhere.
        if (View(p_proof.Signature).starts_with(std::to_string(applicant->Question) + " "))
            applicant->Signature = View(p_proof.Signature);
    }

private:
    /// Warns of a client that would misread what it gets. The client finds that out by itself, and tells its player.
    /// The oldest ones do not, so the services ask their players to update before they come here (`MinVersion`).
    static void WarnOfOtherVersion(Applicant& p_applicant, uint16_t p_clientId, EWireAge p_age) {
        if (std::exchange(p_applicant.HasWarned, true)) return;
        const char* const remedy = p_age == EWireAge::Older ? "it is older, so its player must install the newest one"
                                                            : "this server is older, so install the newest one here";
        JDebug::LogWarning(Format("Client %d has another version of the game: %s", p_clientId, remedy));
    }
};

struct LoginInputHandler : CommandHandler<Login> {
    void Handle(const Login& p_login, const Command& p_command) override {
        if (IsEmpty(p_login.UserID)) return;
        const Applicant* applicant = ApplicantOf(Role(), p_command);
        if (!applicant || applicant->Signature.empty()) return;
        if (DB::CanCall(DBIO(), CheckAuthTokenSignature)) m_routines.Start(Confirm(p_login, *applicant));
    }

private:
    Engine::Routine Confirm(Login p_login, Applicant p_applicant) {
        const std::string& user = *p_login.UserID;
        const auto check =
            DB::Call(DBIO(), CheckAuthTokenSignature, {user, p_applicant.Signature}, "Failed to confirm a login");
        co_await check;
        NetworkEntity* connection = p_applicant.Connection.Get();
        if (!connection || connection->Has<UniqueUserRef>()) co_return;
        // The services have forgotten this sign-in, for example because their host has put an older database in place.
        // The client notices that when it has to ask them for its server. Until then, it would wait here in vain.
        if (DB::StatusOf(check) == DB::EStatus::PermissionDenied)
            Networking::Disconnect(Role(), *connection, "The services don't know the sign-in", "");
        if (check.HasFailed()) co_return;
        const uint16_t client = connection->Get<NetworkClient>().Id;
        if (NetworkEntity* other = Network().Find<Indices::UniqueUserRef>(user)) {
            if (!IsLeftBehind(*other, p_login)) {
                CreateInput<PlaysElsewhere>(Role(), {}, client);
                co_return;
            }
            Networking::Disconnect(Role(), *other, "The same device has called again", user);
            // Nobody is there to agree that the connection ends.
            other->Set<Destroyed>(true);
            co_await Engine::Until([gone = EntityHandle(*other)] { return !gone; });
            connection = p_applicant.Connection.Get();
            // Meanwhile another login may have been confirmed, for this user or on this connection.
            if (!connection || connection->Has<UniqueUserRef>() || Network().Find<Indices::UniqueUserRef>(user))
                co_return;
        }
        // The services have confirmed the proof. So its key is the user's, and not that of a peer who has passed it on.
        const auto proof = Engine::LoginProof::Read(p_applicant.Signature);
        const auto seal = Role().State<Engine::ServerSeal>().KeyOf(proof->PublicKey, proof->Question);
        if (!seal) co_return;
        Role().State<Networking::NetworkPeerResolver>().SetSeal(client, *seal);
        connection->Add<UniqueUserRef>({user});
        connection->Replace<Networking::ClientSystemInfo>(
            {p_login.AppVersion, p_login.OS, p_login.OSVersion, p_login.DeviceModel, p_login.DeviceType,
             p_login.Language, p_login.DeviceId, p_login.TrackingEnabled, p_login.AdvertisingId});
        // After a restart, all players come back at once. Other lines name only the client.
        JDebug::LogAlways("Client " + std::to_string(client) + " is user " + user);
        // A record from an earlier connection may be known, but the user's level may have changed since.
        DB::UserDBUtil::GetUser(DBIO(), user);
    }

    /// A phone that goes from one network to another loses its connection at once, and the server notices that only
    /// after some seconds. Two windows of one device both confirm snapshots, so they don't put each other out.
    bool IsLeftBehind(const NetworkEntity& p_connection, const Login& p_login) const {
        constexpr uint32_t SILENT_TICKS = 30;
        const auto* device = p_connection.TryGet<Networking::ClientSystemInfo>();
        const uint32_t confirmed =
            Role().ShareState<Networking::Time::ShownPast>()->NewestSnapshotOf(p_connection.Get<NetworkClient>().Id);
        return device && !IsEmpty(p_login.DeviceId) && device->DeviceId == p_login.DeviceId &&
               Role().State<Networking::InputService>().Tick() > confirmed + SILENT_TICKS;
    }

    Engine::Routines m_routines;
};

}

SCHEDULED(Users::SystemInfoSetter)
SCHEDULED(Users::LoginRequestHandler)
SCHEDULED(Users::LoginQuestionHandler)
SCHEDULED(Users::PlaysElsewhereHandler)
SCHEDULED(Users::LoginRequestSender)
SCHEDULED(Users::LoginSignatureHandler)
SCHEDULED(Users::LoginInputHandler)
