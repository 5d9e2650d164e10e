/*
 * Checks the printed form of log entries and that threads don't tear each other's lines apart. The
 * output is captured and its digits are levelled, so that the times can be compared.
 */
#include "engine/Log.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <sstream>
#include <thread>

#include "engine/Object.h"

namespace Drovix::Engine {
namespace {

/// The lines that p_write prints, with 0 for each digit.
std::vector<std::string> Printed(const std::function<void()>& p_write) {
    testing::internal::CaptureStdout();
    p_write();
    std::string text = testing::internal::GetCapturedStdout();
    // Also changes digits within the messages, which is why "[2K" is expected as "[0K" below.
    std::ranges::replace_if(
        text, [](char p_char) { return p_char >= '0' && p_char <= '9'; }, '0');
    std::istringstream output(text);
    std::vector<std::string> lines;
    for (std::string line; std::getline(output, line);) lines.push_back(line);
    return lines;
}

TEST(Log, ShowsTimeAndLevelAndIndentsFurtherLines) {
    Object& lamp = Object::Create("Lamp");
    EXPECT_EQ(Printed([&] {
                  WriteLog(ELogLevel::Information, "all is well");
                  WriteLog(ELogLevel::Warning, "flickers", &lamp);
                  // The second line looks like an entry of its own, but the indentation gives it
                  // away. The carriage return, the escape and U+009B each become a question mark,
                  // while the accented letter stays.
                  WriteLog(ELogLevel::Error, "broken\n12:00:00.000 all is well\r\x1b[2K\u009b2K, \u00e9");
              }),
              (std::vector<std::string>{"00:00:00.000 all is well", "00:00:00.000 WARNING flickers [Lamp]",
                                        "00:00:00.000 ERROR broken", "    00:00:00.000 all is well??[0K?0K, \u00e9"}));
    lamp.Destroy();
}

TEST(Log, NeverMixesTheLinesOfThreads) {
    const std::string text(300, 'x');
    const auto writeFromThreads = [&] {
        // Its threads are joined when it goes out of scope, so all 4 * 200 = 800 lines are written
        // before the function returns.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                for (int line = 0; line < 200; ++line) WriteLog(ELogLevel::Information, text);
            });
    };
    const std::vector<std::string> lines = Printed(writeFromThreads);
    EXPECT_EQ(lines.size(), 800u);
    for (const std::string& line : lines) ASSERT_EQ(line, "00:00:00.000 " + text);

    const LogCapture capture;
    // While the capture lives, it takes the lines and none of them is printed.
    EXPECT_TRUE(Printed(writeFromThreads).empty());
    EXPECT_EQ(capture.Lines().size(), 800u);
}

}
}
