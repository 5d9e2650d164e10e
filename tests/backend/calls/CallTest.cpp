#include "backend/api/Accounts.h"
#include "backend/api/Meta.h"
#include "backend/api/Worlds.h"
#include "backend/calls/Backoff.h"
#include "backend/calls/Messages.h"
#include "backend/users/Whitelist.h"
#include "tests/TestOnline.h"

namespace Drovix::DB {
namespace {

using Refusal = TestServices::EStatus;

TEST(Messages, NameTheFieldThatTheProtocolLacksOrTypesDifferently) {
    const Backend::Call& get = Api::Users::Get.Row;
    EXPECT_NO_THROW(CheckMessages(get, InfoOf<Api::UserID>(), InfoOf<Api::User>()));
    EXPECT_THAT([&] { CheckMessages(get, InfoOf<Api::UserIDList>(), InfoOf<Api::User>()); },
                testing::ThrowsMessage<std::logic_error>(testing::HasSubstr("user.v1.UserID has no field UserIds")));
    Api::User user;
    EXPECT_FALSE(DecodeReply(get, "\x0a\x7f", InfoOf<Api::User>(), &user));
}

TEST(Call, CarriesListsMapsTimesAndNestedMessagesBothWays) {
    TestOnline online;
    DBIOContext& dbio = online.Server().dBIO;
    const std::string ann = online.IdOf("Ann");
    const auto users = online.Ended(Call(dbio, Api::Users::GetMany, {{ann, "nobody"}})).Result().Users;
    ASSERT_EQ(users.size(), 1u);
    EXPECT_EQ(users.at(ann).DisplayName, "Ann");
    EXPECT_LT(std::chrono::abs(std::chrono::system_clock::now() - users.at(ann).CreatedAt.value()),
              std::chrono::minutes(5));

    const std::string id = online.Ended(Call(dbio, Api::Avatars::GetIDForUser, {ann})).Result().AvatarId;
    const Api::Avatar saved{.Id = id, .SkinColor = -1, .Deformations = {{"Feminine", 0.25f}, {"Masculine", 1}}};
    EXPECT_FALSE(online.Ended(Call(dbio, Api::Avatars::Set, saved)).HasFailed());
    const Api::Avatar read = online.Ended(Call(dbio, Api::Avatars::GetMany, {{id}})).Result().Avatars.at(id);
    EXPECT_EQ(read.SkinColor, -1);
    ASSERT_EQ(read.Deformations.size(), 2u);
    EXPECT_EQ(read.Deformations[0].Value, 0.25f);
}

TEST(Call, FailsWithItsStatusAndSaysSoOnce) {
    TestOnline online;
    DBIOContext& dbio = online.Server().dBIO;
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Users::Get, {"nobody"}, "Failed to find"))), EStatus::NotFound);
    EXPECT_THAT(online.Match().Errors(), testing::MatchesRegex("[^\n]*Failed to find: NotFound[^\n]*\n"));

    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Users::Get, {"\xff"}))), EStatus::InvalidArgument);
    const CallOptions brokenToken{GetCallOptions(dbio, Api::Users::Get).Channel, [] { return "two\nlines"; }};
    EXPECT_EQ(StatusOf(online.Ended(Call(brokenToken, Api::Users::Get, {"x"}))), EStatus::Unauthenticated);

    online.Services.Hold("user.v1.Users/Get");
    auto impatient = Api::Users::Get;
    impatient.Deadline = std::chrono::seconds(1);
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, impatient, {"x"}))), EStatus::DeadlineExceeded);
    // The role must be able to end without waiting for this call.
    (void)Call(dbio, Api::Users::Get, {"x"});
}

TEST(Call, ThatPaysIsRepeatedUntilItIsAnsweredButOnlyOnceItHasLeft) {
    TestOnline online;
    DBIOContext& dbio = online.Server().dBIO;
    const Api::UserMoneyMap payment{{{online.IdOf("Ann"), 5}}};
    const std::string pay = "shop.v1.Bank/AddMoney";
    online.Services.Hold(pay);
    const auto cutOff = Call(dbio, Api::Bank::AddMoney, payment);
    WAIT(online, online.Services.CallsTo(pay) == 1);
    online.Services.Stop();
    // Until a call has failed, the next one may still leave through the old connection, and would be repeated as well.
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Bank::GetMany, {}))), EStatus::Unavailable);
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Bank::AddMoney, payment))), EStatus::Unavailable);
    EXPECT_FALSE(cutOff.IsDone());
    online.Services.Heal();
    online.Services.Start();
    EXPECT_EQ(online.Ended(cutOff).Result().UserMoney, payment.UserMoney);
    EXPECT_EQ(online.Services.CallsTo(pay), 2);
}

TEST(Call, ThatPaysIsRepeatedAlsoWhenItsTokenHasExpiredMeanwhile) {
    TestOnline online(TestOnline::ConfigsWith<BackendConfigComponent>(
        [](auto& p_config) { p_config.ServerRefreshTokenDelay = {300}; }));
    const Api::UserMoneyMap payment{{{online.IdOf("Ann"), 5}}};
    online.Services.Hold("shop.v1.Bank/AddMoney");
    const auto cutOff = Call(online.Server().dBIO, Api::Bank::AddMoney, payment);
    WAIT(online, online.Services.CallsTo("shop.v1.Bank/AddMoney") == 1);
    online.Services.Stop();
    online.Services.Heal();
    online.Services.Skip(std::chrono::hours(2));
    online.Services.Start();
    EXPECT_EQ(online.Ended(cutOff).Result().UserMoney, payment.UserMoney);
}

TEST(Channels, OfAClientFollowItsRegion) {
    const TestServices services;
    const Replaced backend(BackendOfProcess, BackendAddress());
    TestMatch match({ETarget::Client}, TestOnline::ConfigsWith<BackendConfigComponent>([&](auto& p_config) {
                        p_config.GlobalEnpoint = {"global", "127.0.0.1", services.Port()};
                        p_config.RegionEnpoints = {{"north", "127.0.0.1", services.Port()}};
                    }));
    DBUtil::SetPreferedRegion("atlantis");
    match.RunTicks(5);
    EXPECT_THAT(match.Errors(), testing::HasSubstr("Endpoint not found for region atlantis"));
    EXPECT_TRUE(match.Client().dBIO.HasUnique<Api::ShopClient>());
    EXPECT_FALSE(match.Client().dBIO.HasUnique<Api::UsersClient>());
    DBUtil::SetPreferedRegion("north");
    match.RunTicks(1);
    EXPECT_TRUE(match.Client().dBIO.HasUnique<Api::UsersClient>());
}

TEST(BackendAddress, TakesHostAndPortOnly) {
    const BackendAddress secure = BackendAddress::Of("https://[::1]:443");
    EXPECT_EQ(secure.Both->Address, "[::1]");
    EXPECT_TRUE(secure.Both->SSL);
    for (const char* wrong : {"localhost", ":80", "localhost:0", "localhost:70000", "http://localhost:80"})
        EXPECT_THROW(BackendAddress::Of(wrong), std::invalid_argument) << wrong;
}

TEST(Watcher, WaitsEverLongerForAFailingBackendAndFollowsItAgain) {
    TestOnline online;
    const std::string watch = "world.v1.Whitelists/Watch";
    WAIT(online, online.Services.CallsTo(watch) == 1);
    online.Services.Fail(watch, Refusal::Unavailable);
    online.Services.Stop();
    online.Services.Start();
    // In the first minute, the server tries at once, and after 1, 3, 7, 15 and 31 seconds.
    online.RunTicks(60 * 30);
    EXPECT_LE(online.Services.CallsTo(watch), 1 + 6);

    online.Services.Heal();
    online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    WAIT(online, HasAuthority(online.Server(), ann));
    EXPECT_FALSE(HasAuthority(online.Server(), "somebody"));

    online.AddPlayer("Bob");
    const std::string bob = online.IdOf("Bob");
    WAIT(online, HasAuthority(online.Server(), bob));
    {
        Services::Call call(online.Services.Store());
        call.Db.Run("DELETE FROM players WHERE user = ?", {bob});
        call.Db.Run("UPDATE tokens SET expires = 0 WHERE user = ?", {bob});
        call.Commit();
    }
    WAIT(online, !HasAuthority(online.Server(), bob));
    EXPECT_TRUE(HasAuthority(online.Server(), ann));
}

}
}
