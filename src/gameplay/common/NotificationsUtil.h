#pragma once
#include "data/ui/Notifications.h"
#include "ecs/ContextOf.h"
#include "net/inputs/InputService.h"

namespace Drovix::NotificationsUtil {

/// Creates a notification for the player. Add its other components to the returned entity.
inline UIEntity& CreateNotification(
    UIContext& p_ui, std::string p_text,
    UI::Notifications::ENotificationType p_type = UI::Notifications::ENotificationType::Standard) {
    UIEntity& entity = p_ui.CreateEntity();
    entity.Add<UI::Notifications::Notification>({p_type});
    entity.Add<UI::Notifications::NotificationText>({std::move(p_text)});
    return entity;
}

/// Null when the type is not configured.
inline const UI::Notifications::NotificationTypeConfig* GetConfig(
    const UI::Notifications::NotificationConfigComponent& p_config, UI::Notifications::ENotificationType p_type) {
    for (const auto& entry : p_config.TypeConfigs)
        if (entry.Type == p_type) return &entry;
    return nullptr;
}

/// Returns "<#RRGGBBAA>name<#FFFFFF>". This is the only style that a value of a notice can have.
std::string ColoredName(std::string_view p_name, Color p_color);
/// The markup with which a client shows a value from a server. A coloured name gets its colour; all other text is shown
/// without any style.
std::string ToMarkup(std::string_view p_value);

/// A message from a server to players.
struct Notice {
    LocalizedString Term;
    AssetReference BackgroundColor{};
    std::vector<Text> Variables{};  ///< name, value, name, value ... Plain text, or a ColoredName
    UI::Notifications::ENotificationType Type = UI::Notifications::ENotificationType::Standard;
};

/// Sends a notice to one client or to a list of clients. Without either, all clients get it.
template <class TReceivers = uint16_t>
void CreateServerNotification(Contexts& p_server, const Notice& p_notice,
                              const TReceivers& p_to = Networking::PacketInfos::TARGET_MULTICAST) {
    CreateInput<UI::Notifications::ServerNotification>(
        p_server, {p_notice.Type, p_notice.Term, p_notice.Variables, p_notice.BackgroundColor}, p_to);
}
}
