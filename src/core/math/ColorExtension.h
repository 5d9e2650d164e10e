// Colours as texts, compared as people see them, and by hue, lightness and saturation.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/Math.h"

namespace Drovix {

struct HlsColor {
    float H = 0;  ///< degrees, below 360
    float L = 0;
    float S = 0;
    float A = 1;
};

namespace ColorExtension {

/// A text such as ".50,.00,1.00,1.00". Colours that differ only after two decimals give the same text. The decimal
/// point doesn't depend on the device's language.
std::string ColorToString(Color p_color);
/// All zero for an empty text. Opaque black for a text that isn't four numbers.
Color ParseColor(std::string_view p_text);
/// "#RRGGBB" or "#RRGGBBAA", also without "#". False, and opaque white, for anything else.
bool TryGetColorFromHtml(std::string_view p_text, Color& p_color);
Color GetColorFromHTML(std::string_view p_text);

constexpr Color SetR(Color p_color, float p_r) { return {p_r, p_color.G, p_color.B, p_color.A}; }
constexpr Color SetG(Color p_color, float p_g) { return {p_color.R, p_g, p_color.B, p_color.A}; }
constexpr Color SetB(Color p_color, float p_b) { return {p_color.R, p_color.G, p_b, p_color.A}; }
constexpr Color SetA(Color p_color, float p_a) { return {p_color.R, p_color.G, p_color.B, p_a}; }
constexpr Color GetColorShade(Color p_color) {
    return {p_color.R * 0.75f, p_color.G * 0.75f, p_color.B * 0.75f, p_color.A};
}
constexpr float GetLuminance(Color p_color) { return 0.299f * p_color.R + 0.587f * p_color.G + 0.114f * p_color.B; }
Color Random();

/// No channel differs by more than the tolerance.
bool Equals(Color p_this, Color p_other, float p_tolerance);
bool ContainsColor(const std::vector<Color>& p_colors, Color p_color);  ///< compares their texts
/// True when the hues differ by less than 3 degrees. It doesn't see that 359 and 1 are near each other.
bool IsSameHue(Color p_left, Color p_right);
bool ContainsHue(const std::vector<Color>& p_colors, Color p_color);
bool IsSameHsv(Color p_left, Color p_right);
/// Returns the colour whose brightness is nearer to the brightness of the base. If both are almost equally near, the
/// saturation decides.
Color FindMostAccurateColor(Color p_base, Color p_left, Color p_right);

HlsColor RgbToHls(Color p_color);
Color HlsToRgb(HlsColor p_color);

}

}
