#pragma once
#include "data/ui/Notifications.h"
#include "ecs/ContextOf.h"
#include "ecs/catalogue/Numbers.h"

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

}
