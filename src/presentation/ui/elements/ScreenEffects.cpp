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

namespace Drovix::UI {

using Engine::CanvasGroup;
using Engine::Named;

struct ScreenEffectOverlaySpawner : DrovSystem {
    void Execute() {
        if (UI().Is<ScreenEffectOverlay>() || !Config().HasUnique<OverlayConfigComponent>()) return;
        UIEntity& overlay =
            AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<OverlayConfigComponent>().ScreenEffect);
        overlay.Set<ScreenEffectOverlay>(true);
        overlay.Add<Displayable>({true});
    }
};

struct ScreenFadeSettings {
    Curve AlphaCurve;  ///< over the time from 0 to 1
};
FIELDS(ScreenFadeSettings, AlphaCurve)

class ScreenFadeView final
    : public Engine::ComponentWith<ScreenFadeSettings, Views::ReactiveObjectView<UIEntity, ScreenFade>> {
    void OnChanged(UIEntity&, const ScreenFade& p_fade) override {
        Named<Engine::Image>(Owner(), "Fade").SetColor(p_fade.Color);
        m_fadeCoroutine.Stop();
        m_fadeCoroutine = Engine::StartRoutine(Fade(p_fade.Duration.Seconds()));
    }
    void OnRemoved(UIEntity&, Removed<ScreenFade>) override {
        m_fadeCoroutine.Stop();
        Group().SetAlpha(0);
    }
    void OnUnlinked() override { m_fadeCoroutine.Stop(); }

    Engine::Routine Fade(float p_seconds) {
        for (const double start = Engine::GameTime(); Engine::GameTime() < start + p_seconds;) {
            Group().SetAlpha(Get().AlphaCurve.Evaluate(static_cast<float>(Engine::GameTime() - start) / p_seconds));
            co_await Engine::NextFrame();
        }
        Group().SetAlpha(0);
    }
    CanvasGroup& Group() const { return Named<CanvasGroup>(Owner(), "Fade"); }

    Engine::RunningRoutine m_fadeCoroutine;
};

class VignetingView final : public Views::ReactiveObjectView<UIEntity, Vigneting> {
    void OnChanged(UIEntity&, const Vigneting& p_vignette) override {
        Named<CanvasGroup>(Owner(), "Vignette").SetAlpha(p_vignette.Alpha);
    }
    void OnRemoved(UIEntity& p_overlay, Removed<Vigneting>) override { OnChanged(p_overlay, {}); }
};

}

SCHEDULED(UI::ScreenEffectOverlaySpawner)
LISTED(UI::ScreenFadeView)
LISTED(UI::VignetingView)
