/*
 * Enters the types of this directory in the TypeTable. AddTelemetryTypes is the way in, and it
 * leaves the analytics events to AddEvents. The lists hold types alone: a type's number and its
 * kind, such as .Analytics or .UI, stand in the COMPONENT line next to its struct. So a new type
 * takes two steps, the COMPONENT line there and a place in a list here. An enum that is just a
 * field's type, such as EUserReportState, is not listed.
 */
#include "data/telemetry/Types.h"

#include "core/types/TypeTable.h"
#include "data/telemetry/AdminCommands.h"
#include "data/telemetry/AdventureEvents.h"
#include "data/telemetry/Analytics.h"
#include "data/telemetry/CombatEvents.h"
#include "data/telemetry/PushNotifications.h"
#include "data/telemetry/Reports.h"
#include "data/telemetry/SessionEvents.h"
#include "data/telemetry/SocialEvents.h"
#include "data/telemetry/Tutorial.h"

namespace Drovix {

// The events of the combat, session and social headers fill the numbers 21 to 96 without a gap, so
// a new event needs a number outside that range. Each header with events has one call.
static void AddEvents(TypeTable& p_types) {
    using namespace Analytics::Events;
    p_types.Add<AdventureContainerOpenEvent, AdventureEnteredHQEvent, AdventureEnterPOIEvent,
                AdventureFirstSessionEndEvent, AdventureFirstSessionStartEvent, AdventureLeavePOIEvent,
                AdventureLifeRegenEvent, AdventureLootPickupEvent, AdventureMidsessionDrawLevelEvent,
                AdventureMidsessionGainLevelEvent, AdventureMidsessionTakeLevelEvent, AdventureRespawnEvent,
                AdventureSecondSessionEndEvent, AdventureSecondSessionStartEvent, AdventureSessionEndedEvent,
                AdventureSessionStartedEvent, AdventureTeleportToBaseEvent>();
    // In the order of CombatEvents.h, as the two lists below are in the order of their own
    // headers: read list and header side by side to find an event that was left out.
    p_types
        .Add<CombatDestroyCoreEvent, CombatDestroyTurretsEvent, CombatEnteredCaptureZoneEvent, CombatKnockedOutEvent,
             CombatLeftCaptureZoneEvent, CombatReviveEvent, CombatRevivedEvent, CombatRobotDestructionEvent,
             CardsDiscardedEvent, CardsDrawnEvent, CardsEquippedEvent, CardsPurchasedEvent, ProgressionChangeClubEvent,
             ProgressionGetMoneyEvent, ProgressionGetReputationEvent, ProgressionLevelUpEvent, ShopBuyingPropEvent>();
    p_types.Add<AppInstallEvent, AppOpenEvent, FTUEAccountCreationEvent, FTUEApprovalsEvent, FTUECinematic1Event,
                FTUECinematic2Event, FTUEClubPickingEvent, FTUECodeOfConductEvent, FTUECustomizationEvent,
                FTUEDiscordSigninEvent, FTUEEndOfFTUEEvent, FTUEFailedSignInEvent, FTUENamePickingEvent,
                FTUESelectRegionEvent, FTUETrySignInEvent, NetworkConnectionEvent, NetworkDisconnectionEvent,
                NetworkPlayerJoinedEvent, NetworkPlayerLeftEvent, RetentionD1Event, RetentionD3Event, RetentionD7Event,
                RetentionD30Event, Time1MinuteEvent, Time5MinutesEvent, Time10MinutesEvent, Time30MinutesEvent,
                DebugMemoryEvent, DebugPerformanceEvent, DebugPlayerTeleportEvent>();
    p_types.Add<SocialAsktojoinateamEvent, SocialCommunemoteEvent, SocialEmoteEvent, SocialInvitedtoTeamEvent,
                SocialInvitetoTeamEvent, SocialJoinaTeamEvent, SocialLeaveaTeamEvent, SocialNewTeammateEvent,
                SocialMuteotherplayerEvent, SocialUnmuteotherplayerEvent, SocialShareAppEvent, ToolsOpenMapEvent,
                ToolsOpenPolaroidEvent, ToolsPolaroidTakenEvent, ToolsWeaponEvent, UIDiscordEvent, UIClickedCancelEvent,
                UIClickedPlayEvent, UICustomizeAvatarEvent, UIMutedWalkieTalkieEvent, UIMuteMicEvent, UIPingEvent,
                UIQualityEvent, UISettingsEvent, UITownOpenEvent, UIUnmutedWalkieTalkieEvent, UIUnmuteMicEvent,
                UIWalkieTalkieInEvent, UIWalkieTalkieOutEvent>();
}

void AddTelemetryTypes(TypeTable& p_types) {
    AddEvents(p_types);
    p_types.Add<Analytics::SessionId, Analytics::AnalyticsConfigComponent>();
    {
        using namespace Analytics::Properties;
        p_types
            .Add<DebugIsAdminProperty, FTUEDiscordIdProperty, FTUEDiscordUsernameProperty, NetworkServerRegionProperty,
                 ProgressionCurrentLevelProperty, ProgressionReputationPointsProperty, UserClubProperty,
                 UserDisplayNameProperty, UserNameProperty, UserOnboardedProperty, UserQualityGraphicsProperty>();
    }
    {
        using namespace Debugging;
        p_types.Add<DebugSpawnPoint, TeleportToSight>();
        // The braces matter: Debugging and Reporting each have a namespace Inputs, and with both
        // using directives in one scope, Inputs:: would be ambiguous.
        p_types.Add<Inputs::AdminKill, Inputs::AdminSkipPhase, Inputs::AdminSkipTime, Inputs::CloseDirectConnection,
                    Inputs::DebugLog, Inputs::FreezeServer, Inputs::LocalDumpInput, Inputs::MemoryBomb>();
    }
    {
        using namespace Reporting;
        p_types.Add<MemoryInfo>();
        p_types.Add<Inputs::OpenUserReportMenu, Inputs::SubmitUserReport, Inputs::CancelUserReport>();
        // Written out from Reporting because Drovix::UI exists too. The directive puts
        // Reporting::UI on a level with it, and UI:: alone is ambiguous once both are declared.
        p_types.Add<Reporting::UI::UserReportMenu, Reporting::UI::UserReportState, Reporting::UI::UserReportProgress,
                    Reporting::UI::UserReportScreenshotData, Reporting::UI::ReportScreenshotsTaken>();
    }
    // Two config rows, each the one type taken from its namespace, so they are named in full
    // without a directive.
    p_types.Add<PushNotifications::PushNotificationsConfigComponent, Tutorial::TutorialConfigComponent>();
}

}
