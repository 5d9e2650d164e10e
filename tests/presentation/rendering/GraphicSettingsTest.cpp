/*
 * Tests how the graphics quality adapts to the measured tick rate and how it is kept for the next
 * start. No real load is needed: RunAt fills the statistics with invented tick durations and lets
 * the match react. The state carries over from one call to the next, so the order and length of
 * the calls within a test matter.
 */
#include "core/device/KeyStore.h"
#include "core/loop/GameUpdate.h"
#include "data/ui/Overlays.h"
#include "engine/input/Screen.h"
#include "engine/render/Lighting.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "tests/TestScreen.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Rendering {
namespace {

using enum EGraphicQuality;

struct GraphicSettingsTest : TestDesk {
    // The engine's quality is global, so it is replaced here by default settings.
    const Replaced m_quality{Engine::Quality(), {}};

    EGraphicQuality Current() const { return Client.game.Unique<GraphicSettings>().Quality; }
    // One second means 30 ticks here, however long they really take. The 150 equal durations
    // before each tick let the wanted rate prevail in the statistics: a rate of 25 gives 40 ms
    // each.
    void RunAt(double p_ticksPerSecond, int p_seconds) {
        for (int tick = 0; tick < 30 * p_seconds; ++tick) {
            for (int i = 0; i < 150; ++i) GameUpdate::Instance()->Stats.TickDurations.Push(1000 / p_ticksPerSecond);
            Match.RunTicks(1);
        }
    }
};

TEST_F(GraphicSettingsTest, AdaptsOneStepInFiveSecondsAndRestsBetweenTheLimits) {
    // Each row continues from the one before. Mid is reached in the second row; three more seconds
    // at 30 change nothing, and the next two bring High. At 28, nine seconds move nothing, as that
    // rate lies between the limits.
    const struct {
        double Rate;
        int Seconds;
        EGraphicQuality Then;
    } steps[] = {{25, 6, Low}, {30, 1, Mid}, {30, 3, Mid}, {30, 2, High}, {15, 5, Mid}, {28, 9, Mid}, {15, 11, Low}};
    for (const auto& [rate, seconds, then] : steps) {
        RunAt(rate, seconds);
        ASSERT_EQ(Current(), then) << rate << " for " << seconds;
    }
    EXPECT_EQ(Engine::Quality().ShadowDistance, 0);
}

TEST_F(GraphicSettingsTest, WhatAutoFoundIsThereAtTheNextStart) {
    RunAt(30, 12);
    ASSERT_EQ(Current(), High);
    RunAt(15, 5);
    ASSERT_EQ(Current(), Mid);
    // A second match stands for the next start. It has measured nothing yet, so Mid can only come
    // from what was saved.
    TestPlayers next;
    EXPECT_EQ(next.Match.Client().game.Unique<GraphicSettings>().Quality, Mid);
}

TEST_F(GraphicSettingsTest, ALoadSaysNothingAboutTheMachine) {
    RunAt(30, 12);
    Client.uI.CreateEntity().Add<Drovix::UI::LoadingScreenRequest>({});
    // Twenty seconds at this rate would otherwise be enough to go down to Low.
    RunAt(5, 20);
    EXPECT_EQ(Current(), High);
}

TEST_F(GraphicSettingsTest, ASleepSaysNothingAboutTheMachine) {
    RunAt(30, 12);
    // One tick of two minutes, as after the machine has slept.
    GameUpdate::Instance()->Stats.TickDurations.Push(120'000);
    // Looks after each of the 150 ticks, five seconds in all, so that a short drop in quality is
    // noticed too.
    for (int tick = 0; tick < 150; ++tick) {
        Match.RunTicks(1);
        ASSERT_EQ(Current(), High) << tick;
    }
}

TEST_F(GraphicSettingsTest, APresetThatStuttersAtOnceIsTriedEverMoreRarely) {
    int secondsAtHigh = 0;
    for (int second = 0; second < 180; ++second) {
        // High is made to stutter whenever it is tried, while the other presets run well enough to
        // invite another trial.
        RunAt(Current() == High ? 24 : 30, 1);
        secondsAtHigh += Current() == High;
    }
    // A trial lasts about five seconds. If High were retried after equal rests of five seconds,
    // about 90 of the 180 would be spent there.
    EXPECT_NEAR(secondsAtHigh, 10, 2) << "two trials";
    EXPECT_EQ(Current(), Mid);
}

TEST_F(GraphicSettingsTest, ALargerWindowDrawsNoMorePixels) {
    const Replaced screen = OnScreen({2160, 1080});
    Match.RunTicks(2);
    EXPECT_EQ(Engine::Quality().RenderScale, 0.5f);
}

TEST(RenderingDebugger, ShowsWhereTheConfigurationAsksForIt) {
    std::vector<AnyComponent> configs = TestMatch::ConfigsOfGame();
    // The game's own settings are taken out first, so that the component added below is the only
    // one of its type.
    std::erase_if(configs, [](const AnyComponent& p_one) { return p_one.Is<GraphicSettingsConfigComponent>(); });
    configs.push_back(MakeComponent(GraphicSettingsConfigComponent{.RuntimeRenderingDebuggerUI = true}));
    TestMatch match({ETarget::Server, ETarget::Client}, configs);
    match.RunTicks(3);
    EXPECT_TRUE(std::ranges::any_of(Engine::VisibleTexts(), [](const Engine::VisibleText& p_text) {
        return p_text.Text.find("draw calls") != std::string::npos;
    }));
}

TEST_F(GraphicSettingsTest, AChoiceHoldsAndIsThereAtTheNextStart) {
    Hold({Engine::EKey::Escape});
    Tap("High");
    Tap("Variable");
    // Eleven seconds at such a rate would lower an automatic quality by two steps. The chosen one
    // must stay.
    RunAt(10, 11);
    EXPECT_EQ(Engine::Quality().ShadowDistance, 60);
    EXPECT_TRUE(GameUpdate::Instance()->VariableFramerateEnabled);
    EXPECT_EQ(Match.Errors(), "");

    TestPlayers next;
    GameContext& game = next.Match.Client().game;
    EXPECT_EQ(game.Unique<GraphicSettings>().Quality, High);
    EXPECT_TRUE(game.Is<VariableFramerateEnabled>());
    EXPECT_FALSE(game.Is<AdaptativeGraphicsEnabled>());
    // A stored number that fits no quality gives no value, rather than an invalid preset.
    SettingsStore::SetInt("QualitySettings", 3);
    EXPECT_FALSE(GraphicSettingsUtil::TryGetSavedQuality());
}

}
}
