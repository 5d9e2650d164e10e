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
    EXPECT_FALSE(online.Match(1).Log.Contains("refuses the e-mail address and password"));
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
    online.RunTicks(100);
    EXPECT_EQ(count(), 1);
}

}
}
