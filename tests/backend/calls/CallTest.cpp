/*
 * Checks calls to the backend from the conversion of messages up to the handling of broken
 * connections. Most tests run a real server role against TestServices, which can hold, fail, stop
 * and restart its methods and counts what reaches it. A proxy between the two imitates a
 * connection that dies without being closed. The recurring question is which calls may be sent
 * again: a payment that has left is repeated until it is answered, while one that never left just
 * fails.
 */
#include <poll.h>
#include <sys/socket.h>

#include "backend/api/Accounts.h"
#include "backend/api/Meta.h"
#include "backend/api/Worlds.h"
#include "backend/calls/Backoff.h"
#include "backend/calls/Connection.h"
#include "backend/calls/Messages.h"
#include "backend/users/Whitelist.h"
#include "net/transport/Sockets.h"
#include "tests/TestOnline.h"

namespace Drovix::DB {
namespace {

using namespace Networking;
using Refusal = TestServices::EStatus;

TEST(Messages, NameTheFieldThatTheProtocolLacksOrTypesDifferently) {
    const Backend::Call& get = Api::Users::Get.Row;
    EXPECT_NO_THROW(CheckMessages(get, InfoOf<Api::UserID>(), InfoOf<Api::User>()));
    // The types are swapped on purpose: UserIDList has a field UserIds, which the protocol's
    // message for a single user lacks.
    EXPECT_THAT([&] { CheckMessages(get, InfoOf<Api::UserIDList>(), InfoOf<Api::User>()); },
                testing::ThrowsMessage<std::logic_error>(testing::HasSubstr("user.v1.UserID has no field UserIds")));
    Api::User user;
    // Bytes that cannot be parsed are reported by the return value, not by an exception.
    EXPECT_FALSE(DecodeReply(get, "\x0a\x7f", InfoOf<Api::User>(), &user));
}

TEST(Call, CarriesListsMapsTimesAndNestedMessagesBothWays) {
    TestOnline online;
    DBIOContext& dbio = online.Server().dBIO;
    const std::string ann = online.IdOf("Ann");
    const auto users = online.Ended(Call(dbio, Api::Users::GetMany, {{ann, "nobody"}})).Result().Users;
    // The unknown user is left out of the map; it does not make the whole call fail.
    ASSERT_EQ(users.size(), 1u);
    EXPECT_EQ(users.at(ann).DisplayName, "Ann");
    // value() throws if the time got lost on the way. The five minutes leave room for clocks and
    // slow runs.
    EXPECT_LT(std::chrono::abs(std::chrono::system_clock::now() - users.at(ann).CreatedAt.value()),
              std::chrono::minutes(5));

    const std::string id = online.Ended(Call(dbio, Api::Avatars::GetIDForUser, {ann})).Result().AvatarId;
    // A negative number and a fraction are the delicate values here. 0.25 has an exact binary
    // form, so it can be compared without a tolerance below.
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
    // The expression has to match the whole log and allows one line break, at its end. Two
    // failures have thus left a single line.
    EXPECT_THAT(online.Match().Errors(), testing::MatchesRegex("[^\n]*Failed to find: NotFound[^\n]*\n"));

    // The byte 0xff occurs in no valid UTF-8 text, so this cannot travel as a string field.
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Users::Get, {"\xff"}))), EStatus::InvalidArgument);
    // A line break cannot be part of a header, so the call must end with a status instead of being
    // sent with such a token.
    const CallOptions brokenToken{GetCallOptions(dbio, Api::Users::Get).Channel, [] { return "two\nlines"; }};
    EXPECT_EQ(StatusOf(online.Ended(Call(brokenToken, Api::Users::Get, {"x"}))), EStatus::Unauthenticated);

    online.Services.Hold("user.v1.Users/Get");
    // A copy, so that the short deadline applies to this one call and not to the shared
    // description.
    auto impatient = Api::Users::Get;
    impatient.Deadline = std::chrono::seconds(1);
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, impatient, {"x"}))), EStatus::DeadlineExceeded);
    // The role must be able to end without waiting for this call.
    (void)Call(dbio, Api::Users::Get, {"x"});
}

/// Stands between a game and the services, as the network of a train does. It goes on taking what is sent on a lost
/// connection.
class Proxy {
public:
    // The listener is bound to port 0, which lets the system choose a free one; Port() tells
    // which.
    explicit Proxy(int p_services) : m_services(MakeEndpoint(LOOPBACK, static_cast<uint16_t>(p_services))) {
        Bind(m_listener, MakeEndpoint(LOOPBACK, 0));
        listen(m_listener.Handle(), 8);
    }
    int Port() const { return PortOf(m_listener.LocalEndpoint()); }
    void LoseConnections() { m_areLost = true; }

private:
    // The two ends of one connection. An empty Game socket marks a line that has ended and is to
    // be removed.
    struct Line {
        Socket Game, Services;
        bool IsLost = false;
    };

    // Serves all lines from one thread: wait for input, mark lost lines, pass bytes on, remove
    // ended lines, then accept a new one. The short wait bounds how late a stop or a loss is
    // noticed.
    void Run(const std::stop_token& p_end) {
        constexpr int WAIT_MS = 5;
        for (std::vector<Line> lines; !p_end.stop_requested();) {
            // The listener has index 0. Line k follows with its game end at 2k + 1 and its
            // services end at 2k + 2, and the loop below relies on this order.
            std::vector<pollfd> handles{{m_listener.Handle(), POLLIN, 0}};
            for (const Line& line : lines)
                for (const Socket* end : {&line.Game, &line.Services}) handles.push_back({end->Handle(), POLLIN, 0});
            poll(handles.data(), handles.size(), WAIT_MS);
            // exchange takes the request back at once, so it strikes the lines that exist now and
            // spares those accepted later.
            if (m_areLost.exchange(false))
                for (Line& line : lines) line.IsLost = true;
            // Index 3, for example, gives line (3 - 1) / 2 = 1, and being odd it is the game's
            // end.
            for (size_t i = 1; i < handles.size(); ++i)
                if (handles[i].revents) Pass(lines[(i - 1) / 2], i % 2 == 1);
            // Removal has to wait until here, because the indices above refer to the positions in
            // lines.
            std::erase_if(lines, [](const Line& p_line) { return !p_line.Game; });
            if (!handles[0].revents) continue;
            // Added after the passing, since handles has no entries for this line yet. The next
            // round includes it.
            Line line{Socket(accept(m_listener.Handle(), nullptr, nullptr)), Socket(socket(AF_INET, SOCK_STREAM, 0))};
            connect(line.Services.Handle(), reinterpret_cast<const sockaddr*>(&m_services), sizeof m_services);
            lines.push_back(std::move(line));
        }
    }
    // Moves what one end has sent to the other. An end that has closed or failed closes both, by
    // replacing the line with an empty one.
    static void Pass(Line& p_line, bool p_isFromGame) {
        std::array<char, 65536> bytes;
        const Socket &from = p_isFromGame ? p_line.Game : p_line.Services,
                     &to = p_isFromGame ? p_line.Services : p_line.Game;
        // Both ends may have been reported in the same round. If the first has already emptied the
        // line, the second finds no socket and must not read.
        const ssize_t count = from ? recv(from.Handle(), bytes.data(), bytes.size(), 0) : 0;
        if (count <= 0)
            p_line = {};
        else if (!p_line.IsLost)
            send(to.Handle(), bytes.data(), count, MSG_NOSIGNAL);
    }

    const Endpoint m_services;
    const Socket m_listener = OpenSocket(SOCK_STREAM);
    std::atomic<bool> m_areLost = false;
    // Declared last, hence destroyed first: its destructor requests the stop and joins before the
    // sockets and the flag go away.
    std::jthread m_thread{std::bind_front(&Proxy::Run, this)};
};

TEST(Call, TakesAnotherConnectionAfterOneThatGotNoAnswer) {
    const TestServices services;
    Proxy proxy(services.Port());
    Connection line({"region", "127.0.0.1", proxy.Port()});
    // Sends a call without a token. Unauthenticated therefore proves that the services have
    // answered, which is all that matters here.
    const auto statusAfter = [&](std::chrono::seconds p_deadline) {
        const auto call = line.Start(Api::Users::Get.Row, "", "", p_deadline, "");
        EXPECT_TRUE(StepUntil([&] { return call->End().has_value(); }, [] { std::this_thread::yield(); }));
        return call->End().value_or(Status()).Code;
    };
    constexpr std::chrono::seconds LONG(60), SHORT(1);
    EXPECT_EQ(statusAfter(LONG), EStatus::Unauthenticated);
    proxy.LoseConnections();
    // The bytes still go out on the lost connection, so only the deadline ends this call. The next
    // one must then be answered over a new connection.
    EXPECT_EQ(statusAfter(SHORT), EStatus::DeadlineExceeded);
    EXPECT_EQ(statusAfter(LONG), EStatus::Unauthenticated);
}

TEST(Call, ThatPaysIsRepeatedUntilItIsAnsweredButOnlyOnceItHasLeft) {
    TestOnline online;
    DBIOContext& dbio = online.Server().dBIO;
    const Api::UserMoneyMap payment{{{online.IdOf("Ann"), 5}}};
    const std::string pay = "shop.v1.Bank/AddMoney";
    // Held, the payment reaches the services but gets no answer. When they stop, the caller cannot
    // know whether it was counted.
    online.Services.Hold(pay);
    const auto cutOff = Call(dbio, Api::Bank::AddMoney, payment);
    WAIT(online, online.Services.CallsTo(pay) == 1);
    online.Services.Stop();
    // Until a call has failed, the next one may still leave through the old connection, and would be repeated as well.
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Bank::GetMany, {}))), EStatus::Unavailable);
    // This payment never left, so it can fail at once without any doubt about the money.
    EXPECT_EQ(StatusOf(online.Ended(Call(dbio, Api::Bank::AddMoney, payment))), EStatus::Unavailable);
    EXPECT_FALSE(cutOff.IsDone());
    online.Services.Heal();
    online.Services.Start();
    // The balance equals one payment of 5, although the call has arrived twice.
    EXPECT_EQ(online.Ended(cutOff).Result().UserMoney, payment.UserMoney);
    // One is the held call and one its repetition. The payment that failed in between never
    // arrived.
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
    // The token runs out while the services are away, so the repetition cannot succeed with the
    // one that the first attempt carried.
    online.Services.Skip(std::chrono::hours(2));
    online.Services.Start();
    EXPECT_EQ(online.Ended(cutOff).Result().UserMoney, payment.UserMoney);
}

TEST(Channels, OfAClientFollowItsRegion) {
    const TestServices services;
    // Without an address for the whole process, the endpoints of the config below come into play.
    const Replaced backend(BackendOfProcess, BackendAddress());
    TestMatch match({ETarget::Client}, TestOnline::ConfigsWith<BackendConfigComponent>([&](auto& p_config) {
                        p_config.GlobalEnpoint = {"global", "127.0.0.1", services.Port()};
                        p_config.RegionEnpoints = {{"north", "127.0.0.1", services.Port()}};
                    }));
    // No endpoint has this name. The clients of the global endpoint, such as the shop's, must
    // exist all the same, while those of a region are missing.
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
    // In turn: no port, no host, a port of zero, a port above 65535, and a scheme without
    // encryption.
    for (const char* wrong : {"localhost", ":80", "localhost:0", "localhost:70000", "http://localhost:80"})
        EXPECT_THROW(BackendAddress::Of(wrong), std::invalid_argument) << wrong;
}

TEST(Watcher, WaitsEverLongerForAFailingBackendAndFollowsItAgain) {
    TestOnline online;
    const std::string watch = "world.v1.Whitelists/Watch";
    WAIT(online, online.Services.CallsTo(watch) == 1);
    // Restarting the services ends the open stream, and from then on each new attempt fails until
    // Heal.
    online.Services.Fail(watch, Refusal::Unavailable);
    online.Services.Stop();
    online.Services.Start();
    // In the first minute, the server tries at once, and after 1, 3, 7, 15 and 31 seconds.
    online.RunTicks(60 * 30);
    // One call from before the failure and at most six attempts after it. The pauses double from 1
    // second to 16, and the next of 32 would end after 63 seconds.
    EXPECT_LE(online.Services.CallsTo(watch), 1 + 6);

    online.Services.Heal();
    online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    WAIT(online, HasAuthority(online.Server(), ann));
    EXPECT_FALSE(HasAuthority(online.Server(), "somebody"));

    // Bob arrives while the watch is running again, so he has to be reported by the stream itself.
    online.AddPlayer("Bob");
    const std::string bob = online.IdOf("Bob");
    WAIT(online, HasAuthority(online.Server(), bob));
    {
        Services::Call call(online.Services.Store());
        // Changes the store directly, so the server can learn of it only from the services. Ann's
        // entries stay, and so must her authority.
        call.Db.Run("DELETE FROM players WHERE user = ?", {bob});
        call.Db.Run("UPDATE tokens SET expires = 0 WHERE user = ?", {bob});
        call.Commit();
    }
    WAIT(online, !HasAuthority(online.Server(), bob));
    EXPECT_TRUE(HasAuthority(online.Server(), ann));
}

}
}
