/*
 * Reads UTF-8, with or without tags, into letters and a style for each, and writes letters back as
 * UTF-8. Parse walks over the bytes: TakeLetter takes the next letter, while OpenTags reads a
 * possible tag and remembers what is open for the letters that follow. What isn't a valid tag
 * stays in the text, so there is no failure to report.
 */
#include "engine/ui/text/Markup.h"

#include <charconv>

#include "engine/render/Pixels.h"

namespace Drovix::Engine {
namespace {

constexpr char32_t REPLACEMENT = 0xfffd;
constexpr std::string_view END_OF_PLAIN = "</noparse>";
constexpr size_t LONGEST_TAG = 24;

// Needs p_at below the size of the text. It moves on by at least one byte, so the callers' loops
// end.
char32_t TakeLetter(std::string_view p_text, size_t& p_at) {
    const auto first = static_cast<uint8_t>(p_text[p_at++]);
    // The leading ones of the first byte tell the length: 0xc3 0xa9 has two, and 3 << 6 | 0x29 is
    // 0xe9. A single one marks a byte from the middle of a letter.
    const int length = std::countl_one(first);
    if (length == 0) return first;
    if (length == 1 || length > 4) return REPLACEMENT;
    char32_t letter = first & (0x7f >> length);
    for (int i = 1; i < length; ++i) {
        // The byte that doesn't fit isn't consumed, since it may begin the next letter.
        if (p_at == p_text.size() || (p_text[p_at] & 0xc0) != 0x80) return REPLACEMENT;
        letter = letter << 6 | (p_text[p_at++] & 0x3f);
    }
    constexpr char32_t LEAST[] = {0, 0, 0x80, 0x800, 0x10000};
    // Refuses letters written with more bytes than needed, values past the end of Unicode, and the
    // surrogates 0xd800 to 0xdfff.
    return letter < LEAST[length] || letter > 0x10ffff || (letter >> 11) == 0x1b ? REPLACEMENT : letter;
}

std::optional<Color> ColorOf(std::string_view p_value) {
    constexpr std::pair<std::string_view, uint32_t> NAMES[] = {
        {"white", 0xffffff}, {"black", 0x1c2040},  {"grey", 0xa3a3b8},   {"red", 0xff4f56},   {"green", 0xa4f25c},
        {"blue", 0x5cbcff},  {"yellow", 0xffd84d}, {"orange", 0xff8a1f}, {"purple", 0xc58cff}};
    if (p_value.size() > 2 && p_value.front() == '"' && p_value.back() == '"')
        p_value = p_value.substr(1, p_value.size() - 2);
    for (const auto& [name, hex] : NAMES)
        if (name == p_value) return Rgb(hex);
    uint32_t hex = 0;
    const char* end = p_value.data() + p_value.size();
    if ((p_value.size() != 7 && p_value.size() != 9) || p_value[0] != '#' ||
        std::from_chars(p_value.data() + 1, end, hex, 16).ptr != end)
        return std::nullopt;
    // With eight digits, the last two are the alpha: #ff000080 gives ff0000 and 128 / 255.
    Color color = Rgb(p_value.size() == 7 ? hex : hex >> 8);
    if (p_value.size() == 9) color.A = static_cast<float>(hex & 255) / 255;
    return color;
}

// Colours and sizes nest: closing one brings back the one around it. Bold and italic are switches,
// so one closing tag ends them however often they were opened.
struct OpenTags {
    /// Returns false when the text is no tag.
    bool Read(std::string_view p_tag) {
        // A closing tag with nothing to close still counts as a tag, and so vanishes from the
        // text.
        const auto close = [](auto& p_stack) { return p_stack.empty() || (p_stack.pop_back(), true); };
        if (p_tag == "b" || p_tag == "/b") return IsBold = p_tag == "b", true;
        if (p_tag == "i" || p_tag == "/i") return IsItalic = p_tag == "i", true;
        if (p_tag == "noparse") return IsPlain = true;
        if (p_tag == "/color") return close(Colors);
        if (p_tag == "/size") return close(Scales);
        if (const auto color = p_tag.starts_with("color=") ? ColorOf(p_tag.substr(6)) : std::nullopt)
            return Colors.push_back(*color), true;
        // Stays 0 when the number is missing or too large for the type, and the tag is then
        // refused.
        unsigned percent = 0;
        if (!p_tag.starts_with("size=") || !p_tag.ends_with('%') ||
            std::from_chars(p_tag.data() + 5, &p_tag.back(), percent).ptr != &p_tag.back() || percent == 0)
            return false;
        Scales.push_back(Clamp(static_cast<float>(percent) / 100, 0.1f, 10));
        return true;
    }

    std::vector<Color> Colors;
    std::vector<float> Scales;
    bool IsBold = false, IsItalic = false, IsPlain = false;
};

}

std::string EscapeMarkup(std::string_view p_text) {
    std::string escaped;
    for (const char letter : p_text) {
        // Both brackets are escaped: the rest of a tag may stand before or behind this text.
        if (letter == '<' || letter == '>')
            escaped.append("<noparse>").append(1, letter).append(END_OF_PLAIN);
        else
            escaped += letter;
    }
    return escaped;
}

std::u32string DecodeUtf8(std::string_view p_text) {
    std::u32string letters;
    for (size_t at = 0; at < p_text.size();) letters += TakeLetter(p_text, at);
    return letters;
}

std::string EncodeUtf8(std::u32string_view p_text) {
    std::string text;
    for (const char32_t letter : p_text) {
        const int more = letter < 0x80 ? 0 : letter < 0x800 ? 1 : letter < 0x10000 ? 2 : 3;
        // The cast keeps the low byte of the mask: 0xff80 >> 1 is 0x7fc0, which leaves 0xc0. So
        // 0xe9 becomes 0xc0 | 3, then 0x80 | 0x29.
        text += static_cast<char>((more == 0 ? 0 : 0xff80 >> more) | letter >> (6 * more));
        for (int i = more - 1; i >= 0; --i) text += static_cast<char>(0x80 | (letter >> (6 * i) & 0x3f));
    }
    return text;
}

StyledText StyledText::Parse(std::string_view p_text, bool p_readsTags) {
    StyledText text;
    OpenTags open;
    for (size_t at = 0; at < p_text.size();) {
        const size_t start = at;
        char32_t letter = TakeLetter(p_text, at);
        if (letter == '<' && open.IsPlain && p_text.substr(start).starts_with(END_OF_PLAIN)) {
            open.IsPlain = false;
            at = start + END_OF_PLAIN.size();
            continue;
        }
        const bool mayBeTag = letter == '<' && p_readsTags && !open.IsPlain;
        // The closing bracket must be among the next 24 bytes, so a text full of opening ones
        // isn't searched to its end for each.
        if (const size_t length = mayBeTag ? p_text.substr(at, LONGEST_TAG).find('>') : p_text.npos;
            length != p_text.npos) {
            const std::string_view tag = p_text.substr(at, length);
            const bool isRead = open.Read(tag);
            // A line break becomes a letter whose Start and End span the whole tag; the other tags
            // leave no letter behind.
            if (isRead || tag == "br") at += length + 1;
            if (isRead) continue;
            if (tag == "br") letter = '\n';
        }
        text.Letters += letter < ' ' && letter != '\n' ? U' ' : letter;
        text.Styles.push_back({open.Colors.empty() ? std::nullopt : std::optional(open.Colors.back()),
                               open.Scales.empty() ? 1 : open.Scales.back(), open.IsBold, open.IsItalic,
                               static_cast<uint32_t>(start), static_cast<uint32_t>(at)});
    }
    return text;
}

}
