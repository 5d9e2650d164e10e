// Deeds of players with each other and with the interface.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

struct SocialAsktojoinateamEvent {};
FIELDS(SocialAsktojoinateamEvent)
COMPONENT(SocialAsktojoinateamEvent, .Analytics = {64}, .Event = "Social - Ask to join a team")

struct SocialCommunemoteEvent {
    // Both are Text, while the game keeps an ECommunemoteType and a LocalizedString, so the sender
    // has to turn them into text. If it passed the translated phrase, each language would make a
    // group of its own in the reports.
    Text Category;
    Text Message;
};
FIELDS(SocialCommunemoteEvent, Category, Message)
COMPONENT(SocialCommunemoteEvent, .Analytics = {65}, .Event = "Social - Communemote")

struct SocialEmoteEvent {
    Text EmoteName;
};
FIELDS(SocialEmoteEvent, EmoteName)
COMPONENT(SocialEmoteEvent, .Analytics = {66}, .Event = "Social - Emote")

struct SocialInvitedtoTeamEvent {};
// One letter away from SocialInvitetoTeamEvent. Both are empty, so taking one for the other still
// compiles and first shows up in the reports.
FIELDS(SocialInvitedtoTeamEvent)
COMPONENT(SocialInvitedtoTeamEvent, .Analytics = {67}, .Event = "Social - Invited to Team")

struct SocialInvitetoTeamEvent {};
FIELDS(SocialInvitetoTeamEvent)
COMPONENT(SocialInvitetoTeamEvent, .Analytics = {68}, .Event = "Social - Invite to Team")

struct SocialJoinaTeamEvent {};
FIELDS(SocialJoinaTeamEvent)
COMPONENT(SocialJoinaTeamEvent, .Analytics = {69}, .Event = "Social - Join a Team")

struct SocialLeaveaTeamEvent {};
FIELDS(SocialLeaveaTeamEvent)
COMPONENT(SocialLeaveaTeamEvent, .Analytics = {70}, .Event = "Social - Leave a Team")

struct SocialNewTeammateEvent {
    // UserId here and in the two mute events, but PlayerID in UIWalkieTalkieInEvent: a report on
    // one player has to ask for both names.
    Text UserId;
};
FIELDS(SocialNewTeammateEvent, UserId)
COMPONENT(SocialNewTeammateEvent, .Analytics = {72}, .Event = "Social - New Teammate")

struct SocialMuteotherplayerEvent {
    Text UserId;
};
FIELDS(SocialMuteotherplayerEvent, UserId)
COMPONENT(SocialMuteotherplayerEvent, .Analytics = {71}, .Event = "Social - Mute other player")

struct SocialUnmuteotherplayerEvent {
    Text UserId;
};
FIELDS(SocialUnmuteotherplayerEvent, UserId)
COMPONENT(SocialUnmuteotherplayerEvent, .Analytics = {74}, .Event = "Social - Unmute other player")

struct SocialShareAppEvent {
    Text Method;
};
FIELDS(SocialShareAppEvent, Method)
COMPONENT(SocialShareAppEvent, .Analytics = {73}, .Event = "Social - Share App")

struct ToolsOpenMapEvent {};
FIELDS(ToolsOpenMapEvent)
COMPONENT(ToolsOpenMapEvent, .Analytics = {79}, .Event = "Tools - Open Map")

struct ToolsOpenPolaroidEvent {};
FIELDS(ToolsOpenPolaroidEvent)
COMPONENT(ToolsOpenPolaroidEvent, .Analytics = {80}, .Event = "Tools - Open Polaroid")

struct ToolsPolaroidTakenEvent {};
// Apart from ToolsOpenPolaroidEvent, so a report can set the pictures taken against the openings.
FIELDS(ToolsPolaroidTakenEvent)
COMPONENT(ToolsPolaroidTakenEvent, .Analytics = {81}, .Event = "Tools - Polaroid Taken")

struct ToolsWeaponEvent {};
FIELDS(ToolsWeaponEvent)
COMPONENT(ToolsWeaponEvent, .Analytics = {82}, .Event = "Tools - Weapon")

struct UIDiscordEvent {};
FIELDS(UIDiscordEvent)
COMPONENT(UIDiscordEvent, .Analytics = {86}, .Event = "UI - Discord")

struct UIClickedCancelEvent {
    int32_t TeamSize = 0;
    // The waiting time is told here, when the player gives up; UIClickedPlayEvent has TeamSize
    // alone.
    float TimeInQueue = 0;
};
FIELDS(UIClickedCancelEvent, TeamSize, TimeInQueue)
COMPONENT(UIClickedCancelEvent, .Analytics = {83}, .Event = "UI - Clicked Cancel")

struct UIClickedPlayEvent {
    int32_t TeamSize = 0;
};
FIELDS(UIClickedPlayEvent, TeamSize)
COMPONENT(UIClickedPlayEvent, .Analytics = {84}, .Event = "UI - Clicked Play")

struct UICustomizeAvatarEvent {};
FIELDS(UICustomizeAvatarEvent)
COMPONENT(UICustomizeAvatarEvent, .Analytics = {85}, .Event = "UI - Customize Avatar")

struct UIMutedWalkieTalkieEvent {
    float TimeInSession = 0;
};
FIELDS(UIMutedWalkieTalkieEvent, TimeInSession)
COMPONENT(UIMutedWalkieTalkieEvent, .Analytics = {87}, .Event = "UI - Muted Walkie Talkie")

struct UIMuteMicEvent {};
// No TimeInSession, unlike UIMutedWalkieTalkieEvent: a report can count these, but gets no
// property that places them in a session.
FIELDS(UIMuteMicEvent)
COMPONENT(UIMuteMicEvent, .Analytics = {88}, .Event = "UI - Mute Mic")

struct UIPingEvent {
    // The same three POI properties as in CombatKnockedOutEvent and CombatRobotDestructionEvent,
    // so one filter works on all three events.
    bool InPOI = false;
    Text POIName;
    Text POIQuality;
    float TimeInSession = 0;
    bool InCaptureZone = false;
    // Also 0 when nobody sets it: a ping at the player's own feet looks like a distance that is
    // not known.
    float Distance = 0;
};
FIELDS(UIPingEvent, InPOI, POIName, POIQuality, TimeInSession, InCaptureZone, Distance)
COMPONENT(UIPingEvent, .Analytics = {89}, .Event = "UI - Ping")

struct UIQualityEvent {
    Text QualityLevel;
};
FIELDS(UIQualityEvent, QualityLevel)
COMPONENT(UIQualityEvent, .Analytics = {90}, .Event = "UI - Quality")

struct UISettingsEvent {};
FIELDS(UISettingsEvent)
COMPONENT(UISettingsEvent, .Analytics = {91}, .Event = "UI - Settings")

struct UITownOpenEvent {};
FIELDS(UITownOpenEvent)
COMPONENT(UITownOpenEvent, .Analytics = {92}, .Event = "UI - Town Open")

struct UIUnmutedWalkieTalkieEvent {
    float TimeInSession = 0;
};
FIELDS(UIUnmutedWalkieTalkieEvent, TimeInSession)
COMPONENT(UIUnmutedWalkieTalkieEvent, .Analytics = {93}, .Event = "UI - Unmuted Walkie Talkie")

struct UIUnmuteMicEvent {};
FIELDS(UIUnmuteMicEvent)
COMPONENT(UIUnmuteMicEvent, .Analytics = {94}, .Event = "UI - Unmute Mic")

struct UIWalkieTalkieInEvent {
    Text PlayerID;
    Text PlayerName;
    float MessageDuration = 0;
    float TimeInSession = 0;
};
FIELDS(UIWalkieTalkieInEvent, PlayerID, PlayerName, MessageDuration, TimeInSession)
COMPONENT(UIWalkieTalkieInEvent, .Analytics = {95}, .Event = "UI - Walkie Talkie In")

struct UIWalkieTalkieOutEvent {
    // Names no other player, unlike UIWalkieTalkieInEvent. MessageDuration is in both, so time
    // spoken and time heard can be compared.
    float MessageDuration = 0;
    float TimeInSession = 0;
};
FIELDS(UIWalkieTalkieOutEvent, MessageDuration, TimeInSession)
COMPONENT(UIWalkieTalkieOutEvent, .Analytics = {96}, .Event = "UI - Walkie Talkie Out")

}
