// Reads pictures from PNG, JPEG and SVG. All functions throw an ArtError when the file is broken. Any thread.
#pragma once
#include <string>
#include <string_view>

#include "engine/art/ArtError.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

inline constexpr int32_t MAX_IMAGE_SIDE = 8192;

/// Makes a transparent picture. It checks the size, which may come from outside.
Pixels BlankImage(int64_t p_width, int64_t p_height);

/// Reads PNG or JPEG, and finds out which by the first bytes. The bytes may come from anybody.
Pixels DecodeImage(std::string_view p_bytes);

/// An SVG drawing, which is sharp at any size.
class Svg {
public:
    /// True when the first bytes look like an SVG file.
    static bool IsOne(std::string_view p_bytes);
    explicit Svg(std::string p_text);

    /// The drawing's own size in pixels, or the size of its viewBox.
    Vector2 Size() const { return m_size; }
    /// Draws it stretched to this size, which is limited to 1 to MAX_IMAGE_SIDE.
    Pixels Rasterize(int32_t p_width, int32_t p_height) const;

private:
    std::string m_text;
    Vector2 m_size;
};

}
