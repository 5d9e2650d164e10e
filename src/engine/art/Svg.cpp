#include "engine/art/ImageFiles.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <bit>
#include <memory>

namespace Drovix::Engine {
namespace {

using SvgHandle = std::unique_ptr<RsvgHandle, decltype(&g_object_unref)>;

/// Without a base address, the library follows no link to another file.
SvgHandle Parse(const std::string& p_svg) {
    GError* error = nullptr;
    SvgHandle svg(rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(p_svg.data()), p_svg.size(), &error),
                  g_object_unref);
    if (svg) return svg;
    std::string message = error ? error->message : "is no SVG";
    g_clear_error(&error);
    while (message.ends_with('\n')) message.pop_back();
    throw ArtError(message);
}

Vector2 SizeOf(RsvgHandle* p_svg) {
    double width = 0, height = 0;
    if (!rsvg_handle_get_intrinsic_size_in_pixels(p_svg, &width, &height)) {
        RsvgRectangle box{};
        rsvg_handle_get_intrinsic_dimensions(p_svg, nullptr, nullptr, nullptr, nullptr, nullptr, &box);
        width = box.width;
        height = box.height;
    }
    if (!(width > 0 && height > 0)) throw ArtError("svg: has no size: give it a viewBox");
    return {static_cast<float>(std::min<double>(width, MAX_IMAGE_SIDE)),
            static_cast<float>(std::min<double>(height, MAX_IMAGE_SIDE))};
}

/// Cairo's pixels are premultiplied words of alpha, red, green and blue.
Color32 FromCairo(Color32 p_bytes) {
    const auto word = std::bit_cast<uint32_t>(p_bytes);
    const uint32_t alpha = word >> 24;
    const auto channel = [&](int p_shift) {
        return static_cast<uint8_t>(alpha ? ((word >> p_shift & 255) * 255 + alpha / 2) / alpha : 0);
    };
    return {channel(16), channel(8), channel(0), static_cast<uint8_t>(alpha)};
}

}

bool Svg::IsOne(std::string_view p_bytes) {
    const size_t start = p_bytes.find_first_not_of(" \t\r\n\xef\xbb\xbf");
    return start != p_bytes.npos && p_bytes[start] == '<';
}

Svg::Svg(std::string p_text) : m_text(std::move(p_text)), m_size(SizeOf(Parse(m_text).get())) {}

Pixels Svg::Rasterize(int32_t p_width, int32_t p_height) const {
    Pixels image(std::clamp(p_width, 1, MAX_IMAGE_SIDE), std::clamp(p_height, 1, MAX_IMAGE_SIDE));
    // The text is parsed again each time, because a handle belongs to one thread.
    const SvgHandle svg = Parse(m_text);
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(image.Values.data()), CAIRO_FORMAT_ARGB32,
                                            image.Width, image.Height, 4 * image.Width);
    cairo_t* cairo = cairo_create(surface);
    cairo_scale(cairo, image.Width / m_size.X, image.Height / m_size.Y);
    const RsvgRectangle viewport{0, 0, m_size.X, m_size.Y};
    const bool isDrawn = rsvg_handle_render_document(svg.get(), cairo, &viewport, nullptr);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
    Demand(isDrawn, "svg: can't be drawn");
    std::ranges::transform(image.Values, image.Values.begin(), FromCairo);
    return image;
}

}

/// A drawing with text starts Fontconfig. It refers to its settings by offsets, which the leak checker can't follow.
/// Mesa's software driver, which newer versions call libgallium, loses a few hundred bytes in some runs. When SDL finds
/// no D-Bus session, libdbus loses a kilobyte.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig.so\nleak:swrast_dri.so\nleak:libgallium\nleak:libdbus-1.so\n";
}
// The thread checker sees no locks of libraries that were built without it.
extern "C" const char* __tsan_default_suppressions() { return "race:libglib-2.0.so\nrace:librsvg-2.so\n"; }
