/*
 * Writes build files into a temporary folder, reads them back and checks the values, or that the
 * file counts as absent.
 */
#include "core/base/BuildInfos.h"

#include <gtest/gtest.h>

#include <fstream>

#include "engine/Log.h"
#include "tests/support/TestFolder.h"

namespace Drovix {
namespace {

BuildInfos ReadText(const std::string& p_text) {
    const TestFolder folder;
    const std::filesystem::path path = folder / BuildInfos::FILE_NAME;
    std::ofstream(path) << p_text;
    // The result is read before the folder's destructor runs, so it must not depend on the file
    // afterwards.
    return BuildInfos::Read(path);
}

TEST(BuildInfos, GiveWhatTheBuildServerWrote) {
    const BuildInfos infos = ReadText(R"({"GIT_COMMIT": "0123456789", "BUILD_ID": ""})");
    EXPECT_TRUE(infos.FileExist());
    EXPECT_EQ(infos.GitCommit(), "0123456789");
    // The short form is the first seven characters, or the whole commit if it has fewer.
    EXPECT_EQ(infos.GitCommitShort(), "0123456");
    EXPECT_EQ(infos.BuildId(), "");
    EXPECT_EQ(infos.GitBranch(), std::nullopt);
    EXPECT_EQ(ReadText(R"({"GIT_COMMIT": "0123"})").GitCommitShort(), "0123");
}

TEST(BuildInfos, AreAbsentWithoutAFileOfTexts) {
    const Engine::LogCapture log;
    EXPECT_FALSE(BuildInfos::Read("/no/such/file").FileExist());
    EXPECT_TRUE(log.Lines().empty());
    size_t warnings = 0;
    for (const char* text : {"", "{", "[]", R"({"BUILD_ID": 3})", "\xff"}) {
        EXPECT_FALSE(ReadText(text).FileExist()) << text;
        // Each unusable file logs exactly one line, whereas a missing file logs none.
        EXPECT_EQ(log.Lines().size(), ++warnings) << text;
    }
}

}
}
