/*
 * Tests how an entity that asks for a prefab view gets an object built from a template, and how it
 * loses it again. Crate makes such an entity, a few ticks load the template and link the views,
 * and ObjectOf or a ray cast shows the outcome. ShouldLoadView switches the view on and off. The
 * tests cover separate roles, templates that fail, lost objects and loaders, and objects that
 * return to a pool.
 */
#include "core/assets/SceneComponents.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/components/ViewComponents.h"
#include "core/views/DrovPhysics.h"
#include "core/views/ObjectView.h"
#include "engine/Scene.h"
#include "engine/physics/Collider.h"
#include "tests/TestMatch.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Views {
namespace {

using Engine::Object;
using Engine::Ref;

struct HudView final : ObjectView<UIEntity> {};

/// Destroys the entity that it shows as soon as it hears of any change.
struct ShyView final : ReactiveObjectView<GameEntity, Times::Timer, Parent> {
    void OnChanged(GameEntity&, const Times::Timer&) override {}
    // Linking tells of a missing timer as a removal, and the crates here have none. So this takes
    // the view away in the middle of its own linking, before Parent has been told.
    void OnRemoved(GameEntity& p_entity, Removed<Times::Timer>) override { p_entity.Remove<ViewPrefabInstance>(); }
    void OnChanged(GameEntity&, const Parent&) override {}
    void OnRemoved(GameEntity&, Removed<Parent>) override { ADD_FAILURE() << "it shows nothing any more"; }
};

class ViewPrefabsTest : public testing::Test {
protected:
    // The contents below name these views in their JSON, so they have to be known before a
    // template is built.
    ViewPrefabsTest() { Assets::AddSceneComponents<HudView, ShyView>(); }

    /// An entity that shows its crate.
    static GameEntity& Crate(Contexts& p_role, const char* p_key = "Crate", bool p_isPooled = false) {
        GameEntity& crate = p_role.game.CreateEntity();
        // Each role has its own component for the prefab, and the choice of pooling exists just
        // for the client.
        if (p_role.IsClient())
            crate.Add<ClientViewPrefab>({{p_key}, p_isPooled});
        else
            crate.Add<ServerViewPrefab>({{p_key}});
        crate.Set<ShouldLoadView>(true);
        return crate;
    }
    static Ref<Object> ObjectOf(const GameEntity& p_entity) {
        const auto* view = p_entity.TryGet<ViewPrefabInstance>();
        return view ? view->Instance : Ref<Object>();
    }
    static GameEntity* HitBy(Contexts& p_role) {
        // The ray starts 5 above the origin and goes 10 down, so it meets a crate at the origin.
        // The way from the collider to the entity leads through the views on its object.
        const auto hit = DrovPhysics(p_role).Raycast({0, 5, 0}, -UP, 10);
        return hit ? EntityBehind<GameEntity>(hit->Collider->Owner()) : nullptr;
    }

private:
    // Each entry has a key, a kind and the JSON text. BrokenCrate holds a lone brace, so it can't
    // be parsed, and the lid is inactive to show that views on inactive children count too.
    const Assets::TestContent m_content{{
        {"Crate", {"Object", R"({"Components": {"BoxCollider": {}, "EntityView": {}, "HudView": {}},
             "Children": [{"Name": "Lid", "IsActive": false, "Components": {"EntityView": {}}}]})"}},
        {"ShyCrate", {"Object", R"({"Components": {"ShyView": {}, "EntityView": {}}})"}},
        {"BrokenCrate", {"Object", "{"}},
    }};
};

TEST_F(ViewPrefabsTest, EachRoleShowsAndHitsItsOwn) {
    TestMatch match({ETarget::Server, ETarget::Client}, {});
    EXPECT_EQ(HitBy(match.Server()), nullptr) << "nothing is there yet";
    GameEntity& ofServer = Crate(match.Server());
    GameEntity& ofClient = Crate(match.Client());
    // The client must ignore the component meant for servers. Otherwise it would try the broken
    // template.
    ofClient.Add<ServerViewPrefab>({{"BrokenCrate"}});
    match.RunTicks(2);
    EXPECT_EQ(HitBy(match.Server()), &ofServer);
    EXPECT_EQ(HitBy(match.Client()), &ofClient);
    const Ref<Object> crate = ObjectOf(ofServer);
    EXPECT_EQ(crate->Name(), "Crate (" + std::to_string(ofServer.Get<Id>().Value) + ")");
    // The server keeps its objects in a scene of its own, so rays of one role don't meet the
    // crates of the other.
    EXPECT_EQ(crate->Parent()->Name() + " of " + crate->Scene().Name(), "Crate of [VIEWS]  (server)");
    // HudView shows UI entities, so it stays unlinked on the object of a game entity.
    EXPECT_FALSE(crate->Find<HudView>()->IsLinked());

    ofServer.Set<ShouldLoadView>(false);
    match.RunTicks(1);
    EXPECT_FALSE(crate);
    EXPECT_EQ(HitBy(match.Server()), nullptr);
    EXPECT_EQ(HitBy(match.Client()), &ofClient);
    // The client's crate still uses the template, so it must survive the end of the server's
    // crate.
    EXPECT_NE(Engine::Scene::Templates().FindObject("Crate"), nullptr);
    match.Client().game.Destroy(ofClient);
    EXPECT_EQ(HitBy(match.Client()), nullptr);
    EXPECT_EQ(Engine::Scene::Templates().FindObject("Crate"), nullptr) << "nobody needs it any more";
}

TEST_F(ViewPrefabsTest, ATemplateThatCannotBeLoadedConcernsNobodyElse) {
    TestMatch match({ETarget::Client}, {});
    const GameEntity& broken = Crate(match.Client(), "BrokenCrate");
    const GameEntity& invalid = Crate(match.Client(), "");
    const GameEntity& whole = Crate(match.Client());
    // Counted before loading starts, because loaders are entities too and must all be gone at the
    // end.
    const size_t entities = match.Client().game.Count();
    match.RunTicks(3);
    for (const GameEntity* entity : {&broken, &invalid}) {
        EXPECT_FALSE(entity->Has<ViewPrefabLoading>());
        // The request itself is removed from an entity whose template fails.
        EXPECT_FALSE(entity->Has<ClientViewPrefab>());
    }
    EXPECT_TRUE(match.Log.Contains("\"BrokenCrate\" has no object"));
    EXPECT_TRUE(match.Log.Contains("Invalid key for prefab view (entity: "));
    EXPECT_TRUE(ObjectOf(whole));
    EXPECT_EQ(match.Client().game.Count(), entities) << "the loaders of the templates are gone";
}

TEST_F(ViewPrefabsTest, ComesBackWhenItsObjectOrItsLoaderIsLost) {
    TestMatch match({ETarget::Client}, {});
    GameContext& game = match.Client().game;
    GameEntity& crate = Crate(match.Client());
    match.RunTicks(1);
    // After one tick the template is still loading. Destroying the loader here leaves the crate
    // waiting for an entity that no longer exists, and it has to start again.
    game.Destroy(*game.Find<Indices::Id>(crate.Get<ViewPrefabLoading>().LoaderEntity));
    match.RunTicks(3);
    const Ref<Object> first = ObjectOf(crate);
    ASSERT_TRUE(first);
    // The component goes away at once with the object, while ShouldLoadView stays set, so the next
    // ticks build a new one.
    first->Destroy();
    EXPECT_FALSE(crate.Has<ViewPrefabInstance>());
    match.RunTicks(2);
    EXPECT_TRUE(ObjectOf(crate));
}

TEST_F(ViewPrefabsTest, MayBeEndedByOneOfItsOwnViews) {
    TestMatch match({ETarget::Client}, {});
    // Pooled, so the object is parked and not destroyed, and its views can still be examined
    // below.
    GameEntity& crate = Crate(match.Client(), "ShyCrate", true);
    match.RunTicks(2);
    EXPECT_FALSE(crate.Has<ViewPrefabInstance>());
    const Object* parked =
        Engine::Scene::Default().FindObject("ShyCrate (" + std::to_string(crate.Get<Id>().Value) + ")");
    ASSERT_TRUE(parked);
    EXPECT_FALSE(parked->Find<ShyView>()->IsLinked());
    EXPECT_FALSE(parked->Find<EntityView>()->IsLinked());
}

TEST_F(ViewPrefabsTest, APooledObjectForgetsWhomItShowed) {
    TestMatch match({ETarget::Client}, {});
    GameEntity& first = Crate(match.Client(), "Crate", true);
    match.RunTicks(2);
    const Ref<Object> object = ObjectOf(first);
    auto* ofLid = object->Children()[0]->Find<EntityView>();
    // The lid is inactive. Its view must be linked here, so that the check after parking shows
    // that inactive children are unlinked too.
    ofLid->Link(match.Client(), &first);
    first.Set<ShouldLoadView>(false);
    match.RunTicks(1);
    // The object outlives its use because it went back to the pool.
    ASSERT_TRUE(object);
    EXPECT_FALSE(ofLid->IsLinked());
    EXPECT_FALSE(EntityBehind<GameEntity>(*object));

    // The entity that showed the parked object last has another object by now, which must not vanish with the parked
    // one.
    first.Replace<ClientViewPrefab>({{"Crate"}, false});
    first.Set<ShouldLoadView>(true);
    match.RunTicks(2);
    const Ref<Object> other = ObjectOf(first);
    ASSERT_TRUE(other);
    // The new request isn't pooled, so it gets a fresh object although a parked one is available.
    EXPECT_FALSE(other == object);
    object->Destroy();
    EXPECT_TRUE(other);
    EXPECT_TRUE(ObjectOf(first) == other);
}

}
}
