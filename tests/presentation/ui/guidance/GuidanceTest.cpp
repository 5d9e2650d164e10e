#include "core/device/KeyStore.h"
#include "core/localization/TermTable.h"
#include "data/ai/Arena.h"
#include "data/body/TransformCommands.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/ui/Hud.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "gameplay/combat/CombatUtility.h"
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
        Configure<Cinematics::CinematicConfigComponent>(Episode.Server(), [](auto& p_config) { p_config = {}; });
        // Without a backend the loading screen would cover the game for ever.
        if (ConfigEntity* loading = Client().config.UniqueEntity<LoadingScreenConfigComponent>())
            loading->Remove<LoadingScreenConfigComponent>();
    }
    void RunTicks(int p_ticks) override { Episode.Match.RunTicks(p_ticks); }

    Contexts& Client() { return Episode.Match.Client(); }
    bool Has(EHintType p_type) { return HintsUtil::OverlayWith(Client().uI, p_type); }
    void Await(EHintType p_type) {
        Episode.Await(std::string(NameOf(p_type)), [&] { return Has(p_type); });
        RunTicks(30);
    }
    /// The player begins in the base, which heals.
    void StopHealing() {
        for (GameEntity& area : Episode.Server().game.GetGroup(AllOf<Combat::Damages::HealthRegenerationArea>()))
            area.Set<Destroyed>(true);
    }
    GameEntity& Core(bool p_isOwn) {
        for (GameEntity& core : Episode.Server().game.GetGroup(AllOf<Arena::Core, Combat::Damages::Health>()))
            if (Combat::CombatUtility::AreOfOneFaction(core, Episode.OnServer()) == p_isOwn) return core;
        throw std::runtime_error("The match has no such core");
    }
    void GoTo(const GameEntity& p_core) {
        Episode.OnServer().Replace<Combat::Damages::Immortal>({});
        CreateCommand<Transforms::Teleport>(Episode.Server(), {PlaceOf(p_core) + 5 * UP, {}}, IdOf(Episode.OnServer()));
    }
    bool HasIntroduction() { return IsDisplayed(Client().uI.UniqueEntity<Instructions::InstructionsOverlay>()); }

    TestEpisode Episode;
};

TEST_F(GuidanceTest, AHintStaysUntilItIsAcknowledgedAndIsWordedForTheControls) {
    Await(TapOnPlay);
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
    RunTicks(300);
    EXPECT_TRUE(Shows("Walk with W A S D.\nPress Enter to join the next match."));
    EXPECT_TRUE(HintsUtil::IsAlreadySeen(TapOnPlay)) << "it says that it is shown only once";
    {
        const Replaced keyboard(Engine::Feed::UseKeyboard, std::function<std::string(Engine::EKey)>(),
                                [](Engine::EKey) { return "Z"; });
        RunTicks(2);
        EXPECT_TRUE(Shows("Walk with Z Z Z Z.\nPress Enter to join the next match."));
    }
    HintsUtil::ResetHintsSeen();
    const auto isDisplayed = [&] { return IsDisplayed(Client().uI.UniqueEntity<HintsOverlay>()); };
    Hold({Engine::EKey::O});
    Episode.Await("a menu without hints on it", [&] { return !isDisplayed(); });
    Hold({Engine::EKey::Escape});
    Episode.Await("the hint again", isDisplayed);
    Engine::Feed::Press(Engine::EKey::X);
    Episode.Await("the wheel of phrases without a hint on it", [&] { return !isDisplayed(); });
    Engine::Feed::Release(Engine::EKey::X);
    Episode.Await("the hint once more", isDisplayed);
    RunTicks(30);
    Tap("Close");
    EXPECT_EQ(KeyChain::GetString("HintPrefTapOnPlay"), "true");
    RunTicks(1);
    EXPECT_TRUE(Shows("Tap Play to join the next match.")) << "a finger is in use now";

    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
    UIEntity& overlay = *Client().uI.UniqueEntity<HintsOverlay>();
    overlay.Set<HintShownTapOnPlay>(false);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(TapOnPlay); }, 150))
        << "the next run of the program doesn't show it again";
    HintsUtil::ResetHintsSeen();
    Hold({Engine::EKey::O});  // a menu ends the moment for this hint, which comes again after the menu
    Hold({Engine::EKey::Escape});
    Await(TapOnPlay);
}

TEST_F(GuidanceTest, EveryHintFitsItsBubbleInEveryLanguageAndWording) {
    Await(TapOnPlay);
    UIEntity& overlay = *Client().uI.UniqueEntity<HintsOverlay>();
    for (const bool isTouched : {false, true}) {
        if (isTouched)
            Drag({150, 560}, {});  // on the stick: elsewhere, the sign of the valley's gate may be in the way
        for (const char* language : {"French", "English"}) {
            const Replaced spoken(Localization::TermTable::SetCurrentLanguage,
                                  Localization::TermTable::CurrentLanguage(), language);
            for (const HintSettings& settings : Client().config.Unique<HintsConfigComponent>().HintsSettings) {
                overlay.Replace<Hint>({settings.HintType, settings.HintTerm});
                RunTicks(2);
                EXPECT_TRUE(Shows(TextForControlsInUse(settings.HintTerm))) << *settings.HintTerm.Term;
                for (const Engine::VisibleText& text : Engine::VisibleTexts())
                    EXPECT_FALSE(text.Overflows) << text.Text;
            }
        }
    }
}

TEST_F(GuidanceTest, HintsWaitForTheIntroductionPointAndRunOut) {
    SettingsStore::SetInt("HintPrefExperience", 1);
    Await(TapOnPlay);
    Tap("Close");
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    StopHealing();
    Episode.Await("its end", [&] {
        Episode.OnServer().Replace<Combat::Damages::CurrentHealth>({1});
        EXPECT_FALSE(HasIntroduction() && Has(LowLife));
        return Has(LowLife);
    });
    RunTicks(2);
    const UIEntity& bar = *Client().uI.Find<Indices::HudElement>(EHudElement::Exploration);
    EXPECT_TRUE(bar.Has<HintHighlighted>());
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
    UIEntity& menu = Client().uI.CreateEntity();
    menu.Set<Drovix::UI::CurrentMenu>(true);
    HintsUtil::SetupHint(Client(), *Client().uI.UniqueEntity<HintsOverlay>(), LowLife);
    RunTicks(530);
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(LowLife));
    menu.Set<Destroyed>(true);
    RunTicks(60);
    EXPECT_TRUE(IsDisplayed(Client().uI.UniqueEntity<HintsOverlay>()));
    Episode.Await("its time", [&] { return !Has(LowLife); });
    EXPECT_TRUE(HintsUtil::IsAlreadySeen(LowLife));
}

TEST_F(GuidanceTest, TheIntroductionStaysInTheMatchAndOffMapWheelsAndResult) {
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    Hold({Engine::EKey::M});
    Episode.Await("the map without it", [&] { return !HasIntroduction(); });
    Hold({Engine::EKey::M});
    Episode.Await("the introduction again", [&] { return HasIntroduction(); });
    Engine::Feed::Press(Engine::EKey::X);
    Episode.Await("the wheel without it", [&] { return !HasIntroduction(); });
    Engine::Feed::Release(Engine::EKey::X);
    Episode.Await("the introduction after the wheel", [&] { return HasIntroduction(); });
    Episode.OnServer().Add<Episodes::EpisodeGameOver>({});
    Episode.Await("the result without it", [&] { return !HasIntroduction(); });
    Episode.OnServer().Remove<Episodes::EpisodeGameOver>();
    Episode.Await("the introduction once more", [&] { return HasIntroduction(); });
    CreateCommand<Episodes::Matchmaking::Inputs::LeaveSession>(Episode.Server(), {TestPlayers::NameOf(0)});
    Episode.Await("the hub", [&] { return !Client().uI.Is<Instructions::FirstInstructionShown>(); });
    EXPECT_FALSE(HasIntroduction());
    EXPECT_FALSE(Client().uI.UniqueEntity<Instructions::InstructionsOverlay>()->Has<Instructions::Instruction>());
}

TEST_F(GuidanceTest, ACardWarnsWhenTheOwnBaseIsWeakerThanThePlayerKnows) {
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    Episode.Await("its end", [&] { return !HasIntroduction(); });
    GameEntity &own = Core(true), &other = Core(false);
    const auto warns = [&](GameEntity& p_core, float p_health) {
        p_core.Replace<Combat::Damages::CurrentHealth>({p_core.Get<Combat::Damages::Health>().Value * p_health});
        const bool isWarned = Episode.Match.RunUntil([&] { return HasIntroduction(); }, 600);
        if (isWarned) Episode.Await("its text", [&] { return Shows("Your base is falling!"); });
        Episode.Await("its end", [&] { return !HasIntroduction(); });
        return isWarned;
    };
    EXPECT_FALSE(warns(own, 0.4f)) << "a player at home sees it";
    GoTo(other);
    EXPECT_FALSE(warns(other, 0.1f));
    // The core falls at one blow, after the pause that follows a card.
    for (const auto& [health, isNews] :
         {std::pair{0.3f, false}, {0.2f, true}, {1.f, false}, {0.49f, true}, {1.f, false}, {0.f, false}})
        EXPECT_EQ(warns(own, health), isNews) << health;
}

TEST_F(GuidanceTest, AHintThatWaitsForAPassedMomentIsNotShownBeforeTheNext) {
    Episode.Await("its delay", [&] { return Client().uI.UniqueEntity<HintsOverlay>()->Is<HintShownTapOnPlay>(); });
    const auto pressPlay = [&] {
        CreateCommand<Episodes::Spawning::Inputs::ToggleWantToPlay>(Episode.Server(), {}, IdOf(Episode.OnServer()));
    };
    pressPlay();
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(TapOnPlay); }, 120))
        << "a player who presses Enter again leaves the line";
    pressPlay();
    Await(TapOnPlay);
    pressPlay();
    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
}

TEST_F(GuidanceTest, NobodyIsToldToDoWhatHeHasJustDone) {
    Episode.Await("its delay", [&] { return Client().uI.UniqueEntity<HintsOverlay>()->Is<HintShownTapOnPlay>(); });
    HintsUtil::Acknowledge(Client().uI, TapOnPlay);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(TapOnPlay); }, 150));
}

TEST_F(GuidanceTest, NobodyIsSentIntoAMatchWhileTheWorldIsClosed) {
    using namespace TimedSessions;
    Await(TapOnPlay);
    GameContext& game = Episode.Server().game;
    game.DestroyUnique<TimedSessionRange>();
    game.ReplaceUnique<TimedSession>({ETimedSessionState::Closed, {}});
    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
    game.ReplaceUnique<TimedSession>({ETimedSessionState::Open, {}});
    Await(TapOnPlay);
}

TEST_F(GuidanceTest, TheHintAboutANewLevelGoesWithItsButton) {
    for (const EHintType other : {TapOnPlay, Experience}) HintsUtil::CheckHint(other);
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    Episode.Await("its end", [&] { return !HasIntroduction(); });
    GameEntity& player = Episode.OnServer();
    player.Replace<Leveling::PlayerExperience>({2, 0, 1000});
    player.Add<Leveling::LevelUp>({});
    Await(LevelUp);
    player.Remove<Leveling::LevelUp>();
    Episode.Await("its end", [&] { return !Has(LevelUp); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(LevelUp)) << "it comes again with the next level";
}

TEST_F(GuidanceTest, APlayerWhoIsKnockedOutIsToldOfLowHealthAfterTheNextFight) {
    for (const EHintType other : {TapOnPlay, Experience}) HintsUtil::CheckHint(other);
    Episode.Start();
    Episode.Await("the introduction", [&] { return HasIntroduction(); });
    Episode.Await("its end", [&] { return !HasIntroduction(); });
    const auto setHealth = [&](float p_value) {
        Episode.OnServer().Replace<Combat::Damages::CurrentHealth>({p_value});
    };
    setHealth(1);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(LowLife); }, 30)) << "the base already heals the player";
    StopHealing();
    setHealth(1);
    Await(LowLife);
    setHealth(0);
    Episode.Await("its end", [&] { return !Has(LowLife); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(LowLife)) << "there was no time to read it";
    setHealth(45);
    EXPECT_FALSE(Episode.Match.RunUntil([&] { return Has(LowLife); }, 30)) << "in the middle of a fight";
    Await(LowLife);
    RunTicks(150);
    EXPECT_TRUE(HintsUtil::IsAlreadySeen(LowLife));
}

TEST_F(GuidanceTest, TheEndOfAMatchTakesAHintAwayUnseen) {
    Await(TapOnPlay);
    Episode.Start();
    Episode.OnServer().Add<Episodes::EpisodeGameOver>({true});
    Episode.Await("its end", [&] { return !Has(TapOnPlay); });
    EXPECT_FALSE(HintsUtil::IsAlreadySeen(TapOnPlay));
}

}
}
