/*
 * Drives GameUpdate with a clock that the tests move by hand, so minutes of play take no real time
 * and the results repeat exactly. A frame first calls AwaitFrame, which sleeps on that clock, and
 * then FrameUpdate, which calls back for the ticks that are due. Time passes only through sleeps,
 * the cost of a tick and what a test adds. Just one GameUpdate may exist at a time, so the loops
 * build a new Pacer for each case.
 */
#include "core/loop/GameUpdate.h"

#include <gtest/gtest.h>

#include <vector>

#include "core/base/CLIOptions.h"

namespace Drovix {
namespace {

/// A clock that moves only when the pacer sleeps or a tick takes time.
struct HandClock {
    double Seconds = 100;
    PacerClock Get() {
        // Both functions keep a pointer to this clock, so it must stay where it is for as long as
        // the GameUpdate uses them.
        return {[this] { return Seconds; }, [this](double p_seconds) { Seconds += p_seconds + Oversleep; }};
    }
    double Oversleep = 0;
};

// Bundles a GameUpdate with its clock and counters, for one target and tick rate.
struct Pacer {
    explicit Pacer(ETarget p_target, int32_t p_rate = 30)
        : Options(CLIOptions::Current, {.Target = p_target}), Update(p_rate, 5 * p_rate, Clock.Get()) {}

    void Frame() {
        // PostRenders sums the callbacks of both calls, and the tests look only at the sum.
        Update.AwaitFrame([this] { ++PostRenders; });
        // The tick moves the clock itself, so its cost counts as time spent inside FrameUpdate.
        Update.FrameUpdate([this] { ++Ticks, Clock.Seconds += Work; }, [this] { ++PostRenders; });
    }

    // Members are built in this order: the target must be set and the clock must exist before
    // Update is made from them.
    const Replaced Options;
    HandClock Clock;
    GameUpdate Update;
    double Work = 0;
    int Ticks = 0;
    int PostRenders = 0;
};

TEST(GameUpdate, KeepsThirtyTicksASecondWhateverATickCosts) {
    // The dearest tick leaves 0.0016 of its 0.0333 seconds, less than the clock oversleeps.
    // Lateness must therefore be taken off later sleeps.
    for (const double work : {0.0, 0.0004, 0.0101, 0.0317}) {
        Pacer pacer(ETarget::Server);
        pacer.Work = work;
        pacer.Clock.Oversleep = 0.0021;  // a busy system wakes it so late
        const double start = pacer.Clock.Seconds;
        for (int frame = 0; frame < 3000; ++frame) pacer.Frame();
        // 3000 ticks at 30 a second take 100 seconds. If each oversleep were simply added, the end
        // would come 6.3 seconds late.
        EXPECT_NEAR(pacer.Clock.Seconds - start, 100, 0.05) << work;
        EXPECT_NEAR(pacer.Update.Stats.AvgTickRate(), 30, 0.03) << work;
    }
}

TEST(GameUpdate, MakesUpForMissedTicksOnAServerOrAClientAlone) {
    // A pause of 40 ms is 6.7 ms longer than a tick, which is reported as 6. The 2.5 seconds span
    // 75 ticks, but a client makes up for a limited number of them, and a client that is also the
    // server runs just one.
    const struct {
        ETarget Target;
        double Pause;
        int Ticks;
        int Late;
    } CASES[] = {
        {ETarget::Server, 0.040, 1, 6},
        {ETarget::Client, 2.5, 31, 24},
        {ETarget::ClientServer, 2.5, 1, 24},
    };
    for (const auto& row : CASES) {
        Pacer pacer(row.Target);
        pacer.Clock.Seconds += row.Pause;
        pacer.Frame();
        EXPECT_EQ(pacer.Ticks, row.Ticks) << row.Pause;
        EXPECT_EQ(pacer.PostRenders, row.Ticks) << row.Pause;
        EXPECT_EQ(pacer.Update.LateMilliseconds, row.Late) << row.Pause;
    }
}

/// Without its pace, the clock of the world would run away for as long as each tick fails.
TEST(GameUpdate, KeepsItsPaceWhenTicksFailAfterAPause) {
    Pacer pacer(ETarget::Server);
    const auto fail = [&] {
        ++pacer.Ticks;
        throw std::runtime_error("a broken system");
    };
    // The pause leaves 30 ticks overdue when the failures begin.
    pacer.Clock.Seconds += 1;
    const double start = pacer.Clock.Seconds;
    for (int frame = 0; frame < 300; ++frame) {
        pacer.Update.AwaitFrame([] {});
        // The exception must reach the caller, and the failed tick must still count as run, or the
        // next AwaitFrame would have nothing to wait for.
        EXPECT_THROW(pacer.Update.FrameUpdate(fail, [] {}), std::runtime_error);
    }
    // 300 failing frames should take about 10 seconds. If the 30 overdue ticks ran without
    // waiting, they would take about 9 and the rate would come out near 33.
    EXPECT_NEAR(pacer.Ticks / (pacer.Clock.Seconds - start), 30, 1);
}

TEST(GameUpdate, RendersExtraFramesOnlyOnAClientThatHasTimeForThem) {
    const struct {
        ETarget Target;
        double Picture;  // seconds that it takes to draw one
        int Frames;      // in 30 ticks
    } CASES[] = {{ETarget::Client, 0.005, 60}, {ETarget::Client, 0.03, 30}, {ETarget::ClientServer, 0.005, 30}};
    // Drawing in 5 ms leaves room for a second picture in a tick of 33 ms, hence 60 frames.
    // Drawing in 30 ms does not, and a client that is also the server gets no extra frames even
    // with time to spare.
    for (const auto& row : CASES) {
        Pacer pacer(row.Target);
        pacer.Update.VariableFramerateEnabled = true;
        int frames = 0;
        // Counts by ticks, since an extra frame runs none.
        for (; pacer.Ticks < 30; ++frames) {
            pacer.Clock.Seconds += row.Picture;
            pacer.Frame();
        }
        EXPECT_NEAR(frames, row.Frames, 2) << row.Picture;
        EXPECT_NEAR(pacer.Update.Stats.RenderDurations.Get(0), 1000 * row.Picture, 0.001) << row.Picture;
    }
}

TEST(GameUpdate, DrawsEvenlyAsManyPicturesAsTheMonitorShows) {
    // 60 and 240 are multiples of the tick rate, while 75 and 144 give 2.5 and 4.8 pictures a
    // tick, so ticks and pictures drift against each other.
    for (const int rate : {60, 75, 144, 240}) {
        Pacer pacer(ETarget::Client);
        pacer.Update.VariableFramerateEnabled = true;
        pacer.Update.PicturesASecond = rate;
        pacer.Work = 0.0015;
        // One second of pictures lets the pace settle before anything is measured.
        for (int frame = 0; frame < rate; ++frame) pacer.Frame();
        const int ticksBefore = pacer.Ticks;
        // Whole ticks plus the share shown give the place of an object that moves by one in each
        // tick.
        double shown = pacer.Ticks + pacer.Update.ShownShare(), ready = pacer.Clock.Seconds;
        for (int frame = 0; frame < 10 * rate; ++frame) {
            pacer.Clock.Seconds += 0.002;  // to draw
            pacer.Frame();
            // The picture of a tick waits for the tick, and must not be later than the others.
            ASSERT_NEAR(pacer.Clock.Seconds - ready, 1. / rate, 0.0001)
                << rate << " pictures a second, picture " << frame;
            ready = pacer.Clock.Seconds;
            // An object that moves evenly from tick to tick moves evenly from picture to picture.
            const double now = pacer.Ticks + pacer.Update.ShownShare();
            // At 144 pictures a second, each one must move on by 30 / 144, about 0.208 of a tick.
            ASSERT_NEAR(now - shown, 30. / rate, 0.01) << rate << " pictures a second, picture " << frame;
            shown = now;
        }
        // Ten seconds of pictures must still hold 300 ticks.
        EXPECT_NEAR(pacer.Ticks - ticksBefore, 300, 2) << rate;
    }
}

TEST(GameUpdate, ExistsOnce) {
    Pacer pacer(ETarget::Server);
    // The Pacer above still holds the first one, so a second must be refused.
    EXPECT_THROW(GameUpdate(30, 150), std::logic_error);
}

}
}
