#include "engine/JAction.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace Drovix {
namespace {

std::string g_calls;

void Function(int) { g_calls += "f"; }

struct Target {
    virtual ~Target() = default;
    virtual void Show(int p_value) { g_calls += std::to_string(p_value); }
    void Hide(int) { g_calls += "h"; }
};

struct DerivedTarget : Target {
    void Show(int p_value) override { g_calls += "d" + std::to_string(p_value); }
};

std::string Calls(const JAction<int>& p_action, int p_value = 1) {
    g_calls.clear();
    p_action.Invoke(p_value);
    return g_calls;
}

TEST(JAction, KeepsEachListenerOnceInOrder) {
    Target first;
    DerivedTarget second;
    const JListener<int> lambda = [&first](int) { g_calls += "l"; };
    const JListener<int> listeners[] = {
        {&first, &Target::Show}, {&second, &Target::Show}, {&first, &Target::Hide}, Function, lambda};

    JAction<int> action;
    for (int i = 0; i < 2; ++i)
        for (const auto& listener : listeners) action += listener;
    EXPECT_EQ(Calls(action, 7), "7d7hfl");

    action -= {&first, &Target::Show};
    action -= {&second, &Target::Hide};
    action -= &Function;
    EXPECT_EQ(Calls(action), "d1hl");
    action -= lambda;
    EXPECT_EQ(action.ActionsCount(), 2u);

    action.SetAsFirstListener(Function);
    EXPECT_EQ(Calls(action), "fd1h");
    action.SetAsLastListener(Function);
    EXPECT_EQ(Calls(action), "d1hf");
}

TEST(JAction, CountsChangesFromTheNextCallOn) {
    JAction<int> action;
    const JListener<int> once = [&](int) {
        g_calls += "once ";
        action.RemoveListener(Function);
        action += [](int) { g_calls += "added "; };
    };
    action += once;
    action += Function;
    EXPECT_EQ(Calls(action), "once f");
    action -= once;
    EXPECT_EQ(Calls(action), "added ");
}

TEST(JAction, GoesOnAfterAListenerThatThrows) {
    const Engine::LogCapture log;
    JAction<int> action;
    action += Function;
    action += [](int) { throw std::runtime_error("out of paper"); };
    action += [](int) { g_calls += "last"; };
    EXPECT_EQ(Calls(action), "flast");
    ASSERT_EQ(log.Lines().size(), 1u);
    EXPECT_EQ(log.Lines()[0].Text, "Exception out of paper");
    EXPECT_EQ(log.Lines()[0].Level, Engine::ELogLevel::Error);
}

}
}
