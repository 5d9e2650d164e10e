// Bars, with or without a caption "3 / 10". Main thread only.
#pragma once
#include "engine/ui/Authored.h"

namespace Drovix::UI {

struct ProgressBarSettings {
    PartName ProgressBar = "Fill";
    std::string ProgressText = "Text";  ///< below it, if it has one
};
FIELDS(ProgressBarSettings, ProgressBar, ProgressText)

class ProgressBar : public Engine::Authored<ProgressBarSettings> {
public:
    virtual void SetProgress(float p_progress) = 0;
    void SetProgress(float p_progress, int32_t p_current, int32_t p_maximum);
    void SetProgress(float p_progress, float p_current, float p_maximum);  ///< the caption is rounded
    /// A progress from 0 to 1 in the bar's own range: what an animation steps towards.
    virtual float Interpolate(float p_progress) const = 0;
    void SetToMin() { SetProgress(0); }
};

/// By the fill amount of an image.
class FilledProgressBar final : public ProgressBar {
public:
    using ProgressBar::SetProgress;
    void SetProgress(float p_progress) override;
    float Interpolate(float p_progress) const override { return Clamp(p_progress, 0, 1); }
    float CurrentFill() const;
};

struct LinearProgressBarSettings : ProgressBarSettings {
    float MinProgress = 0, MaxProgress = 1;
};
DERIVED_FIELDS(LinearProgressBarSettings, ProgressBarSettings, MinProgress, MaxProgress)

/// By the right anchor of a rectangle.
class LinearProgressBar final : public Engine::Extending<LinearProgressBarSettings, ProgressBar> {
public:
    using ProgressBar::SetProgress;
    void SetProgress(float p_progress) override;
    float Interpolate(float p_progress) const override {
        return Lerp(Own().MinProgress, Own().MaxProgress, p_progress);
    }
    float MaxProgress() const { return Own().MaxProgress; }
    void SetMaxProgress(float p_progress) { Own().MaxProgress = p_progress; }
};

}
