/*
 * Lays out styled text, measured in em. The constructor shapes it once and makes the advances
 * final; Break then finds the lines for a width without changing the paragraph, and Shortened
 * builds a new one that ends in an ellipsis. Glyphs refer to letters by index, so Text and Glyphs
 * must stay in step.
 */
#include "engine/ui/text/Paragraph.h"

#include <algorithm>

namespace Drovix::Engine {

Paragraph::Paragraph(StyledText p_text, Font& p_font, float p_letterSpacing)
    : Text(std::move(p_text)), m_font(&p_font), m_letterSpacing(p_letterSpacing) {
    const std::u32string& letters = Text.Letters;
    // The text is shaped word by word, since each word has its own script and direction.
    for (size_t first = 0, end = 0; first < letters.size(); first = end) {
        // A blank at first would give an empty piece; the + 1 makes it a piece of its own. "ab cd"
        // gives 0 to 2, 2 to 3 and 3 to 5.
        end = std::max(std::min(letters.find_first_of(U" \n", first), letters.size()), first + 1);
        p_font.Shape(letters, first, end, Glyphs);
    }
    for (ShapedGlyph& glyph : Glyphs) {
        const LetterStyle& style = Text.Styles[glyph.Letter];
        if (letters[glyph.Letter] == '\n') glyph.Advance = 0;
        // Glyphs without an advance, such as marks on another letter, get no spacing either.
        if (glyph.Advance > 0)
            glyph.Advance = (glyph.Advance + p_letterSpacing + (style.IsBold ? 0.03f : 0)) * style.Scale;
    }
}

Paragraph::Lines Paragraph::Break(float p_width) const {
    Lines lines;
    const auto letterOf = [&](size_t p_glyph) { return Text.Letters[Glyphs[p_glyph].Letter]; };
    const auto isBlank = [&](size_t p_glyph) { return letterOf(p_glyph) == ' ' || letterOf(p_glyph) == '\n'; };
    // In French, a blank stands before these signs, and still they belong to the word before.
    const auto clings = [&](size_t p_glyph) {
        return std::u32string_view(U"!?:;»%").find(letterOf(p_glyph)) != std::u32string_view::npos;
    };
    // A word such as "--host" begins with hyphens, and nobody could type what a line end has split there.
    const auto endsPart = [&](size_t p_glyph) {
        return letterOf(p_glyph) == '-' && p_glyph > 0 && !isBlank(p_glyph - 1) && letterOf(p_glyph - 1) != '-';
    };
    for (size_t first = 0;;) {
        // chance is the last place where the line may end; while it equals first there is none,
        // and the word itself is cut. With advances of 0.5 and a width of 1.2, "aa bb" overflows
        // at glyph 3, which is also the chance, so the line is 0 to 3.
        size_t end = first, chance = first;
        for (float pen = 0; end < Glyphs.size() && (end == first || letterOf(end - 1) != '\n'); ++end) {
            if (end > first && !isBlank(end) && !clings(end) && (isBlank(end - 1) || endsPart(end - 1)))
                chance = end;
            pen += Glyphs[end].Advance;
            // Blanks may hang over the edge, and the first glyph is taken even when it is too
            // wide, so that the loop moves on.
            if (pen <= p_width + 1e-3f || isBlank(end) || end == first) continue;
            lines.SplitsWord |= chance == first;
            if (chance > first) end = chance;
            break;
        }
        // An empty line gets the scale 1, so that it still has a height.
        Line line{first, end, 0, first == end ? 1.0f : 0};
        float pen = 0;
        for (size_t i = first; i < end; ++i) {
            pen += Glyphs[i].Advance;
            if (!isBlank(i)) line.Width = pen;
            line.Scale = std::max(line.Scale, Text.Styles[Glyphs[i].Letter].Scale);
        }
        lines.All.push_back(line);
        lines.Width = std::max(lines.Width, line.Width);
        lines.Height += line.Scale;
        // A text that ends in a line break gets one more, empty line; an empty text has one line.
        if (end == Glyphs.size() && (end == first || letterOf(end - 1) != '\n')) return lines;
        first = end;
    }
}

Paragraph Paragraph::Shortened(float p_width) const {
    constexpr float ELLIPSIS_WIDTH = 0.85f;
    size_t count = 0;
    // Room for the ellipsis is taken first: with a width of 2 and advances of 0.5 the pen reaches
    // 1.35, 1.85 and 2.35, so two letters stay.
    float pen = ELLIPSIS_WIDTH;
    for (const ShapedGlyph& glyph : Glyphs) {
        if ((pen += glyph.Advance) > p_width || Text.Letters[glyph.Letter] == '\n') break;
        ++count;
    }
    if (count >= Text.Letters.size()) return *this;
    StyledText text = Text;
    text.Letters.resize(count);
    text.Letters += U'…';
    // The ellipsis takes the style of the first letter that was dropped.
    text.Styles.resize(count + 1);
    return {std::move(text), *m_font, m_letterSpacing};
}

}
