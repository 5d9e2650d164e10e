// What players do between the start and the end of an exploration.
#pragma once
#include <cstdint>

#include "data/telemetry/AnalyticsEvent.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

struct AdventureContainerOpenEvent {
    Text QualityTier;
    Text POIName;
    float TimeInSession = 0;
    Text POIQuality;
};
ANALYTICS_EVENT(AdventureContainerOpenEvent, "Adventure - Container Open", QualityTier, POIName, TimeInSession,
                POIQuality)

struct AdventureEnteredHQEvent {};
ANALYTICS_EVENT(AdventureEnteredHQEvent, "Adventure - Entered HQ")

struct AdventureEnterPOIEvent {
    Text Name;
    Text Type;
    Text Difficulty;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(AdventureEnterPOIEvent, "Adventure - Enter POI", Name, Type, Difficulty, TimeInSession)

struct AdventureFirstSessionEndEvent {};
ANALYTICS_EVENT(AdventureFirstSessionEndEvent, "Adventure - First Session End ")

struct AdventureFirstSessionStartEvent {};
ANALYTICS_EVENT(AdventureFirstSessionStartEvent, "Adventure - First Session Start ")

struct AdventureLeavePOIEvent {
    Text Name;
    Text Type;
    Text Diffculty;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(AdventureLeavePOIEvent, "Adventure - Leave POI", Name, Type, Diffculty, TimeInSession)

struct AdventureLifeRegenEvent {
    float Percentage = 0;
};
ANALYTICS_EVENT(AdventureLifeRegenEvent, "Adventure - Life Regen", Percentage)

struct AdventureLootPickupEvent {
    Text Rarity;
    bool InPOI = false;
    Text POIName;
};
ANALYTICS_EVENT(AdventureLootPickupEvent, "Adventure - Loot Pickup", Rarity, InPOI, POIName)

struct AdventureMidsessionDrawLevelEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(AdventureMidsessionDrawLevelEvent, "Adventure - Midsession Draw Level", Level, TimeInSession)

struct AdventureMidsessionGainLevelEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(AdventureMidsessionGainLevelEvent, "Adventure - Midsession Gain Level", Level, TimeInSession)

struct AdventureMidsessionTakeLevelEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(AdventureMidsessionTakeLevelEvent, "Adventure - Midsession Take Level", Level, TimeInSession)

struct AdventureRespawnEvent {};
ANALYTICS_EVENT(AdventureRespawnEvent, "Adventure - Respawn")

struct AdventureSecondSessionEndEvent {};
ANALYTICS_EVENT(AdventureSecondSessionEndEvent, "Adventure - Second Session End")

struct AdventureSecondSessionStartEvent {};
ANALYTICS_EVENT(AdventureSecondSessionStartEvent, "Adventure - Second Session Start ")

struct AdventureSessionEndedEvent {
    int32_t TeamSize = 0;
    Text Result;
    int32_t ReputationEarned = 0;
    int32_t Level = 0;
    int32_t Duration = 0;
    bool Eliminated = false;
};
ANALYTICS_EVENT(AdventureSessionEndedEvent, "Adventure - Session Ended", TeamSize, Result, ReputationEarned, Level,
                Duration, Eliminated)

struct AdventureSessionStartedEvent {
    int32_t Allies = 0;
    int32_t Enemies = 0;
    float AlliesOverTotal = 0;
    int32_t TeamSize = 0;
    float TimeInQueue = 0;
};
ANALYTICS_EVENT(AdventureSessionStartedEvent, "Adventure - Session Started", Allies, Enemies, AlliesOverTotal, TeamSize,
                TimeInQueue)

struct AdventureTeleportToBaseEvent {};
ANALYTICS_EVENT(AdventureTeleportToBaseEvent, "Adventure - Teleport To Base")

}
