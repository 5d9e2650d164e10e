/*
 * Steps frames by hand and records what the shared runner calls, to check delays, stopping and the
 * order of its frame events.
 */
#include "core/base/CoroutineRunner.h"

#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

using Engine::RunFrame;
using Engine::Texts;

class CoroutineRunners : public Engine::TestScene {
public:
    Engine::Routine Note(std::string p_text) {
        Events.push_back(p_text);
        // Splits the routine over two frames, which shows that the runner carries on a routine it
        // has started.
        co_await Engine::NextFrame();
        Events.push_back(p_text + " again");
    }
};

TEST_F(CoroutineRunners, CallLaterUnlessStopped) {
    CoroutineRunner& runner = CoroutineRunner::Instance();
    EXPECT_EQ(&runner, &CoroutineRunner::Instance());
    runner.Invoke([&] { Events.push_back("at once"); }, 0);
    runner.Invoke([&] { Events.push_back("in a second"); }, 1);
    runner.Invoke(Note("routine"), 1);
    JCoroutine stopped = runner.Invoke([&] { Events.push_back("stopped"); }, 1);
    // Even a delay of 0 waits for the next frame.
    EXPECT_EQ(Happened(), Texts{});
    RunFrame(0.6);
    EXPECT_EQ(Happened(), Texts{"at once"});
    stopped.Stop();
    // Now 1.2 seconds have passed, so the calls due after one second run, in the order they were
    // made.
    RunFrame(0.6);
    EXPECT_EQ(Happened(), (Texts{"in a second", "routine"}));
    RunFrame(0.6);
    EXPECT_EQ(Happened(), Texts{"routine again"});
}

TEST_F(CoroutineRunners, TellTheirListenersOfEachFrame) {
    // Registered before the update listener on purpose: the order of the events must not depend on
    // it.
    CoroutineRunner::Instance().OnLateUpdate += [&] { Events.push_back("late"); };
    CoroutineRunner::Instance().OnUpdate += [&] { Events.push_back("update"); };
    RunFrame(0.1);
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"update", "late", "update", "late"}));
}

}
}
