/*
 * Plays timelines on a small tree of objects and checks when tracks are called, which clip counts,
 * and what the tracks do to their object. Root holds the player and the tracks, and Actor below it
 * is the object that the tracks look up by name. ShowAt sets a time and evaluates it at once,
 * without waiting for a frame. Witness notes its calls in the shared Events, in the order in which
 * they come.
 */
#include "engine/render/Camera.h"
#include "engine/timeline/Tracks.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

struct Witness final : Track<TimelineClip> {
    explicit Witness(Texts& p_events) : Events(p_events) {}
    void OnGraphStart() override { Events.push_back("start"); }
    void OnPlay() override { Events.push_back("play"); }
    void OnPause() override { Events.push_back("pause"); }
    void OnGraphDestroy() override { Events.push_back("destroy"); }
    // Top is null where no clip has any weight.
    void Mix() override { Events.push_back(Top() ? std::to_string(IndexOf(*Top())) : "gap"); }
    Texts& Events;
};

struct TimelineTest : TestScene {
    // Root, Actor and Player are already set here, as members are initialised before the body of
    // the constructor runs.
    TimelineTest() { Actor.SetParent(&Root); }
    void ShowAt(double p_time) {
        Player.SetTime(p_time);
        Player.Evaluate();
    }

    Object& Root = Object::Create("Sequence");
    Object& Actor = Object::Create("Actor");
    TimelinePlayer& Player = Root.Add<TimelinePlayer>();
};

TEST(TimelineClip, WeighsByItsBlends) {
    // Starts at 1, lasts 4, blends in for 1 and out for 2. At 1.25 a quarter of the way in is
    // done, and at 4 half of the way out is left: (5 - 4) / 2 = 0.5.
    const TimelineClip clip{1, 4, 1, 2};
    for (const auto& [time, weight] : {std::pair{0.9, 0.f}, {1.25, 0.25f}, {2.5, 1.f}, {4., 0.5f}, {5., 0.f}})
        EXPECT_FLOAT_EQ(clip.WeightAt(time), weight) << time;
}

TEST_F(TimelineTest, TracksHearOfItsLifeAndTheHeaviestClipIsOnTop) {
    Root.Add<Witness>(Events).Set({"", {{0, 2, 0, 1}, {1, 2, 1, 0}}});
    Player.IsManual = true;
    RunFrame(1);
    EXPECT_EQ(Happened(), Texts());
    Player.Play();
    // -1 is before both clips. At 1.5 each weighs 0.5 and the first one wins, at 1.6 it is 0.4
    // against 0.6, and 99 still shows the second.
    for (const double time : {-1., 1.5, 1.6, 99.}) ShowAt(time);
    Player.Pause();
    Root.DestroyNow();
    EXPECT_EQ(Happened(), (Texts{"start", "play", "gap", "0", "1", "1", "pause", "destroy"}));
}

TEST_F(TimelineTest, OnGameTimeItEndsHoldsOrLoops) {
    using enum ETimelineWrap;
    for (const auto& [wrap, time, isPlaying] : {std::tuple{None, 2., false}, {Hold, 2., true}, {Loop, 1., true}}) {
        TimelinePlayer& player = Object::Create("Sequence").Add<TimelinePlayer>();
        player.Set({.Seconds = 2, .InitialTime = 0.5f, .Wrap = wrap});
        // Five frames of 0.5 after a start at 0.5 lead to 3, one past the end. Loop makes 3 - 2 =
        // 1 of it, the other two stay at 2.
        for (int frame = 0; frame < 5; ++frame) RunFrame(0.5);
        EXPECT_EQ(std::pair(player.Time(), player.IsPlaying()), std::pair(time, isPlaying)) << NameOf(wrap);
    }
}

TEST_F(TimelineTest, AnyTimeShowsTheSameWhateverCameBefore) {
    Root.Add<MotionTrack>().Set({"Actor",
                                 {{{{1, 2}, EEase::Linear}, {{0, 0, 0}, {4, 0, 0}}, {}},
                                  {{{5, 2}, EEase::Linear}, {{10, 0, 0}, {10, 8, 0}, {10, 0, 0}}, {}}}});
    Root.Add<ActivationTrack>().Set({"Actor", {{0, 3}}});
    Root.Add<FieldTrack<Camera>>().Set({"Actor", {{{{1, 2}, EEase::Linear}, "FieldOfView", 20, 60}}});
    const Camera& camera = Actor.Add<Camera>();
    for (const auto& [time, place, degrees] :
         {std::tuple{6., Vector3{10, 4, 0}, 60.f}, {2., {2, 0, 0}, 40.f}, {4., {4, 0, 0}, 60.f}, {0., {}, 20.f}}) {
        ShowAt(time);
        EXPECT_EQ(Actor.LocalPosition(), place) << time;
        EXPECT_EQ(camera.Get().FieldOfView, degrees) << time;
        EXPECT_EQ(Actor.IsActive(), time < 3) << time;
    }
}

TEST_F(TimelineTest, ATrackWithoutItsObjectIsToldOnceAndSparesTheOthers) {
    Root.Add<ActivationTrack>().Set({"Nobody", {{0, 1}}});
    Root.Add<ActivationTrack>().Set({"Actor", {{1, 1}}});
    ShowAt(0);
    ShowAt(0.5);
    EXPECT_FALSE(Actor.IsActive());
    // Two evaluations, but a single line in the log.
    ASSERT_EQ(Log.Lines().size(), 1u);
    EXPECT_TRUE(Log.Contains("no object named \"Nobody\""));
}

}
}
