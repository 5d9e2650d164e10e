/*
 * Tests two promises of the contexts: that an index answers only where it was made, and when
 * listeners hear of a change. For the second, one listener turns a change in one context into a
 * change in the other, and another writes down what it hears. The text after each tick then shows
 * the order of the turns.
 */
#include "core/systems/Contexts.h"

#include <gtest/gtest.h>

#include "core/base/Guid.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "ecs/events/Listener.h"
#include "tests/TestMatch.h"

namespace Drovix {

namespace {

using Times::Timer;

TEST(Contexts, FindByAnIndexOnlyWhereItWasMade) {
    TestMatch match;
    EXPECT_EQ(match.Server().game.Find<Indices::Id>(123456), nullptr);
    // Made by hand rather than by a match, so nothing has set up its indices. An unknown id gives
    // null above, but a missing index is an error.
    Contexts bare(ETarget::Client, nullptr);
    EXPECT_THROW(bare.game.Find<Indices::Id>(123456), EntityError);
}

/// Listens for the parent in two contexts, and passes each change on to the other context as a timer.
class Echo : public ChangedListener<GameEntity, Parent>, public ChangedListener<UIEntity, Parent> {
public:
    const Engine::RefAnchor& Anchor() const override { return m_anchor; }

private:
    // The parent's id becomes the timer's number, so a timer heard in one context tells which
    // change in the other caused it. The first call finds no `Timer` on the entity.
    void OnChanged(GameEntity&, const Parent& p_parent) override { UI->Replace<Timer>({.StartTick = p_parent.Id}); }
    void OnChanged(UIEntity&, const Parent& p_parent) override { Game->Replace<Timer>({.StartTick = p_parent.Id}); }

public:
    GameEntity* Game = nullptr;
    UIEntity* UI = nullptr;

private:
    Engine::RefAnchor m_anchor;
};

class TimerEar : public ChangedListener<GameEntity, Timer>, public ChangedListener<UIEntity, Timer> {
public:
    const Engine::RefAnchor& Anchor() const override { return m_anchor; }
    std::string Heard;

private:
    void OnChanged(GameEntity&, const Timer& p_timer) override { Heard += "game" + std::to_string(p_timer.StartTick); }
    void OnChanged(UIEntity&, const Timer& p_timer) override { Heard += "ui" + std::to_string(p_timer.StartTick); }

    Engine::RefAnchor m_anchor;
};

TEST(Contexts, TellOfChangesOncePerTickAndRoleInTheOrderOfTheirNames) {
    TestMatch match;
    Echo echo;
    TimerEar ear, other;
    echo.Game = &match.Client().game.CreateEntity();
    echo.UI = &match.Client().uI.CreateEntity();
    AddListener<Parent>(*echo.Game, echo);
    AddListener<Parent>(*echo.UI, echo);
    AddListener<Timer>(*echo.Game, ear);
    AddListener<Timer>(*echo.UI, ear);
    GameEntity& onServer = match.Server().game.CreateEntity();
    // Nothing changes this entity, so `other` would only hear something if the client's changes
    // reached the server's listeners.
    AddListener<Timer>(onServer, other);

    // In the first tick, Game passes 1 to the UI entity, and UI, whose turn is still to come,
    // tells of it at once. UI also passes 2 to the game entity, but Game's turn is over, so that
    // waits for the second tick. The third shows that nothing is told twice.
    echo.Game->Add<Parent>({1});
    echo.UI->Add<Parent>({2});
    match.RunTicks(1);
    EXPECT_EQ(ear.Heard, "ui1") << "UI has its turn after Game";
    match.RunTicks(1);
    EXPECT_EQ(ear.Heard, "ui1game2") << "Game hears of what UI did in the next tick";
    match.RunTicks(1);
    EXPECT_EQ(ear.Heard, "ui1game2");
    EXPECT_EQ(other.Heard, "");
}

}
}
