/*
 * Loads small assets written by each test and checks what becomes of them: shared loads, prefabs,
 * trees of scene objects and messages about errors. Most tests go through Load, which waits for
 * the asynchronous load to end, while the table of errors calls ReadAsset directly to catch the
 * exception itself. A failed load doesn't throw here; it ends without a prefab and leaves its
 * reason in the log. The catalogue entries come from a TestContent, which has to live as long as
 * its assets are being loaded.
 */
#include "core/assets/AssetLoad.h"

#include <gtest/gtest.h>

#include "core/math/ColorPalette.h"
#include "engine/Layers.h"
#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/physics/Collider.h"
#include "tests/core/assets/TestContent.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Assets {
namespace {

// Blocks the calling thread until the load is done. A failed load counts as done too, so callers
// have to look at the result.
std::shared_ptr<AssetLoad> Load(const std::string& p_key) {
    auto load = GetOrLoadAssetAsync(p_key);
    while (!load->IsDone()) std::this_thread::yield();
    return load;
}

class AssetLoadTest : public Engine::TestScene {};

TEST_F(AssetLoadTest, IsSharedAndFreedWithItsLastHolder) {
    const TestContent content({{"Sunset", {"ColorPalette", R"({"Colors": [{"x": 1}]})"}}, {"Tree", {"Object", "{}"}}});
    const auto palette = Load("Sunset");
    // In JSON the red part of a colour is written as "x", so {"x": 1} is read as R = 1.
    EXPECT_EQ(palette->Get<ColorPalette>()->Colors, std::vector<Color>{{.R = 1}});

    auto first = GetOrLoadAssetAsync("Tree");
    auto second = Load("Tree");
    EXPECT_EQ(first, second);
    // Watches the prefab without keeping it alive, which lets the checks below see when it is
    // freed.
    const Engine::Ref<Engine::Object> tree = second->Prefab();
    KeepPrefab(second);
    // The second keep hands over the test's own pointer, and the reset below drops the other one.
    // From there on only the two keeps hold the prefab, so the first release must leave it alive
    // and the second must free it.
    KeepPrefab(std::move(second));
    first.reset();
    ReleasePrefab(*tree);
    EXPECT_TRUE(tree);
    ReleasePrefab(*tree);
    EXPECT_FALSE(tree);

    // An asset may still be held when all scenes end, as between two matches of a test. It gets a new prefab then.
    first = Load("Tree");
    Engine::ClearScenes();
    EXPECT_TRUE(Load("Tree")->Prefab());
}

TEST_F(AssetLoadTest, BuildsTreesOfObjects) {
    const TestContent content({
        {"Box",
         {"Object", R"({"Position": {"y": 1}, "Scale": {"x": 2, "y": 2, "z": 2}, "Components": {"BoxCollider": {}}})"}},
        {"Yard",
         {"Scene",
          R"([
            {"Name": "Wall", "Layer": "Obstacles", "Position": {"x": 5}, "Rotation": {"y": 90}, "Components": {
                "BoxCollider": [{"Size": {"x": 8, "y": 2, "z": 1}}, {"IsTrigger": true}]},
             "Children": [{"Name": "Gate", "IsActive": false, "Position": {"z": 1}}]},
            {"Template": "Box", "Position": {"x": -5}}
        ])",
          {"Box"}}},
    });
    // Yard copies the template Box, which is why its entry lists "Box" as a dependency.
    const Engine::Scene& yard = *Load("Yard")->CreateScene(Engine::Scene::EPhysics::Own);
    ASSERT_EQ(yard.Roots().size(), 2u);
    const Engine::Object& wall = *yard.Roots()[0];
    EXPECT_EQ(wall.Name() + "/" + wall.Children()[0]->Name(), "Wall/Gate");
    EXPECT_EQ(wall.Layer(), Engine::LayerNamed("Obstacles"));
    // An array under one component name gives several components of that type, in the order of the
    // array.
    EXPECT_EQ(wall.FindAll<Engine::BoxCollider>()[0]->Get().Size, (Vector3{8, 2, 1}));
    EXPECT_TRUE(wall.FindAll<Engine::BoxCollider>()[1]->IsTrigger());
    EXPECT_FALSE(wall.Children()[0]->IsActive());
    // Gate is 1 along z from Wall, and Wall's turn by 90 degrees about y makes that 1 along x: 5 +
    // 1 = 6. The tolerance is for rounding in the rotation.
    EXPECT_NEAR(Distance(wall.Children()[0]->WorldPosition(), {6, 0, 0}), 0, 1e-5f);
    EXPECT_NEAR(Distance(wall.Children()[0]->WorldRotation() * FORWARD, RIGHT), 0, 1e-5f) << "turned with its parent";
    const Engine::Object& box = *yard.Roots()[1];
    // The copy gives no name of its own and is called after its template.
    EXPECT_EQ(box.Name(), "Box");
    EXPECT_TRUE(box.Find<Engine::BoxCollider>());
    EXPECT_EQ(box.WorldScale(), (Vector3{2, 2, 2}));
    // Only x is given with the copy, so y = 1 stays as the template has it: (-5, 1, 0).
    EXPECT_EQ(box.WorldPosition(), (Vector3{-5, 1, 0}));
}

TEST_F(AssetLoadTest, SaysWhatIsWrongAndWhere) {
    struct Case {
        const char* Key;
        TestContent::File File;
        std::string Error;
    };
    const Case cases[] = {
        {"NoJson",
         {"EntityTemplate", "{\n  \"Lifetime\": {},\n}"},
         "parse error at line 3, column 1: syntax error while parsing object key - unexpected '}'; expected string "
         "literal"},
        {"Twice", {"EntityTemplate", R"({"Lifetime": {}, "Lifetime": {}})"}, R"(has "Lifetime" twice in one object)"},
        {"WrongType",
         {"EntityTemplate", R"({"Lifetime": {"Duration": 90}})"},
         "Lifetime: Lifetime.Duration: is a JSON number, must be an object"},
        {"UnknownField",
         {"NetworkConfigComponent", R"({"PingFrequenzy": 3})"},
         "NetworkConfigComponent.PingFrequenzy: is unknown to NetworkConfigComponent"},
        {"UnknownComponent",
         {"EntityTemplate", R"({"Lifetyme": {}})"},
         "Lifetyme: no entity can have a component of that name"},
        {"Ambiguous",
         {"EntityTemplate", R"({"DamageTaken": {}})"},
         "DamageTaken: may be Drovix.Combat.Damages.DamageTaken or Drovix.Cards.Conditions.DamageTaken: write more of "
         "the name"},
        {"Request",
         {"EntityTemplate", R"({"PrefabAssetRequest": {}})"},
         "PrefabAssetRequest: only the program may give that component"},
        {"Clock", {"EntityTemplate", R"({"Tick": {}})"}, "Tick: only the program may give that component"},
        {"Hen",
         {"EntityTemplate", R"({"CreateEntities": {"Templates": ["Egg"]}})"},
         R"(CreateEntities.Templates: "Hen" creates itself, without end)"},
        {"Egg",
         {"EntityTemplate", R"({"CreateEntities": {"Templates": ["Hen"]}})"},
         R"(CreateEntities.Templates: "Egg" creates itself, without end)"},
        {"CopyOfScene",
         {"Object", R"({"Template": "NoLayer"})", {"NoLayer"}},
         R"(Template: "NoLayer" is of type Scene, must be Object)"},
        {"NoCollider",
         {"Object", R"({"Children": [{"Components": {"BoxColider": {}}}]})"},
         "Children[0]: Components: BoxColider: no scene component has that name (new views need a row in app/views/)"},
        {"NoLayer", {"Scene", R"([{"Layer": "Obstakles"}])"}, R"([0]: Layer: no layer is named "Obstakles")"},
        {"NoDependency",
         {"Object", R"({"Template": "Box"})"},
         R"(Template: "Box" must be among the dependencies in the catalogue)"},
    };
    std::map<std::string, TestContent::File> files;
    // All cases share one set of content because some refer to others: Hen and Egg create each
    // other, and CopyOfScene uses NoLayer. The keys must differ, since emplace drops a second file
    // under the same key.
    for (const Case& one : cases) files.emplace(one.Key, one.File);
    const TestContent content(files);
    for (const Case& one : cases) {
        const CatalogueEntry& entry = *AllCatalogues().Find(one.Key);
        try {
            ReadAsset(entry);
            // Reached only when nothing was thrown, so an error that goes unnoticed fails the test
            // too.
            ADD_FAILURE() << one.Key << " is read";
        } catch (const ContentError& error) {
            EXPECT_EQ(error.what(), entry.File + ": " + one.Error);
        }
    }
    // Loading a broken asset gives nothing, and the log says why.
    EXPECT_FALSE(Load("WrongType")->Prefab());
    EXPECT_TRUE(Log.Contains("WrongType.json: Lifetime: Lifetime.Duration: is a JSON number, must be an object"));
    EXPECT_FALSE(Load("Nothing")->Prefab());
    EXPECT_TRUE(Log.Contains("Asset \"Nothing\": no catalogue has it"));
}

TEST_F(AssetLoadTest, FailsWhatIsBuiltOnSomethingBroken) {
    // Raft has no fault of its own. It must fail because Plank's text ends after the opening
    // brace, and the log must name Plank as the cause.
    const TestContent content(
        {{"Plank", {"Object", "{"}}, {"Raft", {"Object", R"({"Template": "Plank"})", {"Plank"}}}});
    EXPECT_FALSE(Load("Raft")->Prefab());
    EXPECT_TRUE(Log.Contains("Asset \"Raft\": depends on \"Plank\", which is broken"));
}

TEST_F(AssetLoadTest, EndsWhenAssetsDependOnEachOther) {
    const TestContent content({{"Hen", {"Object", "{}", {"Egg"}}}, {"Egg", {"Object", "{}", {"Hen"}}}});
    // If the circle went unnoticed, Load would wait forever, so the test would hang instead of
    // failing.
    EXPECT_FALSE(Load("Hen")->Prefab());
    EXPECT_TRUE(Log.Contains("Asset \"Hen\": depends on itself"));
}

}
}
