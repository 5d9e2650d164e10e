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

/// ".50,.00,1.00,1.00": what two decimals can't tell apart is one colour. A point, whatever the device's language.
std::string ColorToString(Color p_color);
/// All zero for an empty text, opaque black for one that isn't four numbers.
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
bool ContainsColor(const std::vector<Color>& p_colors, Color p_color);  ///< by their texts
/// Less than 3 degrees apart; 359 and 1 are not.
bool IsSameHue(Color p_left, Color p_right);
bool ContainsHue(const std::vector<Color>& p_colors, Color p_color);
bool IsSameHsv(Color p_left, Color p_right);
/// The one whose brightness is nearer to that of the base, or, when there is little between them, whose saturation is.
Color FindMostAccurateColor(Color p_base, Color p_left, Color p_right);

HlsColor RgbToHls(Color p_color);
Color HlsToRgb(HlsColor p_color);

}

}
