// A text, shaped and broken into lines. All measures are in em. Needs no device.
#pragma once
#include "engine/ui/text/Font.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::Engine {

class Paragraph {
public:
    struct Line {
        size_t First = 0, End = 0;  ///< glyphs, with the blanks and the line break at the end
        float Width = 0;            ///< without the blanks at the end
        float Scale = 1;            ///< of the largest letter
    };
    struct Lines {
        std::vector<Line> All;
        float Width = 0;
        float Height = 0;  ///< counted in lines
        bool SplitsWord = false;
    };

    Paragraph() = default;
    Paragraph(StyledText p_text, Font& p_font, float p_letterSpacing);

    /// Breaks the text at blanks and after hyphens. A word is split only when it is wider than a line.
    Lines Break(float p_width) const;
    /// Cuts the text off, so that it fits into one line of that width, and adds an ellipsis.
    Paragraph Shortened(float p_width) const;

    StyledText Text;
    std::vector<ShapedGlyph> Glyphs;

private:
    Font* m_font = nullptr;
    float m_letterSpacing = 0;
};

}
