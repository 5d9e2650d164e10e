// The overlay that all cinematics share: when it is visible, its colour, bars and fades, and its buttons.
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/cinematics/CinematicUI.h"
#include "data/cinematics/Cinematics.h"
#include "data/cinematics/Lighting.h"
#include "data/ui/Hud.h"
#include "data/ui/Overlays.h"
#include "engine/Loop.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Image.h"
#include "presentation/cinematics/Watching.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Cinematics::UI {

using namespace Cinematics::Inputs;
using Drovix::UI::EHudMask;
using Drovix::UI::HudMaskModifier;
using Drovix::UI::IsDisplayed;
using Drovix::UI::ScreenView;
using Drovix::UI::SetDisplayed;
using Engine::Image;

// Shows one shared overlay entity while the local player has a CinematicRef, and for a short delay
// afterwards. The systems decide when it is displayed, save and restore the sun's light around it,
// and put fade components on it. The views react to the components of that entity with colours,
// bars, tweens and buttons, and send commands such as CinematicStop and CinematicEnd back. The
// fade components stay on the overlay until it is hidden, so their ids also tell the adders which
// cinematic has already been served.
struct CinematicUISpawner final : Drovix::UI::UISpawner<&CinematicConfigComponent::CinematicUI> {};

// Moves the overlay through three states: displayed while the player has a cinematic, still
// displayed while the hide timer runs, then hidden.
struct CinematicUIDisplayer : DrovSystem {
    static constexpr auto Whom = AllOf<CinematicUI>();

    // CopyLight dereferences both entities without a check, so neither may be missing.
    bool IsReady() { return Game().Is<Rendering::Sun>() && Game().Is<Rendering::CachedSun>(); }
    void Update(UIEntity& p_overlay) {
        const GameEntity* player = LocalPlayerOf(Game());
        if (player && player->Has<CinematicRef>()) {
            // A cinematic that begins within the hide delay of the previous one cancels the
            // pending hide, and the overlay stays up between the two.
            Times::RemoveTimer(p_overlay);
            // Has to come before SetDisplayed: only the step from hidden to displayed may fill the
            // cache. A later copy would overwrite the saved light with that of the sequence.
            if (!IsDisplayed(&p_overlay)) CopyLight<Rendering::Sun, Rendering::CachedSun>();
            SetDisplayed(p_overlay, true);
        } else if (IsDisplayed(&p_overlay) && !p_overlay.Has<Times::Timer>()) {
            // The new timer keeps this branch from running again, so the light is restored once
            // and the delay is not restarted.
            p_overlay.Add<Times::Timer>({TimeHelpers::Now(Role()), p_overlay.Get<CinematicUI>().HideDelay});
            CopyLight<Rendering::CachedSun, Rendering::Sun>();
        } else if (IsDisplayed(&p_overlay) && p_overlay.Is<Times::TimerFinished>()) {
            SetDisplayed(p_overlay, false);
            // The colour is cleared only after hiding, so the next cinematic does not open with
            // the last colour of this one.
            p_overlay.Change<CinematicUI>([](CinematicUI& p_ui) { p_ui.ScreenColor = {}; });
        }
    }

private:
    // Does not copy the light itself: it leaves a request on the source entity that names the
    // target by its id.
    template <class TFrom, class TTo>
    void CopyLight() const {
        const GameEntity* target = Game().UniqueEntity<TTo>();
        GameEntity* source = Game().UniqueEntity<TFrom>();
        source->Replace<Rendering::CopyLightingComponents>({target->Get<Id>().Value});
    }
};

// Puts TFade on the overlay for a cinematic whose AutoFade contains BIT. The derived systems
// choose with Whom at which stage of the cinematic that happens.
template <class TFade, EAutoFade BIT>
struct AAutoFadeAdder : DrovSystem {
    // Update dereferences the unique overlay, so it must exist first.
    bool IsReady() { return UI().HasUnique<CinematicUI>(); }
    void Update(GameEntity& p_cinematic) {
        UIEntity& overlay = *UI().UniqueEntity<CinematicUI>();
        const Cinematic& cinematic = p_cinematic.Get<Cinematic>();
        const uint32_t id = p_cinematic.Get<Id>().Value;
        // The cinematic matches for many updates, but its fade is added once. A fade left by
        // another cinematic has a different id and is replaced.
        if (overlay.Has<TFade>() && overlay.Get<TFade>().CinematicId == id) return;
        // AutoFade is tested as a set of bits, so a cinematic with both bits set gets both fades.
        // A duration of zero ticks adds none.
        if (cinematic.FadeDuration.Ticks > 0 && (static_cast<int>(cinematic.AutoFade) & static_cast<int>(BIT)))
            overlay.Replace<TFade>({id, cinematic.FadeDuration});
    }
};
struct CinematicAutoFadeInAdder : AAutoFadeAdder<CinematicAutoFadeIn, EAutoFade::FadeIn> {
    static constexpr auto Whom = AllOf<Cinematic, CinematicWithInfiniteDuration>();
};
// CinematicEnding delays this fade until the cinematic is about to end, while the fade-in is added
// without waiting for it.
struct CinematicAutoFadeOutAdder : AAutoFadeAdder<CinematicAutoFadeOut, EAutoFade::FadeOut> {
    static constexpr auto Whom = AllOf<Cinematic, CinematicWithInfiniteDuration, CinematicEnding>();
};

// Waits until the overlay is hidden. If the components went earlier, the adders would find no
// matching id and start the same fade again.
struct CinematicAutoFadeCleaner : DrovSystem {
    static constexpr auto Whom = AllOf<CinematicUI>().AnyOf<CinematicAutoFadeIn, CinematicAutoFadeOut>();
    void Update(UIEntity& p_overlay) {
        if (IsDisplayed(&p_overlay)) return;
        // AnyOf promises only one of the two components, hence TryRemove for both.
        p_overlay.TryRemove<CinematicAutoFadeIn>();
        p_overlay.TryRemove<CinematicAutoFadeOut>();
    }
};

class CinematicUIView final : public ScreenView<ViewOf<UIEntity, CinematicUI>> {
    void OnChanged(UIEntity& p_overlay, const CinematicUI& p_ui) override {
        m_blackScreen->SetColor(p_ui.ScreenColor);
        m_blackBars->SetActive(p_ui.BlackBarsEnabled);
        // The bars would cover a part of the settings button.
        if (p_overlay.Has<HudMaskModifier>())
            p_overlay.Change<HudMaskModifier>([&](HudMaskModifier& p_modifier) {
                // The settings bit is cleared first and set again only when the bars are on. The
                // other bits of ForceHide keep their values, so what else is hidden stays hidden.
                const auto settings = static_cast<int32_t>(EHudMask::Settings);
                const auto hidden = static_cast<int32_t>(p_modifier.ForceHide) & ~settings;
                p_modifier.ForceHide = static_cast<EHudMask>(p_ui.BlackBarsEnabled ? hidden | settings : hidden);
            });
    }
    // Sends a default CinematicUI through OnChanged, so colour, bars and HUD mask are reset by the
    // same code that set them.
    void OnRemoved(UIEntity& p_overlay, Removed<CinematicUI>) override { OnChanged(p_overlay, {}); }

    /// The curtain is closed before, between and after sequences, because the camera has no place then, and the player
    /// is moved to or from the origin.
    void OnLateUpdate() override {
        if (!IsLinked()) return;
        const GameEntity* cinematic = PresentCinematic(Role().game);
        // Being on stage takes both the start time and the loaded report. In the first such frame
        // the exchange returns false and the curtain stays closed; in the second it returns true
        // and the curtain opens. When the cinematic goes, the curtain closes in the same frame.
        const bool isOnStage = cinematic && cinematic->Has<CinematicStartTime>() && cinematic->Has<CinematicLoaded>();
        // The curtain opens one frame later, because the sequence may be updated after this view.
        m_curtain->SetActive(!std::exchange(m_wasOnStage, isOnStage) || !isOnStage);
    }

    Part<Image> m_blackScreen{*this, "BlackScreen"};
    Part<Engine::Object> m_blackBars{*this, "BlackBars"};
    Part<Engine::Object> m_curtain{*this, "Curtain"};
    bool m_wasOnStage = false;
};

// The fade-in starts from this colour as it is; the fade-out uses it with an alpha of 0 and raises
// the alpha to 1.
struct AutoFadeSettings {
    Color FadeColor{0, 0, 0, 1};
};
FIELDS(AutoFadeSettings, FadeColor)

template <class TFade>
using AAutoFadeView = Engine::ComponentWith<AutoFadeSettings, ScreenView<ViewOf<UIEntity, TFade>>>;

class CinematicAutoFadeInView final : public AAutoFadeView<CinematicAutoFadeIn> {
    // A change during a running fade does not restart it.
    void OnChanged(UIEntity&, const CinematicAutoFadeIn& p_fade) override {
        if (!m_fading.IsRunning()) m_fading.Start(Fade(p_fade));
    }

    // Covers the screen at once, waits for the cinematic to start, then clears the cover. The
    // parameter is a copy because the routine goes on after OnChanged has returned.
    Engine::Routine Fade(CinematicAutoFadeIn p_fade) {
        m_fadeIn->SetColor(Get().FadeColor);
        while (IsWaiting(p_fade.CinematicId)) co_await Engine::NextFrame();
        // When the cinematic vanished during the wait there is nothing to fade into, so a duration
        // of 0 takes the cover away without a visible fade.
        const bool isThere = Role().game.Find<Indices::Id>(p_fade.CinematicId);
        const Engine::Tween fade = TweenAlpha(*m_fadeIn, 0, isThere ? p_fade.Duration.Seconds() : 0);
        while (fade.IsActive()) co_await Engine::NextFrame();
    }

    // Ends the wait also when the cinematic no longer exists; otherwise the screen would stay
    // covered.
    bool IsWaiting(uint32_t p_id) const {
        const GameEntity* cinematic = Role().game.Find<Indices::Id>(p_id);
        return cinematic && (!cinematic->Has<CinematicStartTime>() || Drovix::UI::IsLoadingScreenUp(Role().uI));
    }

    Part<Image> m_fadeIn{*this, "FadeIn"};
    Views::LinkedRoutine m_fading{*this};
};

class CinematicAutoFadeOutView final : public AAutoFadeView<CinematicAutoFadeOut> {
    void OnChanged(UIEntity&, const CinematicAutoFadeOut& p_fade) override {
        if (!m_fading.IsRunning()) m_fading.Start(Fade(p_fade));
    }

    // Darkens the screen, then asks for the end of the cinematic until its entity is gone.
    Engine::Routine Fade(CinematicAutoFadeOut p_fade) {
        Color clear = Get().FadeColor;
        clear.A = 0;
        m_fadeOut->SetColor(clear);
        const Engine::Tween fade = TweenAlpha(*m_fadeOut, 1, p_fade.Duration.Seconds());
        while (fade.IsActive()) co_await Engine::NextFrame();
        // The loop runs per frame but sends once per tick: frames at ticks 41, 41 and 42 send on
        // the first and the third.
        uint32_t sentTick = 0;
        for (; Role().game.Find<Indices::Id>(p_fade.CinematicId); co_await Engine::NextFrame())
            if (const uint32_t now = TimeHelpers::Now(Role()); std::exchange(sentTick, now) != now)
                Send<CinematicEnd>({p_fade.CinematicId});
        // Reached only when the cinematic no longer exists, so the cover hides the picture until
        // then.
        m_fadeOut->SetColor(clear);
    }

    Part<Image> m_fadeOut{*this, "FadeOut"};
    Views::LinkedRoutine m_fading{*this};
};

class CinematicUIButtonsView final : public ScreenView<ViewOf<UIEntity, CinematicUIButtons>> {
    // Both buttons share this wait: a click at 10.0 s blocks either of them until 11.0 s.
    static constexpr double MIN_SECONDS_BETWEEN_CLICKS = 1;

    void OnStart() override {
        // The handlers are registered once and read m_buttons at the time of the click, so they
        // follow later changes of the component.
        OnClickOf("Confirm", [this] { Run(m_buttons.ConfirmBehaviour); });
        OnClickOf("Cancel", [this] { Run(m_buttons.CancelBehaviour); });
    }
    void OnChanged(UIEntity&, const CinematicUIButtons& p_buttons) override {
        m_buttons = p_buttons;
        m_cancel->SetActive(p_buttons.CancelButtonVisible);
        m_answers->Show();
    }
    void OnRemoved(UIEntity&, Removed<CinematicUIButtons>) override { m_answers->Hide(); }

    void Run(ECinematicButtonsBehaviour p_behaviour) {
        if (Engine::GameTime() < m_nextClickTime) return;
        m_nextClickTime = Engine::GameTime() + MIN_SECONDS_BETWEEN_CLICKS;
        const auto* cinematic = OfLocalPlayer<CinematicRef>();
        // Behaviours other than Stop and Resume send nothing, yet the click still starts the wait.
        if (cinematic && p_behaviour == ECinematicButtonsBehaviour::Stop) Send<CinematicStop>({cinematic->Id, true});
        if (cinematic && p_behaviour == ECinematicButtonsBehaviour::Resume) Send<CinematicResume>({cinematic->Id});
    }

    Part<Engine::Object> m_cancel{*this, "Cancel"};
    Part<Engine::CanvasGroup> m_answers{*this, "Answers"};
    CinematicUIButtons m_buttons;
    double m_nextClickTime = 0;  // not a tick, because the clock of the next server may be behind
};

struct SkipButtonSettings {
    Times::Duration TimeBeforeDisplay{60};
};
FIELDS(SkipButtonSettings, TimeBeforeDisplay)

class SkipCinematicButton final : public Engine::ComponentWith<SkipButtonSettings, ScreenView<>> {
    void OnStart() override {
        OnClickOf("Skip", [this] {
            if (const auto* cinematic = OfLocalPlayer<CinematicRef>()) Send<CinematicStop>({cinematic->Id, false});
        });
    }

    void OnLateUpdate() override {
        const uint32_t id = SkippableId();
        // The delay starts anew when the id changes, also after a spell of 0, as when the loading
        // screen comes up. With a delay of 3 s, an id that appears at 100 s shows the button from
        // 103 s.
        if (std::exchange(m_skippableId, id) != id) m_showTime = Engine::GameTime() + Get().TimeBeforeDisplay.Seconds();
        m_skip->Display(id != 0 && Engine::GameTime() >= m_showTime);
    }

    /// The id of the cinematic that can be skipped; 0 when there is none.
    uint32_t SkippableId() const {
        if (!IsLinked() || IsDisplayed(Role().uI.UniqueEntity<Drovix::UI::LoadingScreen>())) return 0;
        const GameEntity* cinematic = PresentCinematic(Role().game);
        const bool isSkippable = cinematic && cinematic->GetOrDefault<Cinematic>().Skippable;
        return isSkippable ? cinematic->Get<Id>().Value : 0;
    }

    Part<Engine::CanvasGroup> m_skip{*this, "Skip"};
    uint32_t m_skippableId = 0;
    double m_showTime = 0;
};

}

SCHEDULED(Cinematics::UI::CinematicUISpawner)
SCHEDULED(Cinematics::UI::CinematicUIDisplayer)
SCHEDULED(Cinematics::UI::CinematicAutoFadeInAdder)
SCHEDULED(Cinematics::UI::CinematicAutoFadeOutAdder)
SCHEDULED(Cinematics::UI::CinematicAutoFadeCleaner)
LISTED(Cinematics::UI::CinematicUIView)
LISTED(Cinematics::UI::CinematicAutoFadeInView)
LISTED(Cinematics::UI::CinematicAutoFadeOutView)
LISTED(Cinematics::UI::CinematicUIButtonsView)
LISTED(Cinematics::UI::SkipCinematicButton)
