/*
 * Builds small screens from JSON, drives them with fingers, keys and mouse buttons, and checks
 * what the buttons and the radial menu report and show. Heard gathers the events of one button
 * into a string, so a test compares their order as well as their number. Time passes by running
 * the screen for some seconds, and the lengths matter: a button that has just come into reach
 * ignores input for a moment, and colours and scales need time to arrive.
 */
#include "presentation/ui/widgets/Buttons.h"

#include "engine/input/Input.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/HoldButton.h"
#include "presentation/ui/widgets/RadialMenu.h"
#include "tests/TestScreen.h"

namespace Drovix::UI {
namespace {

using namespace Engine;
// ON is the middle of the 1280 by 720 screen, where a lone button stands. OFF is near a corner and
// misses it.
constexpr Vector2 ON{640, 360}, OFF{10, 10};

// Turns the events of a button into words in the order in which they come. The handlers capture
// this, so a Heard must stay at its address for as long as the button can raise events.
struct Heard {
    explicit Heard(DrovButtonBase& p_button) {
        p_button.OnFingerDown.Always([this] { Events += "down "; });
        p_button.OnClick.Always([this] { Events += "click "; });
        p_button.OnFingerUp.Always([this] { Events += "up "; });
    }
    // Empties the record as it returns it, so each check sees just what came since the one before.
    std::string Take() { return std::exchange(Events, ""); }
    std::string Events;
};

TEST(DrovButton, AClickIsAFingerThatStartsAndEndsOnIt) {
    TestScreen screen(R"({"Is": "Button", "Name": "Go"})");
    DrovButtonBase& button = screen.Get<DrovButtonBase>("Go");
    Heard heard(button);
    // Further touches before Lift move the same finger. One that starts outside raises nothing
    // even if it ends on the button, one that leaves gets its up without a click, and one that
    // leaves and returns still clicks.
    const std::pair<std::vector<Vector2>, const char*> cases[] = {
        {{OFF, ON}, ""}, {{ON, OFF}, "down up "}, {{ON, OFF, ON}, "down click up "}};
    for (const auto& [way, expected] : cases) {
        for (const Vector2 point : way) screen.Touch(point);
        screen.Lift();
        EXPECT_EQ(heard.Take(), expected);
    }
    screen.Touch(ON);
    screen.Run(0.2f);
    EXPECT_LT(button.Owner().LocalScale().X, 0.95f);
    // The button is disabled under a resting finger. The up must still come, so that nobody waits
    // for it in vain, but without a click, and the button must grow back to its full size.
    button.SetInteractable(false, false);
    screen.Lift();
    screen.Run(0.3f);
    EXPECT_EQ(heard.Take(), "down up ");
    EXPECT_EQ(button.Owner().LocalScale(), ONE);
    EXPECT_FALSE(screen.Get<CanvasGroup>("Inactive").IsVisible());
}

TEST(DrovButton, ADoubleTapDoesNotAnswerTheQuestionThatItOpens) {
    TestScreen screen(R"({"Children": [{"Is": "Button", "Name": "Price"},
                                       {"Is": "Button", "Name": "Buy", "IsActive": false}]})");
    DrovButtonBase& price = screen.Get<DrovButtonBase>("Price");
    int prices = 0, purchases = 0;
    // The comma runs the count first, so the second tap on Price is the one that shows Buy, which
    // lies at the same place and above it.
    price.OnClick.Always([&] { ++prices, screen.Get<RectTransform>("Buy").Owner().SetActive(prices == 2); });
    screen.Get<DrovButtonBase>("Buy").OnClick.Always([&] { ++purchases; });
    screen.Run(1);
    // The third tap comes a tenth of a second after Buy has appeared. It counts for neither
    // button: Price is covered and Buy is too new.
    for (int tap = 0; tap < 3; ++tap) screen.Tap(ON), screen.Run(0.1f);
    EXPECT_EQ(prices, 2) << "the same button takes each tap";
    EXPECT_EQ(purchases, 0);
    screen.Run(0.4f);
    screen.Tap(ON);
    EXPECT_EQ(purchases, 1);
}

TEST(DrovButton, ADoubleEnterDoesNotPressWhatLayBelowTheMenuThatItCloses) {
    TestScreen screen(R"({"Children": [{"Is": "Button", "Name": "Play", "key": "Enter"},
                                       {"Is": "Dialog", "Children": [{"Is": "Button", "Name": "Yes", "key": "Enter"}]}]})");
    std::string clicks;
    for (const char* name : {"Play", "Yes"})
        screen.Get<DrovButtonBase>(name).OnClick.Always([&clicks, name] { clicks += std::string(name) + " "; });
    for (int press = 0; press < 2; ++press) screen.Hit(EKey::Enter);
    EXPECT_EQ(clicks, "Yes Yes ") << "the same button takes each press";
    screen.Run(1);
    screen.Get<RectTransform>("Dialog").Owner().SetActive(false);  // as a menu that first had to ask the server
    // Play is within reach again, but presses that follow each other without a pause do not get
    // through to it. The first one after 0.4 seconds of rest does.
    for (int press = 0; press < 4; ++press) screen.Hit(EKey::Enter);
    EXPECT_EQ(clicks, "Yes Yes ");
    screen.Run(0.4f);
    screen.Hit(EKey::Enter);
    EXPECT_EQ(clicks, "Yes Yes Play ");
}

TEST(DrovButton, ItsKeyWorksWhileAFingerCouldReachIt) {
    TestScreen screen(R"({"Children": [{"Is": "Button", "key": "Digit1"}, {"Is": "Dialog", "IsActive": false}]})");
    Heard heard(screen.Get<DrovButtonBase>("Button"));
    screen.Hit(EKey::Digit1);
    EXPECT_EQ(heard.Take(), "down click up ");
    // The button shows its key as a hint, here 1 for Digit1. A tap anywhere, even beside the
    // button, takes the hint away.
    EXPECT_EQ(VisibleTexts().at(0).Text, "1");
    screen.Tap(OFF);
    EXPECT_TRUE(VisibleTexts().empty()) << "a touch screen is in use";
    // The dialog now covers the button. No finger could reach it, so its key is dead too.
    screen.Get<RectTransform>("Dialog").Owner().SetActive(true);
    screen.Hit(EKey::Digit1);
    EXPECT_EQ(heard.Take(), "");
}

TEST(DrovButton, AKeyClicksWhenItGoesDownAndAMouseButtonWhenItIsReleased) {
    // Each case gives the key, what is heard in the frame of the press, and what is added by the
    // release. The click moves from the first part to the second for the mouse button.
    for (const auto& [key, atOnce, later] :
         {std::tuple{EKey::R, "down click ", "up "}, {EKey::MouseLeft, "down ", "click up "}}) {
        TestScreen screen(R"({"Is": "Button", "Name": "Go", "key": ")" + std::string(NameOf(key)) + R"("})");
        Heard heard(screen.Get<DrovButtonBase>("Go"));
        Input::WantMouseLook(true);
        Feed::Press(key);
        screen.Run();
        EXPECT_EQ(heard.Take(), atOnce);
        Feed::Release(key);
        screen.Run(0.1f);
        EXPECT_EQ(heard.Take(), later);
    }
}

TEST(DrovButton, OfPinsWithOneKeyItGoesToThatWhichIsLookedAtAndInReach) {
    TestScreen screen(R"({"Children": [{"Is": "PinButton", "Name": "Ahead", "At": "Center"},
        {"Is": "PinButton", "Name": "Aside", "At": "Center", "Offset": [300, 0]}]})");
    Heard ahead(screen.Get<DrovButtonBase>("Ahead")), aside(screen.Get<DrovButtonBase>("Aside"));
    screen.Hit(EKey::E);
    EXPECT_EQ(ahead.Take(), "down click up ");
    screen.Get<DrovButtonBase>("Ahead").SetInteractable(false);
    screen.Hit(EKey::E);
    // Take returns everything since the start, so this also proves that the first press of E did
    // not reach Aside.
    EXPECT_EQ(aside.Take(), "down click up ");
}

TEST(DrovButton, AToggleTellsBeforeItChangesAndMayBeDestroyedByItsClick) {
    TestScreen screen(R"({"Is": "ColorToggle", "Name": "Toggle"})");
    auto& toggle = screen.Get<DrovButtonToggle>("Toggle");
    // The handler runs while CurState still has its old value. On the first tap that is false and
    // nothing is destroyed; the toggle then turns on. On the second tap it is true, and the whole
    // screen goes while the toggle is still inside its own click.
    toggle.OnClick.Always([&] {
        if (toggle.CurState()) screen.Root->Destroy();
    });
    screen.Tap(ON);
    EXPECT_TRUE(screen.Get<CanvasGroup>("Outline").IsVisible());
    EXPECT_EQ(screen.Get<GradientImage>("Toggle").GradientEnd(), Rgb(0x5cbcff));
    screen.Tap(ON);
    // Gives animations that the click may have started time to run, so that one which still used
    // the destroyed toggle would show up as an error.
    screen.Run(0.3f);
    EXPECT_FALSE(screen.Root);
    EXPECT_EQ(screen.Errors(), "");
}

TEST(ShopButton, IsOpenToWhoCanPayAndDoesNotOwnIt) {
    TestScreen screen(R"({"Is": "ShopButton", "Name": "Buy"})");
    ShopButton& button = screen.Get<ShopButton>("Buy");
    // The columns are price, money, bought, text, open and grey. Having exactly the price is
    // enough, a price of 0 reads Free, and a bought item is closed but not grey, because it has a
    // sign of its own.
    const std::tuple<int, int, bool, const char*, bool, bool> cases[] = {{100, 99, false, "100", false, true},
                                                                         {100, 100, false, "100", true, false},
                                                                         {0, 0, false, "Free", true, false},
                                                                         {0, 5, true, "Free", false, false}};
    for (const auto& [price, money, isBought, text, isOpen, isGrey] : cases) {
        button.Setup(price, money, isBought);
        EXPECT_EQ(screen.Get<Label>("Text").Text(), text);
        EXPECT_EQ(button.IsInteractable(), isOpen);
        EXPECT_EQ(screen.Get<CanvasGroup>("Inactive").IsVisible(), isGrey);
        EXPECT_EQ(screen.Get<CanvasGroup>("Bought").IsVisible(), isBought);
    }
}

TEST(PlayButton, TurnsIntoCancelWhoseTimerGoesRound) {
    TestScreen screen(R"({"Is": "PlayButton", "Name": "Pair"})");
    PlayButton& pair = screen.Get<PlayButton>("Pair");
    // The click hands over the state that is asked for, and the handler passes it back to the
    // button. Tapping Cancel leads to Play again in this way.
    pair.OnClick.Always([&](bool p_plays) { pair.SetPlayState(p_plays); });
    screen.Tap("Play");
    screen.Run(3);
    pair.SetPlayState(true);
    screen.Run(2);
    EXPECT_NEAR(screen.Get<Image>("TimerFill").FillAmount(), 0.25f, 0.02f);
    EXPECT_FALSE(screen.Get<CanvasGroup>("Cancel/Inactive").IsVisible());
    screen.Tap("Cancel");
    EXPECT_TRUE(FindTouchable("Play"));
}

TEST(HoldButton, IsHeldByAFingerThatSlidesOntoIt) {
    // A size of 50 at scale 2 covers 100 pixels around the middle, so ON hits the button and OFF
    // does not.
    TestScreen screen(R"({"Image": "area", "Children": [
        {"Name": "Hold", "Size": 50, "Scale": 2, "Image": "area", "HoldButton": {}, "HoldButtonScale": {}, "HoldButtonColor": {}}]})");
    HoldButton& button = screen.Get<HoldButton>("Hold");
    std::string heard;
    button.OnPressedStarting.Always([&] { heard += "("; });
    button.OnPressed.Always([&] { heard += "."; });
    button.OnPressedEnded.Always([&] { heard += ")"; });
    screen.Touch(OFF);
    screen.Touch(ON);
    screen.Run(0.2f);
    // The growth is relative to the button's own scale: 2 times 1.2 gives 2.4.
    EXPECT_FLOAT_EQ(button.Owner().LocalScale().X, 2.4f);
    EXPECT_EQ(screen.Get<Image>("Hold").GetColor(), (Color{0, 1, 0, 1}));
    screen.Touch(OFF);
    screen.Run(0.3f);
    // There is one start, a repeat for as long as the finger stays, and one end. The number of
    // dots follows from the length of the hold, so changing that changes this text.
    EXPECT_EQ(heard, "(.......)");
    EXPECT_EQ(button.Owner().LocalScale().X, 2);
}

TEST(RadialMenu, BordersOfSectors) {
    using enum ERadialMenuDir;
    // Sectors are 45 degrees wide with the direction in their middle. A border belongs to the
    // sector below it: 22.5 is still East, 22.6 is NorthEast. West lies across the jump from 180
    // to -180, so both ends must lead to it. NAN fails each comparison and gives None.
    for (const auto& [angle, direction] : {std::pair{22.5f, East},
                                           {22.6f, NorthEast},
                                           {157.5f, NorthWest},
                                           {-157.5f, West},
                                           {180, West},
                                           {-180, West},
                                           {-22.5f, SouthEast},
                                           {NAN, None}})
        EXPECT_EQ(DirectionOf(angle), direction) << angle;
}

TEST(RadialMenu, SelectsWhereTheFingerIsLiftedBeyondTheDeadZoneOnEachMonitor) {
    TestScreen screen(R"({"Is": "RadialPhrases", "Name": "Menu"})");
    RadialMenu& menu = screen.Get<RadialMenu>("Menu");
    // The buttons that open such a menu leave a finger 60 pixels to the right edge of the screen.
    const std::pair<std::vector<Vector2>, int> cases[] = {
        {{}, -1}, {{{0, 80}}, 2}, {{{50, 0}}, 0}, {{{80, 0}, {20, 0}}, -1}, {{{-60, -60}}, 5}};
    // Elements count from the right against the clock: 0 is right, 2 is up, 5 is down to the left.
    // At scale 1 a way of 50 chooses and one of 20 does not, even after the finger was 80 away.
    // Scale 3 multiplies the ways, so a dead zone counted in plain pixels would fail here.
    for (const int32_t scale : {1, 3}) {
        const Replaced monitor = OnScreen({1280 * scale, 720 * scale});
        const Vector2 on = ON * static_cast<float>(scale);
        screen.Run();
        // A knock-out closes the menu while a finger has chosen something. The next touch must not choose it.
        screen.Touch(on);
        menu.Enable(*Touches::Fingers()[0], [](RadialMenuElementView*) {});
        screen.Touch(on + Vector2{0, 80} * static_cast<float>(scale));
        menu.Disable();
        screen.Lift();
        for (const auto& [ways, expected] : cases) {
            // An empty optional means that the menu never answered, while one that holds nullptr
            // means that it answered with no choice. The comparison at the end tells them apart.
            std::optional<RadialMenuElementView*> selected;
            screen.Touch(on);
            // The menu follows one given finger, which has to be down already, or Fingers would
            // have no first entry.
            menu.Enable(*Touches::Fingers()[0],
                        [&](RadialMenuElementView* p_element) { selected = p_element, menu.Disable(); });
            for (const Vector2 way : ways) screen.Touch(on + way * static_cast<float>(scale));
            // Another finger comes and goes in the meantime. The menu must neither take its place
            // for a direction nor its lifting for the end of the choice.
            screen.Touch(OFF, 1), screen.Lift(1);
            screen.Run(0.3f);
            RadialMenuElementView* element = expected < 0 ? nullptr : menu.Elements()[expected];
            if (element) {
                EXPECT_EQ(element->Owner().Find<Image>()->GetColor(), element->Get().SelectedColor);
            }
            screen.Lift();
            EXPECT_EQ(selected, std::optional(element)) << "scale " << scale;
        }
    }
}

}
}
