// A panel that shows one message at a time, the newest first. Notifications wait meanwhile.
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Guidance.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI::InfoWindow {

using Players::LocalPlayer;

// Passes messages to a panel through a single reference. InfoWindowDisplayer chooses a waiting
// message, marks it as shown and writes its Id into the InfoWindowRef of the overlay; the view
// looks that Id up, sets the text and fades the window in. When the timer of the message finishes,
// InfoWindowAutoHider puts the reference back to 0 and destroys the message, and the view fades
// out.
struct InfoWindowOverlaySpawner final : PlayerUISpawner<&OverlayConfigComponent::InfoWindow> {};

struct InfoWindowAutoHider : DrovSystem {
    static constexpr auto Whom = AllOf<InfoWindow, InfoWindowShown, Times::TimerFinished>();
    bool IsReady() { return UI().HasUnique<InfoWindowOverlay>(); }
    void Update(UIEntity& p_message) {
        // The view reacts to a change of this component, not to the end of the message, so without
        // the reset the window would stay up. Notifications also wait until the reference is 0
        // again.
        UI().UniqueEntity<InfoWindowOverlay>()->Replace<InfoWindowOverlay>({0});
        p_message.Set<Destroyed>(true);
    }
};

struct InfoWindowDisplayer : DrovSystem {
    static constexpr auto Whom = AllOf<InfoWindow>().NoneOf<InfoWindowShown>();

    bool IsReady() {
        const GameEntity* player = LocalPlayerOf(Game());
        return UI().HasUnique<InfoWindowOverlay>() && player && !player->Has<Cinematics::CinematicRef>() &&
               !UI().Is<CurrentMenu>() && !UI().Is<InfoWindowShown>() && !IsLoadingScreenUp(UI());
    }

    void UpdateAll(UIEntities p_waiting) {
        const uint32_t now = TimeHelpers::Now(Role());
        UIEntity* newest = nullptr;
        for (UIEntity* message : p_waiting) {
            const uint32_t tick = message->Get<InfoWindow>().CreationTick;
            // Messages dated in the future are passed over. At tick 100, with messages of 90, 98
            // and 105, the one of 98 is chosen. Of two with the same tick, the first one found
            // stays.
            if (tick <= now && (!newest || tick > newest->Get<InfoWindow>().CreationTick)) newest = message;
        }
        if (!newest) return;
        const Times::Duration duration = newest->Get<InfoWindow>().DisplayDuration;
        // A duration of 0 ticks gives no Timer, so InfoWindowAutoHider never matches such a
        // message and doesn't end it.
        if (duration.Ticks > 0) newest->Replace<Times::Timer>({now, duration});
        newest->Set<InfoWindowShown>(true);
        UI().UniqueEntity<InfoWindowOverlay>()->Replace<InfoWindowOverlay>({newest->Get<Id>().Value});
    }
};

struct InfoWindowSettings {
    Times::Duration FadeDuration{8};
};
FIELDS(InfoWindowSettings, FadeDuration)

class InfoWindowOverlayView final : public UIView<InfoWindowSettings, InfoWindowOverlay> {
    void OnChanged(UIEntity&, const InfoWindowOverlay& p_overlay) override {
        const UIEntity* message = Role().uI.Find<Indices::Id>(p_overlay.InfoWindowRef);
        const auto* shown = message ? message->TryGet<InfoWindow>() : nullptr;
        float seconds = Get().FadeDuration.Seconds();
        // When there is no message, the old text is left in place, so that the window doesn't go
        // blank while it fades out.
        if (shown) m_message->SetText(shown->Text.value_or(""));
        if (shown && m_fade.IsActive()) seconds = std::max(0.f, seconds - m_fade.Elapsed());
        m_fade = Engine::TweenAlpha(*m_window, shown ? 1 : 0, seconds);
    }

    Part<Engine::Label> m_message{*this, "Message"};
    Part<Engine::CanvasGroup> m_window{*this, "Window"};
    Engine::RunningTween m_fade;
};

}

SCHEDULED(UI::InfoWindow::InfoWindowOverlaySpawner)
SCHEDULED(UI::InfoWindow::InfoWindowAutoHider)
SCHEDULED(UI::InfoWindow::InfoWindowDisplayer)
LISTED(UI::InfoWindow::InfoWindowOverlayView)
