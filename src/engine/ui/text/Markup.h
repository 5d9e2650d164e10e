// Tags in texts: <b>, <i>, <color=#rrggbb[aa]> or a name, <size=150%>, each with its closing tag; <br>; and <noparse>,
// up to whose end nothing is a tag. What is no such tag is text. Any thread.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Math.h"

namespace Drovix::Engine {

/// A text that shows as it is, also inside of markup: for everything that a player has written.
std::string EscapeMarkup(std::string_view p_text);

/// Bytes that are no UTF-8 become the replacement character.
std::u32string DecodeUtf8(std::string_view p_text);
std::string EncodeUtf8(std::u32string_view p_text);

struct LetterStyle {
    std::optional<Color> Tint;
    float Scale = 1;
    bool IsBold = false, IsItalic = false;
    uint32_t Start = 0, End = 0;  ///< the bytes of the source that it comes from
};

struct StyledText {
    static StyledText Parse(std::string_view p_text, bool p_readsTags);

    std::u32string Letters;
    std::vector<LetterStyle> Styles;  ///< one for each
};

}
