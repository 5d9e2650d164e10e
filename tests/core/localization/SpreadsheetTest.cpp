#include "core/localization/Spreadsheet.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "core/device/Http.h"
#include "engine/Clock.h"
#include "engine/Loop.h"

namespace Drovix {
namespace {

/// Answers one connection after the other, each with the next of its texts.
class TestServer {
public:
    explicit TestServer(std::vector<std::string> p_answers) : m_answers(std::move(p_answers)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* plain = reinterpret_cast<sockaddr*>(&address);
        const bool isOpen = bind(m_socket, plain, size) == 0 && listen(m_socket, 8) == 0;
        if (!isOpen || getsockname(m_socket, plain, &size) != 0) throw std::runtime_error("no port for the test");
        Address = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
        m_thread = std::thread([this] { Serve(); });
    }
    ~TestServer() {
        shutdown(m_socket, SHUT_RDWR);
        if (m_thread.joinable()) m_thread.join();
        close(m_socket);
    }

    std::string Address;
    /// After the last answer.
    const std::vector<std::string>& Requests() {
        m_thread.join();
        return m_requests;
    }

private:
    void Serve() {
        for (const std::string& answer : m_answers) {
            const int connection = accept(m_socket, nullptr, nullptr);
            if (connection < 0) return;
            char request[4096];
            const ssize_t size = recv(connection, request, sizeof request, 0);
            m_requests.emplace_back(request, size > 0 ? static_cast<size_t>(size) : 0);
            send(connection, answer.data(), answer.size(), MSG_NOSIGNAL);
            close(connection);
        }
    }

    const int m_socket = socket(AF_INET, SOCK_STREAM, 0);
    const std::vector<std::string> m_answers;
    std::vector<std::string> m_requests;
    std::thread m_thread;
};

std::string Answer(const std::string& p_status, const std::string& p_body) {
    return "HTTP/1.1 " + p_status + "\r\nContent-Length: " + std::to_string(p_body.size()) + "\r\n\r\n" + p_body;
}

template <class T>
void RunUntilDone(const AsyncOperation<T>& p_operation) {
    for (int frame = 0; frame < 5000 && !p_operation.IsDone(); ++frame) {
        Engine::RunFrame(0.001);
        Engine::SleepFor(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(p_operation.IsDone());
}

struct HostScope {
    explicit HostScope(std::string p_host) { std::swap(Google::Spreadsheet::Host, p_host), m_previous = p_host; }
    ~HostScope() { Google::Spreadsheet::Host = m_previous; }
    std::string m_previous;
};

TEST(Spreadsheet, FetchesTheCellsOfASheet) {
    TestServer server({Answer("200 OK", "\"a\",\"b\",\"c\"\n\"d\",\"e\"\n\"f\"\n")});
    const HostScope host(server.Address);
    const auto operation = Google::Spreadsheet::Get("key&x=1", "Prix d'été #1", true);
    EXPECT_FALSE(operation.IsDone());
    RunUntilDone(operation);
    ASSERT_FALSE(operation.HasFailed()) << operation.ErrorMessage();

    const Google::Spreadsheet& sheet = operation.Result();
    EXPECT_EQ(sheet.RowCount(), 3u);
    EXPECT_EQ(sheet.GetColumn(2), (std::vector<std::string>{"c", "", ""}));
    EXPECT_EQ(sheet.GetCell(1, 1), "e");
    EXPECT_EQ(sheet.GetCell(3, 0), "");
    EXPECT_EQ(sheet.GetRow(3), nullptr);
    EXPECT_EQ(sheet.ColCount(3), 0u);
    EXPECT_TRUE(
        server.Requests()[0].starts_with("GET /spreadsheets/d/key%26x%3D1/gviz/tq?tqx=out:csv&sheet="
                                         "Prix%20d%27%C3%A9t%C3%A9%20%231 HTTP/1.1\r\n"))
        << server.Requests()[0];
}

TEST(Spreadsheet, FailsWithTheAnswerOfTheServer) {
    TestServer server({Answer("404 Not Found", "no such sheet")});
    const HostScope host(server.Address);
    const auto operation = Google::Spreadsheet::Get("key", "sheet", true);
    RunUntilDone(operation);
    ASSERT_TRUE(operation.HasFailed());
    EXPECT_EQ(operation.ErrorCode(), 404);
    EXPECT_EQ(operation.ErrorMessage(), "no such sheet");
}

TEST(HttpClient, TriesAgainAndFollowsRedirections) {
    TestServer server({Answer("503 Busy", ""), "",
                       "HTTP/1.1 302 Found\r\nLocation: /there\r\nContent-Length: 0\r\n\r\n",
                       Answer("200 OK", "\xEF\xBB\xBFhello")});
    const auto operation =
        Http::HttpClient::SendAsync({.Uri = server.Address, .Headers = {{"X-A", "b"}}, .Retries = 2});
    RunUntilDone(operation);
    ASSERT_FALSE(operation.HasFailed()) << operation.ErrorMessage();
    EXPECT_EQ(operation.Result(), "hello");
    const std::vector<std::string>& requests = server.Requests();
    EXPECT_TRUE(requests[3].starts_with("GET /there "));
    EXPECT_NE(requests[3].find("\r\nX-A: b\r\n"), std::string::npos);
}

TEST(HttpClient, FailsWithoutAnAnswer) {
    const TestServer silent({});  // accepts connections and says nothing
    for (const std::string& address :
         {silent.Address, std::string("file:///etc/hostname"), std::string("no address")}) {
        const auto operation = Http::HttpClient::SendAsync({.Uri = address, .Timeout = 50});
        RunUntilDone(operation);
        ASSERT_TRUE(operation.HasFailed()) << address;
        EXPECT_EQ(operation.ErrorCode(), 500);
        EXPECT_EQ(operation.ErrorMessage(), "Error InternalServerError");
    }
}

}
}
