/*
 * Shows a progress as the fill of an image or as the width of a rectangle, with an optional
 * caption. The overload for fractions rounds its numbers and calls the one for integers, which
 * writes the caption and then calls the virtual SetProgress of the concrete bar. The timer view
 * works apart from these bars and reads its timer in each update.
 */
#include "presentation/ui/widgets/ProgressBars.h"

#include <algorithm>

#include "core/life/TimeHelpers.h"
#include "core/localization/NumberText.h"
#include "core/views/Listed.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

using namespace Engine;

void ProgressBar::SetProgress(float p_progress, int32_t p_current, int32_t p_maximum) {
    if (auto* caption = m_progressText.Get())
        caption->SetText(Localization::NumberText(p_current) + " / " + Localization::NumberText(p_maximum));
    SetProgress(p_progress);
}

void ProgressBar::SetProgress(float p_progress, float p_current, float p_maximum) {
    // Cards give health fractions, and a player who still stands must not read "0".
    const int32_t least = p_current > 0 ? 1 : 0;
    // A current value of 0.3 rounds to 0 but is shown as 1; exactly 0 stays 0. The bar itself
    // still gets the unchanged p_progress.
    SetProgress(p_progress, std::max(RoundToInteger<int32_t>(p_current), least), RoundToInteger<int32_t>(p_maximum));
}

void FilledProgressBar::SetProgress(float p_progress) { m_progressBar->SetFillAmount(p_progress); }

float FilledProgressBar::CurrentFill() const { return m_progressBar->FillAmount(); }

void LinearProgressBar::SetProgress(float p_progress) {
    // A progress of 0.4 puts the right anchor at 40% of the parent's width. The right offset must
    // then be zero, or the edge would not lie on the anchor.
    m_progressBar->SetAnchorMax({Clamp(p_progress, 0, 1), m_progressBar->Get().AnchorMax.Y});
    m_progressBar->SetRight(0);
}

}

namespace Drovix::Times::UI::Views {

struct TimerProgressImageSettings {
    PartName ProgressImage = ".";
};
FIELDS(TimerProgressImageSettings, ProgressImage)

struct TimerProgressImageView : UIView<TimerProgressImageSettings> {
    void OnUpdate() override {
        // Without a link or a timer, the image keeps its last fill.
        if (const Timer* timer = IsLinked() ? Entity().TryGet<Timer>() : nullptr)
            m_image->SetFillAmount(TimeHelpers::GetNormalizedTime(*timer, Role()));
    }

    Part<Engine::Image> m_image{*this, &Settings::ProgressImage};
};

}

LISTED(UI::FilledProgressBar)
LISTED(UI::LinearProgressBar)
LISTED(Times::UI::Views::TimerProgressImageView)
