/*
 * Plays cinematics for one player through a simulated online service, a server and a client, and
 * checks how both agree on start, pause, skip and end. Arrive brings the player in and must come
 * first, then Request or Play asks the server for a cinematic. Watched follows the player's
 * reference to the server's entity, and PartOfSequence goes on to the client's view by the same
 * id. Calls of helpers that wait are wrapped in ASSERT_NO_FATAL_FAILURE, because a fatal failure
 * leaves only the function in which it happens.
 */
#include "data/cinematics/Cinematics.h"

#include "core/components/AssetComponents.h"
#include "core/life/Timers.h"
#include "core/loop/GameUpdate.h"
#include "data/backend/Requests.h"
#include "data/cinematics/CinematicUI.h"
#include "data/ui/Elements.h"
#include "data/ui/Menus.h"
#include "data/world/TimedSessions.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"
#include "engine/render/Material.h"
#include "engine/timeline/Timeline.h"
#include "engine/ui/Authored.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "tests/TestEpisode.h"
#include "tests/TestHands.h"
#include "tests/TestOnline.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Cinematics {
namespace {

using namespace Cinematics::Inputs;
using Engine::FindTouchable;

/// These tests use the game's own cinematics, but no realm behind them.
class CinematicsTest : public testing::Test, public TestHands {
protected:
    CinematicsTest() : Online(TestMatch::WithGuidance(TestMatch::ConfigsOfGame())) {
        // No realm spawns here, so the flag is set by hand. A server that a test adds later needs
        // it again.
        Online.Server().game.Set<Realms::RealmSpawned>(true);
    }
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }

    void Arrive(bool p_hasName = true) {
        const std::string ann = Online.IdOf("Ann");
        // The name is emptied in the database before the player is added, so that he arrives as
        // somebody who has yet to choose one. That is what brings the opening.
        if (!p_hasName) {
            Services::Call call(Online.Services.Store());
            call.Db.Run("UPDATE users SET name = '' WHERE id = ?", {ann});
            call.Commit();
        }
        Online.AddPlayer("Ann");
        WAIT(Online, Player());
        WAIT(Online, Client().game.Is<Players::LocalPlayer>());
    }
    /// A server that knows the world to be open would stop the cinematic of closed hours.
    void ForgetOpeningHours() {
        // The session is awaited before it is destroyed, or it could still arrive afterwards. The
        // request timer goes first, so that no new answer is fetched.
        WAIT(Online, Online.Server().game.HasUnique<TimedSessions::TimedSession>());
        Times::RemoveTimer(*Online.Server().dBIO.UniqueEntity<DB::Universes::WorldIsOpenRequestTimer>());
        Online.Server().game.UniqueEntity<TimedSessions::TimedSession>()->Set<Destroyed>(true);
    }
    // Only sends the command on the player's behalf. Whether a cinematic comes of it is for the
    // caller to wait for.
    void Request(const std::string& p_template) {
        CreateCommand<StartCinematicRequest>(Online.Server(), {p_template}, IdOf(*Player()));
    }
    void Play(const std::string& p_template) {
        Request(p_template);
        WAIT(Online, Plays(p_template));
        // The server plays it from here on. The further ticks give the client time to follow.
        RunTicks(10);
    }
    bool Plays(const std::string& p_template) {
        // False too when nothing is watched, so it can be polled before the cinematic exists.
        return Watched() && Watched()->Get<Templates::EntityTemplateInstance>().Id == p_template &&
               Watched()->Is<CinematicPlaying>();
    }
    /// The cinematic that the player watches, on the server.
    GameEntity* Watched() {
        // Null if there is no player, if he watches nothing or if the entity is already gone.
        // Several tests therefore use it as the question whether a cinematic is on.
        const auto* reference = Player() ? Player()->TryGet<CinematicRef>() : nullptr;
        return reference ? Online.Server().game.Find<Indices::Id>(reference->Id) : nullptr;
    }
    // Needs a running cinematic: during a pause the entity has no timer to read.
    int32_t Elapsed() { return TimeHelpers::GetElapsed(Watched()->Get<Times::Timer>(), Online.Server()).Ticks; }
    Engine::Object* PartOfSequence(const std::string& p_name) {
        // An entity has the same id on the server and on the client. The cinematic must be watched
        // and its view must exist, as neither is checked here.
        const GameEntity* cinematic = Client().game.Find<Indices::Id>(IdOf(*Watched()));
        return Engine::FindPart(*cinematic->Get<Views::ViewPrefabInstance>().Instance, p_name);
    }
    // Counts the cinematics that wait as followers in a chain as well, so one that plays with its
    // next one gives 2.
    size_t Count() { return Online.Server().game.GetGroup(AllOf<Cinematic>()).size(); }

    GameEntity* Player() { return Online.Server().game.Find<Indices::PlayerByUser>(Online.IdOf("Ann")); }
    Contexts& Client() { return Online.Match().Client(); }
    UIEntity& Overlay() { return *Client().uI.UniqueEntity<UI::CinematicUI>(); }

    TestOnline Online;
};

TEST_F(CinematicsTest, ThePlayerWaitsAtTheOriginAndIsPutBackAtTheEnd) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Player()->Replace<Transforms::Position>({{7, 0, 9}});
    // Play asks for the same cinematic once more, so the server gets two requests and must keep
    // one.
    Request("SessionStartCinematic");
    ASSERT_NO_FATAL_FAILURE(Play("SessionStartCinematic"));
    EXPECT_EQ(Count(), 1u) << "a second request is dropped";
    EXPECT_NEAR(PlaceOf(*Player()).X, 0, 0.01f);
    EXPECT_EQ(Watched()->Get<CinematicDuration>().Value.Ticks, 255);
    EXPECT_TRUE(Overlay().Get<UI::CinematicUI>().BlackBarsEnabled);

    int32_t last = 0;
    const auto drawManyPictures = [] {
        // Frames of zero length draw pictures without moving the game on. Were the end told in
        // each picture, every tick would send it eight times more.
        for (int picture = 0; picture < 8; ++picture) Engine::RunFrame(0);
    };
    // The comma expression notes the elapsed time, draws the pictures and yields false, so the
    // wait goes on until the cinematic is gone. What stays in last is the final reading, which
    // must be near the duration of 255 ticks, 8.5 seconds.
    WAIT(Online, !Watched() || (last = Elapsed(), drawManyPictures(), false));
    EXPECT_NEAR(last, 255, 8);
    EXPECT_FALSE(Online.Match().Log.Contains("Input lost")) << "its end must be told once a tick, not in each picture";
    EXPECT_NEAR(PlaceOf(*Player()).X, 7, 0.01f);
    WAIT(Online, !Overlay().Get<Drovix::UI::Displayable>().IsVisible);
    EXPECT_EQ(Overlay().Get<UI::CinematicUI>().ScreenColor, Color());
    EXPECT_FALSE(Overlay().Is<UI::CinematicUIObjective>());
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(CinematicsTest, BetweenTwoTicksThePictureMovesOn) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_NO_FATAL_FAILURE(Play("SessionStartCinematic"));
    // The camera is a part of the sequence, so the player of the timeline is found among the
    // objects above it.
    const auto* sequence = PartOfSequence("Camera")->FindAbove<Engine::TimelinePlayer>();
    const double before = sequence->Time();
    const Replaced manyPictures(GameUpdate::Instance()->VariableFramerateEnabled, true);
    Engine::RunFrame(0);
    // The time must grow, but by less than 0.9 / 30 = 0.03 seconds: a jump by a whole tick would
    // mean that the picture moves only with the ticks.
    EXPECT_GT(sequence->Time(), before);
    EXPECT_LT(sequence->Time(), before + 0.9 / 30) << "a whole tick";
}

TEST_F(CinematicsTest, APauseDoesNotCountAndOnlyItsOwnIdIsHeard) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_NO_FATAL_FAILURE(Play("SessionStartCinematic"));
    Contexts& server = Online.Server();
    const uint32_t id = IdOf(*Watched()), player = IdOf(*Player());
    const int32_t before = Elapsed();
    CreateCommand<CinematicPause>(server, {id, TimeHelpers::Now(server), 3}, player);
    // This stop is forced but carries another id, so it must leave the paused cinematic alone.
    CreateCommand<CinematicStop>(server, {id + 1, true}, player);
    RunTicks(60);
    ASSERT_TRUE(Watched());
    // A pause takes the timer away, and the resume brings it back with the time that had elapsed
    // before. The 60 ticks between must not count.
    ASSERT_FALSE(Watched()->Has<Times::Timer>());
    CreateCommand<CinematicResume>(server, {id}, player);
    // One tick and no more, since the timer runs again after the resume and a later reading would
    // be larger.
    RunTicks(1);
    EXPECT_EQ(Elapsed(), before);
    EXPECT_EQ(Watched()->Get<CinematicResumed>().PauseId, 3);
}

TEST_F(CinematicsTest, SkippingLeadsToTheNextAndAForcedStopDropsIt) {
    ASSERT_NO_FATAL_FAILURE(ForgetOpeningHours());
    ASSERT_NO_FATAL_FAILURE(Arrive());
    // The look of the world is noted before the cinematic changes it, to be compared once it has
    // been stopped.
    const Color day = Engine::Lighting().FogColor;
    const auto sky = Engine::Lighting().Sky;
    RunTicks(2);
    for (const bool isForced : {true, false}) {
        ASSERT_NO_FATAL_FAILURE(Play("ClosedHoursCinematic"));
        // The cinematic and the one that follows it exist at the same time. A forced stop must
        // remove both.
        EXPECT_EQ(Count(), 2u);
        EXPECT_NE(Engine::Lighting().FogColor, day);
        // The second showing is left running, for the skip below.
        if (!isForced) break;
        CreateCommand<CinematicStop>(Online.Server(), {IdOf(*Watched()), true}, IdOf(*Player()));
        RunTicks(45);
        EXPECT_EQ(Count(), 0u);
        EXPECT_EQ(Engine::Lighting().FogColor, day);
        EXPECT_EQ(Engine::Lighting().Sky, sky);
    }
    WAIT(Online, FindTouchable("Skip").has_value());
    // The tap falls into a moment in which each packet is lost. The skip must nevertheless reach
    // the server later and lead to the next cinematic.
    Online.Match().Wires.Drops = [](auto) { return true; };
    Tap("Skip");
    Online.Match().Wires.Drops = nullptr;
    WAIT(Online, Plays("ClosedHoursWaitCinematic"));
    EXPECT_TRUE(Watched()->Is<CinematicWithInfiniteDuration>());
    EXPECT_FALSE(PartOfSequence("NameLabel")->IsActive()) << "it would float above somebody who sits";

    // A cinematic without an end fades out when it is ended.
    CreateCommand<CinematicEnd>(Online.Server(), {IdOf(*Watched())}, IdOf(*Player()));
    RunTicks(10);
    // After ten ticks it is still there but marked as ending, so that the fade can be seen. Only
    // then does it go.
    ASSERT_TRUE(Watched());
    EXPECT_TRUE(Watched()->Is<CinematicEnding>());
    WAIT(Online, !Watched());
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(CinematicsTest, TheResultsCloseAMenuThatHasOpenedBetweenTwoScenes) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    StartEpisode(Online.Match());
    Player()->Set<StartSessionCinematicPlayed>(true);
    Player()->Add<Episodes::EpisodeGameOver>({true});
    WAIT(Online, FindTouchable("Continue").has_value());
    Tap("Continue");
    WAIT(Online, Plays("VictoryCinematic"));
    WAIT(Online, FindTouchable("Skip").has_value());
    // Many players press Escape to skip a scene, and no bars hide the settings while the next one loads.
    Engine::Feed::Press(Engine::EKey::Space);
    WAIT(Online, FindTouchable("Settings").has_value());
    // Escape opens the settings in the gap between the scenes. Nothing below closes them by hand,
    // so their absence at the end is the work of the results.
    Hold({Engine::EKey::Escape});
    WAIT(Online, FindTouchable("Back to the village").has_value());
    EXPECT_FALSE(Client().uI.Is<Drovix::UI::CurrentMenu>());
}

TEST_F(CinematicsTest, WhatCannotBeLoadedLetsThePlayerGo) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Request("NoSuchTemplate");
    RunTicks(2);
    ASSERT_TRUE(Watched());
    // The reference must go by itself, or the player would be held for a cinematic that never
    // starts.
    WAIT(Online, !Player()->Has<CinematicRef>());

    for (const char* sequence : {"NoSuchSequence", "Actor"}) {
        Request("SessionStartCinematic");
        WAIT(Online, Watched());
        // The entity comes before its component. Both are awaited, and then the asset is exchanged
        // for one that cannot be played. The template itself is a good one, so this fails later
        // than the unknown template above.
        WAIT(Online, Watched()->Has<Cinematic>());
        Watched()->Change<Cinematic>([&](Cinematic& p_cinematic) { p_cinematic.CinematicAsset = {sequence}; });
        WAIT(Online, !Player()->Has<CinematicRef>());
        EXPECT_TRUE(Online.Match().Log.Contains(std::string("Failed to load cinematic: ") + sequence));
    }
}

TEST_F(CinematicsTest, ItsCharactersHaveNoNamesInARecordingWithoutThem) {
    ASSERT_NO_FATAL_FAILURE(ForgetOpeningHours());
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_NO_FATAL_FAILURE(Play("ClosedHoursCinematic"));
    const Engine::Object& label = *PartOfSequence("NameLabel");
    EXPECT_TRUE(label.IsActive());
    auto& manager = Recording::CameraRecordingManager::Instance();
    // A small picture without sound keeps the recording cheap. What matters is HideLabels, which
    // must hide the label while the recording runs and give it back afterwards.
    const Replaced settings(Recording::RecordingSettings::Instance(),
                            {.CaptureDimension = 64, .CaptureAudio = false, .HideLabels = true});
    manager.StartRecording(PartOfSequence("Camera")->Find<Engine::Camera>());
    RunTicks(1);
    EXPECT_FALSE(label.IsActive());
    manager.StopRecording();
    RunTicks(1);
    EXPECT_TRUE(label.IsActive());
    // Saving goes on after the recording has stopped, so the test waits for its end.
    WAIT(Online, !manager.IsSaving());
}

TEST_F(CinematicsTest, AnAvatarThatTheClientDoesNotKnowIsAskedFor) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    using Record = Backend::AvatarAPI::V1::Avatar;
    WAIT(Online, !Client().dB.GetGroup(AllOf<Record>()).empty());
    (*Client().dB.GetGroup(AllOf<Record>()).begin()).Remove<Record>();
    ASSERT_NO_FATAL_FAILURE(Play("SessionStartCinematic"));
    // The wait also ends if the cinematic is over before the body appears. The check below tells
    // the two endings apart.
    WAIT(Online, !Watched() || PartOfSequence("Player")->FindBelow<Avatars::AvatarRenderer>()->BodyInstance());
    EXPECT_TRUE(Watched());
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(CinematicsTest, AChainEndsWithItsPlayer) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Request("SessionStartCinematic");
    WAIT(Online, Count() == 1);
    // The follower is added by hand. The server creates it while the first one is there, hence the
    // count of 2 before the player leaves.
    Watched()->Add<NextCinematic>({{"OpeningCinematic"}});
    WAIT(Online, Count() == 2);
    Online.Match().Disconnect();
    Player()->Set<Destroyed>(true);
    RunTicks(3);
    EXPECT_EQ(Count(), 0u);
}

TEST_F(CinematicsTest, APlayerWhoComesBackInThePauseOfTheOpeningIsAskedForTheNameAgain) {
    ASSERT_NO_FATAL_FAILURE(Arrive(false));
    WAIT(Online, Shows("Choose your name"));
    WAIT(Online, Watched());
    WAIT(Online, Watched()->Has<CinematicPaused>());
    const uint32_t opening = IdOf(*Watched());
    // The client now has no running sequence, like a program that has just started.
    Client().game.Find<Indices::Id>(opening)->Remove<Views::ViewPrefabInstance>();
    // The question has to go before it is awaited again. Otherwise the second wait would be
    // content with the old one, which was never taken away.
    WAIT(Online, !Shows("Choose your name"));
    WAIT(Online, Shows("Choose your name"));
    RunTicks(30);
    // The same id shows that the opening was taken up again and not started anew.
    EXPECT_EQ(IdOf(*Watched()), opening);

    Type("Rosa");
    WAIT(Online, FindTouchable("Count me in!").has_value());
    EXPECT_FALSE(Shows("Choose your name"));
    Tap("Count me in!");
    WAIT(Online, !Player()->Has<Players::InFTUe>());
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(CinematicsTest, AClientThatMissesThePauseOfTheOpeningGoesBackToIt) {
    ASSERT_NO_FATAL_FAILURE(Arrive(false));
    WAIT(Online, Plays("OpeningCinematic"));
    WAIT(Online, Watched()->Has<Times::Timer>());
    // The cinematic has gone on as if the client had been away for so long.
    Watched()->Change<CinematicStartTime>([](auto& p_start) { p_start.Tick -= 16 * 30; });
    Times::RemoveTimer(*Watched());
    WAIT(Online, Shows("Choose your name"));
    RunTicks(30);
    Type("Rosa");
    WAIT(Online, FindTouchable("Count me in!").has_value());
    EXPECT_FALSE(Shows("Choose your name"));
}

TEST_F(CinematicsTest, TheOpeningOutlastsLostConnections) {
    // Cuts the connection and waits until the player is back in his cinematic. A long absence
    // removes him and brings a new entity, a short one returns the old, which the comparison of
    // the ids proves.
    const auto hangUp = [&](bool p_isAwayForLong) {
        const uint32_t id = IdOf(*Player());
        Online.Match().Disconnect();
        WAIT(Online, Player()->Has<Players::PlayerDespawnTimer>());
        // Logging in takes real time, so nobody knows how many ticks pass.
        const Times::Timer patience{TimeHelpers::Now(Online.Server()),
                                    Times::Duration::FromHours(p_isAwayForLong ? 0 : 2)};
        Online.Server().game.Find<Indices::Id>(Player()->Get<Players::PlayerDespawnTimer>().TimerId)->Replace(patience);
        // After a long absence the old player must be gone first, or the next wait would find him
        // and not the new one.
        WAIT(Online, !p_isAwayForLong || !Player());
        WAIT(Online, Player());
        WAIT(Online, !Player()->Has<Players::PlayerDisconnected>());
        WAIT(Online, Watched());
        EXPECT_EQ(IdOf(*Player()) != id, p_isAwayForLong);
        RunTicks(60);
        // The opening must neither be lost nor be played twice over.
        EXPECT_EQ(Count(), 1u);
    };
    ASSERT_NO_FATAL_FAILURE(Arrive(false));
    WAIT(Online, Watched());
    WAIT(Online, Watched()->Has<CinematicPaused>());
    for (const bool isAwayForLong : {true, false}) {
        ASSERT_NO_FATAL_FAILURE(hangUp(isAwayForLong));
        WAIT(Online, Shows("Choose your name"));
        WAIT(Online, Watched()->Has<CinematicPaused>());
    }
    RunTicks(30);
    Type("Rosa");
    WAIT(Online, FindTouchable("Count me in!").has_value());
    WAIT(Online, Watched()->Has<CinematicPaused>());
    ASSERT_NO_FATAL_FAILURE(hangUp(false));
    // The name is already given, so the return leads to the second question and not to the first.
    WAIT(Online, FindTouchable("Count me in!").has_value());
    Tap("Count me in!");
    WAIT(Online, !Player()->Has<Players::InFTUe>());
}

TEST_F(CinematicsTest, TheOpeningBeginsAgainOnARestartedServer) {
    ASSERT_NO_FATAL_FAILURE(Arrive(false));
    WAIT(Online, Watched());
    // The server is stopped only once the database shows that the player is still in the opening.
    // Stopped earlier, there would be nothing for the next server to go by.
    WAIT(Online, Online.Stored("SELECT GROUP_CONCAT(CAST(value AS TEXT)) FROM shared_state").find("InFTUe") !=
                     std::string::npos);
    Online.StopServer(0);
    Online.AddServer("main").game.Set<Realms::RealmSpawned>(true);
    WAIT(Online, Watched());
}

TEST_F(CinematicsTest, AnAnswerThatStopsDropsTheChain) {
    ASSERT_NO_FATAL_FAILURE(ForgetOpeningHours());
    ASSERT_NO_FATAL_FAILURE(Arrive());
    ASSERT_NO_FATAL_FAILURE(Play("ClosedHoursCinematic"));
    RunTicks(20);
    ASSERT_EQ(Count(), 2u);
    // The buttons are put on the overlay by hand. The one that stops must end the cinematic and
    // its follower, not just lead to the next.
    Overlay().Add<UI::CinematicUIButtons>({ECinematicButtonsBehaviour::Resume, ECinematicButtonsBehaviour::Stop, true});
    WAIT(Online, FindTouchable("Cancel").has_value());
    Tap("Cancel");
    WAIT(Online, Count() == 0);
}

TEST_F(CinematicsTest, AnOpeningThatEndsWithoutANameIsNotPlayedAgain) {
    ASSERT_NO_FATAL_FAILURE(Arrive(false));
    WAIT(Online, Plays("OpeningCinematic"));
    // This stop is not forced, and the name is still missing. The question must then come without
    // a cinematic behind it, and the name alone ends this state.
    CreateCommand<CinematicStop>(Online.Server(), {IdOf(*Watched()), false}, IdOf(*Player()));
    WAIT(Online, Shows("Choose your name"));
    RunTicks(60);
    EXPECT_FALSE(Watched());
    Type("Rosa");
    WAIT(Online, !Player()->Has<Players::InFTUe>());
}

}
}
