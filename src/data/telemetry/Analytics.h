// What we learn about players: events that happen to them and traits that they have.
#pragma once
#include <cstdint>

#include "data/telemetry/AnalyticsEvent.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Analytics {

/// On a player: names this stay in the world in everything that is told about it.
struct SessionId {
    int64_t Value = 0;  ///< when it began, in milliseconds since 1970
};
FIELDS(SessionId, Value)

struct AnalyticsConfigComponent {
    Text SessionRecordingApiKey;
    AssetReference CountryInfosRef;  ///< the world's countries and their regions, as JSON
};
FIELDS(AnalyticsConfigComponent, SessionRecordingApiKey, CountryInfosRef)

IN_BACKUP(SessionId)
IN_SHARED_STATE(SessionId)

}

namespace Drovix::Analytics::Properties {

struct DebugIsAdminProperty {
    bool Value = false;
};
ANALYTICS_TRAIT(DebugIsAdminProperty, "Debug - Is Admin")

struct FTUEDiscordIdProperty {
    Text Value;
};
ANALYTICS_TRAIT(FTUEDiscordIdProperty, "FTUE - Discord Id")

struct FTUEDiscordUsernameProperty {
    Text Value;
};
ANALYTICS_TRAIT(FTUEDiscordUsernameProperty, "FTUE - Discord Username")

struct NetworkServerRegionProperty {
    Text Value;
};
ANALYTICS_TRAIT(NetworkServerRegionProperty, "Network - Server Region")

struct ProgressionCurrentLevelProperty {
    int32_t Value = 0;
};
ANALYTICS_TRAIT(ProgressionCurrentLevelProperty, "Progression - Current Level")

struct ProgressionReputationPointsProperty {
    int32_t Value = 0;
};
ANALYTICS_TRAIT(ProgressionReputationPointsProperty, "Progression - Reputation Points")

struct UserClubProperty {
    Text Value;
};
ANALYTICS_TRAIT(UserClubProperty, "User - Club")

struct UserDisplayNameProperty {
    Text Value;
};
ANALYTICS_TRAIT(UserDisplayNameProperty, "User - Display Name")

struct UserNameProperty {
    Text Value;
};
ANALYTICS_TRAIT(UserNameProperty, "User - Name")

struct UserOnboardedProperty {
    bool Value = false;
};
ANALYTICS_TRAIT(UserOnboardedProperty, "User - Onboarded")

struct UserQualityGraphicsProperty {
    Text Value;
};
ANALYTICS_TRAIT(UserQualityGraphicsProperty, "User - Quality Graphics")

}
