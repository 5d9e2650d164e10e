// A match from its first phase to its results, and who takes part in it.
#pragma once
#include <cstdint>
#include <vector>

#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Episodes {

/// In the order in which they follow each other.
enum class EPhase : uint8_t { None = 0, Exploration = 1, Result = 2, Ended = 3 };
VALUES(EPhase, None, Exploration, Result, Ended)

struct Episode {
    EPhase CurrentPhase = EPhase::None;
};
FIELDS(Episode, CurrentPhase)

/// Asks for the next phase.
struct PhaseCompleted {};
FIELDS(PhaseCompleted)

/// Who plays in the session that the backend gave to this server.
struct EpisodeUserList {
    std::vector<Text> UserIds;
    std::vector<Text> BotIds;
};
FIELDS(EpisodeUserList, UserIds, BotIds)

/// On a player from the end of the match until the player opens the results.
struct EpisodeGameOver {
    bool Victory = false;
};
FIELDS(EpisodeGameOver, Victory)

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

struct EpisodeResultsCinematic {};
FIELDS(EpisodeResultsCinematic)

/// On the zone of the headquarters.
struct HQ {};
FIELDS(HQ)

struct HQSpawnPoint {};
FIELDS(HQSpawnPoint)

struct InHQ {};
FIELDS(InHQ)

/// On the players of the running episode, and on teams with such a player.
struct InExploration {};
FIELDS(InExploration)

/// On a player who has been in any exploration, for ever.
struct PartOfOneExploration {};
FIELDS(PartOfOneExploration)

/// The world's waiting line as the backend last told it.
struct WaitingLine {
    std::vector<Text> UserIds;
};
FIELDS(WaitingLine, UserIds)

/// On a team that wants to play, and on those of its players who are in the line.
struct InWaitingLine {
    uint32_t StartTick = 0;
};
FIELDS(InWaitingLine, StartTick)

/// The player's latest wait, which may be over.
struct LastWaitingLine {
    uint32_t StartTick = 0;
};
FIELDS(LastWaitingLine, StartTick)

IN_BACKUP(Episode, PhaseCompleted, EpisodeUserList, EpisodeGameOver, EpisodeResults, EpisodeResultsCinematic)
IN_BACKUP(HQ, HQSpawnPoint, InHQ, InExploration, PartOfOneExploration, WaitingLine, InWaitingLine, LastWaitingLine)
IN_SHARED_STATE(InExploration, PartOfOneExploration, LastWaitingLine)

}

namespace Drovix::Episodes::Inputs {

struct StartGameSession {};
FIELDS(StartGameSession)

struct StopGameSession {
    Text Reason;
};
FIELDS(StopGameSession, Reason)

struct OpenEpisodeResults {};
FIELDS(OpenEpisodeResults)

struct QuitEpisodeResults {};
FIELDS(QuitEpisodeResults)

}

namespace Drovix::Episodes::UI {

struct EpisodeResultsOverlay {};
FIELDS(EpisodeResultsOverlay)

/// On the entity that changes the HUD while the local player is in the headquarters.
struct HQHudMaskModifier {};
FIELDS(HQHudMaskModifier)

}
