/*
 * Turns text into placed glyphs, and glyphs into pictures of distances. Named finds and opens a
 * font once and keeps it. Shape splits a text by the font that has each letter, and HarfBuzz
 * places the glyphs; PictureOf lets FreeType draw one, which DistancesOf converts for the atlas. A
 * font that couldn't be opened has a null Shaper, which Has, ShapeRun and Prepare test before they
 * use it. Static buffers and tables are shared without locks.
 */
#include "engine/ui/text/Font.h"

#include <ft2build.h>
#include <hb.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <filesystem>
#include <map>
#include <unordered_map>

#include "engine/Log.h"

namespace Drovix::Engine {
namespace {

// Glyphs are drawn FINER times as large as they are stored, and MARGIN is SPREAD in stored pixels:
// 10 / 48 * 48 = 10.
constexpr int PIXELS_PER_EM = 48, FINER = 2, MARGIN = static_cast<int>(Font::SPREAD * PIXELS_PER_EM + 0.5f);
/// The fonts for letters that a font lacks. The last one is on desktops for Chinese, Japanese or Korean.
constexpr std::string_view FALLBACKS[] = {"DejaVuSans-Bold", "NotoSansCJK-Bold"};
constexpr float FAR = 1e9f;

bool IsFallback(std::string_view p_name) { return std::ranges::find(FALLBACKS, p_name) != std::end(FALLBACKS); }

// The stem must match exactly, and the first match wins; an empty result means that neither folder
// has the font.
std::string FileOf(const std::string& p_name) {
    // Without this, the first folder that only root may read would end the search.
    constexpr auto READABLE_ONES = std::filesystem::directory_options::skip_permission_denied;
    for (const char* folder : {"/usr/share/fonts", "/usr/local/share/fonts"}) {
        std::error_code error;
        std::filesystem::recursive_directory_iterator file(folder, READABLE_ONES, error);
        for (std::filesystem::recursive_directory_iterator end; file != end; file.increment(error))
            if (file->path().stem() == p_name &&
                (file->path().extension() == ".ttf" || file->path().extension() == ".otf" ||
                 file->path().extension() == ".ttc"))
                return file->path();
    }
    return {};
}

/// Works out squared distances along one line of a grid. They are the lower envelope of parabolas, one on each cell.
void Spread(float* p_cells, int p_count, int p_stride) {
    static std::vector<float> heights, borders;
    static std::vector<int> places;
    heights.resize(p_count), borders.resize(p_count + 1), places.resize(p_count);
    for (int i = 0; i < p_count; ++i) heights[i] = p_cells[i * p_stride];
    // places holds the cells on the envelope up to last, and borders[k] is where the k-th of them
    // begins to be the lowest. The outer borders lie beyond the meeting points of heights up to
    // FAR, so the loop below can't drop the first cell.
    int last = 0;
    places[0] = 0, borders[0] = -FAR * 10, borders[1] = FAR * 10;
    for (int i = 1; i < p_count; ++i) {
        // Where the parabolas of two cells cross; behind it the later one is lower. Height 0 at
        // cell 0 and 4 at cell 2 meet at (4 - 0 + 4) / 4 = 2.
        const auto meeting = [&](int p_other) {
            return (heights[i] - heights[p_other] + static_cast<float>(i * i - p_other * p_other)) /
                   (2.0f * (i - p_other));
        };
        while (meeting(places[last]) <= borders[last]) --last;
        borders[last + 1] = meeting(places[last]);
        places[++last] = i;
        borders[last + 1] = FAR * 10;
    }
    for (int i = 0, at = 0; i < p_count; ++i) {
        while (borders[at + 1] < static_cast<float>(i)) ++at;
        p_cells[i * p_stride] = heights[places[at]] + static_cast<float>((i - places[at]) * (i - places[at]));
    }
}

// Makes a picture whose alpha tells the distance to the letter's edge. One grid holds squared
// distances to the letter, the other to the space around it; the difference of their roots is the
// signed distance.
Pixels DistancesOf(const FT_Bitmap& p_bitmap) {
    const auto side = [](unsigned p_fine) { return static_cast<int>(p_fine + FINER - 1) / FINER + 2 * MARGIN; };
    Pixels pixels(side(p_bitmap.width), side(p_bitmap.rows));
    const int width = pixels.Width * FINER, height = pixels.Height * FINER;
    std::vector<float> outside(width * height, FAR), inside(width * height, 0);
    for (unsigned row = 0; row < p_bitmap.rows; ++row)
        for (unsigned x = 0; x < p_bitmap.width; ++x) {
            const float cover = p_bitmap.buffer[row * p_bitmap.pitch + x] / 255.0f, depth = cover - 0.5f;
            const size_t cell = (row + MARGIN * FINER) * width + x + MARGIN * FINER;
            // A partly covered cell lies on the edge, and its cover tells how far off: 0.25 gives
            // a depth of -0.25, so 0.0625 outside and 0 inside.
            outside[cell] = cover == 0 ? FAR : depth < 0 ? depth * depth : 0;
            inside[cell] = cover == 1 ? FAR : depth > 0 ? depth * depth : 0;
        }
    // Columns first, then rows on their result: together the two passes give distances in the
    // plane.
    for (std::vector<float>* grid : {&outside, &inside}) {
        for (int x = 0; x < width; ++x) Spread(grid->data() + x, height, width);
        for (int row = 0; row < height; ++row) Spread(grid->data() + row * width, width, 1);
    }
    for (int row = 0; row < pixels.Height; ++row)
        for (int x = 0; x < pixels.Width; ++x) {
            float sum = 0;
            for (int i = 0; i < FINER * FINER; ++i) {
                const size_t cell = (row * FINER + i / FINER) * width + x * FINER + i % FINER;
                sum += std::sqrt(outside[cell]) - std::sqrt(inside[cell]);
            }
            // The sum is averaged over 4 cells, halved to stored pixels and set against the whole
            // range of 20. At 5 pixels outside, 40 / 8 / 20 = 0.25 is taken from 0.5, and alpha is
            // 0.25.
            pixels.At(x, row).A = ToByte(0.5f - sum / (FINER * FINER * FINER) / (2 * MARGIN));
        }
    return pixels;
}

}

struct Font::Face {
    struct Known {
        CachedRegion Region;
        // The width stays 0 for a glyph that is blank or failed to load, and PictureOf then
        // doesn't try it again.
        Rect Area;
    };
    FT_Face Outlines = nullptr;
    hb_font_t* Shaper = nullptr;
    std::unordered_map<uint32_t, Known> Glyphs;
};

Font& Font::Named(const std::string& p_name) {
    static auto& known = *new std::map<std::string, std::unique_ptr<Font>>;
    // References into a map stay valid while the fallbacks are added below. The map is never
    // destroyed, so the Font pointers in shaped glyphs stay valid too.
    auto& font = known[p_name];
    if (font) return *font;
    font.reset(new Font(p_name));
    // To find and open a font takes long, and the first foreign letter may come in the middle of a fight.
    if (!IsFallback(p_name))
        for (const std::string_view name : FALLBACKS) Named(std::string(name));
    return *font;
}

void Font::Prepare(const std::string& p_name) {
    Font& font = Named(p_name);
    if (!font.m_face->Shaper) return;
    // The regions are dropped here, but the pictures stay, because the atlas itself holds its open
    // page.
    std::u32string letters = U"àâçèéêëîïôùûœÀÇÈÉÊ’…";
    for (char32_t letter = '!'; letter <= '~'; ++letter) letters += letter;
    for (const char32_t letter : letters)
        if (hb_codepoint_t glyph = 0; hb_font_get_nominal_glyph(font.m_face->Shaper, letter, &glyph))
            font.PictureOf(glyph);
}

Font::Font(const std::string& p_name) : m_face(std::make_unique<Face>()) {
    static FT_Library library = nullptr;
    if (!library) FT_Init_FreeType(&library);
    const std::string file = FileOf(p_name);
    if (file.empty() || FT_New_Face(library, file.c_str(), 0, &m_face->Outlines) != 0) {
        if (!IsFallback(p_name)) WriteLog(ELogLevel::Error, "The font \"" + p_name + "\" is not installed");
        return;
    }
    FT_Set_Pixel_Sizes(m_face->Outlines, 0, PIXELS_PER_EM * FINER);
    hb_blob_t* blob = hb_blob_create_from_file(file.c_str());
    hb_face_t* face = hb_face_create(blob, 0);
    // The font keeps a reference to the face, and the face to the blob, so the local ones can go.
    // No scale is set: HarfBuzz then measures in the units of the font file, which ShapeRun relies
    // on.
    m_face->Shaper = hb_font_create(face);
    hb_face_destroy(face);
    hb_blob_destroy(blob);
}

Font::~Font() {
    hb_font_destroy(m_face->Shaper);
    if (m_face->Outlines) FT_Done_Face(m_face->Outlines);
}

bool Font::Has(char32_t p_letter) const {
    hb_codepoint_t glyph = 0;
    // Blanks and control characters count as present, so they don't send a run to a fallback font.
    return m_face->Shaper && (p_letter <= ' ' || hb_font_get_nominal_glyph(m_face->Shaper, p_letter, &glyph));
}

void Font::Shape(std::u32string_view p_text, size_t p_first, size_t p_end, std::vector<ShapedGlyph>& p_glyphs) {
    const auto fontOf = [&](size_t p_at) {
        if (!Has(p_text[p_at]))
            for (const std::string_view name : FALLBACKS)
                if (Font& other = Named(std::string(name)); other.Has(p_text[p_at])) return &other;
        // When no fallback has the letter either, it stays with this font and is shaped as its
        // glyph for missing letters.
        return this;
    };
    // Each run goes as far as one font serves it: Latin, Chinese, Latin gives three runs in a font
    // without Chinese.
    for (size_t first = p_first, end = first; first < p_end; first = end) {
        Font* font = fontOf(first);
        while (end < p_end && fontOf(end) == font) ++end;
        font->ShapeRun(p_text, first, end, p_glyphs);
    }
}

void Font::ShapeRun(std::u32string_view p_text, size_t p_first, size_t p_end, std::vector<ShapedGlyph>& p_glyphs) {
    if (!m_face->Shaper) return;
    // Each letter needs a glyph of its own: a caret may stand between any two letters, and each can have its own
    // colour.
    constexpr hb_feature_t NO_LIGATURES[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0u}};
    static hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_clear_contents(buffer);
    // HarfBuzz gets the whole text and a range in it. Letters beside the range can then influence
    // the forms at its ends, and clusters count from the start of the text, so Letter can index
    // it.
    hb_buffer_add_utf32(buffer, reinterpret_cast<const uint32_t*>(p_text.data()), static_cast<int>(p_text.size()),
                        p_first, static_cast<int>(p_end - p_first));
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(m_face->Shaper, buffer, NO_LIGATURES, 1);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, nullptr);
    // Converts to em: an advance of 1200 in a font with 2000 units per em is 0.6.
    const float unit = 1.0f / m_face->Outlines->units_per_EM;
    for (unsigned i = 0; i < count; ++i)
        p_glyphs.push_back({this,
                            glyphs[i].codepoint,
                            glyphs[i].cluster,
                            places[i].x_advance * unit,
                            {places[i].x_offset * unit, places[i].y_offset * unit}});
}

Font::Glyph Font::PictureOf(uint32_t p_id) {
    const auto [entry, isNew] = m_face->Glyphs.try_emplace(p_id);
    Face::Known& known = entry->second;
    if (!isNew && known.Area.Width == 0) return {};
    const FT_GlyphSlot slot = m_face->Outlines->glyph;
    if (known.Region.IsGone() &&
        (FT_Load_Glyph(m_face->Outlines, p_id, FT_LOAD_NO_HINTING | FT_LOAD_RENDER) != 0 || slot->bitmap.width == 0))
        return {};
    // The lambda runs just when the region is gone, which is when the slot has been loaded with
    // this glyph. It also sets Area, which the return below reads.
    AtlasRegion region = known.Region.Get([&] {
        Pixels pixels = DistancesOf(slot->bitmap);
        const Vector2 size = Vector2{1.0f * pixels.Width, 1.0f * pixels.Height} / PIXELS_PER_EM;
        // FreeType counts both from the pen in fine pixels, the top upwards: a left of 6 is 6 / 2
        // - 10 = -7 stored pixels, about -0.146 em.
        const Vector2 topLeft =
            Vector2{1.0f * slot->bitmap_left / FINER - MARGIN, 1.0f * slot->bitmap_top / FINER + MARGIN} /
            PIXELS_PER_EM;
        known.Area = {topLeft.X, topLeft.Y - size.Y, size.X, size.Y};
        return pixels;
    });
    return {std::move(region), known.Area};
}

}
