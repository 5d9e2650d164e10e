/*
 * Runs tables of named startup hooks and reads their order from the letters they add to g_calls.
 * InvokeHooks calls plain functions one after the other, while InvokeHooksAndWait is a routine
 * that spreads its hooks over frames.
 */
#include "core/loop/StartupHooks.h"

#include <stdexcept>

#include "core/loop/GameRoles.h"
#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

// Shared by all hooks, so the fixture clears it before each test.
std::string g_calls;

void Fail(const GameRoles&) { throw std::runtime_error("no such file"); }

// The letter is a template parameter because the tables are constexpr and hold plain functions,
// which cannot capture one.
template <char TName>
void Call(const GameRoles&) {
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
    const GameRoles None{{}, ETarget{}};
};

TEST_F(StartupHooks, WaitForTheRoutineBefore) {
    constexpr StartupRoutine HOOKS[] = {{"a", CallTwice<'a'>}, {"b", CallTwice<'b'>}};
    const Engine::RunningRoutine running(InvokeHooksAndWait(HOOKS));
    EXPECT_EQ(g_calls, "a");
    for (int i = 0; i < 10; ++i) Engine::RunFrame(0.1);
    // Hooks started side by side would give "abab".
    EXPECT_EQ(g_calls, "aabb");
    EXPECT_FALSE(running.IsRunning());
}

TEST_F(StartupHooks, EndWithTheOneThatFails) {
    constexpr StartupHook HOOKS[] = {{"a", Call<'a'>}, {"Catalogues", Fail}, {"b", Call<'b'>}};
    // The exception reaches the caller after the log has named the hook, and the hooks behind it
    // do not run.
    EXPECT_THROW(InvokeHooks(HOOKS, None), std::runtime_error);
    EXPECT_EQ(g_calls, "a");
    EXPECT_TRUE(Log.Contains("Catalogues failed"));
}

}
}
