// Typefaces. All measures are in em, so that one shaping and one picture of a letter serve every size. Main thread
// only.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/drawing/Atlas.h"

namespace Drovix::Engine {

class Font;

struct ShapedGlyph {
    Font* Face;
    uint32_t Id;
    uint32_t Letter;  ///< place in the text of the first letter that it shows
    float Advance;
    Vector2 Offset;
};

class Font {
public:
    /// The picture of a letter holds distances up to this far around it. Outlines and blur can't be wider.
    static constexpr float SPREAD = 10.0f / 48;

    /// Finds a font by the name of its file among the system's fonts: "Lato-Black". It stays in memory until the
    /// program ends. A missing font gives one error in the log, and has no letters.
    static Font& Named(const std::string& p_name);
    /// Draws the usual letters before anybody reads them. A screen full of new ones would take 10 ms.
    static void Prepare(const std::string& p_name);
    ~Font();

    /// Appends the glyphs of a part of the text. Letters that the font lacks come from a fallback font.
    void Shape(std::u32string_view p_text, size_t p_first, size_t p_end, std::vector<ShapedGlyph>& p_glyphs);

    struct Glyph {
        AtlasRegion Region;  ///< alpha is 0.5 on the letter's edge; a blank has no page
        Rect Area;           ///< counted from the pen on the base line
    };
    Glyph PictureOf(uint32_t p_id);

private:
    struct Face;
    explicit Font(const std::string& p_name);
    bool Has(char32_t p_letter) const;
    void ShapeRun(std::u32string_view p_text, size_t p_first, size_t p_end, std::vector<ShapedGlyph>& p_glyphs);

    std::unique_ptr<Face> m_face;
};

}
