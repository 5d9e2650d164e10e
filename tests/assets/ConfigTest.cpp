/*
 * Checks by address that server and client use the very config object that the global collection
 * holds, and that a match given no configs has none in either place.
 */
#include "assets/Config.h"

#include "core/types/TypeTable.h"
#include "net/NetworkConfig.h"
#include "tests/TestMatch.h"

namespace Drovix::Configs {
namespace {

using Networking::NetworkConfigComponent;

TEST(Configs, AreTheSameInstanceForEveryRole) {
    TestMatch match;
    // The exact count has to be changed with each config that is added or removed.
    ASSERT_EQ(match.Server().config.Count(), 51u);
    const auto* loaded = RuntimeConfigCollection::Get<NetworkConfigComponent>();
    ASSERT_TRUE(loaded);
    EXPECT_EQ(&match.Server().config.Unique<NetworkConfigComponent>(), loaded);
    EXPECT_EQ(&match.Client().config.Unique<NetworkConfigComponent>(), loaded);
}

TEST(Configs, CanBeMissing) {
    TestMatch match({ETarget::Relay}, {});
    EXPECT_FALSE(match.Relay().config.HasUnique<NetworkConfigComponent>());
    EXPECT_FALSE(RuntimeConfigCollection::Get<NetworkConfigComponent>());
}

}
}
