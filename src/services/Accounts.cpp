#include "services/Accounts.h"

#include <strings.h>

#include <algorithm>
#include <fstream>

#include "auth.pb.h"
#include "auth.v1.pb.h"
#include "engine/LoginProof.h"
#include "engine/ui/text/Markup.h"
#include "oauth.pb.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "services/Moderation.h"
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
/// With this token a client proves to a game server who it is, without showing it (engine/LoginProof.h). It gives no
/// other right.
constexpr TokenKind SIGNATURE{"signature", HOUR};
constexpr TokenKind QUICK{"quick", 400 * DAY};

/// Honest players mistype their password a few times. Strangers of one place may be a whole school.
constexpr Tally::Limits WRONG_OF_FAMILIAR{5, MINUTE}, WRONG_OF_STRANGERS{10, 15 * MINUTE};
/// No school makes as many accounts, and every ten minutes there is room for one more.
constexpr Tally::Limits NEW_ACCOUNTS{500, 15 * MINUTE};

constexpr const char* LEVELS[] = {"User", "Mod", "Privileged", "Server", "Drovix", "Admin"};
constexpr const char* ACCOUNT_OF_SERVERS = "server";
constexpr std::string_view EMAIL_IS = "DROVIX_EMAIL=", PASSWORD_IS = "DROVIX_PASSWORD=";

std::string Issue(Call& p_call, TokenKind p_kind, const std::string& p_user) {
    // Nobody needs more, and with new tokens without end a player could fill the disk.
    constexpr int64_t MOST_TOKENS = 100;
    std::string token = NewSecret();
    p_call.Db.Run("INSERT INTO tokens VALUES (?, ?, ?, ?)",
                  {p_kind.Name == SIGNATURE.Name ? Engine::PublicKeyOf(token) : HashOfSecret(token), p_kind.Name,
                   p_user, p_call.Now + p_kind.Lifetime});
    // The order in which tokens were stored counts. By their times, old tokens would push out each new one after
    // somebody has set the clock back.
    p_call.Db.Run(
        "DELETE FROM tokens WHERE rowid IN (SELECT rowid FROM tokens WHERE user = ? AND kind = ? "
        "ORDER BY rowid DESC LIMIT -1 OFFSET ?)",
        {p_user, p_kind.Name, MOST_TOKENS});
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
    if (IsPunished(p_call, p_user, BANNED)) throw Refusal(PermissionDenied, "The account is banned");
}

/// A place is only compared, so its hash is enough.
std::string HashOfPlace(const Call& p_call, const std::string& p_user, const std::string& p_place) {
    return HashOfSecret(p_user + " " + p_place, p_call.PlaceKey);
}

bool IsFamiliar(Call& p_call, const std::string& p_user, const std::string& p_place) {
    return p_call.Db
        .First("SELECT 1 FROM familiar_places WHERE user = ? AND place = ?",
               {p_user, HashOfPlace(p_call, p_user, p_place)})
        .has_value();
}

void MakeFamiliar(Call& p_call, const std::string& p_user) {
    constexpr int64_t MOST_PLACES = 100;
    p_call.Db.Run("REPLACE INTO familiar_places VALUES (?, ?, ?)",
                  {p_user, HashOfPlace(p_call, p_user, p_call.Place), p_call.Now});
    p_call.Db.Run(
        "DELETE FROM familiar_places WHERE rowid IN (SELECT rowid FROM familiar_places WHERE user = ? "
        "ORDER BY rowid DESC LIMIT -1 OFFSET ?)",
        {p_user, MOST_PLACES});
}

V1::AuthResponse Admit(Call& p_call, const std::string& p_user, const std::string& p_quickToken) {
    RefuseBanned(p_call, p_user);
    MakeFamiliar(p_call, p_user);
    const bool isNewOnList = !IsListed(p_call, p_user);
    V1::AuthResponse reply;
    reply.set_user_id(p_user);
    reply.set_authorization_token(Issue(p_call, BEARER, p_user));
    reply.set_authorization_token_signature(Issue(p_call, SIGNATURE, p_user));
    reply.set_quick_signin_token(p_quickToken);
    if (isNewOnList) PublishWhitelists(p_call, {p_user});
    return reply;
}

std::string Trimmed(const std::string& p_text) {
    constexpr const char* BLANKS = " \t\r\n";
    const size_t start = p_text.find_first_not_of(BLANKS);
    return start == p_text.npos ? "" : p_text.substr(start, p_text.find_last_not_of(BLANKS) + 1 - start);
}

/// Earlier versions made accounts under any text. So the text as it was typed comes first.
std::optional<Row> FindAccount(Call& p_call, const std::string& p_login) {
    for (const std::string& login : {p_login, Trimmed(p_login)})
        if (auto row = p_call.Db.First("SELECT id, password_hash FROM users WHERE login = ?", {login})) return row;
    return std::nullopt;
}

void RequireAddress(const std::string& p_login) {
    const size_t at = p_login.find('@');
    // The commands of operators would take a text that begins with "-" for an option.
    const bool isAddress =
        at != p_login.npos && at > 0 && at + 1 < p_login.size() && p_login.find('@', at + 1) == p_login.npos &&
        !p_login.starts_with('-') && std::ranges::none_of(Engine::DecodeUtf8(p_login), [](char32_t p_one) {
            return p_one <= ' ' || (p_one >= 0x7f && p_one <= 0xa0);  // blanks and control characters
        });
    if (!isAddress) throw Refusal(InvalidArgument, "An account needs an e-mail address, like ann@example.org");
}

void RequireNoPause(const Tally& p_tally, const std::string& p_key, int64_t p_now, const std::string& p_what) {
    if (const int64_t pause = p_tally.PauseOf(p_key, p_now))
        throw Refusal(ResourceExhausted,
                      p_what + ": try again in " + std::to_string((pause + SECOND - 1) / SECOND) + " seconds");
}

std::string CheckPassword(Call& p_call, const std::string& p_login, const std::string& p_password) {
    const std::optional<Row> account = FindAccount(p_call, p_login);
    const bool isFamiliar = account && IsFamiliar(p_call, account->Text(0), p_call.Place);
    const std::string party = isFamiliar ? account->Text(0) + " " + p_call.Place : p_call.Place;
    RequireNoPause(p_call.WrongPasswords, party, p_call.Now, "Too many wrong passwords");
    bool isRight = false;
    if (account) p_call.Aside([&] { isRight = IsPassword(p_password, account->Text(1)); });
    if (!isRight) {
        p_call.WrongPasswords.Add(party, isFamiliar ? WRONG_OF_FAMILIAR : WRONG_OF_STRANGERS, p_call.Now);
        throw Refusal(Unauthenticated, "Wrong e-mail address or password");
    }
    RequireUser(p_call, account->Text(0));
    // Only the account's own guesses are forgiven. Otherwise somebody with an account could go on guessing others.
    if (isFamiliar) p_call.WrongPasswords.Remove(party);
    return account->Text(0);
}

/// The new user; empty when the login is taken.
std::string SignUp(Call& p_call, const std::string& p_login, const std::string& p_password) {
    RequireLength("The e-mail address", p_login, 1, 254);
    RequireLength("The password", p_password, 1, 1024);
    if (FindAccount(p_call, p_login)) return "";
    const std::string login = Trimmed(p_login);
    RequireAddress(login);
    if (!p_call.Place.empty()) {
        RequireNoPause(p_call.SignUps, p_call.Place, p_call.Now, "Too many new accounts");
        p_call.SignUps.Add(p_call.Place, NEW_ACCOUNTS, p_call.Now);
    }
    std::string hash;
    p_call.Aside([&] { hash = HashOfPassword(p_password, p_call.Settings.HashesCheaply); });
    if (FindAccount(p_call, login)) return "";
    const std::string id = NewId();
    CreateUser(p_call, id, login, hash);
    return id;
}

V1::AuthResponse SignInOrUp(Call& p_call, const V1::LoginPasswordCredentials& p_request) {
    const std::string created = SignUp(p_call, p_request.login(), p_request.password());
    const std::string user = created.empty() ? CheckPassword(p_call, p_request.login(), p_request.password()) : created;
    V1::AuthResponse reply = Admit(p_call, user, Issue(p_call, QUICK, user));
    reply.set_user_created(!created.empty());
    return reply;
}

/// The token stays the same: if a new one got lost on its way, the player could not sign in any more. It is stored
/// again, so that it counts as the newest one.
V1::AuthResponse QuickSignIn(Call& p_call, const V1::QuickSigninCredentials& p_request) {
    const std::string& token = p_request.quick_signin_token();
    const std::string user = UserOf(p_call, QUICK, token);
    p_call.Db.Run("REPLACE INTO tokens VALUES (?, ?, ?, ?)",
                  {HashOfSecret(token), QUICK.Name, user, p_call.Now + QUICK.Lifetime});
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

/// The old token stays valid until it expires, because calls with it may still be on their way. The address of a player
/// or a game server can change while it runs.
V1::RefreshTokenResponse Refresh(Call& p_call, const V1::Empty&) {
    MakeFamiliar(p_call, p_call.UserId);
    V1::RefreshTokenResponse reply;
    reply.set_authorization_token(Issue(p_call, BEARER, p_call.UserId));
    reply.set_authorization_token_signature(Issue(p_call, SIGNATURE, p_call.UserId));
    return reply;
}

void CheckSignature(Call& p_call, const V1::CheckAuthTokenSignatureRequest& p_request) {
    // The server has checked that the proof answers its own question.
    const auto proof = Engine::LoginProof::Read(p_request.auth_token_signature());
    // The status must not be Unauthenticated, which would tell the server that its own token is bad.
    if (!proof || !p_call.Db.First("SELECT 1 FROM tokens WHERE hash = ? AND kind = ? AND user = ? AND expires > ?",
                                   {proof->PublicKey, SIGNATURE.Name, p_request.user_id(), p_call.Now}))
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

std::string EmailOfLocal(const std::string& p_name) { return p_name + "@marrowvale.invalid"; }

/// p_setUp is called with the user whenever a new password was made.
Credential LocalAccount(Store& p_store, const std::string& p_name,
                        const std::function<void(Call&, const std::string&)>& p_setUp) {
    Call call(p_store);
    const std::filesystem::path file = call.Settings.Folder / (p_name + ".env");
    Credential credential{EmailOfLocal(p_name), ReadPassword(file)};
    const std::optional<Row> account = FindAccount(call, credential.Email);
    if (account && !credential.Password.empty() && IsPassword(credential.Password, account->Text(1))) return credential;

    credential.Password = NewSecret();
    const std::string hash = HashOfPassword(credential.Password, call.Settings.HashesCheaply);
    const std::string id = account ? account->Text(0) : NewId();
    if (!account) CreateUser(call, id, credential.Email, hash);
    // Somebody else may have signed up with that address.
    call.Db.Run("UPDATE users SET password_hash = ? WHERE id = ?", {hash, id});
    // Services that run with the same data delete these tokens soon, and tell the game servers.
    call.Db.Run("UPDATE tokens SET expires = 0 WHERE user = ?", {id});
    call.Db.Run("DELETE FROM familiar_places WHERE user = ?", {id});
    MakeFamiliar(call, id);
    p_setUp(call, id);
    WriteSecret(
        file, std::string(EMAIL_IS) + credential.Email + "\n" + std::string(PASSWORD_IS) + credential.Password + "\n");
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

void RequireNoServer(Call& p_call, const std::string& p_user, const char* p_measure) {
    if (p_call.Db.First("SELECT 1 FROM users WHERE id = ? AND level = 'Server'", {p_user}))
        throw Refusal(FailedPrecondition, std::string("A server's account cannot be ") + p_measure);
}

std::string UserWithEmail(Call& p_call, const std::string& p_email) {
    const std::optional<Row> account = FindAccount(p_call, p_email);
    if (!account) throw Refusal(NotFound, "No account has the address " + p_email);
    return account->Text(0);
}

int RankOf(Call& p_call, const std::string& p_id) {
    const auto user = p_call.Db.First("SELECT level FROM users WHERE id = ?", {p_id});
    const auto* level = user ? std::ranges::find(LEVELS, user->Text()) : std::end(LEVELS);
    return level == std::end(LEVELS) ? -1 : static_cast<int>(level - LEVELS);
}

Guest GuestOf(Store& p_store, const std::string& p_request, const std::string& p_place) {
    // All requests with a password have the same fields.
    auth::PasswordCredentials credentials;
    credentials.ParseFromString(p_request);
    try {
        Call call(p_store);
        const std::optional<Row> account = FindAccount(call, credentials.login());
        if (account && IsFamiliar(call, account->Text(0), p_place)) return {true, p_place, account->Text(0)};
    } catch (const std::exception&) {
        // The database fails, and the call itself will say so.
    }
    return {false, p_place, ""};
}

void Authenticate(Call& p_call, const std::string& p_authorization) {
    constexpr std::string_view SCHEME = "Bearer ";
    if (!p_authorization.starts_with(SCHEME)) throw Refusal(Unauthenticated, "The call needs a bearer token");
    p_call.UserId = UserOf(p_call, BEARER, p_authorization.substr(SCHEME.size()));
    RefuseBanned(p_call, p_call.UserId);
    p_call.IsServer = p_call.Db.First("SELECT level FROM users WHERE id = ?", {p_call.UserId})->Text() == "Server";
}

void ForgetExpiredTokens(Call& p_call) {
    // A game server closes the connection of a user without a token. But when the whole machine has slept, its player
    // is still there, and renews the token within ten minutes.
    constexpr int64_t GRACE = 15 * MINUTE;
    // The tokens of devices stay, because the clock may only be ahead for a while. An account has few of them.
    std::vector<std::string> users =
        p_call.Db.Texts("DELETE FROM tokens WHERE kind IN (?, ?) AND expires <= ? RETURNING user",
                        {BEARER.Name, SIGNATURE.Name, p_call.Now - GRACE});
    std::erase_if(users, [&](const std::string& p_user) { return IsListed(p_call, p_user); });
    PublishWhitelists(p_call, users);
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
    const std::string user = UserWithEmail(call, p_email);
    const std::optional<Row> servers = FindAccount(call, EmailOfLocal(ACCOUNT_OF_SERVERS));
    if (servers && servers->Text() == user && std::string_view(*level) != "Server")
        throw Refusal(FailedPrecondition, "The game servers sign in with that account, and need the level Server");
    call.Db.Run("UPDATE users SET level = ?, updated = ? WHERE id = ?", {*level, call.Now, user});
    AnnounceSoon(call, user, RECORD);  // somebody who plays must lose the rights of a higher level at once
    call.Commit();
}

Credential ServerAccount(Store& p_store) {
    return LocalAccount(p_store, ACCOUNT_OF_SERVERS, [](Call& p_call, const std::string& p_id) {
        p_call.Db.Run("UPDATE users SET level = 'Server' WHERE id = ?", {p_id});
    });
}

Credential PlayerAccount(Store& p_store, const std::string& p_name) {
    const auto isPlain = [](unsigned char p_char) { return std::isalnum(p_char) != 0; };
    if (p_name.empty() || !std::ranges::all_of(p_name, isPlain) || strcasecmp(p_name.c_str(), ACCOUNT_OF_SERVERS) == 0)
        throw Refusal(InvalidArgument, "A player's name is made of letters and digits, and is not \"server\"");
    return LocalAccount(p_store, p_name, [&](Call& p_call, const std::string& p_id) {
        const bool isNew = p_call.Db.Run("UPDATE users SET name = ?, faction = ? WHERE id = ? AND faction = ''",
                                         {p_name, FactionOfNewcomer(p_call), p_id});
        if (isNew) GiveStarterLook(p_call, p_id, p_name);
    });
}

}
