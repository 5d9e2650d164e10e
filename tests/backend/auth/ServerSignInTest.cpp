/*
 * Starts game servers against the test services and watches how they get and keep their AuthToken.
 * Failing services, a token that has run out and an unknown server name each call for another
 * reaction: trying again, signing in with the password, or a line in the log.
 */
#include "data/backend/Channels.h"
#include "tests/TestOnline.h"

namespace Drovix::DB::Auth {
namespace {

TEST(ServerSignIn, TriesAgainSoonWhenTheServicesFail) {
    using enum TestServices::EStatus;
    TestOnline online;
    for (const auto status : {Internal, Unavailable}) online.Services.Fail("auth.Authentication/Password", status, 2);
    Contexts& second = online.AddServer("second");
    WAIT(online, second.dBIO.HasUnique<AuthToken>());
    // An outage must not be reported as wrong credentials, which would send the operator after the
    // wrong cause.
    EXPECT_FALSE(online.Match(1).Log.Contains("refuses the e-mail address and password"));
}

TEST(ServerSignIn, WithATokenThatHasRunOutTakesThePasswordOrSaysThatItCannotGoOn) {
    TestOnline online;
    const auto [email, password] = online.Services.Server();
    for (const bool hasPassword : {true, false}) {
        const auto signIn = Call(online.Server().dBIO, Api::ServerAuthentication::PasswordSignin, {email, password});
        const Text token = online.Ended(signIn).Result().AuthorizationToken;
        StartOptions options{.Token = token, .ServerName = "second", .WorldLeader = "main"};
        if (hasPassword) options.Email = email, options.Password = password;
        const Replaced own(CLIOptions::Current, options);
        TestMatch match({ETarget::Server});
        match.RunTicks(5);
        // A token from the options is used as it is; the password does not replace it while it
        // still holds.
        EXPECT_EQ(match.Server().dBIO.Unique<AuthToken>().Token, token);

        // Two hours outlast the token, so the following call is made with one that the services no
        // longer accept.
        online.Services.Skip(std::chrono::hours(2));
        (void)Call(match.Server().dBIO, Api::Users::GetMany, {});
        // WAIT advances online, so this match is advanced by hand, one tick for each check.
        const auto isOver = [&] {
            const Replaced same(CLIOptions::Current, options);
            match.RunTicks(1);
            return hasPassword ? match.Server().dBIO.Unique<AuthToken>().Token != token
                               : match.Log.Contains("The token of this server has run out");
        };
        WAIT(online, isOver());
    }
}

TEST(ServerSignIn, SaysOnceThatTheServicesDoNotKnowTheServersName) {
    TestOnline online;
    online.AddServer("nowhere");
    const auto count = [&] {
        return std::ranges::count_if(online.Match(1).Log.Lines(), [](const Engine::LogLine& p_line) {
            return p_line.Text.find("lists no server with the name \"nowhere\"") != std::string::npos &&
                   p_line.Text.find("Whitelist") != std::string::npos;
        });
    };
    WAIT(online, count() > 0);
    // The message has appeared by now; the further ticks give a repeated one the time to show up.
    online.RunTicks(100);
    EXPECT_EQ(count(), 1);
}

}
}
