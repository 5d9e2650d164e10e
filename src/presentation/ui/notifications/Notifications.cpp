// A notification gets the defaults of its type, waits for a free place, and is shown until its time is over.
#include <algorithm>
#include <set>

#include "core/assets/AssetsExtensions.h"
#include "core/assets/Catalogues.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/meta/Leveling.h"
#include "data/net/ClientIds.h"
#include "data/net/Connections.h"
#include "data/ui/Elements.h"
#include "data/ui/Guidance.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "engine/Log.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/social/Mutes.h"
#include "net/commands/CommandHandler.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::UI::Notifications {

using Users::UI::Inputs::CloseNotification;
using Views::ClientViewPrefab;
using Views::ShouldLoadView;

/// State of a client: the notification of the newest phrase or ping. It may be on the screen, or gone already.
struct LastSpeech {
    EntityHandle<UIEntity> Notification;
    bool IsWaiting() const { return Notification && !Notification.Get()->Has<ShouldLoadView>(); }
};

struct ServerNotificationHandler : CommandHandler<ServerNotification> {
    bool IsReady() override { return Config().HasUnique<NotificationConfigComponent>(); }

    void Handle(const ServerNotification& p_sent, const Command& p_command) override {
        // Only the server may send these: a player must not be able to write on another player's screen.
        if (p_command.Source && p_command.Source != Networking::SERVER_ID &&
            p_command.Source != Networking::FAKE_LOCAL_ID)
            return;
        const Text speaker = Audio::Voice::SpeakerIn(p_sent.Variables);
        // In a full village, so many players speak and ping that this would hold up all other notices. So only one of
        // them waits for a place. The others can still be seen over their speakers, or on the ground.
        auto& last = Role().State<LastSpeech>();
        if (speaker && (last.IsWaiting() || Audio::Voice::HasMuted(Role(), speaker))) return;
        auto text = Localization::LocalizedTextProvider::WithTerm(p_sent.Term);
        const std::vector<Text>& pairs = p_sent.Variables;
        if (pairs.size() % 2 == 0)
            for (size_t i = 0; i < pairs.size(); i += 2)  // the values are mostly names that players have chosen
                text.WithLocalVariable(pairs[i].value_or(""), NotificationsUtil::ToMarkup(View(pairs[i + 1])));

        UIEntity& notification = NotificationsUtil::CreateNotification(UI(), text.GetText(), p_sent.Type);
        const AssetReference& usual = Config().Unique<NotificationConfigComponent>().ServerDefaultColor;
        if (p_sent.BackgroundColor && p_sent.BackgroundColor.RuntimeKey() != usual.RuntimeKey())
            notification.Add<NotificationBackground>({p_sent.BackgroundColor});
        if (speaker) last.Notification = notification;
    }
};

struct NotificationsOverlaysCreator final : DelayedInitSystem {
    bool IsReady() override { return Config().HasUnique<NotificationConfigComponent>(); }
    void Setup() override {
        for (const NotificationTypeConfig& type : Config().Unique<NotificationConfigComponent>().TypeConfigs) {
            UIEntity& overlay = AddEntityTemplateInstance(UI().CreateEntity(), type.Overlay);
            overlay.Add<Displayable>({true});
            overlay.Add<NotificationsOverlay>({type.Type});
        }
    }
};

struct ANotificationSystem : DrovSystem {
    bool IsReady() { return Config().HasUnique<NotificationConfigComponent>(); }

protected:
    const NotificationTypeConfig* ConfigOf(const UIEntity& p_notification) const {
        return NotificationsUtil::GetConfig(Config().Unique<NotificationConfigComponent>(),
                                            p_notification.Get<Notification>().Type);
    }
};

template <class T, auto DEFAULT>
struct DefaultAdder : ANotificationSystem {
    static constexpr auto Whom = AllOf<Notification>().template NoneOf<T>();
    void Update(UIEntity& p_notification) {
        if (const auto* type = ConfigOf(p_notification)) p_notification.Add<T>({type->*DEFAULT});
    }
};

struct NotificationDefaultDurationAdder : DefaultAdder<NotificationDuration, &NotificationTypeConfig::DefaultDuration> {
};
struct NotificationDefaultSoundAdder : DefaultAdder<NotificationSound, &NotificationTypeConfig::DefaultSoundAsset> {};
struct NotificationDefaultBackgroundAdder
    : DefaultAdder<NotificationBackground, &NotificationTypeConfig::DefaultBackgroundColor> {};

struct NotificationCreationTickAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Notification>().NoneOf<NotificationCreationTick>();
    bool IsReady() { return Game().HasUnique<Times::LocalTick>(); }
    void Update(UIEntity& p_notification) {
        p_notification.Add<NotificationCreationTick>({TimeHelpers::RunTicks(Role())});
    }
};

struct NotificationViewAdder : ANotificationSystem {
    static constexpr auto Whom = AllOf<Notification>().NoneOf<ClientViewPrefab>();

    void Update(UIEntity& p_notification) {
        if (const auto* type = ConfigOf(p_notification)) {
            p_notification.Add<ClientViewPrefab>({{type->NotificationView.RuntimeKey()}, true});
            p_notification.Replace<Displayable>({true});
            return;
        }
        p_notification.Set<Destroyed>(true);
        const ENotificationType unknown = p_notification.Get<Notification>().Type;
        if (m_reported.insert(unknown).second)
            Engine::WriteLog(Engine::ELogLevel::Error,
                             "No configuration for notifications of type " + std::to_string(static_cast<int>(unknown)));
    }

private:
    std::set<ENotificationType> m_reported;
};

struct NotificationViewLoader : ANotificationSystem {
    static constexpr auto Whom = AllOf<Notification, NotificationCreationTick>().NoneOf<ShouldLoadView>();

    void UpdateAll(UIEntities p_waiting) {
        const GameEntity* player = LocalPlayerOf(Game());
        if (IsPaused(player)) return;
        const auto tickOf = [](const UIEntity* p_one) { return p_one->Get<NotificationCreationTick>().Value; };
        const auto asks = [](const UIEntity* p_one) { return p_one->Has<NotificationButtons>(); };
        m_queue.assign(p_waiting.begin(), p_waiting.end());
        std::ranges::stable_sort(m_queue, {},
                                 [&](const UIEntity* p_one) { return std::pair(!asks(p_one), tickOf(p_one)); });

        // The button for a new card takes the place of one notification. A type with only one place keeps it: some
        // players never choose a card, and would miss everything.
        const size_t reserved = player && player->Has<Leveling::LevelUp>() ? 1 : 0;
        for (UIEntity* next : m_queue) {
            if (tickOf(next) > TimeHelpers::RunTicks(Role())) continue;
            // A cry for help is for its moment. All other news can wait.
            const bool isSpeech = next == Role().State<LastSpeech>().Notification.Get();
            if (isSpeech && TimeHelpers::RunTicks(Role()) - tickOf(next) > LONGEST_WAIT_OF_SPEECH) {
                next->Set<Destroyed>(true);
                continue;
            }
            const auto* type = ConfigOf(*next);
            if (!type) continue;
            const size_t most = type->MaxConcurrentNotifications, places = most > 1 ? most - reserved : most;
            // Over a menu there is room for one, and a second one hides it.
            if (!asks(next) && IsMenuOpen(UI()) && IsReading(type->Type)) continue;
            if (UI().Find<Indices::VisibleNotifications>(type->Type).size() < places) next->Set<ShouldLoadView>(true);
        }
    }

private:
    static constexpr uint32_t LONGEST_WAIT_OF_SPEECH = 300;  // ticks

    /// True while the player can't have read the last notice.
    bool IsReading(ENotificationType p_type) const {
        constexpr int32_t TICKS_TO_READ = 70;
        for (const UIEntity& shown : UI().Find<Indices::VisibleNotifications>(p_type)) {
            const auto* timer = shown.TryGet<Times::Timer>();
            if (shown.Has<NotificationButtons>()) continue;
            if (!timer || TimeHelpers::GetElapsed(*timer, Role()).Ticks < TICKS_TO_READ) return true;
        }
        return false;
    }
    bool IsPaused(const GameEntity* p_player) const {
        if (!Game().HasUnique<Times::Tick>() || IsLoadingScreenUp(UI())) return true;
        // While the world is closed, players can use the menus of the village during the film.
        if (p_player && (!p_player->Has<Factions::FactionRef>() ||
                         (p_player->Has<Cinematics::CinematicRef>() && !UI().Is<HQ::UI::HQOverlay>())))
            return true;
        return UI().UniqueOrDefault<InfoWindow::InfoWindowOverlay>().InfoWindowRef != 0;
    }

    std::vector<UIEntity*> m_queue;
};

struct NotificationTimerAdder : DrovSystem {
    static constexpr auto Whom = AllOf<NotificationDuration, ShouldLoadView>().NoneOf<Times::Timer>();
    void Update(UIEntity& p_shown) {
        p_shown.Add<Times::Timer>({TimeHelpers::Now(Role()), p_shown.Get<NotificationDuration>().Duration});
    }
};

struct TimedNotificationCloser : DrovSystem {
    static constexpr auto Whom = AllOf<Notification, Times::Timer, Times::TimerFinished>();
    void Update(UIEntity& p_notification) { p_notification.Set<Destroyed>(true); }
};

struct CloseNotificationHandler : CommandHandler<CloseNotification> {
    void Handle(const CloseNotification& p_close, const Command&) override {
        UIEntity* entity = UI().Find<Indices::Id>(p_close.Id);
        if (entity && entity->Has<Notification>()) entity->Set<Destroyed>(true);
    }
};

struct NotificationParentSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Notification, ClientViewPrefab>().NoneOf<Parent>();
    void Update(UIEntity& p_notification) {
        if (const UIEntity* overlay = UI().Find<Indices::NotificationsOverlay>(p_notification.Get<Notification>().Type))
            p_notification.Add<Parent>({overlay->Get<Id>().Value});
    }
};

/// An update that only changes content leaves the wire as it is, so an older game gets in. But it can't show what it
/// doesn't have: its player may stand in a match without a weapon, and must know why.
struct OtherContentNotifier : DrovSystem {
    static constexpr auto Whom =
        AllOf<Templates::EntityTemplateInstance, Templates::EntityTemplateLoading, Networking::Networked>();

    bool IsReady() const { return !m_hasTold && !IsLoadingScreenUp(UI()); }
    void Update(GameEntity& p_thing) {
        const GameEntity* player = LocalPlayerOf(Game());
        if (m_hasTold || !player || player->Has<Cinematics::CinematicRef>()) return;
        if (Assets::AllCatalogues().Find(View(p_thing.Get<Templates::EntityTemplateInstance>().Id))) return;
        m_hasTold = true;
        NotificationsUtil::CreateNotification(UI(), Localization::TermTable::Translate({"Start.OtherVersion"}),
                                              ENotificationType::Centered)
            .Add<NotificationDuration>({Times::Duration::FromSeconds(10)});
    }

private:
    bool m_hasTold = false;
};

}

SCHEDULED(UI::Notifications::ServerNotificationHandler)
SCHEDULED(UI::Notifications::NotificationsOverlaysCreator)
SCHEDULED(UI::Notifications::NotificationDefaultDurationAdder)
SCHEDULED(UI::Notifications::NotificationDefaultSoundAdder)
SCHEDULED(UI::Notifications::NotificationDefaultBackgroundAdder)
SCHEDULED(UI::Notifications::NotificationCreationTickAdder)
SCHEDULED(UI::Notifications::NotificationViewAdder)
SCHEDULED(UI::Notifications::NotificationViewLoader)
SCHEDULED(UI::Notifications::NotificationTimerAdder)
SCHEDULED(UI::Notifications::TimedNotificationCloser)
SCHEDULED(UI::Notifications::CloseNotificationHandler)
SCHEDULED(UI::Notifications::NotificationParentSetter)
SCHEDULED(UI::Notifications::OtherContentNotifier)
