/*
 * Checks the smaller widgets one by one: each test builds a screen from JSON, sets values or lets
 * time pass, and reads the result from meshes, labels, images or positions. Expected numbers come
 * from a screen of 1280 by 720 whose middle is 640, 360. Tests of animations stop at chosen
 * moments, so their running times belong together with the durations in the JSON.
 */
#include "core/components/TimeComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/views/ObjectView.h"
#include "engine/ComponentTypes.h"
#include "engine/ui/Label.h"
#include "engine/ui/UiBatches.h"
#include "presentation/ui/widgets/AnimDirector.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/HoldButton.h"
#include "presentation/ui/widgets/InfiniteScrollRect.h"
#include "presentation/ui/widgets/ProgressBars.h"
#include "presentation/ui/widgets/SmallWidgets.h"
#include "presentation/ui/widgets/TextRevealer.h"
#include "tests/TestScreen.h"

namespace Drovix::UI {
namespace {

using namespace Engine;

TEST(GradientImage, RunsFromLeftToRightWithOneOrTwoColours) {
    TestScreen screen(
        R"({"Name": "Bar", "GradientImage": {"Color": "white/50", "Type": "Filled", "FillMethod": "Horizontal", "FillAmount": 0.5}})");
    GradientImage& image = screen.Get<GradientImage>("Bar");
    const Color red{1, 0, 0, 1}, blue{0, 0, 1, 1};
    // Vertex 3 lies on the right edge of the filled part, halfway along the bar. One colour is the
    // same everywhere, red to blue has reached the even mixture there, and a palette of three is
    // not used, which leaves white. The alpha of 128 is the 50 percent of the image's own colour.
    const std::pair<ColorPalette, Color32> cases[] = {
        {{{red}}, {255, 0, 0, 128}}, {{{red, blue}}, {128, 0, 128, 128}}, {{{red, red, red}}, {255, 255, 255, 128}}};
    for (const auto& [palette, right] : cases) {
        image.SetPalette(palette);
        EXPECT_EQ(image.Mesh({{0, 0, 10, 10}}).Vertices[3].Fill, right);
    }
    image.SetFillAmount(2);
    // The amount of 2 is cut to 1. Reading it from a clone shows that the cut value is also what a
    // copy gets.
    EXPECT_EQ(image.Owner().Clone().Find<GradientImage>()->Get().FillAmount, 1);
}

TEST(DropShadow, IsASoftCopyBehindTheGraphic) {
    TestScreen screen(R"({"Size": 100, "Image": {}, "DropShadow": {"EffectDistance": [0, -10], "ScaleFactor": 1}})");
    UiBatches batches;
    batches.UpdateScreen();
    // Four corners belong to the shadow and four to the image. The shadow comes first, so it is
    // drawn behind.
    ASSERT_EQ(batches.Vertices.size(), 8u);
    EXPECT_EQ(batches.Vertices[0].Fill, (Color32{0, 0, 0, 128}));
    // The image begins at 310 and the shadow is moved down by 10, to 300. Lying still lower comes
    // from its soft edge.
    EXPECT_LT(batches.Vertices[0].Position.Y, 300);
    EXPECT_EQ(batches.Vertices[4].Position, (Vector3{590, 310, 0}));
    // The result tells whether anything has changed since the last call, so a second call without
    // a change gives false.
    EXPECT_FALSE(batches.UpdateScreen());
    screen.Root->FindBelow<AMeshEffect>()->SetEnabled(false);
    EXPECT_TRUE(batches.UpdateScreen());
    EXPECT_EQ(batches.Vertices.size(), 4u);
}

TEST(ProgressBar, ShowsItsShareAndItsCaption) {
    TestScreen screen(R"({"Children": [{"Is": "ProgressBar"}, {"Name": "Linear", "Size": 200,
        "LinearProgressBar": {"MinProgress": 0.2, "MaxProgress": 0.8}, "Children": [{"Name": "Fill", "Margin": 10}]}]})");
    // The share of 1.7 fills the bar and no more, and 2.6 is rounded to 3 in the caption.
    screen.Get<ProgressBar>("ProgressBar").SetProgress(1.7f, 2.6f, 10.0f);
    EXPECT_EQ(screen.Get<FilledProgressBar>("ProgressBar").CurrentFill(), 1);
    ProgressBar& linear = screen.Get<ProgressBar>("Linear");
    linear.SetProgress(linear.Interpolate(1.5f), 1, 2);
    // The value of 1.5 counts as full, and full is 0.8 here. The bar begins at 540, and 0.8 of its
    // 200 pixels ends at 700.
    EXPECT_FLOAT_EQ(screen.PixelsOf("Linear/Fill").XMax(), 700);
    EXPECT_EQ(screen.Get<Label>("Text").Text(), "3 / 10");
}

TEST(TimerProgressImageView, FollowsTheTimerOfItsEntity) {
    TestScreen screen(R"({"Name": "Ring", "Image": {}, "TimerProgressImageView": {}})");
    Contexts role(ETarget::Client, [](Context&) {});
    role.game.ReplaceUnique<Times::Tick>({100});
    UIEntity& entity = role.uI.CreateEntity();
    TimeHelpers::AddTimer(entity, role, 2);
    screen.Get<Drovix::Views::AObjectView>("Ring").Link(role, &entity);
    // Fifteen ticks have passed and a quarter of the two seconds is shown, so a second has 30
    // ticks.
    role.game.ReplaceUnique<Times::Tick>({115});
    screen.Run();
    EXPECT_EQ(screen.Get<Image>("Ring").FillAmount(), 0.25f);
    // The view is linked to an entity of role, and role, declared later, would be destroyed before
    // the screen. The view therefore has to go first.
    screen.Root->Destroy();
}

TEST(TextRevealer, CountsLettersNotTags) {
    TestScreen screen(R"({"Is": "Text", "Name": "Line", "TextRevealer": {}})");
    Label& label = screen.Get<Label>("Line");
    TextRevealer& revealer = screen.Get<TextRevealer>("Line");
    const std::string plain = "é<" + std::string(58, 'x'), text = "é<<color=red>" + std::string(58, 'x') + "</color>";
    int ends = 0;
    revealer.OnFullyRevealed.Always([&] { ++ends; });
    label.SetText(text);
    revealer.StartRevealingText();
    screen.Run(1);
    // Starting again in the middle of a run must not take back the letters that are already shown,
    // as the checks below see without another frame.
    revealer.StartRevealingText();
    // The full line is in the label from the beginning, with the letters to come made transparent.
    // Letter 14 already has its own red, while 22 still has an alpha of 0.
    EXPECT_EQ(label.PlainText(), plain);
    const auto styles = StyledText::Parse(label.Text(), true).Styles;
    EXPECT_EQ(styles[14].Tint, Rgb(0xff4f56));
    EXPECT_EQ(styles[22].Tint->A, 0);
    screen.Run(4);
    revealer.ShowEverythingWithoutAnimation();
    // Nothing that was added to hide letters is left, and the caller's own tags are kept.
    EXPECT_EQ(label.Text(), text);
    EXPECT_EQ(ends, 2);
}

TEST(UserIcon, ShowsANameAsPlainText) {
    TestScreen screen(R"({"Is": "UserIcon", "Name": "User"})");
    UserIcon& icon = screen.Get<UserIcon>("User");
    icon.SetUser(nullptr, {{.DisplayName = "b<size=900%>"}});
    // The initial is made a capital. The tag in the name is shown as it was typed and has no
    // effect on its size.
    EXPECT_EQ(screen.Get<Label>("Initial").Text(), "B");
    EXPECT_EQ(screen.Get<Label>("UserName").PlainText(), "b<size=900%>");
    EXPECT_EQ(Color32::From(screen.Get<Image>("Badge").GetColor()), (Color32{217, 100, 87}));
    icon.SetUser(nullptr, {{.DisplayName = ""}});
    EXPECT_TRUE(VisibleTexts().empty());
}

struct NumberRow : Component {
    void Load(const std::string& p_text, int32_t p_index) {
        Owner().Find<Label>()->SetText(p_text + std::to_string(p_index));
    }
};

TEST(InfiniteScrollRect, HasOnlyTheRowsInSight) {
    ComponentTypes::Add<NumberRow>();
    TestScreen screen(R"({"Size": 220, "Name": "List", "ScrollView": {}, "Children": [
        {"Name": "Content", "At": "Top", "Size": [0, 1]}, {"Is": "Text", "At": "Top", "Size": [0, 50]}]})");
    ScrollView& view = screen.Get<ScrollView>("List");
    InfiniteScrollRect list(view, screen.Get<Label>("Text").Owner().Add<NumberRow>(),
                            std::vector<std::string>(100, "#"));
    list.Update();
    view.Content().SetAnchoredY(510);
    list.Update();
    std::map<float, std::string> rows;
    // Keyed by the top edge, so it does not matter in which order the rows were made or used
    // again. Of a hundred entries just four are found, 50 pixels apart.
    for (const VisibleText& text : VisibleTexts()) rows[text.Pixels.YMax()] = text.Text;
    EXPECT_EQ(rows, (std::map<float, std::string>{{480, "#11"}, {430, "#12"}, {380, "#13"}, {330, "#14"}}));
}

constexpr const char* TIMELINE = R"({"Name": "Card", "Size": 10, "CanvasGroup": {}, "AnimDirector": {},
    "FadeAnim": {"AnimDuration": 1},
    "MoveAnim": {"AnimDuration": 1, "SyncedWithPreviousAnim": true, "RelativeMoveFrom": [0, -90], "ResetPosOnStart": true},
    "ScaleAnim": {"AnimDuration": 1, "StartOffset": 0.3, "EndScale": 2}})";

TEST(AnimDirector, IsCompletedWhenItsLastGroupStarts) {
    TestScreen screen(TIMELINE);
    AnimDirector& director = screen.Get<AnimDirector>("Card");
    const auto handle = director.PlayAllAnimations();
    // A call during a run starts nothing new. It returns the handle of that run and writes a line
    // to the log.
    EXPECT_EQ(director.PlayAllAnimations(), handle);
    EXPECT_TRUE(screen.Log.Contains("Animation skipped on Card"));
    screen.Run(0.5f);
    EXPECT_NEAR(screen.Get<CanvasGroup>("Card").Alpha(), 0.5f, 0.01f);
    // Half of the 90 pixels remain, and the card is 45 above its resting place at 360, so it comes
    // down from above.
    EXPECT_NEAR(screen.MiddleOf("Card").Y, 405, 0.1f);
    EXPECT_EQ(*handle, AnimDirector::EState::Playing);
    screen.Run(0.3f);
    // At 0.8 seconds the scale has begun but not ended. Completed therefore does not mean that the
    // card is at rest; its size of 2 is reached later.
    EXPECT_EQ(*handle, AnimDirector::EState::Completed);
    screen.Run(1);
    EXPECT_EQ(director.Owner().LocalScale().X, 2);
}

TEST(AnimDirector, PlaysAgainAfterItWasCleared) {
    TestScreen screen(TIMELINE);
    AnimDirector& director = screen.Get<AnimDirector>("Card");
    // The animations would be over after 1.7 seconds. With -1 they are still going round after
    // five, so clearing finds a run that it can cancel.
    director.Put(&AnimDirectorSettings::NbLoops, -1);
    const auto first = director.PlayAllAnimations();
    screen.Run(5);
    director.ClearAllAnimations();
    EXPECT_EQ(*first, AnimDirector::EState::Cancelled);
    EXPECT_EQ(*director.PlayAllAnimations(), AnimDirector::EState::Playing);
    // Clearing has really freed the director, or the second call would have been skipped with a
    // line in the log.
    EXPECT_FALSE(screen.Log.Contains("Animation"));
}

TEST(AnimDirector, PunchesAndShakesMoveAndComeToRest) {
    // Each text leaves its object open. The duration and the closing brackets are added where the
    // screen is built.
    const char* ANIMATIONS[] = {R"("PunchScaleAnim": {"RelativePunchScale": [0.5, 0.5, 0])",
                                R"("PunchRotationAnim": {"Angle": 30)",
                                R"("ShakeRotationAndScaleAnim": {"ShakeStrengh": 30)"};
    for (const std::string animation : ANIMATIONS) {
        TestScreen screen(R"({"Name": "Box", "Size": 100, "AnimDirector": {}, )" + animation +
                          R"(, "AnimDuration": {"Ticks": 15}}})");
        AnimDirector& director = screen.Get<AnimDirector>("Box");
        // A corner of the box moves when it turns as well as when it grows, so one measure serves
        // all three. It is about 70 pixels from the middle, and growing by half would move it by
        // 35.
        const auto corner = [&] { return director.Owner().WorldMatrix().Point({50, 50, 0}); };
        const Vector3 resting = corner();
        director.PlayAllAnimations();
        float farthest = 0;
        // The duration of 15 ticks is half a second, so 20 frames go on beyond the end and the
        // last check finds the box at rest.
        for (int frame = 0; frame < 20; ++frame, screen.Run())
            farthest = std::max(farthest, Distance(corner(), resting));
        EXPECT_GT(farthest, 10) << animation;
        EXPECT_LT(Distance(corner(), resting), 0.01f) << animation;
    }
}

TEST(AnimatedSpriteSheet, GoesRoundAndStartsAgainWhenItIsEnabled) {
    TestScreen screen(R"({"Name": "Sheet", "Image": {},
        "AnimatedSpriteSheet": {"Sprites": ["IconStar", "IconBolt"], "AnimationDuration": 1}})");
    Image& image = screen.Get<Image>("Sheet");
    // Two pictures share one second, so each stays for half of it, and after the last one comes
    // the first again.
    for (const char* next : {"IconBolt", "IconStar", "IconBolt"}) {
        screen.Run(0.5f);
        EXPECT_EQ(image.Get().Sprite.RuntimeKey(), next);
    }
    // Switches the object off and on while the second picture is shown. It must begin with the
    // first one at once, without waiting for a frame.
    for (const bool isActive : {false, true}) image.Owner().SetActive(isActive);
    EXPECT_EQ(image.Get().Sprite.RuntimeKey(), "IconStar");
}

TEST(UIToggleButton, ShowsWhatItsScreenSetsAndNoClickChangesThat) {
    TestScreen screen(R"({"Is": "Clickable", "Name": "Mute", "Size": 100, "Button": {},
        "UIToggleButton": {"IconOn": "IconSoundOn", "IconOff": "IconSoundOff", "LabelOn": "On", "LabelOff": "Off"},
        "Children": [{"Is": "Icon"}, {"Is": "Text", "text": ""}]})");
    UIToggleButton& toggle = screen.Get<UIToggleButton>("Mute");
    int clicks = 0;
    toggle.Button().OnClick.Always([&] { ++clicks; });
    toggle.SetValue(true);
    screen.Tap("Mute");
    EXPECT_EQ(clicks, 1);
    // The click was heard but the label still says On. Whoever listens has to call SetValue to
    // change what is shown.
    EXPECT_EQ(screen.Get<Label>("Text").Text(), "On");
    toggle.SetValue(false);
    EXPECT_EQ(screen.Get<Image>("Icon").Get().Sprite.RuntimeKey(), "IconSoundOff");
}

}
}
