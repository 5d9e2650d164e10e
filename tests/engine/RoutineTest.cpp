/*
 * Checks how routines start, wait, pass on exceptions and end. A routine runs inside the call that
 * starts it up to its first wait, and RunFrame then takes it further. RunningRoutine and the list
 * in Owner tie a routine to an owner that stops it, while LetRun starts one that nobody holds.
 * Local puts a line into Events when a routine's variables are freed, which shows when and in what
 * order that happens.
 */
#include "engine/Routine.h"

#include <stdexcept>

#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

class Routines : public TestScene {
public:
    // Takes its text by value, because a coroutine keeps a reference parameter only as a
    // reference, and the argument may be gone after the first wait.
    Routine Note(std::string p_text, int p_frames = 0) {
        for (; p_frames > 0; --p_frames) co_await NextFrame();
        Events.push_back(p_text);
    }

    Routine Fail(int p_frames) {
        for (; p_frames > 0; --p_frames) co_await NextFrame();
        throw std::runtime_error("out of lamps");
    }

    /// A local variable that notes when it is freed.
    std::shared_ptr<void> Local(std::string p_text) {
        // A shared pointer calls its deleter even if it holds null, once the last copy is gone.
        return {nullptr, [this, p_text](void*) { Events.push_back(p_text + " freed"); }};
    }

    Routine WaitForever(std::string p_name) {
        // Made before the condition and so freed after it: locals go in reverse order.
        const auto local = Local(p_name);
        const auto never = [kept = Local(p_name + " condition")] { return false; };
        co_await Until(never);
    }

    /// How many frames pass until the routine has ended.
    int FramesOf(Routine p_routine, double p_frameTime = 1.0 / 30) {
        const RunningRoutine running(std::move(p_routine));
        int frames = 0;
        // Gives up after 1000 frames, so a routine that never ends fails the test and does not
        // hang it. One that ends inside its start gives 0.
        for (; running.IsRunning() && frames < 1000; ++frames) RunFrame(p_frameTime);
        return frames;
    }
};

TEST_F(Routines, TakeTheirFirstStepInsideTheStartAndThenOneAFrame) {
    // Captures live in the lambda and not in the coroutine, so the lambda needs a variable that
    // outlives the routine.
    const auto count = [&]() -> Routine {
        Events.push_back("first");
        co_await NextFrame();
        Events.push_back("second");
        // Even a wait of no time lasts until the next frame.
        co_await Seconds(0);
        Events.push_back("third");
    };
    const RunningRoutine running(count());
    EXPECT_EQ(Happened(), Texts{"first"});
    RunFrame(1);
    EXPECT_EQ(Happened(), Texts{"second"});
    EXPECT_TRUE(running.IsRunning());
    RunFrame(1);
    EXPECT_EQ(Happened(), Texts{"third"});
    EXPECT_FALSE(running.IsRunning());
}

TEST_F(Routines, WaitForGameTime) {
    const auto wait = [](double p_seconds) -> Routine { co_await Seconds(p_seconds); };
    EXPECT_EQ(FramesOf(wait(0)), 1);
    EXPECT_EQ(FramesOf(wait(-1)), 1);
    EXPECT_EQ(FramesOf(wait(0.01)), 1);
    // One frame is 0.033 s and two are 0.067 s, so 0.04 s takes two.
    EXPECT_EQ(FramesOf(wait(0.04)), 2);
    // 21 frames of 1/30 s make 0.7 s. A sum that falls short by rounding must not cost a 22nd
    // frame, whatever the game time at the start.
    for (int start = 0; start < 100; ++start) ASSERT_EQ(FramesOf(wait(0.7f)), 21) << "rounding at " << GameTime();
}

TEST_F(Routines, AskTheirConditionOnceAFrame) {
    int asked = 0;
    const auto wait = [&]() -> Routine { co_await Until([&] { return ++asked == 3; }); };
    // Asked in frames 1, 2 and 3; a question at the start as well would give 2.
    EXPECT_EQ(FramesOf(wait()), 3);
}

TEST_F(Routines, GoOnInTheFrameInWhichTheAwaitedOneEnds) {
    const auto outer = [&]() -> Routine {
        co_await Note("at once");
        co_await Note("after two frames", 2);
        Events.push_back("end");
    };
    LetRun(outer());
    EXPECT_EQ(Happened(), Texts{"at once"});
    RunFrame(0.1);
    EXPECT_EQ(Happened(), Texts{});
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"after two frames", "end"}));
}

TEST_F(Routines, MayAwaitAnyNumberThatEndAtOnce) {
    const auto nothing = []() -> Routine { co_return; };
    const auto outer = [&]() -> Routine {
        // If each end resumed the outer routine by a nested call, 200,000 of them would overflow
        // the stack.
        for (int i = 0; i < 200'000; ++i) co_await nothing();
    };
    EXPECT_EQ(FramesOf(outer()), 0) << "and the stack holds";
}

TEST_F(Routines, HandTheirExceptionToTheOneThatAwaitsThem) {
    const auto outer = [&](int p_frames) -> Routine {
        try {
            co_await Fail(p_frames);
        } catch (const std::runtime_error& error) {
            Events.push_back(error.what());
        }
        try {
            co_await Until([]() -> bool { throw std::runtime_error("no answer"); });
        } catch (const std::runtime_error& error) {
            Events.push_back(error.what());
        }
    };
    for (const int frames : {0, 1}) {
        FramesOf(outer(frames));
        EXPECT_EQ(Happened(), (Texts{"out of lamps", "no answer"}));
    }
    EXPECT_TRUE(Log.Lines().empty());
}

TEST_F(Routines, EndAloneWithAnExceptionThatNobodyCatches) {
    const auto outer = [&]() -> Routine { co_await Fail(1); };
    LetRun(outer());
    // Throws inside its own start, and LetRun must return all the same.
    LetRun(Fail(0));
    LetRun(Note("the other one", 1));
    RunFrame(0.1);
    EXPECT_EQ(Happened(), Texts{"the other one"});
    const std::vector<LogLine> lines = Log.Lines();
    ASSERT_EQ(lines.size(), 2u);
    for (const LogLine& line : lines) EXPECT_EQ(line.Level, ELogLevel::Error);
    EXPECT_TRUE(Log.Contains("Routines::Fail(int): out of lamps")) << lines[0].Text;
}

TEST_F(Routines, FreeTheirLocalsWhenStoppedWhileTheyWait) {
    const auto outer = [&]() -> Routine {
        const auto local = Local("outer");
        co_await WaitForever("inner");
        ADD_FAILURE() << "resumed after Stop";
    };
    RunningRoutine running(outer());
    RunFrame(0.1);
    EXPECT_EQ(Happened(), Texts{});
    running.Stop();
    EXPECT_EQ(Happened(), (Texts{"inner condition freed", "inner freed", "outer freed"}));
    EXPECT_FALSE(running.IsRunning());
    running.Stop();
    RunFrame(0.1);
}

TEST_F(Routines, EndWithTheirOwnerAndWithTheNextOne) {
    const auto freed = [](std::string p_name) { return Texts{p_name + " condition freed", p_name + " freed"}; };
    const auto next = [&]() -> Routine {
        EXPECT_EQ(Happened(), freed("first")) << "before the first step of the next one";
        co_await WaitForever("next");
    };
    {
        RunningRoutine running(WaitForever("first"));
        running.Start(next());
        RunningRoutine heir = std::move(running);
        EXPECT_FALSE(running.IsRunning());
        EXPECT_TRUE(heir.IsRunning());
        // The new routine has started by the time heir lets go of the old one.
        heir = RunningRoutine(WaitForever("last"));
        EXPECT_EQ(Happened(), freed("next"));
        LetRun(Note("nobody's", 1));
    }
    EXPECT_EQ(Happened(), freed("last"));
    RunFrame(0.1);
    EXPECT_EQ(Happened(), Texts{"nobody's"});
}

TEST_F(Routines, MayDestroyTheirOwnerInAnyStep) {
    struct Owner {
        RunningRoutine One;
        // Members end in reverse order, so the routines in here are freed before One.
        Engine::Routines Several;
    };
    std::unique_ptr<Owner> owner;
    const auto destroyAfter = [&](int p_frames) -> Routine {
        const auto local = Local("destroyer");
        for (; p_frames > 0; --p_frames) co_await NextFrame();
        // With 0 frames this destroys the owner inside its own Start, with 1 inside RunFrame. The
        // running step goes on, and its locals are freed at its next wait.
        owner.reset();
        Events.push_back("still in its step");
        co_await NextFrame();
        ADD_FAILURE() << "resumed after the end of its owner";
    };
    for (const int frames : {0, 1}) {
        owner = std::make_unique<Owner>();
        owner->Several.Start(WaitForever("other"));
        owner->One.Start(destroyAfter(frames));
        RunFrame(0.1);
        EXPECT_EQ(Happened(), (Texts{"other condition freed", "other freed", "still in its step", "destroyer freed"}));
        EXPECT_FALSE(owner);
    }
    owner = std::make_unique<Owner>();
    owner->Several.Start(destroyAfter(1));
    // Stands behind the destroyer in the same list, which is destroyed while the frame is still at
    // work on it.
    owner->Several.Start(WaitForever("later in the same frame"));
    RunFrame(0.1);
    EXPECT_FALSE(owner);
}

TEST_F(Routines, MayBeStoppedByThemselvesAndByOthers) {
    RunningRoutine self, asking, other(WaitForever("other"));
    const auto stopSelf = [&]() -> Routine {
        const auto local = Local("self");
        co_await NextFrame();
        other.Stop();
        self.Stop();
        Events.push_back("still in its step");
        // A stopped routine gets no further: even a nested step that would need no frame is not
        // taken.
        co_await Note("nested step of a stopped routine");
        ADD_FAILURE() << "resumed after Stop";
    };
    const auto stopInCondition = [&]() -> Routine {
        // The variable answer lies in the condition itself, so reading it after Stop needs the
        // condition to be still there. Its true must not resume the routine.
        co_await Until([&, answer = true] {
            asking.Stop();
            return answer;
        });
        ADD_FAILURE() << "resumed after Stop";
    };
    self.Start(stopSelf());
    asking.Start(stopInCondition());
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"other condition freed", "other freed", "still in its step", "self freed"}));
    EXPECT_FALSE(asking.IsRunning());
}

TEST_F(Routines, RunBetweenTheHooksOfAFrame) {
    struct Starter : Component {
        explicit Starter(Routines& p_test) : Test(p_test) {}
        void OnStart() override { LetRun(Test.Note("routine", 1)); }
        void OnUpdate() override { Test.Events.push_back("update"); }
        void OnLateUpdate() override { Test.Events.push_back("late"); }
        Routines& Test;
    };
    Object::Create("Starter").Add<Starter>(*this);
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"update", "late"})) << "started in this frame, so it goes on in the next";
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"update", "routine", "late"}));
}

}
}
