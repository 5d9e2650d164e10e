/*
 * Breaks a text into lines, chooses its size and turns its glyphs into quads or places for the
 * caret. Shaped() keeps the shaped text, measured in em, until OnSet drops it, so a new size needs
 * no new shaping. FitInto breaks that text for a given room, and Walk then hands the cell of each
 * glyph to a visitor. Drawing, CaretAt and CharacterAt each bring a visitor of their own.
 */
#include "engine/ui/Label.h"

#include <algorithm>

namespace Drovix::Engine {

constexpr float ENDLESS = 1e9f;
constexpr float CAPITAL_HEIGHT = 0.72f;  // lines are centred on their capitals

// The settings that the kept paragraph depends on. A field that Shaped() starts to read must be
// added here, or the old paragraph stays in use. The tuple holds references, so comparing copies
// no strings.
static auto ShapingOf(const LabelSettings& p_of) {
    return std::tie(p_of.Text, p_of.Font, p_of.ReadsMarkup, p_of.LetterSpacing);
}

void Label::OnSet() {
    const LabelSettings& now = Get();
    const bool isReshaped = ShapingOf(now) != ShapingOf(m_shapedFor);
    if (isReshaped) m_shaped.reset(), m_width.reset();
    // MinSize, Align and the colours are left out because Preferred doesn't read them: changing
    // them only rebuilds the vertices.
    if (isReshaped || now.Size != m_shapedFor.Size || now.Wraps != m_shapedFor.Wraps ||
        now.LineHeight != m_shapedFor.LineHeight) {
        m_shapedFor = now;
        SetLayoutDirty();
    }
    SetVerticesDirty();
}

void Label::SetMaxVisibleCharacters(size_t p_count) {
    if (std::exchange(m_maxVisible, p_count) != p_count) SetVerticesDirty();
}

const Paragraph& Label::Shaped() const {
    if (!m_shaped)
        m_shaped.emplace(StyledText::Parse(Get().Text, Get().ReadsMarkup), Font::Named(Get().Font),
                         Get().LetterSpacing);
    return *m_shaped;
}

Rect Label::Area() const { return Ensure<RectTransform>(Owner()).GetRect(); }

Label::Fit Label::FitAt(const Paragraph& p_text, float p_size, Vector2 p_room) const {
    // Lines are broken in em: a room of 240 at size 24 takes 10 em per line.
    Fit fit{p_size, p_text.Break(Get().Wraps ? p_room.X / p_size : ENDLESS), false};
    // The empty space above the first line and below the last may stick out.
    const float height = ((fit.Lines.Height - 1) * Get().LineHeight + 1) * p_size;
    // With a line height of 1.2, two lines at size 24 count as (1.2 + 1) * 24 = 52.8 high, not
    // 57.6. The half unit keeps rounding from counting as overflow.
    fit.Overflows = !p_text.Glyphs.empty() &&
                    (fit.Lines.SplitsWord || fit.Lines.Width * p_size > p_room.X + 0.5f || height > p_room.Y + 0.5f);
    return fit;
}

Label::Fit Label::FitInto(const Paragraph& p_text, Vector2 p_room) const {
    Fit fit = FitAt(p_text, Get().Size, p_room);
    // Each try is 5% smaller, and the last is exactly MinSize: from 24 down to 20 the sizes are
    // 24, 22.8, 21.66, 20.58 and 20. The result may still overflow. With a MinSize of 0 there is
    // one try.
    while (fit.Overflows && Get().MinSize > 0 && fit.Size > Get().MinSize)
        fit = FitAt(p_text, std::max(fit.Size * 0.95f, Get().MinSize), p_room);
    return fit;
}

float Label::FittedSize() const { return FitInto(Shaped(), SizeOf(Area())).Size; }

bool Label::Overflows() const { return !Get().Ellipsis && FitInto(Shaped(), SizeOf(Area())).Overflows; }

Vector2 Label::TextSize() const {
    const Fit fit = FitInto(Shaped(), SizeOf(Area()));
    return Vector2{fit.Lines.Width, fit.Lines.Height * Get().LineHeight} * fit.Size;
}

float Label::Preferred(int p_axis) const {
    if (p_axis == 1) {
        // The height of wrapped text depends on the present width, so the width must be settled
        // before this is asked. Shrinking to MinSize plays no part here.
        const auto lines = Shaped().Break(Get().Wraps ? Area().Width / Get().Size : ENDLESS);
        return lines.Height * Get().LineHeight * Get().Size;
    }
    // Kept in em, so it stays valid when only the size changes.
    if (!m_width) m_width = Shaped().Break(ENDLESS).Width;
    return std::ceil(*m_width * Get().Size);
}

void Label::Walk(const Paragraph& p_text, const Fit& p_fit, const Rect& p_area, auto&& p_visit) const {
    const auto align = static_cast<int>(Get().Align);
    const float lineHeight = Get().LineHeight * p_fit.Size;
    // The alignments are numbered row by row: Right is 5, so 5 / 3 = 1 is the middle row and 5 % 3
    // = 2 the right column. Half of that number is the share of the free space that goes before
    // the text. Y points up, so the cell starts at the top and moves down.
    Rect cell{0, p_area.YMax() - (p_area.Height - p_fit.Lines.Height * lineHeight) * static_cast<float>(align / 3) / 2};
    for (const Paragraph::Line& line : p_fit.Lines.All) {
        cell.X = p_area.X + (p_area.Width - line.Width * p_fit.Size) * static_cast<float>(align % 3) / 2;
        cell.Height = lineHeight * line.Scale;
        cell.Y -= cell.Height;
        const float baseLine = cell.Y + (cell.Height - CAPITAL_HEIGHT * p_fit.Size * line.Scale) / 2;
        for (size_t i = line.First; i < line.End; ++i, cell.X += cell.Width) {
            cell.Width = p_text.Glyphs[i].Advance * p_fit.Size;
            p_visit(&p_text.Glyphs[i], cell, baseLine);
        }
    }
    // The last visit gets a cell without width at the end of the last line, where the caret stands
    // after the text.
    cell.Width = 0;
    p_visit(nullptr, cell, cell.Y);
}

/// Hebrew, Arabic and their relatives are read from the right.
static bool IsReadFromRight(char32_t p_letter) {
    constexpr std::pair<char32_t, char32_t> BLOCKS[] = {{0x590, 0x8ff}, {0xfb1d, 0xfdff}, {0xfe70, 0xfeff}};
    return std::ranges::any_of(BLOCKS, [&](auto p_in) { return p_letter >= p_in.first && p_letter <= p_in.second; });
}

/// A visitor for Walk: it calls p_visit(character, place) for each place of the caret, which is before that character.
static auto CaretsOf(const std::u32string& p_letters, auto p_visit) {
    // The visitor remembers where the text ends, so each Walk needs a new one. It refers to
    // p_letters, which must outlive it.
    return [&p_letters, p_visit, last = size_t{0}, end = std::optional<Rect>()](const ShapedGlyph* p_glyph, Rect p_cell,
                                                                                float) mutable {
        const Rect left{p_cell.X, p_cell.Y, 0, p_cell.Height};
        if (!p_glyph) return p_visit(p_letters.size(), end.value_or(left));
        const bool isFromRight = IsReadFromRight(p_letters[p_glyph->Letter]);
        if (isFromRight && p_glyph->Advance == 0) return;  // a mark on the next glyph
        p_visit(p_glyph->Letter, isFromRight ? Rect{p_cell.XMax(), left.Y, 0, left.Height} : left);
        // Glyphs come from left to right, so letters read from the right arrive in falling order.
        // For letters 1, 0 the glyph of 1 sets the end to its left edge, and 0 must not replace
        // it.
        if (p_glyph->Letter < last) return;
        last = p_glyph->Letter;
        end = isFromRight ? std::optional(left) : std::nullopt;
    };
}

Rect Label::CaretAt(size_t p_character) const {
    std::pair<size_t, Rect> next{SIZE_MAX, {}};
    Walk(Shaped(), FitInto(Shaped(), SizeOf(Area())), Area(),
         CaretsOf(Shaped().Text.Letters, [&](size_t p_place, Rect p_caret) {
             // A letter without a glyph of its own gets the next place that exists. A number
             // beyond the end of the text finds none and gives an empty rectangle.
             if (p_place >= p_character && p_place < next.first) next = {p_place, p_caret};
         }));
    return next.second;
}

size_t Label::CharacterAt(Vector2 p_point) const {
    size_t nearest = 0;
    std::pair least{ENDLESS, ENDLESS};
    Walk(Shaped(), FitInto(Shaped(), SizeOf(Area())), Area(),
         CaretsOf(Shaped().Text.Letters, [&](size_t p_place, Rect p_caret) {
             // Pairs compare the vertical distance first, so the nearest line wins, however far
             // away its letters are.
             const std::pair away{std::abs(CenterOf(p_caret).Y - p_point.Y), std::abs(p_caret.X - p_point.X)};
             if (away < least) least = away, nearest = p_place;
         }));
    return nearest;
}

void Label::AddLetters(UiMesh& p_mesh, const Brush& p_brush, const Paragraph& p_text, const Fit& p_fit,
                       bool p_isOutline) const {
    const LabelSettings& settings = Get();
    Walk(p_text, p_fit, p_brush.Area, [&](const ShapedGlyph* p_glyph, Rect p_cell, float p_baseLine) {
        // Walk has already moved on by the width of a skipped letter, so the others keep their
        // places.
        if (!p_glyph || p_glyph->Letter >= m_maxVisible || p_text.Text.Letters[p_glyph->Letter] <= ' ') return;
        const LetterStyle& style = p_text.Text.Styles[p_glyph->Letter];
        // A tint replaces the label's colour but not its alpha, so tinted letters fade along with
        // the label.
        Color color = style.Tint ? Multiply(*style.Tint, {1, 1, 1, settings.Color.A}) : settings.Color;
        // The outline of faint letters must be fainter still: it shows through them.
        if (p_isOutline) color = Multiply(settings.OutlineColor, {1, 1, 1, color.A * color.A});
        const Font::Glyph picture = p_glyph->Face->PictureOf(p_glyph->Id);
        if (color.A <= 0 || !picture.Region.Page) return;

        const float size = p_fit.Size * style.Scale, reach = Font::SPREAD * size;
        const float fat =
            (style.IsBold ? 0.018f * size : 0) + (p_isOutline ? settings.Outline * (1 + 0.06f * size) : 0);
        // The limits keep radius + softness / 2 within the reach of the glyph's picture.
        const float radius = std::min(fat, reach * 0.8f);
        const UiVertex like{.Fill = Color32::From(color),
                            .Radius = radius,
                            .Softness = std::min(p_brush.Blur, 2 * (reach - radius)),
                            .Border = 2 * reach,
                            .Paint = EPaint::Letter};
        const float drop = p_isOutline ? std::max(1.0f, size / 28) : 0;
        const Vector2 pen = Vector2{p_cell.X, p_baseLine - drop} + p_glyph->Offset * size;
        const Rect area = RectAt(pen + MinOf(picture.Area) * size, SizeOf(picture.Area) * size);
        // Italics lean around a line a third of the size above the pen: at size 30, a corner 20
        // above the pen moves right by (20 - 10) * 0.18 = 1.8, and corners below that line move
        // left.
        for (UiVertex& vertex : p_mesh.AddQuad(area, picture.Region.Uv, like, picture.Region.Page))
            if (style.IsItalic) vertex.Position.X += (vertex.Position.Y - pen.Y - size / 3) * 0.18f;
    });
}

void Label::Build(UiMesh& p_mesh, const Brush& p_brush) {
    // The room is divided by the size further down.
    if (Get().Size <= 0) return;
    const Paragraph* text = &Shaped();
    Fit fit = FitInto(*text, SizeOf(p_brush.Area));
    // Must live until the end, since text may point to it.
    Paragraph shortened;
    if (Get().Ellipsis && fit.Lines.Width * fit.Size > p_brush.Area.Width + 0.5f) {
        text = &(shortened = text->Shortened(p_brush.Area.Width / fit.Size));
        fit = FitAt(*text, fit.Size, SizeOf(p_brush.Area));
    }
    // All outlines go in before the first letter, so that none covers a neighbouring letter.
    if (Get().Outline > 0) AddLetters(p_mesh, p_brush, *text, fit, true);
    AddLetters(p_mesh, p_brush, *text, fit, false);
}

}
