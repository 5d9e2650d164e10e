/*
 * Runs a server match in which entities name a template asset, and checks what the ticks add to
 * them. The first test writes its own template, gives it to two entities and compares their
 * components. The second uses keys that yield no template, and looks for one log message per key.
 */
#include "core/assets/EntityTemplate.h"

#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "data/body/Transforms.h"
#include "tests/TestMatch.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Templates {
namespace {

using Times::Lifetime;
using Transforms::Position;

TEST(EntityTemplates, GiveAnEntityWhatItDoesNotHave) {
    // The content is declared before the match, so the match starts with the authored template
    // already in the catalogues.
    const Assets::TestContent content({{"Firefly", {"EntityTemplate", R"({
        "Times.Lifetime": {"Duration": {"Ticks": 90}}, "Position": {"Value": {"y": 2}}, "Cards.Card": {},
        "ExcludeFromBackup": {}})"}}});
    TestMatch match({ETarget::Server}, {});
    GameContext& game = match.Server().game;
    GameEntity& first = game.CreateEntity();
    first.Add<EntityTemplateInstance>({"Firefly"});
    first.Add<Position>({{1, 1, 1}});
    GameEntity& second = game.CreateEntity();
    second.Add<EntityTemplateInstance>({"Firefly"});

    match.RunTicks(2);
    // The entity's own position wins over the template's y of 2.
    EXPECT_EQ(first.Get<Position>().Value, (Vector3{1, 1, 1}));
    // The template writes y alone, so x and z stay 0.
    EXPECT_EQ(second.Get<Position>().Value, (Vector3{0, 2, 0}));
    EXPECT_EQ(first.Get<Lifetime>().Duration.Ticks, 90);
    EXPECT_EQ(first.Share<Lifetime>(), second.Share<Lifetime>());  // one instance for all
    EXPECT_TRUE(second.Is<ExcludeFromBackup>());
    EXPECT_TRUE(first.Is<EntityTemplateInstanceSetup>());
    EXPECT_EQ(game.GetGroup(AllOf<Assets::PrefabAssetId>()).size(), 0u);  // the loaders are gone
}

TEST(EntityTemplates, LeaveAnEntityWaitingThatAsksForNothingUseful) {
    const Assets::TestContent content({{"Pebble", {"Object", "{}"}}});
    TestMatch match({ETarget::Server}, {});
    GameContext& game = match.Server().game;
    for (const char* key : {"", "Unknown", "Pebble"}) game.CreateEntity().Add<EntityTemplateInstance>({key});
    match.RunTicks(3);
    EXPECT_TRUE(match.Log.Contains("Template is null for entity: Game_"));
    EXPECT_TRUE(match.Log.Contains("Null entity template prefab (key=Unknown) on entity Game_"));
    EXPECT_TRUE(match.Log.Contains("Prefab doesn't have an EntityTemplate component (key=Pebble) on entity Game_"));
    // Two of the three entities still carry the loading component after three ticks.
    EXPECT_EQ(game.GetGroup(AllOf<EntityTemplateLoading>()).size(), 2u);
}

}
}
