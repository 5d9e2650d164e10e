// Players, their names, and how they come and go.
#pragma once
#include <cstdint>

#include "core/types/WatchedPlace.h"
#include "ecs/ComponentRow.h"
#include "ecs/Fwd.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix {

/// The player of the user who is signed in on this client. Null while there is none, and on servers and relays.
GameEntity* LocalPlayerOf(GameContext& p_client);

}

namespace Drovix::Players {

/// Stands on every player, human or bot.
struct Player {};
FIELDS(Player)
COMPONENT(Player, .Game = {425}, .World = {13}, .Key = 16, .InBackup = true, .IsShared = true)

/// The place where a new player waits, far away from everybody, until it is teleported into the world.
inline constexpr Vector3 PARK_POSITION{0, -10000, 0};

/// Stands on the player that `LocalPlayerOf` finds.
struct LocalPlayer {};
FIELDS(LocalPlayer)
COMPONENT(LocalPlayer, .Game = {.Number = 423, .Changed = 614, .Removed = 615}, .IsUnique = true, .InBackup = true)

/// An entity of its own, child of the player: it carries the pitch and the height of the eyes.
struct PlayerHead {
    uint32_t PlayerId = 0;
};
FIELDS(PlayerHead, PlayerId)
COMPONENT(PlayerHead, .Game = {428}, .World = {15}, .Key = 162, .InBackup = true, .IsShared = true)
/// The small movements of the steps are rounded away.
WATCHED_PLACE(PlayerHead, Rough)

struct OutOfCity {};
FIELDS(OutOfCity)
COMPONENT(OutOfCity, .Game = {424}, .InBackup = true)

struct PlayerDisconnected {
    uint32_t Tick = 0;
};
FIELDS(PlayerDisconnected, Tick)
COMPONENT(PlayerDisconnected, .Game = {427}, .World = {14}, .Key = 161, .InBackup = true, .IsShared = true)

struct PlayerDespawnTimer {
    uint32_t TimerId = 0;
};
FIELDS(PlayerDespawnTimer, TimerId)
COMPONENT(PlayerDespawnTimer, .Game = {426}, .InBackup = true)

struct PlayerName {
    Text Value;
};
FIELDS(PlayerName, Value)
COMPONENT(PlayerName, .Game = {430}, .World = {16}, .Key = 164, .InBackup = true, .IsShared = true)

/// The public data of a player of this world, on an entity of its own.
struct PlayerInfo {
    Text UserId;
    Text DisplayName;
    Text TeamName;
    Text FactionName;
    bool IsOnSamePlayground = false;  ///< this server simulates the player, whom others can meet
    bool IsBanned = false;
    bool IsForceMuted = false;
};
FIELDS(PlayerInfo, UserId, DisplayName, TeamName, FactionName, IsOnSamePlayground, IsBanned, IsForceMuted)
COMPONENT(PlayerInfo, .Game = {.Number = 429, .Changed = 631, .Removed = 632}, .Key = 163, .InBackup = true)

enum class EFTUeStep : uint8_t { None = 0, Intro = 1, AvatarCreation = 2, Cinematic = 3 };
VALUES(EFTUeStep, None, Intro, AvatarCreation, Cinematic)

/// The player plays for the first time.
struct InFTUe {
    EFTUeStep Step = EFTUeStep::None;
    bool CinematicStarted = false;
};
FIELDS(InFTUe, Step, CinematicStarted)
COMPONENT(InFTUe, .Game = {422}, .World = {12}, .Key = 160, .InBackup = true, .IsShared = true)

struct PlayersConfigComponent {
    AssetReference PlayerTemplate;
    float DefaultSwipeThreshold = 0;
};
FIELDS(PlayersConfigComponent, PlayerTemplate, DefaultSwipeThreshold)
COMPONENT(PlayersConfigComponent, .Config = {37}, .IsUnique = true)

}

namespace Drovix::Players::UI {

struct ChangeNameMenu {
    int32_t MinNameCharacters = 0;
    int32_t MaxNameCharacters = 0;
};
FIELDS(ChangeNameMenu, MinNameCharacters, MaxNameCharacters)
COMPONENT(ChangeNameMenu, .UI = {119}, .IsUnique = true)

}

namespace Drovix::Players::UI::Inputs {

struct OpenChangeNameMenu {};
FIELDS(OpenChangeNameMenu)
COMPONENT(OpenChangeNameMenu, .Commands = {137})

}

namespace Drovix::Indices {

struct PlayersByFaction : ManyByRule<uint32_t, In::Game> {};
struct PlayerByClient : OneByRule<uint16_t, In::Game> {};
struct PlayerByUser : OneByRule<std::string, In::Game> {};
struct PlayersByTeam : ManyByRule<uint32_t, In::Game> {};
struct PlayerHead : One<&Players::PlayerHead::PlayerId, In::Game, In::World> {};
struct PlayerInfoUserId : One<&Players::PlayerInfo::UserId, In::Game> {};
struct PlayerInfoFactionName : Many<&Players::PlayerInfo::FactionName, In::Game> {};
struct PlayersByTeamName : ManyByRule<std::string, In::World> {};
struct WorldPlayerByUser : OneByRule<std::string, In::World> {};

}
