// Fights, cards and what players earn and buy.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Analytics::Events {

// Has no properties, so its name is all that it tells; FIELDS then holds the type alone.
struct CombatDestroyCoreEvent {};
FIELDS(CombatDestroyCoreEvent)
COMPONENT(CombatDestroyCoreEvent, .Analytics = {27}, .Event = "Combat - Destroy Core")

struct CombatDestroyTurretsEvent {
    // One Text, not a field for each axis: whoever fills it settles the format, and a report sees
    // one property.
    Text Position;
};
FIELDS(CombatDestroyTurretsEvent, Position)
COMPONENT(CombatDestroyTurretsEvent, .Analytics = {28}, .Event = "Combat - Destroy Turrets")

struct CombatEnteredCaptureZoneEvent {
    bool Contested = false;
    float TimeInSession = 0;
};
// The same names and types as in CombatLeftCaptureZoneEvent. A report can set entering against
// leaving by these properties as long as both events keep them.
FIELDS(CombatEnteredCaptureZoneEvent, Contested, TimeInSession)
COMPONENT(CombatEnteredCaptureZoneEvent, .Analytics = {29}, .Event = "Combat - Entered Capture Zone")

struct CombatKnockedOutEvent {
    Text Source;
    float TimeInSession = 0;
    bool InCaptureZone = false;
    // Goes with POIName and POIQuality. Nothing here ties the three together, so it is the sender
    // that keeps the flag and the texts in step.
    bool InPOI = false;
    Text POIName;
    Text POIQuality;
};
// A field's name is also the property's name. Renaming one splits a report in two: the entries
// before the change and those after it.
FIELDS(CombatKnockedOutEvent, Source, TimeInSession, InCaptureZone, InPOI, POIName, POIQuality)
COMPONENT(CombatKnockedOutEvent, .Analytics = {30}, .Event = "Combat - Knocked Out")

struct CombatLeftCaptureZoneEvent {
    bool Contested = false;
    float TimeInSession = 0;
};
FIELDS(CombatLeftCaptureZoneEvent, Contested, TimeInSession)
COMPONENT(CombatLeftCaptureZoneEvent, .Analytics = {31}, .Event = "Combat - Left Capture Zone")

struct CombatReviveEvent {
    bool TeamMembers = false;
    float TimeInSession = 0;
};
FIELDS(CombatReviveEvent, TeamMembers, TimeInSession)
COMPONENT(CombatReviveEvent, .Analytics = {33}, .Event = "Combat - Revive")

struct CombatRevivedEvent {
    bool TeamMembers = false;
    // A whole number, while CombatReviveEvent has a float: a time of 12.9 put in here becomes 12.
    int32_t TimeInSession = 0;
};
// Number 32, below the 33 of CombatReviveEvent that stands above it. The two names differ by one
// letter, so look at name and number together.
FIELDS(CombatRevivedEvent, TeamMembers, TimeInSession)
COMPONENT(CombatRevivedEvent, .Analytics = {32}, .Event = "Combat - Revived")

struct CombatRobotDestructionEvent {
    int32_t Level = 0;
    float TimeInSession = 0;
    bool InPOI = false;
    Text POIName;
    Text POIQuality;
};
FIELDS(CombatRobotDestructionEvent, Level, TimeInSession, InPOI, POIName, POIQuality)
COMPONENT(CombatRobotDestructionEvent, .Analytics = {34}, .Event = "Combat - Robot Destruction")

struct CardsDiscardedEvent {
    Text Name;
    Text Rarity;
    int32_t Price = 0;
};
// Discarded and purchased cards tell a Price; drawn and equipped cards tell Level and
// TimeInSession instead.
FIELDS(CardsDiscardedEvent, Name, Rarity, Price)
COMPONENT(CardsDiscardedEvent, .Analytics = {23}, .Event = "Cards - Discarded")

struct CardsDrawnEvent {
    Text Name;
    Text Rarity;
    int32_t Level = 0;
    float TimeInSession = 0;
};
FIELDS(CardsDrawnEvent, Name, Rarity, Level, TimeInSession)
COMPONENT(CardsDrawnEvent, .Analytics = {24}, .Event = "Cards - Drawn")

struct CardsEquippedEvent {
    Text Name;
    Text Rarity;
    int32_t Level = 0;
    float TimeInSession = 0;
    bool IsUpgrade = false;
};
FIELDS(CardsEquippedEvent, Name, Rarity, Level, TimeInSession, IsUpgrade)
COMPONENT(CardsEquippedEvent, .Analytics = {25}, .Event = "Cards - Equipped")

struct CardsPurchasedEvent {
    Text Name;
    Text Rarity;
    int32_t Price = 0;
};
FIELDS(CardsPurchasedEvent, Name, Rarity, Price)
COMPONENT(CardsPurchasedEvent, .Analytics = {26}, .Event = "Cards - Purchased")

struct ProgressionChangeClubEvent {
    Text NewClub;
};
FIELDS(ProgressionChangeClubEvent, NewClub)
COMPONENT(ProgressionChangeClubEvent, .Analytics = {55}, .Event = "Progression - Change Club")

struct ProgressionGetMoneyEvent {
    // A signed 32-bit count: a sum above 2,147,483,647 does not fit.
    int32_t Quantity = 0;
};
FIELDS(ProgressionGetMoneyEvent, Quantity)
COMPONENT(ProgressionGetMoneyEvent, .Analytics = {56}, .Event = "Progression - Get Money")

struct ProgressionGetReputationEvent {
    int32_t Quantity = 0;
};
// Quantity is also the property of ProgressionGetMoneyEvent: the event's name has to say whether
// money or reputation is meant.
FIELDS(ProgressionGetReputationEvent, Quantity)
COMPONENT(ProgressionGetReputationEvent, .Analytics = {57}, .Event = "Progression - Get Reputation")

struct ProgressionLevelUpEvent {
    int32_t Level = 0;
};
FIELDS(ProgressionLevelUpEvent, Level)
COMPONENT(ProgressionLevelUpEvent, .Analytics = {58}, .Event = "Progression - Level Up")

struct ShopBuyingPropEvent {
    Text Type;
    int32_t Price = 0;
};
FIELDS(ShopBuyingPropEvent, Type, Price)
COMPONENT(ShopBuyingPropEvent, .Analytics = {63}, .Event = "Shop - Buying Prop")

}
