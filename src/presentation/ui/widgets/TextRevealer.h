#pragma once
#include "engine/JAction.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

struct TextRevealerSettings {
    int32_t NumCharactersFade = 3;
    float CharsPerSecond = 30;
    float SmoothSeconds = 0.75f;  ///< it speeds up that long at the start, and slows down at the end
    PartName Text = ".";
};
FIELDS(TextRevealerSettings, NumCharactersFade, CharsPerSecond, SmoothSeconds, Text)

/// Shows the text of a label letter by letter. Tags are no letters, and keep their effect. It rests while its object is
/// inactive.
class TextRevealer final : public Engine::Authored<TextRevealerSettings> {
public:
    JAction<> OnFullyRevealed;

    /// What the label has now, unless a reveal is under way.
    void StartRevealingText();
    /// Hides the text until RevealNextParagraph.
    void RestartWithText(const std::string& p_text);
    void RevealNextParagraph();
    void ShowEverythingWithoutAnimation();
    bool IsRevealing() const { return m_isRevealing; }
    bool IsFullyRevealed() const { return m_original.empty(); }

private:
    void OnUpdate() override;
    Engine::Label& Label() const { return Engine::Named<Engine::Label>(Owner(), Get().Text); }
    void Show(float p_front, float p_last, float p_fade) const;

    std::string m_original;
    Engine::StyledText m_letters;
    bool m_isRevealing = false;
    float m_front = 0, m_elapsed = 0;
};

}
