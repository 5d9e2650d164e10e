// The places and times at which players come into the match.
#pragma once
#include <cstdint>

#include "core/components/Components.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"

namespace Drovix::Episodes::Spawning {

struct SpawnPoint {};
FIELDS(SpawnPoint)
COMPONENT(SpawnPoint, .Game = {342}, .InBackup = true)

/// The spawn point of a team.
struct SpawnPointRef {
    uint32_t Id = 0;
};
FIELDS(SpawnPointRef, Id)
COMPONENT(SpawnPointRef, .Game = {343}, .InBackup = true)

/// Stands on a knocked-out player, who may respawn from that tick on.
struct RespawnTime {
    uint32_t Tick = 0;
};
FIELDS(RespawnTime, Tick)
COMPONENT(RespawnTime, .Game = {341}, .Key = 296, .InBackup = true)

struct TeleportingToSpawn {
    uint32_t Tick = 0;  ///< when it happens
    bool UserInitiated = false;
};
FIELDS(TeleportingToSpawn, Tick, UserInitiated)
COMPONENT(TeleportingToSpawn, .Game = {.Number = 344, .Changed = 659, .Removed = 660}, .Key = 297, .InBackup = true)

}

namespace Drovix::Episodes::Spawning::Inputs {

struct Respawn {};
FIELDS(Respawn)
COMPONENT(Respawn, .Commands = {98}, .Key = 360)
INPUT(Respawn, .From = Player, .PerTick = 4, .Bytes = 16)

struct TeleportToSpawn {};
FIELDS(TeleportToSpawn)
COMPONENT(TeleportToSpawn, .Commands = {99}, .Key = 361)
INPUT(TeleportToSpawn, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

/// The player enters the waiting line with the team, or leaves it.
struct ToggleWantToPlay {};
FIELDS(ToggleWantToPlay)
COMPONENT(ToggleWantToPlay, .Commands = {100}, .Key = 362)
INPUT(ToggleWantToPlay, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

}

namespace Drovix::Indices {

struct SpawnPointEnabled : ManyByRule<uint32_t, In::Game> {};
struct SpawnPointRef : Many<&Episodes::Spawning::SpawnPointRef::Id, In::Game> {};

}
