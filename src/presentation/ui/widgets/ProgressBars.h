// Bars, with or without a caption "3 / 10". Main thread only.
#pragma once
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

struct ProgressBarSettings {
    PartName ProgressBar = "Fill";
    std::string ProgressText = "Text";  ///< a label below the bar, if it has one
};
FIELDS(ProgressBarSettings, ProgressBar, ProgressText)

class ProgressBar : public Engine::Authored<ProgressBarSettings> {
public:
    virtual void SetProgress(float p_progress) = 0;
    void SetProgress(float p_progress, int32_t p_current, int32_t p_maximum);
    void SetProgress(float p_progress, float p_current, float p_maximum);  ///< the caption is rounded
    /// Converts a progress from 0 to 1 to the bar's own range. Animations move towards that value.
    virtual float Interpolate(float p_progress) const = 0;
    void SetToMin() { SetProgress(0); }

private:
    OptionalPart<Engine::Label> m_progressText{*this, &Settings::ProgressText};
};

/// Shows the progress by the fill amount of an image.
class FilledProgressBar final : public ProgressBar {
public:
    using ProgressBar::SetProgress;
    void SetProgress(float p_progress) override;
    float Interpolate(float p_progress) const override { return Clamp(p_progress, 0, 1); }
    float CurrentFill() const;

private:
    Part<Engine::Image> m_progressBar{*this, &Settings::ProgressBar};
};

struct LinearProgressBarSettings : ProgressBarSettings {
    float MinProgress = 0, MaxProgress = 1;
};
DERIVED_FIELDS(LinearProgressBarSettings, ProgressBarSettings, MinProgress, MaxProgress)

/// Shows the progress by the right anchor of a rectangle.
class LinearProgressBar final : public Engine::Extending<LinearProgressBarSettings, ProgressBar> {
public:
    using ProgressBar::SetProgress;
    void SetProgress(float p_progress) override;
    float Interpolate(float p_progress) const override {
        return Lerp(Own().MinProgress, Own().MaxProgress, p_progress);
    }
    float MaxProgress() const { return Own().MaxProgress; }
    void SetMaxProgress(float p_progress) { Own().MaxProgress = p_progress; }

private:
    Part<Engine::RectTransform> m_progressBar{*this, &Settings::ProgressBar};
};

}
