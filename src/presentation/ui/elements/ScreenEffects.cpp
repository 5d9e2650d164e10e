// Effects over the whole picture, but below the interface: a fade, and dark edges.
#include "core/assets/AssetsExtensions.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/ui/Elements.h"
#include "data/ui/Overlays.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

using Engine::CanvasGroup;

struct ScreenEffectOverlaySpawner : DrovSystem {
    void Execute() {
        const auto* config = Config().TryUnique<OverlayConfigComponent>();
        // Without the config, nothing is made and a later run tries again. The flag set below
        // keeps further runs from making a second overlay.
        if (UI().Is<ScreenEffectOverlay>() || !config) return;
        UIEntity& overlay = AddEntityTemplateInstance(UI().CreateEntity(), config->ScreenEffect);
        overlay.Set<ScreenEffectOverlay>(true);
        overlay.Add<Displayable>({true});
    }
};

struct ScreenFadeSettings {
    Curve AlphaCurve;  ///< over the time from 0 to 1
};
FIELDS(ScreenFadeSettings, AlphaCurve)

class ScreenFadeView final : public UIView<ScreenFadeSettings, ScreenFade> {
    void OnChanged(UIEntity&, const ScreenFade& p_fade) override {
        m_fade->SetColor(p_fade.Color);
        m_fadeCoroutine.Start(Fade(p_fade.Duration.Seconds()));
    }
    // The routine is stopped first, because it would otherwise set the alpha again in the next
    // frame.
    void OnRemoved(UIEntity&, Removed<ScreenFade>) override {
        m_fadeCoroutine.Stop();
        m_group->SetAlpha(0);
    }

    // The curve is read at the elapsed share of the duration: 0.5 seconds into a fade of 2
    // seconds, that is 0.25. With a duration of 0 the loop body never runs, so nothing is divided
    // by zero.
    Engine::Routine Fade(float p_seconds) {
        for (const double start = Engine::GameTime(); Engine::GameTime() < start + p_seconds;) {
            m_group->SetAlpha(Get().AlphaCurve.Evaluate(static_cast<float>(Engine::GameTime() - start) / p_seconds));
            co_await Engine::NextFrame();
        }
        // The last frame of the loop lies before the end of the curve, and the curve need not end
        // at 0, so the picture is cleared here.
        m_group->SetAlpha(0);
    }

    Part<Engine::Image> m_fade{*this, "Fade"};
    // The same object as the image: the colour is set once for each change, while the alpha of the
    // group is animated.
    Part<CanvasGroup> m_group{*this, "Fade"};
    Views::LinkedRoutine m_fadeCoroutine{*this};
};

class VignetingView final : public ViewOf<UIEntity, Vigneting> {
    void OnChanged(UIEntity&, const Vigneting& p_vignette) override { m_vignette->SetAlpha(p_vignette.Alpha); }
    // A default Vigneting takes the alpha back to its initial value.
    void OnRemoved(UIEntity& p_overlay, Removed<Vigneting>) override { OnChanged(p_overlay, {}); }

    Part<CanvasGroup> m_vignette{*this, "Vignette"};
};

}

SCHEDULED(UI::ScreenEffectOverlaySpawner)
LISTED(UI::ScreenFadeView)
LISTED(UI::VignetingView)
