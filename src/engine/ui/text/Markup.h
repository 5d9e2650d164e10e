// Tags in texts. These have a closing tag: <b>, <i>, <color=#rrggbb[aa]> or the name of a colour, and <size=150%>. <br>
// has none. Between <noparse> and its closing tag nothing is a tag. Everything else is text. Any thread.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Math.h"

namespace Drovix::Engine {

/// Makes a text show as it is, even inside of markup. Needed for everything that a player has written.
std::string EscapeMarkup(std::string_view p_text);

/// Bytes that aren't UTF-8 become the replacement character.
std::u32string DecodeUtf8(std::string_view p_text);
std::string EncodeUtf8(std::u32string_view p_text);

struct LetterStyle {
    std::optional<Color> Tint;
    float Scale = 1;
    bool IsBold = false, IsItalic = false;
    uint32_t Start = 0, End = 0;  ///< the letter's bytes in the source text
};

struct StyledText {
    static StyledText Parse(std::string_view p_text, bool p_readsTags);

    std::u32string Letters;
    std::vector<LetterStyle> Styles;  ///< one for each letter
};

}
