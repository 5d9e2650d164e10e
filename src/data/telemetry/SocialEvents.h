// What players do with each other and with the interface.
#pragma once
#include <cstdint>

#include "data/telemetry/AnalyticsEvent.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

struct SocialAsktojoinateamEvent {};
ANALYTICS_EVENT(SocialAsktojoinateamEvent, "Social - Ask to join a team")

struct SocialCommunemoteEvent {
    Text Category;
    Text Message;
};
ANALYTICS_EVENT(SocialCommunemoteEvent, "Social - Communemote", Category, Message)

struct SocialEmoteEvent {
    Text EmoteName;
};
ANALYTICS_EVENT(SocialEmoteEvent, "Social - Emote", EmoteName)

struct SocialInvitedtoTeamEvent {};
ANALYTICS_EVENT(SocialInvitedtoTeamEvent, "Social - Invited to Team")

struct SocialInvitetoTeamEvent {};
ANALYTICS_EVENT(SocialInvitetoTeamEvent, "Social - Invite to Team")

struct SocialJoinaTeamEvent {};
ANALYTICS_EVENT(SocialJoinaTeamEvent, "Social - Join a Team")

struct SocialLeaveaTeamEvent {};
ANALYTICS_EVENT(SocialLeaveaTeamEvent, "Social - Leave a Team")

struct SocialNewTeammateEvent {
    Text UserId;
};
ANALYTICS_EVENT(SocialNewTeammateEvent, "Social - New Teammate", UserId)

struct SocialMuteotherplayerEvent {
    Text UserId;
};
ANALYTICS_EVENT(SocialMuteotherplayerEvent, "Social - Mute other player", UserId)

struct SocialUnmuteotherplayerEvent {
    Text UserId;
};
ANALYTICS_EVENT(SocialUnmuteotherplayerEvent, "Social - Unmute other player", UserId)

struct SocialShareAppEvent {
    Text Method;
};
ANALYTICS_EVENT(SocialShareAppEvent, "Social - Share App", Method)

struct ToolsOpenMapEvent {};
ANALYTICS_EVENT(ToolsOpenMapEvent, "Tools - Open Map")

struct ToolsOpenPolaroidEvent {};
ANALYTICS_EVENT(ToolsOpenPolaroidEvent, "Tools - Open Polaroid")

struct ToolsPolaroidTakenEvent {};
ANALYTICS_EVENT(ToolsPolaroidTakenEvent, "Tools - Polaroid Taken")

struct ToolsWeaponEvent {};
ANALYTICS_EVENT(ToolsWeaponEvent, "Tools - Weapon")

struct UIDiscordEvent {};
ANALYTICS_EVENT(UIDiscordEvent, "UI - Discord")

struct UIClickedCancelEvent {
    int32_t TeamSize = 0;
    float TimeInQueue = 0;
};
ANALYTICS_EVENT(UIClickedCancelEvent, "UI - Clicked Cancel", TeamSize, TimeInQueue)

struct UIClickedPlayEvent {
    int32_t TeamSize = 0;
};
ANALYTICS_EVENT(UIClickedPlayEvent, "UI - Clicked Play", TeamSize)

struct UICustomizeAvatarEvent {};
ANALYTICS_EVENT(UICustomizeAvatarEvent, "UI - Customize Avatar")

struct UIMutedWalkieTalkieEvent {
    float TimeInSession = 0;
};
ANALYTICS_EVENT(UIMutedWalkieTalkieEvent, "UI - Muted Walkie Talkie", TimeInSession)

struct UIMuteMicEvent {};
ANALYTICS_EVENT(UIMuteMicEvent, "UI - Mute Mic")

struct UIPingEvent {
    bool InPOI = false;
    Text POIName;
    Text POIQuality;
    float TimeInSession = 0;
    bool InCaptureZone = false;
    float Distance = 0;
};
ANALYTICS_EVENT(UIPingEvent, "UI - Ping", InPOI, POIName, POIQuality, TimeInSession, InCaptureZone, Distance)

struct UIQualityEvent {
    Text QualityLevel;
};
ANALYTICS_EVENT(UIQualityEvent, "UI - Quality", QualityLevel)

struct UISettingsEvent {};
ANALYTICS_EVENT(UISettingsEvent, "UI - Settings")

struct UITownOpenEvent {};
ANALYTICS_EVENT(UITownOpenEvent, "UI - Town Open")

struct UIUnmutedWalkieTalkieEvent {
    float TimeInSession = 0;
};
ANALYTICS_EVENT(UIUnmutedWalkieTalkieEvent, "UI - Unmuted Walkie Talkie", TimeInSession)

struct UIUnmuteMicEvent {};
ANALYTICS_EVENT(UIUnmuteMicEvent, "UI - Unmute Mic")

struct UIWalkieTalkieInEvent {
    Text PlayerID;
    Text PlayerName;
    float MessageDuration = 0;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(UIWalkieTalkieInEvent, "UI - Walkie Talkie In", PlayerID, PlayerName, MessageDuration, TimeInSession)

struct UIWalkieTalkieOutEvent {
    float MessageDuration = 0;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(UIWalkieTalkieOutEvent, "UI - Walkie Talkie Out", MessageDuration, TimeInSession)

}
