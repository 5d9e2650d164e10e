// Players, their names, and how they come and go.
#pragma once
#include <cstdint>

#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Players {

/// On every player, human or bot.
struct Player {};
FIELDS(Player)

struct LocalPlayer {};
FIELDS(LocalPlayer)

/// An entity of its own, child of the player: it carries the pitch and the height of the eyes.
struct PlayerHead {
    uint32_t PlayerId = 0;
};
FIELDS(PlayerHead, PlayerId)

struct OutOfCity {};
FIELDS(OutOfCity)

struct PlayerDisconnected {
    uint32_t Tick = 0;
};
FIELDS(PlayerDisconnected, Tick)

struct PlayerDespawnTimer {
    uint32_t TimerId = 0;
};
FIELDS(PlayerDespawnTimer, TimerId)

struct PlayerName {
    Text Value;
};
FIELDS(PlayerName, Value)

/// What everybody may know of a player of this world, on an entity of its own.
struct PlayerInfo {
    Text UserId;
    Text DisplayName;
    Text TeamName;
    Text FactionName;
    bool IsOnSamePlayground = false;  ///< this server simulates the player
    bool IsBanned = false;
    bool IsForceMuted = false;
};
FIELDS(PlayerInfo, UserId, DisplayName, TeamName, FactionName, IsOnSamePlayground, IsBanned, IsForceMuted)

enum class EFTUeStep : uint8_t { None = 0, Intro = 1, AvatarCreation = 2, Cinematic = 3 };
VALUES(EFTUeStep, None, Intro, AvatarCreation, Cinematic)

/// Plays for the first time.
struct InFTUe {
    EFTUeStep Step = EFTUeStep::None;
    bool CinematicStarted = false;
};
FIELDS(InFTUe, Step, CinematicStarted)

struct PlayersConfigComponent {
    AssetReference PlayerTemplate;
    float DefaultSwipeThreshold = 0;
    float MaxMoveSpeed = 6;  ///< metres a second: the most that a client may choose for itself, before modifiers
};
FIELDS(PlayersConfigComponent, PlayerTemplate, DefaultSwipeThreshold, MaxMoveSpeed)

IN_BACKUP(Player, LocalPlayer, PlayerHead, OutOfCity, PlayerDisconnected, PlayerDespawnTimer, PlayerName, PlayerInfo)
IN_BACKUP(InFTUe)
IN_SHARED_STATE(Player, PlayerHead, PlayerDisconnected, PlayerName, InFTUe)

}

namespace Drovix::Players::UI {

struct ChangeNameMenu {
    int32_t MinNameCharacters = 0;
    int32_t MaxNameCharacters = 0;
};
FIELDS(ChangeNameMenu, MinNameCharacters, MaxNameCharacters)

}

namespace Drovix::Players::UI::Inputs {

struct OpenChangeNameMenu {};
FIELDS(OpenChangeNameMenu)

}
