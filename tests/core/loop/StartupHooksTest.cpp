#include "core/loop/StartupHooks.h"

#include <stdexcept>

#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

std::string g_calls;

void Fail() { throw std::runtime_error("no such file"); }

template <char TName>
void Call() {
    g_calls += TName;
}

template <char TName>
Engine::Routine CallTwice() {
    g_calls += TName;
    co_await Engine::NextFrame();
    g_calls += TName;
}

class StartupHooks : public Engine::TestScene {
public:
    StartupHooks() { g_calls.clear(); }
};

TEST_F(StartupHooks, RunByAscendingOrderThenInTheOrderOfTheirTable) {
    constexpr StartupHook HOOKS[] = {
        {200, "d", Call<'d'>}, {100, "b", Call<'b'>}, {100, "c", Call<'c'>}, {-1, "a", Call<'a'>}};
    InvokeHooks(HOOKS);
    EXPECT_EQ(g_calls, "abcd");
}

TEST_F(StartupHooks, WaitForTheRoutineBefore) {
    constexpr StartupRoutine HOOKS[] = {{100, "b", CallTwice<'b'>}, {0, "a", CallTwice<'a'>}};
    const Engine::RunningRoutine running = Engine::StartRoutine(InvokeHooksAndWait(HOOKS));
    EXPECT_EQ(g_calls, "a");
    for (int i = 0; i < 10; ++i) Engine::RunFrame(0.1);
    EXPECT_EQ(g_calls, "aabb");
    EXPECT_FALSE(running.IsRunning());
}

TEST_F(StartupHooks, EndWithTheOneThatFails) {
    constexpr StartupHook HOOKS[] = {{0, "Catalogues", Fail}, {1, "b", Call<'b'>}};
    EXPECT_THROW(InvokeHooks(HOOKS), std::runtime_error);
    EXPECT_EQ(g_calls, "");
    EXPECT_TRUE(Log.Contains("Catalogues failed"));
}

}
}
