/*
 * Tests the pool that parks copies of a template and hands them out again. Copies live below a
 * node for their template, which in turn lives below a common root. The tests follow one copy
 * through spawning, parking and reuse, then through delayed parking and the end of its pool.
 * References that turn empty show which objects were really destroyed.
 */
#include "core/views/SimplePool.h"

#include "engine/ComponentTypes.h"
#include "engine/Scene.h"
#include "engine/ui/Layout.h"
#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

using Engine::Object;
using Engine::Ref;

class SimplePoolTest : public Engine::TestScene {
protected:
    // The body runs after Bolt below is created. The unusual scale lets a test see whether a
    // reused copy still has the scale of its template.
    SimplePoolTest() { Bolt.SetLocalScale({2, 2, 2}); }

    Object& Bolt = Object::Create("Bolt", Engine::Scene::Templates());
};

TEST_F(SimplePoolTest, HandsOutWhatWasParked) {
    Object& first = SimplePool::Spawn(Bolt, {1, 2, 3}, Quaternion::IDENTITY);
    EXPECT_EQ(first.Name() + " below " + first.Parent()->Name() + " below " + first.Parent()->Parent()->Name(),
              "Bolt (1) below [POOL] Bolt below [ POOLS ]");
    EXPECT_EQ(SimplePool::Spawn(Bolt).Name(), "Bolt (2)");
    SimplePool::Despawn(first);
    // Parking again must have no effect, or the object would be in the pool twice.
    SimplePool::Despawn(first);
    EXPECT_FALSE(first.IsActive());

    EXPECT_EQ(&SimplePool::Spawn(Bolt, {4, 5, 6}, Quaternion::IDENTITY), &first);
    EXPECT_TRUE(first.IsActive());
    EXPECT_EQ(first.WorldPosition(), (Vector3{4, 5, 6}));
    EXPECT_EQ(first.WorldScale(), (Vector3{2, 2, 2}));
    EXPECT_EQ(SimplePool::Spawn(Bolt).Name(), "Bolt (3)") << "parked twice, it would have two users";
}

TEST_F(SimplePoolTest, AnElementComesBackToThePlaceOfItsLayout) {
    using Engine::RectTransform;
    Engine::ComponentTypes::Add<RectTransform>();
    Bolt.Add<RectTransform>(Engine::RectSettings{.SizeDelta = {40, 20}});
    Object& list = Object::Create("List");
    list.Add<RectTransform>(Engine::RectSettings{.AnchorMax = {}, .SizeDelta = {200, 100}});
    list.Add<Engine::LayoutGroup>();
    // The second round gets the element that the first one parked, so it shows that moving out of
    // the list and back leaves no offset behind.
    for (int use = 0; use < 2; ++use) {
        Object& bolt = SimplePool::Spawn(Bolt, list);
        Engine::RebuildLayout(*list.Find<RectTransform>());
        EXPECT_EQ(bolt.Find<RectTransform>()->AnchoredPosition(), Vector2{}) << "use " << use;
        SimplePool::Despawn(bolt);
    }
}

TEST_F(SimplePoolTest, ADelayedDespawnEndsOnlyTheUseItWasMeantFor) {
    Object& bolt = SimplePool::Spawn(Bolt);
    SimplePool::Despawn(bolt, 1);
    // Parks the object at once while the delayed call is still pending. The next Spawn hands out
    // the same object for a new use.
    SimplePool::Despawn(bolt);
    SimplePool::Spawn(Bolt);
    // Two seconds pass the delay of one, so the old call is due by now but must not end the new
    // use.
    Engine::RunFrame(2);
    EXPECT_TRUE(bolt.IsActive());
    SimplePool::Despawn(bolt, 1);
    Engine::RunFrame(2);
    EXPECT_FALSE(bolt.IsActive());
}

TEST_F(SimplePoolTest, WhatIsActiveOutlivesThePoolAndThenEnds) {
    const Ref<Object> active = SimplePool::Spawn(Bolt);
    SimplePool::Preload(Bolt, 3);
    // Child 0 is the active copy, which was made first, so child 1 is one of the three preloaded
    // ones.
    const Ref<Object> parked = active->Parent()->Children()[1];
    SimplePool::Destroy(Bolt);
    EXPECT_FALSE(parked);
    EXPECT_EQ(Engine::Scene::Default().FindObject("[ POOLS ]"), nullptr);
    ASSERT_TRUE(active);
    // The pool is gone, so there is nowhere to park the object and Despawn destroys it.
    SimplePool::Despawn(active);
    EXPECT_FALSE(active);
    // The reference is empty by now, and Despawn has to accept that.
    SimplePool::Despawn(active);

    const Ref<Object> other = SimplePool::Spawn(Bolt);
    // With true, copies in use are destroyed together with the pool.
    SimplePool::Destroy(Bolt, true);
    EXPECT_FALSE(other);
}

TEST_F(SimplePoolTest, DestroysWhatCameFromNoPool) {
    const Ref<Object> object = Object::Create("single");
    SimplePool::Despawn(object);
    EXPECT_FALSE(object);
}

}
}
