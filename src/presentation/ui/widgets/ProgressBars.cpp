#include "presentation/ui/widgets/ProgressBars.h"

#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

using namespace Engine;

void ProgressBar::SetProgress(float p_progress, int32_t p_current, int32_t p_maximum) {
    if (auto* caption = FindPart<Label>(Owner(), Get().ProgressText))
        caption->SetText(std::to_string(p_current) + " / " + std::to_string(p_maximum));
    SetProgress(p_progress);
}

void ProgressBar::SetProgress(float p_progress, float p_current, float p_maximum) {
    SetProgress(p_progress, RoundToInteger<int32_t>(p_current), RoundToInteger<int32_t>(p_maximum));
}

void FilledProgressBar::SetProgress(float p_progress) {
    Named<Image>(Owner(), Get().ProgressBar).SetFillAmount(p_progress);
}

float FilledProgressBar::CurrentFill() const { return Named<Image>(Owner(), Get().ProgressBar).FillAmount(); }

void LinearProgressBar::SetProgress(float p_progress) {
    RectTransform& bar = Named<RectTransform>(Owner(), Own().ProgressBar);
    bar.SetAnchorMax({Clamp(p_progress, 0, 1), bar.Get().AnchorMax.Y});
    bar.SetRight(0);
}

}

namespace Drovix::Times::UI::Views {

struct TimerProgressImageSettings {
    PartName ProgressImage = ".";
};
FIELDS(TimerProgressImageSettings, ProgressImage)

struct TimerProgressImageView : Engine::ComponentWith<TimerProgressImageSettings, Drovix::Views::ObjectView<UIEntity>> {
    void OnUpdate() override {
        if (const Timer* timer = IsLinked() ? Entity().TryGet<Timer>() : nullptr)
            Engine::Named<Engine::Image>(Owner(), Get().ProgressImage)
                .SetFillAmount(TimeHelpers::GetNormalizedTime(*timer, Role()));
    }
};

}

LISTED(UI::FilledProgressBar)
LISTED(UI::LinearProgressBar)
LISTED(Times::UI::Views::TimerProgressImageView)
