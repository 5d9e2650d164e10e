#pragma once
#include "engine/JAction.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

struct TextRevealerSettings {
    int32_t NumCharactersFade = 3;
    float CharsPerSecond = 30;
    float SmoothSeconds = 0.75f;  ///< it gets faster for so long at the start, and slower for so long at the end
    PartName Text = ".";
};
FIELDS(TextRevealerSettings, NumCharactersFade, CharsPerSecond, SmoothSeconds, Text)

/// Shows the text of a label letter by letter. Tags don't count as letters, and keep their effect. It pauses while its
/// object is inactive.
class TextRevealer final : public Engine::Authored<TextRevealerSettings> {
public:
    JAction<> OnFullyRevealed;

    /// Reveals the present text of the label, unless an animation is already running.
    void StartRevealingText();
    /// Hides the text until RevealNextParagraph.
    void RestartWithText(const std::string& p_text);
    void RevealNextParagraph();
    void ShowEverythingWithoutAnimation();
    bool IsRevealing() const { return m_isRevealing; }
    bool IsFullyRevealed() const { return m_original.empty(); }

private:
    void OnUpdate() override;
    void Show(float p_front, float p_last, float p_fade) const;

    Part<Engine::Label> m_label{*this, &Settings::Text};
    std::string m_original;
    Engine::StyledText m_letters;
    bool m_isRevealing = false;
    float m_front = 0, m_elapsed = 0;
};

}
