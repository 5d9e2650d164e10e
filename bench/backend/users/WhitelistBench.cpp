// A sign-in changes who may play on the hub. That must cost no more when thousands have signed in.
#include <benchmark/benchmark.h>

#include "backend/users/Whitelist.h"
#include "bench/CpuTime.h"
#include "services/Methods.h"
#include "tests/TestOnline.h"

namespace Drovix::DB {
namespace {

// Drops the answer to a request. The benchmark looks for the new user in the store instead.
struct Nobody : Services::ICaller {
    void Open() override {}
    void Send(const std::string&) override {}
    void End(Services::EStatus, const std::string&) override {}
};

/// Returns the id of the new user.
std::string SignUp(TestServices& p_services, const std::string& p_login) {
    const std::string password = "a password";
    // The request in protobuf's wire format: 0x0a opens field 1, the login, and 0x12 opens field
    // 2, the password, each followed by its length. The length is a single byte, which is valid up
    // to 127: a login of 13 characters puts 0x0d there.
    const std::string request = "\x0a" + std::string(1, static_cast<char>(p_login.size())) + p_login + "\x12" +
                                std::string(1, static_cast<char>(password.size())) + password;
    Services::Serve(p_services.Store(), *Services::FindMethod("auth.v1.LoginPasswordConnection/Signin"), {}, request,
                    std::make_shared<Nobody>());
    return p_services.UserId(p_login);
}

/// The time is that of the server's longest tick until it lets the new user play.
void WhitelistAfterASignIn(benchmark::State& p_state) {
    TestOnline online;
    online.Services.Stop();
    online.Services.Start();
    {
        Services::Call call(online.Services.Store());
        for (int64_t user = 0; user < p_state.range(0); ++user) {
            const std::string id = "a-signed-in-user-" + std::to_string(user);
            // Rows are written directly, so thousands of users exist without thousands of
            // sign-ins.
            call.Db.Run("INSERT INTO users (id, created, updated) VALUES (?, 0, 0)", {id});
            call.Db.Run("INSERT INTO players VALUES (?, 'fixers', '')", {id});
        }
        call.Commit();
    }
    // Runs ticks until the server lets the user play. Returns the longest single tick and not the
    // sum, so the number of ticks spent waiting doesn't matter.
    const auto waitFor = [&](const std::string& p_user) {
        double longest = 0;
        const bool isIn = StepUntil([&] { return HasAuthority(online.Server(), p_user); },
                                    [&] {
                                        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
                                        online.RunTicks(1);
                                        longest = std::max(longest, CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start);
                                    });
        if (!isIn) p_state.SkipWithError("The server never heard of the user");
        return longest;
    };
    // Counts up through the whole run, so that each sign-up makes a user who didn't exist before.
    int number = 0;
    const auto signUp = [&] { return SignUp(online.Services, std::to_string(number++) + "@example.org"); };
    // One sign-up goes ahead unmeasured, to take the costs that arise only the first time.
    waitFor(signUp());

    double services = 0;
    for (auto _ : p_state) {
        // The sign-up itself is timed apart from the server's ticks and doesn't enter the
        // iteration's time.
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        const std::string user = signUp();
        services += CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start;
        p_state.SetIterationTime(waitFor(user));
    }
    // The counter divides the sum by the iterations: 0.05 seconds over 10 sign-ups show as 5 ms.
    p_state.counters["services_ms"] = benchmark::Counter(services * 1000, benchmark::Counter::kAvgIterations);
}
BENCHMARK(WhitelistAfterASignIn)
    ->Arg(0)
    ->Arg(5000)
    ->Arg(40000)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(10);

}
}
