/*
 * Checks for each call of the game who may make it: somebody without a token, somebody with a
 * false one, a player or the game server. The tests run over the table Backend::CALLS, so a new
 * call is tested as soon as it stands there. FOR_ONESELF and FOR_PLAYERS hold what is open to
 * players, and a call with a token that is in neither must be denied to them. Whoever opens a call
 * to players must therefore add it to one of the two.
 */
#include "data/backend/Calls.h"
#include "tests/services/Caller.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
using Rights = ServicesTest;

// Adds one method by hand to those of the table. As a set, it counts a method once even if the
// table has it twice.
std::set<std::string> MethodsOfTheGame() {
    std::set<std::string> methods = {"auth.v1.Authentication/CheckAuthTokenSignature"};
    for (const Backend::Call& call : Backend::CALLS)
        methods.insert(std::string(call.Service) + "/" + std::string(call.Method));
    return methods;
}

/// The calls that players may make only for themselves, with the field of the request that names the user.
const std::map<std::string, std::string> FOR_ONESELF = {
    {"user.v1.Users/SetFaction", "user_id"},
    {"user.v1.Users/Delete", "user_id"},
    {"avatar.Assets/GetOwned", "id"},
    {"card.v1.Collections/Get", "id"},
    {"card.v1.Decks/Get", "id"},
    {"progression.v3.UserProgressions/Get", "user_id"},
    {"shop.v1.Bank/GetMany", "user_ids"},
    {"shop.v1.Shop/GetDailyOffer", "user_id"},
    {"shop.v1.Shop/GetBoosterPacks", "user_id"},
    {"shop.v1.Shop/BuyFromDaily", "user_id"},
    {"shop.v1.Shop/BuyBooster", "user_id"},
    {"shop.v1.Shop/BuyAvatarAsset", "user_id"},
};

// Open to players whichever user the request names.
const std::set<std::string> FOR_PLAYERS = {
    "auth.v1.Authentication/RefreshAuthToken",
    "auth.v1.OAuthConnection/Link",
    "user.Discord/WhoAmI",
    "user.v1.Users/Get",
    "user.v1.Users/GetMany",
    "faction.v1.Picker/PickFaction",
    "moderation.v1.Badwords/Match",
    "world.v1.OpenHours/IsOpen",
    "world.v1.Routing/GetServer",
    "progression.v3.AdventurePass/GetAllSteps",
    "card.v1.Templates/GetAll",
    "avatar.Assets/List",
    "avatar.v1.Avatars/Get",
    "avatar.v1.Avatars/GetMany",
    "avatar.v1.Avatars/GetIDForUser",
    "avatar.v1.Avatars/GetManyIDsForUsers",
};

TEST_F(Rights, EveryCallOfTheGameIsServedAndNoOther) {
    // Keeps the loop from passing because the table has lost its entries.
    EXPECT_GE(MethodsOfTheGame().size(), 72);
    for (const std::string& method : MethodsOfTheGame()) {
        // These say nothing until somebody is banned or muted.
        if (method == "moderation.v1.Bans/Watch" || method == "moderation.v1.Mutes/Watch") continue;
        // The request is empty, so a refusal is fine. The statuses below would mean that the
        // method is missing, breaks or never answers.
        const EStatus status = m_server.Try(method);
        EXPECT_NE(status, Unimplemented) << method;
        EXPECT_NE(status, Internal) << method;
        EXPECT_NE(status, DeadlineExceeded) << method;
    }
    for (const char* method : {"user.v1.Users/SetPerms", "shop.v1.Bank/Reset", "user.Users/List"})
        EXPECT_EQ(m_server.Try(method), Unimplemented) << method;
}

TEST_F(Rights, ACallThatCarriesATokenNeedsOneAndAPlayersOpensOnlyWhatClientsDo) {
    const Caller ann = Player("Ann");
    Caller forger = m_anybody;
    forger.Token = std::string(64, '0');
    for (const Backend::Call& call : Backend::CALLS) {
        if (call.Secret != Backend::ESecret::Bearer) continue;
        const std::string method = std::string(call.Service) + "/" + std::string(call.Method);
        EXPECT_EQ(m_anybody.Try(method), Unauthenticated) << method;
        EXPECT_EQ(forger.Try(method), Unauthenticated) << method;
        // An empty request names no user, so the next test tries these with one.
        if (FOR_ONESELF.contains(method)) continue;
        // Compares two truths, so it fails both when a call is open that shouldn't be and when one
        // is closed that players need.
        EXPECT_EQ(ann.Try(method) == PermissionDenied, !FOR_PLAYERS.contains(method)) << method;
    }
}

TEST_F(Rights, APlayerActsForTheOwnUserOnlyAndGrantsItNothing) {
    for (const auto& [method, field] : FOR_ONESELF) {
        // Signs both in anew for each method, because Users/Delete removes Ann and comes before
        // Users/SetFaction in the order of the map.
        const Caller ann = Player("Ann"), bob = Player("Bob");
        const Json request = {{field, field == "user_ids" ? Json::array({ann.Id}) : Json(ann.Id)}};
        // Bob goes first, as Ann's own call may delete the account. For her any status but a
        // denial will do.
        EXPECT_EQ(bob.Try(method, request), PermissionDenied) << method;
        EXPECT_NE(ann.Try(method, request), PermissionDenied) << method;
    }
    const Caller ann = Player("Ann");
    // Ann names herself here and is still denied: these give or lift something, which is up to the
    // server.
    for (const char* method : {"card.v1.Collections/CreateCard", "card.v1.Collections/CreateCardsFromBooster",
                               "card.v1.Decks/AddCard", "moderation.v1.Bans/Unban", "moderation.v1.Mutes/Unmute",
                               "world.v1.Sessions/JoinPlayer", "progression.v3.UserProgressions/ClaimReward"})
        EXPECT_EQ(ann.Try(method, {{"user_id", ann.Id}}), PermissionDenied) << method;
}

TEST_F(Rights, OutsideProvidersAreRefusedAndNotAsABan) {
    const Caller ann = Player("Ann");
    // The status must differ from PermissionDenied, which would look like a ban.
    for (const char* method : {"auth.v1.OAuthConnection/Signin", "auth.v1.OAuthConnection/Link", "oauth.OAuth/Listen"})
        EXPECT_EQ(ann.Try(method), FailedPrecondition) << method;
    EXPECT_EQ(ann.Ask("user.Discord/WhoAmI")["discord_id"], "");
}

}
}
