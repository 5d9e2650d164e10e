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
    uint32_t Letter;  ///< the first one of the text that it shows
    float Advance;
    Vector2 Offset;
};

class Font {
public:
    /// How far around a letter its picture knows the distance to it: the limit of outlines and blur.
    static constexpr float SPREAD = 10.0f / 48;

    /// By the name of its file among the system's fonts, "Lato-Black"; it stays until the program ends. One that is
    /// missing is an error in the log, once, and has no letters.
    static Font& Named(const std::string& p_name);
    ~Font();

    /// Appends the glyphs of these letters of the text. What it lacks comes from a fallback font.
    void Shape(std::u32string_view p_text, size_t p_first, size_t p_end, std::vector<ShapedGlyph>& p_glyphs);

    struct Glyph {
        AtlasRegion Region;  ///< alpha is 0.5 on its edge; no page for a blank
        Rect Area;           ///< from the pen on the base line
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
