// The calls between this program and its backend. The messages and stubs generated from the .proto files are a library
// of their own, for the .cpp files of backend/.
#pragma once
#include <array>
#include <chrono>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

#include "engine/Fields.h"

namespace Drovix::DB {

/// The two backends of a role, with one channel each. The configuration has the same spelling mistake, "Enpoint".
enum class EBackendEnpointType : int32_t { Global, Regional };
VALUES(EBackendEnpointType, Global, Regional)

}

namespace Drovix::Backend {

enum class ECallKind : uint8_t { Unary, Stream };

/// The part of a call that nobody may read on its way.
enum class ESecret : uint8_t {
    None,
    InMessage,  ///< a password or token in the request or the reply; no bearer token
    Bearer,     ///< the bearer token of this process, which goes with the call
};

struct Call {
    std::string_view Service;
    std::string_view Method;
    ECallKind Kind;
    DB::EBackendEnpointType Endpoint;
    ESecret Secret;
    std::chrono::seconds Deadline{0};  ///< 0: none
};

/// Every call that this program makes.
inline constexpr auto CALLS = [] {
    using enum ECallKind;
    using enum DB::EBackendEnpointType;
    using enum ESecret;
    return std::to_array<Call>({
        {"auth.Authentication", "PasswordSignin", Unary, Global, InMessage},
        {"auth.Authentication", "PasswordSignup", Unary, Global, InMessage},
        {"auth.v1.QuickSigninConnection", "Signin", Unary, Regional, InMessage},
        {"auth.v1.LoginPasswordConnection", "Signin", Unary, Regional, InMessage},
        {"auth.v1.OAuthConnection", "Signin", Unary, Regional, InMessage},
        {"auth.v1.OAuthConnection", "Link", Unary, Regional, Bearer},
        {"auth.v1.Authentication", "RefreshAuthToken", Unary, Regional, Bearer},
        {"auth.v1.Authentication", "RefreshServerToken", Unary, Regional, Bearer},
        {"auth.v1.Authentication", "CheckAuthTokenSignature", Unary, Regional, Bearer},
        {"oauth.OAuth", "Listen", Stream, Regional, InMessage},
        {"user.Discord", "WhoAmI", Unary, Regional, Bearer},
        {"user.v1.Users", "Get", Unary, Regional, Bearer},
        {"user.v1.Users", "GetMany", Unary, Regional, Bearer},
        {"user.v1.Users", "SetDisplayName", Unary, Regional, Bearer},
        {"user.v1.Users", "SetFaction", Unary, Regional, Bearer},
        {"user.v1.Users", "Delete", Unary, Regional, Bearer},
        {"faction.v1.Picker", "PickFaction", Unary, Regional, Bearer},
        {"moderation.v1.Bans", "Ban", Unary, Regional, Bearer},
        {"moderation.v1.Bans", "Unban", Unary, Regional, Bearer},
        {"moderation.v1.Bans", "Scan", Stream, Regional, Bearer},
        {"moderation.v1.Bans", "Watch", Stream, Regional, Bearer},
        {"moderation.v1.Mutes", "Mute", Unary, Regional, Bearer},
        {"moderation.v1.Mutes", "Unmute", Unary, Regional, Bearer},
        {"moderation.v1.Mutes", "Scan", Stream, Regional, Bearer},
        {"moderation.v1.Mutes", "Watch", Stream, Regional, Bearer},
        {"moderation.v1.Names", "RequestChange", Unary, Regional, Bearer},
        {"moderation.v1.Reports", "ReportUser", Unary, Regional, Bearer},
        {"moderation.v1.Badwords", "Match", Unary, Regional, Bearer},
        {"world.v1.Worlds", "Get", Unary, Regional, None, std::chrono::seconds(10)},
        {"world.v1.OpenHours", "IsOpen", Unary, Regional, Bearer},
        {"world.v1.Players", "BatchUpdate", Unary, Regional, Bearer},
        {"world.v1.WaitingLine", "AddPlayers", Unary, Regional, Bearer},
        {"world.v1.WaitingLine", "RemovePlayers", Unary, Regional, Bearer},
        {"world.v1.WaitingLine", "Get", Unary, Regional, Bearer},
        {"world.v1.WaitingLine", "Flush", Unary, Regional, Bearer},
        {"world.v1.WaitingLine", "Watch", Stream, Regional, Bearer},
        {"world.v1.Routing", "GetServer", Unary, Regional, Bearer},
        {"world.v1.Whitelists", "Watch", Stream, Regional, Bearer},
        {"world.v1.Sessions", "Get", Unary, Regional, Bearer},
        {"world.v1.Sessions", "Watch", Stream, Regional, Bearer},
        {"world.v1.Sessions", "SessionDecided", Unary, Regional, Bearer},
        {"world.v1.Sessions", "SessionEnded", Unary, Regional, Bearer},
        {"world.v1.Sessions", "JoinPlayer", Unary, Regional, Bearer},
        {"world.v1.Sessions", "RemovePlayer", Unary, Regional, Bearer},
        {"world.v1.SharedState", "BatchUpdate", Unary, Regional, Bearer},
        {"world.v1.SharedState", "GetAll", Unary, Regional, Bearer},
        {"world.v1.SharedState", "Watch", Stream, Regional, Bearer},
        {"progression.v3.AdventurePass", "GetAllSteps", Unary, Global, Bearer},
        {"progression.v3.UserProgressions", "Get", Unary, Global, Bearer},
        {"progression.v3.UserProgressions", "AddXP", Unary, Global, Bearer},
        {"progression.v3.UserProgressions", "ClaimReward", Unary, Global, Bearer},
        {"shop.v1.Bank", "GetMany", Unary, Global, Bearer},
        {"shop.v1.Bank", "AddMoney", Unary, Global, Bearer},
        {"shop.v1.Bank", "RemoveMoney", Unary, Global, Bearer},
        {"shop.v1.Shop", "GetDailyOffer", Unary, Global, Bearer},
        {"shop.v1.Shop", "GetBoosterPacks", Unary, Global, Bearer},
        {"shop.v1.Shop", "BuyFromDaily", Unary, Global, Bearer},
        {"shop.v1.Shop", "BuyBooster", Unary, Global, Bearer},
        {"shop.v1.Shop", "BuyAvatarAsset", Unary, Global, Bearer},
        {"card.v1.Templates", "GetAll", Unary, Global, Bearer},
        {"card.v1.Collections", "Get", Unary, Global, Bearer},
        {"card.v1.Collections", "CreateCard", Unary, Global, Bearer},
        {"card.v1.Collections", "CreateCardsFromBooster", Unary, Global, Bearer},
        {"card.v1.Decks", "Get", Unary, Global, Bearer},
        {"card.v1.Decks", "AddCard", Unary, Global, Bearer},
        {"card.v1.Decks", "RemoveCard", Unary, Global, Bearer},
        {"avatar.Assets", "List", Unary, Regional, Bearer},
        {"avatar.Assets", "GetOwned", Unary, Regional, Bearer},
        {"avatar.v1.Avatars", "Set", Unary, Regional, Bearer},
        {"avatar.v1.Avatars", "Get", Unary, Regional, Bearer},
        {"avatar.v1.Avatars", "GetIDForUser", Unary, Regional, Bearer},
        {"avatar.v1.Avatars", "GetMany", Unary, Regional, Bearer},
        {"avatar.v1.Avatars", "GetManyIDsForUsers", Unary, Regional, Bearer},
    });
}();

/// A call without a row does not compile.
consteval const Call& CallTo(std::string_view p_service, std::string_view p_method) {
    for (const Call& call : CALLS) {
        if (call.Service == p_service && call.Method == p_method) return call;
    }
    throw std::invalid_argument("add the call to CALLS");
}

/// The connection over which a call goes.
struct Channel {
    std::string_view Host;  ///< name or address
    bool IsEncrypted = true;
};

/// A password or token would have been readable on its way.
class UnsafeChannel : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Name of the metadata entry that holds the bearer token. gRPC refuses names with capitals.
inline constexpr const char* AUTHORIZATION = "authorization";

/// This check never asks a name server, because a channel might get another answer from it.
bool IsThisMachine(std::string_view p_host);

/// The value of that entry; empty for a call that has none. Ask before every call, sign-in included: throws
/// UnsafeChannel where a secret would go to another machine unencrypted.
std::string Authorize(const Call& p_call, const Channel& p_channel, std::string_view p_token = {});

}
