/*
 * Checks that exceptions handed to SafeExceptionHandler, even before Initialize, are logged as
 * errors in order, at most ten per frame, and that the number waiting is limited.
 */
#include "core/threads/SafeExceptionHandler.h"

#include <stdexcept>

#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

using SafeExceptions = Engine::TestScene;

TEST_F(SafeExceptions, AreReportedInOrderTenAFrame) {
    // The numbers have two digits, so that one can't be found inside another. The 12 errors need
    // two frames, for 10 and 2; the third must add none.
    for (int i = 10; i < 22; ++i)
        SafeExceptionHandler::Add(std::make_exception_ptr(std::runtime_error(std::to_string(i))));
    SafeExceptionHandler::Initialize();
    Engine::RunFrame(0.1);
    EXPECT_EQ(Log.Lines().size(), 10u);
    Engine::RunFrame(0.1);
    Engine::RunFrame(0.1);

    const std::vector<Engine::LogLine> lines = Log.Lines();
    ASSERT_EQ(lines.size(), 12u);
    for (int i = 0; i < 12; ++i) {
        EXPECT_EQ(lines[i].Level, Engine::ELogLevel::Error);
        EXPECT_NE(lines[i].Text.find(std::to_string(i + 10)), std::string::npos) << lines[i].Text;
    }
}

TEST_F(SafeExceptions, AreLimitedWhenMoreComeThanAreReported) {
    for (int i = 0; i < 5000; ++i)
        SafeExceptionHandler::Add(std::make_exception_ptr(std::runtime_error(std::to_string(i))));
    SafeExceptionHandler::Initialize();
    // 110 frames have room for 1100 errors, which must be no less than MOST_WAITING.
    for (int i = 0; i < 110; ++i) Engine::RunFrame(0.1);
    EXPECT_EQ(Log.Lines().size(), SafeExceptionHandler::MOST_WAITING);
}

}
}
