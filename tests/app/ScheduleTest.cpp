#include <gtest/gtest.h>

#include <set>

#include "app/Program.h"

namespace Drovix {
namespace {

TEST(Schedule, GivesARoleEachSystemOnce) {
    for (const ETarget role : {ETarget::Server, ETarget::Relay, ETarget::Client}) {
        std::set<std::pair<std::string_view, std::string_view>> systems;
        for (const SystemRow* row : RowsOf(role, Schedule()))
            EXPECT_TRUE(systems.emplace(row->System.Name, row->System.Entity).second) << row->System.Name;
        EXPECT_FALSE(systems.empty());
    }
}

}
}
