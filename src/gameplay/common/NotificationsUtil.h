#pragma once
#include "data/ui/Notifications.h"
#include "ecs/ContextOf.h"
#include "net/inputs/InputService.h"

namespace Drovix::NotificationsUtil {

/// Tells the player something. What else belongs to it is added to the entity.
inline UIEntity& CreateNotification(
    UIContext& p_ui, std::string p_text,
    UI::Notifications::ENotificationType p_type = UI::Notifications::ENotificationType::Standard) {
    UIEntity& entity = p_ui.CreateEntity();
    entity.Add<UI::Notifications::Notification>({p_type});
    entity.Add<UI::Notifications::NotificationText>({std::move(p_text)});
    return entity;
}

/// Null for a type that is not configured.
inline const UI::Notifications::NotificationTypeConfig* GetConfig(
    const UI::Notifications::NotificationConfigComponent& p_config, UI::Notifications::ENotificationType p_type) {
    for (const auto& entry : p_config.TypeConfigs)
        if (entry.Type == p_type) return &entry;
    return nullptr;
}

/// A name that a player chose, without what could be markup.
std::string PlainName(std::string_view p_name);
/// "<#RRGGBBAA>name<#FFFFFF>": the one form in which a value of a notice has a style.
std::string ColoredName(std::string_view p_name, Color p_color);
/// How a client shows a value that a server sent: a coloured name in its colour, all else as it stands.
std::string ToMarkup(std::string_view p_value);

/// What a server tells players.
struct Notice {
    LocalizedString Term;
    AssetReference BackgroundColor{};
    std::vector<Text> Variables{};  ///< name, value, name, value ... Plain text, or a ColoredName
    UI::Notifications::ENotificationType Type = UI::Notifications::ENotificationType::Standard;
};

/// To one client id, to a list of them, or without either to everybody.
template <class TReceivers = uint16_t>
void CreateServerNotification(Networking::InputService& p_inputs, const Notice& p_notice,
                              const TReceivers& p_to = Networking::PacketInfos::TARGET_MULTICAST) {
    p_inputs.Create<UI::Notifications::ServerNotification>(
        {p_notice.Type, p_notice.Term, p_notice.Variables, p_notice.BackgroundColor}, p_to);
}

}
