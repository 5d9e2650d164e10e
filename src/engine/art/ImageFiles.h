// Pictures from PNG, JPEG and SVG. All of it throws an ArtError for what is broken. Any thread.
#pragma once
#include <string>
#include <string_view>

#include "engine/art/ArtError.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

inline constexpr int32_t MAX_IMAGE_SIDE = 8192;

/// Transparent. For sizes that come from outside.
Pixels BlankImage(int64_t p_width, int64_t p_height);

/// PNG or JPEG, told apart by their first bytes, which may come from anybody.
Pixels DecodeImage(std::string_view p_bytes);

/// A drawing, sharp at any size.
class Svg {
public:
    /// As far as the first bytes tell.
    static bool IsOne(std::string_view p_bytes);
    explicit Svg(std::string p_text);

    /// Its own in pixels, or that of its viewBox.
    Vector2 Size() const { return m_size; }
    /// Stretched to that size, which is held from 1 to MAX_IMAGE_SIDE.
    Pixels Rasterize(int32_t p_width, int32_t p_height) const;

private:
    std::string m_text;
    Vector2 m_size;
};

}
