/*
 * Lets a player walk through a plant made from an inline prefab, and checks that its sprite is
 * hidden after he has passed and shown again some time later.
 */
#include "core/assets/AssetLoad.h"
#include "engine/render/QuadRenderers.h"
#include "tests/core/assets/TestContent.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Physics {
namespace {

using Scenery = TestDesk;

TEST_F(Scenery, VanishesUnderAPlayerAndIsBackAWhileAfterHeHasLeft) {
    const Assets::TestContent content({{"Fern", {"Object", R"({"Components": {
        "SpriteRenderer": {}, "BoxCollider": {"IsTrigger": true}, "DestructibleItemCollider": {},
        "DestructibleItem": {"LayerMask": ["Players"], "RespawnDelay": 2}}})"}}});
    const auto asset = Assets::GetOrLoadAssetAsync("Fern");
    Assets::FinishLoads();
    ASSERT_TRUE(asset->Prefab()) << Match.Errors();
    Engine::Object& fern = Client.State<Views::ViewsManager>().Instantiate(*asset->Prefab(), "Fern");
    fern.SetWorldPosition({0, 1, 3});
    const auto& leaves = *fern.Find<Engine::SpriteRenderer>();

    // At 5 units a second, 8 ticks lead to about Z = 1.3, short of the plant at 3. Another 30 lead
    // to about 6.3, well beyond it.
    Steer({0, 1}, 8);
    EXPECT_TRUE(leaves.IsEnabled());
    Steer({0, 1}, 30);
    Match.RunTicks(20);
    EXPECT_FALSE(leaves.IsEnabled());
    EXPECT_TRUE(Match.RunUntil([&] { return leaves.IsEnabled(); }, 60));
}

}
}
