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
        return {[this] { return Seconds; }, [this](double p_seconds) { Seconds += p_seconds + Oversleep; }};
    }
    double Oversleep = 0;
};

struct Pacer {
    explicit Pacer(ETarget p_target, int32_t p_rate = 30)
        : Options(CLIOptions::Current, {.Target = p_target}), Update(p_rate, 5 * p_rate, Clock.Get()) {}

    void Frame() {
        Update.FrameUpdate([this] { ++Ticks, Clock.Seconds += Work; }, [this] { ++PostRenders; });
    }

    const Replaced Options;
    HandClock Clock;
    GameUpdate Update;
    double Work = 0;
    int Ticks = 0;
    int PostRenders = 0;
};

TEST(GameUpdate, KeepsThirtyTicksASecondWhateverATickCosts) {
    for (const double work : {0.0, 0.0004, 0.0101, 0.0317}) {
        Pacer pacer(ETarget::Server);
        pacer.Work = work;
        pacer.Clock.Oversleep = 0.0021;  // a busy system wakes it so late
        const double start = pacer.Clock.Seconds;
        for (int frame = 0; frame < 3000; ++frame) pacer.Frame();
        EXPECT_NEAR(pacer.Clock.Seconds - start, 100, 0.05) << work;
        EXPECT_NEAR(pacer.Update.Stats.AvgTickRate(), 30, 0.03) << work;
    }
}

TEST(GameUpdate, MakesUpForMissedTicksOnAServerOrAClientAlone) {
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

TEST(GameUpdate, RendersAnExtraFrameOnAClientThatHasTimeLeft) {
    Pacer pacer(ETarget::Client);
    pacer.Update.VariableFramerateEnabled = true;
    const std::vector<bool> expected = {false, true, false, true};
    std::vector<bool> isLogic;
    for (int frame = 0; frame < 4; ++frame) {
        pacer.Clock.Seconds += 0.005;  // the time of a rendered frame
        pacer.Frame();
        isLogic.push_back(pacer.Update.IsLogicUpdate);
    }
    EXPECT_EQ(isLogic, expected);
    for (int age = 0; age < 4; ++age) EXPECT_NEAR(pacer.Update.Stats.RenderDurations.Get(age), 5, 0.001) << age;
}

TEST(GameUpdate, ExistsOnce) {
    Pacer pacer(ETarget::Server);
    EXPECT_THROW(GameUpdate(30, 150), std::logic_error);
}

}
}
