// A text, shaped and broken into lines. All measures are in em. Needs no device.
#pragma once
#include "engine/ui/text/Font.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::Engine {

class Paragraph {
public:
    struct Line {
        size_t First = 0, End = 0;  ///< glyphs; with the blanks and the line break at its end
        float Width = 0;            ///< without those
        float Scale = 1;            ///< of its largest letter
    };
    struct Lines {
        std::vector<Line> All;
        float Width = 0;
        float Height = 0;  ///< in lines
        bool SplitsWord = false;
    };

    Paragraph() = default;
    Paragraph(StyledText p_text, Font& p_font, float p_letterSpacing);

    /// At blanks and after hyphens; inside of a word only when it is wider than that alone.
    Lines Break(float p_width) const;
    /// Cut off so that it is one line no wider than that, with an ellipsis.
    Paragraph Shortened(float p_width) const;

    StyledText Text;
    std::vector<ShapedGlyph> Glyphs;

private:
    Font* m_font = nullptr;
    float m_letterSpacing = 0;
};

}
