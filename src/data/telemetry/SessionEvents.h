// Events about visits: players who come, their first start, players who come back, and how well the device runs the
// game.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

struct AppInstallEvent {};
FIELDS(AppInstallEvent)
COMPONENT(AppInstallEvent, .Analytics = {21}, .Event = "App - Install")

struct AppOpenEvent {};
FIELDS(AppOpenEvent)
COMPONENT(AppOpenEvent, .Analytics = {22}, .Event = "App - Open")

struct FTUEAccountCreationEvent {};
FIELDS(FTUEAccountCreationEvent)
COMPONENT(FTUEAccountCreationEvent, .Analytics = {38}, .Event = "FTUE - Account Creation")

struct FTUEApprovalsEvent {
    // A permission that was refused and one that was never asked for both arrive as false.
    bool Microphone = false;
    bool Notifications = false;
    bool Library = false;
};
FIELDS(FTUEApprovalsEvent, Microphone, Notifications, Library)
COMPONENT(FTUEApprovalsEvent, .Analytics = {39}, .Event = "FTUE - Approvals")

struct FTUECinematic1Event {};
FIELDS(FTUECinematic1Event)
COMPONENT(FTUECinematic1Event, .Analytics = {40}, .Event = "FTUE - Cinematic 1")

struct FTUECinematic2Event {};
// Each cinematic is a type of its own, not a property. A third one needs a new struct, a free
// number and a place in the list in Types.cpp.
FIELDS(FTUECinematic2Event)
COMPONENT(FTUECinematic2Event, .Analytics = {41}, .Event = "FTUE - Cinematic 2")

struct FTUEClubPickingEvent {
    Text ClubPicked;
};
// The words run together in this name, while "FTUE - Select Region" has a space. Reports know both
// exactly as they are written.
FIELDS(FTUEClubPickingEvent, ClubPicked)
COMPONENT(FTUEClubPickingEvent, .Analytics = {42}, .Event = "FTUE - ClubPicking")

struct FTUECodeOfConductEvent {};
FIELDS(FTUECodeOfConductEvent)
COMPONENT(FTUECodeOfConductEvent, .Analytics = {43}, .Event = "FTUE - CodeOfConduct")

struct FTUECustomizationEvent {};
FIELDS(FTUECustomizationEvent)
COMPONENT(FTUECustomizationEvent, .Analytics = {44}, .Event = "FTUE - Customization")

struct FTUEDiscordSigninEvent {};
FIELDS(FTUEDiscordSigninEvent)
COMPONENT(FTUEDiscordSigninEvent, .Analytics = {45}, .Event = "FTUE - Discord Sign-in")

struct FTUEEndOfFTUEEvent {
    float TimeNeeded = 0;
};
FIELDS(FTUEEndOfFTUEEvent, TimeNeeded)
COMPONENT(FTUEEndOfFTUEEvent, .Analytics = {46}, .Event = "FTUE - EndOfFTUE")

struct FTUEFailedSignInEvent {
    // Free text: two wordings of one fault count as two groups. The way of signing in is not a
    // property here; FTUETrySignInEvent has it.
    Text Error;
};
FIELDS(FTUEFailedSignInEvent, Error)
COMPONENT(FTUEFailedSignInEvent, .Analytics = {47}, .Event = "FTUE - Failed SignIn")

struct FTUENamePickingEvent {};
FIELDS(FTUENamePickingEvent)
COMPONENT(FTUENamePickingEvent, .Analytics = {48}, .Event = "FTUE - NamePicking")

struct FTUESelectRegionEvent {
    Text Region;
};
FIELDS(FTUESelectRegionEvent, Region)
COMPONENT(FTUESelectRegionEvent, .Analytics = {49}, .Event = "FTUE - Select Region")

struct FTUETrySignInEvent {
    Text Method;
};
FIELDS(FTUETrySignInEvent, Method)
COMPONENT(FTUETrySignInEvent, .Analytics = {50}, .Event = "FTUE - Try SignIn")

struct NetworkConnectionEvent {
    Text World;
    Text WorldInstance;
    Text ServerName;
};
// The same three properties as in NetworkDisconnectionEvent, so a report can match the two by
// world, instance and server.
FIELDS(NetworkConnectionEvent, World, WorldInstance, ServerName)
COMPONENT(NetworkConnectionEvent, .Analytics = {51}, .Event = "Network - Connection")

struct NetworkDisconnectionEvent {
    Text World;
    Text WorldInstance;
    Text ServerName;
};
FIELDS(NetworkDisconnectionEvent, World, WorldInstance, ServerName)
COMPONENT(NetworkDisconnectionEvent, .Analytics = {52}, .Event = "Network - Disconnection")

struct NetworkPlayerJoinedEvent {
    Text World;
    Text WorldInstance;
};
// No ServerName, unlike the connection events: joining and leaving can be grouped by world and
// instance, not directly by server.
FIELDS(NetworkPlayerJoinedEvent, World, WorldInstance)
COMPONENT(NetworkPlayerJoinedEvent, .Analytics = {53}, .Event = "Network - Player Joined")

struct NetworkPlayerLeftEvent {
    Text World;
    Text WorldInstance;
};
FIELDS(NetworkPlayerLeftEvent, World, WorldInstance)
COMPONENT(NetworkPlayerLeftEvent, .Analytics = {54}, .Event = "Network - Player Left")

struct RetentionD1Event {};
FIELDS(RetentionD1Event)
COMPONENT(RetentionD1Event, .Analytics = {59}, .Event = "Retention - D1")

struct RetentionD3Event {};
FIELDS(RetentionD3Event)
COMPONENT(RetentionD3Event, .Analytics = {61}, .Event = "Retention - D3")

struct RetentionD7Event {};
FIELDS(RetentionD7Event)
COMPONENT(RetentionD7Event, .Analytics = {62}, .Event = "Retention - D7")

struct RetentionD30Event {};
// Number 60, although it is declared after 61 and 62: the numbers follow the type names sorted as
// text, where D30 comes between D1 and D3. Look for a free number by the values, not by the last
// line.
FIELDS(RetentionD30Event)
COMPONENT(RetentionD30Event, .Analytics = {60}, .Event = "Retention - D30")

struct Time1MinuteEvent {};
// The length is in the name alone, so a new mark, at 60 minutes say, is a new type.
FIELDS(Time1MinuteEvent)
COMPONENT(Time1MinuteEvent, .Analytics = {76}, .Event = "Time - 1 Minute")

struct Time5MinutesEvent {};
FIELDS(Time5MinutesEvent)
COMPONENT(Time5MinutesEvent, .Analytics = {78}, .Event = "Time - 5 Minutes")

struct Time10MinutesEvent {};
// Numbered in the order of text too: 10 minutes has 75, 1 minute 76, 30 minutes 77 and 5 minutes
// 78.
FIELDS(Time10MinutesEvent)
COMPONENT(Time10MinutesEvent, .Analytics = {75}, .Event = "Time - 10 Minutes")

struct Time30MinutesEvent {};
FIELDS(Time30MinutesEvent)
COMPONENT(Time30MinutesEvent, .Analytics = {77}, .Event = "Time - 30 Minutes")

struct DebugMemoryEvent {
    // 32 bits are ample for mebibytes, the unit of Reporting::MemoryInfo. A count of bytes would
    // overflow at 2 GiB.
    int32_t MonoHeap = 0;
    int32_t MonoUsed = 0;
    int32_t TotalAllocated = 0;
    int32_t TotalReserved = 0;
    Text Context;
};
FIELDS(DebugMemoryEvent, MonoHeap, MonoUsed, TotalAllocated, TotalReserved, Context)
COMPONENT(DebugMemoryEvent, .Analytics = {35}, .Event = "Debug - Memory")

struct DebugPerformanceEvent {
    // A whole number, like the three after it: a mean of 59.6 put in here becomes 59.
    int32_t Framerate = 0;
    int32_t NetPrediction = 0;
    int32_t NetDown = 0;
    int32_t NetUp = 0;
    Text ThermalState;
    Text Context;
};
FIELDS(DebugPerformanceEvent, Framerate, NetPrediction, NetDown, NetUp, ThermalState, Context)
COMPONENT(DebugPerformanceEvent, .Analytics = {36}, .Event = "Debug - Performance")

struct DebugPlayerTeleportEvent {
    // Both are Text, like the Position of CombatDestroyTurretsEvent: the sender settles the
    // format, and a report gets no separate axes to compute with.
    Text PlayerPosition;
    Text PlayerRotation;
};
FIELDS(DebugPlayerTeleportEvent, PlayerPosition, PlayerRotation)
COMPONENT(DebugPlayerTeleportEvent, .Analytics = {37}, .Event = "Debug - Player Teleport")

}
