/*
 * The label gets new markup in each frame of the animation, in which every letter has its own tags
 * and opacity. RestartWithText splits the text and hides it, RevealNextParagraph starts the run,
 * and OnUpdate moves a front through the letters until the original text is put back. m_original
 * is filled from the restart to that moment, and being empty means fully revealed.
 */
#include "presentation/ui/widgets/TextRevealer.h"

#include "core/views/Listed.h"
#include "engine/Loop.h"

namespace Drovix::UI {

using namespace Engine;

static std::string Tagged(char32_t p_letter, const LetterStyle& p_style, std::optional<Color> p_color) {
    std::string text = EscapeMarkup(EncodeUtf8({&p_letter, 1}));
    if (p_color) {
        const Color32 bytes = Color32::From(*p_color);
        // The tag has 17 characters and a closing zero.
        char tag[20];
        std::snprintf(tag, sizeof tag, "<color=#%02X%02X%02X%02X>", bytes.R, bytes.G, bytes.B, bytes.A);
        text = tag + text + "</color>";
    }
    if (p_style.IsBold) text = "<b>" + text + "</b>";
    if (p_style.IsItalic) text = "<i>" + text + "</i>";
    if (p_style.Scale != 1)
        text = "<size=" + std::to_string(std::lround(p_style.Scale * 100)) + "%>" + text + "</size>";
    return text;
}

void TextRevealer::Show(float p_front, float p_last, float p_fade) const {
    std::string text;
    for (size_t i = 0; i < m_letters.Letters.size(); ++i) {
        const auto at = static_cast<float>(i);
        std::optional<Color> color = m_letters.Styles[i].Tint;
        if (at > std::ceil(p_front)) {
            color = color.value_or(Color{m_label->GetColor().R, m_label->GetColor().G, m_label->GetColor().B, 1});
            // Hidden letters keep their place, so that no word jumps to the next line.
            const bool isFading = at <= std::min(p_front + p_fade, p_last);
            // With the front at 4 and a fade of 3, letters up to 4 are full, 5 has 171/255 of its
            // opacity, 6 has 86/255, 7 has 1/255, and the rest have none. With a fade of 0 no
            // letter is fading, so nothing is divided by it.
            color->A *= isFading ? (256 - std::nearbyint((at - p_front) * 255 / p_fade)) / 255 : 0;
        }
        text += Tagged(m_letters.Letters[i], m_letters.Styles[i], color);
    }
    m_label->SetText(text);
}

void TextRevealer::StartRevealingText() {
    // A text that RestartWithText has hidden also ends here, because the label then holds the
    // markup of single letters and not the original.
    if (!m_original.empty()) return;
    RestartWithText(m_label->Text());
    RevealNextParagraph();
}

void TextRevealer::RestartWithText(const std::string& p_text) {
    m_original = p_text;
    m_letters = StyledText::Parse(m_original, true);
    m_isRevealing = false;
    Show(-1, 0, 1);
}

void TextRevealer::RevealNextParagraph() {
    if (m_isRevealing || IsFullyRevealed()) return;
    m_isRevealing = true;
    m_elapsed = 0;
    // The front starts a whole fade before the first letter, so that this one fades in too.
    m_front = -static_cast<float>(Get().NumCharactersFade);
}

void TextRevealer::OnUpdate() {
    if (!m_isRevealing) return;
    const float last = static_cast<float>(m_letters.Letters.size()) - 1, full = Get().CharsPerSecond,
                smooth = Get().SmoothSeconds;
    if (m_front >= last || full <= 0) return ShowEverythingWithoutAnimation();
    m_elapsed += FrameSeconds();
    const float secondsLeft = (last - m_front) / full;
    // The speed never falls below a tenth at the end, or the front would hardly arrive. At 30
    // letters a second and 0.75 smooth seconds, 9 letters before the end leave 0.3 seconds, which
    // gives a share of 0.46.
    const float share = m_elapsed < smooth     ? m_elapsed / smooth
                        : secondsLeft < smooth ? Lerp(0.1f, 1, secondsLeft / smooth)
                                               : 1;
    m_front = std::min(m_front + share * full * FrameSeconds(), last);
    Show(m_front, last, static_cast<float>(Get().NumCharactersFade));
}

// The state is final before the listeners are called, so one of them may restart with another
// text.
void TextRevealer::ShowEverythingWithoutAnimation() {
    // When the whole text is shown, nothing must be restored, or the label would become empty.
    if (!m_original.empty()) m_label->SetText(std::exchange(m_original, {}));
    m_isRevealing = false;
    OnFullyRevealed.Invoke();
}

}

LISTED(UI::TextRevealer)
