// Pictures in memory. Any thread.
#pragma once
#include <cstdint>
#include <filesystem>
#include <vector>

#include "engine/Math.h"

namespace Drovix::Engine {

inline constexpr Color WHITE{1, 1, 1, 1};

/// Takes 0xc4e2f5, and gives an opaque colour.
constexpr Color Rgb(uint32_t p_hex) {
    const auto channel = [&](int p_shift) { return static_cast<float>(p_hex >> p_shift & 255) / 255; };
    return {channel(16), channel(8), channel(0), 1};
}
constexpr Color Mix(Color p_from, Color p_to, float p_fraction) {
    return {Lerp(p_from.R, p_to.R, p_fraction), Lerp(p_from.G, p_to.G, p_fraction), Lerp(p_from.B, p_to.B, p_fraction),
            Lerp(p_from.A, p_to.A, p_fraction)};
}
constexpr Color Multiply(Color p_left, Color p_right) {
    return {p_left.R * p_right.R, p_left.G * p_right.G, p_left.B * p_right.B, p_left.A * p_right.A};
}

/// Turns 0 to 1 into 0 to 255.
constexpr uint8_t ToByte(float p_share) { return p_share > 0 ? static_cast<uint8_t>(Lerp(0, 255, p_share) + 0.5f) : 0; }

/// Like all colours, it has the display's gamma and isn't multiplied by its alpha.
struct Color32 {
    uint8_t R = 255, G = 255, B = 255, A = 255;

    static constexpr Color32 From(Color p_color) {
        return {ToByte(p_color.R), ToByte(p_color.G), ToByte(p_color.B), ToByte(p_color.A)};
    }
    constexpr Color ToColor() const { return {R / 255.f, G / 255.f, B / 255.f, A / 255.f}; }
    friend constexpr bool operator==(Color32, Color32) = default;
};

/// Row after row, the top row first, as in files.
struct Pixels {
    int32_t Width = 0;
    int32_t Height = 0;
    std::vector<Color32> Values;

    Pixels() = default;
    Pixels(int32_t p_width, int32_t p_height, Color32 p_fill = {0, 0, 0, 0})
        : Width(p_width), Height(p_height), Values(static_cast<size_t>(p_width) * p_height, p_fill) {}

    Color32& At(int32_t p_x, int32_t p_row) { return Values[static_cast<size_t>(p_row) * Width + p_x]; }
    Color32 At(int32_t p_x, int32_t p_row) const { return Values[static_cast<size_t>(p_row) * Width + p_x]; }
    /// Copies a picture into this one. Parts that would lie outside are left out.
    void Paste(const Pixels& p_other, int32_t p_x, int32_t p_row);
};

/// Makes the bytes of a PNG file. Throws for a picture without pixels.
std::vector<uint8_t> EncodePng(const Pixels& p_pixels);
/// Writes a PNG file, and makes its folder. Throws when the file can't be written.
void SavePng(const Pixels& p_pixels, const std::filesystem::path& p_file);

}
