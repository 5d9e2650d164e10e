/*
 * Takes players through login and what follows from it: binding a connection to a user, sealed
 * inputs, versions, bans, user records and names. The server asks each client a question, the
 * client answers with a signature made from its secret, and the services check it before UserOf
 * names anybody. Several tests let a client misbehave by sending LoginSignature and Login by hand.
 * Others disturb the services or the wires, and read LoginNews to see what the player is told.
 */
#include "backend/users/DisplayNames.h"
#include "backend/users/Login.h"
#include "backend/users/UserDBUtil.h"
#include "core/base/Format.h"
#include "core/components/Components.h"
#include "core/types/WireNumber.h"
#include "data/avatars/Avatars.h"
#include "data/backend/Requests.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/net/Statistics.h"
#include "data/world/Logins.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "engine/LoginProof.h"
#include "net/inputs/InputService.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/TestOnline.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Users {
namespace {

using DB::UserDBUtil::Find;
using Refusal = TestServices::EStatus;

// Empty both without a connection and for one that is bound to nobody.
std::string UserOf(TestOnline& p_online, int p_client) {
    const NetworkEntity* connection = p_online.Match().Connection(p_client);
    return connection && connection->Has<UniqueUserRef>() ? *connection->Get<UniqueUserRef>().UserID : "";
}

/// All clients of a test are on one machine, and so on one device.
Contexts& AddPlayerOnAnotherDevice(TestOnline& p_online, const std::string& p_name) {
    Contexts& client = p_online.AddClient();
    // The device ID can be changed only once the component exists, and it has to happen before the
    // sign-in below, which lets the login begin.
    EXPECT_TRUE(p_online.Wait([&] { return client.network.HasUnique<Networking::SystemInfo>(); }));
    client.network.UniqueEntity<Networking::SystemInfo>()->Change<Networking::SystemInfo>(
        [](auto& p_info) { p_info.DeviceId = "another device"; });
    const auto [email, password] = p_online.Services.Player(p_name);
    EXPECT_FALSE(p_online.Ended(client.State<DB::Auth::AuthService>().SignInWithPassword(email, password)).HasFailed());
    return client;
}

TEST(Login, BindsAClientToItsUserAndGivesItAPlayer) {
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    WAIT(online, client.game.Is<Players::LocalPlayer>());
    WAIT(online, Find(online.Server().dB, ann));
    EXPECT_EQ(UserOf(online, 0), ann);
    // The server must know the device, because it later decides whether a second connection of the
    // same user may take over.
    EXPECT_EQ(online.Match().Connection()->Get<Networking::ClientSystemInfo>().DeviceId,
              client.network.Unique<Networking::SystemInfo>().DeviceId);
    WAIT(online, client.dB.HasUnique<Api::Avatar>());
    EXPECT_EQ(online.Match().Errors(), "");
    EXPECT_FALSE(online.Match().Log.Contains("Input lost"));
}

TEST(Login, BindsNobodyToAUserWhoseSignatureItLacks) {
    TestOnline online;
    Contexts& eve = online.AddClient();
    const std::string ann = online.IdOf("Ann");
    auto& auth = eve.State<DB::Auth::AuthService>();
    // Eve signs in with an account of her own and then claims Ann's ID. Her signature is genuine
    // but belongs to another user.
    auth.OnSignUp.Always(
        [&] { eve.dB.UniqueEntity<LocalUser>()->Change<Api::User>([&](auto& p_user) { p_user.Id = ann; }); });
    auth.SignInWithPassword("eve@example.org", "a long secret");
    WAIT(online, online.Match().Log.Contains("Failed to confirm a login: PermissionDenied"));
    WAIT(online, online.Match().Log.Contains("The services don't know the sign-in, Disconnect peer"));
    const int checks = online.Services.CallsTo("auth.v1.Authentication/Check");
    online.RunTicks(120);
    // The refused login may be checked a few more times, but not on every one of the 120 ticks.
    EXPECT_LE(online.Services.CallsTo("auth.v1.Authentication/Check"), checks + 3);
    EXPECT_EQ(UserOf(online, 0), "");

    online.AddPlayer("Ann");
    WAIT(online, UserOf(online, 1) == ann);
    // This client has Ann's real credentials and so may learn that she plays already. Eve claims
    // the same ID without proof and must not.
    Contexts& second = AddPlayerOnAnotherDevice(online, "Ann");
    const auto isTold = [](Contexts& p_client) { return p_client.State<LoginNews>().PlaysElsewhereUntil > 0; };
    WAIT(online, isTold(second));
    EXPECT_FALSE(isTold(eve)) << "a stranger has learnt who plays here";
    // Joined, the two are empty only if neither the first nor the third client is bound.
    EXPECT_EQ(UserOf(online, 0) + UserOf(online, 2), "");
}

TEST(Login, SealsInputsAsTheServerExpectsWhenTheTokenIsRenewedMeanwhile) {
    TestOnline online;
    // Holding the check keeps the login open, so the token can change between the client's
    // signature and the server's verdict.
    online.Services.Hold("auth.v1.Authentication/Check");
    Contexts& client = online.AddPlayer("Ann");
    WAIT(online, online.Services.CallsTo("auth.v1.Authentication/Check") > 0);
    const auto renewal = DB::Call(client.dBIO, Api::Authentication::RefreshAuthToken, {});
    ASSERT_FALSE(online.Ended(renewal).HasFailed());
    const auto& [token, secret] = renewal.Result();
    // From here on the client has another secret than the one it has signed with.
    client.dBIO.ReplaceUnique<DB::AuthToken>({token, secret});
    online.RunTicks(10);
    online.Services.Heal();
    WAIT(online, client.game.Is<Players::LocalPlayer>());
    // Records what reaches the server. A jump gets through only if both sides seal with the same
    // secret despite the renewal.
    const Networking::Heard<Controls::Jump> jumps(online.Server());
    CreateInput<Controls::Jump>(client);
    WAIT(online, !jumps.Lines.empty());
}

TEST(Login, TakesNoAnswerThatAPlayerHasGivenThroughAnotherConnection) {
    TestOnline online;
    // Listens from before the login, to catch the genuine answer that is sent again below.
    const Networking::Heard<LoginSignature> answers(online.Server());
    online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    WAIT(online, UserOf(online, 0) == ann);
    ASSERT_FALSE(answers.Lines.empty());

    online.Match().Disconnect(0);
    Contexts& thief = online.AddClient();
    WAIT(online, online.Match().Connection(1));
    const int checks = online.Services.CallsTo("auth.v1.Authentication/Check");
    // Both inputs are repeated on each tick, so the outcome does not hang on a single moment.
    for (int tick = 0; tick < 60; ++tick, online.RunTicks(1)) {
        CreateInput<LoginSignature>(thief, answers.Lines.back().Value);
        CreateInput<Login>(thief, {.UserID = ann});
    }
    EXPECT_EQ(UserOf(online, 1), "");
    // The old answer is turned down by the server itself; the services are not even asked.
    EXPECT_EQ(online.Services.CallsTo("auth.v1.Authentication/Check"), checks);
}

/// A hostile server lets its visitor sign the question of another server, and logs in there in the visitor's name.
TEST(Login, IsOfNoUseToWhoeverPassesOnTheQuestion) {
    TestOnline online;
    const Networking::Heard<Controls::Jump> jumps(online.Server());
    Contexts& visitor = online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    WAIT(online, UserOf(online, 0) == ann);
    // Shows that jumps of the genuine player are heard, without which the silence at the end would
    // prove nothing.
    WAIT(online, (CreateInput<Controls::Jump>(visitor), !jumps.Lines.empty()));
    // Copied while the visitor is still there. The test uses it only to sign, in place of a
    // visitor who is led to sign a foreign question.
    const std::string secret{View(visitor.dBIO.Unique<DB::AuthToken>().Signature)};
    online.Match().Disconnect(0);

    Contexts& thief = online.AddClient();
    // The signature fits the question of this connection, so the login itself succeeds. What the
    // thief lacks is the secret for sealing its inputs.
    const auto logIn = [&] {
        const uint64_t question = thief.State<LoginNews>().Question;
        CreateInput<LoginSignature>(thief, {Engine::LoginProof::Sign(question, secret), WIRE_NUMBER});
        CreateInput<Login>(thief, {.UserID = ann});
        return UserOf(online, 1) == ann;
    };
    WAIT(online, logIn());
    online.RunTicks(10);
    // Counted after a pause, so that jumps still on their way from the visitor are not taken for
    // the thief's.
    const size_t heard = jumps.Lines.size();
    for (int tick = 0; tick < 60; ++tick, online.RunTicks(1)) CreateInput<Controls::Jump>(thief);
    EXPECT_EQ(jumps.Lines.size(), heard);
}

TEST(Login, TurnsAwayClientsThatDoNotSpeakTheSameWire) {
    TestOnline online;
    // An answer without a wire number counts as older, just like one with a lower number. With a
    // higher number, it is the server that needs the update.
    const std::pair<LoginSignature, const char*> CASES[] = {
        {{"without a question"}, "it is older, so its player must install the newest one"},
        {{"signed", WIRE_NUMBER - 1}, "it is older, so its player must install the newest one"},
        {{"signed", WIRE_NUMBER + 1}, "this server is older, so install the newest one here"}};
    // Each case has a client of its own, and i stands for both the case and the client.
    for (int i = 0; i < std::ssize(CASES); ++i) {
        Contexts& client = online.AddClient();
        WAIT(online, client.State<LoginNews>().Question != 0);
        const std::string line =
            Format("Client %d has another version of the game: %s", online.Match().ClientId(i), CASES[i].second);
        WAIT(online, (CreateInput<LoginSignature>(client, CASES[i].first), online.Match().Log.Contains(line)));
    }
    const LoginNews& news = online.Match().Client().State<LoginNews>();
    // Strange answers sent by the client do not make it believe in another version. It judges by
    // the number in the server's question, which is sent next.
    EXPECT_EQ(news.OtherVersionUntil, 0);
    CreateInput<LoginQuestion>(online.Server(), {.Value = 1, .Wire = WIRE_NUMBER + 1}, online.Match().ClientId(0));
    WAIT(online, news.OtherVersionUntil > 0);
}

TEST(Login, TellsThePlayerThatAServerWithoutAQuestionIsOlder) {
    TestOnline online;
    Contexts& client = online.AddClient();
    const LoginNews& news = client.State<LoginNews>();
    WAIT(online, news.Question != 0);
    // None of these requests brings a question, but the client has already had one, so their
    // number alone must not count as a sign of an older server.
    for (int request = 0; request < 100; ++request)  // as many as come at once after a stall
        CreateInput<LoginRequest>(online.Server(), {}, online.Match().ClientId(0));
    online.RunTicks(200);
    EXPECT_EQ(news.OtherVersionUntil, 0);
    // Drops the datagrams that carry a LoginQuestion, recognised by a key of two bytes with the
    // higher one first: 1 and 44 would be 256 + 44 = 300. The size is compared first so that the
    // second byte exists.
    online.Match().Wires.Drops = [](std::span<const uint8_t> p_datagram) {
        constexpr size_t PLACE_OF_KEY = 13;
        return p_datagram.size() > PLACE_OF_KEY + 1 &&
               (p_datagram[PLACE_OF_KEY] << 8 | p_datagram[PLACE_OF_KEY + 1]) == DATA_KEY<LoginQuestion>;
    };
    WAIT(online, news.OtherVersionUntil > 0);
    EXPECT_EQ(news.Server, EWireAge::Older);
}

TEST(Login, TellsASecondDeviceThatTheAccountPlaysAndLetsItInOnceTheFirstHasGone) {
    TestOnline online;
    const std::string ann = online.IdOf("Ann");
    online.AddPlayer("Ann");
    WAIT(online, UserOf(online, 0) == ann);
    Contexts& second = AddPlayerOnAnotherDevice(online, "Ann");
    // The news holds a point in time and not a flag, so it lapses by itself unless it is renewed.
    const auto isTold = [&] { return Engine::GameTime() < second.State<LoginNews>().PlaysElsewhereUntil; };
    WAIT(online, isTold());
    EXPECT_EQ(UserOf(online, 1), "");
    online.Match().Disconnect(0);
    // The second client signs in no further time; its pending login goes through once the first
    // connection has ended.
    WAIT(online, UserOf(online, 1) == ann);
    WAIT(online, !isTold());
}

TEST(Login, LetsADeviceThatHasChangedTheNetworkComeBackBeforeItsOldConnectionEnds) {
    TestOnline online;
    const std::string ann = online.IdOf("Ann");
    Contexts& first = online.AddPlayer("Ann");
    WAIT(online, UserOf(online, 0) == ann);
    WAIT(online, first.game.Is<Players::LocalPlayer>());
    const auto line =
        static_cast<int32_t>(online.Match().Connection(0)->Get<Networking::NetworkClient>().NetworkPeerId);
    // Puts the first connection out of reach without closing it, as happens when a phone changes
    // its network.
    online.Match().Wires.Farther[line] = 1e6;
    online.RunTicks(60);
    EXPECT_EQ(UserOf(online, 0), ann) << "the server has not noticed it yet";
    // Has the same device ID as the first client, so it replaces the old connection instead of
    // being told that Ann plays elsewhere.
    Contexts& second = online.AddPlayer("Ann");
    WAIT(online, UserOf(online, 1) == ann);
    WAIT(online, second.game.Is<Players::LocalPlayer>());
    EXPECT_EQ(second.State<LoginNews>().PlaysElsewhereUntil, 0);
}

TEST(Routing, LeadsToTheServerThatTheBackendNamesOrTellsOfABan) {
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    std::optional<Networking::RoutingAnswer> answer;
    const auto ask = [&] {
        // Without the reset, WAIT would be content with the answer to the previous question.
        answer.reset();
        client.State<Networking::NetworkSetup>().GetServer(client, "1", [&](auto p_answer) { answer = p_answer; });
        WAIT(online, answer.has_value());
    };
    // Runs one statement for Ann directly in the store of the services, so neither client nor
    // server is told of the change.
    const auto change = [&, ann = online.IdOf("Ann")](Services::Database::Sql p_bans) {
        Services::Call call(online.Services.Store());
        call.Db.Run(p_bans, {ann});
        call.Commit();
    };
    const auto isToldOfBan = [&] { return !client.game.GetGroup(AllOf<Moderation::Banned>()).empty(); };
    // A fatal failure inside the lambda leaves only the lambda, so the test has to check for it
    // before it reads the answer.
    ASSERT_NO_FATAL_FAILURE(ask());
    EXPECT_EQ(answer->Failure, std::nullopt);
    EXPECT_EQ(answer->Server.Port, 50000);

    change("INSERT INTO penalties VALUES (?, 'banned', 'Spam', '', 0)");
    ASSERT_NO_FATAL_FAILURE(ask());
    // A ban is a refusal with a reason for the player, and is also kept as an entity in the
    // client's world.
    EXPECT_TRUE(answer->IsRefused);
    EXPECT_THAT(answer->Failure.value_or(""), testing::HasSubstr("The account is banned"));
    EXPECT_TRUE(isToldOfBan());

    change("DELETE FROM penalties WHERE user = ?");
    ASSERT_NO_FATAL_FAILURE(ask());
    // The next answer without a ban has to clear the notice as well.
    WAIT(online, !isToldOfBan());
}

TEST(UserRecords, OfOthersWhoHaveChangedClothesMeanwhileAreReadAgainAfterALostConnection) {
    TestOnline online;
    Contexts &client = online.AddPlayer("Ann"), &server = online.Server();
    online.AddPlayer("Bob");
    const std::string bob =
        online.Ended(DB::Call(server.dBIO, Api::Avatars::GetIDForUser, {online.IdOf("Bob")})).Result().AvatarId;
    // Gives -1 until the avatar has been read, which tells a missing record from a present one.
    const auto look = [&] {
        const DBEntity* record = client.dB.Find<Indices::DBId>(bob);
        return record && record->Has<Api::Avatar>() ? record->Get<Api::Avatar>().SkinColor : -1;
    };
    WAIT(online, look() != -1);
    // One more than the present colour, so the new value differs from the old one whatever that
    // is.
    const Api::Avatar saved{.Id = bob, .SkinColor = look() + 1};
    EXPECT_FALSE(online.Ended(DB::Call(server.dBIO, Api::Avatars::Set, saved)).HasFailed());
    // Without its player, the client has to assume that it missed changes, and reads the records
    // of others again.
    LocalPlayerOf(client.game)->Set<Players::LocalPlayer>(false);
    WAIT(online, look() == saved.SkinColor);
}

TEST(UserRecords, ComeInOneBatchAlsoAfterFailuresAndStayWhileReferredTo) {
    TestOnline online;
    Contexts& server = online.Server();
    const std::string ann = online.IdOf("Ann"), bob = online.IdOf("Bob");
    online.Services.Fail("user.v1.Users/GetMany", Refusal::Unavailable, 1);
    online.Services.Fail("avatar.v1.Avatars/GetManyIDs", Refusal::Unavailable, 1);
    GameEntity& first = server.game.CreateEntity();
    first.Add<UserRef>({ann});
    server.game.CreateEntity().Add<UserRef>({bob});
    // Both users come although the first batch fails, so failed IDs must stay in the queue.
    for (const std::string& user : {ann, bob}) WAIT(online, Find(server.dB, user));
    WAIT(online, first.Has<Avatars::AvatarId>());
    EXPECT_EQ(online.Services.CallsTo("user.v1.Users/GetMany"), 3);

    // Copied, because the entity that holds the ID is destroyed further down while the ID is still
    // needed.
    const std::string avatar = *first.Get<Avatars::AvatarId>().DBId;
    WAIT(online, server.dB.Find<Indices::DBId>(avatar));
    server.dBIO.CreateEntity().Add<DB::UpdateAvatarRequest>({{.Id = avatar, .SkinColor = 3}});
    // The write of the faction fails once, so the record shows the new value only if the change is
    // tried again.
    online.Services.Fail("user.v1.Users/SetFaction", Refusal::Unavailable, 1);
    server.dBIO.CreateEntity().Add<DB::SetFactionRequest>({bob, "fixers"});
    WAIT(online, server.dB.Find<Indices::DBId>(avatar)->Get<Api::Avatar>().SkinColor == 3);
    WAIT(online, Find(server.dB, bob)->Faction == "fixers");

    // Ann's entity was the last to refer to her user and her avatar, so both records go. Bob's is
    // still referred to and stays.
    first.Set<Destroyed>(true);
    WAIT(online, !Find(server.dB, ann));
    WAIT(online, !server.dB.Find<Indices::DBId>(avatar));
    EXPECT_TRUE(Find(server.dB, bob));
}

TEST(DisplayNames, FollowTheRules) {
    using enum ENameFault;
    // The limits of 3 and 6 count characters and not bytes: six times ë takes 12 bytes in UTF-8
    // and still passes. Invisible characters, such as the zero-width space, are treated as spaces.
    // BOT and Player are reserved, while player is allowed.
    const std::pair<const char*, ENameFault> cases[] = {
        {"Ada", None},           {"Zoë", None},           {"ëëëëëë", None},   {"", TooShort},
        {"Al", TooShort},        {"Adelaide", TooLong},   {"A da", HasSpace}, {"Ada\n", HasSpace},
        {"Ada\u200b", HasSpace}, {"\u202eadA", HasSpace}, {"BOT", Reserved},  {"Player", Reserved},
        {"player", None}};
    for (const auto& [name, fault] : cases)
        EXPECT_EQ(CheckDisplayName(name, {.MinNameCharacters = 3, .MaxNameCharacters = 6}), fault) << name;
}

TEST(DisplayNames, AreCheckedByTheServerAndTheBackendBeforeTheyAreStored) {
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    WAIT(online, client.game.Is<Players::LocalPlayer>());
    online.Match().Connect();
    const auto rename = [&](const char* p_name) {
        online.RunTicks(20);  // longer than the pause that the input's contract asks for
        CreateInput<UI::Inputs::SetUserDisplayName>(client, {p_name});
    };
    rename("Bot");
    WAIT(online, online.Match().Log.Contains("Refused the new name"));
    rename("Shithead");
    WAIT(online, online.Match().Log.Contains("Detected bad word in Shithead"));
    // Null while no name is refused, so each use has to wait for it first.
    const auto refusal = [&] {
        const GameEntity* player = LocalPlayerOf(client.game);
        return player ? player->TryGet<RefusedName>() : nullptr;
    };
    WAIT(online, refusal());
    WAIT(online, refusal()->DisplayName == "Shithead");
    EXPECT_FALSE(refusal()->IsTaken);
    // Neither a reserved name nor a bad word may get as far as the backend.
    EXPECT_EQ(online.Services.CallsTo("user.v1.Users/SetDisplayName"), 0);
    rename("Annabel");
    WAIT(online, Find(online.Server().dB, ann));
    WAIT(online, Find(online.Server().dB, ann)->DisplayName == "Annabel");
    WAIT(online, Find(client.dB, ann)->DisplayName == "Annabel");

    // Together with the changed store this imitates a rename that was carried out, but whose
    // answer came too late. The server must still arrive at the new name, and not take it for
    // somebody else's.
    online.Services.Fail("user.v1.Users/SetDisplayName", TestServices::EStatus::DeadlineExceeded, 1);
    {
        Services::Call late(online.Services.Store());
        late.Db.Run("UPDATE users SET name = 'Annika' WHERE id = ?", {ann});
        late.Commit();
    }
    rename("Annika");
    WAIT(online, Find(online.Server().dB, ann)->DisplayName == "Annika");

    online.AddPlayer("Bob");
    // Differs from Bob only in its first letter's case, and has to count as taken.
    rename("bob");
    WAIT(online, refusal()->DisplayName == "bob");
    EXPECT_TRUE(refusal()->IsTaken);
    // A refused name leaves the present one untouched.
    EXPECT_EQ(Find(client.dB, ann)->DisplayName, "Annika");
}

}
}
