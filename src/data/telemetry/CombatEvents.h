// Fights, cards and what players earn and buy.
#pragma once
#include <cstdint>

#include "data/telemetry/AnalyticsEvent.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

struct CombatDestroyCoreEvent {};
ANALYTICS_EVENT(CombatDestroyCoreEvent, "Combat - Destroy Core")

struct CombatDestroyTurretsEvent {
    Text Position;
};
ANALYTICS_EVENT(CombatDestroyTurretsEvent, "Combat - Destroy Turrets", Position)

struct CombatEnteredCaptureZoneEvent {
    bool Contested = false;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(CombatEnteredCaptureZoneEvent, "Combat - Entered Capture Zone", Contested, TimeInSession)

struct CombatKnockedOutEvent {
    Text Source;
    float TimeInSession = 0;
    bool InCaptureZone = false;
    bool InPOI = false;
    Text POIName;
    Text POIQuality;
};
ANALYTICS_EVENT(CombatKnockedOutEvent, "Combat - Knocked Out", Source, TimeInSession, InCaptureZone, InPOI, POIName,
                POIQuality)

struct CombatLeftCaptureZoneEvent {
    bool Contested = false;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(CombatLeftCaptureZoneEvent, "Combat - Left Capture Zone", Contested, TimeInSession)

struct CombatReviveEvent {
    bool TeamMembers = false;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(CombatReviveEvent, "Combat - Revive", TeamMembers, TimeInSession)

struct CombatRevivedEvent {
    bool TeamMembers = false;
    int32_t TimeInSession = 0;
};
ANALYTICS_EVENT(CombatRevivedEvent, "Combat - Revived", TeamMembers, TimeInSession)

struct CombatRobotDestructionEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
    bool InPOI = false;
    Text POIName;
    Text POIQuality;
};
ANALYTICS_EVENT(CombatRobotDestructionEvent, "Combat - Robot Destruction", Level, TimeInSession, InPOI, POIName,
                POIQuality)

struct CardsDiscardedEvent {
    Text Name;
    Text Rarity;
    int32_t Price = 0;
};
ANALYTICS_EVENT(CardsDiscardedEvent, "Cards - Discarded", Name, Rarity, Price)

struct CardsDrawnEvent {
    Text Name;
    Text Rarity;
    int32_t Level = 0;
    float TimeInSession = 0;
};
ANALYTICS_EVENT(CardsDrawnEvent, "Cards - Drawn", Name, Rarity, Level, TimeInSession)

struct CardsEquippedEvent {
    Text Name;
    Text Rarity;
    int32_t Level = 0;
    float TimeInSession = 0;
    bool IsUpgrade = false;
};
ANALYTICS_EVENT(CardsEquippedEvent, "Cards - Equipped", Name, Rarity, Level, TimeInSession, IsUpgrade)

struct CardsPurchasedEvent {
    Text Name;
    Text Rarity;
    int32_t Price = 0;
};
ANALYTICS_EVENT(CardsPurchasedEvent, "Cards - Purchased", Name, Rarity, Price)

struct ProgressionChangeClubEvent {
    Text NewClub;
};
ANALYTICS_EVENT(ProgressionChangeClubEvent, "Progression - Change Club", NewClub)

struct ProgressionGetMoneyEvent {
    int32_t Quantity = 0;
};
ANALYTICS_EVENT(ProgressionGetMoneyEvent, "Progression - Get Money", Quantity)

struct ProgressionGetReputationEvent {
    int32_t Quantity = 0;
};
ANALYTICS_EVENT(ProgressionGetReputationEvent, "Progression - Get Reputation", Quantity)

struct ProgressionLevelUpEvent {
    int32_t Level = 0;
};
ANALYTICS_EVENT(ProgressionLevelUpEvent, "Progression - Level Up", Level)

struct ShopBuyingPropEvent {
    Text Type;
    int32_t Price = 0;
};
ANALYTICS_EVENT(ShopBuyingPropEvent, "Shop - Buying Prop", Type, Price)

}
