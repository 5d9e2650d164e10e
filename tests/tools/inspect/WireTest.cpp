#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

/// Other builds of this game read these members in this order. A difference is a new protocol. For a new type,
/// add its lines from the end of `inspect wire`.
TEST(WireTable, IsWhatPeersExpect) {
    std::ifstream file("tests/tools/inspect/wire-layouts.tsv");
    ASSERT_TRUE(file) << "run it in the project's folder";
    std::istringstream table(WireTable());
    std::string expected, line;
    while (std::getline(file, expected)) {
        std::getline(table, line);
        ASSERT_EQ(line, expected);
    }
    EXPECT_FALSE(std::getline(table, line)) << line;
}

}
