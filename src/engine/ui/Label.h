// Text on the screen. Main thread only.
#pragma once
#include "engine/ui/Graphic.h"
#include "engine/ui/text/Paragraph.h"

namespace Drovix::Engine {

enum class EAlign : uint8_t { TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight };
VALUES(EAlign, TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight)

struct LabelSettings {
    std::string Text;
    std::string Font = "Lato-Black";
    float Size = 24;
    float MinSize = 0;  ///< above 0: text shrinks down to this size to fit its rectangle
    Drovix::Color Color = WHITE;
    EAlign Align = EAlign::Center;
    bool Wraps = false;
    bool Ellipsis = false;    ///< a line that is still too wide is cut off
    bool ReadsMarkup = true;  ///< must be false for text of players: see also EscapeMarkup
    float Outline = 0;        ///< 1 is the usual width for the size of the text
    Drovix::Color OutlineColor = Rgb(0x1c2040);
    float LetterSpacing = 0;  ///< em
    float LineHeight = 1.2f;  ///< em
};
FIELDS(LabelSettings, Text, Font, Size, MinSize, Color, Align, Wraps, Ellipsis, ReadsMarkup, Outline, OutlineColor,
       LetterSpacing, LineHeight)

class Label final : public Authored<LabelSettings, AGraphic> {
public:
    const std::string& Text() const { return Get().Text; }
    void SetText(const std::string& p_text) { Put(&LabelSettings::Text, p_text); }
    /// Sets a text that a player wrote.
    void SetPlainText(std::string_view p_text) {
        SetText(Get().ReadsMarkup ? EscapeMarkup(p_text) : std::string(p_text));
    }
    Color GetColor() const override { return Get().Color; }
    void SetColor(Color p_color) override { Put(&LabelSettings::Color, p_color); }
    void SetFont(const std::string& p_font) { Put(&LabelSettings::Font, p_font); }
    void SetSize(float p_size) { Put(&LabelSettings::Size, p_size); }
    void SetAlign(EAlign p_align) { Put(&LabelSettings::Align, p_align); }
    /// The other characters keep their places, but can't be seen.
    void SetMaxVisibleCharacters(size_t p_count);

    // These functions give the present values, without waiting for a frame.

    std::string PlainText() const { return EncodeUtf8(Shaped().Text.Letters); }  ///< without tags
    size_t CharacterCount() const { return Shaped().Text.Letters.size(); }
    Vector2 TextSize() const;
    float FittedSize() const;
    /// True when the text sticks out of its rectangle, or a word had to be split.
    bool Overflows() const;
    /// The place of the caret before that character, in the label's own frame: without width, and as high as the line.
    Rect CaretAt(size_t p_character) const;
    size_t CharacterAt(Vector2 p_point) const;

    float Preferred(int p_axis) const override;
    void Build(UiMesh& p_mesh, const Brush& p_brush) override;

private:
    struct Fit {
        float Size;
        Paragraph::Lines Lines;
        bool Overflows;
    };
    void OnSet() override;
    const Paragraph& Shaped() const;
    Rect Area() const;
    Fit FitAt(const Paragraph& p_text, float p_size, Vector2 p_room) const;
    Fit FitInto(const Paragraph& p_text, Vector2 p_room) const;
    /// Calls p_visit(glyph, its cell, the base line) for each glyph, and once more with null after the last one.
    void Walk(const Paragraph& p_text, const Fit& p_fit, const Rect& p_area, auto&& p_visit) const;
    void AddLetters(UiMesh& p_mesh, const Brush& p_brush, const Paragraph& p_text, const Fit& p_fit,
                    bool p_isOutline) const;

    LabelSettings m_shapedFor;
    mutable std::optional<Paragraph> m_shaped;
    mutable std::optional<float> m_width;  // width of the text on as few lines as possible
    size_t m_maxVisible = SIZE_MAX;
};

}
