// While the world is closed, players see when it opens.
#include "backend/users/UserDBUtil.h"
#include "core/device/PushNotifications.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/ui/Overlays.h"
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
        const GameEntity* player = Game().UniqueEntity<Players::LocalPlayer>();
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
    : public Engine::ComponentWith<TimedSessionOverlaySettings, ScreenView<Views::ObjectView<GameEntity>>> {
    void OnStart() override {
        OnClickOf("GetAlerted", [this] { Group("NotifPopup").Show(); });
        OnClickOf("NotifPopup/No", [this] { Group("NotifPopup").Hide(); });
        OnClickOf("NotifPopup/Yes", [this] {
            Group("NotifPopup").Hide();
            const EPermissionStatus status = PushNotificationsService->GetPermissionStatus();
            if (status == EPermissionStatus::Unknown) PushNotificationsService->PromptPermission({});
            if (status == EPermissionStatus::NotDetermined) Native::Permissions::OpenAppSettings();
        });
    }

    void OnUpdate() override {
        Group("Info").Display(IsLinked() && !Role().uI.Is<CurrentMenu>());
        if (!IsLinked()) return;
        const auto* timer = Entity().TryGet<Times::Timer>();
        const Times::Duration left = timer ? TimeHelpers::GetRemaining(*timer, Role()) : Times::Duration();
        const bool isChanging = Entity().Is<TimedSessionInTransition>();
        const bool isOpening =
            timer && left <= Role().config.Unique<TimedSessionConfigComponent>().TransitionMinWaitDuration;
        Part("Opening").SetActive(isChanging && isOpening);
        Part("Closing").SetActive(isChanging && !isOpening);
        Part("Closed").SetActive(!isChanging);
        if (!isChanging) ShowPermission();
        Label("Remaining")
            .SetText(left.Ticks < 1 ? Translate(Get().OpenSoonTerm)
                                    : Translate(Get().OpenInTerm) + " " + Shortly(left));
    }

    void ShowPermission() {
        const bool isAuthorized = PushNotificationsService->GetPermissionStatus() == EPermissionStatus::Authorized;
        Part("GetAlerted").SetActive(!isAuthorized);
        Part("WillAlert").SetActive(isAuthorized);
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        if (!isAuthorized || !user || std::exchange(m_isRegistered, true)) return;
        Group("NotifPopup").Hide();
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

    bool m_isRegistered = false;
};

}

SCHEDULED(TimedSessions::UI::TimedSessionOverlayUpdater)
LISTED(TimedSessions::UI::TimedSessionOverlayView)
