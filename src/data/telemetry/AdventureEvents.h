// Deeds of players between the start and the end of an exploration.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

// The event's name is written out in the row below, so renaming the struct does not change it. The
// Analytics numbers of the events in this header run from 4 to 20 without a gap, so a new event
// cannot take one of these.
struct AdventureContainerOpenEvent {
    Text QualityTier;
    Text POIName;
    // Without the initializer, a default-initialized event would hold an indeterminate number
    // here.
    float TimeInSession = 0;
    Text POIQuality;
};
FIELDS(AdventureContainerOpenEvent, QualityTier, POIName, TimeInSession, POIQuality)
COMPONENT(AdventureContainerOpenEvent, .Analytics = {4}, .Event = "Adventure - Container Open")

struct AdventureEnteredHQEvent {};
// An event without fields says only that the thing happened.
FIELDS(AdventureEnteredHQEvent)
COMPONENT(AdventureEnteredHQEvent, .Analytics = {5}, .Event = "Adventure - Entered HQ")

struct AdventureEnterPOIEvent {
    // Three Texts in a row: when an event is filled by position, swapped values still compile.
    // Designated initializers avoid that, but have to keep the order of declaration.
    Text Name;
    Text Type;
    Text Difficulty;
    float TimeInSession = 0;
};
FIELDS(AdventureEnterPOIEvent, Name, Type, Difficulty, TimeInSession)
COMPONENT(AdventureEnterPOIEvent, .Analytics = {6}, .Event = "Adventure - Enter POI")

struct AdventureFirstSessionEndEvent {};
// The name in the row below ends with a space, which is part of the string: a lookup without it
// does not match. The same holds for the start of the first and of the second session, but not for
// the end of the second.
FIELDS(AdventureFirstSessionEndEvent)
COMPONENT(AdventureFirstSessionEndEvent, .Analytics = {7}, .Event = "Adventure - First Session End ")

struct AdventureFirstSessionStartEvent {};
FIELDS(AdventureFirstSessionStartEvent)
COMPONENT(AdventureFirstSessionStartEvent, .Analytics = {8}, .Event = "Adventure - First Session Start ")

struct AdventureLeavePOIEvent {
    Text Name;
    Text Type;
    // Spelled differently from Difficulty in AdventureEnterPOIEvent, so a template that reads the
    // same member from both events does not compile. The field list has to use this spelling too.
    Text Diffculty;
    float TimeInSession = 0;
};
FIELDS(AdventureLeavePOIEvent, Name, Type, Diffculty, TimeInSession)
COMPONENT(AdventureLeavePOIEvent, .Analytics = {9}, .Event = "Adventure - Leave POI")

struct AdventureLifeRegenEvent {
    // Neither clamped nor rounded here; the range is up to the code that fills in the event.
    float Percentage = 0;
};
FIELDS(AdventureLifeRegenEvent, Percentage)
COMPONENT(AdventureLifeRegenEvent, .Analytics = {10}, .Event = "Adventure - Life Regen")

struct AdventureLootPickupEvent {
    Text Rarity;
    // False unless the code that fills in the event sets it, so setting POIName alone still
    // reports a pickup outside a POI.
    bool InPOI = false;
    Text POIName;
};
FIELDS(AdventureLootPickupEvent, Rarity, InPOI, POIName)
COMPONENT(AdventureLootPickupEvent, .Analytics = {11}, .Event = "Adventure - Loot Pickup")

struct AdventureMidsessionDrawLevelEvent {
    // The draw, gain and take events have the same members. Only the type tells them apart, so a
    // Level moved from one to another changes its meaning.
    int32_t Level = 0;
    float TimeInSession = 0;
};
FIELDS(AdventureMidsessionDrawLevelEvent, Level, TimeInSession)
COMPONENT(AdventureMidsessionDrawLevelEvent, .Analytics = {12}, .Event = "Adventure - Midsession Draw Level")

struct AdventureMidsessionGainLevelEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
};
FIELDS(AdventureMidsessionGainLevelEvent, Level, TimeInSession)
COMPONENT(AdventureMidsessionGainLevelEvent, .Analytics = {13}, .Event = "Adventure - Midsession Gain Level")

struct AdventureMidsessionTakeLevelEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
};
FIELDS(AdventureMidsessionTakeLevelEvent, Level, TimeInSession)
COMPONENT(AdventureMidsessionTakeLevelEvent, .Analytics = {14}, .Event = "Adventure - Midsession Take Level")

struct AdventureRespawnEvent {};
FIELDS(AdventureRespawnEvent)
COMPONENT(AdventureRespawnEvent, .Analytics = {15}, .Event = "Adventure - Respawn")

struct AdventureSecondSessionEndEvent {};
FIELDS(AdventureSecondSessionEndEvent)
COMPONENT(AdventureSecondSessionEndEvent, .Analytics = {16}, .Event = "Adventure - Second Session End")

struct AdventureSecondSessionStartEvent {};
FIELDS(AdventureSecondSessionStartEvent)
COMPONENT(AdventureSecondSessionStartEvent, .Analytics = {17}, .Event = "Adventure - Second Session Start ")

struct AdventureSessionEndedEvent {
    int32_t TeamSize = 0;
    Text Result;
    // A whole number with a sign, so the type would also hold a loss.
    int32_t ReputationEarned = 0;
    int32_t Level = 0;
    int32_t Duration = 0;
    bool Eliminated = false;
};
FIELDS(AdventureSessionEndedEvent, TeamSize, Result, ReputationEarned, Level, Duration, Eliminated)
COMPONENT(AdventureSessionEndedEvent, .Analytics = {18}, .Event = "Adventure - Session Ended")

struct AdventureSessionStartedEvent {
    int32_t Allies = 0;
    int32_t Enemies = 0;
    // Stored beside the two counts and not computed from them here, so code that changes Allies or
    // Enemies has to set it again.
    float AlliesOverTotal = 0;
    int32_t TeamSize = 0;
    float TimeInQueue = 0;
};
FIELDS(AdventureSessionStartedEvent, Allies, Enemies, AlliesOverTotal, TeamSize, TimeInQueue)
COMPONENT(AdventureSessionStartedEvent, .Analytics = {19}, .Event = "Adventure - Session Started")

struct AdventureTeleportToBaseEvent {};
FIELDS(AdventureTeleportToBaseEvent)
COMPONENT(AdventureTeleportToBaseEvent, .Analytics = {20}, .Event = "Adventure - Teleport To Base")

}
