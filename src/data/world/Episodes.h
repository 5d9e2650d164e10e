// A match from its first phase to its results, and the players who take part.
#pragma once
#include <cstdint>
#include <vector>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Episodes {

/// The phases in their order.
enum class EPhase : uint8_t { None = 0, Exploration = 1, Result = 2, Ended = 3 };
VALUES(EPhase, None, Exploration, Result, Ended)

struct Episode {
    EPhase CurrentPhase = EPhase::None;
};
FIELDS(Episode, CurrentPhase)
COMPONENT(Episode, .Game = {.Number = 328, .Changed = 81}, .Key = 34, .IsUnique = true, .InBackup = true)

/// Asks for the next phase.
struct PhaseCompleted {};
FIELDS(PhaseCompleted)
COMPONENT(PhaseCompleted, .Game = {340}, .InBackup = true)

/// The players of the session that the backend gave to this server.
struct EpisodeUserList {
    std::vector<Text> UserIds;
    std::vector<Text> BotIds;
    int64_t SessionStart = 0;  ///< seconds since 1970; 0 without matchmaking
};
FIELDS(EpisodeUserList, UserIds, BotIds, SessionStart)
COMPONENT(EpisodeUserList, .Game = {332}, .IsUnique = true, .InBackup = true)

/// Stands on a player from the end of the match until the player opens the results.
struct EpisodeGameOver {
    bool Victory = false;
};
FIELDS(EpisodeGameOver, Victory)
COMPONENT(EpisodeGameOver, .Game = {.Number = 329, .Changed = 79, .Removed = 80}, .Key = 107, .InBackup = true)

struct EpisodeResults {
    int32_t TotalPoints = 0;
    bool Victory = false;
    int32_t VictoryPoints = 0;
    float VictoryMultiplier = 0;
    uint8_t LevelReached = 0;
    int32_t LevelPoints = 0;
    uint8_t VictimsCount = 0;
    int32_t VictimsPoints = 0;
    uint8_t RevivedCount = 0;
    int32_t RevivedPoints = 0;
};
FIELDS(EpisodeResults, TotalPoints, Victory, VictoryPoints, VictoryMultiplier, LevelReached, LevelPoints, VictimsCount,
       VictimsPoints, RevivedCount, RevivedPoints)
COMPONENT(EpisodeResults, .Game = {.Number = 330, .Changed = 82, .Removed = 83}, .Key = 108, .InBackup = true)

struct EpisodeResultsCinematic {};
FIELDS(EpisodeResultsCinematic)
COMPONENT(EpisodeResultsCinematic, .Game = {331}, .Key = 109, .InBackup = true)

/// Stands on the zone of the headquarters.
struct HQ {};
FIELDS(HQ)
COMPONENT(HQ, .Game = {333}, .Key = 36, .IsUnique = true, .InBackup = true)

struct HQSpawnPoint {};
FIELDS(HQSpawnPoint)
COMPONENT(HQSpawnPoint, .Game = {334}, .Key = 110, .InBackup = true)

struct InHQ {};
FIELDS(InHQ)
COMPONENT(InHQ, .Game = {.Number = 336, .Changed = 601, .Removed = 602}, .Key = 32, .InBackup = true)

/// Stands on the players of the running episode, and on teams with such a player.
struct InExploration {};
FIELDS(InExploration)
COMPONENT(InExploration, .Game = {335}, .World = {5}, .Key = 111, .InBackup = true, .IsShared = true)

/// Stands on a player who has been in any exploration, for ever.
struct PartOfOneExploration {};
FIELDS(PartOfOneExploration)
COMPONENT(PartOfOneExploration, .Game = {339}, .World = {7}, .Key = 113, .InBackup = true, .IsShared = true)

/// The world's waiting line as the backend last told it.
struct WaitingLine {
    std::vector<Text> UserIds;
};
FIELDS(WaitingLine, UserIds)
COMPONENT(WaitingLine, .Game = {345}, .IsUnique = true, .InBackup = true)

/// Stands on a team that wants to play, and on those of its players who are in the line.
struct InWaitingLine {
    uint32_t StartTick = 0;
};
FIELDS(InWaitingLine, StartTick)
COMPONENT(InWaitingLine, .Game = {.Number = 337, .Changed = 604, .Removed = 605}, .Key = 112, .InBackup = true)

/// The player's latest wait, which may be over.
struct LastWaitingLine {
    uint32_t StartTick = 0;
};
FIELDS(LastWaitingLine, StartTick)
COMPONENT(LastWaitingLine, .Game = {338}, .World = {6}, .InBackup = true, .IsShared = true)

}

namespace Drovix::Episodes::Inputs {

struct StartGameSession {};
FIELDS(StartGameSession)
COMPONENT(StartGameSession, .Commands = {92})

struct StopGameSession {
    Text Reason;
};
FIELDS(StopGameSession, Reason)
COMPONENT(StopGameSession, .Commands = {93})

struct OpenEpisodeResults {};
FIELDS(OpenEpisodeResults)
COMPONENT(OpenEpisodeResults, .Commands = {90}, .Key = 294)
INPUT(OpenEpisodeResults, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct QuitEpisodeResults {};
FIELDS(QuitEpisodeResults)
COMPONENT(QuitEpisodeResults, .Commands = {91}, .Key = 295)
INPUT(QuitEpisodeResults, .From = Player, .PerTick = 1, .Bytes = 16, .PauseTicks = 15, .MustArrive = true)

}

namespace Drovix::Episodes::UI {

struct EpisodeResultsOverlay {};
FIELDS(EpisodeResultsOverlay)
COMPONENT(EpisodeResultsOverlay, .UI = {68}, .IsUnique = true)

/// Stands on the entity that changes the HUD while the local player is in the headquarters.
struct HQHudMaskModifier {};
FIELDS(HQHudMaskModifier)
COMPONENT(HQHudMaskModifier, .UI = {69}, .IsUnique = true)

}
