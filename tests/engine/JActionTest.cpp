/*
 * Tests a list of callbacks whose entries last as long as the subscription that was handed out, or
 * for good when added with Always. Each listener appends to one global text, so a single
 * comparison shows who was called and in which order. The harder cases end subscriptions, or the
 * action itself, from within a call.
 */
#include "engine/JAction.h"

#include <gtest/gtest.h>

#include <optional>
#include <stdexcept>

namespace Drovix {
namespace {

std::string g_calls;

void Function(int) { g_calls += "f"; }

struct Target {
    virtual ~Target() = default;
    virtual void Show(int p_value) { g_calls += std::to_string(p_value); }
};

struct DerivedTarget : Target {
    void Show(int p_value) override { g_calls += "d" + std::to_string(p_value); }
};

// Clears the text first, so the result holds the calls of this one invocation.
std::string Calls(const JAction<int>& p_action, int p_value = 1) {
    g_calls.clear();
    p_action.Invoke(p_value);
    return g_calls;
}

TEST(JAction, CallsItsListenersInOrderUntilTheirSubscriptionsEnd) {
    JAction<int> action;
    DerivedTarget target;
    // Subscribed through the base class's method, but the call is virtual, so the derived one
    // answers with "d7".
    JSubscription method = action.Subscribe(&target, &Target::Show);
    {
        const JSubscription lambda = action.Subscribe([](int) { g_calls += "l"; });
        action.Always(Function);
        EXPECT_EQ(Calls(action, 7), "d7lf");
    }
    EXPECT_EQ(Calls(action), "d1f");
    // The assignment ends the old subscription, so "d1" disappears; the new listener goes to the
    // end, behind the permanent one.
    method = action.Subscribe([](int) { g_calls += "new"; });
    EXPECT_EQ(Calls(action), "fnew");
    action.AlwaysFirst([](int) { g_calls += "first "; });
    // Moving hands the subscription over without ending it, so "new" is still heard.
    const JSubscription moved = std::move(method);
    EXPECT_EQ(Calls(action), "first fnew");

    JAction<int> other;
    JSubscription only = other.Subscribe(Function);
    EXPECT_TRUE(other.HasListeners());
    only.Stop();
    EXPECT_FALSE(other.HasListeners());
}

TEST(JAction, NeverCallsWhoHasEndedDuringTheCall) {
    JAction<int> action;
    std::optional<JSubscription> own, next, added;
    own = action.Subscribe([&, captured = std::string("own ")](int) {
        // Ends the subscription of the very listener that is running. Its captured text is read
        // afterwards, so the callable must outlive its own call.
        own.reset();
        next.reset();
        // Joins during the call and is first called in the next one.
        added = action.Subscribe([](int) { g_calls += "added"; });
        g_calls += captured;
    });
    next = action.Subscribe(Function);
    EXPECT_EQ(Calls(action), "own ");
    EXPECT_EQ(Calls(action), "added") << "from the next call on";
}

TEST(JAction, MayEndBeforeItsSubscriptions) {
    auto action = std::make_unique<JAction<int>>();
    // Destroys the action in the middle of its own call; the listener after it must still be
    // reached.
    const JSubscription ending = action->Subscribe([&](int) { action.reset(); });
    JSubscription last = action->Subscribe(Function);
    EXPECT_EQ(Calls(*action), "f") << "its last call goes on";
    EXPECT_FALSE(action);
    // Stops a subscription whose action is already gone.
    last.Stop();
}

TEST(JAction, GoesOnAfterAListenerThatThrows) {
    const Engine::LogCapture log;
    JAction<int> action;
    action.Always(Function);
    action.Always([](int) { throw std::runtime_error("out of paper"); });
    action.Always([](int) { g_calls += "last"; });
    // The listener between these two throws, and the one after it is called all the same.
    EXPECT_EQ(Calls(action), "flast");
    ASSERT_EQ(log.Lines().size(), 1u);
    EXPECT_EQ(log.Lines()[0].Text, "Exception out of paper");
    EXPECT_EQ(log.Lines()[0].Level, Engine::ELogLevel::Error);
}

}
}
