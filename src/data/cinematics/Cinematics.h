// Cinematics: the server starts and times them, the client of the one player who watches plays them.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Cinematics {

/// Bit 1: in, bit 2: out.
enum class EAutoFade : uint8_t { NoFade = 0, FadeIn = 1, FadeOut = 2, FadeInOut = 3 };
VALUES(EAutoFade, NoFade, FadeIn, FadeOut, FadeInOut)

/// Who sees the player during the cinematic.
enum class EPlayerVisibility : uint8_t { OnlyPlayer = 0, Team = 1 };
VALUES(EPlayerVisibility, OnlyPlayer, Team)

struct Cinematic {
    AssetReference CinematicAsset;
    EAutoFade AutoFade = EAutoFade::NoFade;
    Times::Duration FadeDuration;
    std::vector<Vector2Int> Tiles;  ///< of the realm, which the client loads for it
    bool LoadHQTiles = false;
    bool LoadExplorationTiles = false;
    EPlayerVisibility PlayerVisibility = EPlayerVisibility::OnlyPlayer;
    bool Skippable = false;
};
FIELDS(Cinematic, CinematicAsset, AutoFade, FadeDuration, Tiles, LoadHQTiles, LoadExplorationTiles, PlayerVisibility,
       Skippable)

/// What follows, if anything: first its template, then the entity made from it.
struct NextCinematic {
    AssetReference Asset;
};
FIELDS(NextCinematic, Asset)

struct NextCinematicRef {
    uint32_t Id = 0;
};
FIELDS(NextCinematicRef, Id)

/// Who watches, and where to put the player afterwards.
struct CinematicPlayerInfos {
    Vector3 PositionBeforeCinematic;
    uint32_t PlayerId = 0;
};
FIELDS(CinematicPlayerInfos, PositionBeforeCinematic, PlayerId)

/// As the client measured the sequence.
struct CinematicLoaded {
    uint32_t StartTickOffset = 0;
    Times::Duration Duration;
};
FIELDS(CinematicLoaded, StartTickOffset, Duration)

struct CinematicStartTime {
    uint32_t Tick = 0;
};
FIELDS(CinematicStartTime, Tick)

/// How far the clock of the cinematic is behind its start: all pauses and the offset of the start.
struct CinematicTimeOffset {
    uint32_t LastOffsetStartTick = 0;
    uint32_t Ticks = 0;
};
FIELDS(CinematicTimeOffset, LastOffsetStartTick, Ticks)

struct CinematicDuration {
    Times::Duration Value;
};
FIELDS(CinematicDuration, Value)

struct CinematicWithInfiniteDuration {};
FIELDS(CinematicWithInfiniteDuration)

struct CinematicPlaying {};
FIELDS(CinematicPlaying)

struct CinematicPaused {
    int32_t PauseId = 0;
};
FIELDS(CinematicPaused, PauseId)

/// The last pause that is over.
struct CinematicResumed {
    int32_t PauseId = 0;
};
FIELDS(CinematicResumed, PauseId)

/// It has no end of its own, was asked to end and fades out.
struct CinematicEnding {};
FIELDS(CinematicEnding)

/// The server ends it in this tick.
struct CinematicFinished {};
FIELDS(CinematicFinished)

/// On a player who watches one.
struct CinematicRef {
    uint32_t Id = 0;
};
FIELDS(CinematicRef, Id)

/// The player has had the cinematic that opens a session.
struct StartSessionCinematicPlayed {};
FIELDS(StartSessionCinematicPlayed)

/// Another one follows the cinematic that plays here: no loading screen between them.
struct InCinematicSequence {
    Text NextCinematicRuntimeKey;
};
FIELDS(InCinematicSequence, NextCinematicRuntimeKey)

struct CinematicConfigComponent {
    AssetReference CinematicUI;
    AssetReference SessionStartCinematic;
    AssetReference FtueCinematic;
    AssetReference ClosedHoursCinematic;
    AssetReference ResultsCinematicWin;
    AssetReference ResultsCinematicFail;
};
FIELDS(CinematicConfigComponent, CinematicUI, SessionStartCinematic, FtueCinematic, ClosedHoursCinematic,
       ResultsCinematicWin, ResultsCinematicFail)

IN_BACKUP(Cinematic, NextCinematic, NextCinematicRef, CinematicPlayerInfos, CinematicLoaded, CinematicStartTime)
IN_BACKUP(CinematicTimeOffset, CinematicDuration, CinematicWithInfiniteDuration, CinematicPlaying, CinematicPaused)
IN_BACKUP(CinematicResumed, CinematicEnding, CinematicFinished, CinematicRef, StartSessionCinematicPlayed)
IN_BACKUP(InCinematicSequence)

}

namespace Drovix::Cinematics::Inputs {

struct StartCinematicRequest {
    Text CinematicRuntimeKey;  ///< of its template
};
FIELDS(StartCinematicRequest, CinematicRuntimeKey)

/// From the client to itself.
struct CinematicReady {
    uint32_t CinematicId = 0;
    uint32_t StartTickOffset = 0;
    Times::Duration Duration;
};
FIELDS(CinematicReady, CinematicId, StartTickOffset, Duration)

struct CinematicPlay {
    uint32_t CinematicId = 0;
    uint32_t PlayTick = 0;
    uint32_t StartTick = 0;         ///< where in the sequence it starts
    Times::Duration TotalDuration;  ///< below one tick: without end
};
FIELDS(CinematicPlay, CinematicId, PlayTick, StartTick, TotalDuration)

struct CinematicPause {
    uint32_t CinematicId = 0;
    uint32_t Tick = 0;
    int32_t PauseId = 0;
};
FIELDS(CinematicPause, CinematicId, Tick, PauseId)

struct CinematicResume {
    uint32_t CinematicId = 0;
};
FIELDS(CinematicResume, CinematicId)

struct CinematicEnd {
    uint32_t CinematicId = 0;
};
FIELDS(CinematicEnd, CinematicId)

struct CinematicStop {
    uint32_t CinematicId = 0;
    bool Forced = false;
};
FIELDS(CinematicStop, CinematicId, Forced)

}
