// While the world is closed, players see when it opens.
#include "backend/users/UserDBUtil.h"
#include "core/device/PushNotifications.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/TimedSessions.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::TimedSessions::UI {

using namespace Drovix::UI;
using Localization::TermTable::Translate;
using Native::EPermissionStatus;
using PushNotifications::PushNotificationsService;

struct TimedSessionOverlayUpdater : DrovSystem {
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        if (!player || player->Has<Players::InFTUe>() || Standing::IsWorldOpen(Role()))
            return Close<TimedSessionOverlay>(UI());
        UIEntity& overlay = Open<TimedSessionOverlay>(UI(), Config().Unique<OverlayConfigComponent>().TimedSession);
        SetDisplayed(overlay, true);
        ShowEntity(overlay, *Game().UniqueEntity<TimedSession>());
    }
};

struct TimedSessionOverlaySettings {
    LocalizedString OpenInTerm, OpenSoonTerm;
};
FIELDS(TimedSessionOverlaySettings, OpenInTerm, OpenSoonTerm)

/// This looks in each frame, because neither the passing of a timer nor a change of the device's settings causes an
/// event.
class TimedSessionOverlayView final
    : public Engine::ComponentWith<TimedSessionOverlaySettings, ScreenView<ViewOf<GameEntity>>> {
    void OnStart() override {
        OnClickOf("GetAlerted", [this] { m_notifPopup->Show(); });
        OnClickOf("NotifPopup/No", [this] { m_notifPopup->Hide(); });
        OnClickOf("NotifPopup/Yes", [this] {
            m_notifPopup->Hide();
            const EPermissionStatus status = PushNotificationsService->GetPermissionStatus();
            if (status == EPermissionStatus::Unknown) PushNotificationsService->PromptPermission({});
            if (status == EPermissionStatus::NotDetermined) Native::Permissions::OpenAppSettings();
        });
    }

    void OnUpdate() override {
        // A match may go on after the world has closed. It has the chosen cards in the same place, and then the buttons
        // of the results.
        m_info->Display(IsLinked() && !Role().uI.Is<CurrentMenu>() && !OfLocalPlayer<Episodes::InExploration>() &&
                        !Role().uI.Is<Episodes::UI::EpisodeResultsOverlay>());
        if (!IsLinked()) return;
        const auto* timer = Entity().TryGet<Times::Timer>();
        const Times::Duration left = timer ? TimeHelpers::GetRemaining(*timer, Role()) : Times::Duration();
        const bool isChanging = Entity().Is<TimedSessionInTransition>();
        // At the end of the countdown, the server removes the timer and asks the services whether the world is open.
        const bool isOpening =
            !timer || left <= Role().config.Unique<TimedSessionConfigComponent>().TransitionMinWaitDuration;
        m_opening->SetActive(isChanging && isOpening);
        m_closing->SetActive(isChanging && !isOpening);
        m_closed->SetActive(!isChanging);
        if (!isChanging) ShowPermission();
        m_remaining->SetText(left.Ticks < 1 ? Translate(Get().OpenSoonTerm)
                                            : Translate(Get().OpenInTerm) + " " + Shortly(left));
    }

    void ShowPermission() {
        const bool canAlert = PushNotificationsService->IsAvailable();
        const bool isAuthorized = PushNotificationsService->GetPermissionStatus() == EPermissionStatus::Authorized;
        m_getAlerted->SetActive(canAlert && !isAuthorized);
        m_willAlert->SetActive(canAlert && isAuthorized);
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        if (!isAuthorized || !user || std::exchange(m_isRegistered, true)) return;
        m_notifPopup->Hide();
        PushNotificationsService->SetUserId(user->Id);
    }

    /// A text such as "1h5m" or "4m30s". It adds one second, so that the text is never empty.
    static std::string Shortly(Times::Duration p_left) {
        const int32_t all = p_left.Ticks / Times::Duration::FromSeconds(1).Ticks + 1, hours = all / 3600;
        const auto part = [](int32_t p_count, char p_unit) {
            return p_count > 0 ? std::to_string(p_count) + p_unit : "";
        };
        return part(hours, 'h') + part(all / 60 % 60, 'm') + part(hours > 0 ? 0 : all % 60, 's');
    }

    Part<Engine::Object> m_opening{*this, "Opening"};
    Part<Engine::Object> m_closing{*this, "Closing"};
    Part<Engine::Object> m_closed{*this, "Closed"};
    Part<Engine::Object> m_getAlerted{*this, "GetAlerted"};
    Part<Engine::Object> m_willAlert{*this, "WillAlert"};
    Part<Engine::CanvasGroup> m_notifPopup{*this, "NotifPopup"};
    Part<Engine::CanvasGroup> m_info{*this, "Info"};
    Part<Engine::Label> m_remaining{*this, "Remaining"};
    bool m_isRegistered = false;
};

}

SCHEDULED(TimedSessions::UI::TimedSessionOverlayUpdater)
LISTED(TimedSessions::UI::TimedSessionOverlayView)
