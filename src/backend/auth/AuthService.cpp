#include "backend/auth/AuthService.h"

#include <sodium.h>

#include "backend/calls/BadCertificate.h"
#include "backend/calls/Call.h"
#include "backend/calls/Endpoints.h"
#include "backend/users/UserDBUtil.h"
#include "core/device/KeyStore.h"
#include "core/math/Random.h"
#include "data/audio/Voice.h"
#include "data/backend/RecordCache.h"
#include "data/net/Connections.h"
#include "data/ui/Guidance.h"
#include "data/world/Users.h"
#include "engine/Hex.h"
#include "net/inputs/InputService.h"

namespace Drovix::DB::Auth {

namespace {

/// The device's key for a part of the sign-in. Each world has keys of its own: the host of another one must not get the
/// token, and a visit there must not replace it. Only the player's own world has the plain keys, because its address
/// may change.
std::string KeyHere(std::string p_key) {
    const auto& process = *BackendOfProcess;
    if (!process || process->IsHome()) return p_key;
    return p_key + "@" + *process->Both->Address + ":" + std::to_string(process->Both->Port);
}
std::string UserIdKey() { return KeyHere("Auth.UserId"); }
std::string QuickTokenKey() { return KeyHere("Auth.QuickSignInToken"); }

AuthOperation Failed(EAuthError p_error, std::string p_message) {
    const AuthOperation operation;
    operation.Fail(static_cast<int32_t>(p_error), std::move(p_message));
    return operation;
}

/// If the call has failed, ends the operation as failed and returns true.
template <class TReply>
bool FailsWith(const AuthOperation& p_operation, const AsyncOperation<TReply>& p_call) {
    const auto fail = [&](EAuthError p_error, const char* p_message) {
        p_operation.Fail(static_cast<int32_t>(p_error), p_message);
        return true;
    };
    switch (StatusOf(p_call)) {
        case EStatus::OK:
            return false;
        case EStatus::InvalidArgument:
            return fail(EAuthError::Refused, AuthService::INVALID_ARGUMENTS);
        case EStatus::NotFound:
            return fail(EAuthError::Refused, "User not found.");
        case EStatus::AlreadyExists:
            return fail(EAuthError::Refused, "User already exists.");
        case EStatus::PermissionDenied:
            return fail(EAuthError::Banned, "Permission denied.");
        case EStatus::Unauthenticated:
            return fail(EAuthError::Refused, "Wrong credentials.");
        case EStatus::ResourceExhausted:
            return fail(EAuthError::Unreachable, "Too many attempts. Please wait a minute and try again.");
        default:
            if (p_call.ErrorMessage().ends_with(BAD_CERTIFICATE))
                return fail(EAuthError::Unreachable, "The certificate of this world is not valid. Tell its host.");
            return fail(EAuthError::Unreachable, "Connection failed, please try again.");
    }
}

constexpr const char* FAILED = "Failed to sign in";
constexpr const char* HAS_LEFT = "The player has left the account.";

/// Cancels all calls of a user, and opens new channels for the next one. Otherwise, a call that waits for a new token
/// would be sent with that of the next user.
Engine::Routine LeaveBackend(Contexts& p_role) {
    std::vector<GrpcChannel> channels;
    for (const DBIOEntity& entity : p_role.dBIO.GetGroup(AllOf<GrpcChannel>()))
        channels.push_back(entity.Get<GrpcChannel>());
    for (const auto& [type, channel] : channels) {
        channel->Shutdown();
        p_role.dBIO.Destroy(*p_role.dBIO.Find<Indices::GrpcChannel>(type));
        p_role.dBIO.CreateEntity().Add<GrpcChannel>({type, std::make_shared<Connection>(channel->Endpoint())});
    }
    co_await Engine::Until([&p_role] { return AuthService::IsReady(p_role); });
}

/// There are only 65,536 ids, so that bots use the accounts of earlier runs again.
std::string NewBotId() {
    const auto number = static_cast<uint32_t>(Random::Integer(-32768, 32768));
    const uint8_t bytes[] = {uint8_t(number), uint8_t(number >> 8), uint8_t(number >> 16), uint8_t(number >> 24)};
    char text[9];
    return sodium_bin2base64(text, sizeof text, bytes, sizeof bytes, sodium_base64_VARIANT_ORIGINAL);
}

/// Everybody can see the id in the bot's address, so the id alone must not open the account.
std::string BotPassword(const std::string& p_id, const std::string& p_secret) {
    const std::string both = p_id + p_secret;
    uint8_t hash[crypto_generichash_BYTES_MIN];
    crypto_generichash(hash, sizeof hash, reinterpret_cast<const uint8_t*>(both.data()), both.size(), nullptr, 0);
    return Engine::ToHex(hash);
}

}

bool AuthService::IsReady(Contexts& p_role) { return p_role.dBIO.HasUnique<Clients::AuthenticationClient>(); }

AuthOperation AuthService::QuickSignIn() {
    if (m_hasLeft) return Failed(EAuthError::NoCachedCredentials, HAS_LEFT);
    const bool isNamed = !IsEmpty(CLIOptions::Email()) && !IsEmpty(CLIOptions::Password());
    if (CLIOptions::IsBot() && !isNamed) return BotLogin();
    // Options and device only say who signs in first. Later, the player may have signed in with another account, or
    // have deleted this one: to sign in with the password would make it again.
    if (m_quickToken) return Begin(Call(m_role.dBIO, Api::QuickSigninConnection::Signin, {*m_quickToken}));
    if (CLIOptions::FreshRestart()) {
        KeyChain::DeleteString(QuickTokenKey());
        return Failed(EAuthError::FreshRestart, "Fresh restart.");
    }
    if (isNamed) return SignInWithPassword(*CLIOptions::Email(), *CLIOptions::Password());
    const std::string token = KeyChain::GetString(QuickTokenKey());
    if (token.empty()) return Failed(EAuthError::NoCachedCredentials, "No credentials in cache.");
    return Begin(Call(m_role.dBIO, Api::QuickSigninConnection::Signin, {token}));
}

AuthOperation AuthService::SignInWithPassword(const std::string& p_email, const std::string& p_password) {
    if (p_email.empty()) return Failed(EAuthError::NoEmail, "Email address is empty.");
    if (p_password.empty()) return Failed(EAuthError::NoPassword, "Password is empty.");
    return Begin(Call(m_role.dBIO, Api::LoginPasswordConnection::Signin, {p_email, p_password}));
}

AuthOperation AuthService::Begin(AsyncOperation<SignInResult> p_signin) {
    const AuthOperation operation;
    m_routines.Start(SignInCompletion(std::move(p_signin), operation));
    return operation;
}

void AuthService::LeaveAccount() {
    m_hasLeft = true;
    ++m_leaveCount;
    LeaveServer();
    m_role.dBIO.TryDestroyUnique<AuthToken>();
}

void AuthService::LogOut() {
    m_hasLeft = true;
    ++m_leaveCount;
    AuthUtil::ClearCredentials();
}

AuthOperation AuthService::SignInThrough(IOAuthTokenProvider* p_provider) {
    if (!p_provider) return Failed(EAuthError::Provider, "Not available on this device.");
    const AuthOperation operation;
    m_routines.Start(AskProvider(*p_provider, operation));
    return operation;
}

Engine::Routine AuthService::AskProvider(IOAuthTokenProvider& p_provider, AuthOperation p_operation) {
    const AsyncOperation<std::string> token;
    co_await p_provider.SignIn(token);
    if (token.HasFailed()) co_return p_operation.Fail(static_cast<int32_t>(EAuthError::Provider), token.ErrorMessage());
    const auto signin = Call(m_role.dBIO, Api::OAuthConnection::Signin, {p_provider.ProviderType(), token.Result()});
    co_await SignInCompletion(signin, p_operation);
}

Engine::Routine AuthService::SignInCompletion(AsyncOperation<SignInResult> p_signin, AuthOperation p_operation) {
    const int leaveCount = m_leaveCount;
    co_await p_signin;
    // If the player has left the account meanwhile, this device must not keep the key to it.
    if (m_leaveCount != leaveCount)
        co_return p_operation.Fail(static_cast<int32_t>(EAuthError::NoCachedCredentials), HAS_LEFT);
    if (p_signin.HasFailed()) JDebug::LogWarning(std::string(FAILED) + ": " + p_signin.ErrorMessage());
    if (FailsWith(p_operation, p_signin)) co_return;
    const SignInResult& result = p_signin.Result();
    // Another player than the last one must not speak to others without knowing it.
    if (KeyChain::GetString(UserIdKey()) != result.UserId) m_role.network.Set<Audio::Voice::LocalPlayerMuted>(true);
    KeyChain::SetString(QuickTokenKey(), result.QuickSigninToken);
    KeyChain::SetString(UserIdKey(), result.UserId);
    m_quickToken = result.QuickSigninToken;
    m_hasLeft = false;
    if (const auto* before = UserDBUtil::Local(m_role.dB); before && before->Id != result.UserId)
        co_await LeaveBackend(m_role);
    m_role.dBIO.ReplaceUnique<AuthToken>({result.AuthorizationToken, result.AuthorizationTokenSignature});

    const auto user = Call(m_role.dBIO, Api::Users::Get, {result.UserId}, FAILED);
    co_await user;
    if (FailsWith(p_operation, user)) co_return;
    const auto avatar = Call(m_role.dBIO, Api::Avatars::GetIDForUser, {result.UserId}, FAILED);
    co_await avatar;
    if (FailsWith(p_operation, avatar)) co_return;

    SetLocalUser(user.Result(), avatar.Result().AvatarId);
    p_operation.Complete(result);
    (result.UserCreated ? OnSignUp : OnSignIn).Invoke();
}

/// The connection belongs to the user who has logged in on it. The next one must log in on a new connection, and
/// nothing that the first one did may count for the second.
void AuthService::LeaveServer() {
    if (!m_role.IsClient()) return;
    m_role.State<Networking::InputService>().Clear();
    for (NetworkEntity& connection : m_role.network.GetGroup(AllOf<Networking::NetworkHolder>()))
        connection.Set<Destroyed>(true);
}

void AuthService::SetLocalUser(const Api::User& p_user, const std::string& p_avatarId) {
    // The record may be in the cache already. The entity of an earlier user may have components that don't belong to
    // this one.
    DBEntity& entity = Upsert(m_role.dB, p_user);
    entity.Replace<UserAvatarId>({p_avatarId});
    if (DBEntity* previous = m_role.dB.UniqueEntity<Users::LocalUser>(); previous && previous != &entity) {
        previous->Set<Users::LocalUser>(false);
        LeaveServer();
    }
    entity.Set<Users::LocalUser>(true);
}

AuthOperation AuthService::BotLogin() {
    if (IsEmpty(CLIOptions::Password()))
        return Failed(EAuthError::NoBotSecret, "A bot needs the secret of all bots: start it with --password=");
    // After a sleep, a bot goes on with its account.
    if (m_botId.empty()) m_botId = NewBotId();
    const std::string domain(View(m_role.config.Unique<BackendConfigComponent>().BotAccountDomain));
    const AuthOperation operation;
    m_routines.Start(EndBotLogin(
        SignInWithPassword("bot." + m_botId + "@" + domain, BotPassword(m_botId, *CLIOptions::Password())), operation));
    return operation;
}

Engine::Routine AuthService::EndBotLogin(AuthOperation p_signIn, AuthOperation p_operation) {
    co_await p_signIn;
    if (p_signIn.HasFailed()) {
        if (ErrorOf(p_signIn) == EAuthError::Refused) m_botId.clear();
        co_return p_operation.Fail(p_signIn.ErrorCode(), p_signIn.ErrorMessage());
    }
    const std::string id = p_signIn.Result().UserId;
    if (UserDBUtil::Local(m_role.dB)->DisplayName != "Bot") {
        const auto renamed = Call(m_role.dBIO, Api::Users::SetDisplayName, {id, "Bot"}, FAILED);
        co_await renamed;
        if (FailsWith(p_operation, renamed)) co_return;
        Upsert(m_role.dB, renamed.Result());
    }
    if (UserDBUtil::Local(m_role.dB)->Faction.empty()) {
        const char* faction = Random::Integer(0, 2) == 0 ? "occult" : "fixers";
        const auto joined = Call(m_role.dBIO, Api::Users::SetFaction, {id, faction}, FAILED);
        co_await joined;
        if (FailsWith(p_operation, joined)) co_return;
        Upsert(m_role.dB, joined.Result());
    }
    p_operation.Complete(p_signIn.Result());
}

void AuthUtil::ClearCredentials() {
    for (const std::string& key : {UserIdKey(), QuickTokenKey()}) KeyChain::DeleteString(key);
    for (const char* key :
         {"SessionRecordingService.ShouldRecord", "Analytics.RetentionEvents", "Analytics.FirstSessionStart",
          "Analytics.SecondSessionStart", "Analytics.FirstSessionEnd", "Analytics.SecondSessionEnd"})
        KeyChain::DeleteString(key);
    SettingsStore::DeleteKey("DiscordOnboardingStep.Done");
    KeyChain::DeleteString(DBUtil::REGION_KEY);
    for (const TypeMembers::Value& hint : InfoOf<UI::Hints::EHintType>().Members().Values)
        KeyChain::DeleteString("HintPref" + std::string(hint.Name));
}

void AuthUtil::SetFreshInstall() {
    ClearCredentials();
    SettingsStore::DeleteKey("AppInstall");
}

}
