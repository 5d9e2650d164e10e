// Reads screens as authors write them, and checks where their elements end up.
#include <gmock/gmock.h>

#include "core/assets/AssetSlot.h"
#include "core/localization/TermTable.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "tests/TestScreen.h"

namespace Drovix::Assets {
namespace {

using namespace Engine;

TEST(ScreenContent, ElementsKeepToTheirEdgesOnEveryScreen) {
    TestScreen screen(
        R"({"Children": [{"Name": "Corner", "At": "TopRight", "Size": [100, 40], "Margin": 20, "Pivot": 0.5},
                                       {"Name": "Edge", "At": "Bottom", "Size": [0, 50], "Margin": [10, 0, 30, 5]}]})");
    // The screen starts at 1280 by 720 with y counted from the bottom: x is 1280 - 20 - 100 = 1160
    // and y is 720 - 20 - 40 = 660. The margin counts from the element's edge even though its
    // pivot is in the middle.
    EXPECT_EQ(screen.PixelsOf("Corner"), (Rect{1160, 660, 100, 40}));
    Screen::SetSize({2400, 1080});
    screen.Run();
    // The scale is 1080 / 720 = 1.5, not the width's 1.875, so the margin becomes 30: x is 2400 -
    // 30 - 150 = 2220 and y is 1080 - 30 - 60 = 990.
    EXPECT_EQ(screen.PixelsOf("Corner"), (Rect{2220, 990, 150, 60}));
    Screen::SetSize({2560, 1920});
    screen.Run();
    // The scale is 1.6 here, less than the 2 that the width alone would give. Margins are left,
    // top, right, bottom, so x is 16, y is 8 and the width is 2560 - 16 - 48 = 2496.
    EXPECT_EQ(screen.PixelsOf("Edge"), (Rect{16, 8, 2496, 80})) << "a large monitor has room for more";
}

TEST(ScreenContent, RectanglesFollowCodeAtOnce) {
    TestScreen screen(R"({"Name": "Outer", "Size": 200, "Children": [{"Name": "Inner", "Margin": 10}]})");
    RectTransform& inner = screen.Get<RectTransform>("Inner");
    screen.Get<RectTransform>("Outer").SetSizeDelta({400, 200});
    inner.SetRight(90);
    // Outer is centred and now spans 440 to 840 by 260 to 460. Inner keeps 10 on three sides and
    // 90 on the right, which leaves 300 by 180. No frame has run since the changes.
    EXPECT_EQ(inner.WorldRect(), (Rect{450, 270, 300, 180}));
    inner.SetSize({100, 100});
    inner.Owner().SetWorldPosition({50, 50, 0});
    screen.Run();
    EXPECT_EQ(inner.WorldRect(), (Rect{0, 0, 100, 100}));
    // The anchored position is measured from the parent's centre at (640, 360), so the world
    // position (50, 50) becomes (-590, -310).
    EXPECT_EQ(inner.AnchoredPosition(), (Vector2{-590, -310}));
}

TEST(ScreenContent, ALayoutFollowsItsChildren) {
    TestScreen screen(
        R"({"Name": "Box", "At": "TopLeft", "Size": [300, 0], "Fit": "Height", "Column": {"Padding": 10, "Spacing": 5},
        "Children": [{"Name": "Row", "Size": [0, 40], "Row": {}, "Children": [
                         {"Size": [40, 0]}, {"Name": "A", "Grow": 1}, {"Name": "B", "Grow": 3}]},
                     {"Is": "Text", "text": "One", "Label": {"Size": 20, "Wraps": true}},
                     {"Grid": {"CellSize": [90, 30]}, "Children": [{}, {}, {}, {"Name": "Fourth"}]}]})");
    // Padding leaves 280 for the row. The fixed child takes 40, and the other 240 are shared 1 to
    // 3, so A gets 60 and B 180, starting at 10 + 40 + 60 = 110.
    EXPECT_EQ(screen.PixelsOf("B"), (Rect{110, 670, 180, 40}));
    // Three cells of 90 fit into 280, so the fourth begins a second line. From the top, 720 - 10 -
    // 40 - 5 - 24 for the text - 5 - 60 gives 576.
    EXPECT_EQ(screen.PixelsOf("Fourth"), (Rect{10, 576, 90, 30}));
    screen.Get<Label>("Text").SetText("A text that is too long for a single line");
    screen.Get<LayoutElement>("A").SetIgnored(true);
    screen.Run();
    // With A ignored, B takes all that the fixed child leaves: 280 - 40.
    EXPECT_EQ(screen.PixelsOf("B").Width, 240);
    // The text now wraps to two lines of 24: 10 + 40 + 5 + 48 + 5 + 60 + 10 = 178.
    EXPECT_EQ(screen.PixelsOf("Box").Height, 178);

    // After this explicit call a plain frame no longer lays the box out again, which is why hiding
    // the row changes nothing until the next call.
    UpdateLayouts(screen.Get<RectTransform>("Box"));
    screen.Get<RectTransform>("Row").Owner().SetActive(false);
    screen.Run();
    EXPECT_EQ(screen.PixelsOf("Box").Height, 178) << "it is switched off";
    UpdateLayouts(screen.Get<RectTransform>("Box"));
    // The hidden row gives back its 40 and one spacing of 5.
    EXPECT_EQ(screen.PixelsOf("Box").Height, 133);
}

TEST(ScreenContent, FingersGoThroughWhatIsHiddenOrMaskedAway) {
    TestScreen screen(R"({"Name": "Back", "Image": "area", "Children": [
        {"Name": "First", "Size": 50, "At": "BottomLeft", "Image": "area", "Canvas": {"SortingOrder": 1}},
        {"Name": "Group", "Image": "area", "CanvasGroup": {}},
        {"Size": 100, "Mask": {"Radius": "round"}, "Children": [{"Name": "Masked", "Size": 400, "Image": "area"}]}]})");
    // First lies before Group in the tree, but its canvas has the higher sorting order and so
    // takes the touch.
    EXPECT_EQ(ElementAt({5, 5})->Name(), "First");
    // The mask is 100 wide around (640, 360), and this point is 40 from its centre, inside the
    // radius of 50.
    EXPECT_EQ(ElementAt({680, 360})->Name(), "Masked");
    // This point is inside the mask's square but about 57 from the centre, so the round corner
    // cuts it off and the touch reaches Group behind.
    EXPECT_EQ(ElementAt({680, 400})->Name(), "Group");
    screen.Get<CanvasGroup>("Group").Hide();
    screen.Get<Canvas>("First").SetEnabled(false);
    EXPECT_EQ(ElementAt({5, 5})->Name(), "Back");
}

TEST(ScreenContent, WhatIsWrongIsNamed) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"Children": [{"Is": "Buton"}]})", "there is no piece \"Buton\""},
        {R"({"Children": [{"Is": "Button", "Name": "Go", "txt": ""}]})", "\"Go\": \"Button\" takes no \"txt\""},
        {R"({"Image": "golden"})", "there is no Image style \"golden\""},
        {R"({"Image": {"Color": "inc"}})", "there is no colour \"inc\""},
        {R"({"Sise": 3})", "Sise: no scene component"},
        {R"({"Children": [3]})", "an element must be an object"}};
    // The screen is built inside the lambda because the matcher has to make the call itself to
    // catch what it throws.
    for (const auto& [text, problem] : cases)
        EXPECT_THAT([text = text] { TestScreen screen(text); },
                    testing::ThrowsMessage<std::exception>(testing::HasSubstr(problem)));
}

TEST(ScreenContent, TheSampleMenuFitsInEveryLanguageOnEveryScreen) {
    TestScreen screen(R"({})");
    const auto menu = GetOrLoadAssetAsync("SampleMenu");
    // The request only starts the load, so it must be finished before the prefab is used.
    FinishLoads();
    menu->Prefab()->Clone(screen.Root.Get());
    for (const char* language : {"French", "English"})
        for (const Vector2Int size : {Vector2Int{2400, 1080}, {1024, 768}}) {
            // The previous language comes back at the end of each pass, so a failed expectation
            // can't leave another language to later tests.
            const Replaced spoken(Localization::TermTable::SetCurrentLanguage,
                                  Localization::TermTable::CurrentLanguage(), language);
            Screen::SetSize(size);
            screen.Run(0.3f);
            // Without this lower bound the overflow check below would also pass on an empty
            // screen.
            EXPECT_GT(VisibleTexts().size(), 8u);
            for (const VisibleText& text : VisibleTexts()) EXPECT_FALSE(text.Overflows) << text.Text;
        }
    EXPECT_FALSE(FindTouchable("Spark"));
    // This depends on the loop's last size, 1024 by 768, which is still in force here.
    EXPECT_FALSE(screen.Get<RectTransform>("GamePage/Scrollbar").Owner().IsActive()) << "all rows fit on a tablet";
    screen.Tap("Cards");
    EXPECT_TRUE(FindTouchable("Spark"));
    EXPECT_FALSE(FindTouchable("English"));
    EXPECT_EQ(screen.Errors(), "");
}

// Opens a whole branch, parents first, so that labels on closed pages are laid out and can be
// measured. It walks a copy of the child list, as activating an object may change the list itself.
static void ShowAll(Object& p_object) {
    p_object.SetActive(true);
    if (auto* group = p_object.Find<CanvasGroup>()) group->SetAlpha(1);
    for (Object* child : std::vector(p_object.Children().begin(), p_object.Children().end())) ShowAll(*child);
}

TEST(ScreenContent, EveryTextOfTheGameFitsInEveryLanguage) {
    TestScreen screen(R"({})");
    for (const auto& [key, entry] : AllCatalogues().All()) {
        const auto asset = entry.Type == "Screen" ? GetOrLoadAssetAsync(key) : nullptr;
        FinishLoads();
        if (!asset || !asset->Prefab()) continue;
        Object& shown = asset->Prefab()->Clone(screen.Root.Get());
        for (const char* language : {"French", "English"}) {
            const Replaced spoken(Localization::TermTable::SetCurrentLanguage,
                                  Localization::TermTable::CurrentLanguage(), language);
            // Done again for each language, since the frames run in between may have hidden parts
            // of the screen.
            ShowAll(shown);
            screen.Run(0.1f);
            for (const Label* label : shown.FindAllBelow<Label>())
                EXPECT_FALSE(label->Overflows()) << key << ": " << label->PlainText();
        }
        // Removed at once, so that the next screen is not measured together with this one.
        shown.DestroyNow();
    }
}

TEST(AssetSlot, DropsWhatIsNoLongerWanted) {
    TestContent content({{"Old", {"Text", "old"}}, {"New", {"Text", "new"}}, {"Gone", {"Text", "gone"}}});
    std::string arrived;
    // Appends rather than assigns, so an unwanted delivery shows up next to the wanted one.
    const auto note = [&](AssetLoad& p_asset) { arrived += *p_asset.GetText(); };
    AssetSlot slot;
    slot.Want("Old", note);
    slot.Want("New", note);
    // This slot is a temporary and dies at the end of the statement, which must cancel its
    // request.
    AssetSlot().Want("Gone", note);
    // A quick worker may have delivered an asset already during Want.
    const bool cameAtOnce = std::exchange(arrived, "").find("new") != std::string::npos;
    FinishLoads();
    RunFrame(0);
    EXPECT_EQ(arrived, cameAtOnce ? "" : "new");
}

}
}
