/*
 * Runs the admin HTTP server on a real port and asks it from the test's own thread, so the loops
 * that wait for an answer run engine frames instead of blocking. Requests go either through the
 * program's HTTP client or through raw sockets bound to other loopback addresses, which play the
 * part of other machines. The last test needs no server and checks only how sizes are written.
 */
#include "telemetry/admin/HttpServer.h"

#include <gmock/gmock.h>

#include "app/Types.h"
#include "core/device/Http.h"
#include "core/systems/Contexts.h"
#include "engine/Clock.h"
#include "net/transport/Sockets.h"
#include "telemetry/admin/Memory.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Networking {
namespace {

using testing::HasSubstr;

class AdminEndpoints : public Engine::TestScene {
protected:
    // Gives the body of the answer, or the code and the message if the request failed, so that a
    // test can compare both as one string, such as "404 Route /health not found."
    std::string Get(const std::string& p_path, const char* p_method = "") {
        const auto answer = Http::HttpClient::SendAsync(
            {.Uri = "http://127.0.0.1:" + std::to_string(m_server.Port()) + p_path, .Method = p_method});
        while (!answer.IsDone()) Engine::RunFrame(0);
        return answer.HasFailed() ? std::to_string(answer.ErrorCode()) + " " + answer.ErrorMessage() : answer.Result();
    }

    // The caller is bound to its address before it connects, so the server sees that address as
    // the other end. Linux counts the whole loopback range as local, which is why LOOPBACK + 8
    // needs no setup.
    Socket CallFromAfar(uint32_t p_address = LOOPBACK + 8) const {
        Socket caller(socket(AF_INET, SOCK_STREAM, 0));
        Bind(caller, MakeEndpoint(p_address, 0));
        const Endpoint target = MakeEndpoint(LOOPBACK, m_server.Port());
        EXPECT_EQ(connect(caller.Handle(), reinterpret_cast<const sockaddr*>(&target), sizeof target), 0);
        return caller;
    }

    /// The status line that a caller from another address gets.
    std::string GetFromAfar(const std::string& p_path) {
        const Socket caller = CallFromAfar();
        // The header claims the local address, so the 404 for other routes also shows that such a
        // claim opens nothing.
        const std::string request = "GET " + p_path + " HTTP/1.1\r\nREMOTE_ADDR: 127.0.0.1\r\n\r\n";
        send(caller.Handle(), request.data(), request.size(), 0);
        // Twelve characters hold just "HTTP/1.1 200"; the rest of the answer stays unread.
        std::string answer(12, ' ');
        while (recv(caller.Handle(), answer.data(), answer.size(), MSG_DONTWAIT) < 0) Engine::RunFrame(0);
        return answer;
    }

    const TypeTable& m_types = TypesOfProgram();  // comes first, since a role is made from these types
    Contexts m_role{ETarget::Server, nullptr};
    // Port 0 lets the system choose a free port, which Port() then tells.
    HttpServer& m_server = Engine::Object::Create("Server").Add<HttpServer>(m_role, 0);
};

TEST_F(AdminEndpoints, AnswerTheirRoutesAndNoOthers) {
    // An entity made and destroyed at once leaves 0 retained and 1 reusable, the numbers expected
    // below from /ecs and /memorysnap.
    m_role.game.Destroy(m_role.game.CreateEntity());
    EXPECT_EQ(Get("/"), "Welcome");
    EXPECT_THAT(Get("/Health"), testing::StartsWith(R"({"version":")"));
    EXPECT_THAT(Get("/memory"), HasSubstr(R"(B","TotalReservedMemory":")"));
    EXPECT_THAT(Get("/ecs"),
                HasSubstr("\"GameContext\": {\n    \"RetainedEntities\": 0,\n    \"ReusableEntities\": 1,"));
    EXPECT_THAT(Get("/memorysnap"), HasSubstr("Game\tentities\t0\t1"));
    // Routes are found whatever their case, as /Health shows, but the query counts as part of the
    // path.
    EXPECT_EQ(Get("/health?x=1"), "404 Route /health?x=1 not found.");
    EXPECT_EQ(Get("/health", "POST"), "404 Route /health not found.");
    EXPECT_TRUE(Log.Contains("Requested: /health?x=1"));
}

TEST_F(AdminEndpoints, ShowOtherMachinesOnlyThatTheServerLives) {
    EXPECT_EQ(GetFromAfar("/health"), "HTTP/1.1 200");
    for (const char* path : {"/memory", "/memorysnap", "/ecs"}) EXPECT_EQ(GetFromAfar(path), "HTTP/1.1 404") << path;
}

TEST_F(AdminEndpoints, GiveAPartOfASnapshot) {
    const Socket caller = CallFromAfar(LOOPBACK);
    const std::string_view request = "GET /memorysnap HTTP/1.1\r\nRange: bytes=0-1\r\n\r\n";
    send(caller.Handle(), request.data(), request.size(), 0);
    std::string answer(2000, ' ');
    while (recv(caller.Handle(), answer.data(), answer.size(), MSG_DONTWAIT) < 0) Engine::RunFrame(0);
    EXPECT_THAT(answer, testing::StartsWith("HTTP/1.1 206"));
    EXPECT_THAT(answer, HasSubstr("Content-Range: bytes 0-1/"));
    // A zip file begins with "PK", so these are its bytes 0 and 1.
    EXPECT_THAT(answer, HasSubstr("\r\n\r\nPK"));
}

TEST_F(AdminEndpoints, WithstandCallersWhoNeverComeToAnEnd) {
    const Socket endless = CallFromAfar();
    const std::string headers(100'000, 'a');
    size_t sent = 0;
    // No frame runs in this loop, so the server has to cut the caller off without the engine's
    // help. The last count, -1, adds 0 to the sum. MSG_NOSIGNAL keeps a closed connection from
    // ending the test with SIGPIPE.
    for (ssize_t count = 1; count > 0; sent += std::max<ssize_t>(count, 0))
        count = send(endless.Handle(), headers.data(), headers.size(), MSG_NOSIGNAL);
    EXPECT_LT(sent, 20'000'000u);

    const double called = Engine::SecondsSinceStart();
    const Socket ofOperator = CallFromAfar(LOOPBACK);
    std::vector<Socket> silent;
    for (int i = 0; i < 45; ++i) silent.push_back(CallFromAfar());
    for (uint32_t i = 0; i < 45; ++i) silent.push_back(CallFromAfar(LOOPBACK + 10 + i));
    EXPECT_THAT(Get("/health"), HasSubstr("version"));
    char byte;
    // With MSG_DONTWAIT, -1 means that nothing has come yet, while 0 would mean that the server
    // has closed the connection.
    const bool isOpen = recv(ofOperator.Handle(), &byte, 1, MSG_DONTWAIT) == -1;
    EXPECT_TRUE(isOpen || Engine::SecondsSinceStart() > called + 2) << "only its own silence may close it";
    const std::string_view question = "GET /health HTTP/1.1\r\n\r\n";
    send(ofOperator.Handle(), question.data(), question.size(), MSG_NOSIGNAL);
    const double start = Engine::SecondsSinceStart();
    m_server.Owner().Destroy();
    Engine::RunFrame(0);
    EXPECT_LT(Engine::SecondsSinceStart(), start + 30) << "it had a minute for the last answer";
}

TEST_F(AdminEndpoints, SayWhenTheirPortIsTaken) {
    EXPECT_EQ(Engine::Object::Create("Second").Add<HttpServer>(m_role, m_server.Port()).Port(), 0);
    EXPECT_TRUE(Log.Contains("Address already in use"));
}

TEST(ShortSize, RoundsAsOperatorsKnowIt) {
    // The next unit begins only above 1024 of the last: 1 << 20 bytes are exactly 1024 KB and stay
    // in KB. The decimals shrink as the number grows, from 1.00 to 10.0.
    const std::pair<int64_t, const char*> cases[] = {
        {1024, "1024 bytes"}, {1025, "1.00 KB"}, {10'240, "10.0 KB"}, {1 << 20, "1024.0 KB"}, {3LL << 30, "3.00 GB"}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(Debugging::ShortSize(bytes), text);
}

}
}
