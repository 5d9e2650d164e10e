/*
 * Turns colours into texts and back, converts them between colour models, and compares them by
 * channel, text, hue or brightness. The hue comparisons go through ToHsv, which takes its hue from
 * RgbToHls, so a change there also moves the results of IsSameHue, ContainsHue and IsSameHsv.
 */
#include "core/math/ColorExtension.h"

#include <algorithm>
#include <cmath>

#include "core/base/Format.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"

namespace Drovix::ColorExtension {

// --- Texts

static std::string ChannelToString(float p_value) {
    // Working in whole hundredths keeps the decimal point independent of the locale: 0.5 gives 50
    // and ".50", 1 gives 100 and "1.00". The sign is written separately, because the whole part of
    // -0.25 is 0 and would lose it.
    const auto hundredths = ToInteger<int64_t>(std::round(p_value * 100));
    const int64_t whole = std::abs(hundredths / 100);
    return (hundredths < 0 ? "-" : "") + (whole ? std::to_string(whole) : "") +
           Format(".%02d", static_cast<int>(std::abs(hundredths % 100)));
}

std::string ColorToString(Color p_color) {
    return ChannelToString(p_color.R) + "," + ChannelToString(p_color.G) + "," + ChannelToString(p_color.B) + "," +
           ChannelToString(p_color.A);
}

Color ParseColor(std::string_view p_text) {
    if (p_text.empty()) return {};
    std::vector<float> channels;
    while (!p_text.empty()) {
        const std::string_view part = p_text.substr(0, p_text.find(','));
        // The last part has no comma after it, so the length is limited to what is left; removing
        // more than that is undefined.
        p_text.remove_prefix(std::min(part.size() + 1, p_text.size()));
        // Empty parts are skipped and don't count as channels. A part that can't be read counts as
        // a channel of 0.
        if (!part.empty()) channels.push_back(ParseNumber<float>(part).value_or(0));
    }
    if (channels.size() != 4) return {0, 0, 0, 1};
    return {channels[0], channels[1], channels[2], channels[3]};
}

bool TryGetColorFromHtml(std::string_view p_text, Color& p_color) {
    // Set before any check, so that each early return leaves white. GetColorFromHTML ignores the
    // result and relies on this.
    p_color = {1, 1, 1, 1};
    if (p_text.starts_with('#')) p_text.remove_prefix(1);
    if (p_text.size() != 6 && p_text.size() != 8) return false;
    // With six digits the loop fills three channels, and alpha keeps its 1.
    float channels[4] = {1, 1, 1, 1};
    for (size_t i = 0; i < p_text.size(); i += 2) {
        const auto value = ParseNumber<uint8_t>(p_text.substr(i, 2), 16);
        if (!value) return false;
        channels[i / 2] = static_cast<float>(*value) / 255;
    }
    p_color = {channels[0], channels[1], channels[2], channels[3]};
    return true;
}

Color GetColorFromHTML(std::string_view p_text) {
    Color color;
    TryGetColorFromHtml(p_text, color);
    return color;
}

Color Random() { return {Random::Float(0, 1), Random::Float(0, 1), Random::Float(0, 1), 1}; }

// --- Comparisons

namespace {

struct Hsv {
    float H = 0, S = 0, V = 0;  ///< 0 to 1
};

Hsv ToHsv(Color p_color) {
    const float max = std::max({p_color.R, p_color.G, p_color.B});
    const float min = std::min({p_color.R, p_color.G, p_color.B});
    // Black has a maximum of 0, which must not become the divisor.
    const float saturation = max == 0 ? 0 : (max - min) / max;
    return {RgbToHls(p_color).H / 360, saturation, max};
}

int DegreesOf(float p_hue) { return ToInteger<int>(std::ceil(360 * p_hue)); }

/// The difference of two values from 0 to 1, scaled to 360 like hues.
int DistanceOf(float p_left, float p_right) {
    return std::abs(ToInteger<int>(std::ceil(360 * p_left - 360 * p_right)));
}

}

bool Equals(Color p_this, Color p_other, float p_tolerance) {
    const auto isNear = [=](float p_left, float p_right) {
        return p_right >= p_left - p_tolerance && p_right <= p_left + p_tolerance;
    };
    return isNear(p_this.R, p_other.R) && isNear(p_this.G, p_other.G) && isNear(p_this.B, p_other.B) &&
           isNear(p_this.A, p_other.A);
}

bool ContainsColor(const std::vector<Color>& p_colors, Color p_color) {
    return std::ranges::find(p_colors, ColorToString(p_color), ColorToString) != p_colors.end();
}

bool IsSameHue(Color p_left, Color p_right) {
    // Both hues are rounded up to whole degrees first: 10.5 and 13.4 become 11 and 14 and count as
    // different. Greys have hue 0 and so match reds near 0.
    return std::abs(DegreesOf(ToHsv(p_left).H) - DegreesOf(ToHsv(p_right).H)) < 3;
}

bool ContainsHue(const std::vector<Color>& p_colors, Color p_color) {
    return std::ranges::any_of(p_colors, [=](Color p_other) { return IsSameHue(p_other, p_color); });
}

bool IsSameHsv(Color p_left, Color p_right) {
    const Hsv left = ToHsv(p_left), right = ToHsv(p_right);
    // Saturation and brightness count together as a distance: 0.2 apart in both gives about 0.28
    // and still matches.
    return IsSameHue(p_left, p_right) && std::hypot(right.S - left.S, right.V - left.V) < 0.3f;
}

Color FindMostAccurateColor(Color p_base, Color p_left, Color p_right) {
    const Hsv base = ToHsv(p_base), left = ToHsv(p_left), right = ToHsv(p_right);
    const int leftValue = DistanceOf(base.V, left.V), rightValue = DistanceOf(base.V, right.V);
    // On the scale of 360, 18 is a twentieth of the full range. With a base brightness of 0.5,
    // candidates at 0.6 and 0.9 are about 36 and 144 away, so the first wins without a look at
    // saturation. When the saturations are equally far too, the right one is returned.
    if (std::abs(leftValue - rightValue) > 18) return leftValue < rightValue ? p_left : p_right;
    return DistanceOf(base.S, left.S) < DistanceOf(base.S, right.S) ? p_left : p_right;
}

// --- Hue, lightness, saturation

HlsColor RgbToHls(Color p_color) {
    const auto [r, g, b, a] = p_color;
    const float max = std::max({r, g, b}), min = std::min({r, g, b});
    const float range = max - min;
    HlsColor result{.L = (max + min) / 2, .A = a};
    // A grey has no hue, and its range would be a divisor near 0 below. Hue and saturation stay 0.
    if (range < 0.00001f) return result;
    // The divisor is the widest range possible at this lightness, so a saturation of 1 means fully
    // saturated.
    result.S = range / (result.L <= 0.5f ? max + min : 2 - max - min);
    const float red = (max - r) / range, green = (max - g) / range, blue = (max - b) / range;
    // Each of the three is 0 for the strongest channel and 1 for the weakest. For (1, 0.5, 0) they
    // are 0, 0.5 and 1, so the hue is 60 * (1 - 0.5) = 30. With more blue than green, a red gives
    // a negative hue, which the next line wraps.
    result.H = 60 * (r == max ? blue - green : g == max ? 2 + red - blue : 4 + green - red);
    if (result.H < 0) result.H += 360;
    return result;
}

// One channel around the colour circle: it rises for 60 degrees, stays high for 120, falls for 60
// and stays low for the rest. The hue is wrapped only once, which is enough for hues from 0 to 360
// shifted by 120.
static float ChannelOf(float p_low, float p_high, float p_hue) {
    if (p_hue > 360) p_hue -= 360;
    if (p_hue < 0) p_hue += 360;
    if (p_hue < 60) return p_low + (p_high - p_low) * p_hue / 60;
    if (p_hue < 180) return p_high;
    if (p_hue < 240) return p_low + (p_high - p_low) * (240 - p_hue) / 60;
    return p_low;
}

Color HlsToRgb(HlsColor p_color) {
    const auto [h, l, s, a] = p_color;
    const float high = l <= 0.5f ? l * (1 + s) : l + s - l * s;
    const float low = 2 * l - high;
    // The channels share one curve, a third of the circle apart. Hue 30, lightness 0.5 and
    // saturation 1 give high 1 and low 0; red reads at 150, green at 30 and blue at 270, which
    // makes (1, 0.5, 0).
    return {ChannelOf(low, high, h + 120), ChannelOf(low, high, h), ChannelOf(low, high, h - 120), a};
}

}
