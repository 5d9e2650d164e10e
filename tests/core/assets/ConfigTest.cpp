/*
 * Checks how configurations get from the content into RuntimeConfigCollection and the config
 * contexts of a match. Server and client must share the loaded instance, a configuration that
 * can't be used must end the load with an exception, and a match without configurations must still
 * start.
 */
#include "core/assets/Config.h"

#include "core/types/TypeTable.h"
#include "data/net/NetworkConfig.h"
#include "tests/TestMatch.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Configs {
namespace {

using Networking::NetworkConfigComponent;

TEST(Configs, AreTheSameInstanceForEveryRole) {
    TestMatch match({ETarget::Server, ETarget::Client}, TestMatch::ConfigsWithRealm());
    ASSERT_EQ(match.Server().config.Count(), TestMatch::ConfigsWithRealm().size());
    const auto* loaded = RuntimeConfigCollection::Get<NetworkConfigComponent>();
    ASSERT_TRUE(loaded);
    // Addresses are compared, not values: a copy with equal fields would fail.
    EXPECT_EQ(&match.Server().config.Unique<NetworkConfigComponent>(), loaded);
    EXPECT_EQ(&match.Client().config.Unique<NetworkConfigComponent>(), loaded);
}

TEST(Configs, EndTheStartWhenOneCannotBeLoaded) {
    const Replaced noContent(Assets::AllCatalogues(), {});
    // Each reference is pasted into the JSON array as it stands, so the quotes belong to it and
    // null stays a real JSON null, reported as an empty name.
    for (const auto& [reference, expected] :
         {std::pair(R"("Broken")", "The configuration \"Broken\" can't be loaded"),
          {R"("Sunset")", "The configuration \"Sunset\" is no component of the Config context"},
          {"null", "The configuration \"\" can't be loaded"}}) {
        const Assets::TestContent content({
            {"ConfigCollection.asset", {"ConfigCollection", R"({"Configs": [)" + std::string(reference) + "]}"}},
            {"Broken", {"NetworkConfigComponent", "{"}},
            {"Sunset", {"ColorPalette", "{}"}},
        });
        std::string error;
        // The lambda needs a name that outlives the coroutine, because its captures live in the
        // lambda object and not in the coroutine's frame.
        const auto load = [&]() -> Engine::Routine {
            try {
                co_await RuntimeConfigCollection::_Load();
            } catch (const std::exception& caught) {
                error = caught.what();
            }
        };
        const Engine::RunningRoutine loading(load());
        while (loading.IsRunning()) Engine::RunFrame(0);
        EXPECT_EQ(error, expected);
    }
}

TEST(Configs, CanBeMissing) {
    TestMatch match({ETarget::Relay}, {});
    EXPECT_FALSE(match.Relay().config.HasUnique<NetworkConfigComponent>());
    EXPECT_FALSE(RuntimeConfigCollection::Get<NetworkConfigComponent>());
}

}
}
