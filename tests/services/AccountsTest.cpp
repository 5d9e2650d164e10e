/*
 * Makes calls to the account services and checks who gets in, what each token opens and how much a
 * single caller may use up. The tests act through callers: m_anybody has not signed in, Player
 * returns a signed-in player and m_server speaks as a game server. They steer the services through
 * m_services, where ComeFrom sets the address that later calls seem to come from, Skip moves the
 * clock, and Hold keeps calls to a method waiting until Heal. These settings last until they are
 * changed, so their order within a test matters. Some tests open a Call on the store to read or
 * change rows directly, and commit what they change.
 */
#include <grpcpp/create_channel.h>
#include <grpcpp/generic/generic_stub.h>
#include <grpcpp/security/credentials.h>

#include <fstream>
#include <future>
#include <list>
#include <sstream>

#include "engine/LoginProof.h"
#include "services/Secrets.h"
#include "tests/services/Caller.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
using namespace std::chrono_literals;
using Accounts = ServicesTest;

// Callers take a method as service and name without a leading slash, unlike the raw gRPC call in
// SilentCall.
constexpr const char* SIGN_IN = "auth.v1.LoginPasswordConnection/Signin";
constexpr const char* QUICK_SIGN_IN = "auth.v1.QuickSigninConnection/Signin";
constexpr const char* REFRESH = "auth.v1.Authentication/RefreshAuthToken";

Json Of(const Caller& p_user) { return {{"user_id", p_user.Id}}; }
// Works for callers that hold the reply to their own sign-in, since the token is taken from there.
Json QuickTokenOf(const Caller& p_user) { return {{"quick_signin_token", p_user.SignIn["quick_signin_token"]}}; }

TEST_F(Accounts, AreMadeByTheFirstSignInAndThenNeedTheirPassword) {
    const Caller ann = m_anybody.SignedIn({"ann@example.org", "right"});
    EXPECT_EQ(ann.SignIn["user_created"], true);
    const Json record = ann.Ask("user.v1.Users/Get", Of(ann));
    EXPECT_EQ(record["perms"], "User");
    EXPECT_EQ(record["display_name"], "");

    // Capital letters in an address make no difference, so this finds the account of before
    // instead of making a second one.
    const Caller again = m_anybody.SignedIn({"Ann@Example.org", "right"});
    EXPECT_EQ(again.SignIn["user_created"], false);
    EXPECT_EQ(again.Id, ann.Id);
    EXPECT_EQ(m_anybody.Ask(QUICK_SIGN_IN, QuickTokenOf(ann))["user_id"], ann.Id);

    const Json wrong = {{"login", "ann@example.org"}, {"password", "wrong"}};
    EXPECT_EQ(m_anybody.Try(SIGN_IN, wrong), Unauthenticated);
    // Unlike the sign-in above, this pair of methods keeps its two jobs apart: one does not make
    // accounts, the other does not open existing ones.
    EXPECT_EQ(m_anybody.Try("auth.Authentication/PasswordSignin", wrong), Unauthenticated);
    EXPECT_EQ(m_anybody.Try("auth.Authentication/PasswordSignup", wrong), AlreadyExists);
    EXPECT_EQ(m_anybody.Try(SIGN_IN, {{"login", "bob@example.org"}}), InvalidArgument);
    EXPECT_EQ(m_anybody.Try(SIGN_IN, {{"login", "ann@example.org"}, {"password", std::string(9000, 'x')}}),
              InvalidArgument);
    EXPECT_EQ(m_anybody.Try("auth.Authentication/PasswordSignin"), Unauthenticated) << "bots have no login";
}

TEST_F(Accounts, ABlankMakesNoSecondOneAndNewOnesNeedAnAddress) {
    const Caller ann = m_anybody.SignedIn({"ann@example.org", "right"});
    EXPECT_EQ(m_anybody.SignedIn({" ann@example.org \n", "right"}).Id, ann.Id);
    // Covers a missing sign or half, a blank or a second sign inside, a leading dash, a control
    // character and a login that is empty once trimmed.
    for (const char* text : {"no address", "ann", "@example.org", "ann@", "ann @example.org", "a@b@c",
                             "-ann@example.org", "ann\u009b@example.org", " "})
        EXPECT_EQ(m_anybody.Try(SIGN_IN, {{"login", text}, {"password", "x"}}), InvalidArgument) << text;
    // The apostrophe is allowed and must get through the database query as plain text.
    m_anybody.SignedIn({"o'brien@example.org", "x"});

    // An earlier version made this account.
    {
        Call call(m_services.Store());
        // Written straight into the table, because the service would refuse such a login for a new
        // account. Signing in below must find it exactly as stored, blank included, although
        // trimming is the rule for others.
        call.Db.Run("UPDATE users SET login = 'ann ' WHERE id = ?", {ann.Id});
        call.Commit();
    }
    EXPECT_EQ(m_anybody.SignedIn({"ann ", "right"}).Id, ann.Id);
}

TEST_F(Accounts, GuessesGetGrowingPausesThatHarmNobodyElsewhere) {
    const Credential credential{"ann@example.org", "right"};
    const auto signIn = [&](const char* p_password, const std::string& p_login = "ann@example.org") {
        return m_anybody.Try(SIGN_IN, {{"login", p_login}, {"password", p_password}});
    };
    m_services.ComeFrom("192.0.2.1");
    const Caller ann = m_anybody.SignedIn(credential);
    m_anybody.SignedIn({"bob@example.org", "right"});

    // From here on the calls come from an address where neither Ann nor Bob has signed in. Eve
    // makes her account here, so for her it is a familiar place.
    m_services.ComeFrom("192.0.2.66");
    m_anybody.SignedIn({"eve@example.org", "right"});
    // Eleven wrong guesses still get an answer. After them the address has to pause, and even the
    // right password is refused.
    for (int guess = 0; guess < 11; ++guess) EXPECT_EQ(signIn("wrong"), Unauthenticated) << guess;
    EXPECT_EQ(signIn("right"), ResourceExhausted);
    EXPECT_EQ(signIn("right", "bob@example.org"), ResourceExhausted) << "the next account is no way out";
    EXPECT_EQ(signIn("right", "eve@example.org"), Ok) << "she has signed in here before";
    EXPECT_EQ(signIn("wrong"), ResourceExhausted) << "and that is no way out either";
    m_services.Skip(2s);
    // The first pause is over after two seconds, so this guess is checked again. It starts the
    // second pause, which one second does not end.
    EXPECT_EQ(signIn("wrong"), Unauthenticated);
    m_services.Skip(1s);
    EXPECT_EQ(signIn("wrong"), ResourceExhausted) << "the second pause is longer";
    // The quick sign-in is not held up by the pause, and it makes this address a familiar place
    // for Ann. That is why her password works on the next line although the pause is still on.
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN, QuickTokenOf(ann)), Ok);
    EXPECT_EQ(signIn("right"), Ok) << "now she isn't new here any more";

    m_services.ComeFrom("192.0.2.1");
    EXPECT_EQ(signIn("right"), Ok);
    // At a familiar place the slips count against the account and not the address: after six of
    // them Ann has to wait, while Bob signs in from the same address.
    for (int slip = 0; slip < 6; ++slip) EXPECT_EQ(signIn("wrong"), Unauthenticated) << slip;
    EXPECT_EQ(signIn("right"), ResourceExhausted);
    EXPECT_EQ(signIn("right", "bob@example.org"), Ok);
    m_services.Skip(1min);
    EXPECT_EQ(signIn("right"), Ok);
}

TEST_F(Accounts, SixtyGuessesAtOnceDelayNeitherPlayersNorServersElsewhere) {
    const Json right = {{"login", "ann@example.org"}, {"password", "right"}};
    m_services.ComeFrom("192.0.2.1");
    m_anybody.Ask(SIGN_IN, right);
    const Caller bob = m_anybody.SignedIn({"bob@example.org", "right"});
    {
        // Each guess takes so long that even a busy machine ends this test before the tenth guess.
        std::string slow = HashOfPassword("right", false);
        // Raises t from 2 to 20 in Bob's stored hash, which makes each check of his password
        // slower. If the text were missing, find would return npos and replace would throw, so a
        // changed format cannot go unnoticed.
        slow.replace(slow.find("t=2,"), 4, "t=20,");
        Call call(m_services.Store());
        call.Db.Run("UPDATE users SET password_hash = ? WHERE id = ?", {slow, bob.Id});
        call.Commit();
    }
    m_services.ComeFrom("192.0.2.66");
    const int before = m_services.CallsTo(SIGN_IN);
    std::vector<std::unique_ptr<Caller::Pending>> guesses;
    while (guesses.size() < 60)
        guesses.push_back(m_anybody.Start(SIGN_IN, {{"login", "bob@example.org"}, {"password", "wrong"}}, false));
    // Goes on once all sixty have arrived, so that the sign-ins below have to compete with them.
    Await("the guesses", [&] { return m_services.CallsTo(SIGN_IN) >= before + 60; });

    m_services.ComeFrom("192.0.2.1");
    EXPECT_EQ(m_anybody.Try(SIGN_IN, right), Ok);
    m_services.ComeFrom("");
    m_anybody.SignedIn(m_services.Server());
    const Call call(m_services.Store());
    // A pause of 0 shows that too few guesses had been answered to start one. The sign-ins above
    // therefore got through while guesses were still waiting, not after them.
    EXPECT_EQ(call.WrongPasswords.PauseOf("192.0.2.66", call.Now), 0) << "their tenth is still to come";
}

TEST_F(Accounts, AnAddressMakesAsManyAsASchoolNeedsAndThisMachineAnyNumber) {
    const auto signUp = [&](int p_number) {
        return m_anybody.Try(SIGN_IN, {{"login", std::to_string(p_number) + "@example.org"}, {"password", "x"}});
    };
    for (int account = 0; account < 510; ++account) ASSERT_EQ(signUp(account), Ok) << account;
    m_services.ComeFrom("192.0.2.1");
    // These are 501 new accounts, 1000 to 1500, from one address. The next is refused there but
    // accepted from another, while the 510 above came from this machine without any limit.
    for (int account = 1000; account < 1501; ++account) ASSERT_EQ(signUp(account), Ok) << account;
    EXPECT_EQ(signUp(1501), ResourceExhausted);
    EXPECT_EQ(signUp(1), Ok) << "it exists";
    m_services.ComeFrom("192.0.2.2");
    EXPECT_EQ(signUp(1501), Ok);
}

TEST_F(Accounts, NobodyCollectsTokensOrPlacesWithoutEnd) {
    const Caller ann = Player("Ann");
    Caller newest = ann;
    for (int token = 0; token < 120; ++token) newest.Token = newest.Ask(REFRESH)["authorization_token"];
    // The query names no user, so the bearer tokens of others count as well.
    EXPECT_LE(Call(m_services.Store()).Db.First("SELECT COUNT(*) FROM tokens WHERE kind = 'bearer'")->Number(), 102);
    EXPECT_EQ(newest.Try(REFRESH), Ok);
    // Tokens made now bear earlier times than the ones already stored. If the earliest were
    // dropped first, a new token would be gone as soon as it was made. Two are made from the same
    // one to show that the second does not push out the first.
    m_services.Skip(-2h);
    Caller other = newest;
    other.Token = newest.Ask(REFRESH)["authorization_token"];
    newest.Token = newest.Ask(REFRESH)["authorization_token"];
    for (const Caller& caller : {newest, other})
        EXPECT_EQ(caller.Try(REFRESH), Ok) << "after somebody has set the clock back";
    // Each refresh from a new address adds a familiar place. After 120 addresses, 100 of them are
    // left.
    for (int place = 0; place < 120; ++place) {
        m_services.ComeFrom("192.0.2." + std::to_string(place));
        newest.Token = newest.Ask(REFRESH)["authorization_token"];
    }
    EXPECT_EQ(
        Call(m_services.Store()).Db.First("SELECT COUNT(*) FROM familiar_places WHERE user = ?", {ann.Id})->Number(),
        100);
}

TEST_F(Accounts, SigningUpAsServersDoMakesNoServer) {
    const Json credential = {{"login", "rogue@example.org"}, {"password", "x"}};
    // This method makes no account on the first try, so the sign-up has to come first.
    EXPECT_EQ(m_anybody.Try("auth.Authentication/PasswordSignin", credential), Unauthenticated);
    m_anybody.Ask("auth.Authentication/PasswordSignup", credential);
    Caller rogue = m_anybody;
    rogue.Token = m_anybody.Ask("auth.Authentication/PasswordSignin", credential)["authorization_token"];
    EXPECT_EQ(rogue.Try("shop.v1.Bank/AddMoney"), PermissionDenied);

    m_services.Grant("rogue@example.org", "admin");
    const Json id = {{"user_id", m_services.UserId("rogue@example.org")}};
    // The level is given as "admin" and comes back as "Admin", so case does not matter when
    // granting. Even this highest level does not open what is meant for servers.
    EXPECT_EQ(rogue.Ask("user.v1.Users/Get", id)["perms"], "Admin");
    EXPECT_EQ(rogue.Try("shop.v1.Bank/AddMoney"), PermissionDenied);
    EXPECT_THROW(m_services.Grant("rogue@example.org", "King"), Refusal);
    EXPECT_THROW(m_services.Grant("nobody@example.org", "Mod"), Refusal);
    EXPECT_THROW(m_services.Grant(m_services.Server().Email, "User"), Refusal) << "no server could work any more";
}

TEST_F(Accounts, TokensRunOutAndEachOpensItsOwnDoorOnly) {
    const Caller ann = Player("Ann");
    // The signature and the quick token come from the same reply as the bearer token, but neither
    // may stand in for it, nor the other way round.
    for (const char* other : {"authorization_token_signature", "quick_signin_token"}) {
        Caller thief = m_anybody;
        thief.Token = ann.SignIn[other];
        EXPECT_EQ(thief.Try(REFRESH), Unauthenticated) << other;
    }
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN, {{"quick_signin_token", ann.Token}}), Unauthenticated);

    m_services.Skip(40min);
    Caller refreshed = ann;
    refreshed.Token = ann.Ask(REFRESH)["authorization_token"];
    m_services.Skip(40min);
    // The first token is now 80 minutes old and the refreshed one 40. The first has run out and
    // the second has not, so refreshing gives a new life and does not prolong the old token.
    EXPECT_EQ(ann.Try(REFRESH), Unauthenticated);
    EXPECT_EQ(refreshed.Try(REFRESH), Ok);
    m_services.Skip(std::chrono::days(399));
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN, QuickTokenOf(ann)), Ok);
    m_services.Skip(std::chrono::days(401));
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN, QuickTokenOf(ann)), Unauthenticated);
    // An expired token is refused but must not be deleted on sight. Once the clock is back, it has
    // to work again.
    m_services.Skip(std::chrono::days(-401));
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN, QuickTokenOf(ann)), Ok) << "the clock was wrong";
}

TEST_F(Accounts, ASignatureConfirmsItsOwnUserOnly) {
    const Caller ann = Player("Ann"), bob = Player("Bob");
    // Wraps the signature the way the engine hands it over and lets a server ask whether it
    // belongs to the claimed user.
    const auto check = [&](const Caller& p_claimed, const Json& p_signature) {
        return m_server.Try("auth.v1.Authentication/CheckAuthTokenSignature",
                            {{"user_id", p_claimed.Id},
                             {"auth_token_signature", Engine::LoginProof::Sign(7, std::string(p_signature))}});
    };
    EXPECT_EQ(check(ann, ann.SignIn["authorization_token_signature"]), Ok);
    EXPECT_EQ(check(ann, ann.Ask(REFRESH)["authorization_token_signature"]), Ok);
    EXPECT_EQ(check(ann, bob.SignIn["authorization_token_signature"]), PermissionDenied);
    EXPECT_EQ(check(ann, ""), PermissionDenied);
}

TEST_F(Accounts, NoSecretIsStoredOrLoggedReadably) {
    const Caller ann = m_anybody.SignedIn({"ann@example.org", "correct horse"});
    std::ostringstream stored;
    for (const auto& file : std::filesystem::directory_iterator(m_services.Folder())) {
        using std::filesystem::perms;
        EXPECT_EQ(file.status().permissions(), perms::owner_read | perms::owner_write) << file;
        // This one file is left out of the search, though its permissions are checked like those
        // of the others.
        if (file.path().filename() != "server.env") stored << std::ifstream(file.path()).rdbuf();
    }
    // The address is stored readably, so finding it proves that the search looks at the real data.
    // Without this check, an empty result would let the test pass.
    ASSERT_NE(stored.str().find("ann@example.org"), std::string::npos);
    for (const std::string& secret :
         std::vector<std::string>{"correct horse", m_services.Server().Password, ann.Token,
                                  ann.SignIn["authorization_token_signature"], ann.SignIn["quick_signin_token"]}) {
        EXPECT_EQ(stored.str().find(secret), std::string::npos) << secret;
        EXPECT_FALSE(m_log.Contains(secret));
    }
}

TEST_F(Accounts, ALocalAccountKeepsItsPasswordAndThrowsOutWhoTookItsAddress) {
    const Caller squatter = m_anybody.SignedIn({"Ann@marrowvale.invalid", "mine"});
    // Asking for the local player gives Ann the address that the squatter had taken, in spite of
    // the other spelling, and ends the squatter's token. Asking again returns the same password.
    const Credential ann = m_services.Player("Ann");
    EXPECT_EQ(squatter.Try(REFRESH), Unauthenticated);
    EXPECT_EQ(m_services.Player("Ann").Password, ann.Password);
    EXPECT_THROW(m_services.Player("../Ann"), Refusal);
    EXPECT_THROW(m_services.Player("Server"), Refusal);
}

TEST_F(Accounts, ABanIsToldToServersAndClosesEveryDoorUntilItIsLifted) {
    const Caller ann = Player("Ann");
    // Opened before the ban, so that its event arrives on this stream.
    const auto bans = m_server.Watch("moderation.v1.Bans/Watch");
    m_server.Ask("moderation.v1.Bans/Ban", Of(ann));
    EXPECT_EQ(bans->Next(), Json({{"user_id", ann.Id}, {"event_type", "BANNED"}}));
    EXPECT_EQ(m_server.Ask("moderation.v1.Bans/Scan")["user_ids"], Json::array({ann.Id}));
    const Credential credential = m_services.Player("Ann");
    EXPECT_EQ(m_anybody.Try(SIGN_IN, {{"login", credential.Email}, {"password", credential.Password}}),
              PermissionDenied);
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN, QuickTokenOf(ann)), PermissionDenied);
    EXPECT_EQ(ann.Try(REFRESH), PermissionDenied);

    m_server.Ask("moderation.v1.Bans/Unban", Of(ann));
    EXPECT_EQ(bans->Next(), Json({{"user_id", ann.Id}, {"event_type", "UNBANNED"}}));
    // The token from before the ban works again, so a ban blocks tokens without deleting them.
    EXPECT_EQ(ann.Try(REFRESH), Ok);
    EXPECT_EQ(m_server.Try("moderation.v1.Bans/Ban", Of(m_server)), FailedPrecondition);
}

TEST_F(Accounts, OnlyModeratorsActOnOthersAndNobodyOnAHigherLevel) {
    const Caller ann = Player("Ann"), bob = Player("Bob"), cyd = Player("Cyd"), dan = Player("Dan"),
                 eve = Player("Eve");
    m_services.Grant(m_services.Player("Ann").Email, "Mod");
    m_services.Grant(m_services.Player("Bob").Email, "Admin");
    m_services.Grant(m_services.Player("Cyd").Email, "Mod");
    // Banning comes last, and within each round Ann acts before Bob acts on her. After the loop
    // Ann, Cyd and Eve are banned, which the checks at the end rely on. A moderator may act on an
    // equal, as Ann does on Cyd, but not on Bob, who is an admin.
    for (const char* method :
         {"moderation.v1.Names/RequestChange", "moderation.v1.Mutes/Mute", "moderation.v1.Bans/Ban"}) {
        const auto act = [&](const Caller& p_by, const Caller& p_on) {
            return m_server.Try(method, {{"moderator_id", p_by.Id}, {"user_id", p_on.Id}});
        };
        EXPECT_EQ(act(dan, eve), PermissionDenied) << method;
        EXPECT_EQ(act(ann, eve), Ok) << method;
        // Without a moderator_id the server acts in its own name and needs no level.
        EXPECT_EQ(m_server.Try(method, Of(eve)), Ok) << method << " by the server itself";
        EXPECT_EQ(act(ann, bob), PermissionDenied) << method;
        EXPECT_EQ(act(ann, cyd), Ok) << method;
        EXPECT_EQ(act(bob, ann), Ok) << method;
    }
    for (const char* method : {"moderation.v1.Mutes/Unmute", "moderation.v1.Bans/Unban"})
        EXPECT_EQ(m_server.Try(method, {{"moderator_id", dan.Id}, {"user_id", eve.Id}}), PermissionDenied) << method;
    for (const Caller& who : {ann, cyd})
        EXPECT_EQ(m_server.Try("moderation.v1.Bans/Unban", {{"moderator_id", ann.Id}, {"user_id", who.Id}}),
                  PermissionDenied)
            << "she is banned herself";
}

TEST_F(Accounts, ADeletedOneLeavesNothingBehindAndHarmsNoBatch) {
    const Caller ann = Player("Ann"), bob = Player("Bob");
    // Gives Ann a card and a place in a world, so that deleting her has something to clear away.
    // It is the one card in the table, which is why the check below can ask for any row.
    m_server.Ask("card.v1.Collections/CreateCard", {{"user_id", ann.Id}, {"template_id", "Boots"}});
    m_server.Ask("world.v1.Players/BatchUpdate",
                 {{"world_instance", "1"}, {"set_players", Json::array({{{"user_id", ann.Id}}})}});
    const auto bans = m_server.Watch("moderation.v1.Bans/Watch");
    ann.Ask("user.v1.Users/Delete", Of(ann));
    EXPECT_EQ(bans->Next(), Json({{"user_id", ann.Id}, {"event_type", "BANNED"}})) << "her player must go";
    EXPECT_EQ(m_server.Ask("moderation.v1.Bans/Scan")["user_ids"], Json::array({ann.Id})) << "on new servers, too";
    EXPECT_EQ(ann.Try(REFRESH), Unauthenticated);
    EXPECT_FALSE(Call(m_services.Store()).Db.First("SELECT 1 FROM cards"));

    // Each batch names Ann next to Bob. Her id must be passed over without an error, so that Bob
    // still gets his part.
    const Json both = {{"user_ids", Json::array({ann.Id, bob.Id})}}, five = {{ann.Id, 5}, {bob.Id, 5}};
    EXPECT_EQ(bob.Ask("user.v1.Users/GetMany", both)["users"].size(), 1);
    EXPECT_EQ(bob.Ask("avatar.v1.Avatars/GetManyIDsForUsers", both)["user_avatar_ids"].size(), 1);
    EXPECT_EQ(m_server.Ask("shop.v1.Bank/AddMoney", {{"user_money", five}})["user_money"], Json({{bob.Id, "5"}}));
    EXPECT_EQ(m_server.Ask("progression.v3.UserProgressions/AddXP", {{"user_xp", five}})["user_progressions"].size(),
              1);
}

TEST_F(Accounts, NobodyHoldsUpTheOthersByAskingForMuchAtOnce) {
    const Caller ann = Player("Ann");
    for (const auto& [method, field] :
         {std::pair("user.v1.Users/GetMany", "user_ids"), std::pair("shop.v1.Bank/GetMany", "user_ids"),
          std::pair("avatar.v1.Avatars/GetMany", "avatar_ids"),
          std::pair("avatar.v1.Avatars/GetManyIDsForUsers", "user_ids")}) {
        // Repeated ids count one by one. A player may ask for 1'000 and not for 1'001, while a
        // server may ask for 10'000.
        EXPECT_EQ(ann.Try(method, {{field, std::vector(1'000, ann.Id)}}), Ok) << method;
        EXPECT_EQ(ann.Try(method, {{field, std::vector(1'001, ann.Id)}}), InvalidArgument) << method;
        EXPECT_EQ(m_server.Try(method, {{field, std::vector(10'000, ann.Id)}}), Ok) << method;
    }
    EXPECT_EQ(ann.Try("moderation.v1.Badwords/Match", {{"input", std::string(1000, 'a')}}), InvalidArgument);
    EXPECT_EQ(ann.Try("user.v1.Users/GetMany", {{"user_ids", {std::string(100'000, 'a')}}}), InvalidArgument);
}

TEST_F(Accounts, AnAddressKeepsAThousandCallsOpenAndTheOthersGoOn) {
    const auto call = [&](const char* p_method) { return m_anybody.Start(p_method, Json::object(), false); };
    // Held calls stay open, so the thousand pile up instead of being answered.
    m_services.Hold("world.v1.Worlds/Get");
    m_services.ComeFrom("192.0.2.1");
    std::vector<std::unique_ptr<Caller::Pending>> open;
    while (open.size() < 1000) open.push_back(call("world.v1.Worlds/Get"));
    Await("a thousand calls", [&] { return m_services.CallsTo("world.v1.Worlds/Get") >= 1000; });
    // An empty quick sign-in is a cheap probe. Unauthenticated means that it got through and was
    // judged, and ResourceExhausted that the address was stopped before.
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN), ResourceExhausted);
    m_services.ComeFrom("192.0.2.2");
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN), Unauthenticated);
    m_services.ComeFrom("192.0.2.1");
    // Dropping the pending calls ends them from the caller's side. The services notice this a
    // little later, so the test waits before it probes again.
    open.clear();
    m_services.Heal();
    Await("the end of these calls", [&] { return m_anybody.Try(QUICK_SIGN_IN) != ResourceExhausted; });
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN), Unauthenticated);
}

TEST_F(Accounts, NobodyFillsTheMemoryWithLargeRequests) {
    m_services.Hold("world.v1.Worlds/Get");
    m_services.ComeFrom("192.0.2.1");
    const int before = m_services.CallsBegun();
    std::vector<std::future<EStatus>> calls;
    for (int call = 0; call < 40; ++call) {
        // Try waits for its reply, so each call needs a thread of its own.
        calls.push_back(std::async(std::launch::async, [this] {
            return m_anybody.Try("world.v1.Worlds/Get", {{"name", std::string(100'000, 'a')}});
        }));
    }
    // Two counts are compared here: all forty calls have begun, but no more than 32 requests have
    // been taken in. The other eight wait without their 100'000 characters being read.
    Await("the calls", [&] { return m_services.CallsBegun() >= before + 40; });
    Await("their requests", [&] { return m_services.CallsTo("world.v1.Worlds/Get") >= 32; });
    m_services.ComeFrom("192.0.2.2");
    // The answers do not matter. A hundred round trips from another address give the eight waiting
    // requests time to slip in if nothing held them back.
    for (int call = 0; call < 100; ++call) (void)m_anybody.Try("moderation.v1.Badwords/Match");
    EXPECT_EQ(m_services.CallsTo("world.v1.Worlds/Get"), 32) << "the others may not be sent yet";
    m_services.Heal();
    for (std::future<EStatus>& call : calls) EXPECT_EQ(call.get(), InvalidArgument);
}

/// A small compressed request could become so large that there is no memory left.
TEST_F(Accounts, NobodyUnpacksACompressedRequest) {
    Caller ann = Player("Ann");
    const Json request = {{"user_ids", std::vector(1'000, ann.Id)}};
    // The same request passes uncompressed, so the failure below is due to the compression alone.
    EXPECT_EQ(ann.Try("user.v1.Users/GetMany", request), Ok);
    ann.Compresses = true;
    EXPECT_NE(ann.Try("user.v1.Users/GetMany", request), Ok);
}

/// A call that never sends its request.
class SilentCall {
public:
    explicit SilentCall(int p_port)
        : m_stub(grpc::CreateChannel("127.0.0.1:" + std::to_string(p_port), grpc::InsecureChannelCredentials())) {
        // The deadline ends the call even if the server does not, so Wait cannot block forever.
        m_context.set_deadline(std::chrono::system_clock::now() + 2min);
        m_call = m_stub.PrepareCall(&m_context, "/world.v1.Worlds/Get", &m_queue);
        // Starting sends the call's metadata without a message. The event of the start has to be
        // taken from the queue before Finish adds another.
        m_call->StartCall(nullptr);
        Wait();
    }
    ~SilentCall() {
        // Cancelling first lets Finish return soon. The event is still fetched before the members
        // go, because gRPC writes to m_status until then.
        m_context.TryCancel();
        End();
    }

    std::string End() {
        // Finish may be asked for once per call. The flag lets a test call End itself and the
        // destructor call it again.
        if (!std::exchange(m_isOver, true)) {
            m_call->Finish(&m_status, nullptr);
            Wait();
        }
        return m_status.error_message();
    }

private:
    // One operation is under way at a time, so the next event must be the awaited one and the tags
    // can all be null. Whether it succeeded is not looked at, since the outcome is read from the
    // status.
    void Wait() {
        void* tag = nullptr;
        bool isOk = false;
        m_queue.Next(&tag, &isOk);
    }

    grpc::GenericStub m_stub;
    grpc::ClientContext m_context;
    grpc::CompletionQueue m_queue;
    grpc::Status m_status;
    std::unique_ptr<grpc::GenericClientAsyncReaderWriter> m_call;
    bool m_isOver = false;
};

TEST_F(Accounts, ACallEndsWhenItsRequestNeverComes) {
    // Port 0 lets the system choose a free one, which Port then returns. The short limit makes the
    // server give up after 50 ms.
    const Host host(m_services.Store(), {.Addresses = {"127.0.0.1:0"}, .LongestRequest = 50ms});
    EXPECT_EQ(SilentCall(host.Port()).End(), "The request never came");
}

TEST_F(Accounts, CallsWithoutARequestDoNotHoldUpTheirNeighbours) {
    m_services.ComeFrom("192.0.2.1");
    // A list, because a SilentCall cannot be moved as a growing vector would require. Its 32 calls
    // are as many as the requests that one address got in at once in the test above, so they would
    // block the next call if silence took up a slot.
    std::list<SilentCall> silent;
    while (silent.size() < 32) silent.emplace_back(m_services.Port());
    EXPECT_EQ(m_anybody.Try(QUICK_SIGN_IN), Unauthenticated);
}

TEST_F(Accounts, NobodyFillsTheMemoryWithRepliesThatAreNotRead) {
    Caller ann = Player("Ann");
    m_services.ComeFrom("192.0.2.1");
    std::vector<std::string> all;
    {
        Call call(m_services.Store());
        // Each id is made unique by its number, kept in the list and used for the new user in one
        // step.
        for (int user = 0; user < 1000; ++user)
            CreateUser(call, all.emplace_back(std::to_string(user) + std::string(30, '-')), "", "");
        // There is no condition, so all users get the long name, Ann included.
        call.Db.Run("UPDATE users SET name = ?", {std::string(20'000, 'a')});
        call.Commit();
    }
    std::vector<std::unique_ptr<Caller::Pending>> unread;
    const auto ask = [&] { unread.push_back(ann.Start("user.v1.Users/GetMany", {{"user_ids", all}}, false)); };
    // Each reply has 20 MB.
    ask();
    Await("the call", [&] { return m_services.CallsTo("user.v1.Users/GetMany") >= 1; });
    // One unread reply uses up what the address may have waiting, so even a small call is refused.
    // The same Ann gets through from another address: the limit belongs to the address and not to
    // the user.
    EXPECT_EQ(ann.Try("user.v1.Users/Get", Of(ann)), ResourceExhausted);
    m_services.ComeFrom("192.0.2.2");
    EXPECT_EQ(ann.Try("user.v1.Users/Get", Of(ann)), Ok);
}

TEST_F(Accounts, NamesComeFromAServerExceptThatOfATestBot) {
    const Caller ann = Player("Ann"), bot = m_anybody.SignedIn({"bot.AAAAAA==@example.org", "x"});
    const auto name = [](const Caller& p_by, const Caller& p_user, const char* p_name) {
        return p_by.Try("user.v1.Users/SetDisplayName", {{"user_id", p_user.Id}, {"display_name", p_name}});
    };
    EXPECT_EQ(name(ann, ann, "Bot"), PermissionDenied);
    // A test bot may name itself, but "Annie" is refused where "Bot" is accepted.
    EXPECT_EQ(name(bot, bot, "Annie"), PermissionDenied);
    EXPECT_EQ(name(bot, bot, "Bot"), Ok);
    EXPECT_EQ(name(m_server, ann, "Annie"), Ok);
    const Json complaint = {{"reporter_id", bot.Id}, {"user_id", ann.Id}, {"reason", "name"}};
    EXPECT_EQ(m_server.Ask("moderation.v1.Reports/ReportUser", complaint)["user"]["name"], "Annie");
    // With the one above these make fifty reports, and the next is refused.
    for (int more = 1; more < 50; ++more) m_server.Ask("moderation.v1.Reports/ReportUser", complaint);
    EXPECT_EQ(m_server.Try("moderation.v1.Reports/ReportUser", complaint), ResourceExhausted);
    m_server.Ask("moderation.v1.Names/RequestChange", Of(ann));
    EXPECT_EQ(ann.Ask("user.v1.Users/Get", Of(ann))["display_name"], "");
    // A removed name stays closed to the user who had it, whatever its capitals. The bot may take
    // it on the next line.
    EXPECT_EQ(name(m_server, ann, "aNNie"), InvalidArgument) << "a moderator has removed it";
    EXPECT_EQ(name(m_server, bot, "Annie"), Ok);
    // In each round Ann takes the first name, giving up that of the round before, and the bot must
    // not get the second. The pairs differ in capitals, in letters that look alike, or in the
    // alphabet they are written in.
    for (const auto& [first, second] : {std::pair{"Élan", "éLAN"},
                                        {"Ωμέγας", "ωΜΈΓΑΣ"},
                                        {"Ёлка", "ёЛКА"},
                                        {"Iris", "lris"},  // they look the same
                                        {"leo", "Ieo"},
                                        {"Alice", "AIice"},
                                        {"Capa", "\u0421\u0430\u0440\u0430"},  // in Cyrillic letters
                                        {"\u0421\u0430\u0440\u0430", "Capa"},
                                        {"Anna", "\u0391\u039D\u039D\u0391"},  // in Greek ones
                                        {"Ou", "\u0555\u057D"},                // in Armenian ones
                                        {"Tom", "T0m"}}) {
        EXPECT_EQ(name(m_server, ann, first), Ok) << first;
        EXPECT_EQ(name(m_server, bot, second), AlreadyExists) << second;
    }
    EXPECT_EQ(name(m_server, bot, "Aiice"), Ok);

    // True means that the name is refused. A bad word counts when it stands by itself, so
    // "Cassandra" passes, and digits or signs do not hide one. Names wholly in another alphabet
    // pass, but Latin letters mixed with Cyrillic look-alikes do not. An accent has to be part of
    // its letter, as in the second "Élan", and an empty name is no match.
    for (const auto& [input, isBad] : {std::pair{"Cassandra", false},
                                       {"Ass", true},
                                       {"xSh_1.tx", true},
                                       {"Ann88", true},
                                       {"Hannah", false},
                                       {"H8er", true},
                                       {"Анна", false},
                                       {"\u0410da", true},      // with a Cyrillic A
                                       {"Ran\u0261er2", true},  // with a letter of phonetics
                                       {"\u3164\u3164\u3164", true},
                                       {"Ada\U0001d173", true},
                                       {"Ranger2\ufffc", true},  // with a sign that nobody sees
                                       {"E\u0301lan", true},     // the accent is a letter of its own
                                       {"\u00c9lan", false},
                                       {"\u5c71\u53e3Ken", false},
                                       {"", false}})
        EXPECT_EQ(m_server.Ask("moderation.v1.Badwords/Match", {{"input", input}})["match"], isBad) << input;
}

TEST_F(Accounts, ABotOfAnUpdateLeavesAPlayerTheName) {
    m_services.Player("Ann");
    m_services.Stop();
    // The bot is added while the services are stopped and gets its account when they start again.
    // By then the player has the name, so the bot's gets a 2.
    m_services.Catalogue().Bots.push_back({"bot-2", "Ann", "fixers"});
    m_services.Start();
    EXPECT_EQ(Call(m_services.Store()).Db.First("SELECT name FROM users WHERE id = 'bot-2'")->Text(), "Ann2");
}

TEST_F(Accounts, NewPlayersJoinTheNewestOneUntilTheirSideIsTenAhead) {
    std::string factions;
    for (int player = 0; player < 41; ++player) {
        const Caller caller = m_anybody.SignedIn({std::to_string(player) + "@example.org", "x"});
        const Json faction = caller.Ask("faction.v1.Picker/PickFaction", {{"world", "marrowvale"}})["faction"];
        // Picking merely suggests a faction. It has to be set as well, or the next pick would not
        // count this player.
        caller.Ask("user.v1.Users/SetFaction", {{"user_id", caller.Id}, {"faction", faction}});
        factions += faction.get<std::string>()[0];
    }
    // The first ten join f, which is then ten ahead. Twenty join o until it leads by 20 to 10, and
    // the last eleven return to f, ending at 21 to 20.
    EXPECT_EQ(factions, std::string(10, 'f') + std::string(20, 'o') + std::string(11, 'f'));
}

TEST_F(Accounts, OnlyAServerChangesAFaction) {
    const Caller ann = m_anybody.SignedIn({"ann@example.org", "x"});
    const auto choose = [&](const Caller& p_caller, const char* p_faction) {
        return p_caller.Ask("user.v1.Users/SetFaction", {{"user_id", ann.Id}, {"faction", p_faction}})["faction"];
    };
    EXPECT_EQ(choose(ann, "fixers"), "fixers");
    // The player's first choice stands. A second one is no error, but the reply still has the old
    // faction.
    EXPECT_EQ(choose(ann, "occult"), "fixers");
    EXPECT_EQ(choose(m_server, "occult"), "occult");
    EXPECT_EQ(ann.Try("user.v1.Users/SetFaction", {{"user_id", ann.Id}, {"faction", "pirates"}}), InvalidArgument);
}

TEST_F(Accounts, EveryUserHasAnAvatarAndABotThatOfTheCatalogue) {
    const Caller ann = Player("Ann");
    const Json id = ann.Ask("avatar.v1.Avatars/GetIDForUser", Of(ann));
    Json look = ann.Ask("avatar.v1.Avatars/Get", id);
    look["deformations"] = Json::array({{{"name", "Nose"}, {"value", 0.5}}});
    m_server.Ask("avatar.v1.Avatars/Set", look);
    // The unknown id is left out of the reply and does not make the call fail.
    EXPECT_EQ(ann.Ask("avatar.v1.Avatars/GetMany", {{"avatar_ids", {id["avatar_id"], "none"}}})["avatars"],
              Json({{id["avatar_id"], look}}));
    // Text in place of a number must be refused, even when it is the name of a special number.
    look["deformations"][0]["value"] = "NaN";
    EXPECT_EQ(m_server.Try("avatar.v1.Avatars/Set", look), InvalidArgument);

    const Json bot = {{"user_id", "bot-1"}};
    EXPECT_EQ(ann.Ask("user.v1.Users/Get", bot)["faction"], "occult");
    const Json botLook = ann.Ask("avatar.v1.Avatars/Get", ann.Ask("avatar.v1.Avatars/GetIDForUser", bot));
    EXPECT_EQ(botLook["customizations"], Json::array({{{"avatar_asset_id", "Mask"}, {"color", 2}}}));
}

}
}
