/*
 * Tests how views on scene objects are linked to entities, hear of their components and let go
 * again. TimerView writes each call it gets into Story, so a test compares the order of calls as
 * one line of text. BusyView starts a subscription and a routine on linking, to show that both end
 * with the link. The fixture runs a client match, whose ticks deliver the changes.
 */
#include "core/views/ObjectView.h"

#include "core/base/Format.h"
#include "core/components/TimeComponents.h"
#include "core/views/ViewsManager.h"
#include "engine/Loop.h"
#include "tests/TestMatch.h"

namespace Drovix::Views {
namespace {

using Times::Timer;

/// Writes down what it is told.
class TimerView final : public ReactiveObjectView<GameEntity, Timer>, public IPhysicsListener {
public:
    std::string Story;

private:
    void Initialize() override { Story += "linked "; }
    // The start tick tells which timer was announced: 5 for the one present on linking, 6 for its
    // replacement.
    void OnChanged(GameEntity&, const Timer& p_timer) override { Story += Format("timer(%u) ", p_timer.StartTick); }
    void OnRemoved(GameEntity&, Removed<Timer>) override { Story += "none "; }
    void OnUnlinked() override { Story += "unlinked "; }
    void PhysicsUpdate() override { Story += "physics "; }
};

class ObjectViewTest : public testing::Test {
protected:
    // Calls the physics listeners once, then takes the story and leaves it empty. Each result thus
    // covers what happened since the last call, and a final "physics" shows that the view is still
    // registered.
    std::string StoryOfPhysics() {
        Role.State<ViewsManager>().PhysicsListeners.Call(
            [](IPhysicsListener& p_listener) { p_listener.PhysicsUpdate(); });
        return std::exchange(View.Story, {});
    }

    TestMatch Match{{ETarget::Client}, {}};
    // The order of these members matters, as they are initialized from top to bottom: Role needs
    // Match, and View needs Bar.
    Contexts& Role = Match.Client();
    Engine::Object& Bar = Engine::Object::Create("Bar");
    TimerView& View = Bar.Add<TimerView>();
};

TEST_F(ObjectViewTest, HearsOfThePresentStateThenOfEachChange) {
    GameEntity& entity = Role.game.CreateEntity();
    entity.Add<Timer>({5, {1000}});
    Match.RunTicks(1);
    EXPECT_TRUE(View.Link(Role, &entity));
    // Linking again to the same entity reports false and leaves no second "linked" in the story.
    EXPECT_FALSE(View.Link(Role, &entity));
    EXPECT_EQ(StoryOfPhysics(), "linked timer(5) physics ");

    entity.Replace<Timer>({6, {1000}});
    Match.RunTicks(1);
    entity.Remove<Timer>();
    Match.RunTicks(1);
    // Each tick calls physics before it delivers changes, hence "physics timer(6)" and "physics
    // none". The last "physics" comes from StoryOfPhysics itself.
    EXPECT_EQ(StoryOfPhysics(), "physics timer(6) physics none physics ");
}

TEST_F(ObjectViewTest, LeavesNothingBehindOnTheEntityThatItShowed) {
    using Context = In::Game;
    // Listening is visible on the entity as listener components, so their absence proves that the
    // view has let go.
    const auto listens = [](const GameEntity& p_entity) {
        return p_entity.Has<ChangeListeners<Context, Timer>>() || p_entity.Has<RemovalListeners<Context, Timer>>();
    };
    GameEntity& first = Role.game.CreateEntity();
    GameEntity& second = Role.game.CreateEntity();
    View.Link(Role, &first);
    EXPECT_TRUE(listens(first));
    View.Link(Role, &second);
    EXPECT_FALSE(listens(first));
    // Neither entity has a timer, which is told as "none" on linking. Moving to the second entity
    // unlinks the first one before the new link starts.
    EXPECT_EQ(StoryOfPhysics(), "linked none unlinked linked none physics ");

    Role.game.Destroy(second);
    EXPECT_FALSE(View.IsLinked());
    // No "physics" follows, because the view left the physics listeners when its entity was
    // destroyed.
    EXPECT_EQ(StoryOfPhysics(), "unlinked ");

    View.Link(Role, &first);
    Bar.Destroy();
    // Destroying the object must end the link as well, or the entity would go on calling a view
    // that is gone.
    EXPECT_FALSE(listens(first));
    Role.game.Destroy(first);
}

TEST_F(ObjectViewTest, RefusesWhatItCannotShow) {
    EXPECT_FALSE(View.Link(Role, nullptr));
    EXPECT_TRUE(Match.Log.Contains("on gameObject Bar with null Entity"));
    // An entity of another context is refused at run time, although Link accepts it as an
    // argument.
    EXPECT_FALSE(View.Link(Role, &Role.uI.CreateEntity()));
    EXPECT_TRUE(Match.Log.Contains("on gameObject Bar with UI_0(Id)"));
    GameEntity& destroyed = Role.game.CreateEntity();
    Role.game.Destroy(destroyed);
    EXPECT_FALSE(View.Link(Role, &destroyed));
    EXPECT_EQ(View.Story, "");
}

TEST_F(ObjectViewTest, ShowsNothingAfterItsEnd) {
    GameEntity& entity = Role.game.CreateEntity();
    // This runs in a routine, because destroyed objects then stay in memory for a while, as in a tick.
    const auto end = [&]() -> Engine::Routine {
        Bar.DestroyNow();
        EXPECT_FALSE(View.Link(Role, &entity));
        co_return;
    };
    Engine::LetRun(end());
    Match.RunTicks(1);
    Role.game.Destroy(entity);  // this tells all views that show the entity
}

class BusyView final : public ObjectView<GameEntity> {
public:
    JAction<> Bell;
    int Rings = 0, Steps = 0;

private:
    void Initialize() override {
        // Runs on each link, so the subscription has to end with the link, or they would pile up.
        WhileLinked(Bell.Subscribe([this] { ++Rings; }));
        m_steps.Start(Count());
    }
    Engine::Routine Count() {
        // Counts once before the first wait and then once for each frame that resumes it.
        for (;; co_await Engine::NextFrame()) ++Steps;
    }
    LinkedRoutine m_steps{*this};
};

TEST_F(ObjectViewTest, EndsWithTheLinkWhatTheViewHasStarted) {
    auto& view = Bar.Add<BusyView>();
    GameEntity& entity = Role.game.CreateEntity();
    for (int links = 1; links <= 2; ++links) {
        view.Link(Role, &entity);
        Engine::RunFrame(0);
        view.Unlink();
        const int steps = view.Steps;
        // Each link adds two steps, one before the first wait and one in the frame, so the total
        // is 2 and then 4.
        EXPECT_EQ(steps, 2 * links);
        Engine::RunFrame(0);
        EXPECT_EQ(view.Steps, steps);
        view.Bell.Invoke();
        EXPECT_EQ(view.Rings, 0);
    }
    view.Link(Role, &entity);
    view.Bell.Invoke();
    // This is the third link. Had the earlier subscriptions survived, one call would ring three
    // times.
    EXPECT_EQ(view.Rings, 1) << "once, however often it was linked";
}

TEST_F(ObjectViewTest, LeadsFromAnObjectToItsEntity) {
    EXPECT_EQ(EntityBehind<GameEntity>(Bar), nullptr);
    GameEntity& entity = Role.game.CreateEntity();
    Bar.Add<EntityView>().Link(Role, &entity);
    EXPECT_EQ(EntityBehind<GameEntity>(Bar), &entity);
    // The object is linked, but to a game entity, so asking for a UI entity gives null.
    EXPECT_EQ(EntityBehind<UIEntity>(Bar), nullptr);
}

}
}
