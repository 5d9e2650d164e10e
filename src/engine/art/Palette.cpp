/*
 * Turns the name of a palette colour, or a text such as "#93c94a", into a Color.
 */
#include "engine/art/Palette.h"

#include <charconv>

#include "engine/art/ArtError.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

Color Palette::operator[](const std::string& p_color) const {
    const auto named = Colors.find(p_color);
    const std::string& text = named == Colors.end() ? p_color : named->second;
    uint32_t value = 0;
    // The size is checked first, so that &text[7] exists. The digits must then fill the text to
    // its end.
    if (text.size() != 7 || text[0] != '#' || std::from_chars(&text[1], &text[7], value, 16).ptr != &text[7])
        throw ArtError("\"" + text + "\" is no colour: write #rrggbb or a name of the palette");
    return Rgb(value);
}

}
