/*
 * Moves and scales one object with tweens and checks where it stands after given stretches of time
 * and which callbacks have run by then. MoveX builds linear moves, so expected places follow from
 * plain proportion, and Note makes callbacks that add their text to a shared list. XAfter lets
 * time pass before it reads the place, so calls within a test add up on one clock.
 */
#include "engine/tweens/Tweens.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

class TweenTest : public TestScene {
public:
    Tween MoveX(float p_end, float p_seconds) {
        return TweenLocalPosition(Thing, EAxis::X, p_end, p_seconds).Ease(EEase::Linear);
    }
    std::function<void()> Note(std::string p_what) {
        return [=, this] { Events.push_back(p_what); };
    }
    float XAfter(double p_seconds) {
        RunFrame(p_seconds);
        return Thing.LocalPosition().X;
    }
    Object& Thing = Object::Create("Thing");
};

TEST_F(TweenTest, ThePartsOfASequenceStartWhereTheOneBeforeEnded) {
    Tween::Sequence()
        .Append(MoveX(10, 1).OnComplete(Note("first")))
        .Join(TweenScale(Thing, ONE * 3, 0.5f))
        .AppendInterval(1)
        .AppendCall(Note("call"))
        .Append(MoveX(20, 1).OnStart(Note("second")))
        .PrependInterval(1)
        .OnComplete(Note("end"));
    // The interval put in front shifts all else by 1 s: the first move runs from 1 to 2, the call
    // comes at 3 and the second move runs from 3 to 4. So X is 5 at 1.5 s, when the joined scaling
    // has just ended, and 15 at 3.5 s.
    EXPECT_EQ(XAfter(1.5), 5);
    EXPECT_EQ(Thing.LocalScale(), ONE * 3);
    EXPECT_EQ(XAfter(2), 15);
    EXPECT_EQ(XAfter(9), 20);
    EXPECT_EQ(Happened(), (Texts{"first", "call", "second", "end"}));
}

TEST_F(TweenTest, LoopsGoBackAndForthOrStartAgain) {
    for (const auto& [loop, expected] :
         {std::pair{ELoop::Yoyo, std::array{15.f, 15.f, 5.f, 5.f}}, {ELoop::Restart, {15, 5, 15, 5}}}) {
        const Tween tween =
            Tween::Sequence().Append(MoveX(10, 1).From(0.0f)).Append(MoveX(20, 1)).Loops(Tween::FOREVER, loop);
        // One pass takes 2 s from 0 to 20. At 2.5 s, a yoyo is on its way back at 15, while a
        // restarted one is at 5 again.
        EXPECT_EQ((std::array{XAfter(1.5), XAfter(1), XAfter(1), XAfter(1)}), expected);
        tween.Kill();
    }
}

TEST_F(TweenTest, AnEndlessOneKeepsItsSpeedForDays) {
    MoveX(10, 1).From(0.0f).Loops(Tween::FOREVER);
    RunFrame(1e6);
    // These frames add up to 0.5 s. Near 1e6, neighbouring floats are 0.0625 apart, so a clock of
    // that type would swallow steps of 1/240.
    for (int frame = 0; frame < 120; ++frame) RunFrame(1.0 / 240);
    EXPECT_NEAR(Thing.LocalPosition().X, 5, 0.01);
}

TEST_F(TweenTest, EndsWithItsOwnerOrWhenAnotherOneIsStarted) {
    const auto callIn1s = [this](std::string p_what) {
        return Tween::Sequence().AppendInterval(1).AppendCall(Note(std::move(p_what)));
    };
    {
        RunningTween running;
        running = callIn1s("first");
        running = callIn1s("second");
        RunFrame(2);
        running = callIn1s("third");
    }
    RunFrame(2);
    EXPECT_EQ(Happened(), Texts{"second"});
}

TEST_F(TweenTest, IsKilledWhereItStandsOrAtItsEnd) {
    Tween tween = MoveX(10, 1).OnComplete(Note("end"));
    RunFrame(0.5);
    tween.Kill();
    EXPECT_EQ(XAfter(1), 5);
    EXPECT_EQ(Happened(), Texts{});
    MoveX(20, 1).OnComplete(Note("end")).Kill(true);
    EXPECT_EQ(Thing.LocalPosition().X, 20);
    EXPECT_EQ(Happened(), Texts{"end"});
}

TEST_F(TweenTest, AKeptOneRestartsFromItsFirstStart) {
    const Tween tween = Tween::Sequence().Append(MoveX(10, 1)).AppendCall(Note("call")).KeepAfterCompletion().Pause();
    EXPECT_EQ(XAfter(1), 0);
    tween.Play();
    EXPECT_EQ(XAfter(2), 10);
    EXPECT_FALSE(tween.IsPlaying());
    tween.Restart();
    // The move starts from 0 once more. If it took its start anew from where the object stands, X
    // would stay at 10.
    EXPECT_EQ(XAfter(0.5), 5);
    RunFrame(1);
    EXPECT_EQ(Happened(), (Texts{"call", "call"}));
}

TEST_F(TweenTest, EndsWithItsObjectAlsoFromInsideOfACall) {
    const Tween tween = Tween::Sequence()
                            .Append(MoveX(10, 1))
                            .AppendCall([this] { Thing.Destroy(); })
                            .Append(MoveX(0, 1))
                            .OnComplete(Note("end"));
    // This runs the call in the middle of the sequence, so the object goes while later parts are
    // still due, and the end callback must stay silent.
    tween.Complete();
    RunFrame(1);
    EXPECT_FALSE(tween.IsActive());
    EXPECT_EQ(Happened(), Texts{});
}

TEST_F(TweenTest, APunchEndsOnTheScaleThatItFound) {
    Thing.SetLocalScale(ONE * 2);
    PunchScale(Thing, ONE, 1);
    RunFrame(0.1);
    EXPECT_NEAR(Thing.LocalScale().X, 3, 0.01);
    RunFrame(1);
    EXPECT_EQ(Thing.LocalScale(), ONE * 2);
}

}
}
