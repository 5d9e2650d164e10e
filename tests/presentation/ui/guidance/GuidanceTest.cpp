/*
 * Plays the hints and the introduction of a match in an episode with server and client. A test
 * waits for a hint with Await, then changes the player's state on the server or uses keys and
 * taps, and watches the client's overlays. HintsUtil::IsAlreadySeen tells the endings apart: a
 * hint that was closed or whose time ran out counts as seen, while one whose reason vanished
 * doesn't and may come again. As TapOnPlay and Experience could otherwise take the overlay,
 * several tests first mark them with CheckHint.
 */
#include "core/device/KeyStore.h"
#include "core/localization/TermTable.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/ui/Hud.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "engine/ui/Canvas.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/guidance/Hints.h"
#include "tests/TestEpisode.h"
#include "tests/TestHands.h"

namespace Drovix::UI::Hints {
namespace {

using enum EHintType;

/// A player in the hub of the realm, without cinematics.
class GuidanceTest : public testing::Test, public TestHands {
protected:
    GuidanceTest() : Episode({"fixers"}, 0, TestMatch::WithGuidance(TestMatch::ConfigsWithRealm())) {
        // An empty configuration on the server leaves no cinematics that could delay the start.
        Configure<Cinematics::CinematicConfigComponent>(Episode.Server(), [](auto& p_config) { p_config = {}; });
        // Without a backend the loading screen would cover the game for ever.
        if (ConfigEntity* loading = Client().config.UniqueEntity<LoadingScreenConfigComponent>())
            loading->Remove<LoadingScreenConfigComponent>();
    }
    void RunTicks(int p_ticks) override { Episode.Match.RunTicks(p_ticks); }

    Contexts& Client() { return Episode.Match.Client(); }
    bool Has(EHintType p_type) { return HintsUtil::OverlayWith(Client().uI, p_type); }
    // The hint is found as soon as the overlay carries it. The 30 further ticks give the overlay
    // time to appear before a test taps or reads it.
    void Await(EHintType p_type) {
        Episode.Await(std::string(NameOf(p_type)), [&] { return Has(p_type); });
        RunTicks(30);
    }
    /// The player begins in the base, which heals.
    void StopHealing() {
        for (GameEntity& area : Episode.Server().game.GetGroup(AllOf<Combat::Damages::HealthRegenerationArea>()))
            area.Set<Destroyed>(true);
    }
    // Looks at the card in the loaded view, unlike HasIntroduction, which asks whether the
    // overlay's entity is displayed. The wheel's effect is checked on the card.
    bool SeesIntroduction() {
        const UIEntity& overlay = *Client().uI.UniqueEntity<Instructions::InstructionsOverlay>();
        return Engine::IsVisible(
            Engine::PartOf<Engine::Object>(*overlay.Get<Views::ViewPrefabInstance>().Instance, "Card"));
    }
    bool HasIntroduction() { return IsDisplayed(Client().uI.UniqueEntity<Instructions::InstructionsOverlay>()); }

    TestEpisode Episode;
};

// Covers the life of a hint: 300 ticks don't end it, a menu merely hides it, and tapping Close
// marks it as seen. The wording follows the keyboard and, after a tap, changes to that for
// fingers.
TEST_F(GuidanceTest, AHintStaysUntilItIsAcknowledgedAndIsWordedForTheControls) {
    Await(TapOnPlay);
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
    RunTicks(300);
    EXPECT_TRUE(Shows("Walk with W A S D.\nPress Enter to join the next match."));
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
    {
        const Replaced keyboard(Engine::Feed::UseKeyboard, std::function<std::string(Engine::EKey)>(),
                                [](Engine::EKey) { return "Z"; });
        // The hint is already on the screen, so its text must be renewed when the keyboard
        // changes.
        RunTicks(2);
        EXPECT_TRUE(Shows("Walk with Z Z Z Z.\nPress Enter to join the next match."));
    }
    const auto isDisplayed = [&] { return IsDisplayed(Client().uI.UniqueEntity<HintsOverlay>()); };
    // O opens a menu that hides the overlay and Escape closes it. The hint comes back because it
    // wasn't acknowledged.
    Hold({Engine::EKey::O});
    Episode.Await("a menu without hints on it", [&] { return !isDisplayed(); });
    Hold({Engine::EKey::Escape});
    Episode.Await("the hint again", isDisplayed);
    RunTicks(30);
    Tap("Close");
    // The mark is in the KeyChain right after the tap, before another tick runs.
    EXPECT_EQ(KeyChain::GetString("HintPrefTapOnPlay"), "true");
    RunTicks(1);
    EXPECT_TRUE(Shows("Tap Play to join the next match.")) << "a finger is in use now";

    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
    UIEntity& overlay = *Client().uI.UniqueEntity<HintsOverlay>();
    // Clearing this flag lets the hint come up again as in a new run. The stored mark must still
    // hold it back for 150 ticks, and it returns once ResetHintsSeen has removed the marks.
    overlay.Set<HintShownTapOnPlay>(false);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(TapOnPlay); }, 150))
        << "the next run of the program doesn't show it again";
    HintsUtil::ResetHintsSeen();
    overlay.Set<HintShownTapOnPlay>(false);
    Await(TapOnPlay);
}

// Goes through each configured hint with keyboard and touch wording in French and English. The
// Hint component is replaced directly, so the conditions under which a hint would normally appear
// play no part.
TEST_F(GuidanceTest, EveryHintFitsItsBubbleInEveryLanguageAndWording) {
    Await(TapOnPlay);
    UIEntity& overlay = *Client().uI.UniqueEntity<HintsOverlay>();
    for (const bool isTouched : {false, true}) {
        if (isTouched)
            Drag({150, 560}, {});  // on the stick: elsewhere, the sign of the valley's gate may be in the way
        for (const char* language : {"French", "English"}) {
            // The second argument is the language to go back to when the guard ends, the third the
            // one used until then.
            const Replaced spoken(Localization::TermTable::SetCurrentLanguage,
                                  Localization::TermTable::CurrentLanguage(), language);
            for (const HintSettings& settings : Client().config.Unique<HintsConfigComponent>().HintsSettings) {
                overlay.Replace<Hint>({settings.HintType, settings.HintTerm});
                RunTicks(2);
                EXPECT_TRUE(Shows(TextForControlsInUse(settings.HintTerm))) << *settings.HintTerm.Term;
                // All texts on the screen are looked at, not just the hint's, so a longer wording
                // elsewhere in the HUD fails here too.
                for (const Engine::VisibleText& text : Engine::VisibleTexts())
                    EXPECT_FALSE(text.Overflows) << text.Text;
            }
        }
    }
}

TEST_F(GuidanceTest, HintsWaitForTheIntroductionPointAndRunOut) {
    // A mark for Experience in the SettingsStore must count as seen. At the end of the test the
    // key has gone from there and the hint is still seen.
    SettingsStore::SetInt("HintPrefExperience", 1);
    Await(TapOnPlay);
    Tap("Close");
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    StopHealing();
    // Health is set back to 1 on each evaluation, so the reason for the hint lasts while the
    // introduction is still up. The same condition checks each time that the two are never shown
    // together.
    Episode.Await("its end", [&] {
        Episode.OnServer().Replace<Combat::Damages::CurrentHealth>({1});
        EXPECT_FALSE(HasIntroduction() && Has(LowLife));
        return Has(LowLife);
    });
    RunTicks(2);
    // The part of the HUD that the hint speaks of is highlighted for just as long as the hint is
    // there.
    const UIEntity& bar = *Client().uI.Find<Indices::HudElement>(EHudElement::Exploration);
    EXPECT_TRUE(bar.Has<HintHighlighted>());
    // Nobody closes the hint and the health stays at 1, so here it ends by its time and counts as
    // seen.
    Episode.Await("its time", [&] {
        Episode.OnServer().Replace<Combat::Damages::CurrentHealth>({1});
        return !Has(LowLife);
    });
    EXPECT_TRUE(HintsUtil::IsAlreadySeen(LowLife));
    EXPECT_FALSE(bar.Has<HintHighlighted>());
    EXPECT_FALSE(HasIntroduction()) << "once in a match";
    EXPECT_TRUE(HintsUtil::IsAlreadySeen(Experience));
    EXPECT_FALSE(SettingsStore::HasKey("HintPrefExperience"));
}

TEST_F(GuidanceTest, TheTimeOfAHintThatAMenuCoversBeginsWhenItIsClosed) {
    for (const EHintType other : {TapOnPlay, Experience}) HintsUtil::CheckHint(other);
    // A bare entity marked as CurrentMenu is enough to cover the hints.
    UIEntity& menu = Client().uI.CreateEntity();
    menu.Set<Drovix::UI::CurrentMenu>(true);
    HintsUtil::SetupHint(Client(), *Client().uI.UniqueEntity<HintsOverlay>(), TapOnShop);
    // The hint is set up under the menu. If its time ran there, 530 ticks would use it up and mark
    // it as seen.
    RunTicks(530);
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnShop));
    menu.Set<Destroyed>(true);
    // The hint must still be displayed 60 ticks after the menu has closed, which shows that its
    // time began anew.
    RunTicks(60);
    EXPECT_TRUE(IsDisplayed(Client().uI.UniqueEntity<HintsOverlay>()));
    Episode.Await("its time", [&] { return !Has(TapOnShop); });
    EXPECT_TRUE(HintsUtil::IsAlreadySeen(TapOnShop));
}

// The introduction gives way to the map, the wheel and the result, and returns after each of them.
// Leaving the session ends it for good.
TEST_F(GuidanceTest, TheIntroductionStaysInTheMatchAndOffMapWheelsAndResult) {
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    // The first M opens the map and the second closes it.
    Hold({Engine::EKey::M});
    Episode.Await("the map without it", [&] { return !HasIntroduction(); });
    Hold({Engine::EKey::M});
    Episode.Await("the introduction again", [&] { return HasIntroduction(); });
    Engine::Feed::Press(Engine::EKey::X);
    // X is held without moving the mouse, so the wheel is open but nothing is chosen on release.
    Episode.Await("the wheel without it", [&] { return !SeesIntroduction(); });
    Engine::Feed::Release(Engine::EKey::X);
    Episode.Await("the introduction after the wheel", [&] { return SeesIntroduction(); });
    Episode.OnServer().Add<Episodes::EpisodeGameOver>({});
    Episode.Await("the result without it", [&] { return !HasIntroduction(); });
    Episode.OnServer().Remove<Episodes::EpisodeGameOver>();
    Episode.Await("the introduction once more", [&] { return HasIntroduction(); });
    CreateCommand<Episodes::Matchmaking::Inputs::LeaveSession>(Episode.Server(), {TestPlayers::NameOf(0)});
    // The flag FirstInstructionShown disappears on the return to the hub, so its absence tells
    // that the client has arrived.
    Episode.Await("the hub", [&] { return !Client().uI.Is<Instructions::FirstInstructionShown>(); });
    EXPECT_FALSE(HasIntroduction());
    // The overlay must also have lost its Instruction, not just be hidden.
    EXPECT_FALSE(Client().uI.UniqueEntity<Instructions::InstructionsOverlay>()->Has<Instructions::Instruction>());
}

TEST_F(GuidanceTest, AHintThatWaitsForAPassedMomentIsNotShownBeforeTheNext) {
    // The flag is set when the hint's delay is over, which may be before the hint itself is shown.
    // Pressing play right then meets the hint in that gap.
    Episode.Await("its delay", [&] { return Client().uI.UniqueEntity<HintsOverlay>()->Is<HintShownTapOnPlay>(); });
    const auto pressPlay = [&] {
        CreateCommand<Episodes::Spawning::Inputs::ToggleWantToPlay>(Episode.Server(), {}, IdOf(Episode.OnServer()));
    };
    pressPlay();
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(TapOnPlay); }, 120))
        << "a player who presses Enter again leaves the line";
    // The first press put the player in line, and this one takes him out, so the hint has a reason
    // again.
    pressPlay();
    Await(TapOnPlay);
    Episode.Match.RunTicks(30);
    pressPlay();
    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
}

TEST_F(GuidanceTest, NobodyIsToldToDoWhatHeHasJustDone) {
    Episode.Await("its delay", [&] { return Client().uI.UniqueEntity<HintsOverlay>()->Is<HintShownTapOnPlay>(); });
    // The acknowledgement comes after the delay but before the hint is shown. It must still count,
    // so nothing appears for 150 ticks.
    HintsUtil::Acknowledge(Client().uI, TapOnPlay);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(TapOnPlay); }, 150));
}

TEST_F(GuidanceTest, NobodyIsSentIntoAMatchWhileTheWorldIsClosed) {
    using namespace TimedSessions;
    Await(TapOnPlay);
    GameContext& game = Episode.Server().game;
    // The range is removed first, and the state is then set by hand to Closed and later to Open.
    game.DestroyUnique<TimedSessionRange>();
    game.ReplaceUnique<TimedSession>({ETimedSessionState::Closed, {}});
    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
    // The closing world took the hint away, not the player, so it isn't seen and comes back on
    // opening.
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
    game.ReplaceUnique<TimedSession>({ETimedSessionState::Open, {}});
    Await(TapOnPlay);
}

// The hint depends on the LevelUp component of the player: adding it on the server brings the
// hint, removing it takes the hint away unseen.
TEST_F(GuidanceTest, TheHintAboutANewLevelGoesWithItsButton) {
    for (const EHintType other : {TapOnPlay, Experience}) HintsUtil::CheckHint(other);
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    // Waits until the introduction has gone, since hints wait for it.
    Episode.Await("its end", [&] { return !HasIntroduction(); });
    GameEntity& player = Episode.OnServer();
    player.Replace<Leveling::PlayerExperience>({2, 0, 1000});
    player.Add<Leveling::LevelUp>({});
    Await(LevelUp);
    player.Remove<Leveling::LevelUp>();
    Episode.Await("its end", [&] { return !Has(LevelUp); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(LevelUp)) << "it comes again with the next level";
}

// Takes the health through 1 in the base, 1 outside any healing area, 0 and 25. The hint is
// absent, shown, withdrawn unseen and shown again.
TEST_F(GuidanceTest, OnlyAPlayerWhoCanGoHomeIsToldOfLowHealth) {
    for (const EHintType other : {TapOnPlay, Experience}) HintsUtil::CheckHint(other);
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    Episode.Await("its end", [&] { return !HasIntroduction(); });
    const auto setHealth = [&](float p_value) {
        Episode.OnServer().Replace<Combat::Damages::CurrentHealth>({p_value});
    };
    setHealth(1);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(LowLife); }, 30)) << "the base already heals the player";
    // Without its healing areas the base no longer counts as home, so the same health of 1 now
    // brings the hint.
    StopHealing();
    setHealth(1);
    Await(LowLife);
    // At 0 the player can't walk home any more, so the hint must go without being marked as seen.
    setHealth(0);
    Episode.Await("its end", [&] { return !Has(LowLife); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(LowLife));
    setHealth(25);
    Await(LowLife);
}

// The hint from the hub is open when the match starts and ends at once. It must vanish without
// counting as seen, so that it can come again.
TEST_F(GuidanceTest, TheEndOfAMatchTakesAHintAwayUnseen) {
    Await(TapOnPlay);
    Episode.Start();
    Episode.OnServer().Add<Episodes::EpisodeGameOver>({true});
    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
}

}
}
