// The engine's controls as the theme's pieces make them, used by fingers and keys.
#include "core/base/Format.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/ui/widgets/Buttons.h"
#include "tests/TestScreen.h"

namespace Drovix::UI {
namespace {

using namespace Engine;
using Texts = std::vector<std::string>;

// The last child is 900 high in a list of 300, so there is always something to scroll.
constexpr const char* LIST = R"({"Is": "List", "Name": "List", "Size": [500, 300], "Children": [
    {"Is": "Button", "text": "First"}, {"Is": "Slider", "max": 10, "whole": true}, {"Size": [0, 900]}]})";

TEST(Controls, AFingerThatScrollsIsTakenFromItsButton) {
    TestScreen screen(LIST);
    int clicks = 0;
    screen.Get<DrovButtonBase>("Button").OnClick.Always([&] { ++clicks; });
    const ScrollView& list = screen.Get<ScrollView>("List");
    // The list is at its top, position 1, and the finger pulls it further down. It may stretch
    // beyond 1 while it is held and must be back at exactly 1 after it is let go.
    screen.Drag(screen.MiddleOf("Button"), {0, -150});
    EXPECT_GT(list.NormalizedPosition().Y, 1) << "it stretches";
    screen.Lift();
    screen.Run(1);
    EXPECT_EQ(list.NormalizedPosition().Y, 1);
    screen.Drag(screen.MiddleOf("Button"), {0, 30});
    screen.Lift();
    const float lifted = list.NormalizedPosition().Y;
    screen.Run(1);
    EXPECT_LT(list.NormalizedPosition().Y, lifted) << "it swings on";
    // Both drags began on the button, and the second moved by only 30 pixels. Scrolling takes the
    // finger away from the button, which must neither click nor stay shrunk.
    EXPECT_EQ(clicks, 0);
    EXPECT_EQ(screen.Get<RectTransform>("Button").Owner().LocalScale(), ONE);
}

TEST(Controls, WheelAndBarScrollAsFarAsTheEnds) {
    TestScreen screen(LIST);
    Feed::MoveMouse(screen.MiddleOf("Button"));
    // This is far more than the list is long, so the position has to stop at 0 and not run past
    // it.
    Feed::TurnWheel(-100);
    screen.Run();
    EXPECT_EQ(screen.Get<ScrollView>("List").NormalizedPosition().Y, 0);
    EXPECT_FALSE(FindTouchable("First"));
    screen.Drag(screen.MiddleOf("Scrollbar/Handle"), {0, 400});
    EXPECT_TRUE(FindTouchable("First"));
}

TEST(Controls, ALongListShowsTheEntriesToWhichItIsScrolled) {
    std::string rows;
    for (int i = 0; i < 100; ++i) rows += Format(R"({"Is": "Text", "text": "%d", "Size": [0, 50]},)", i);
    // JSON allows no comma after the last element.
    rows.pop_back();
    TestScreen screen(R"({"Is": "List", "Name": "List", "Size": [500, 300], "Children": [)" + rows + "]}");
    // Position 1 is the top and 0 the bottom. Halfway, the middle of the view lies between 49 and
    // 50, with three rows to each side.
    for (const auto& [place, right] : {std::pair{1.f, Texts{"0", "1", "2", "3", "4"}},
                                       {0.5f, {"47", "48", "49", "50", "51", "52"}},
                                       {0.f, {"95", "96", "97", "98", "99"}}}) {
        screen.Get<ScrollView>("List").SetNormalizedPosition({0, place});
        screen.Run();
        Texts shown;
        for (const VisibleText& text : VisibleTexts()) shown.push_back(text.Text);
        EXPECT_EQ(shown, right);
    }
}

TEST(Controls, ASliderInAListTakesOnlyDragsAlongIt) {
    TestScreen screen(LIST);
    Slider& slider = screen.Get<Slider>("Slider");
    std::vector<float> heard;
    slider.OnValueChanged.Always([&](float p_value) { heard.push_back(p_value); });
    // This drag goes almost straight down, so it belongs to the list and the slider must not
    // report anything.
    screen.Drag(screen.MiddleOf("Slider"), {2, -100});
    screen.Lift();
    screen.Run(1);
    slider.SetValueWithoutNotify(8);
    // The value of 8 lies outside the new bounds and is cut to 4. Neither this nor the silent set
    // above may reach the handler.
    slider.SetBounds(0, 4);
    EXPECT_EQ(slider.Value(), 4);
    screen.Tap("Slider");
    screen.Drag(screen.MiddleOf("Slider"), {-300, 20});
    // The tap in the middle of 0 to 4 gives 2, and the drag to the left passes 1 and ends at 0.
    // The 20 pixels upwards do not hand it to the list, and each whole number is told once.
    EXPECT_EQ(heard, (std::vector<float>{2, 1, 0}));
}

TEST(Controls, AnElementOfAStripIsCentred) {
    TestScreen screen(R"({"Is": "Strip", "Name": "Strip", "Size": [300, 50], "Children": [
        {"Size": 100}, {"Size": 100}, {"Name": "Third", "Size": 100}, {"Size": 100}]})");
    // Four elements of 100 do not fit into 300 pixels, so the strip can scroll until the third one
    // is in the middle of the screen.
    screen.Get<ScrollView>("Strip").FocusElement(screen.Get<RectTransform>("Third"));
    screen.Run(1);
    EXPECT_EQ(screen.MiddleOf("Third").X, 640);
}

TEST(Controls, ASwitchTellsOnlyOfWhatThePlayerDoes) {
    TestScreen screen(R"({"Is": "Switch", "Name": "Switch"})");
    Toggle& toggle = screen.Get<Toggle>("Switch");
    std::vector<bool> heard;
    toggle.OnValueChanged.Always([&](bool p_isOn) { heard.push_back(p_isOn); });
    toggle.SetOnWithoutNotify(true);
    screen.Run(0.3f);
    EXPECT_GT(screen.MiddleOf("Knob").X, 650);
    screen.Tap("Switch");
    toggle.SetInteractable(false);
    screen.Tap("Switch");
    // The silent set to on and the tap on the disabled switch are missing. What remains is the tap
    // that turned it off.
    EXPECT_EQ(heard, std::vector{false});
}

TEST(Controls, ADropdownOpensOverItsMaskAndEscapeClosesOnlyThat) {
    TestScreen screen(
        R"({"Children": [{"Is": "BackButton"}, {"Is": "List", "At": "Bottom", "Size": [500, 100], "Children": [
        {"Is": "Dropdown", "options": ["Low", "Medium", "High"]}]}]})");
    Dropdown& dropdown = screen.Get<Dropdown>("Dropdown");
    Texts heard;
    dropdown.OnValueChanged.Always([&](int32_t p_value) { heard.push_back(std::to_string(p_value)); });
    screen.Get<DrovButtonBase>("Back").OnClick.Always([&] { heard.push_back("back"); });
    // The closed dropdown shows Low, its first option, so this tap opens it. The list around it is
    // only 100 pixels high, and High can be tapped only if the options are not cut off by its
    // mask.
    screen.Tap("Low");
    screen.Run(0.3f);
    screen.Tap("High");
    EXPECT_EQ(screen.Get<Label>("Caption").Text(), "High");
    // High is now the caption, so this opens the dropdown again. The first Escape closes it
    // without reporting a value and without reaching the back button, which hears the second one.
    screen.Tap("High");
    screen.Hit(EKey::Escape);
    EXPECT_FALSE(dropdown.IsOpen());
    EXPECT_EQ(heard, Texts{"2"});
    screen.Hit(EKey::Escape);
    EXPECT_EQ(heard.back(), "back");
    EXPECT_EQ(screen.Errors(), "");
}

constexpr const char* FORM = R"({"Column": {}, "Children": [{"Is": "TextField", "Name": "User", "limit": 8},
    {"Is": "TextField", "Name": "Secret", "password": true}, {"Is": "Button", "key": "M"}]})";

TEST(Controls, AFieldIsEditedWithCaretSelectionAndClipboard) {
    TestScreen screen(FORM);
    TextField& field = screen.Get<TextField>("User");
    screen.Tap("User");
    screen.Type("<b>Zoé");
    EXPECT_EQ(screen.Get<Label>("User/Text").PlainText(), "<b>Zoé");
    // Removes the whole é, although it takes two bytes. With Zo then selected and cut, <b> is left
    // in the field and Zo on the clipboard.
    screen.Hit(EKey::Backspace);
    for (int i = 0; i < 2; ++i) screen.Hit(EKey::Left, EKey::Shift);
    screen.Hit(EKey::X, EKey::Control);
    screen.Hit(EKey::Home);
    // Three times Zo before <b> would be nine characters. The last paste is cut to Z, which fills
    // the limit of eight.
    for (int i = 0; i < 3; ++i) screen.Hit(EKey::V, EKey::Control);
    EXPECT_EQ(field.Text(), "ZoZoZ<b>") << "eight at most";
    // The finger moves from behind the end of the text to before its start and so selects all of
    // it. The next letter replaces it.
    screen.Drag(screen.MiddleOf("User"), {-300, 0});
    screen.Lift();
    screen.Type("A");
    EXPECT_EQ(field.Text(), "A");
    // The limit holds for what is typed or pasted, not for what code sets.
    field.SetText("longer than the limit");
    EXPECT_EQ(field.Text(), "longer than the limit");
}

TEST(Controls, TheEndOfALongTextIsSeenAtTheCaret) {
    TestScreen screen(FORM);
    screen.Tap("Secret");
    screen.Type(std::string(100, 'a'));
    const Label& text = screen.Get<Label>("Secret/Text");
    EXPECT_EQ(std::ranges::count(VisibleTexts(), &text.Owner(), &VisibleText::Element), 1);
    // Takes the point behind the hundredth letter into screen pixels. It must meet the caret and
    // lie inside the field, so the text has to be shifted to the left.
    const Vector3 end = text.Owner().WorldMatrix().Point({text.CaretAt(100).X, 0, 0});
    EXPECT_NEAR(end.X, screen.PixelsOf("Secret/Caret").X, 0.01f);
    EXPECT_TRUE(screen.PixelsOf("Secret").Contains({end.X, end.Y}));
}

TEST(Controls, ComposedTextStandsAtTheCaretUntilItIsWritten) {
    TestScreen screen(FORM);
    screen.Tap("User");
    screen.Type("ab");
    screen.Hit(EKey::Left);
    // The caret stands between a and b. Composed text is drawn there by the label, but the field
    // does not count it as its text until it is written.
    Feed::Compose("にほ");
    screen.Run();
    EXPECT_EQ(screen.Get<Label>("User/Text").Text(), "aにほb");
    EXPECT_EQ(screen.Get<TextField>("User").Text(), "ab");
    screen.Type("日本");
    EXPECT_EQ(screen.Get<Label>("User/Text").Text(), "a日本b");
    EXPECT_EQ(screen.Get<TextField>("User").Text(), "a日本b");
    Feed::Compose("語");
    screen.Run();
    // Leaving the field writes what is still being composed, behind the 本 where the caret stood.
    screen.Tap("Secret");
    EXPECT_EQ(screen.Get<TextField>("User").Text(), "a日本語b") << "what stands in the field counts";
}

TEST(Controls, APasswordIsNeitherShownNorCopiedAndTypingPressesNoButton) {
    TestScreen screen(FORM);
    Texts heard;
    screen.Get<TextField>("Secret").OnEndEdit.Always([&](const std::string& p_text) { heard.push_back(p_text); });
    screen.Get<DrovButtonBase>("Button").OnClick.Always([&] { heard.push_back("click"); });
    Input::SetClipboardText("before");
    screen.Tap("User");
    // Tab moves on from User to Secret, so what follows goes into the password.
    screen.Hit(EKey::Tab);
    screen.Type("abc");
    // M is also the key of the button, which must not hear it while a field is being edited. After
    // the tap outside, the same key clicks.
    screen.Hit(EKey::M);
    screen.Hit(EKey::A, EKey::Control);
    screen.Hit(EKey::C, EKey::Control);
    EXPECT_EQ(screen.Get<Label>("Secret/Text").Text(), "•••");
    EXPECT_EQ(Input::ClipboardText(), "before");
    screen.Tap(Vector2{5, 5});
    screen.Hit(EKey::M);
    EXPECT_EQ(heard, (Texts{"abc", "click"}));
}

TEST(Controls, ADeviceKnowsWhereTheFieldIsWhileItsMenuOpens) {
    TestScreen screen(FORM);
    const auto& place = screen.Get<RectTransform>("User");
    place.Owner().SetLocalScale(ONE * 0.5f);
    screen.Tap("User");
    // The field was half as large when it was tapped. A place reported once at the tap would keep
    // the half width, so it has to be reported again as the field grows.
    place.Owner().SetLocalScale(ONE);
    screen.Run();
    EXPECT_FLOAT_EQ(Input::TypingField().Width, place.WorldRect().Width);
}

}
}
