/*
 * Tests how entities show whole scenes, which load over several ticks and are shared by the
 * entities of a role that ask for the same one. Tile makes an entity with a request for a scene,
 * and the tests then look at the request's operation, at ViewSceneInstance and at the scenes that
 * exist. They cover the life of a shared scene, separate roles, an entity that dies during
 * loading, broken contents, and the order of unloading and loading with its progress.
 */
#include "core/views/ViewScenes.h"

#include "core/assets/SceneComponents.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/views/DrovPhysics.h"
#include "core/views/ObjectView.h"
#include "engine/Scene.h"
#include "engine/physics/Collider.h"
#include "tests/TestMatch.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Views::Scenes {
namespace {

using Assets::SceneAssetRequest;
using EState = SceneLoadingOperation::EState;

/// Adds objects to its scene.
struct GardenerView final : ObjectView<GameEntity> {
    void Initialize() override {
        // Linking this view adds nine roots to the very scene whose roots are being linked, so
        // that walk must cope with a list that grows.
        for (int i = 0; i < 9; ++i) Engine::Object::Create("Flower", Owner().Scene());
    }
};

class ViewScenesTest : public testing::Test {
protected:
    ViewScenesTest() { Assets::AddSceneComponents<GardenerView>(); }

    static GameEntity& Tile(Contexts& p_role, const char* p_scene) {
        GameEntity& tile = p_role.game.CreateEntity();
        // The component depends on the role, as each role reads its own.
        if (p_role.IsClient())
            tile.Add<ClientViewScene>({{p_scene}});
        else
            tile.Add<ServerViewScene>({{p_scene}});
        tile.Set<ShouldLoadView>(true);
        return tile;
    }
    static GameEntity* Ground(Contexts& p_role) {
        // Looks straight down from 5 above the origin, where the box of a loaded ground lies, and
        // asks which entity of this role stands behind it.
        const auto hit = DrovPhysics(p_role).Raycast({0, 5, 0}, -UP, 10);
        return hit ? EntityBehind<GameEntity>(hit->Collider->Owner()) : nullptr;
    }

private:
    // Ground has a collider but no view of its own in the JSON. BrokenScene is a lone bracket that
    // can't be parsed.
    const Assets::TestContent m_content{{
        {"Forest", {"Scene", R"([{"Name": "Ground", "Components": {"BoxCollider": {}}}, {"Name": "Sky"}])"}},
        {"Desert", {"Scene", R"([{"Name": "Ground", "Components": {"BoxCollider": {}}}])"}},
        {"Garden", {"Scene", R"([{"Components": {"GardenerView": {}}}, {"Name": "Pond"}])"}},
        {"BrokenScene", {"Scene", "["}},
    }};
};

TEST_F(ViewScenesTest, StaysWhileSomebodyShowsIt) {
    TestMatch match({ETarget::Server}, {});
    Contexts& role = match.Server();
    GameEntity& first = Tile(role, "Forest");
    GameEntity& second = Tile(role, "Forest");
    match.RunTicks(4);
    ASSERT_TRUE(first.Has<ViewSceneInstance>());
    // Both entities hold the same operation, so the scene is loaded once for the two of them.
    EXPECT_EQ(first.Get<ViewSceneInstance>().Operation, second.Get<ViewSceneInstance>().Operation);
    EXPECT_NE(Engine::Scene::Find("Forest")->FindObject("Sky"), nullptr);

    second.Set<ShouldLoadView>(false);
    match.RunTicks(3);
    EXPECT_FALSE(second.Has<ViewSceneInstance>());
    // The first entity still shows the scene, so giving up the second must not unload it.
    EXPECT_NE(Engine::Scene::Find("Forest"), nullptr);

    role.game.Destroy(first);
    match.RunTicks(1);
    // With its last user destroyed, the scene is gone after one tick.
    EXPECT_EQ(Engine::Scene::Find("Forest"), nullptr);
}

TEST_F(ViewScenesTest, GrowsWhileItIsLinked) {
    TestMatch match({ETarget::Server}, {});
    const GameEntity& tile = Tile(match.Server(), "Garden");
    match.RunTicks(4);
    const Engine::Scene& garden = *Engine::Scene::Find("Garden");
    // The gardener and the pond from the JSON plus nine flowers make 11.
    EXPECT_EQ(garden.Roots().size(), 11u);
    // The pond comes after the gardener, so it is reached only once the flowers have been added.
    // It must still lead to the tile.
    EXPECT_EQ(EntityBehind<GameEntity>(*garden.FindObject("Pond")), &tile);
}

TEST_F(ViewScenesTest, EachRoleHasItsOwn) {
    TestMatch match({ETarget::Server, ETarget::Client}, {});
    GameEntity& ofServer = Tile(match.Server(), "Forest");
    GameEntity& ofClient = Tile(match.Client(), "Forest");
    match.RunTicks(6);
    EXPECT_EQ(Ground(match.Server()), &ofServer);
    EXPECT_EQ(Ground(match.Client()), &ofClient);
    match.Server().game.Destroy(ofServer);
    match.RunTicks(2);
    EXPECT_EQ(Ground(match.Server()), nullptr);
    // Both roles loaded a scene of the same name, and the end of the server's copy must leave the
    // client's alone.
    EXPECT_EQ(Ground(match.Client()), &ofClient);
}

TEST_F(ViewScenesTest, AnEntityThatDiesWhileItLoadsLeavesNothing) {
    TestMatch match({ETarget::Server}, {});
    GameEntity& tile = Tile(match.Server(), "Forest");
    // Two ticks are enough to start loading but not to finish it.
    match.RunTicks(2);
    // Kept in a variable, because the component that holds it goes away with the entity below.
    const auto operation = tile.Get<SceneAssetRequest>().Operation;
    EXPECT_EQ(operation->State(), EState::Loading);
    match.Server().game.Destroy(tile);
    match.RunTicks(2);
    // Loading that has begun can't just be forgotten: the operation has to end as Unloaded, or the
    // scene would appear with nobody to show it.
    EXPECT_EQ(operation->State(), EState::Unloaded);
    EXPECT_EQ(Engine::Scene::Find("Forest"), nullptr);
}

TEST_F(ViewScenesTest, ASceneThatCannotBeLoadedHoldsNobodyUp) {
    TestMatch match({ETarget::Server}, {});
    // The broken scene is asked for first, so it would block the desert if a failure stopped the
    // ones behind it.
    const GameEntity& broken = Tile(match.Server(), "BrokenScene");
    const GameEntity& whole = Tile(match.Server(), "Desert");
    match.RunTicks(6);
    EXPECT_FALSE(broken.Has<SceneAssetRequest>());
    EXPECT_TRUE(whole.Has<ViewSceneInstance>());
    // A further attempt would log its failure again, so an unchanged number of lines over six more
    // ticks shows that there is none.
    const size_t lines = match.Log.Lines().size();
    match.RunTicks(6);
    EXPECT_EQ(match.Log.Lines().size(), lines) << "it is tried once";
    EXPECT_TRUE(match.Log.Contains("View scene \"BrokenScene\" can't be loaded"));
}

TEST_F(ViewScenesTest, OldScenesGoBeforeNewOnesCome) {
    TestMatch match({ETarget::Server}, {});
    ScenesLoadingProgress progress;
    // With nothing to load, progress is 0 and not 1.
    EXPECT_EQ(progress.GetProgress(), 0);
    GameEntity& forest = Tile(match.Server(), "Forest");
    match.RunTicks(4);
    EXPECT_TRUE(forest.Has<ViewSceneInstance>());
    forest.Set<ShouldLoadView>(false);
    // Requested in the same tick in which the forest is given up, so both changes are pending
    // together.
    GameEntity& desert = Tile(match.Server(), "Desert");
    match.RunTicks(1);
    EXPECT_EQ(progress.GetProgress(), 0);
    const auto operation = desert.Get<SceneAssetRequest>().Operation;
    match.RunTicks(1);
    EXPECT_EQ(Engine::Scene::Find("Forest"), nullptr);
    // The desert hasn't begun to load although the forest is already gone, which shows that
    // unloading comes first.
    EXPECT_EQ(operation->State(), EState::Unloaded);
    // Half is reached when the old scene is gone and the new one hasn't started.
    EXPECT_EQ(progress.GetProgress(), 0.5f);
    match.RunTicks(2);
    EXPECT_EQ(operation->State(), EState::Loaded);
    // Two more ticks load the desert, and the progress reaches its end together with the
    // operation.
    EXPECT_EQ(progress.GetProgress(), 1);
}

}
}
