/*
 * Checks that the engine object of an entity takes over the entity's position, rotation and
 * parent. The fixture supplies two small prefabs and a match with just a server. Create makes an
 * entity with the Box prefab, a few ticks load its object, and ObjectOf then hands that out; from
 * there the tests change components, run ticks and compare the object. Several tests let parent
 * and child load at different times, as a child can name a parent that has no object yet.
 */
#include "gameplay/body/TransformViews.h"

#include "core/components/ViewComponents.h"
#include "tests/TestMatch.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Transforms {
namespace {

class TransformViewsTest : public testing::Test {
protected:
    // With p_isShown false the entity gets no object until a test sets ShouldLoadView, which is
    // how a parent is made to come late.
    GameEntity& Create(Vector3 p_position, bool p_isShown = true) {
        GameEntity& entity = Match.Server().game.CreateEntity();
        entity.Add<Views::ServerViewPrefab>({{"Box"}});
        entity.Add<Position>({p_position});
        entity.Set<Views::ShouldLoadView>(p_isShown);
        return entity;
    }
    // Needs a loaded view, so the tests run about three ticks between Create and this call.
    static Engine::Object& ObjectOf(const GameEntity& p_entity) {
        return *p_entity.Get<Views::ViewPrefabInstance>().Instance;
    }

private:
    // Declared before Match, so the prefabs exist before the match is built and outlive it.
    const Assets::TestContent m_content{
        {{"Box", {"Object", R"({"Components": {"PositionView": {}, "RotationView": {}, "GameParentView": {}}})"}},
         {"Flat", {"Object", R"({"Components": {"LimitedRotationView": {"LockX": true}}})"}}}};

protected:
    TestMatch Match{{ETarget::Server}, {}};
};

TEST_F(TransformViewsTest, TheObjectFollowsItsEntity) {
    GameEntity& box = Create({1, 2, 3});
    Match.RunTicks(3);
    const Engine::Object& object = ObjectOf(box);
    EXPECT_EQ(object.WorldPosition(), Vector3(1, 2, 3));
    box.Replace<Position>({{4, 5, 6}});
    box.Add<Rotation>({Quaternion::FromEuler({0, 90, 0})});
    Match.RunTicks(1);
    EXPECT_EQ(object.WorldPosition(), Vector3(4, 5, 6));
    // A yaw of 90 degrees turns forward into right.
    EXPECT_NEAR(Angle(object.WorldRotation() * FORWARD, RIGHT), 0, 0.1f);
}

TEST_F(TransformViewsTest, SwitchedOffItCatchesUpLater) {
    GameEntity& box = Create({1, 0, 0});
    GameEntity& other = Create({0, 0, 0});
    Match.RunTicks(3);
    Engine::Object& object = ObjectOf(box);
    const Engine::Object* container = object.Parent();
    // While the views are off, the new position and parent must not reach the object. Switching
    // them on applies both at once: no tick runs before the last two checks.
    object.Find<PositionView>()->SetEnabled(false);
    object.Find<GameParentView>()->SetEnabled(false);
    box.Replace<Position>({{2, 0, 0}});
    box.Add<Parent>({other.Get<Id>().Value});
    Match.RunTicks(1);
    EXPECT_EQ(object.LocalPosition(), Vector3(1, 0, 0));
    EXPECT_EQ(object.Parent(), container);
    object.Find<PositionView>()->SetEnabled(true);
    object.Find<GameParentView>()->SetEnabled(true);
    EXPECT_EQ(object.LocalPosition(), Vector3(2, 0, 0));
    EXPECT_EQ(object.Parent(), &ObjectOf(other));
}

TEST_F(TransformViewsTest, AChildWaitsForTheObjectOfItsParent) {
    GameEntity& first = Create({10, 0, 0}, false);
    GameEntity& second = Create({20, 0, 0}, false);
    GameEntity& child = Create({1, 0, 0});
    child.Add<Parent>({first.Get<Id>().Value});
    Match.RunTicks(3);
    const Engine::Object& object = ObjectOf(child);
    const Engine::Object* container = object.Parent();
    EXPECT_EQ(container->Name(), "Box");

    // The parent changes while the child still waits for the first one. When both objects appear,
    // the child must join the second: 20 + 1 = 21, where the first would give 11.
    child.Replace<Parent>({second.Get<Id>().Value});
    Match.RunTicks(1);
    for (GameEntity* parent : {&first, &second}) parent->Set<Views::ShouldLoadView>(true);
    Match.RunTicks(4);
    EXPECT_EQ(object.Parent(), &ObjectOf(second));
    EXPECT_EQ(object.WorldPosition(), Vector3(21, 0, 0));

    child.Remove<Parent>();
    Match.RunTicks(1);
    EXPECT_EQ(object.Parent(), container);
    EXPECT_EQ(object.WorldPosition(), Vector3(21, 0, 0)) << "it stays where it was until its position changes";
}

TEST_F(TransformViewsTest, WhatLosesItsParentStandsAtOnceAtItsNewPlace) {
    GameEntity& parent = Create({10, 0, 0});
    GameEntity& child = Create({1, 0, 0});
    child.Add<Parent>({parent.Get<Id>().Value});
    Match.RunTicks(3);
    EXPECT_EQ(ObjectOf(child).WorldPosition(), Vector3(11, 0, 0));
    child.Remove<Parent>();
    // Both changes fall into the same tick. The 5 must count in the world and not in the old
    // parent's space, where it would give 10 + 5 = 15.
    child.Replace<Position>({{5, 0, 0}});
    Match.RunTicks(1);
    EXPECT_EQ(ObjectOf(child).WorldPosition(), Vector3(5, 0, 0));
}

TEST_F(TransformViewsTest, AnObjectThatLosesItsParentWhileItWaitsStaysFree) {
    GameEntity& parent = Create({10, 0, 0}, false);
    GameEntity& child = Create({1, 0, 0});
    child.Add<Parent>({parent.Get<Id>().Value});
    Match.RunTicks(3);
    // An id of 0 names no parent. The wait for the old one has to end with it, or the child would
    // still be attached when that object loads.
    child.Replace<Parent>({0});
    Match.RunTicks(1);
    parent.Set<Views::ShouldLoadView>(true);
    Match.RunTicks(4);
    EXPECT_EQ(ObjectOf(child).Parent()->Name(), "Box");
}

TEST_F(TransformViewsTest, ALockedAxisStaysLevel) {
    GameEntity& entity = Match.Server().game.CreateEntity();
    entity.Add<Views::ServerViewPrefab>({{"Flat"}});
    entity.Add<Rotation>({Quaternion::FromEuler({30, 40, 50})});
    entity.Set<Views::ShouldLoadView>(true);
    Match.RunTicks(3);
    // The pitch of 30 is dropped, while 40 and 50 pass unchanged.
    const Vector3 angles = ObjectOf(entity).LocalRotation().EulerAngles();
    EXPECT_LT(Distance(angles, {0, 40, 50}), 0.01f);
}

}
}
