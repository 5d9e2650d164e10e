/*
 * Follows Ann through the story scenes: the opening, the start and end of a match, and the closed
 * hours, with the hints in between. The tests bring about a state on the server or in the
 * services, wait until Ann's client plays the scene that belongs to it, and take pictures at given
 * seconds. Fatal failures inside helpers are passed on by ASSERT_NO_FATAL_FAILURE, so a scene that
 * doesn't come ends the test. The order matters: a hint is dismissed before the next is awaited,
 * and the times within a scene rise.
 */
#include "core/components/AssetComponents.h"
#include "core/life/Timers.h"
#include "data/backend/Requests.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/meta/Progression.h"
#include "engine/render/Lighting.h"
#include "tests/tour/VoiceTour.h"

namespace Drovix {

using Cinematics::CinematicRef;
using Engine::EKey;
using Engine::FindTouchable;

// Serves as proof that a scene has given the light back: the fog must have this color again once
// Ann is in the hub.
static constexpr Color HUBS_EVENING = Engine::Rgb(0xffc9a8);

struct Guided : VoiceTour {
    Guided() : VoiceTour(TestMatch::WithGuidance(TestMatch::ConfigsWithRealm())) {}

    /// Runs until the cinematic of that template has played for p_seconds.
    void Watch(const std::string& p_template, float p_seconds) {
        // The lambda is called within the condition, so each poll looks up the scene afresh. A
        // missing reference or entity counts as "not yet". The scene must still be playing, so a
        // p_seconds beyond its end is never reached.
        WAIT(Online, [&] {
            const auto* watched = Player().TryGet<CinematicRef>();
            const GameEntity* cinematic = watched ? Client().game.Find<Indices::Id>(watched->Id) : nullptr;
            return cinematic && cinematic->Get<Templates::EntityTemplateInstance>().Id == p_template &&
                   cinematic->Is<Cinematics::CinematicPlaying>() && cinematic->Has<Times::Timer>() &&
                   TimeHelpers::GetElapsed(cinematic->Get<Times::Timer>(), Client()).Seconds() >= p_seconds;
        }());
    }
    void StopAt(const std::string& p_template, float p_seconds, const std::string& p_name) {
        ASSERT_NO_FATAL_FAILURE(Watch(p_template, p_seconds));
        Stop(p_name);
    }
    void StopAtHint(const std::string& p_text, const std::string& p_name) {
        WAIT(Online, Shows(p_text));
        RunTicks(40);
        Stop(p_name);
        // The lower end of the pin's text must lie above the hint's top. If the pin isn't shown,
        // its empty Rect ends at 0, and the check holds for a hint further down.
        EXPECT_LT(PixelsOf("To the valley").YMax(), PixelsOf(p_text).Y) << "the pin makes way for the hint";
        // Dismisses the hint and waits until it is gone, so that the next one can take its place.
        Hold({EKey::J});
        WAIT(Online, !Shows(p_text));
    }
    /// The text's place on the screen, in pixels; empty when it isn't shown.
    static Rect PixelsOf(const std::string& p_text) {
        const auto texts = Engine::VisibleTexts();
        // Finds the whole text, line breaks included; a part of it doesn't match.
        const auto text = std::ranges::find(texts, p_text, &Engine::VisibleText::Text);
        return text == texts.end() ? Rect() : text->Pixels;
    }
    void EndMatch(bool p_isWon) {
        Player().Add<Episodes::EpisodeGameOver>({p_isWon});
        WAIT(Online, FindTouchable("Continue").has_value());
        GameContext& game = Client().game;
        // The tile at (0, 0) has to be loaded before Enter is pressed, because the check below
        // allows no loading screen on the way to the closing scene.
        WAIT(Online, Realms::RealmUtil::IsTileLoaded(*game.Find<Indices::Tile>(Vector2Int{}), game));
        Hold({EKey::Enter});
        WAIT(Online, [&] {
            EXPECT_FALSE(IsLoading()) << "the stage of the closing scene is there already";
            return !game.GetGroup(AllOf<Cinematics::CinematicPlaying>()).empty();
        }());
    }
};

TEST_F(Guided, ThroughTheOpening) {
    {
        // Makes Ann a newcomer without a name or an avatar. This has to be committed before she is
        // added, since what the services know of her decides whether the opening starts.
        const std::string ann = Online.IdOf("Ann");
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE users SET name = '' WHERE id = ?", {ann});
        call.Db.Run("UPDATE avatars SET record = NULL WHERE user = ?", {ann});
        call.Commit();
    }
    Online.AddPlayer("Ann");
    WAIT(Online, FindTouchable("hair_ponytail").has_value());
    WAIT(Online, !Shows("Loading…"));
    RunTicks(15);
    Tap("hair_ponytail");
    Tap("That's me!");
    WAIT(Online, [&] {
        EXPECT_FALSE(FindTouchable("Settings")) << "no controls before there is anything to do";
        return Player().Has<CinematicRef>();
    }());
    // Watch returns at once for a moment that is already past, so these pictures have to be asked
    // for in rising order.
    ASSERT_NO_FATAL_FAILURE(StopAt("OpeningCinematic", 1.8f, "opening-waterfall"));
    EXPECT_FALSE(FindTouchable("Skip"));
    ASSERT_NO_FATAL_FAILURE(StopAt("OpeningCinematic", 3.2f, "opening-mill"));
    ASSERT_NO_FATAL_FAILURE(StopAt("OpeningCinematic", 6.8f, "opening-title"));
    ASSERT_NO_FATAL_FAILURE(StopAt("OpeningCinematic", 10.8f, "opening-welcome"));
    WAIT(Online, Shows("Choose your name"));
    RunTicks(60);
    Stop("opening-name");
    Type("Rosa");
    WAIT(Online, Shows("Rosa! A name that they will sing about."));
    RunTicks(50);
    Stop("opening-praise");
    WAIT(Online, FindTouchable("Confirm").has_value());
    Stop("opening-answer");
    Hold({EKey::Enter});
    ASSERT_NO_FATAL_FAILURE(AwaitHub());
    EXPECT_EQ(Engine::Lighting().FogColor, HUBS_EVENING);
    ASSERT_NO_FATAL_FAILURE(StopAtHint("Walk with W A S D.\nPress Enter to join the next match.", "hint-play"));
    ASSERT_NO_FATAL_FAILURE(StopAtHint("Press U to talk to others.", "hint-microphone"));
}

TEST_F(Guided, IntoAMatchAndToVictory) {
    AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    for (const char* name : {"Ann", "Bo"}) WAIT(Online, Player(name).Has<Teams::TeamRef>()) << name;
    const uint32_t team = Player().Get<Teams::TeamRef>().TeamId;
    // Bo may have been put in the other team. He joins Ann's, because the scene of the start is
    // expected to show both names.
    CreateCommand<Teams::Inputs::JoinTeam>(Online.Server(), {team}, IdOf(Player("Bo")));
    WAIT(Online, Player("Bo").Get<Teams::TeamRef>().TeamId == team);
    ASSERT_NO_FATAL_FAILURE(JoinLine());
    // Wait until Bo is in the line: else his camera would be drawn too.
    WAIT(Online, Player("Bo").Has<Episodes::InWaitingLine>());
    Player("Bo").Set<Cinematics::StartSessionCinematicPlayed>(true);
    // Moves the services' time ahead instead of waiting in the line for real.
    Online.Services.Skip(std::chrono::seconds(10));
    ASSERT_NO_FATAL_FAILURE(StopAt("SessionStartCinematic", 2.2f, "start-team"));
    EXPECT_TRUE(Shows("Ann"));
    EXPECT_TRUE(Shows("Bo"));
    ASSERT_NO_FATAL_FAILURE(StopAt("SessionStartCinematic", 6, "start-objective"));
    Hold({EKey::Space});
    WAIT(Online, HasArrived(Player()));
    WAIT(Online, !Shows("Loading…"));
    WAIT(Online, Shows("Follow your minions!"));
    RunTicks(50);
    Stop("start-introduction");

    WAIT(Online, !Shows("Follow your minions!"));
    // The hint is for players outside of their base.
    for (GameEntity& area : Online.Server().game.GetGroup(AllOf<Combat::Damages::HealthRegenerationArea>()))
        area.Set<Destroyed>(true);
    // Follows the removal of the healing areas: inside one, her health would rise again and the
    // hint might not come.
    Player().Replace<Combat::Damages::CurrentHealth>({5});
    ASSERT_NO_FATAL_FAILURE(
        StopAtHint("Your health is low! Your base heals you:\npress B (the house) to go there.", "hint-health"));
    ASSERT_NO_FATAL_FAILURE(StopAtHint("Loot and fights bring experience.", "hint-experience"));
    Player().Replace<Leveling::PlayerExperience>({2, 0, 1000});
    ASSERT_NO_FATAL_FAILURE(StopAtHint("A new level!\nPress L to choose a card for this match.", "hint-level"));

    ASSERT_NO_FATAL_FAILURE(EndMatch(true));
    ASSERT_NO_FATAL_FAILURE(StopAt("VictoryCinematic", 1.9f, "victory"));
    ASSERT_NO_FATAL_FAILURE(StopAt("VictoryResultsCinematic", 3.4f, "victory-results"));
    Hold({EKey::Enter});
    ASSERT_NO_FATAL_FAILURE(AwaitHub());
    GameEntity* progression = Online.Server().game.Find<Indices::UserProgression>(Online.IdOf("Ann"));
    progression->Change<Progression::UserProgression>([](auto& p_one) { p_one.Points = 400, p_one.CurrentStep = 2; });
    ASSERT_NO_FATAL_FAILURE(StopAtHint("Press B to buy new cards.", "hint-shop"));
    ASSERT_NO_FATAL_FAILURE(StopAtHint("New clothes are waiting for you!\nPress I to try them on.", "hint-clothes"));
}

TEST_F(Guided, ToDefeatAndClosedHours) {
    // The server asks the services no more, so that the hours can be set below.
    WAIT(Online, Online.Server().game.HasUnique<TimedSessions::TimedSession>());
    // The wait above lets the first answer arrive before the timer goes. Without a timer no later
    // answer replaces the states that the test sets.
    Times::RemoveTimer(*Online.Server().dBIO.UniqueEntity<DB::Universes::WorldIsOpenRequestTimer>());
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    ASSERT_NO_FATAL_FAILURE(EndMatch(false));
    ASSERT_NO_FATAL_FAILURE(StopAt("DefeatCinematic", 3, "defeat"));
    Hold({EKey::Space});
    ASSERT_NO_FATAL_FAILURE(StopAt("DefeatResultsCinematic", 3.4f, "defeat-results"));
    Hold({EKey::Enter});
    ASSERT_NO_FATAL_FAILURE(AwaitHub());

    const uint32_t player = IdOf(Player());
    GameContext& game = Online.Server().game;
    game.ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Closed, {}});
    // The session was just replaced, so its timer is set afterwards, on the entity that now holds
    // it.
    TimeHelpers::ReplaceTimer(*game.UniqueEntity<TimedSessions::TimedSession>(), Online.Server(), 300);
    ASSERT_NO_FATAL_FAILURE(StopAt("ClosedHoursCinematic", 2.5f, "closed-dusk"));
    Hold({EKey::I});
    WAIT(Online, FindTouchable("Customize").has_value());
    EXPECT_FALSE(FindTouchable("Skip")) << "the menu lies over the cinematic, not under its texts";
    Tap("Customize");
    WAIT(Online, FindTouchable("hair_buns").has_value());
    // The menu brings the hub's light with it, even during the closed hours. After Back and Escape
    // the night scene takes over again.
    WAIT(Online, Engine::Lighting().FogColor == HUBS_EVENING);
    Tap("Back");
    Hold({EKey::Escape});
    ASSERT_NO_FATAL_FAILURE(StopAt("ClosedHoursWaitCinematic", 2, "closed-night"));
    game.ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Open, {}});
    // Opening the session on the server must end the waiting scene and bring the player back to
    // the hub on the client.
    WAIT(Online, Client().game.Find<Indices::Id>(player)->Is<Episodes::InHQ>());
    RunTicks(45);
    EXPECT_EQ(Engine::Lighting().FogColor, HUBS_EVENING);
}

}
