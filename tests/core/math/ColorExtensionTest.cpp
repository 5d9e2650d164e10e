/*
 * Checks how colours are written as text, read back, compared and converted between RGB and hue,
 * lightness and saturation. The functions keep no state, so each test stands alone. Malformed text
 * leads to a fixed colour instead of an exception.
 */
#include "core/math/ColorExtension.h"

#include <gtest/gtest.h>

#include "core/math/ColorPalette.h"

namespace Drovix::ColorExtension {
namespace {

constexpr Color RED{1, 0, 0, 1}, WHITE{1, 1, 1, 1}, BLACK{0, 0, 0, 1};

TEST(ColorExtension, ReadsWhatItHasWritten) {
    EXPECT_EQ(ColorToString({0.5f, 0, 1, 1}), ".50,.00,1.00,1.00");
    // Channels are rounded to two decimals, but values below 0 or above 1 are not clamped.
    EXPECT_EQ(ColorToString({-0.255f, 12.345f, 0.999f, 0.004f}), "-.26,12.35,1.00,.00");
    EXPECT_EQ(ParseColor(".50,.00,1.00,1.00"), (Color{0.5f, 0, 1, 1}));
    EXPECT_EQ(ParseColor(""), Color());
    // Too few channels make the whole text black, even though three of them could be read.
    EXPECT_EQ(ParseColor("1,2,3"), BLACK);
    // The x reads as 0, while the empty part is skipped, so 0.5 becomes the third channel.
    EXPECT_EQ(ParseColor("1, x,,0.5,1"), (Color{1, 0, 0.5f, 1}));
}

TEST(ColorExtension, ReadsTheColoursOfWebPages) {
    const struct {
        const char* Text;
        bool IsColor;
        Color Expected;
    } CASES[] = {
        {"#FF000080", true, {1, 0, 0, 128 / 255.f}},
        {"FF0000", true, RED},
        {"#FFF", false, WHITE},
        {"#FF00G0", false, WHITE},
    };
    for (const auto& row : CASES) {
        Color color;
        EXPECT_EQ(TryGetColorFromHtml(row.Text, color), row.IsColor) << row.Text;
        EXPECT_EQ(color, row.Expected) << row.Text;
    }
}

TEST(ColorExtension, ComparesAsPeopleDo) {
    const auto hue = [](float p_degrees) { return HlsToRgb({p_degrees, 0.5f, 1}); };
    // Two degrees apart still counts as the same hue, three do not.
    EXPECT_TRUE(IsSameHue(hue(9.5f), hue(11.5f)));
    EXPECT_FALSE(IsSameHue(hue(9.5f), hue(12.5f)));
    // Both are pure red and differ only in brightness, which is enough here.
    EXPECT_FALSE(IsSameHsv(RED, {0.5f, 0, 0, 1}));
    EXPECT_TRUE(ContainsColor({BLACK, {0.999f, 0, 0, 1}}, RED));
    const Color dark{0.2f, 0, 0, 1}, grey{0.9f, 0.9f, 0.9f, 1}, bright{0.9f, 0.1f, 0, 1};
    // By plain distance in RGB the dark red, 0.8 away, would beat the grey at about 1.28. The grey
    // has to win nevertheless.
    EXPECT_EQ(FindMostAccurateColor(RED, dark, grey), grey);
    EXPECT_EQ(FindMostAccurateColor(RED, bright, grey), bright);
}

TEST(ColorExtension, GoesToHueLightnessAndSaturationAndBack) {
    // White and black have no hue of their own and must still come back unchanged.
    for (const Color color : {RED, WHITE, BLACK, Color{0.2f, 0.7f, 0.4f, 0.5f}, Color{0.9f, 0.8f, 1, 1}})
        EXPECT_TRUE(Equals(HlsToRgb(RgbToHls(color)), color, 1e-5f)) << ColorToString(color);
    EXPECT_FLOAT_EQ(RgbToHls({0, 1, 1, 1}).H, 180);
}

TEST(ColorPalette, AlwaysHasAColour) {
    // An empty palette answers with black.
    EXPECT_EQ(ColorPalette()[3], BLACK);
    // An index past the end gives the first colour. It does not wrap around, as 7 modulo 3 would
    // lead to white.
    EXPECT_EQ((ColorPalette{{RED, WHITE, BLACK}}[7]), RED);
}

}
}
