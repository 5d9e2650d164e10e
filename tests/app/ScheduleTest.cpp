#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <sstream>

#include "app/Program.h"

namespace Drovix {
namespace {

TEST(Schedule, GivesARoleEachSystemOnce) {
    for (const ETarget role : {ETarget::Server, ETarget::Relay, ETarget::Client}) {
        std::set<std::pair<std::string_view, std::string_view>> systems;
        for (const SystemRow& row : Schedule()) {
            if (!Overlaps(row.Target, role)) continue;
            EXPECT_TRUE(systems.emplace(row.System.Name, row.System.Entity).second) << row.System.Name;
        }
        EXPECT_FALSE(systems.empty());
    }
}

/// Only this test finds a missing row: a system or a list of systems without a row never runs, and content can't name a
/// view without one.
TEST(Schedule, HasARowForAllThatIsScheduledOrListed) {
    const auto textsOf = [](const char* p_folder, const char* p_type) {
        std::ostringstream text;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(p_folder))
            if (entry.path().extension() == p_type) text << std::ifstream(entry.path()).rdbuf();
        return text.str();
    };
    const std::string rows = textsOf("src/app", ".inc"), sources = textsOf("src", ".cpp") + rows;
    const std::regex line(R"(\n(?:SCHEDULED|SCHEDULED_FOR|LISTED|LIST)\((?:\w+::)*(\w+))");
    const std::sregex_iterator all(sources.begin(), sources.end(), line), end;
    EXPECT_GT(std::distance(all, end), 900);
    for (auto found = all; found != end; ++found) {
        const std::string name = found->str(1);
        if (name == "SyncComponentChecker") continue;  // developers add its row while they need it
        EXPECT_TRUE(rows.find(", " + name + ")") != rows.npos || rows.find(", " + name + ",") != rows.npos)
            << name << " has no row in src/app/";
    }
}

}
}
