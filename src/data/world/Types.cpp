/*
 * Enters the types of matches, factions, moderation, teams, opening hours, users and worlds into
 * the TypeTable that the caller passes in. Components, commands and inputs go in by the same call,
 * and so do plain structs that are only parts of a component. Most types are grouped in blocks by
 * namespace; the rest follow under their qualified names.
 */
#include "data/world/Types.h"

#include "core/types/TypeTable.h"
#include "data/world/Episodes.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/Factions.h"
#include "data/world/Logins.h"
#include "data/world/Matchmaking.h"
#include "data/world/Moderation.h"
#include "data/world/RunningMatch.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/TimedSessions.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"

namespace Drovix {

// Each block ends its using directive with its brace. If several stayed in force together, names
// such as UI and Inputs would be ambiguous, because Episodes, Teams and others each have a
// namespace called so.
void AddWorldTypes(TypeTable& p_types) {
    {
        using namespace Episodes;
        // PhaseConfig and EpisodeResultsConfig have no COMPONENT row; they are here as the types
        // of fields in EpisodesConfigComponent.
        p_types.Add<Episode, PhaseCompleted, EpisodeUserList, EpisodeGameOver, EpisodeResults, EpisodeResultsCinematic,
                    Episodes::HQ, HQSpawnPoint, InHQ, InExploration, PartOfOneExploration, WaitingLine, InWaitingLine,
                    LastWaitingLine, RunningMatch, PhaseConfig, EpisodeResultsConfig, EpisodesConfigComponent>();
    }
    {
        using namespace Episodes::Inputs;
        p_types.Add<StartGameSession, StopGameSession, OpenEpisodeResults, QuitEpisodeResults>();
    }
    {
        using namespace Episodes::Matchmaking::Inputs;
        p_types.Add<LeaveSession, LeaveSessionInput, FlushWaitingLine, FlushWaitingLineInput>();
    }
    {
        using namespace Episodes::Spawning;
        // SpawnPointSetup is a part of EpisodesConfigComponent, yet comes after it, so a part need
        // not be added before its whole.
        p_types.Add<SpawnPointSetup, SpawnPoint, SpawnPointRef, RespawnTime, TeleportingToSpawn>();
    }
    {
        using namespace Factions;
        p_types.Add<Faction, FactionSpawned, FactionRef, FactionNameRef, NoFaction, FactionsConfigComponent>();
    }
    {
        using namespace Moderation;
        // UserList itself is left out: it is only the base from which BannedUsers and MutedUsers
        // take their field.
        p_types.Add<Ban, Unban, Report, ForceChangeName, ForceMute, CancelForceMute, Banned, ForceMuted,
                    NameChangeRequired, BannedUsers, MutedUsers, ModerationConfigComponent>();
    }
    {
        using namespace Teams;
        // TeamPlayerData is no component, but the element type of the set in TeamPlayers.
        p_types.Add<Team, TeamPlayerData, TeamPlayers, TeamRef, TeamNameRef, LookingForTeammates,
                    PendingJoinTeamRequest, PlayerInvitation, TeamConfigComponent>();
    }
    {
        using namespace Teams::Inputs;
        // The last two are UI components, not commands, although they share the namespace Inputs.
        p_types.Add<JoinTeamRequest, AcceptJoinTeamRequest, RefuseJoinTeamRequest, InvitePlayer, AcceptPlayerInvitation,
                    RefusePlayerInvitation, JoinTeam, LeaveTeam, JoinTeamRequestNotification,
                    PlayerInvitationNotification>();
    }
    {
        using namespace TimedSessions;
        p_types.Add<TimedSession, TimedSessionInTransition, TimedSessionRange, TimedSessionSocialTriggerZone,
                    ClosedHoursCinematic, EndSocialAudioSource, ShouldBeActive, ExplorationTimeNotification,
                    TimedSessionConfigComponent>();
    }
    {
        using namespace Users;
        // LoginQuestion and PlaysElsewhere come from Logins.h, which declares them in the same
        // namespace as Users.h.
        p_types.Add<UserRef, UniqueUserRef, LocalUser, UserReadRequestSent, LoginRequest, Login, LoginSignature,
                    LoginQuestion, PlaysElsewhere>();
    }
    {
        using namespace Worlds;
        p_types.Add<WorldInfos, WorldLeader, WorldId, WorldClock, Category, DestroyedEntityData, DestroyedLocally,
                    WorldRevision, InSharedState, ModifiedLocally, WorldComponentsModified, ChangedSinceArrival,
                    SerializedWorldEntity, SentStates, ModifiedBySharedState, SharedStateSyncRequired,
                    LastSharedStateSync, ExcludeFromWorld>();
    }
    // From here on no using directive is in force, so each name carries its path from Drovix.
    p_types.Add<Episodes::Matchmaking::MatchmakingConfigComponent, Episodes::Spawning::Inputs::Respawn,
                Episodes::Spawning::Inputs::TeleportToSpawn, Episodes::Spawning::Inputs::ToggleWantToPlay,
                Episodes::UI::EpisodeResultsOverlay, Episodes::UI::HQHudMaskModifier>();
    p_types.Add<Factions::Inputs::ChangeFaction>();
    p_types
        .Add<Moderation::UI::BannedScreen, Moderation::UI::PlayerInfoOverlay, Moderation::UI::OpenPlayerInfoOverlay>();
    p_types.Add<Teams::UI::TeamMenu, Teams::UI::TeamResearchMenu, Teams::UI::Inputs::OpenTeamMenu,
                Teams::UI::Inputs::OpenTeamResearchMenu>();
    p_types.Add<TimedSessions::UI::TimedSessionOverlay>();
    // RefusedName belongs directly to Users but stands here, not in the block for that namespace.
    p_types.Add<Users::UI::Onboarding, Users::UI::Inputs::BackToPreviousMenu, Users::UI::Inputs::CloseNotification,
                Users::UI::Inputs::SetUserDisplayName, Users::RefusedName>();
}

}
