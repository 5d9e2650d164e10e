/*
 * Runs the spreadsheet fetch and the HTTP client beneath it against a TestServer that hands out
 * prepared answers and records what it was asked. A request returns an AsyncOperation at once, and
 * the test runs frames until it is done. Only then does the test look at the result, the error or
 * the recorded requests. The spreadsheet tests first put the server's address in place of the
 * usual host, so that has to happen before Get.
 */
#include "core/localization/Spreadsheet.h"

#include <gtest/gtest.h>

#include <chrono>

#include "core/device/Http.h"
#include "engine/Clock.h"
#include "engine/Loop.h"
#include "tests/support/Patience.h"
#include "tests/support/TestServer.h"

namespace Drovix {
namespace {

// Each step runs a frame of one millisecond and also really sleeps for one, because the answer
// crosses a real connection and needs real time, not just frames. The function returns void, as
// ASSERT_TRUE requires.
template <class T>
void RunUntilDone(const AsyncOperation<T>& p_operation) {
    ASSERT_TRUE(StepUntil([&] { return p_operation.IsDone(); },
                          [] {
                              Engine::RunFrame(0.001);
                              Engine::SleepFor(std::chrono::milliseconds(1));
                          }));
}

TEST(Spreadsheet, FetchesTheCellsOfASheet) {
    // The rows have three, two and one cells, so the sheet is ragged on purpose.
    TestServer server({Answer("200 OK", "\"a\",\"b\",\"c\"\n\"d\",\"e\"\n\"f\"\n")});
    const Replaced host(Google::Spreadsheet::Host, server.Address);
    const auto operation = Google::Spreadsheet::Get("key&x=1", "Prix d'été #1", true);
    // No frame has run since the call, so the operation cannot have finished yet.
    EXPECT_FALSE(operation.IsDone());
    RunUntilDone(operation);
    ASSERT_FALSE(operation.HasFailed()) << operation.ErrorMessage();

    const Google::Spreadsheet& sheet = operation.Result();
    EXPECT_EQ(sheet.RowCount(), 3u);
    // Only the first row reaches column 2. The shorter rows fill in with empty strings, so a
    // column has as many entries as there are rows.
    EXPECT_EQ(sheet.GetColumn(2), (std::vector<std::string>{"c", "", ""}));
    EXPECT_EQ(sheet.GetCell(1, 1), "e");
    // Row 3 is one past the last. A cell there reads as empty, the row as null and its width as
    // zero, without an exception.
    EXPECT_EQ(sheet.GetCell(3, 0), "");
    EXPECT_EQ(sheet.GetRow(3), nullptr);
    EXPECT_EQ(sheet.ColCount(3), 0u);
    // Key and sheet name are escaped, or their & and = would start new parameters and the # would
    // end the query. The é is sent as its two UTF-8 bytes, %C3%A9.
    EXPECT_TRUE(
        server.Requests()[0].starts_with("GET /spreadsheets/d/key%26x%3D1/gviz/tq?tqx=out:csv&sheet="
                                         "Prix%20d%27%C3%A9t%C3%A9%20%231 HTTP/1.1\r\n"))
        << server.Requests()[0];
}

TEST(Spreadsheet, FailsWithTheAnswerOfTheServer) {
    TestServer server({Answer("404 Not Found", "no such sheet")});
    const Replaced host(Google::Spreadsheet::Host, server.Address);
    const auto operation = Google::Spreadsheet::Get("key", "sheet", true);
    RunUntilDone(operation);
    ASSERT_TRUE(operation.HasFailed());
    EXPECT_EQ(operation.ErrorCode(), 404);
    EXPECT_EQ(operation.ErrorMessage(), "no such sheet");
}

TEST(HttpClient, TriesAgainAndFollowsRedirections) {
    // One answer for each request: a refusal, a connection that ends without an answer, a
    // redirection and at last the text. The first two use up both retries, so following the
    // redirection must not count as another one.
    TestServer server({Answer("503 Busy", ""), "",
                       "HTTP/1.1 302 Found\r\nLocation: /there\r\nContent-Length: 0\r\n\r\n",
                       Answer("200 OK", "\xEF\xBB\xBFhello")});
    const auto operation =
        Http::HttpClient::SendAsync({.Uri = server.Address, .Headers = {{"X-A", "b"}}, .Retries = 2});
    RunUntilDone(operation);
    ASSERT_FALSE(operation.HasFailed()) << operation.ErrorMessage();
    // The three bytes before "hello" are the UTF-8 byte order mark, which must not reach the
    // caller.
    EXPECT_EQ(operation.Result(), "hello");
    const std::vector<std::string>& requests = server.Requests();
    // Index 3 is the request that follows the redirection. It goes to the new path and still
    // carries the caller's header.
    EXPECT_TRUE(requests[3].starts_with("GET /there "));
    EXPECT_NE(requests[3].find("\r\nX-A: b\r\n"), std::string::npos);
}

TEST(HttpClient, FailsWithoutAnAnswer) {
    const TestServer silent({});  // accepts connections and says nothing
    for (const std::string& address :
         {silent.Address, std::string("file:///etc/hostname"), std::string("no address")}) {
        // The Timeout ends the wait for the silent server. An address of another scheme and a text
        // that is no address end in the same error as that wait.
        const auto operation = Http::HttpClient::SendAsync({.Uri = address, .Timeout = 50});
        RunUntilDone(operation);
        ASSERT_TRUE(operation.HasFailed()) << address;
        EXPECT_EQ(operation.ErrorCode(), 500);
        EXPECT_EQ(operation.ErrorMessage(), "Error InternalServerError");
    }
}

TEST(HttpClient, SendsItsBodyWithTheTypeThatFits) {
    // A bare body counts as JSON unless a header names another type, and forms bring their own
    // type. The multipart case stops at "boundary=" because what follows is not fixed.
    const std::pair<Http::RequestHelper, std::string> cases[] = {
        {{.Method = "PUT", .Body = "{}"}, "application/json"},
        {{.Headers = {{"Content-Type", "text/csv"}}, .Method = "POST", .Body = "a,b"}, "text/csv"},
        {{.Method = "POST", .SimpleForm = {{"a", "b c"}}}, "application/x-www-form-urlencoded"},
        {{.Method = "POST", .FormSections = {{"log", "text"}}}, "multipart/form-data; boundary="}};
    // Copies each case, since the table is const and the request still needs the address of its
    // server.
    for (auto [request, type] : cases) {
        TestServer server({Answer("200 OK", "")});
        request.Uri = server.Address;
        RunUntilDone(Http::HttpClient::SendAsync(request));
        const std::string sent = server.Requests().at(0);
        EXPECT_THAT(sent, testing::StartsWith(request.Method + " /"));
        EXPECT_THAT(sent, testing::HasSubstr("Content-Type: " + type));
    }
}

TEST(HttpClient, MakesNoFurtherAttemptOnceAborted) {
    const TestServer silent({});
    // With five retries and a long delay between them, an abort that ended only the current
    // attempt would leave the operation unfinished after the single frame below.
    const Http::RequestHelper request{.Uri = silent.Address, .Retries = 5, .RetrySecondsDelay = 100};
    const auto operation = Http::HttpClient::SendAsync(request);
    request.Abort();
    Engine::RunFrame(0);
    EXPECT_TRUE(operation.HasFailed());
}

}
}
