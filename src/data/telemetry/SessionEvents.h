// Who comes, how the first start goes, who comes back, and how the device does.
#pragma once
#include <cstdint>

#include "data/telemetry/AnalyticsEvent.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

struct AppInstallEvent {};
ANALYTICS_EVENT(AppInstallEvent, "App - Install")

struct AppOpenEvent {};
ANALYTICS_EVENT(AppOpenEvent, "App - Open")

struct FTUEAccountCreationEvent {};
ANALYTICS_EVENT(FTUEAccountCreationEvent, "FTUE - Account Creation")

struct FTUEApprovalsEvent {
    bool Microphone = false;
    bool Notifications = false;
    bool Library = false;
};
ANALYTICS_EVENT(FTUEApprovalsEvent, "FTUE - Approvals", Microphone, Notifications, Library)

struct FTUECinematic1Event {};
ANALYTICS_EVENT(FTUECinematic1Event, "FTUE - Cinematic 1")

struct FTUECinematic2Event {};
ANALYTICS_EVENT(FTUECinematic2Event, "FTUE - Cinematic 2")

struct FTUEClubPickingEvent {
    Text ClubPicked;
};
ANALYTICS_EVENT(FTUEClubPickingEvent, "FTUE - ClubPicking", ClubPicked)

struct FTUECodeOfConductEvent {};
ANALYTICS_EVENT(FTUECodeOfConductEvent, "FTUE - CodeOfConduct")

struct FTUECustomizationEvent {};
ANALYTICS_EVENT(FTUECustomizationEvent, "FTUE - Customization")

struct FTUEDiscordSigninEvent {};
ANALYTICS_EVENT(FTUEDiscordSigninEvent, "FTUE - Discord Sign-in")

struct FTUEEndOfFTUEEvent {
    float TimeNeeded = 0;
};
ANALYTICS_EVENT(FTUEEndOfFTUEEvent, "FTUE - EndOfFTUE", TimeNeeded)

struct FTUEFailedSignInEvent {
    Text Error;
};
ANALYTICS_EVENT(FTUEFailedSignInEvent, "FTUE - Failed SignIn", Error)

struct FTUENamePickingEvent {};
ANALYTICS_EVENT(FTUENamePickingEvent, "FTUE - NamePicking")

struct FTUESelectRegionEvent {
    Text Region;
};
ANALYTICS_EVENT(FTUESelectRegionEvent, "FTUE - Select Region", Region)

struct FTUETrySignInEvent {
    Text Method;
};
ANALYTICS_EVENT(FTUETrySignInEvent, "FTUE - Try SignIn", Method)

struct NetworkConnectionEvent {
    Text World;
    Text WorldInstance;
    Text ServerName;
};
ANALYTICS_EVENT(NetworkConnectionEvent, "Network - Connection", World, WorldInstance, ServerName)

struct NetworkDisconnectionEvent {
    Text World;
    Text WorldInstance;
    Text ServerName;
};
ANALYTICS_EVENT(NetworkDisconnectionEvent, "Network - Disconnection", World, WorldInstance, ServerName)

struct NetworkPlayerJoinedEvent {
    Text World;
    Text WorldInstance;
};
ANALYTICS_EVENT(NetworkPlayerJoinedEvent, "Network - Player Joined", World, WorldInstance)

struct NetworkPlayerLeftEvent {
    Text World;
    Text WorldInstance;
};
ANALYTICS_EVENT(NetworkPlayerLeftEvent, "Network - Player Left", World, WorldInstance)

struct RetentionD1Event {};
ANALYTICS_EVENT(RetentionD1Event, "Retention - D1")

struct RetentionD3Event {};
ANALYTICS_EVENT(RetentionD3Event, "Retention - D3")

struct RetentionD7Event {};
ANALYTICS_EVENT(RetentionD7Event, "Retention - D7")

struct RetentionD30Event {};
ANALYTICS_EVENT(RetentionD30Event, "Retention - D30")

struct Time1MinuteEvent {};
ANALYTICS_EVENT(Time1MinuteEvent, "Time - 1 Minute")

struct Time5MinutesEvent {};
ANALYTICS_EVENT(Time5MinutesEvent, "Time - 5 Minutes")

struct Time10MinutesEvent {};
ANALYTICS_EVENT(Time10MinutesEvent, "Time - 10 Minutes")

struct Time30MinutesEvent {};
ANALYTICS_EVENT(Time30MinutesEvent, "Time - 30 Minutes")

struct DebugMemoryEvent {
    int32_t MonoHeap = 0;
    int32_t MonoUsed = 0;
    int32_t TotalAllocated = 0;
    int32_t TotalReserved = 0;
    Text Context;
};
ANALYTICS_EVENT(DebugMemoryEvent, "Debug - Memory", MonoHeap, MonoUsed, TotalAllocated, TotalReserved, Context)

struct DebugPerformanceEvent {
    int32_t Framerate = 0;
    int32_t NetPrediction = 0;
    int32_t NetDown = 0;
    int32_t NetUp = 0;
    Text ThermalState;
    Text Context;
};
ANALYTICS_EVENT(DebugPerformanceEvent, "Debug - Performance", Framerate, NetPrediction, NetDown, NetUp, ThermalState,
                Context)

struct DebugPlayerTeleportEvent {
    Text PlayerPosition;
    Text PlayerRotation;
};
ANALYTICS_EVENT(DebugPlayerTeleportEvent, "Debug - Player Teleport", PlayerPosition, PlayerRotation)

}
