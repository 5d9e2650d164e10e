/*
 * Feeds made-up touches, keys and mouse motion into the input code and compares the events that
 * come out, as short texts such as "down on", with what is expected. Input goes into the static
 * Feed first; nothing is reported until Step runs a frame and then updates Touches, whose events
 * the fixture's listeners write down. The fixture is also the gui that Touches asks what lies
 * under a point or belongs to a key. As Feed and Touches are shared by the whole process, the
 * fixture resets the feed at its end.
 */
#include "engine/input/Input.h"

#include "engine/Provided.h"
#include "engine/input/Feed.h"
#include "engine/input/Screen.h"
#include "engine/input/Touches.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

/// A button left of x = 100, named by R and the left mouse button; Tab holds a radial menu on it.
class Inputs : public TestScene, public IGui {
public:
    ~Inputs() override { Feed::Reset(); }

    Object* ElementAt(Vector2 p_position) override { return p_position.X < 100 ? &Button : nullptr; }
    // The point {50, 50} lies on the button, as 50 < 100, so a finger made by one of these keys is
    // over the gui wherever the pointer is. Other keys, such as Alt, have no target.
    std::optional<KeyTarget> TargetOf(EKey p_key) override {
        if (p_key != EKey::R && p_key != EKey::MouseLeft && p_key != EKey::Tab) return std::nullopt;
        return KeyTarget{&Button, {50, 50}, p_key == EKey::Tab};
    }

    Texts Step(double p_seconds = 0.03) {
        RunFrame(p_seconds);
        Touches::Update();
        return Happened();
    }

    Object& Button = Object::Create("Button");

private:
    // The name is captured by value, because the parameter is gone when the event comes. The
    // subscription has to be kept, which m_notes does.
    JSubscription Note(JAction<Finger&>& p_action, std::string p_name) {
        return p_action.Subscribe(
            [this, p_name](Finger& p_finger) { Events.push_back(p_name + (p_finger.IsOverGui() ? " on" : "")); });
    }
    const JSubscription m_notes[5] = {Note(Touches::OnFingerDown, "down"), Note(Touches::OnFingerUp, "up"),
                                      Note(Touches::OnFingerTap, "tap"), Note(Touches::OnFingerHeldDown, "held"),
                                      Note(Touches::OnFingerHeldUp, "released")};
    // The cast gives the null the type IGui*, which a bare nullptr does not have.
    const Replaced m_gui{Touches::SetGui, static_cast<IGui*>(nullptr), this};
};

TEST_F(Inputs, ATapBetweenTwoUpdatesIsNotLost) {
    Feed::Touch(7, {10, 10});
    Feed::Lift(7);
    EXPECT_EQ(Step(), Texts{"down on"});
    // Copied while the finger is down, as the list is empty after the next step and the finger is
    // still looked at then.
    const auto finger = Touches::Fingers()[0];
    EXPECT_EQ(Step(), (Texts{"up on", "tap on"}));
    EXPECT_FALSE(finger->IsActive);
    EXPECT_EQ(finger->StartElement.Get(), &Button);
    EXPECT_TRUE(Touches::Fingers().empty());
}

TEST_F(Inputs, TwoClicksWithinOneUpdateAreTwo) {
    for (int click = 0; click < 2; ++click) {
        Feed::Press(EKey::R);
        Feed::Release(EKey::R);
    }
    for (int click = 0; click < 2; ++click) {
        EXPECT_EQ(Step(), Texts{"down on"}) << click;
        EXPECT_EQ(Step(), (Texts{"up on", "tap on"})) << click;
    }
    EXPECT_EQ(Step(), Texts{});
}

// The first finger rests for a second and is held; the second moves by 200 and is neither held nor
// a tap. The distance between them grows from 200 to 400, so the scale is 2.
TEST_F(Inputs, ASwipeIsNoTapAndNoLongPress) {
    Feed::Touch(1, {200, 10});
    Feed::Touch(2, {400, 10});
    Step();
    Feed::Touch(2, {600, 10});
    EXPECT_EQ(Step(1), Texts{"held"});
    EXPECT_EQ(Touches::Fingers()[1]->Delta, (Vector2{200, 0}));
    EXPECT_FLOAT_EQ(Touches::CurrentGesture()->PinchScale, 2);
    Feed::Lift(1);
    Feed::Lift(2);
    EXPECT_EQ(Step(), (Texts{"up", "released", "up"}));
}

TEST_F(Inputs, AFlickIsSeenToItsEnd) {
    Feed::Touch(1, {200, 10});
    Step();
    // Motion and lift come within one update: the first step shows the motion, the next one the
    // end.
    Feed::Touch(1, {300, 10});
    Feed::Lift(1);
    EXPECT_EQ(Step(), Texts{});
    ASSERT_EQ(Touches::Fingers().size(), 1u);
    EXPECT_EQ(Touches::Fingers()[0]->Delta, (Vector2{100, 0}));
    EXPECT_EQ(Step(), Texts{"up"});
}

TEST_F(Inputs, TheCapturedMouseLooksAndItsButtonsAreKeys) {
    Input::WantMouseLook(true);
    Feed::MoveMouse({500, 500}, {160, 0});
    Feed::Press(EKey::MouseLeft);
    EXPECT_EQ(Step(), Texts{"down on"});
    EXPECT_FLOAT_EQ(Touches::Fingers()[0]->Delta.X, Screen::ShorterSide() / 10);
    Feed::Release(EKey::MouseLeft);
    Step();

    // Alt frees the mouse: the same click now lands at the pointer, where x = 500 is beside the
    // button, and the finger that looked around is gone.
    Feed::Press(EKey::Alt);
    Feed::MoveMouse({500, 500}, {160, 0});
    Feed::Press(EKey::MouseLeft);
    EXPECT_EQ(Step(), Texts{"down"});
    ASSERT_EQ(Touches::Fingers().size(), 1u);
    EXPECT_EQ(Touches::Fingers()[0]->Position, (Vector2{500, 500}));
}

// A motion of 160 is a tenth of the shorter side, so 160 + 32 make 0.12. The click splits them:
// its update gets the 0.1 from before it, the next one the remaining 0.02.
TEST_F(Inputs, AClickCountsWhereThePlayerAimedAndNoMotionIsLost) {
    Input::WantMouseLook(true);
    Step();
    Feed::MoveMouse({}, {160, 0});
    Feed::Press(EKey::MouseLeft);
    Feed::MoveMouse({}, {32, 0});
    const Finger& look = *Touches::Fingers()[0];
    EXPECT_FLOAT_EQ(Touches::MotionSinceUpdate(look).X, Screen::ShorterSide() * 0.12f) << "a picture shows all of it";
    EXPECT_EQ(Step(), Texts{"down on"});
    EXPECT_FLOAT_EQ(look.Delta.X, Screen::ShorterSide() * 0.1f);
    EXPECT_FLOAT_EQ(Touches::MotionSinceUpdate(look).X, Screen::ShorterSide() * 0.02f);
    Step();
    EXPECT_FLOAT_EQ(look.Delta.X, Screen::ShorterSide() * 0.02f);
}

TEST_F(Inputs, ARadialMenuTakesTheMouseFromTheLook) {
    Input::WantMouseLook(true);
    Feed::Press(EKey::Tab);
    Step();
    // The menu's finger starts at the key's target and moves by the motion itself: 50 + 100 = 150.
    Feed::MoveMouse({}, {100, 0});
    Step();
    EXPECT_EQ(Touches::Fingers()[0]->Delta, Vector2{});
    EXPECT_EQ(Touches::Fingers()[1]->Position, (Vector2{150, 50}));
}

TEST_F(Inputs, LosingTheFocusLetsGoWithoutAClick) {
    Feed::Press(EKey::R);
    EXPECT_EQ(Step(), Texts{"down on"});
    EXPECT_TRUE(Input::WasPressed(EKey::R));
    Feed::SetFocus(false);
    EXPECT_EQ(Step(), Texts{"up"});
    EXPECT_FALSE(Input::IsHeld(EKey::R));
}

TEST_F(Inputs, AFingerThatStaysWhileTheFocusIsLostDoesNotLandAgain) {
    Feed::Touch(1, {10, 10});
    EXPECT_EQ(Step(), Texts{"down on"});
    Feed::SetFocus(false);
    Feed::MoveTouch(1, {12, 10});
    EXPECT_EQ(Step(), Texts{"up"});
    Feed::MoveTouch(1, {14, 10});
    Feed::Lift(1);
    EXPECT_EQ(Step(), Texts{});
    EXPECT_TRUE(Touches::Fingers().empty());
}

TEST_F(Inputs, TypingTakesTheKeyboard) {
    Input::SetTyping(true);
    Feed::Press(EKey::R);
    Feed::Type("r");
    // A second press without a release is a repeat; it counts as a keystroke too, which makes
    // three with the text.
    Feed::Press(EKey::R);
    EXPECT_EQ(Step(), Texts{});
    EXPECT_FALSE(Input::IsHeld(EKey::R));
    ASSERT_EQ(Input::Keystrokes().size(), 3u);
    EXPECT_EQ(Input::Keystrokes()[1].Text, "r");
    Step();
    EXPECT_TRUE(Input::Keystrokes().empty());
}

TEST_F(Inputs, AKeyThatIsStillHeldEndsNoFieldThatHasJustOpened) {
    Feed::Press(EKey::Enter);
    Input::SetTyping(true);
    Feed::Press(EKey::Enter);
    Step();
    EXPECT_TRUE(Input::Keystrokes().empty());
    Feed::Release(EKey::Enter);
    Feed::Press(EKey::Enter);
    Step();
    EXPECT_EQ(Input::Keystrokes().size(), 1u);
}

TEST_F(Inputs, TheGestureOfASlowFrameOutlastsItsFirstUpdate) {
    Feed::Touch(1, {200, 10});
    Feed::Touch(2, {400, 10});
    Step();
    Feed::Touch(2, {600, 10});
    Step();
    // An update without a new frame before it must still show the gesture. The center went from
    // (200 + 400) / 2 = 300 to (200 + 600) / 2 = 400.
    Touches::Update();
    EXPECT_FLOAT_EQ(Touches::CurrentGesture()->PinchScale, 2);
    EXPECT_EQ(Touches::CurrentGesture()->Center - Touches::CurrentGesture()->LastCenter, (Vector2{100, 0}));
    Step();
    EXPECT_FLOAT_EQ(Touches::CurrentGesture()->PinchScale, 1);
}

TEST_F(Inputs, TheWheelIsAPinchAtThePointer) {
    Feed::MoveMouse({300, 200});
    Feed::TurnWheel(1);
    Step();
    EXPECT_GT(Touches::CurrentGesture()->PinchScale, 1);
    EXPECT_EQ(Touches::CurrentGesture()->Center, (Vector2{300, 200}));
    Step();
    EXPECT_FALSE(Touches::CurrentGesture());
}

}
}
