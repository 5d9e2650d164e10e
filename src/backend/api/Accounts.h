// The backend's methods for signing in, and for users and their avatars.
#pragma once
#include <map>
#include <vector>

#include "backend/calls/Method.h"
#include "data/backend/Records.h"

namespace Drovix::Api {

using Backend::AvatarAPI::Asset;
using Backend::AvatarAPI::V1::Avatar;
using Backend::UserAPI::V1::User;

// Signing in with a password sends the email address as `Login`, and bots do the same with an
// address made from their id.
struct PasswordCredentials {
    std::string Login;
    std::string Password;
};
// A struct and its FIELDS are two lists kept by hand, so a new member has to be added to both.
FIELDS(PasswordCredentials, Login, Password)

struct QuickSigninCredentials {
    std::string QuickSigninToken;
};
FIELDS(QuickSigninCredentials, QuickSigninToken)

enum class EProvider : int32_t { Apple = 0, Discord = 3, GooglePlay2 = 5 };

struct OAuthCredentials {
    EProvider Provider = EProvider::Apple;
    std::string AccessToken;
};
FIELDS(OAuthCredentials, Provider, AccessToken)

struct AuthResponse {
    // AuthService compares this id with the last one on the device and mutes the player if they
    // differ.
    std::string UserId;
    bool UserCreated = false;
    std::string AuthorizationToken;
    std::string AuthorizationTokenSignature;
    // Replaces the token that the device has kept, so the next sign-in must use this one and not
    // the token it was sent with.
    std::string QuickSigninToken;
};
FIELDS(AuthResponse, UserId, UserCreated, AuthorizationToken, AuthorizationTokenSignature, QuickSigninToken)

struct TokenResponse {
    std::string AuthorizationToken;
};
FIELDS(TokenResponse, AuthorizationToken)

struct RefreshTokenResponse {
    std::string AuthorizationToken;
    std::string AuthorizationTokenSignature;
};
FIELDS(RefreshTokenResponse, AuthorizationToken, AuthorizationTokenSignature)

struct CheckAuthTokenSignatureRequest {
    std::string UserId;
    std::string AuthTokenSignature;
};
FIELDS(CheckAuthTokenSignatureRequest, UserId, AuthTokenSignature)

/// The older service. Servers still sign in with it.
namespace ServerAuthentication {
// The template arguments are the client, the request and the reply. Both methods here have void in
// place of a client, like OAuth::Listen below.
inline constexpr Method<void, PasswordCredentials, TokenResponse> PasswordSignin{
    CallTo("auth.Authentication", "PasswordSignin")};
inline constexpr Method<void, PasswordCredentials, Empty> PasswordSignup{
    CallTo("auth.Authentication", "PasswordSignup")};
}

namespace Authentication {
inline constexpr Method<AuthenticationClient, Empty, RefreshTokenResponse> RefreshAuthToken{
    CallTo("auth.v1.Authentication", "RefreshAuthToken")};
inline constexpr Method<AuthenticationClient, Empty, RefreshTokenResponse> RefreshServerToken{
    CallTo("auth.v1.Authentication", "RefreshServerToken")};
// The reply is empty, so a signature that does not match can only show in the status of the call.
inline constexpr Method<AuthenticationClient, CheckAuthTokenSignatureRequest, Empty> CheckAuthTokenSignature{
    CallTo("auth.v1.Authentication", "CheckAuthTokenSignature")};
}

namespace QuickSigninConnection {
inline constexpr Method<QuickSigninConnectionClient, QuickSigninCredentials, AuthResponse> Signin{
    CallTo("auth.v1.QuickSigninConnection", "Signin")};
}

namespace LoginPasswordConnection {
inline constexpr Method<LoginPasswordConnectionClient, PasswordCredentials, AuthResponse> Signin{
    CallTo("auth.v1.LoginPasswordConnection", "Signin")};
}

namespace OAuthConnection {
inline constexpr Method<OAuthConnectionClient, OAuthCredentials, AuthResponse> Signin{
    CallTo("auth.v1.OAuthConnection", "Signin")};
// Takes the same credentials as Signin but answers with nothing, so it brings no tokens and no
// user id.
inline constexpr Method<OAuthConnectionClient, OAuthCredentials, Empty> Link{CallTo("auth.v1.OAuthConnection", "Link")};
}

struct ListenRequest {
    EProvider Provider = EProvider::Apple;
};
FIELDS(ListenRequest, Provider)

struct OAuthEvent {
    // The values follow from the order: 0, 1 and 2. An entry put anywhere but at the end would
    // renumber the ones after it.
    enum class EType : int32_t { Keepalive, Listening, Complete };
    EType Type = EType::Keepalive;
    std::string Url;
    OAuthCredentials Credentials;
};
FIELDS(OAuthEvent, Type, Url, Credentials)

namespace OAuth {
inline constexpr Method<void, ListenRequest, OAuthEvent> Listen{CallTo("oauth.OAuth", "Listen")};
}

struct DiscordUser {
    std::string DiscordId;
};
FIELDS(DiscordUser, DiscordId)

namespace Discord {
inline constexpr Method<DiscordClient, Empty, DiscordUser> WhoAmI{CallTo("user.Discord", "WhoAmI")};
}

struct UserIDList {
    std::vector<std::string> UserIds;
};
FIELDS(UserIDList, UserIds)

struct UserMap {
    // A map has each key once and sorts by key, so the users do not come back in the order of the
    // ids in the request.
    std::map<std::string, User> Users;
};
FIELDS(UserMap, Users)

struct SetUserDisplayNameRequest {
    std::string UserId;
    std::string DisplayName;
};
FIELDS(SetUserDisplayNameRequest, UserId, DisplayName)

struct SetUserFactionRequest {
    std::string UserId;
    // An empty faction in the user's record counts as none yet: only then does a bot pick "occult"
    // or "fixers".
    std::string Faction;
};
FIELDS(SetUserFactionRequest, UserId, Faction)

namespace Users {
inline constexpr Method<UsersClient, UserID, User> Get{CallTo("user.v1.Users", "Get")};
inline constexpr Method<UsersClient, UserID, Empty> Delete{CallTo("user.v1.Users", "Delete")};
inline constexpr Method<UsersClient, UserIDList, UserMap> GetMany{CallTo("user.v1.Users", "GetMany")};
// Answers with the whole user, which the bot's sign-in writes over its local record; without that,
// the old name would stay.
inline constexpr Method<UsersClient, SetUserDisplayNameRequest, User> SetDisplayName{
    CallTo("user.v1.Users", "SetDisplayName")};
inline constexpr Method<UsersClient, SetUserFactionRequest, User> SetFaction{CallTo("user.v1.Users", "SetFaction")};
}

struct MatchRequest {
    std::string Input;
};
FIELDS(MatchRequest, Input)

struct MatchResponse {
    bool Match = false;
};
FIELDS(MatchResponse, Match)

namespace Badwords {
inline constexpr Method<BadwordsClient, MatchRequest, MatchResponse> Match{CallTo("moderation.v1.Badwords", "Match")};
}

struct AvatarID {
    std::string AvatarId;
};
FIELDS(AvatarID, AvatarId)

struct AvatarIDList {
    std::vector<std::string> AvatarIds;
};
FIELDS(AvatarIDList, AvatarIds)

struct AvatarIDMap {
    std::map<std::string, std::string> UserAvatarIds;
};
FIELDS(AvatarIDMap, UserAvatarIds)

struct AvatarMap {
    std::map<std::string, Avatar> Avatars;
};
FIELDS(AvatarMap, Avatars)

namespace Avatars {
inline constexpr Method<AvatarsClient, AvatarID, Avatar> Get{CallTo("avatar.v1.Avatars", "Get")};
// Part of the sign-in: if this call fails, the player is not made the local user, though the
// tokens are already kept.
inline constexpr Method<AvatarsClient, UserID, AvatarID> GetIDForUser{CallTo("avatar.v1.Avatars", "GetIDForUser")};
// The avatars of several users take two calls: this one for the ids, then GetMany with the values
// of the map.
inline constexpr Method<AvatarsClient, UserIDList, AvatarIDMap> GetManyIDsForUsers{
    CallTo("avatar.v1.Avatars", "GetManyIDsForUsers")};
inline constexpr Method<AvatarsClient, AvatarIDList, AvatarMap> GetMany{CallTo("avatar.v1.Avatars", "GetMany")};
inline constexpr Method<AvatarsClient, Avatar, Empty> Set{CallTo("avatar.v1.Avatars", "Set")};
}

}
