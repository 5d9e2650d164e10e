/*
 * Holds the settings for push notifications in one config row. Unless the config says otherwise,
 * nothing is shown in the open game, and starting up asks for no permission.
 */
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::PushNotifications {

struct PushNotificationsConfigComponent {
    uint8_t LogLevel = 0;
    bool InAppNotificationVisibility = false;  ///< also shown while the game is open
    Text PushAppId;
    bool PromptPermissionOnInit = false;
};
FIELDS(PushNotificationsConfigComponent, LogLevel, InAppNotificationVisibility, PushAppId, PromptPermissionOnInit)
COMPONENT(PushNotificationsConfigComponent, .Config = {39}, .IsUnique = true)

}
