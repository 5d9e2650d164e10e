// Where and when players come into the match.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Episodes::Spawning {

struct SpawnPoint {};
FIELDS(SpawnPoint)

/// The spawn point of a team.
struct SpawnPointRef {
    uint32_t Id = 0;
};
FIELDS(SpawnPointRef, Id)

/// On a knocked-out player, who may respawn from that tick on.
struct RespawnTime {
    uint32_t Tick = 0;
};
FIELDS(RespawnTime, Tick)

struct TeleportingToSpawn {
    uint32_t Tick = 0;  ///< when it happens
    bool UserInitiated = false;
};
FIELDS(TeleportingToSpawn, Tick, UserInitiated)

IN_BACKUP(SpawnPoint, SpawnPointRef, RespawnTime, TeleportingToSpawn)

}

namespace Drovix::Episodes::Spawning::Inputs {

struct Respawn {};
FIELDS(Respawn)

struct TeleportToSpawn {};
FIELDS(TeleportToSpawn)

/// Enters the waiting line with the team, or leaves it.
struct ToggleWantToPlay {};
FIELDS(ToggleWantToPlay)

}
