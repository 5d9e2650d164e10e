#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

static std::vector<std::string> LinesOf(std::istream&& p_text) {
    std::vector<std::string> lines;
    for (std::string line; std::getline(p_text, line);) lines.push_back(line);
    return lines;
}

/// Other builds of this game read these members in this order.
TEST(WireTable, IsWhatPeersExpect) {
    constexpr const char* FILE = "tests/tools/inspect/wire-layouts.tsv";
    const std::vector<std::string> known = LinesOf(std::ifstream(FILE)), now = LinesOf(std::istringstream(WireTable()));
    ASSERT_FALSE(known.empty()) << "run it in the project's folder";
    const auto without = [](const auto& p_lines, const auto& p_others) {
        std::string missing;
        for (const std::string& line : p_lines)
            if (std::ranges::find(p_others, line) == p_others.end()) missing += line + "\n";
        return missing;
    };
    EXPECT_EQ(without(known, now), "") << "has changed or is gone: peers of other versions misread it";
    EXPECT_EQ(without(now, known), "") << "is new. Keep its form for later: build/inspect wire > " << FILE;
    if (!HasFailure()) {
        EXPECT_EQ(now, known) << "the order";
    }
}

}
