// Cinematics: the server starts and times them, the client of the one player who watches plays them.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Cinematics {

/// A sum: 1 fades in, 2 fades out.
enum class EAutoFade : uint8_t { NoFade = 0, FadeIn = 1, FadeOut = 2, FadeInOut = 3 };
VALUES(EAutoFade, NoFade, FadeIn, FadeOut, FadeInOut)

/// Says which players see this player during the cinematic.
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
COMPONENT(Cinematic, .Game = {.Number = 211, .Changed = 58, .Removed = 61}, .Key = 89, .InBackup = true)

/// The cinematic that follows, if there is one: first its template, then the entity that was made from it.
struct NextCinematic {
    AssetReference Asset;
};
FIELDS(NextCinematic, Asset)
COMPONENT(NextCinematic, .Game = {225}, .InBackup = true)

struct NextCinematicRef {
    uint32_t Id = 0;
};
FIELDS(NextCinematicRef, Id)
COMPONENT(NextCinematicRef, .Game = {226}, .Key = 100, .InBackup = true)

/// The player who watches, and where to put that player afterwards.
struct CinematicPlayerInfos {
    Vector3 PositionBeforeCinematic;
    uint32_t PlayerId = 0;
};
FIELDS(CinematicPlayerInfos, PositionBeforeCinematic, PlayerId)
COMPONENT(CinematicPlayerInfos, .Game = {217}, .InBackup = true)

/// The client has loaded the sequence, and tells its length.
struct CinematicLoaded {
    uint32_t StartTickOffset = 0;
    Times::Duration Duration;
};
FIELDS(CinematicLoaded, StartTickOffset, Duration)
COMPONENT(CinematicLoaded, .Game = {215}, .InBackup = true)

struct CinematicStartTime {
    uint32_t Tick = 0;
};
FIELDS(CinematicStartTime, Tick)
COMPONENT(CinematicStartTime, .Game = {221}, .Key = 97, .InBackup = true)

/// How far the clock of the cinematic is behind its start: all pauses and the offset of the start.
struct CinematicTimeOffset {
    uint32_t LastOffsetStartTick = 0;
    uint32_t Ticks = 0;
};
FIELDS(CinematicTimeOffset, LastOffsetStartTick, Ticks)
COMPONENT(CinematicTimeOffset, .Game = {222}, .Key = 98, .InBackup = true)

struct CinematicDuration {
    Times::Duration Value;
};
FIELDS(CinematicDuration, Value)
COMPONENT(CinematicDuration, .Game = {212}, .Key = 90, .InBackup = true)

struct CinematicWithInfiniteDuration {};
FIELDS(CinematicWithInfiniteDuration)
COMPONENT(CinematicWithInfiniteDuration, .Game = {223}, .Key = 99, .InBackup = true)

struct CinematicPlaying {};
FIELDS(CinematicPlaying)
COMPONENT(CinematicPlaying, .Game = {.Number = 218, .Changed = 59, .Removed = 60}, .Key = 94, .InBackup = true)

struct CinematicPaused {
    int32_t PauseId = 0;
};
FIELDS(CinematicPaused, PauseId)
COMPONENT(CinematicPaused, .Game = {216}, .Key = 93, .InBackup = true)

/// The last pause that is over.
struct CinematicResumed {
    int32_t PauseId = 0;
};
FIELDS(CinematicResumed, PauseId)
COMPONENT(CinematicResumed, .Game = {220}, .Key = 96, .InBackup = true)

/// A cinematic without an end of its own was asked to end, and is fading out.
struct CinematicEnding {};
FIELDS(CinematicEnding)
COMPONENT(CinematicEnding, .Game = {213}, .Key = 91, .InBackup = true)

/// The server ends it in this tick.
struct CinematicFinished {};
FIELDS(CinematicFinished)
COMPONENT(CinematicFinished, .Game = {214}, .Key = 92, .InBackup = true)

/// Stands on a player and names the cinematic that the player watches.
struct CinematicRef {
    uint32_t Id = 0;
};
FIELDS(CinematicRef, Id)
COMPONENT(CinematicRef, .Game = {219}, .Key = 95, .InBackup = true)

/// The player has already seen the cinematic that opens a session.
struct StartSessionCinematicPlayed {};
FIELDS(StartSessionCinematicPlayed)
COMPONENT(StartSessionCinematicPlayed, .Game = {227}, .Key = 101, .InBackup = true)

/// Another cinematic follows the one that plays here, and no loading screen comes between them.
struct InCinematicSequence {
    Text NextCinematicRuntimeKey;
};
FIELDS(InCinematicSequence, NextCinematicRuntimeKey)
COMPONENT(InCinematicSequence, .Game = {224}, .IsUnique = true, .InBackup = true)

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
COMPONENT(CinematicConfigComponent, .Config = {17}, .IsUnique = true)

}

namespace Drovix::Cinematics::Inputs {

struct StartCinematicRequest {
    Text CinematicRuntimeKey;  ///< of its template
};
FIELDS(StartCinematicRequest, CinematicRuntimeKey)
COMPONENT(StartCinematicRequest, .Commands = {47})

/// An input that a client makes for itself: the cinematic can start.
struct CinematicReady {
    uint32_t CinematicId = 0;
    uint32_t StartTickOffset = 0;
    Times::Duration Duration;
};
FIELDS(CinematicReady, CinematicId, StartTickOffset, Duration)
COMPONENT(CinematicReady, .Commands = {44})

struct CinematicPlay {
    uint32_t CinematicId = 0;
    uint32_t PlayTick = 0;
    uint32_t StartTick = 0;         ///< where in the sequence it starts
    Times::Duration TotalDuration;  ///< below one tick: without end
};
FIELDS(CinematicPlay, CinematicId, PlayTick, StartTick, TotalDuration)
COMPONENT(CinematicPlay, .Commands = {43}, .Key = 222)
INPUT(CinematicPlay, .From = Player, .PerTick = 4, .Bytes = 32)

struct CinematicPause {
    uint32_t CinematicId = 0;
    uint32_t Tick = 0;
    int32_t PauseId = 0;
};
FIELDS(CinematicPause, CinematicId, Tick, PauseId)
COMPONENT(CinematicPause, .Commands = {42}, .Key = 221)
INPUT(CinematicPause, .From = Player, .PerTick = 4, .Bytes = 32)

struct CinematicResume {
    uint32_t CinematicId = 0;
};
FIELDS(CinematicResume, CinematicId)
COMPONENT(CinematicResume, .Commands = {45}, .Key = 223)
INPUT(CinematicResume, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct CinematicEnd {
    uint32_t CinematicId = 0;
};
FIELDS(CinematicEnd, CinematicId)
COMPONENT(CinematicEnd, .Commands = {41}, .Key = 220)
INPUT(CinematicEnd, .From = Player, .PerTick = 4, .Bytes = 16)

struct CinematicStop {
    uint32_t CinematicId = 0;
    bool Forced = false;
};
FIELDS(CinematicStop, CinematicId, Forced)
COMPONENT(CinematicStop, .Commands = {46}, .Key = 224)
INPUT(CinematicStop, .From = Player | Server, .PerTick = 4, .Bytes = 16, .MustArrive = true)

}
