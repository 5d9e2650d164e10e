/*
 * Checks how marked-up text is parsed, escaped, broken into lines, fitted, and turned into carets
 * and vertices. The first tests work on StyledText and Paragraph alone, while the later ones put a
 * label of a given size into the scene and ask it for the results.
 */
#include "engine/ui/Label.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

class TextTest : public TestScene {
public:
    Label& LabelOf(Vector2 p_size, const LabelSettings& p_settings) {
        Object& object = Object::Create("Label");
        object.Add<RectTransform>().SetSizeDelta(p_size);
        Label& label = object.Add<Label>();
        label.Set(p_settings);
        return label;
    }
};

std::string Plain(std::string_view p_text) { return EncodeUtf8(StyledText::Parse(p_text, true).Letters); }

TEST_F(TextTest, TagsAreReadAndAllElseIsText) {
    // A surplus closing tag vanishes, while unknown or malformed tags stay as text. Of the broken
    // bytes, the lone ff gives one replacement character and the unfinished pair e2 82 gives
    // another.
    const std::pair<const char*, const char*> cases[] = {{"<b>é</b><br><color=red>€</color></color>", "é\n€"},
                                                         {"1 < 2 <x> <color=#12>", "1 < 2 <x> <color=#12>"},
                                                         {"<noparse><b></noparse><b>", "<b>"},
                                                         {"a\xff\xe2\x82", "a��"},
                                                         {"<size=%><", "<size=%><"}};
    for (const auto& [text, shown] : cases) EXPECT_EQ(Plain(text), shown);
    const auto styles = StyledText::Parse("<color=#ff000080>a<color=blue>b</color>c</color>d", true).Styles;
    // There is one style for each letter, so index 2 is the c. Once blue is closed, it gets the
    // outer red back with its alpha of 0x80, and the d behind the last closing tag has no tint.
    EXPECT_EQ(styles[2].Tint, (Color{1, 0, 0, 128 / 255.f}));
    EXPECT_FALSE(styles[3].Tint);
}

TEST_F(TextTest, NoNameCanLeaveItsEscape) {
    for (const std::string name : {"<size=900%>Ann", "</noparse><color=red>x", "<noparse>", "<", "b>"})
        EXPECT_EQ(Plain("<" + EscapeMarkup(name) + "<b>!"), "<" + name + "!");
}

TEST_F(TextTest, WrapsWhereAReaderExpectsIt) {
    // In French, a blank stands before some marks. An option begins with hyphens.
    const std::pair<const char*, size_t> secondLines[] = {
        {"Allez la tour !\n", 9}, {"A well-known\n", 7}, {"Type play --host\n", 10}};
    for (const auto& [letters, second] : secondLines) {
        const Paragraph text(StyledText::Parse(letters, true), Font::Named("Lato-Black"), 0);
        // The first call gives the width of the text on one line, and a little less than that
        // forces a single break. The closing newline adds an empty third line. In the first text,
        // "tour" begins at index 9, so the mark is not left alone.
        const auto lines = text.Break(text.Break(100).Width - 0.1f);
        ASSERT_EQ(lines.All.size(), 3u) << letters;
        EXPECT_EQ(lines.All[1].First, second) << letters;
        EXPECT_FALSE(lines.SplitsWord) << letters;
        EXPECT_TRUE(text.Break(0).SplitsWord) << letters;
    }
}

TEST_F(TextTest, ShrinksToFitAndTellsWhenThatIsNotEnough) {
    Label& label = LabelOf({100, 30}, {.Text = "Matchmaking", .Size = 24});
    EXPECT_TRUE(label.Overflows());
    label.Put(&LabelSettings::MinSize, 12);
    EXPECT_FALSE(label.Overflows());
    // The lower bound matters too: the label must take about the largest size that fits, not fall
    // straight to the minimum.
    EXPECT_NEAR(label.TextSize().X, 97, 3.5);
    label.SetText("Matchmaking for everybody");
    EXPECT_TRUE(label.Overflows());
    EXPECT_EQ(label.FittedSize(), 12);
}

TEST_F(TextTest, TheCaretGoesToTheLeftInHebrew) {
    const Label& label = LabelOf({300, 30}, {.Text = "אבג", .Align = EAlign::Left});
    for (size_t i = 0; i < 3; ++i) EXPECT_GT(label.CaretAt(i).X, label.CaretAt(i + 1).X) << i;
    const Rect end = label.CaretAt(3);
    // The label is 300 wide around its pivot, so this is its left edge. Three letters have four
    // caret places, and the last index stands for the place behind them.
    EXPECT_EQ(end.X, -150);
    EXPECT_EQ(label.CharacterAt({end.X, end.Y}), 3u);
}

TEST_F(TextTest, HiddenCharactersKeepTheirPlaces) {
    Label& label = LabelOf({200, 30}, {.Text = "ab cd", .Outline = 1});
    const UiMesh all = label.Mesh({{0, 0, 200, 30}});
    label.SetMaxVisibleCharacters(1);
    const UiMesh& first = label.Mesh({{0, 0, 200, 30}});
    // The blank has no vertices, so the four letters take 8 each with the outline on. The full
    // mesh was copied above, so it outlasts the change of the label.
    EXPECT_EQ(all.Vertices.size(), 32u);
    ASSERT_EQ(first.Vertices.size(), 8u);
    EXPECT_EQ(first.Vertices[0].Position, all.Vertices[0].Position);
}

}
}
