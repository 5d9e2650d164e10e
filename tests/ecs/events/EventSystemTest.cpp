/*
 * Checks how changes of components reach the listeners of an entity. Changes are collected until
 * the event systems run, and a run then tells the state found at that time rather than each step.
 * Two listeners write into one shared log, so the expected texts show who was told what and in
 * which order. The tests also cover listeners that throw, change entities, unregister or die
 * during a run, and systems that run on their own or put entities off.
 */
#include "ecs/events/EventSystem.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/types/TypeTable.h"
#include "ecs/ContextOf.h"
#include "ecs/events/Listener.h"

namespace Drovix {
namespace {

using Times::Timer;

/// Writes down what it hears, and may do something about it.
class Ear : public Listener<GameEntity, Parent>, public Listener<GameEntity, Timer> {
public:
    Ear(std::string& p_log, std::string p_name) : m_log(p_log), m_name(std::move(p_name)) {}
    const Engine::RefAnchor& Anchor() const override { return m_anchor; }
    // The object itself lives on. Clearing the anchor is what makes it count as destroyed for the
    // event systems.
    void Die() { m_anchor.Clear(); }

    // Called after the entry is written; by default it does nothing.
    std::function<void()> Then = [] {};

private:
    void Write(const std::string& p_text) {
        // Written before the function runs, so the entry is in the log even if the function
        // throws.
        m_log += m_name + p_text + " ";
        const std::function<void()> then = Then;  // the function may replace itself
        then();
    }
    void OnChanged(GameEntity&, const Parent& p_parent) override { Write(":parent=" + std::to_string(p_parent.Id)); }
    void OnRemoved(GameEntity&, Removed<Parent>) override { Write(":orphan"); }
    void OnChanged(GameEntity&, const Timer& p_timer) override { Write(":timer=" + std::to_string(p_timer.StartTick)); }
    void OnRemoved(GameEntity&, Removed<Timer>) override { Write(":stopped"); }

    std::string& m_log;
    const std::string m_name;
    Engine::RefAnchor m_anchor;
};

class EventSystems : public testing::Test {
protected:
    std::string Run() {
        m_log.clear();
        // If this throws, the text is not returned, but m_log keeps what was heard up to then.
        m_systems->Execute();
        return m_log;
    }

    // The order of the members matters: the systems and the entity are made from the context, and
    // the listeners refer to the log. Destruction goes the other way round, so the listeners go
    // first and the log last.
    std::string m_log;
    GameContext m_game{TypesOfProgram().Of("Game").Info()};
    std::unique_ptr<ChangeEvents> m_systems = std::make_unique<ChangeEvents>(m_game);
    GameEntity& m_entity = m_game.CreateEntity();
    Ear m_first{m_log, "1"};
    Ear m_second{m_log, "2"};
};

TEST_F(EventSystems, TellTheStateOfTheirRun) {
    AddListener<Parent>(m_entity, m_first);
    // The rows share one entity and build on each other, so their order counts, and the row that
    // destroys the entity must stay last. Two replaces are told once with the last value, and
    // replacing with an equal value is told as well. Adding and removing before a run still tells
    // the removal, although nobody heard of the add.
    const struct {
        const char* What;
        std::function<void()> Change;
        const char* Heard;
    } CASES[] = {
        {"nothing", [] {}, ""},
        {"add", [&] { m_entity.Add<Parent>({1}); }, "1:parent=1 "},
        {"two replaces", [&] { m_entity.Replace<Parent>({2}), m_entity.Replace<Parent>({3}); }, "1:parent=3 "},
        {"equal value", [&] { m_entity.Replace<Parent>({3}); }, "1:parent=3 "},
        {"remove and add", [&] { m_entity.Remove<Parent>(), m_entity.Add<Parent>({4}); }, "1:parent=4 "},
        {"remove", [&] { m_entity.Remove<Parent>(); }, "1:orphan "},
        {"add and remove", [&] { m_entity.Add<Parent>({5}), m_entity.Remove<Parent>(); }, "1:orphan "},
        {"listener comes after the change", [&] { m_entity.Add<Parent>({6}), AddListener<Parent>(m_entity, m_second); },
         "1:parent=6 2:parent=6 "},
        {"listener leaves before the run",
         [&] { m_entity.Replace<Parent>({7}), RemoveListener<Parent>(m_entity, m_first); }, "2:parent=7 "},
        {"destroyed", [&] { m_entity.Replace<Parent>({8}), m_game.Destroy(m_entity); }, ""},
    };
    for (const auto& row : CASES) {
        row.Change();
        EXPECT_EQ(Run(), row.Heard) << row.What;
    }
}

TEST_F(EventSystems, KeepTheOrderOfEventsThenOfFirstChanges) {
    GameEntity& other = m_game.CreateEntity();
    for (GameEntity* entity : {&m_entity, &other}) {
        Ear& ear = entity == &m_entity ? m_first : m_second;
        AddListener<Parent>(*entity, ear);
        AddListener<Timer>(*entity, ear);
    }
    // Timers change first here, and the second entity's before the first's. The run still tells
    // parents before timers; within one event, the entity that changed first comes first.
    other.Add<Timer>({.StartTick = 1});
    m_entity.Add<Timer>({.StartTick = 1});
    m_entity.Add<Parent>({1});
    other.Add<Parent>({1});
    // Updates the value but not the place: the first entity keeps the turn of its first change and
    // is told once, with 2.
    m_entity.Replace<Parent>({2});
    EXPECT_EQ(Run(), "1:parent=2 2:parent=1 2:timer=1 1:timer=1 ");

    // The physics tells some events earlier. An extra system reports a change once more, the context's own doesn't.
    const auto extra = MakeEventSystem<Parent>(m_game);
    EventSystem& own = m_systems->Of<Parent, In::Game>();
    other.Replace<Parent>({3});
    m_log.clear();
    extra->Execute();
    // Finds nothing left to tell, as the run before has used up the change.
    extra->Execute();
    EXPECT_EQ(m_log, "2:parent=3 ");
    // This system keeps its own record of changes, so it tells the same change that the extra one
    // has told.
    own.Execute();
    EXPECT_EQ(m_log, "2:parent=3 2:parent=3 ");
    // Nothing is left for the whole run, because the system that just ran by itself is part of it.
    EXPECT_EQ(Run(), "");

    other.Remove<Timer>();
    // One timer was removed before this and one is removed after it; neither removal is told.
    m_systems->SetActive(false);
    m_entity.Remove<Timer>();
    EXPECT_EQ(Run(), "");
}

TEST_F(EventSystems, TellAllOthersWhenAListenerThrows) {
    GameEntity& other = m_game.CreateEntity();
    AddListener<Parent>(m_entity, m_first);
    AddListener<Parent>(m_entity, m_second);
    AddListener<Parent>(other, m_second);
    AddListener<Timer>(other, m_second);
    m_entity.Add<Parent>({1});
    other.Add<Parent>({1});
    other.Add<Timer>({.StartTick = 1});
    m_first.Then = [] { throw std::runtime_error("no view"); };
    // The exception does reach the caller, but after all three parent listeners were told. The
    // timer event, which comes later, is not run any more.
    EXPECT_THROW(Run(), std::runtime_error);
    EXPECT_EQ(m_log, "1:parent=1 2:parent=1 2:parent=1 ");
    EXPECT_EQ(Run(), "2:timer=1 ") << "later events are delivered in the next run";
    m_game.Destroy(m_entity);
    EXPECT_EQ(Run(), "");
    // Getting the same object back shows that the destroyed entity was free for use again, so the
    // interrupted run has left no hold on it.
    EXPECT_EQ(&m_game.CreateEntity(), &m_entity) << "nobody retains it any more";
}

TEST_F(EventSystems, LetListenersChangeAnything) {
    AddListener<Parent>(m_entity, m_first);
    AddListener<Parent>(m_entity, m_second);
    AddListener<Timer>(m_entity, m_second);
    m_entity.Add<Parent>({1});
    m_first.Then = [&] {
        // Replaces the function while it runs, so that the changes happen once. The copy made in
        // Write keeps the running one alive.
        m_first.Then = [] {};
        m_entity.Replace<Parent>({2});               // the second listener still hears of 1
        m_entity.Add<Timer>({.StartTick = 9});       // its event comes later in the same run
        RemoveListener<Parent>(m_entity, m_second);  // the second listener is called once more
    };
    EXPECT_EQ(Run(), "1:parent=1 2:parent=1 2:timer=9 ");
    // The replace from within the last run is told now, to the first listener alone, since the
    // second was unregistered.
    EXPECT_EQ(Run(), "1:parent=2 ");

    // A listener that was destroyed is not called, whether it is still registered or not.
    AddListener<Parent>(m_entity, m_second);
    m_entity.Replace<Parent>({3});
    m_first.Then = [&] { m_second.Die(); };
    EXPECT_EQ(Run(), "1:parent=3 ");
}

TEST_F(EventSystems, SkipAnEntityThatAnEarlierListenerHasChanged) {
    GameEntity& other = m_game.CreateEntity();
    AddListener<Parent>(m_entity, m_first);
    AddListener<Parent>(other, m_second);
    m_entity.Add<Parent>({1});
    other.Add<Parent>({1});
    // Runs while the other entity still waits for its turn with the parent event. That entity no
    // longer has the component then, so "2:parent=1" is left out.
    m_first.Then = [&] { other.Remove<Parent>(); };
    EXPECT_EQ(Run(), "1:parent=1 2:orphan ") << "the removal comes later in the same run";
}

TEST_F(EventSystems, LeaveWhatCanWaitForTheNextRun) {
    const auto parents = MakeEventSystem<Parent>(m_game);
    GameEntity& far = m_game.CreateEntity();
    AddListener<Parent>(m_entity, m_first);
    AddListener<Parent>(far, m_second);
    // Gives both entities the same new parent, runs with the far one put off, and returns what was
    // heard, leaving the log empty.
    const auto replay = [&](uint32_t p_parent) {
        m_log.clear();
        m_entity.Replace<Parent>({p_parent});
        far.Replace<Parent>({p_parent});
        parents->ExecuteUnless([&](const Entity& p_entity) { return &p_entity == &far; });
        return std::exchange(m_log, {});
    };
    EXPECT_EQ(replay(1), "1:parent=1 ");
    EXPECT_EQ(replay(2), "1:parent=2 ");
    // The far entity was put off twice but is told once, with its latest value 2.
    parents->Execute();
    EXPECT_EQ(m_log, "2:parent=2 ");
    replay(3);
    // Destroyed while its change still waits, so the next run must drop it without calling its
    // listener.
    m_game.Destroy(far);
    parents->Execute();
    EXPECT_EQ(m_log, "");
}

TEST_F(EventSystems, KeepTheListOfListenersOnTheEntity) {
    using List = ChangeListeners<In::Game, Parent>;
    AddListener<Parent>(m_entity, m_first);
    // Registering twice means being called twice, and a removal takes off one registration at a
    // time.
    AddListener<Parent>(m_entity, m_first);
    m_entity.Add<Parent>({1});
    EXPECT_EQ(Run(), "1:parent=1 1:parent=1 ");
    RemoveListener<Parent>(m_entity, m_first);
    // This listener is not in the list; as long as the list exists, that changes nothing.
    RemoveListener<Parent>(m_entity, m_second);
    // The list is itself a component of the entity and stays while one registration is left. The
    // extra parentheses keep the macro from splitting its argument at the comma.
    EXPECT_TRUE((m_entity.Has(NUMBER<In::Game, List>)));
    RemoveListener<Parent>(m_entity, m_first);
    EXPECT_FALSE((m_entity.Has(NUMBER<In::Game, List>)));
    // With the last listener the list has gone from the entity, so there is nothing to remove
    // from, and the call raises.
    EXPECT_THROW(RemoveListener<Parent>(m_entity, m_first), EntityError);
}

}
}
