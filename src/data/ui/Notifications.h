// Short messages that slide onto the screen. Each type has its own overlay, queue and look.
#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI::Notifications {

enum class ENotificationType : uint8_t { None = 0, Standard = 1, Big = 2, Centered = 3 };
VALUES(ENotificationType, None, Standard, Big, Centered)

/// A server shows some players a message.
struct ServerNotification {
    ENotificationType Type = ENotificationType::None;
    LocalizedString Term;
    std::vector<Text> Variables;     ///< of the term: name, value, name, value ...
    AssetReference BackgroundColor;  ///< a palette, as all colours here; none: the default of the type
};
FIELDS(ServerNotification, Type, Term, Variables, BackgroundColor)
COMPONENT(ServerNotification, .Commands = {174}, .Key = 335)
INPUT(ServerNotification, .From = Server, .MustArrive = true)

struct Notification {
    ENotificationType Type = ENotificationType::None;
};
FIELDS(Notification, Type)
COMPONENT(Notification, .UI = {185})

struct NotificationText {
    Text Value;
};
FIELDS(NotificationText, Value)
COMPONENT(NotificationText, .UI = {.Number = 192, .Changed = 226, .Removed = 227})

struct NotificationBackground {
    AssetReference Color;
};
FIELDS(NotificationBackground, Color)
COMPONENT(NotificationBackground, .UI = {.Number = 186, .Changed = 221, .Removed = 222})

struct NotificationButtons {
    std::function<void()> Button1;
    AssetReference Button1Color;
    SpriteReference Button1Sprite;
    std::function<void()> Button2;
    AssetReference Button2Color;
    SpriteReference Button2Sprite;
};
FIELDS(NotificationButtons, Button1, Button1Color, Button1Sprite, Button2, Button2Color, Button2Sprite)
COMPONENT(NotificationButtons, .UI = {.Number = 187, .Changed = 223, .Removed = 224})

struct NotificationSound {
    AssetReference SoundAsset;
};
FIELDS(NotificationSound, SoundAsset)
COMPONENT(NotificationSound, .UI = {.Number = 190, .Changed = 225})

/// How long it stays once it is shown.
struct NotificationDuration {
    Times::Duration Duration;
};
FIELDS(NotificationDuration, Duration)
COMPONENT(NotificationDuration, .UI = {189})

/// The notification is not shown before this LocalTick.
struct NotificationCreationTick {
    uint32_t Value = 0;
};
FIELDS(NotificationCreationTick, Value)
COMPONENT(NotificationCreationTick, .UI = {188})

struct NotificationsOverlay {
    ENotificationType Type = ENotificationType::None;
};
FIELDS(NotificationsOverlay, Type)
COMPONENT(NotificationsOverlay, .UI = {191})

struct NotificationTypeConfig {
    ENotificationType Type = ENotificationType::None;
    AssetReference Overlay;           ///< template
    AssetReference NotificationView;  ///< template of one notification
    AssetReference DefaultBackgroundColor;
    SpriteReference ValidateDefaultIcon;  ///< of a button that accepts
    AssetReference ValidateDefaultColor;
    SpriteReference CancelDefaultIcon;  ///< of a button that refuses
    AssetReference CancelDefaultColor;
    AssetReference DefaultSoundAsset;
    Times::Duration DefaultDuration;
    uint8_t MaxConcurrentNotifications = 0;
};
FIELDS(NotificationTypeConfig, Type, Overlay, NotificationView, DefaultBackgroundColor, ValidateDefaultIcon,
       ValidateDefaultColor, CancelDefaultIcon, CancelDefaultColor, DefaultSoundAsset, DefaultDuration,
       MaxConcurrentNotifications)

struct NotificationConfigComponent {
    std::vector<NotificationTypeConfig> TypeConfigs;
    AssetReference ServerDefaultColor;
};
FIELDS(NotificationConfigComponent, TypeConfigs, ServerDefaultColor)
COMPONENT(NotificationConfigComponent, .Config = {55}, .IsUnique = true)

}

namespace Drovix::Indices {

struct VisibleNotifications : ManyByRule<Drovix::UI::Notifications::ENotificationType, In::UI> {};
struct NotificationsOverlay : One<&UI::Notifications::NotificationsOverlay::Type, In::UI> {};

}
