#include "services/Accounts.h"

#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <system_error>

#include "auth.pb.h"
#include "auth.v1.pb.h"
#include "oauth.pb.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "services/Secrets.h"
#include "services/Users.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
namespace V1 = ::auth::v1;

struct TokenKind {
    std::string_view Name;
    int64_t Lifetime;
};
constexpr TokenKind BEARER{"bearer", HOUR};
/// With this token a client proves to a game server who it is. It gives no other right.
constexpr TokenKind SIGNATURE{"signature", HOUR};
constexpr TokenKind QUICK{"quick", 90 * DAY};

constexpr const char* LEVELS[] = {"User", "Mod", "Privileged", "Server", "Drovix", "Admin"};
constexpr std::string_view EMAIL_IS = "DROVIX_EMAIL=", PASSWORD_IS = "DROVIX_PASSWORD=";

std::string Issue(Call& p_call, TokenKind p_kind, const std::string& p_user) {
    std::string token = NewSecret();
    p_call.Db.Run("INSERT INTO tokens VALUES (?, ?, ?, ?)",
                  {HashOfSecret(token), p_kind.Name, p_user, p_call.Now + p_kind.Lifetime});
    return token;
}

std::string UserOf(Call& p_call, TokenKind p_kind, std::string_view p_token) {
    const auto row = p_call.Db.First("SELECT user FROM tokens WHERE hash = ? AND kind = ? AND expires > ?",
                                     {HashOfSecret(p_token), p_kind.Name, p_call.Now});
    if (!row) throw Refusal(Unauthenticated, "The token is unknown or has expired");
    return row->Text();
}

/// When a sign-in or a refresh ends with PermissionDenied, the game takes that for a ban. So no other error there may
/// have that status.
void RefuseBanned(Call& p_call, const std::string& p_user) {
    if (p_call.Db.First("SELECT 1 FROM bans WHERE user = ?", {p_user}))
        throw Refusal(PermissionDenied, "The account is banned");
}

V1::AuthResponse Admit(Call& p_call, const std::string& p_user, const std::string& p_quickToken) {
    RefuseBanned(p_call, p_user);
    V1::AuthResponse reply;
    reply.set_user_id(p_user);
    reply.set_authorization_token(Issue(p_call, BEARER, p_user));
    reply.set_authorization_token_signature(Issue(p_call, SIGNATURE, p_user));
    reply.set_quick_signin_token(p_quickToken);
    PublishWhitelists(p_call);
    return reply;
}

std::optional<Row> FindAccount(Call& p_call, const std::string& p_login) {
    return p_call.Db.First("SELECT id, password_hash FROM users WHERE login = ?", {p_login});
}

std::string CheckPassword(Call& p_call, const std::string& p_login, const std::string& p_password) {
    const std::optional<Row> account = FindAccount(p_call, p_login);
    bool isRight = false;
    if (account) p_call.Aside([&] { isRight = IsPassword(p_password, account->Text(1)); });
    if (!isRight) throw Refusal(Unauthenticated, "Wrong e-mail address or password");
    RequireUser(p_call, account->Text(0));
    return account->Text(0);
}

/// The new user; empty when the login is taken.
std::string SignUp(Call& p_call, const std::string& p_login, const std::string& p_password) {
    RequireLength("The e-mail address", p_login, 1, 254);
    RequireLength("The password", p_password, 1, 1024);
    if (FindAccount(p_call, p_login)) return "";
    std::string hash;
    p_call.Aside([&] { hash = HashOfPassword(p_password, p_call.Settings.HashesCheaply); });
    if (FindAccount(p_call, p_login)) return "";
    const std::string id = NewId();
    CreateUser(p_call, id, p_login, hash);
    return id;
}

V1::AuthResponse SignInOrUp(Call& p_call, const V1::LoginPasswordCredentials& p_request) {
    const std::string created = SignUp(p_call, p_request.login(), p_request.password());
    const std::string user = created.empty() ? CheckPassword(p_call, p_request.login(), p_request.password()) : created;
    V1::AuthResponse reply = Admit(p_call, user, Issue(p_call, QUICK, user));
    reply.set_user_created(!created.empty());
    return reply;
}

/// The token stays the same: if a new one got lost on its way, the player could not sign in any more.
V1::AuthResponse QuickSignIn(Call& p_call, const V1::QuickSigninCredentials& p_request) {
    const std::string& token = p_request.quick_signin_token();
    const std::string user = UserOf(p_call, QUICK, token);
    p_call.Db.Run("UPDATE tokens SET expires = ? WHERE hash = ?", {p_call.Now + QUICK.Lifetime, HashOfSecret(token)});
    return Admit(p_call, user, token);
}

auth::Response OlderReply(Call& p_call, const std::string& p_user) {
    auth::Response reply;
    reply.set_authorization_token(Admit(p_call, p_user, "").authorization_token());
    reply.mutable_user()->set_id(p_user);
    return reply;
}

auth::Response PasswordSignIn(Call& p_call, const auth::PasswordCredentials& p_request) {
    return OlderReply(p_call, CheckPassword(p_call, p_request.login(), p_request.password()));
}

auth::Response PasswordSignUp(Call& p_call, const auth::PasswordCredentials& p_request) {
    const std::string user = SignUp(p_call, p_request.login(), p_request.password());
    if (user.empty()) throw Refusal(AlreadyExists, "That e-mail address has an account");
    return OlderReply(p_call, user);
}

/// The old token stays valid until it expires, because calls with it may still be on their way.
V1::RefreshTokenResponse Refresh(Call& p_call, const V1::Empty&) {
    V1::RefreshTokenResponse reply;
    reply.set_authorization_token(Issue(p_call, BEARER, p_call.UserId));
    reply.set_authorization_token_signature(Issue(p_call, SIGNATURE, p_call.UserId));
    return reply;
}

void CheckSignature(Call& p_call, const V1::CheckAuthTokenSignatureRequest& p_request) {
    // The status must not be Unauthenticated, which would tell the server that its own token is bad.
    if (!p_call.Db.First(
            "SELECT 1 FROM tokens WHERE hash = ? AND kind = ? AND user = ? AND expires > ?",
            {HashOfSecret(p_request.auth_token_signature()), SIGNATURE.Name, p_request.user_id(), p_call.Now}))
        throw Refusal(PermissionDenied, "That is no signature of that user");
}

template <class TRequest>
void RefuseProvider(Call&, const TRequest&) {
    throw Refusal(FailedPrecondition,
                  "These services cannot reach Apple, Google or Discord. Sign in with e-mail address and password");
}

user::DiscordUser DiscordAccount(Call& p_call, const user::Empty&) {
    user::DiscordUser reply;
    reply.set_user_id(p_call.UserId);
    return reply;
}

/// The password in the file; empty when the file is missing or damaged.
std::string ReadPassword(const std::filesystem::path& p_file) {
    std::ifstream file(p_file);
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(PASSWORD_IS)) return line.substr(PASSWORD_IS.size());
    }
    return "";
}

void WriteCredential(const std::filesystem::path& p_file, const Credential& p_credential) {
    const std::string text =
        std::string(EMAIL_IS) + p_credential.Email + "\n" + std::string(PASSWORD_IS) + p_credential.Password + "\n";
    std::string draft = p_file.string() + ".XXXXXX";
    const int file = mkstemp(draft.data());  // only this user may read the file
    const bool isWritten = file >= 0 && write(file, text.data(), text.size()) == std::ssize(text) && fsync(file) == 0;
    const int error = errno;
    if (file >= 0) close(file);
    if (isWritten && std::rename(draft.c_str(), p_file.c_str()) == 0) return;
    const int reason = isWritten ? errno : error;
    if (file >= 0) unlink(draft.c_str());
    throw std::system_error(reason, std::generic_category(), p_file.string());
}

/// p_setUp is called with the user whenever a new password was made.
Credential LocalAccount(Store& p_store, const std::string& p_name,
                        const std::function<void(Call&, const std::string&)>& p_setUp) {
    Call call(p_store);
    const std::filesystem::path file = call.Settings.Folder / (p_name + ".env");
    Credential credential{p_name + "@marrowvale.invalid", ReadPassword(file)};
    const std::optional<Row> account = FindAccount(call, credential.Email);
    if (account && !credential.Password.empty() && IsPassword(credential.Password, account->Text(1))) return credential;

    credential.Password = NewSecret();
    const std::string hash = HashOfPassword(credential.Password, call.Settings.HashesCheaply);
    const std::string id = account ? account->Text(0) : NewId();
    if (!account) CreateUser(call, id, credential.Email, hash);
    // Somebody else may have signed up with that address.
    call.Db.Run("UPDATE users SET password_hash = ? WHERE id = ?", {hash, id});
    call.Db.Run("DELETE FROM tokens WHERE user = ?", {id});
    p_setUp(call, id);
    WriteCredential(file, credential);
    call.Commit();
    return credential;
}

}

Methods AccountMethods() {
    using enum EAccess;
    return {
        {"auth.Authentication/PasswordSignin", Password, PasswordSignIn},
        {"auth.Authentication/PasswordSignup", Password, PasswordSignUp},
        {"auth.v1.LoginPasswordConnection/Signin", Password, SignInOrUp},
        {"auth.v1.QuickSigninConnection/Signin", Anyone, QuickSignIn},
        {"auth.v1.Authentication/RefreshAuthToken", User, Refresh},
        {"auth.v1.Authentication/RefreshServerToken", Server, Refresh},
        {"auth.v1.Authentication/CheckAuthTokenSignature", Server, CheckSignature},
        {"auth.v1.OAuthConnection/Signin", Anyone, RefuseProvider<V1::OAuthCredentials>},
        {"auth.v1.OAuthConnection/Link", User, RefuseProvider<V1::OAuthCredentials>},
        Stream({"oauth.OAuth/Listen", Anyone, RefuseProvider<oauth::ListenRequest>}),
        {"user.Discord/WhoAmI", User, DiscordAccount},
    };
}

void CreateUser(Call& p_call, const std::string& p_id, const std::string& p_login, const std::string& p_passwordHash) {
    p_call.Db.Run("INSERT INTO users (id, login, password_hash, created, updated) VALUES (?, NULLIF(?, ''), ?, ?4, ?4)",
                  {p_id, p_login, p_passwordHash, p_call.Now});
    p_call.Db.Run("INSERT INTO avatars (id, user) VALUES (?, ?)", {NewId(), p_id});
}

void RequireUser(Call& p_call, const std::string& p_id) {
    if (!p_call.Db.First("SELECT 1 FROM users WHERE id = ?", {p_id})) throw Refusal(NotFound, "There is no such user");
}

void Authenticate(Call& p_call, const std::string& p_authorization) {
    constexpr std::string_view SCHEME = "Bearer ";
    if (!p_authorization.starts_with(SCHEME)) throw Refusal(Unauthenticated, "The call needs a bearer token");
    p_call.UserId = UserOf(p_call, BEARER, p_authorization.substr(SCHEME.size()));
    RefuseBanned(p_call, p_call.UserId);
    p_call.IsServer = p_call.Db.First("SELECT level FROM users WHERE id = ?", {p_call.UserId})->Text() == "Server";
}

void ForgetExpiredTokens(Call& p_call) {
    if (p_call.Db.Run("DELETE FROM tokens WHERE expires <= ?", {p_call.Now})) PublishWhitelists(p_call);
}

void Grant(Store& p_store, const std::string& p_email, const std::string& p_level) {
    const auto* level =
        std::ranges::find_if(LEVELS, [&](const char* p_name) { return strcasecmp(p_name, p_level.c_str()) == 0; });
    if (level == std::end(LEVELS)) {
        std::string text = "There is no level " + p_level + ". There are:";
        for (const char* name : LEVELS) text += std::string(" ") + name;
        throw Refusal(InvalidArgument, text);
    }
    Call call(p_store);
    if (!call.Db.Run("UPDATE users SET level = ?, updated = ? WHERE login = ?", {*level, call.Now, p_email}))
        throw Refusal(NotFound, "No account has the address " + p_email);
    call.Commit();
}

Credential ServerAccount(Store& p_store) {
    return LocalAccount(p_store, "server", [](Call& p_call, const std::string& p_id) {
        p_call.Db.Run("UPDATE users SET level = 'Server' WHERE id = ?", {p_id});
    });
}

Credential PlayerAccount(Store& p_store, const std::string& p_name) {
    const auto isPlain = [](unsigned char p_char) { return std::isalnum(p_char) != 0; };
    if (p_name.empty() || !std::ranges::all_of(p_name, isPlain) || strcasecmp(p_name.c_str(), "server") == 0)
        throw Refusal(InvalidArgument, "A player's name is made of letters and digits, and is not \"server\"");
    return LocalAccount(p_store, p_name, [&](Call& p_call, const std::string& p_id) {
        const bool isNew = p_call.Db.Run("UPDATE users SET name = ?, faction = ? WHERE id = ? AND faction = ''",
                                         {p_name, SmallestFaction(p_call), p_id});
        if (isNew) GiveStarterLook(p_call, p_id, p_name);
    });
}

}
