// Our knowledge about players: events that happen to them and traits that they have.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Analytics {

/// Stands on a player, and has the id of this visit to the world. All reports about the visit carry it.
struct SessionId {
    // Needs 64 bits: a signed 32-bit count of milliseconds ends at 2,147,483,647, which is less
    // than 25 days. Two visits that begin in the same millisecond get the same value, so it tells
    // visits apart only together with the player.
    int64_t Value = 0;  ///< when it began, in milliseconds since 1970
};
FIELDS(SessionId, Value)
COMPONENT(SessionId, .Game = {133}, .World = {0}, .Key = 73, .InBackup = true, .IsShared = true)

struct AnalyticsConfigComponent {
    Text SessionRecordingApiKey;
    AssetReference CountryInfosRef;  ///< the world's countries and their regions, as JSON
};
FIELDS(AnalyticsConfigComponent, SessionRecordingApiKey, CountryInfosRef)
COMPONENT(AnalyticsConfigComponent, .Config = {5}, .IsUnique = true)

}

namespace Drovix::Analytics::Properties {

// Each trait is a struct with a single Value, and its type says which trait it is. The text in its
// row names the trait, so renaming the struct leaves that name as it is.
struct DebugIsAdminProperty {
    bool Value = false;
};
FIELDS(DebugIsAdminProperty, Value)
COMPONENT(DebugIsAdminProperty, .Analytics = {97}, .Trait = "Debug - Is Admin")

struct FTUEDiscordIdProperty {
    // Discord ids are 64-bit numbers. As text they keep all their digits, while a reader that
    // parses JSON numbers as doubles is exact only up to 2^53, or 9,007,199,254,740,992.
    Text Value;
};
FIELDS(FTUEDiscordIdProperty, Value)
COMPONENT(FTUEDiscordIdProperty, .Analytics = {98}, .Trait = "FTUE - Discord Id")

struct FTUEDiscordUsernameProperty {
    Text Value;
};
FIELDS(FTUEDiscordUsernameProperty, Value)
COMPONENT(FTUEDiscordUsernameProperty, .Analytics = {99}, .Trait = "FTUE - Discord Username")

struct NetworkServerRegionProperty {
    Text Value;
};
FIELDS(NetworkServerRegionProperty, Value)
COMPONENT(NetworkServerRegionProperty, .Analytics = {100}, .Trait = "Network - Server Region")

struct ProgressionCurrentLevelProperty {
    int32_t Value = 0;
};
FIELDS(ProgressionCurrentLevelProperty, Value)
COMPONENT(ProgressionCurrentLevelProperty, .Analytics = {101}, .Trait = "Progression - Current Level")

struct ProgressionReputationPointsProperty {
    // Separate from ReputationEarned in AdventureSessionEndedEvent; nothing here keeps the two in
    // step.
    int32_t Value = 0;
};
FIELDS(ProgressionReputationPointsProperty, Value)
COMPONENT(ProgressionReputationPointsProperty, .Analytics = {102}, .Trait = "Progression - Reputation Points")

struct UserClubProperty {
    Text Value;
};
FIELDS(UserClubProperty, Value)
COMPONENT(UserClubProperty, .Analytics = {103}, .Trait = "User - Club")

struct UserDisplayNameProperty {
    // The display name, the user name and the Discord username are three separate traits, so
    // setting one leaves the others as they were.
    Text Value;
};
FIELDS(UserDisplayNameProperty, Value)
COMPONENT(UserDisplayNameProperty, .Analytics = {104}, .Trait = "User - Display Name")

struct UserNameProperty {
    Text Value;
};
FIELDS(UserNameProperty, Value)
COMPONENT(UserNameProperty, .Analytics = {105}, .Trait = "User - Name")

struct UserOnboardedProperty {
    // False is also the default, so the value alone does not tell a player who is not onboarded
    // from a trait that was not filled in.
    bool Value = false;
};
FIELDS(UserOnboardedProperty, Value)
COMPONENT(UserOnboardedProperty, .Analytics = {106}, .Trait = "User - Onboarded")

struct UserQualityGraphicsProperty {
    // Free text, not an enum: the compiler does not catch a misspelled value.
    Text Value;
};
FIELDS(UserQualityGraphicsProperty, Value)
COMPONENT(UserQualityGraphicsProperty, .Analytics = {107}, .Trait = "User - Quality Graphics")

}
