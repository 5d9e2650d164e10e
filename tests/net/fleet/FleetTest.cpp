/*
 * Checks how a game server reports its state to a helper process over HTTP, with a small web
 * server on a local port in that process's place. Sidecar binds a free port, publishes it through
 * an environment variable and notes each request as one line of text, so it must exist before the
 * match that is to find it. The tests then run the match until an expected line has come and
 * compare counts. Requests arrive on a thread of the HTTP library while the test thread polls, so
 * both take the mutex before they touch the list of calls.
 */
#include <gmock/gmock.h>
#include <httplib.h>

#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/net/Fleet.h"
#include "data/world/Users.h"
#include "engine/Provided.h"
#include "tests/TestMatch.h"
#include "tests/support/Patience.h"

namespace Drovix::Networking::Infra {
namespace {

/// A stand-in for the fleet's helper process, which notes the calls that it gets.
class Sidecar {
public:
    Sidecar() {
        const auto answer = [this](const httplib::Request& p_request, httplib::Response& p_response) {
            const std::lock_guard lock(m_mutex);
            // The body is part of the line, so a GET without one leaves a space at the end, as in
            // "GET /gameserver ".
            m_calls.push_back(p_request.method + " " + p_request.path + " " + p_request.body);
            // Only requests for /ready use up a refusal. With a count of 1 the first one sees 1
            // and fails, the second sees 0 and succeeds; later ones take the count below zero,
            // which refuses nothing.
            if (p_request.path == "/ready" && RefusalsOfReady-- > 0) p_response.status = 500;
            // The same list answers every path. Its capacity of 0 and its player "gone" differ
            // from the match, so the first test can see both being corrected.
            p_response.set_content(R"({"name":"players","capacity":"0","values":["gone"]})", "application/json");
        };
        // One thread: the thread sanitizer doesn't see the guards of the library's own statics, and reports a race when
        // two first requests come at once.
        m_server.new_task_queue = [] { return new httplib::ThreadPool(1); };
        // The only worker would otherwise stay with an idle connection, and the next request would
        // have to wait for it.
        m_server.set_keep_alive_max_count(1);
        m_server.Get(".*", answer).Post(".*", answer).Patch(".*", answer);
        // The port is bound already when m_port is initialized. The constructor then waits for the
        // server to run, because a stop() that came before that would have no effect and the
        // thread could never be joined.
        m_thread = std::jthread([this] { m_server.listen_after_bind(); });
        while (!m_server.is_running()) std::this_thread::yield();
    }
    ~Sidecar() { m_server.stop(); }

    /// Runs the match until that call has come so often.
    bool Hears(TestMatch& p_match, const std::string& p_call, int p_times = 1) {
        return StepUntil([&] { return Count(p_call) >= p_times; },
                         [&] {
                             // The calls travel over a real socket, so every step also leaves some
                             // real time to the threads that carry them.
                             std::this_thread::sleep_for(std::chrono::milliseconds(1));
                             p_match.RunTicks(1);
                         });
    }
    int64_t Count(const std::string& p_call) {
        const std::lock_guard lock(m_mutex);
        return std::ranges::count(m_calls, p_call);
    }

    // Atomic, because the test sets it while the server's thread counts it down.
    std::atomic<int> RefusalsOfReady = 0;

private:
    std::mutex m_mutex;
    std::vector<std::string> m_calls;
    httplib::Server m_server;
    // Must stand after m_server, whose bind_to_any_port gives the number, and before m_thread,
    // which listens on it.
    const Replaced m_port{EnvironmentVariable{"AGONES_SDK_HTTP_PORT"},
                          std::to_string(m_server.bind_to_any_port("127.0.0.1"))};
    // The last member, so it is joined first, while the server, the list and the mutex that it
    // uses still exist.
    std::jthread m_thread;
};

TEST(Fleet, IsReadyWhileEmptyAllocatedWhileInUseAndKnowsThePlayers) {
    Sidecar sidecar;
    TestMatch match({ETarget::Server});
    ASSERT_TRUE(sidecar.Hears(match, "POST /ready {}"));
    ASSERT_TRUE(sidecar.Hears(match, R"(PATCH /v1beta1/lists/players {"capacity":"100"})"));
    // The second health call shows that the empty server has been running for a while before the
    // missing allocation is checked.
    ASSERT_TRUE(sidecar.Hears(match, "POST /health {}", 2));
    EXPECT_EQ(sidecar.Count("POST /allocate {}"), 0);

    match.Add(ETarget::Client);
    ASSERT_TRUE(sidecar.Hears(match, "POST /allocate {}"));
    match.LogIn(0, "ann");
    // Nobody called "gone" is in the match, so the name from the sidecar's answer has to go.
    EXPECT_TRUE(sidecar.Hears(match, R"(POST /v1beta1/lists/players:removeValue {"value":"gone"})"));
    EXPECT_TRUE(sidecar.Hears(match, R"(POST /v1beta1/lists/players:addValue {"value":"ann"})"));
    // Still the one from the start: neither the allocation nor the login reports the server as
    // ready again.
    EXPECT_EQ(sidecar.Count("POST /ready {}"), 1);

    match.Disconnect();
    EXPECT_TRUE(sidecar.Hears(match, "POST /ready {}", 2));
}

TEST(Fleet, BeginsAgainAfterARefusal) {
    Sidecar sidecar;
    sidecar.RefusalsOfReady = 1;
    TestMatch match({ETarget::Server});
    // The second GET shows that after the refusal the whole sequence starts again, not just the
    // refused call.
    ASSERT_TRUE(sidecar.Hears(match, "GET /gameserver ", 2));
    EXPECT_TRUE(sidecar.Hears(match, "POST /ready {}", 2));
    EXPECT_THAT(match.Errors(), testing::HasSubstr("Fleet: Ready failed"));
}

TEST(Fleet, IsAbsentWithoutASidecar) {
    TestMatch match({ETarget::Server});
    match.RunTicks(3);
    EXPECT_FALSE(match.Server().network.HasUnique<FleetSettings>());
    EXPECT_TRUE(match.Log.Contains("No fleet"));
}

}
}
